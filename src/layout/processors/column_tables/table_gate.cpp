/*
 * Decides whether a set of columns may be a table, by measuring columns and lines instead of
 * reading what they say. IsTableLikeColumnSet runs a list of rules over the same facts, from
 * simple checks of direction and size to the alignment of lines, and all of them must hold. The
 * rules on proportions carry the most weight: they compare the set with its region, look for
 * blocks beside it, and turn away columns as wide as those of running text. Three further tests
 * recognize sets that are something else: text with notes, lists side by side, and texts painted
 * across their columns.
 */
#include "layout/processors/column_tables/table_gate.h"

#include <algorithm>
#include <deque>

#include "layout/basics/running_text.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/columns/line_alignment.h"

namespace layout {
namespace {

using enum StructureType;

constexpr float kWidePage = 700.8f, kUsualWidth = 584;  // of a region with landscape format, and without

bool ChildrenRunLike(const ColumnSetFacts& facts) {
  return std::ranges::all_of(Children(facts.set),
                             [&](auto* child) { return GetColumnWritingMode(*child) == facts.direction; });
}

// The counts stand in the order of the children, one for each, and may be zero.
std::vector<int> CountColumnLines(const ColumnSetFacts& facts) {
  std::vector<int> counts;
  for (CJXQDFLR_StructureElement* column : Children(facts.set)) {
    counts.push_back(static_cast<int>(CollectTopmostLineLikeElements(*column, facts.line_height).size()));
  }
  return counts;
}

// Few columns need more lines to be believed. Three columns need 5; eight columns over 0.8 of the
// page need 2, over 0.6 of it 3, and over 0.4 of it 5.
int FewestLines(int columns, float share_of_page) {
  if (columns < 4) return 5;
  if (columns >= 8 && share_of_page > 0.7f) return 2;
  return share_of_page > 0.5f ? 3 : 5;
}

// Enough columns have enough lines, and they cover much of the set's width.
bool HasEnoughColumnLines(const ColumnSetFacts& facts) {
  constexpr float kShareOfColumns = 0.6f;
  constexpr int kManyLines = 10, kManyColumns = 3;
  const std::vector<int> lines = CountColumnLines(facts);
  if (lines.empty()) return false;
  const int columns = static_cast<int>(lines.size()), most = std::ranges::max(lines);
  const int fewest = FewestLines(columns, BoxOf(facts.set).Width() / BoxOf(facts.page).Width());
  if (most < fewest) return false;
  const auto filled = std::ranges::count_if(lines, [&](int count) { return count >= fewest; });
  // Of four columns three must have the fewest lines or more; two would be just half.
  if (static_cast<float>(filled) / static_cast<float>(columns) < kShareOfColumns) return false;
  const float coverage = ProjectBoxes(Children(facts.set), Axis::X).CoverageRatio();
  // The coverage is that of the columns' widths laid on one axis, so gaps lower it. More than ten
  // lines in a column or more than three columns make up for wide gaps, and a quarter is then
  // enough.
  return coverage > (most > kManyLines || columns > kManyColumns ? 0.25f : 0.5f);
}

// ---- What stands beside the set

bool MayStandBeside(const CJXQDFLR_StructureElement& element) {
  // These are skipped together with all they hold. A watermark is known by either attribute, a
  // stamp only by both together.
  return element.Is(kArtifacts) || HasCode(element, attr::kLRMode, LRMode::kWatermark) ||
         HasCode(element, attr::kDecoration, Decoration::kWatermark) ||
         (HasCode(element, attr::kLRMode, LRMode::kDetected) &&
          HasCode(element, attr::kDecoration, Decoration::kStamp));
}

// The text is part of a column whose heading stands above the set, and reaches down beside both.
bool IsBesideHeadedColumn(const CJXQDFLR_StructureElement& text, const CJXQDFLR_StructureElement& set) {
  // The heading must be as wide as the set or wider, and the text must reach over the height of
  // both. A text beside the set alone is still foreign.
  const CJXQDFLR_StructureElement* const head = FindAdjacentColumnSection(set, Neighbour::kPrevious);
  if (!head || !head->Is(kDecoration)) return false;
  const CJXQDFLR_Rect head_box = BoxOf(*head), set_box = BoxOf(set);
  return head_box.Horizontal().Contains(set_box.Horizontal()) &&
         BoxOf(text).Vertical().Contains(set_box.Vertical().United(head_box.Vertical()));
}

// Names the exceptions: grounds, decorations outside the body, and text beside a headed column.
// Any other type counts as foreign.
bool IsForeignBlock(const CJXQDFLR_StructureElement& element, const CJXQDFLR_StructureElement& set) {
  switch (element.GetType()) {
    case kFigure:
      return !HasCode(element, attr::kPlacement, Placement::kBackground);
    case kDecoration:
      return !IsNonBodyBlock(element, BoxOf(set).Horizontal());
    case kSection:
      return !IsBesideHeadedColumn(element, set);
    default:
      return true;
  }
}

// Goes down from the page through the elements that hold the set and judges what stands beside it
// on each level. Horizontal distance plays no part: a block at the same height counts wherever it
// stands.
bool HasOverlappingForeignBlock(const CJXQDFLR_StructureElement& set, const CJXQDFLR_StructureElement& page) {
  const CJXQDFLR_Rect box = BoxOf(set);
  // A set 200 high allows an overlap of 10, a set 30 high one of 2.5.
  const float tolerance = std::max(0.05f * box.Height(), 2.5f);
  std::vector<const CJXQDFLR_StructureElement*> around{&page};  // that hold the set, as far as boxes tell
  for (size_t next = 0; next < around.size(); ++next) {
    for (const CJXQDFLR_StructureElement* element : Children(*around[next])) {
      if (element == &set || MayStandBeside(*element)) continue;
      const CJXQDFLR_Rect other = BoxOf(*element);
      // An element that holds nearly all of the set is taken as surrounding it and is entered, not
      // judged. Goes by boxes and not by owners, so a ground behind the set is entered too.
      if (other.NearlyContains(box, 0.9f)) {
        around.push_back(element);
      } else if (box.Vertical().Intersection(other.Vertical()).Length() > tolerance &&
                 IsForeignBlock(*element, set)) {
        return true;
      }
    }
  }
  return false;
}

// ---- Proportions

struct ColumnSizes {
  // Needs at least one column, or `narrowest` would point past the end. Widths and heights go by
  // the index of the columns.
  explicit ColumnSizes(StructureSpan columns) {
    for (const CJXQDFLR_StructureElement* column : columns) {
      const CJXQDFLR_Rect box = BoxOf(*column);
      widths.push_back(box.Width());
      heights.push_back(box.Height());
    }
    narrowest = std::ranges::min_element(widths) - widths.begin();
  }

  float LeastWidth() const { return widths[narrowest]; }
  float MostWidth() const { return std::ranges::max(widths); }
  float LeastHeight() const { return std::ranges::min(heights); }
  float MostHeight() const { return std::ranges::max(heights); }

  std::vector<float> widths, heights;
  ptrdiff_t narrowest;
};

// How much of the region a set with so many lines must take.
float LeastShareOfRegion(int lines, Proportions proportions) {
  float share = 0.5f;
  if (lines >= 10) {
    // Falls from 0.3 at 10 lines to about 0.28 at 12, and stays at 0.24 from 17 on.
    share = std::max((1 - (static_cast<float>(lines) / 10 - 1) * 0.33f) * 0.3f, 0.24f);
  } else if (lines >= 5) {
    share = 0.4f;
  }
  // A relaxed test asks a set of 3 lines for 0.35 instead of 0.5, but one or two lines still need
  // half.
  return proportions == Proportions::kRelaxed && lines > 2 ? std::min(share, 0.35f) : share;
}

// The smaller share of lines that begin at the left edge, or end at the right one, when nearly all do the
// other. Text that is set flush at one edge only is rather a table's.
std::optional<float> RaggedShare(CJXQDFLR_StructureElement& column, float line_height) {
  constexpr float kNearlyAll = 0.85f, kHalf = 0.5f;
  const StructureList lines = CollectTopmostLineLikeElements(column, line_height);
  if (lines.empty()) return std::nullopt;
  const CJXQDFLR_FloatRange edges = BoxOf(column).Horizontal();
  // A line may miss the edge by most of its height and still count as aligned.
  const float tolerance = 0.8f * line_height;
  const auto share = [&](auto offset) {
    const auto aligned = std::ranges::count_if(
        lines, [&](const auto* line) { return std::fabs(offset(BoxOf(*line).Horizontal())) < tolerance; });
    return static_cast<float>(aligned) / static_cast<float>(lines.size());
  };
  // The braces make minmax return values; with two plain arguments it would return references to
  // temporaries that are gone by the next line.
  const auto [less, more] = std::minmax({share([&](const auto& line) { return line.lo - edges.lo; }),
                                         share([&](const auto& line) { return line.hi - edges.hi; })});
  // Of ten lines, 9 that begin at the left and 3 that end at the right give 0.3. With 6 at the
  // right the column is set nearly flush, and with 8 at the left neither edge is clear; both give
  // nothing.
  return more > kNearlyAll && less < kHalf ? std::optional(less) : std::nullopt;
}

// ---- The gate

bool AskMeasurable(const ColumnSetFacts& facts) { return HasMeasurableColumns(facts.set, facts.direction); }
bool AskContent(const ColumnSetFacts& facts) { return HasOnlyColumnContent(facts.set, facts.line_height); }
bool AskOutside(const ColumnSetFacts& facts) { return IsOutsideTableOrFigure(facts.set); }
// Strict holds short sets to the full share of the region, and turns away a sliver beside one very
// wide column.
bool AskProportions(const ColumnSetFacts& facts) {
  return ColumnProportionsLookTabular(facts, Proportions::kStrict);
}
bool AskBand(const ColumnSetFacts& facts) { return ColumnsShareVerticalBand(facts.set); }
bool AskAlignment(const ColumnSetFacts& facts) {
  return ColumnLinesAreAligned(facts.set, facts.line_height, &FontUtilsOf(facts.set.GetRecognizeContext()));
}

// Cheap ones first; the last reads every line.
constexpr Rule<bool(const ColumnSetFacts&)> kMayBeTable[] = {
    {"a table's columns: text runs one way", ChildrenRunLike},
    {"a table's columns: each has a size", AskMeasurable},
    {"a table's columns: they hold only text", AskContent},
    {"a table's columns: outside tables and figures", AskOutside},
    {"a table's columns: enough lines in each", HasEnoughColumnLines},
    {"a table's columns: unlike running text in proportion", AskProportions},
    {"a table's columns: equally high", AskBand},
    {"a table's columns: aligned lines", AskAlignment},
};

}  // namespace

// Vertical text from right to left is ruled out before the rules are asked, as is anything that is
// not a column set.
bool IsTableLikeColumnSet(const ColumnSetFacts& facts) {
  return facts.set.Is(kColumnSet) && facts.direction != WritingDirection::kVerticalRightToLeft &&
         AllOf(facts.set.GetRecognizeContext(), kMayBeTable, facts);
}

bool HasMeasurableColumns(const CJXQDFLR_StructureElement& element, WritingDirection direction) {
  constexpr float kSmallest = 1;  // points
  bool has_column = false;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    // Separators may be thinner than a point, so they are left out; an element that has nothing
    // else has no columns.
    if (IsSeparatorBlock(*child, direction)) continue;
    const CJXQDFLR_Rect box = BoxOf(*child);
    // Written as a negation so that a size that is not a number fails as well.
    if (!(box.Width() >= kSmallest && box.Height() >= kSmallest)) return false;
    has_column = true;
  }
  return has_column;
}

//   text text text text text   note
//   text text text text text   note
//   text text text
//   text text text text text   note
bool IsTextWithNotes(const CJXQDFLR_StructureElement& set) {
  const StructureSpan columns = Children(set);
  // A text with notes on one side or on both; more columns are something else.
  if (columns.size() < 2 || columns.size() > 3) return false;
  const auto width = [](const CJXQDFLR_StructureElement* column) { return BoxOf(*column).Width(); };
  CJXQDFLR_StructureElement& text = **std::ranges::max_element(columns, {}, width);
  // The font size of the widest column stands in for the line height, and is the measure for the
  // notes. Without it nothing can be compared.
  const std::optional<float> size = MeanFontSize(text);
  if (!size) return false;
  std::vector<float> lengths;
  for (const auto* line : CollectTopmostLineLikeElements(text, *size)) lengths.push_back(width(line));
  // The wide column must read as running text, and every other one must be narrow and small beside
  // it. A note without a font size of its own is taken to have that of the text.
  return IsRunningText(lengths, width(&text)) &&
         std::ranges::all_of(columns, [&](const CJXQDFLR_StructureElement* column) {
           return column == &text || (width(column) <= kWidthOfMarginNotes * width(&text) &&
                                      MeanFontSize(*column).value_or(*size) <= kSizeOfMarginNotes * *size);
         });
}

//   1. Boats     4. Nets
//   2. Crews     5. Ropes
//   3. Sails     6. Tar
bool AreListsSideBySide(const CJXQDFLR_StructureElement& set) {
  constexpr size_t kLeastItems = 2, kMostOthers = 1;  // of many items, others may be second lines
  const Edition edition = set.GetRecognizeContext().edition();
  const StructureSpan columns = Children(set);
  // Each column is counted by itself, so the second may begin at 4. One column that is no list is
  // enough to fail.
  return columns.size() > 1 && std::ranges::all_of(columns, [&](CJXQDFLR_StructureElement* column) {
           size_t items = 0;
           CJXQ_WideString last;
           const StructureList lines = CollectTopmostLineLikeElements(*column, kDefaultFontSize);
           for (const CJXQDFLR_StructureElement* line : lines) {
             const auto label = ColumnSplit::ReadItemLabel(GetStructureElementText(*line));
             // A line without a label, or with one that does not follow, is passed over and does
             // not break the count. The first label may be any, as there is nothing to follow yet.
             if (!label || (items > 0 && !ColumnSplit::DoItemLabelsFollow(last, *label, edition))) continue;
             last = *label;
             ++items;
           }
           // Three items are enough whatever else is there. Two items pass with one more line,
           // three lines in all, but not with two more.
           return items > kLeastItems || (items == kLeastItems && lines.size() <= items + kMostOthers);
         });
}

// Sorts the lines of all columns by painting order and looks at how often a line comes directly
// after one of its own column. Columns of running text are usually painted one after the other;
// here they take turns.
bool AreTextsPaintedAcross(const CJXQDFLR_StructureElement& set) {
  constexpr float kNarrowest = 10;  // font sizes
  const std::optional<float> size = MeanFontSize(set);
  if (!size || Children(set).size() < 2) return false;
  std::vector<std::pair<const CJXQDFLR_ContentElement*, const CJXQDFLR_StructureElement*>> lines;
  for (CJXQDFLR_StructureElement* column : Children(set)) {
    const float width = BoxOf(*column).Width();
    std::vector<float> lengths;
    for (const CJXQDFLR_StructureElement* line : CollectTopmostLineLikeElements(*column, *size)) {
      const ElementList content = GetContentElementsDeep(*line);
      if (content.empty()) continue;
      lengths.push_back(BoxOf(*line).Width());
      // The first piece of content stands for the line in the painting order; lines without
      // content have no place in it.
      lines.emplace_back(content.front(), column);
    }
    // A narrow column, or one that does not read as running text, ends the test for the whole set.
    if (width < kNarrowest * *size || !IsRunningText(lengths, width)) return false;
  }
  std::ranges::stable_sort(lines, ElementContentOrderLess, [](const auto& line) { return line.first; });
  // The longest column goes on by itself where the others have ended.
  const auto was_painted_across = [&](const CJXQDFLR_StructureElement* column) {
    const auto is_of_column = [&](const auto& line) { return line.second == column; };
    size_t count = 0, follow = 0;  // the line above directly
    for (size_t i = 0; i < lines.size(); ++i) {
      if (!is_of_column(lines[i])) continue;
      ++count;
      follow += i > 0 && is_of_column(lines[i - 1]);
    }
    // Two columns of three lines painted in turn give 0 of 3. Painted one after the other they
    // give 2 of 3, and 4 < 3 fails.
    return 2 * follow < count;
  };
  // One column may fail. If A has 6 lines and B has 2, the last lines of A follow each other: 3 of
  // 6 fails for A, but B passes, and that is enough.
  return std::ranges::count_if(Children(set), was_painted_across) + 1 >= std::ssize(Children(set));
}

// Goes through groups and column sets level by level. A parent without children fails, be it the
// element itself or a group inside it.
bool HasOnlyColumnContent(const CJXQDFLR_StructureElement& element, float line_height) {
  std::deque<const CJXQDFLR_StructureElement*> open{&element};
  for (; !open.empty(); open.pop_front()) {
    const CJXQDFLR_StructureElement& parent = *open.front();
    if (Children(parent).empty()) return false;
    for (const CJXQDFLR_StructureElement* child : Children(parent)) {
      if (child->Is(kFigure)) {
        // A figure is let by only as the ground of a background group. This comes before the test
        // for small items, so even a tiny figure elsewhere fails.
        if (HasCode(*child, attr::kPlacement, Placement::kBackground) &&
            HasCode(parent, attr::kLRMode, LRMode::kBackground)) {
          continue;
        }
        return false;
      }
      if (HasCode(parent, attr::kLRMode, LRMode::kColumn) && IsSmallInlineItem(*child, line_height)) continue;
      // A section counts as text and is not entered. What is neither section, group nor column set
      // fails below, a table among them.
      if (child->Is(kSection)) continue;
      if (!child->Is(kGroup) && !child->Is(kColumnSet)) return false;
      if (!IsPureSectionTree(*child)) open.push_back(child);
    }
  }
  return true;
}

// Climbs from the owner, and the nearest ancestor with a telling mode decides. An ancestor without
// a mode or a background group ends the climb, even if a table lies further out. A bordered mode
// on anything but a table is passed.
bool IsOutsideTableOrFigure(const CJXQDFLR_StructureElement& element) {
  for (const CJXQDFLR_StructureElement* at = element.GetOwner(); at; at = at->GetOwner()) {
    switch (at->GetAttr(attr::kLRMode)) {
      case LRMode::kNone:
        return true;
      case LRMode::kBordered:
      case LRMode::kHalfTable:
        if (at->Is(kTable)) return false;
        break;
      case LRMode::kFigure:
        if (at->Is(kGroup)) return false;
        break;
      case LRMode::kBackground:
        if (at->Is(kGroup)) return true;
        break;
      default:
        break;
    }
  }
  return true;
}

// The band is first that of the first column. The overlap is tested both ways round; when it holds
// just the second way, the column's own extent becomes the band for those that follow. Earlier
// columns are not tested again.
bool ColumnsShareVerticalBand(const CJXQDFLR_StructureElement& element) {
  constexpr float kNearly = 0.9f;
  if (Children(element).empty()) return false;
  CJXQDFLR_FloatRange band = BoxOf(*Children(element)[0]).Vertical();
  for (const CJXQDFLR_StructureElement* column : Children(element).subspan(1)) {
    const CJXQDFLR_FloatRange extent = BoxOf(*column).Vertical();
    if (FloatRangesOverlapByRatio(band, extent, kNearly)) continue;
    if (!FloatRangesOverlapByRatio(extent, band, kNearly)) return false;
    band = extent;
  }
  return true;
}

bool ColumnProportionsLookTabular(const ColumnSetFacts& facts, Proportions proportions) {
  const StructureSpan columns = Children(facts.set);
  const CJXQDFLR_StructureElement* const section = ClimbToSectionLevel(facts.set);
  if (!section || columns.empty()) return false;
  const CJXQDFLR_Rect region = BoxOf(*section), box = BoxOf(facts.set);
  const float region_width = region.Width(), width = box.Width();
  if (!region.HasArea() || !box.HasArea()) return false;
  // Three columns close together are a table however narrow it is; two may be labels with their texts.
  if (columns.size() < 3 &&
      region_width * LeastShareOfRegion(std::ranges::max(CountColumnLines(facts)), proportions) > width) {
    return false;
  }
  if (HasOverlappingForeignBlock(facts.set, facts.page)) return false;

  const ColumnSizes sizes(columns);
  const float least = sizes.LeastWidth(), most = sizes.MostWidth(), ratio = least / most;
  // The ratio above is of no use when the widest column has no width. It must not be read before
  // this test.
  if (!(most >= kEpsilon)) return false;
  const size_t count = columns.size();
  // Columns of 30 and 400 in a region of 600 fail: the ratio is 0.075, and 400 is more than 360.
  if (proportions == Proportions::kStrict && count == 2 && ratio < 0.1f && most > 0.6f * region_width)
    return false;

  // A column as wide as this is one of running text.
  float scale = region_width > kWidePage && region_width > region.Height() ? kUsualWidth / region_width : 1;
  // Ragged text raises the scale, so that a wider column can still be a table's. A share of 0.3
  // turns a scale of 1 into about 1.22.
  if (const auto ragged = RaggedShare(*columns[sizes.narrowest], facts.line_height))
    scale = std::sqrt(scale * scale + (1 - *ragged) * (1 - *ragged));
  // Judges by the narrowest column. In a region of 500 with a set of 450, a share of 0.3 gives a
  // limit of 135 at scale 1.
  const auto is_wide = [&](float share_of_set) {
    return least > scale * std::max(0.2f * region_width, share_of_set * width);
  };
  // Columns of nearly equal width that are also wide look like those of running text.
  if (ratio > 0.8f && is_wide(0.3f)) return false;

  // A sliver beside columns that are all alike.
  const auto wide = std::ranges::count_if(sizes.widths, [&](float other) { return other > 0.9f * most; });
  // Holds when every column but the narrowest has over 0.9 of the greatest width. The sliver must
  // also be low, under 0.3 of the tallest.
  if (static_cast<size_t>(wide) + 1 == count && sizes.heights[sizes.narrowest] < 0.3f * sizes.MostHeight() &&
      least < 0.3f * most) {
    return false;
  }
  // Two columns must not differ too much in height. Widths of 100 and 400 fail with heights of 30
  // and 200, widths of 300 and 400 already with heights of 80 and 200.
  if (count < 3 && ((ratio < 0.33f && sizes.LeastHeight() < 0.2f * sizes.MostHeight()) ||
                    (ratio > 0.6f && sizes.LeastHeight() < 0.5f * sizes.MostHeight()))) {
    return false;
  }
  // Clearly uneven columns pass. For the others the share falls with their number: 0.45 for two,
  // 0.3 for three, 0.225 for four, and 0.15 from six on.
  return ratio <= 0.6f || !is_wide(std::max(2 / static_cast<float>(count) * 0.45f, 0.15f));
}

}  // namespace layout
