/*
 * Decides whether the columns of a set have lines that keep to a common edge. EdgeFit counts, for
 * each column, how many lines fit its left edge, its right edge and its middle. A column where
 * just the first line is out is noted as having a heading; one that fails otherwise gets a second
 * look with looser measures in RescueMisalignedColumn. The set fails if too many columns need that
 * look or one does not pass it, and headings are accepted only if the first lines of all columns
 * form a row.
 */
#include "layout/processors/columns/line_alignment.h"

#include <algorithm>

#include "layout/elements/text_element.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

StructureList LinesFromTop(CJXQDFLR_StructureElement& column, float line_height) {
  StructureList lines = CollectTopmostLineLikeElements(column, line_height);
  SortElementsByOrientation(lines, ReadingFrame(), kHead);
  return lines;
}

// How the lines of a column lie to its left edge, its right edge and its middle.
class EdgeFit {
 public:
  // The three places are counted apart, as lines may fit the left edge while their right ends are
  // ragged.
  EdgeFit(const StructureList& lines, const CJXQDFLR_FloatRange& column, float tolerance)
      : line_count_(std::size(lines)) {
    for (int line = 0; line < std::ssize(lines); ++line) {
      const CJXQDFLR_FloatRange extent = BoxOf(*lines[line]).Horizontal();
      const std::array offsets{extent.lo - column.lo, extent.hi - column.hi,
                               extent.Center() - column.Center()};
      for (size_t edge = 0; edge < offsets.size(); ++edge) {
        if (std::fabs(offsets[edge]) <= tolerance) {
          ++fitting_[edge];
        } else {
          // Later lines overwrite earlier ones, so 0 remains only if the first line was the last
          // that did not fit, and -1 if all did.
          last_misfit_[edge] = line;
        }
      }
    }
  }

  // Whether more than that share of the lines is in line; for 1, whether all are.
  bool IsAligned(double share) const {
    const double needed = share * static_cast<double>(line_count_);
    return std::ranges::max(fitting_) + double{kEpsilon} > needed;
  }
  // One of the three would hold but for the first line.
  bool OnlyFirstLineIsOut() const { return std::ranges::count(last_misfit_, 0) > 0; }

 private:
  size_t line_count_;
  std::array<int, 3> fitting_{};
  std::array<int, 3> last_misfit_{-1, -1, -1};
};

// Where a column on a painted ground has its text.
CJXQDFLR_FloatRange ExtentOfColumn(const CJXQDFLR_StructureElement& column) {
  if (!column.Is(StructureType::kGroup) || !HasCode(column, attr::kLRMode, LRMode::kBackground))
    return BoxOf(column).Horizontal();
  CJXQDFLR_FloatRange extent;
  for (const CJXQDFLR_StructureElement* child : Children(column)) {
    // The painted ground is wider than its text. With the figures included, the edges would be
    // those of the ground and the lines would seem out of line.
    if (!child->Is(StructureType::kFigure)) extent.Union(BoxOf(*child).Horizontal());
  }
  return extent;
}

// Text with two indents, such as a list, begins at two places.
bool HasTwoTightEdges(CJXQDFLR_RangeList edges, float tolerance) {
  edges.MergeCloserThan(tolerance);
  // Left edges at 0 and 30 with a tolerance of 5 remain two points, which is a list. Edges at 0, 4
  // and 8 merge into one range, and a chain that grows as long as the tolerance is no tight edge.
  return edges.Count() == 2 && edges.ExtremeLength(Extreme::kLargest) < tolerance;
}

enum class SecondLook : uint8_t { kMisaligned, kAligned, kAlignedBelowFirstLine };

SecondLook RescueMisalignedColumn(CJXQDFLR_StructureElement& column, float line_height) {
  const StructureList lines = LinesFromTop(column, line_height);
  if (lines.empty()) return SecondLook::kMisaligned;
  CJXQDFLR_RangeList left_edges, right_edges;
  float highest = 0;
  for (const CJXQDFLR_StructureElement* line : lines) {
    const CJXQDFLR_Rect box = BoxOf(*line);
    left_edges.InsertRange(CJXQDFLR_FloatRange::At(box.left));
    right_edges.InsertRange(CJXQDFLR_FloatRange::At(box.right));
    highest = std::max(highest, box.Height());
  }
  const float tolerance = std::clamp(0.5f * highest, 2.0f, kDefaultFontSize);
  if (HasTwoTightEdges(left_edges, tolerance) || HasTwoTightEdges(right_edges, tolerance) ||
      lines.size() == 1) {
    return SecondLook::kAligned;
  }
  // These edges come from the lines and not from the box of the column, so space beside the text
  // does not count. The tolerance is also wider than in the first look, 1.2 line heights instead
  // of 0.8.
  const CJXQDFLR_FloatRange middle{left_edges.Extent().Center(), right_edges.Extent().Center()};
  const EdgeFit fit(lines, middle, 1.2f * line_height);
  if (fit.IsAligned(1)) return SecondLook::kAligned;
  return fit.OnlyFirstLineIsOut() ? SecondLook::kAlignedBelowFirstLine : SecondLook::kMisaligned;
}

bool IsAllBoldText(const CJXQDFLR_StructureElement& element, CJXQDFLR_FontUtils& fonts) {
  bool has_text = false;
  for (CJXQDFLR_ContentElement* content : GetContentElementsDeep(element)) {
    const CJXQDFLR_TextElement* text = AsTextElement(content);
    if (!text) continue;
    // A font counts as bold if either its name or its data says so; one text that is bold by
    // neither ends the search.
    if (!fonts.IsBoldFont(text->GetTextObject(), StyleBy::kName) &&
        !fonts.IsBoldFont(text->GetTextObject(), StyleBy::kFontData)) {
      return false;
    }
    has_text = true;
  }
  // Content without text, such as pictures alone, is not bold.
  return has_text;
}

// Beside each other, and either painted one after the other or all bold.
bool FirstLinesFormHeaderRow(const StructureList& lines, CJXQDFLR_FontUtils* fonts) {
  constexpr float kLeastOverlap = 0.6f;
  // Without fonts there is no header row, so a set with headings is turned down.
  if (lines.size() < 2 || !fonts) return false;
  const CJXQDFLR_FloatRange first = BoxOf(*lines[0]).Vertical();
  for (const CJXQDFLR_StructureElement* line : lines) {
    const CJXQDFLR_FloatRange extent = BoxOf(*line).Vertical(), common = extent.Intersection(first);
    if (!common.HasLength() || common.Length() < kLeastOverlap * std::min(extent.Length(), first.Length()))
      return false;
  }
  return ItemsFollowContentOrder(lines, RangeEndSpanCovered) ||
         std::ranges::all_of(lines, [&](const auto* line) { return IsAllBoldText(*line, *fonts); });
}

}  // namespace

bool ColumnLinesAreAligned(const CJXQDFLR_StructureElement& set, float line_height,
                           CJXQDFLR_FontUtils* fonts) {
  constexpr double kMaxLines = 0.875, kAllLines = 1;  // that must be in line
  constexpr float kFewMisaligned = 0.33f + kEpsilon;
  const CJXQDFLR_StructureElement* section = ClimbToSectionLevel(set);
  const StructureSpan columns = Children(set);
  if (!section || columns.empty()) return false;
  // With lines of 10 on a section 600 wide this is 150. A column 100 wide may then have one line
  // in eight out, while in one 200 wide every line must fit.
  const float narrow = std::max(6 * line_height, 0.25f * BoxOf(*section).Width());

  StructureList misaligned, first_lines;
  bool has_heading = false;
  for (CJXQDFLR_StructureElement* column : columns) {
    const StructureList lines = LinesFromTop(*column, line_height);
    if (lines.empty()) return false;
    first_lines.push_back(lines.front());
    // A single line has nothing to be out of line with, but it has been kept above as a possible
    // part of the header row.
    if (lines.size() == 1) continue;
    const CJXQDFLR_FloatRange extent = ExtentOfColumn(*column);
    const EdgeFit fit(lines, extent, 0.8f * std::max(line_height, MeanLineThickness(lines)));
    if (fit.IsAligned(narrow > extent.Length() ? kMaxLines : kAllLines)) continue;
    if (fit.OnlyFirstLineIsOut()) {
      has_heading = true;
    } else {
      misaligned.push_back(column);
    }
  }

  const auto is_rescued = [&](CJXQDFLR_StructureElement* column) {
    // A column that is aligned below its first line passes here as well, and does not set
    // has_heading.
    return RescueMisalignedColumn(*column, line_height) != SecondLook::kMisaligned;
  };
  const float share = static_cast<float>(misaligned.size()) / static_cast<float>(columns.size());
  const bool is_one_of_two = columns.size() == 2 && misaligned.size() == 1;
  // One of two columns may need the second look, although that is half of them. One of three is
  // 0.333 and already too many, one of four is not.
  if (!misaligned.empty() &&
      ((share >= kFewMisaligned && !is_one_of_two) || !std::ranges::all_of(misaligned, is_rescued))) {
    return false;
  }
  return !has_heading || FirstLinesFormHeaderRow(first_lines, fonts);
}

}  // namespace layout
