#pragma once

// Do the lines at a page's edge repeat those of an earlier page?

#include <optional>
#include <string_view>
#include <vector>

#include "layout/processors/cross_page/body_rows.h"

namespace layout {

struct BandTextMatch {
  enum class Verdict : uint8_t {
    kUndecided,
    kNoRepeat,
    kBodyText,  // no repeat, and the strip reads like running text
    kRepeat,
  };

  Verdict verdict = Verdict::kUndecided;
  float boundary = kNaN;        // of a repeat: its inner edge
  float smallest_size = kNaN;   // of a repeat's text
  bool repeats_wholly = false;  // letter by letter, but for page numbers
};
BandTextMatch MatchBandText(const PageFrame& page, PageBand band,
                            const std::vector<JXQDFLR_CrossPageText>& lines,
                            const JXQDFLR_CrossPageRecord& record, const BodyRows& body);

// ---- Steps of the above

CJXQDFLR_Rect BoxOfLines(const std::vector<JXQDFLR_CrossPageText>& lines);
// The lowest row first.
std::vector<std::vector<JXQDFLR_CrossPageText>> GroupLinesIntoRows(
    const std::vector<JXQDFLR_CrossPageText>& lines);

// Returns whether they are the same text on two pages. Page numbers may have gone on, and a few letters may
// differ.
bool TextsMatchAcrossPages(std::u16string_view text, std::u16string_view recorded);

// The same letters. One number may have gone on by `pages`; with `only_page_numbers`, one that stands free or
// behind a word for pages, not that of "Question 2".
bool RepeatsLetterByLetter(std::u16string_view text, std::u16string_view recorded, int pages,
                           bool only_page_numbers);

// Returns whether a heading says what one of the recorded lines said.
bool RepeatsRecordedLine(const JXQDFLR_CrossPageText& heading,
                         const std::vector<JXQDFLR_CrossPageText>& recorded, int pages);

// Reads digits, which may stand between dots or dashes, or a Roman number.
std::optional<int> ParsePageNumber(std::u16string_view text);

bool LooksLikeSentence(std::u16string_view text, bool search_all);

}  // namespace layout
