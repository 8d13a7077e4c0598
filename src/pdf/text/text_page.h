#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "pdf/font/fonts/fwd.h"
#include "pdf/text/char_records.h"
#include "pdf/text/merge/box_table.h"

namespace pdf {

class CharacterMapper;
enum class GapInsert : uint8_t;
struct TextGap;

inline constexpr int kToTheEnd = -1;  // as a count

// Results in place of a character index, besides kNoIndex.
inline constexpr int kBeyondTheEnd = -2;
inline constexpr int kNotAvailable = -3;

enum class StepDirection : int8_t { Up = -2, Left = -1, Right = 1, Down = 2 };

struct CharGlyph {
  char16_t character = 0;  // in a CID font, what its face calls the glyph
  int glyph = kNoGlyph;
};

// The characters of one text object, with the generated ones that follow.
struct ObjectText {
  CJXQ_WideString text;
  CJXQ_FloatRect rect;
};

using SharedFont = std::shared_ptr<CJXQPDF_Font>;

// Fonts, each with the text of its codes.
using FontSet = std::map<SharedFont, std::map<uint32_t, std::u16string>>;

struct GlyphUsage {
  struct Use {
    char16_t unicode;
    uint32_t code;
    SharedFont font;
  };
  std::vector<Use> glyphs;  // of the range
  // For each font of the range, the matrices under which the whole page shows its codes.
  std::map<SharedFont, std::multimap<uint32_t, CJXQ_Matrix>> placements;
};

struct FontAndColor {
  float font_size = 0;
  CJXQ_WideString local_name = u"宋体";
  CJXQ_WideString family_name;
  uint8_t red = 0, green = 0, blue = 0, alpha = 255;
};

}  // namespace pdf

// The text of a parsed page in reading order, and where each character stands. A paragraph that somebody has
// clicked into is missing until CJXQPDF_EditManager::WriteEditedPages has been called.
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
  virtual ~CJXQPDF_TextPage() = default;

  // These take effect with the next ExtractPage.
  void SetSortLineObjects(bool sort) { options_.sort_line_objects = sort; }
  void SetCompactMode(bool compact) { options_.compact_mode = compact; }
  // See missing_unicode.h.
  void SetUseMissingUnicodeProvider(bool use) { use_missing_unicode_provider_ = use; }
  bool GetUseMissingUnicodeProvider() const { return use_missing_unicode_provider_; }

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
  std::optional<pdf::CharGlyph> GetCharGlyph(int index) const;
  bool IsSameLine(int index, int other_index) const;

  // Ranges grow to whole glyphs. With kToTheEnd, these two take `start` as a text position.
  CJXQ_WideString GetRangeText(int start, int count) const;
  CJXQ_WideString GetRangeUnicode(int start, int count) const;  // one unit for each record
  std::vector<CJXQ_WideString> GetTextRuns(int start, int count) const;
  std::vector<pdf::ObjectText> GetTextRunsWithRects(int start, int count) const;

  // ---- Pointing and moving (text_navigation.cpp) ----
  // The character at the point, else the nearest within the tolerances, else kNoIndex.
  int HitTestChar(float x, float y, float x_tolerance, float y_tolerance) const;
  int HitTestCharAt(float x, float y, float x_tolerance, float y_tolerance) const {
    return HitTestChar(x, y, x_tolerance, y_tolerance);
  }
  // Returns kNoIndex before the first character, kBeyondTheEnd after the last.
  int StepCharIndex(int index, pdf::StepDirection direction) const;
  // Returns the nearest index to the left or right that is no ASCII letter; `index` itself if it is none.
  int GetAsciiWordEdge(int index, pdf::StepDirection direction) const;

  // ---- Between rectangles and ranges (selection_rects.cpp) ----
  std::vector<pdf::SelectionRect> GetRangeRects(int start, int count) const;
  std::vector<pdf::SelectionRect> GetRectsWithCharIndexes(int start, int count) const;
  // Of the characters that reach into `clip`.
  std::vector<pdf::SelectionRect> GetClippedRects(const CJXQ_FloatRect& clip) const;
  CJXQ_WideString GetTextInRect(const CJXQ_FloatRect& rect) const;
  // Both return the range from the first to the last character inside; the second one asks for their centres.
  pdf::CharRange CountCharsInRect(const CJXQ_FloatRect& rect) const;
  pdf::CharRange CountCharsCenteredInRect(const CJXQ_FloatRect& rect) const;
  // Returns the direction from the first to the last character inside, in clockwise degrees.
  std::optional<int> GetRectBaselineAngle(const CJXQ_FloatRect& rect) const;

  // These two keep their results and return how many there are; -1 without records. Without `contain`,
  // characters count that only reach into the rectangle.
  int ComputeRangeRects(int start, int count);
  int ComputeRectSegments(const CJXQ_FloatRect& rect, bool contain);
  std::optional<pdf::SelectionRect> GetCachedRect(int index) const;
  std::optional<int> GetCachedRectBaselineAngle(int index) const;
  std::optional<pdf::CharRange> GetRectSegment(int index) const;

  // ---- For editors (page_fonts.cpp) ----
  // Adds the page's fonts, and what their codes are read as. What `fonts` knows already stays.
  void CollectFontUnicode(pdf::FontSet& fonts) const;
  // Writes into the fonts' document, which must still be open, what it does not say about them.
  static void ApplyFontUnicode(const pdf::FontSet& fonts);
  // Both, for this page.
  void RefreshFontUnicode() const;
  pdf::GlyphUsage CollectGlyphUsage(int start, int count) const;
  // One for each text object of the page.
  std::vector<pdf::FontAndColor> GetTextStyles() const;

 protected:
  virtual pdf::GapInsert DecideGapInsert(const pdf::TextGap& gap) const;
  const pdf::TextBoxTable& box_table() const { return box_table_; }

 private:
  std::unique_ptr<pdf::CharacterMapper> MakeMapper() const;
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
  mutable std::mutex cache_mutex_;  // one thread may select text, another draw the selection
  std::vector<pdf::SelectionRect> cached_rects_;
  std::vector<pdf::CharRange> cached_segments_;
};

using IJXQPDF_TextPage = CJXQPDF_TextPage;

// Follows the lines of the text-box merge strictly, and puts no spaces between objects.
class CJXQPDF_TextPageFixed final : public CJXQPDF_TextPage {
 public:
  using CJXQPDF_TextPage::CJXQPDF_TextPage;

 private:
  pdf::GapInsert DecideGapInsert(const pdf::TextGap& gap) const override;
};

std::unique_ptr<IJXQPDF_TextPage> CJXQPDF_TextPageFactoryCreate(CJXQPDF_Page* page,
                                                                const TextPageOptions& options);
std::unique_ptr<IJXQPDF_TextPage> CJXQPDF_TextPageFixedCreate(CJXQPDF_Page* page,
                                                              const TextPageOptions& options);
