// Lines that are one paragraph, or stand in the middle: tests of line_checks.h.

#include "layout/framework/model_modules.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/fill/text/word_joining.h"
#include "layout/input/text_similarity.h"

namespace layout {
namespace {

enum class Read : bool { kAll, kTextOnly };

// Each window of three lines must leave two gaps that differ by at most a quarter of the larger
// one: gaps of 3 and 4 pass, as 3 is not below 0.75 * 4, while 3 and 5 fail. Two lines have no
// window and pass.
bool AreEvenlySpaced(std::span<const TableGridBand> lines) {
  constexpr float kAlike = 0.75f;
  for (size_t i = 2; i < lines.size(); ++i) {
    CJXQDFLR_RangeList rows;
    for (const TableGridBand& line : lines.subspan(i - 2, 3)) {
      if (line.along_extents.IsEmpty()) return false;
      rows.InsertRange(line.extent);
    }
    if (rows.GapCount() != 2) return false;
    const float first = rows.GapAt(0).Length(), second = rows.GapAt(1).Length();
    if (first < kAlike * second || second < kAlike * first) return false;
  }
  return true;
}

// The first line reaches the end of the text, and the second does not go further.
bool MayGoOn(const TableGridBand& first, const TableGridBand& second, float end) {
  if (first.cross_extents.IsEmpty() || second.cross_extents.IsEmpty()) return false;
  const float first_end = first.cross_extents.Extent().hi, second_end = second.cross_extents.Extent().hi;
  const bool is_tall = first.char_height / first.char_width > 1.35f;
  // With a character width of 6, the first line may stop 9 short of the end, or 18 if its
  // characters are tall, and the second may go 3 beyond the first.
  return end - first_end <= (is_tall ? 3.0f : 1.5f) * first.char_width &&
         second_end - first_end <= 0.5f * second.char_width;
}

// One neighbouring pair that goes on is enough for the whole group. Without a reading order model
// the answer is no, whatever the lines look like.
bool IsParagraph(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines,
                 const PixelRect* cell, Read read) {
  constexpr float kLeastWidth = 10, kMost = 0.67f, kSure = 0.9f;
  const CJXQDFLR_RecognizeContext& context = table.region().context();
  CJXQDF_ReadingOrderModel_Module* const model = ModelsOf(context).reading_order;
  if (lines.size() < 2 || !model || !AreEvenlySpaced(lines)) return false;
  const CJXQDFLR_RangeList all = UniteExtents(lines);
  if (all.IsEmpty() || all.TotalLength() < kLeastWidth * table.region_pixel()) return false;
  CJXQDFLR_FloatRange extent = all.Extent();
  if (cell) {
    const std::optional<CJXQDFLR_Rect> page = table.GetCellEdgeValues(*cell);
    if (!page || extent.Length() < kMost * page->Width()) return false;
    // From here the end of the text is the edge of the cell, not of the longest line, so lines
    // that all break off early in a wide cell do not pass MayGoOn.
    extent = page->Horizontal();
  }
  const auto text_of = [&](const TableGridBand& line) -> std::optional<CJXQ_WideString> {
    std::optional<CJXQ_WideString> text =
        read == Read::kAll ? CollectBandTextInRange(line, extent) : GetBandTextInRange(line, extent);
    return text ? SegmentTextWithLanguageModel(context, *text, /*only_known=*/true) : text;
  };
  for (size_t i = 1; i < lines.size(); ++i) {
    if (!MayGoOn(lines[i - 1], lines[i], extent.hi)) continue;
    const std::optional<CJXQ_WideString> first = text_of(lines[i - 1]), second = text_of(lines[i]);
    // Lines that repeat each other are entries of a list.
    if (!first || !second || TextSimilarityByModel(*first, *second, model).value_or(0) > kSure) continue;
    // A pair without a score counts as 0 in both tests: it is not taken as a repetition, and it is
    // no proof of a paragraph.
    if (TextSimilarityByModelTrimmed(*first, *second, model).value_or(0) > kSure) return true;
  }
  return false;
}

}  // namespace

bool AreBandsWrappedParagraph(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines,
                              const PixelRect* cell) {
  return IsParagraph(table, lines, cell, Read::kAll);
}
bool AreTextBandsWrappedParagraph(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines,
                                  const PixelRect* cell) {
  return IsParagraph(table, lines, cell, Read::kTextOnly);
}

bool AreBandsCentredLines(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines) {
  constexpr float kAlike = 1.5f, kMiddle = 0.1f, kFull = 0.9f, kFew = 0.2f;
  const CJXQDFLR_FloatRange extent = UniteExtents(lines).Extent();
  if (lines.size() < 2 || extent.IsEmpty()) return false;
  const auto [least, most] = std::ranges::minmax_element(lines, {}, &TableGridBand::char_height);
  if (most->char_height > kAlike * least->char_height) return false;

  const auto is_centred = [&](const TableGridBand& line) {
    return line.cross_extents.IsEmpty() ||
           Middle(extent, kMiddle).ContainsValue(line.cross_extents.Extent().Center());
  };
  const float full = kFull * extent.Length();
  size_t wide = 0, wrapped = 0;
  for (size_t i = 0; i + 1 < lines.size(); ++i) {
    const TableGridBand &line = lines[i], &next = lines[i + 1];
    if (line.cross_extents.IsEmpty()) continue;
    if (!is_centred(line)) return false;
    if (line.cross_extents.Extent().Length() < full) continue;
    // The last line is only looked at below a wide one.
    if (!is_centred(next)) return false;
    // wide counts lines that fill 90% of the extent. The loop never starts from the last line, so
    // a wide last line is counted together with a wide one above it.
    wide += 1 + (i + 2 == lines.size() && next.cross_extents.Extent().Length() > full);
    wrapped += AreBandsWrappedParagraph(table, lines.subspan(i, 2));
  }
  // At least two lines must be left uncounted: of three lines one may be wide, but three of nearly
  // the same width give wide = 3 and fail. Up to five lines allow no wrapped pair, as ceil(0.2 *
  // 5) is 1; six allow one.
  return wide + 2 <= lines.size() &&
         static_cast<float>(wrapped) < std::ceil(kFew * static_cast<float>(lines.size()));
}

}  // namespace layout
