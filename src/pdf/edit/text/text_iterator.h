#pragma once

#include <optional>

#include "pdf/edit/text/records.h"

class CJXQPDF_VariableText;
class CSection;
struct CJXQPVT_LineInfo;
struct CJXQPVT_WordInfo;

// Walks over the words, lines and sections of a variable text, and writes them back. It stands at a place:
// its word is the one before that gap. Writing returns false where there is nothing.
class CJXQPDF_VariableText_Iterator {
 public:
  CJXQPDF_VariableText_Iterator(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& place)
      : text_(&text), place_(place) {}

  const CJXQPVT_WordPlace& GetAt() const { return place_; }
  void SetAt(const CJXQPVT_WordPlace& place) { place_ = place; }
  void SetAtIndex(int index);

  // Steps from gap to gap. The head of each line but the first is a gap of its own, with no word before it,
  // so GetWord returns nothing there. False at the end, where the place stays.
  bool NextWord();
  bool PrevWord();
  bool NextLine();
  bool PrevLine();
  bool NextSection();
  bool PrevSection();

  std::optional<CJXQPVT_Word> GetWord() const;
  std::optional<CJXQPVT_Line> GetLine() const;
  std::optional<CJXQPVT_Section> GetSection() const;

  // By this owners know a word again, wherever it has moved; 0: none.
  uint32_t GetMark() const;
  void SetMark(uint32_t mark);

  bool SetWord(const CJXQPVT_Word& word);      // character, font and properties
  bool SetWordFull(const CJXQPVT_Word& word);  // and its shape
  bool SetGlyph(int font_index, uint32_t code, bool continues_cluster, CJXQ_PointF glyph_offset, bool shaped);
  bool SetStyleFlags(uint32_t flags, bool shaped);
  bool SetSection(const CJXQPVT_Section& section);  // its properties, if it has any

  // These hold until the text is typeset anew.
  bool SetWordY(const CJXQPVT_Word& word);
  bool SetLineY(const CJXQPVT_Line& line);
  bool SetSectionRect(const CJXQPVT_Section& section);

 private:
  CSection* Section() const;
  const CJXQPVT_LineInfo* Line() const;
  CJXQPVT_WordInfo* Word() const;
  template <class Change>
  bool ChangeProps(Change change);

  CJXQPDF_VariableText* text_;
  CJXQPVT_WordPlace place_;
};
