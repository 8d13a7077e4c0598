#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "pdf/font/fonts/fwd.h"
#include "pdf/text/char_records.h"
#include "pdf/text/merge/box_table.h"

namespace pdf {

enum class GapInsert : uint8_t;
struct TextGap;

inline constexpr int kToTheEnd = -1;  // as a count

// Results in place of a character index, besides kNoIndex.
inline constexpr int kBeyondTheEnd = -2;
inline constexpr int kNotAvailable = -3;

enum class StepDirection : int8_t { Up = -2, Left = -1, Right = 1, Down = 2 };

}  // namespace pdf

// The text of a parsed page in reading order, and where each character stands.
//
//   CJXQPDF_TextPage text(&page);
//   text.ExtractPage();
//   text.GetRangeText(0, pdf::kToTheEnd);
//
// A "character index" counts records, a "text position" the units of the page text, which lacks control
// characters. Before ExtractPage, and with `text_only`, there are no records: queries return nothing. The
// page must outlive this object and stay unchanged; like the page, it serves one thread at a time.
class CJXQPDF_TextPage {
 public:
  explicit CJXQPDF_TextPage(CJXQPDF_Page* page, const TextPageOptions& options = {})
      : page_(page), options_(options) {}

  // See missing_unicode.h.
  void SetUseMissingUnicodeProvider(bool use) { use_missing_unicode_provider_ = use; }

  // Returns false without a page. It changes nothing in the page, and may be repeated.
  bool ExtractPage();
  bool IsPageExtracted() const { return is_extracted_; }

  // ---- Characters and text (text_queries.cpp) ----
  // With `text_only`, the length of the text.
  int GetCharCount() const;
  // Both return kNoIndex where there is none.
  int TextPosToCharIndex(int position) const;
  int CharIndexToTextPos(int index) const;
  std::optional<PageCharInfo> DescribeChar(int index) const;

  // Ranges grow to whole glyphs. With kToTheEnd, `start` is a text position.
  CJXQ_WideString GetRangeText(int start, int count) const;

  // ---- Pointing and moving (text_navigation.cpp) ----
  // The character at the point, else the nearest within the tolerances, else kNoIndex.
  int HitTestChar(float x, float y, float x_tolerance, float y_tolerance) const;
  // Returns kNoIndex before the first character, kBeyondTheEnd after the last.
  int StepCharIndex(int index, pdf::StepDirection direction) const;

  // ---- Between rectangles and ranges (selection_rects.cpp) ----
  std::vector<pdf::SelectionRect> GetRangeRects(int start, int count) const;
  CJXQ_WideString GetTextInRect(const CJXQ_FloatRect& rect) const;

 private:
  bool HasRecords() const { return is_extracted_ && !options_.text_only; }
  int CountRecords() const { return static_cast<int>(chars_.records.size()); }
  const PageCharRecord* RecordAt(int index) const;  // null outside
  pdf::CharRange Clamped(int start, int count) const;
  pdf::CharRange WidenedToGlyphs(int start, int count) const;

  CJXQPDF_Page* const page_;
  TextPageOptions options_;
  bool use_missing_unicode_provider_ = false;
  bool is_extracted_ = false;
  pdf::PageCharacters chars_;
  pdf::TextBoxTable box_table_;
};

using IJXQPDF_TextPage = CJXQPDF_TextPage;
