/*
 * Holds the tests that speak against a set of columns, each answering true when the set looks like
 * something else. Two of them climb the owners of the set, one for foreign elements over its box
 * and one for a small painted ground around it. The other two judge how many lines the columns
 * hold and how wide they are, the last of them only for a set on a ground. The tests read the tree
 * and leave it unedited. What is costly to collect, the grids of child boxes and the list of
 * tables, is kept per job and shared by the calls.
 */
#include "layout/processors/columns/column_checks.h"

#include <algorithm>
#include <unordered_map>

#include "layout/basics/box_grid.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/columns/line_alignment.h"

namespace layout {
namespace {

using enum StructureType;

// ---- What lies over it

// A cover lies over columns on purpose. So may a figure beside parts of a column that have no place in it.
bool InCoverOrUnspannedColumnGroup(const CJXQDFLR_StructureElement& element) {
  // Only the direct owner counts; a cover further up does not excuse the figure.
  const CJXQDFLR_StructureElement* group = element.GetOwner();
  if (!group) return false;
  if (HasCode(*group, attr::kLRMode, LRMode::kCover)) return true;
  // A child has a place as soon as its rows or its columns are numbered, so a single numbered
  // child makes the group fail the test below.
  const auto has_no_place = [](const CJXQDFLR_StructureElement* child) {
    const CellSpan span = child->GetAttr(attr::kRowColSpan);
    return span.rows.IsEmpty() && span.columns.IsEmpty();
  };
  // all_of holds for an empty list, so the emptiness test is what keeps a group without children
  // from passing.
  return HasCode(*group, attr::kLRMode, LRMode::kColumn) && !Children(*group).empty() &&
         std::ranges::all_of(Children(*group), has_no_place);
}

bool IsStamp(const CJXQDFLR_StructureElement& element) {
  return HasCode(element, attr::kLRMode, LRMode::kDetected) &&
         HasCode(element, attr::kDecoration, Decoration::kStamp);
}

// Whether `other`, which stands in one group with `branch`, may lie over what is in that.
bool MayLieOver(const CJXQDFLR_StructureElement& other, const CJXQDFLR_StructureElement& branch,
                const CJXQDFLR_Rect& box) {
  // An edition switch, indexed by the version of the element: where it is off, a stamp is in the
  // way like any other figure.
  constexpr Editions kKnowsStamps = kFullOnly;
  switch (other.GetType()) {
    case kArtifacts:
    case kRulings:
      return true;
    case kFigure:
      // The owner of the branch is followed without a null test. The caller passes a branch that
      // is a child of the group being searched, so it has one.
      return HasCode(*branch.GetOwner(), attr::kLRMode, LRMode::kBackground) ||
             InCoverOrUnspannedColumnGroup(branch) || (kKnowsStamps[other.GetVersion()] && IsStamp(other));
    case kDecoration:
      return IsNonBodyBlock(other, box.Horizontal());
    default:
      return false;
  }
}

// Keyed by the address of the group whose children are in the grid.
struct ChildGrids : UntilEdited<std::unordered_map<const CJXQDFLR_StructureElement*, BoxGrid>> {};

// The grid answers with positions, which are then looked up in the children of the group. That
// works only while the grid was built from the same children in the same order.
StructureList ChildrenMeeting(const CJXQDFLR_StructureElement& group, const CJXQDFLR_Rect& box) {
  CJXQDFLR_RecognizeContext& context = group.GetRecognizeContext();
  auto& grids = context.PerJob<ChildGrids>().Current(context);
  auto found = grids.find(&group);
  // Built when a group is first asked about. Sets with the same ancestors then share the grid
  // instead of testing every child again.
  if (found == grids.end()) found = grids.emplace(&group, BoxesOf(Children(group))).first;
  StructureList children;
  for (const int index : found->second.Meeting(box)) children.push_back(Children(group)[index]);
  return children;
}

// ---- Painted grounds

bool IsSmallFilledBackground(const CJXQDFLR_StructureElement& element, float largest_area) {
  if (!HasCode(element, attr::kPlacement, Placement::kBackground)) return false;
  // A recorded colour decides alone. Without one, all content must be paths for which a colour is
  // found; an element without content passes, as all_of holds for nothing.
  if (const Argb* color = element.FindAttr(attr::kColor)) {
    // Any value below this has an empty top byte, so 0x00FFFFFF is turned down as fully
    // transparent and 0x01000000 just passes.
    constexpr Argb kLeastOpaque = 0x01000000;
    if (*color < kLeastOpaque) return false;
  } else if (!std::ranges::all_of(GetContentElementsDeep(element), [](const auto* content) {
               return content->IsPath() && GetElementColor(*content);
             })) {
    return false;
  }
  return BoxOf(element).Area() <= largest_area;
}

// ---- Lines

struct LineCounts {
  // The start values let the first column set both. For a set without columns `most` stays 0, so
  // AreEnough() is false.
  size_t fewest = std::numeric_limits<size_t>::max(), most = 0;
  CJXQDFLR_FloatRange widths;  // of the columns, from the narrowest to the widest
  float all_widths = 0;

  // Columns of 3 and 40 lines are enough, since the shorter has more than two. With 2 and 4 they
  // still are (4 >= 4), with 2 and 5 no longer (4 < 5), and with 2 and 2 the first test fails.
  bool AreEnough() const { return most > 2 && (fewest > 2 || 2 * fewest >= most); }
};

LineCounts CountLines(const CJXQDFLR_StructureElement& set, Axis along_lines, float line_height) {
  LineCounts counts;
  for (CJXQDFLR_StructureElement* column : Children(set)) {
    // Only topmost items count, so a line inside a small decoration that already counts as a line
    // is not counted twice.
    const size_t lines = CollectTopmostLineLikeElements(*column, line_height).size();
    counts.fewest = std::min(counts.fewest, lines);
    counts.most = std::max(counts.most, lines);
    const float width = Along(BoxOf(*column), along_lines).Length();
    // Each width goes in as a range of no length, so widths of 100 and 240 leave lo at 100 and hi
    // at 240.
    counts.widths.Union({width, width});
    counts.all_widths += width;
  }
  return counts;
}

// The inside of the set has no wide gaps.
bool HasDenseInlineCoverage(const CJXQDFLR_StructureElement& set, Axis along_lines) {
  // All rows are projected onto one axis, so a gap in one row does not count where the text of
  // another row bridges it.
  return ProjectBoxes(GetContentElementsDeep(set), along_lines).CoverageRatio() > 0.7f;
}

// The list does not say which page it came from, so callers must pass the same page throughout a
// job.
struct PageTables : UntilEdited<StructureList> {};

// A table directly above or below, with only groups around it that have nothing else beside the set.
bool TableAdjoinsColumnSet(const CJXQDFLR_StructureElement& set, Axis along_lines,
                           const CJXQDFLR_StructureElement& page) {
  constexpr float kNearest = 1;  // points
  const CJXQDFLR_Rect box = BoxOf(set);
  const CJXQDFLR_FloatRange along = Along(box, along_lines), across = Across(box, along_lines);
  // An ancestor of the table may be passed if it is a grouping type and either encloses the set or
  // shares no stretch of the line axis with it. The set itself is refused, which rules out tables
  // inside it.
  const auto leads_on = [&](const CJXQDFLR_StructureElement& element) {
    const bool is_group = element.Is(kRoot) || element.Is(kPart) || element.Is(kGroup) ||
                          element.Is(kColumnSet) || element.Is(kTable);
    return is_group && &element != &set &&
           (BoxOf(element).Contains(box) || !along.Intersects(Along(BoxOf(element), along_lines)));
  };
  const auto adjoins = [&](const CJXQDFLR_StructureElement* table) {
    const CJXQDFLR_Rect other = BoxOf(*table);
    const CJXQDFLR_FloatRange other_across = Across(other, along_lines);
    // A table around the set does not adjoin it. Otherwise the two must share a stretch along the
    // lines and, across them, overlap or lie within a point: a set from 100 to 300 adjoins a table
    // that starts at 300.8.
    return !other.Contains(box) && along.Intersects(Along(other, along_lines)) &&
           (across.Intersects(other_across) || FloatNearlyEqual(across.lo, other_across.hi, kNearest) ||
            FloatNearlyEqual(across.hi, other_across.lo, kNearest)) &&
           !FindAncestorIf(*table, [&](const auto& above) { return !leads_on(above); });
  };
  CJXQDFLR_RecognizeContext& context = set.GetRecognizeContext();
  const StructureList& tables = context.PerJob<PageTables>().Get(
      context, [&] { return CollectDescendants(page, kTable, Nested::kToo); });
  return std::ranges::any_of(tables, adjoins);
}

// The same question for columns on a ground, which may be many.
bool ColumnLineBalanceFailsPlain(const CJXQDFLR_StructureElement& set, Axis along_lines, float line_height) {
  const LineCounts lines = CountLines(set, along_lines, line_height);
  if (!lines.AreEnough()) return true;
  // Aligned lines settle it in favour of the columns, whatever their widths or the fewest lines.
  if (ColumnLinesAreAligned(set, line_height, nullptr)) return false;
  // With widths of 90 and 200 unaligned columns fail, as 90 is below 100; with 110 and 200 they
  // pass.
  return lines.fewest <= 2 || lines.widths.lo < 0.5f * lines.widths.hi;
}

// Wide columns of like width that fill most of the set.
bool HasEvenColumns(const CJXQDFLR_StructureElement& set, float page_width) {
  // A tenth of the page but at least 60, and never more than half the page: a page 800 wide gives
  // 80, one 400 wide gives 60, one 100 wide gives 50.
  const float least_width = std::min(0.5f * page_width, std::max(0.1f * page_width, 60.0f));
  CJXQDFLR_RangeList covered;
  // Starts inside out so that the first wide column sets both ends. Without any, the width test
  // below would pass, but the sum of 0 then fails the test of the share.
  CJXQDFLR_FloatRange widths{page_width, 0};
  float wide_columns = 0;
  for (const CJXQDFLR_StructureElement* column : Children(set)) {
    const CJXQDFLR_FloatRange extent = BoxOf(*column).Horizontal();
    // Narrow columns are covered ground too, so they weigh against the share of the wide ones.
    covered.InsertRange(extent);
    if (!(extent.Length() > least_width)) continue;
    wide_columns += extent.Length();
    widths = {std::min(widths.lo, extent.Length()), std::max(widths.hi, extent.Length())};
  }
  // Wide columns of 200 and 220 are alike, as 200 exceeds 187; 180 and 220 are not.
  return widths.lo > 0.85f * widths.hi && wide_columns > 0.75f * covered.TotalLength() &&
         covered.CoverageRatio() > 0.7f;
}

}  // namespace

bool OverlapsForeignElement(const CJXQDFLR_StructureElement& set) {
  // Five percent of a side, held between 1 and 5: a width of 10 gives 1, of 60 gives 3, of 400
  // gives 5. Neighbours that only touch or slightly cross the edge thus do not count.
  const auto margin = [](float length) { return std::clamp(0.05f * length, 1.0f, 5.0f); };
  const CJXQDFLR_Rect whole = BoxOf(set);
  const CJXQDFLR_Rect box = whole.Inflated(-margin(whole.Width()), -margin(whole.Height()));
  // A set so thin that the margins use it up has no inside to lie over.
  if (!box.HasArea()) return false;

  const CJXQDFLR_StructureElement* branch = &set;
  // `branch` takes the old `at` before that moves up, so it stays the child of `at` that holds the
  // set. Without that the set's own ancestors would count as in the way.
  for (const CJXQDFLR_StructureElement* at = set.GetOwner(); at; branch = at, at = at->GetOwner()) {
    const auto is_in_the_way = [&](const CJXQDFLR_StructureElement* other) {
      return other != branch && !MayLieOver(*other, *branch, box);
    };
    if (std::ranges::any_of(ChildrenMeeting(*at, box), is_in_the_way)) return true;
  }
  return false;
}

bool IsOnBackgroundGroup(const CJXQDFLR_StructureElement& set, const CJXQDFLR_Rect& page) {
  // Comes to 0.45, so on a page of 600 by 800 the ground and its group together may take up to
  // 216000 square units.
  constexpr float kShareOfPage = 0.6f * 0.75f;
  const float largest_area = kShareOfPage * page.Area();
  for (const CJXQDFLR_StructureElement* at = &set; at; at = at->GetOwner()) {
    const CJXQDFLR_StructureElement* ground =
        at->Is(kGroup) ? at->GetAttr(attr::kBackgroundRef).Get() : nullptr;
    if (!ground) continue;
    // A small box of nothing but text says nothing yet: what is around it decides.
    if (IsPureSectionTree(*at) && IsSmallFilledBackground(*ground, largest_area) &&
        BoxOf(*ground).NearlyContains(BoxOf(*at), 0.99f)) {
      continue;
    }
    // The nearest ground that was not passed over gives the final answer, yes or no. One that
    // sticks out of the page answers no even when it is small.
    const CJXQDFLR_Rect both = BoxOf(*ground).United(BoxOf(*at));
    return page.Contains(both) && both.Area() <= largest_area;
  }
  return false;
}

bool ColumnLineBalanceFails(const CJXQDFLR_StructureElement& set, WritingDirection direction,
                            const CJXQDFLR_StructureElement& page, float line_height) {
  constexpr size_t kFewColumns = 3;
  if (Children(set).empty()) return true;
  // Larger sets, and those that hold more than sections in groups and column sets, are not judged
  // by their lines.
  if (Children(set).size() > kFewColumns || !IsPureSectionTree(set)) return false;

  const Axis along_lines = ColumnFrame(direction).LineAxis();
  const LineCounts lines = CountLines(set, along_lines, line_height);
  if (!lines.AreEnough()) return true;
  if (ColumnLinesAreAligned(set, line_height, nullptr)) {
    // Aligned columns pass at once only with more than two lines each and no table next to them.
    // Otherwise the text density at the end decides.
    if (lines.fewest > 2 && !TableAdjoinsColumnSet(set, along_lines, page)) return false;
  } else if (lines.fewest <= 2 || (lines.widths.lo < std::max(0.3f * lines.all_widths, 5 * line_height) &&
                                   lines.widths.lo < 0.5f * lines.widths.hi)) {
    // With a line height of 10 and widths of 60 and 240, the narrow column is under 90 (0.3 of
    // 300) and under 120, so the set fails. With 130 and 240 the first limit is 111, and the
    // density decides.
    return true;
  }
  return !HasDenseInlineCoverage(set, along_lines);
}

bool ColumnSetOnBackground(const CJXQDFLR_StructureElement& set, WritingDirection direction,
                           const CJXQDFLR_StructureElement& ground, const CJXQDFLR_StructureElement& page,
                           float line_height) {
  if (Children(set).empty() || !HasCode(ground, attr::kLRMode, LRMode::kBackground)) return false;
  const auto is_drawing = [](const CJXQDFLR_StructureElement& element) {
    const Decoration kind = element.GetAttr(attr::kDecoration);
    return kind == Decoration::kAxisChart || kind == Decoration::kFlowChart || kind == Decoration::kPieChart;
  };
  const StructureSpan parts = Children(ground);
  // The first child that fits is the one judged, so the order of the children matters when a
  // ground has several.
  const auto found = std::ranges::find_if(
      parts, [&](const auto* part) { return part->HasAttr(attr::kPlacement) || is_drawing(*part); });
  if (found == parts.end()) return false;
  if (is_drawing(**found)) return true;

  constexpr Editions kJudgesPictures = kFullOnly;
  if (!kJudgesPictures[set.GetVersion()]) return false;
  const ElementList picture = GetContentElementsDeep(**found);
  // A ground without content, or one for which a common colour is found, is a plain fill and not a
  // picture.
  if (picture.empty() || GetElementsColor(picture, /*test_edges=*/true)) return false;
  // Even columns are let off only when the set holds more than sections; a set of nothing but
  // sections goes on to have its lines counted.
  if (!IsPureSectionTree(set) && HasEvenColumns(set, BoxOf(page).Width())) return false;
  return ColumnLineBalanceFailsPlain(set, ColumnFrame(direction).LineAxis(), line_height);
}

}  // namespace layout
