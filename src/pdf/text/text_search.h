#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "pdf/text/text_page.h"

namespace pdf {

struct SearchFlags {
  bool match_case = false;
  bool whole_words = false;
  bool consecutive = false;  // matches may overlap
};

// Text positions; both belong to the match.
struct FoundText {
  int first = 0;
  int last = -1;
};

inline constexpr int kFromTheEnd = -1;

}  // namespace pdf

// Finds a phrase in the text of a page, across line ends and hyphens. The text page must outlive it, and
// knows nothing of a paragraph in use: see there.
//
//   CJXQPDF_TextPageFind find(text_page);
//   find.StartSearch(u"two words");
//   while (find.SearchForward()) Highlight(find.GetResultRects());
class CJXQPDF_TextPageFind {
 public:
  explicit CJXQPDF_TextPageFind(const IJXQPDF_TextPage& text_page) : text_page_(text_page) {}

  // `start` is a text position. False for an empty phrase, which is never found.
  bool StartSearch(std::u16string_view phrase, pdf::SearchFlags flags = {}, int start = 0);
  bool SearchForward();
  bool SearchBackward();

  // Returns the rectangles of the match that was found last; none after a search that failed.
  const std::vector<pdf::SelectionRect>& GetResultRects() const { return result_rects_; }
  int GetMatchCharStart() const { return text_page_.TextPosToCharIndex(match_.first); }
  int GetMatchCharCount() const;
  int GetMatchTextStart() const { return match_.first; }

  // The first place of one word from `start` on, in the text as StartSearch has read it.
  std::optional<pdf::FoundText> MatchWord(std::u16string_view word, int start) const;

 private:
  std::optional<pdf::FoundText> FindPhrase(int start) const;
  std::optional<pdf::FoundText> CompletePhrase(pdf::FoundText first_word) const;
  int NextStartAfter(const pdf::FoundText& match) const;
  bool Report(const pdf::FoundText& match);

  const IJXQPDF_TextPage& text_page_;
  CJXQ_WideString text_;  // in lower case, like the words, unless case matters
  std::vector<CJXQ_WideString> words_;
  bool has_leading_space_ = false;
  bool has_trailing_space_ = false;
  pdf::SearchFlags flags_;
  int next_start_ = pdf::kFromTheEnd;
  int previous_end_ = pdf::kNoIndex;
  std::optional<std::vector<pdf::FoundText>> all_matches_;  // for searching backwards
  pdf::FoundText match_;
  std::vector<pdf::SelectionRect> result_rects_;
};

using IJXQPDF_TextPageFind = CJXQPDF_TextPageFind;

// Null without a text page.
std::unique_ptr<IJXQPDF_TextPageFind> CJXQPDF_TextPageFindCreate(const IJXQPDF_TextPage* text_page);
