#pragma once

// Text that stands in a section as it stood on the page, or has only moved. It is written with the page's own
// objects: their codes, numbers, colours and marks. What somebody has typed or formatted is made anew.

#include <algorithm>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "editors/section/section_edit.h"
#include "editors/section/width_fractions.h"

namespace editors {

struct KeptText {
  std::unique_ptr<CJXQPDF_TextObject> text;    // with its clip, if that cuts it off
  const CJXQPDF_TextObject* source = nullptr;  // of which it is all or a part
  CJXQ_PointF way;                             // from its place on the page
  bool has_moved = false;
};

struct KeptMark {
  MergePathRect record;  // with the new path
  std::unique_ptr<CJXQPDF_PageObject> path;
  const CJXQPDF_PageObject* source = nullptr;
};

class KeptTexts {
 public:
  static constexpr int kNew = -1;      // the word has no text yet
  static constexpr int kNothing = -2;  // a blank that the page has done without, and still can

  // `words` are those of the section, in page order.
  KeptTexts(const CJXQPDF_PageSectionEdit& section, std::span<const CJXQPVT_Word> words,
            WidthFractions& fractions);

  // Returns the index of the text that shows the word, kNew or kNothing.
  int TextOf(size_t word) const { return text_of_[word]; }
  // How far from its place a new word has to stand to be beside the letters that were there.
  float ShiftOf(size_t word) const { return shifts_[word]; }
  // The text of the page whose place in the document's structure the word takes. Null if there is none.
  const CJXQPDF_TextObject* PartnerOf(size_t word) const { return partners_[word]; }
  // In the order in which the page has drawn them.
  std::vector<KeptText>& GetTexts() { return texts_; }
  // Underlines and the like, as long as all stands there that they were drawn for.
  std::vector<KeptMark>& GetMarks() { return marks_; }
  // The indices of those that belong to the word.
  std::span<const size_t> MarksOf(size_t word) const {
    const auto marks = marks_of_.find(word);
    return marks == marks_of_.end() ? std::span<const size_t>() : marks->second;
  }
  // Whether nothing has changed but the place of them all.
  bool MoveAsOne() const { return moves_as_one_; }
  bool HasMark(size_t word, pdf::Decoration kind) const {
    return std::ranges::any_of(MarksOf(word), [&](size_t mark) { return marks_[mark].record.kind == kind; });
  }

 private:
  std::unordered_map<uint32_t, size_t> FindUnchangedWords(const PageGlyphs& glyphs,
                                                          std::span<const CJXQPVT_Word> words) const;
  void KeepMarks(const CJXQPDF_PageSectionEdit& section, std::span<const CJXQPVT_Word> words);
  bool AreAllTogether(std::span<const CJXQPVT_Word> words) const;

  std::vector<int> text_of_;
  std::vector<float> shifts_;
  std::vector<const CJXQPDF_TextObject*> partners_;
  std::vector<KeptText> texts_;
  bool moves_as_one_ = false;
  std::vector<KeptMark> marks_;
  std::unordered_map<size_t, std::vector<size_t>> marks_of_;
};

}  // namespace editors
