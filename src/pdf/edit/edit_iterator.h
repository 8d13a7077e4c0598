#pragma once

#include <optional>

#include "pdf/edit/text/text_iterator.h"

class CJXQ_Edit;

// Walks over an edit engine's text. Positions are those of the page, as the text is scrolled.
class CJXQ_Edit_Iterator {
 public:
  explicit CJXQ_Edit_Iterator(CJXQ_Edit& edit);  // at the beginning

  bool NextWord() { return text_.NextWord(); }
  bool NextLine() { return text_.NextLine(); }
  bool NextSection() { return text_.NextSection(); }
  bool PrevWord() { return text_.PrevWord(); }
  bool PrevLine() { return text_.PrevLine(); }
  bool PrevSection() { return text_.PrevSection(); }

  void SetAt(const CJXQPVT_WordPlace& place) { text_.SetAt(place); }
  void SetAtIndex(int index) { text_.SetAtIndex(index); }
  const CJXQPVT_WordPlace& GetAt() const { return text_.GetAt(); }

  std::optional<CJXQPVT_Word> GetWord() const;
  std::optional<CJXQPVT_Line> GetLine() const;
  std::optional<CJXQPVT_Section> GetSection() const;

  // Properties, and the places until the text is typeset anew.
  bool SetWord(CJXQPVT_Word word);
  bool SetLine(CJXQPVT_Line line);
  bool SetSection(CJXQPVT_Section section);

  CJXQ_Edit& GetEdit() const { return edit_; }

 private:
  CJXQ_Edit& edit_;
  CJXQPDF_VariableText_Iterator text_;
};
