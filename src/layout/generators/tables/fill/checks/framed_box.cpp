// A frame around a table, or around a few lines of text: a verdict of region_checks.h.

#include "base/numbers.h"
#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// Short rules of the same length stand below each other: rows are drawn after all.
bool HasEvenInnerRules(const Area& box, CJXQDFLR_IntRange rows) {
  const LineRuns& lines = box.lines().GetLinePixelSet(kRowLines);
  CJXQDFLR_IntRangeSet all;
  std::vector<const CJXQDFLR_IntRangeSet*> inner;
  for (auto line = lines.upper_bound(rows.begin); line != lines.end() && line->first < rows.end; ++line) {
    inner.push_back(&line->second);
    all.AddAll(line->second);
  }
  const int length = all.TotalLength();
  return inner.size() >= 2 && all.Count() == 1 && 3 * int64_t{length} >= box.Width() &&
         std::ranges::all_of(inner, [&](const CJXQDFLR_IntRangeSet* runs) {
           return runs->Count() == 1 && std::abs(runs->TotalLength() - length) <= 1;
         });
}

// A shaded panel that is large, but no ground of the whole.
bool HoldsLargePanel(const Fill& fill, const PixelRect& frame) {
  constexpr double kNearlyAll = 0.9f, kHalf = 0.5, kThird = 0.33f;
  return std::ranges::any_of(GetFillBoxes(fill).pixels, [&](const PixelRect& panel) {
    return frame.Contains(panel) && panel.height <= kNearlyAll * frame.height &&
           panel.width <= kNearlyAll * frame.width && panel.height > kHalf * frame.height &&
           panel.width > kThird * frame.width;
  });
}

bool CoversMiddleFifth(const Area& frame, const TableGridBand& line) {
  constexpr float kFifth = 0.2f;
  const std::optional<CJXQDFLR_Rect> page = frame.PageBox();
  return page && line.extent.Contains(Middle(Along(*page, Axis::Y), kFifth));
}

// ---- Columns of text that no line divides

// Some lines make up more than half of the height of all.
template <class Test>
bool SpanMostOfHeight(const TextRows& text, float height, Test test) {
  CJXQDFLR_RangeList rows;
  for (const TableGridBand& line : text) {
    if (!line.cross_extents.IsEmpty() && test(line)) rows.AddAll(line.along_extents);
  }
  return rows.Count() >= 2 && rows.Extent().Length() > 0.5f * height;
}

// Lines begin at the left edge, and lines reach into the last column: prose does neither for long.
bool FillBothSides(const TextRows& text, const CJXQDFLR_RangeList& columns, float size) {
  const float height = UniteExtents(text, &TableGridBand::along_extents).Extent().Length();
  const float left = columns.Extent().lo;
  const bool fills_left = SpanMostOfHeight(text, height, [&](const TableGridBand& line) {
    return line.char_width > 0 &&
           base::FloorToInt((line.cross_extents.Extent().lo - left) / line.char_width) < 2;
  });
  if (!fills_left) return false;
  std::optional<float> last_gap;
  for (const RangeGap& gap : Gaps(columns)) {
    if (gap.Width() > size) last_gap = gap.range.Center();
  }
  return SpanMostOfHeight(text, height, [&](const TableGridBand& line) {
    return !last_gap || line.cross_extents.Extent().hi > *last_gap;
  });
}

// What each line covers, counted in characters from the left edge of all. Of two blocks side by side only the
// larger one, when both have lines enough; nothing when they are no such blocks.
std::vector<CJXQDFLR_IntRange> LinesOfBlock(const TextRows& text, float left, float size) {
  std::vector<CJXQDFLR_IntRange> lines;
  CJXQDFLR_IntRangeSet blocks;
  for (const TableGridBand& line : text) {
    const CJXQDFLR_FloatRange extent = line.cross_extents.Extent();
    const int start = base::CeilToInt((extent.lo - left) / size);
    const int length = base::CeilToInt(extent.Length() / size);
    if (length < 1) return {};
    lines.push_back({start, start + length});
    blocks.Insert(lines.back());
  }
  if (blocks.Count() == 1) return lines;
  if (blocks.Count() != 2 || lines.size() == 2) return {};
  const auto first_of_second = std::ranges::stable_partition(
      lines, [&](const CJXQDFLR_IntRange& line) { return blocks.At(0).Contains(line); });
  const std::vector<CJXQDFLR_IntRange> second(first_of_second.begin(), first_of_second.end());
  lines.erase(first_of_second.begin(), first_of_second.end());
  if (lines.size() > 2 * second.size() || second.size() > 2 * lines.size()) return {};
  return lines.size() > second.size() ? lines : second;
}

// The lines are about as long as each other, as in a list.
bool AreEvenLines(std::span<const CJXQDFLR_IntRange> lines) {
  constexpr float kMostExceptions = 0.25f, kNarrow = 0.75f;
  constexpr int kIndent = 5;  // pixels
  std::vector<float> lengths;
  for (const CJXQDFLR_IntRange& line : lines) lengths.push_back(static_cast<float>(line.Length()));
  const std::optional<float> typical = Typical(std::move(lengths));
  const int usual = typical ? base::CeilToInt(*typical) : 0;
  if (usual < 1) return false;

  int exceptions = 0;
  for (const CJXQDFLR_IntRange& line : lines) {
    if (line.Length() > 5 * int64_t{usual}) return false;
    exceptions += line.Length() > 2 * int64_t{usual} ||
                  kNarrow * static_cast<float>(usual) > static_cast<float>(line.Length());
  }
  const auto count = static_cast<float>(lines.size());
  if (exceptions >= (lines.size() < 4 ? 1 : base::CeilToInt(kMostExceptions * count))) return false;
  if (exceptions == 0 || std::ranges::all_of(lines, [&](const CJXQDFLR_IntRange& line) {
        return std::abs(line.end - lines.front().end) <= 2;
      })) {
    return true;
  }
  const auto indented =
      std::ranges::count_if(lines, [](const CJXQDFLR_IntRange& line) { return line.begin > kIndent; });
  return static_cast<float>(indented) <= 0.5f * count;
}

}  // namespace

//  +----------------------------+
//  | Note: these values were    |   With one or two rows and a single column, only the text can tell.
//  | measured before the break. |
//  +----------------------------+
bool CheckFramedBox(const Fill& fill, const Area& box) {
  constexpr int kDoubleRow = 6, kDoubleColumn = 4, kLow = 10;  // pixels
  const std::vector<int>&rows = box.Lines(kRowLines), &columns = box.Lines(kColumnLines);
  if (rows.size() != 2 && rows.size() != 3) return true;
  const bool is_one_row = rows.size() == 2;
  const bool may_be_corner = is_one_row ? HasTableStructureAncestor(fill.region().section())
                                        : columns.size() == 3 && columns[1] - columns[0] < kDoubleColumn;
  if (may_be_corner && HasCornerRulePair(fill.lines, box.box(), /*full_length=*/true)) return false;
  if (columns.size() != 2 || (is_one_row && HasEvenInnerRules(box, {rows[0], rows[1]}))) return true;
  if (!is_one_row && rows[2] - rows[1] >= kDoubleRow) return true;

  const Area frame = is_one_row ? box : box.Part(Axis::Y, {rows[0], rows[1]});
  if (frame.Height() < kLow) return true;
  if (HoldsLargePanel(fill, frame.box())) return false;
  const TextRows& text = frame.ContentRows();
  if (text.empty()) return false;
  if (is_one_row && text.size() == 1 &&
      (IsSingleColumnCell(frame) || !CoversMiddleFifth(frame, text.front()))) {
    return false;
  }
  const CJXQDFLR_RangeList covered = UniteExtents(text);
  if (covered.IsEmpty()) return false;
  const float size = fill.lines.section_pixel();
  if (covered.Count() == 1 || FillBothSides(text, covered, size)) return true;
  const std::vector<CJXQDFLR_IntRange> lines = LinesOfBlock(text, covered.Extent().lo, size);
  return !lines.empty() && AreEvenLines(lines);
}

}  // namespace layout
