// A closer look at what draws each line of the grid: RefineLineMembers of ruling_elements.h.

#include <unordered_set>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/cells/ruling_elements.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Looks at the lowest byte of the pixel only; 254 and 255 pass.
constexpr bool IsSaturatedRule(Argb pixel) { return (pixel & 0xFF) >= 254; }

using ElementSet = std::unordered_set<const CJXQDFLR_ContentElement*>;

// One character code can stand for several letters or none, so the length of the text is checked
// as well before its first sign is read.
bool IsDotOrDashText(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text || text->GetCharCount() != 1 || !BoxOf(*text).IsDotLike()) return false;
  const CJXQ_WideString sign = text->GetText();
  return sign.GetLength() == 1 && (sign[0] == L'.' || sign[0] == L'-');
}

// But for a tenth of its own length at either end.
bool CoversRange(const CJXQDFLR_FloatRange& cover, const CJXQDFLR_FloatRange& range) {
  // For a range from 100 to 200 the slack is 10 at either end. A cover from 108 to 195 is enough,
  // while one from 115 to 200 misses 15 at the start and fails.
  constexpr float kTolerance = 0.1f;
  const CJXQDFLR_FloatRange common = cover.Intersection(range);
  const float slack = range.Length() * kTolerance;
  return cover.Contains(range) ||
         (common.HasLength() && common.lo - range.lo <= slack && range.hi - common.hi <= slack);
}

// One cover has to do it alone. Two halves that meet in the middle do not add up, so callers merge
// near neighbours first.
bool AnyCovers(const CJXQDFLR_RangeList& covers, const CJXQDFLR_FloatRange& range) {
  return std::ranges::any_of(covers, [&](const auto& cover) { return CoversRange(cover, range); });
}

// Goes through the members of each grid line and hands back those that do not draw it. Members
// leave their line at once, while the list of rulings is corrected only in TakeHandedBack, which
// therefore has to come last.
class LineRefiner {
 public:
  LineRefiner(TableRegion& region, const ElementList& outlines)
      : region_(region), outlines_(outlines.begin(), outlines.end()) {
    // Parts of double rules are noted by axis, because Refine would otherwise take one of two
    // parallel strokes for a stray beside the line.
    for (const Axis axis : base::kAxes) {
      for (const auto& [band, rules] : region.line_members.double_rules[axis]) {
        for (const ElementList& rule : rules) protected_[axis].insert(rule.begin(), rule.end());
      }
    }
  }

  void RefineRows() {
    for (auto& [position, members] : region_.line_members.lines.x) {
      // A single member has no other to be measured against and stays.
      if (members.size() > 1) Refine(Axis::X, position, members);
    }
  }

  void RefineColumns() {
    std::map<int, ElementList>& lines = region_.line_members.lines.y;
    std::vector<int> removed;
    // The loop steps by hand, since erasing a line already yields the next one.
    for (auto line = lines.begin(); line != lines.end();) {
      auto& [position, members] = *line;
      if (!IsColumnOfDots(members)) {
        if (members.size() > 1) Refine(Axis::Y, position, members);
        ++line;
        continue;
      }
      HandBack(members, [](const auto&) { return true; });
      // The edges of the picture and lines with a record of their own stay in the grid even when
      // all their members are handed back.
      const bool is_edge = position == 0 || position == region_.width() - 1;
      if (is_edge || FindRecord(region_.rulings.records.y, position)) {
        ++line;
      } else {
        // The position refers into the map entry, so it is noted before that entry is erased.
        removed.push_back(position);
        line = lines.erase(line);
      }
    }
    // The grid is changed once, after the loop, because the flags for the segments are built from
    // the full list of columns.
    if (!removed.empty()) RemoveVerticalGridLines(removed);
  }

  // An element handed back from any line leaves the rulings altogether, even if another line still
  // lists it. The list is moved out, so this can be called only once.
  ElementList TakeHandedBack(ElementList& rulings) {
    std::erase_if(rulings, [&](const auto* element) { return known_.contains(element); });
    for (CJXQDFLR_ContentElement* const element : handed_back_) {
      if (CJXQDFLR_PathElement* const path = AsPathElement(element)) path->SetPathFlag(false);
    }
    return std::move(handed_back_);
  }

 private:
  void HandBack(ElementList& members, auto test) {
    std::erase_if(members, [&](CJXQDFLR_ContentElement* element) {
      if (!test(*element)) return false;
      // An element may be a member of several lines; the set sees to it that it is handed back
      // once.
      if (known_.insert(element).second) handed_back_.push_back(element);
      return true;
    });
  }

  // Full stops or hyphens that only happen to stand below each other.
  bool IsColumnOfDots(const ElementList& members) const {
    constexpr float kDrawnRule = 0.5f;
    CJXQDFLR_RangeList covered;
    for (const CJXQDFLR_ContentElement* element : members) {
      // Outlines neither prove nor disprove a column of dots. Any other member that is not a dot
      // or dash settles it at once: this is a real line.
      if (outlines_.contains(element)) continue;
      if (!IsDotOrDashText(*element)) return false;
      covered.InsertRange(BoxOf(*element, Measure::kFontClipped).Vertical());
    }
    // The loop has shown that a lone member is a dot or dash unless it is an outline, which it
    // skipped.
    if (members.size() == 1) return !outlines_.contains(members[0]);
    // Stops 1 high that recur every 10 cover about a tenth of the height and are no line. Dots
    // that cover half or more are taken for a dotted rule. If there were only outlines, nothing is
    // covered and the line stays.
    return !covered.IsEmpty() && covered.CoverageRatio() < kDrawnRule;
  }

  void RemoveVerticalGridLines(const std::vector<int>& removed) {
    std::vector<int>& columns = region_.rulings.positions.y;
    const auto is_removed = [&](int column) { return VectorContainsInt(removed, column); };
    // Segments are thinned out only while they match the columns one to one, and before the
    // columns themselves are erased, as the flags go by index.
    if (region_.segments.columns() == std::ssize(columns)) {
      std::vector<bool> keep;
      for (const int column : columns) keep.push_back(!is_removed(column));
      region_.segments.KeepLines(Axis::Y, keep);
    }
    std::erase_if(columns, is_removed);
  }

  // The pixels of a line. At the edge of the picture a second frame line may run beside it.
  PixelRect BandOf(Axis axis, int position) const {
    const KeyBitmap picture = region_.picture();
    const bool is_row = axis == Axis::X;
    CJXQDFLR_IntRange band = CJXQDFLR_IntRange::At(position);
    // With a top inset of 2, the band of row 0 reaches 2 pixels further into the picture; at the
    // last line it grows backwards instead.
    if (position == 0) band.end += is_row ? region_.frame_insets.top : region_.frame_insets.left;
    if (position == LastLine(picture, axis)) {
      band.begin -= is_row ? region_.frame_insets.bottom : region_.frame_insets.right;
    }
    return PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), band);
  }

  void Refine(Axis axis, int position, ElementList& members) {
    constexpr float kJoint = 0.05f, kNarrowGap = 1;
    const bool is_outer_row = axis == Axis::X && (position == 0 || position == region_.height() - 1);
    // The outer rows may be drawn with thicker rules before a member counts as a bar.
    const float thickest = is_outer_row ? thickest::kShortRule : thickest::kHairline;
    const PixelRect band = BandOf(axis, position);

    CJXQDFLR_RangeList thin_rules, rules_on_line;
    CJXQDFLR_Rect line_box;
    ElementList thick, beside;
    for (CJXQDFLR_ContentElement* element : members) {
      // Outlines, parts of double rules and elements with several marks are not judged here: what
      // they draw cannot be measured by this one line.
      if (outlines_.contains(element) || protected_[axis].contains(element) ||
          region_.marks.Of(*element).size() > 1) {
        continue;
      }
      const CJXQDFLR_Rect box = BoxOf(*element);
      const CJXQDFLR_FloatRange extent = Along(box, axis);
      if (Across(box, axis).Length() <= thickest) {
        // The small widening lets pieces that meet end to end overlap, so that they count as one
        // rule.
        thin_rules.InsertRange(extent.Inflated(kJoint, kJoint));
      } else {
        thick.push_back(element);
      }
      const std::optional<PixelRect> pixels = element->IsPath() ? region_.PixelBox(box) : std::nullopt;
      if (!pixels) continue;
      // A ruling is on the line if it lies within the band or covers it entirely. One that only
      // overlaps it in part counts as beside.
      if (band.Contains(*pixels) || pixels->Contains(band)) {
        line_box.Union(box);
        rules_on_line.InsertRange(extent);
      } else {
        beside.push_back(element);
      }
    }
    // Dashes with gaps below 1 become one range. Thin rules from 10 to 50 and from 50.6 to 90 thus
    // cover a bar from 10 to 90, which neither would alone.
    thin_rules.MergeCloserThan(kNarrowGap);
    rules_on_line.MergeCloserThan(kNarrowGap);

    ElementSet refused;
    for (const CJXQDFLR_ContentElement* element : thick) {
      // A thick member is refused only where thin rules already draw the line; without them it may
      // be the line itself.
      if (!thin_rules.IsEmpty() && CoversThinRules(axis, *element, thin_rules)) refused.insert(element);
    }
    // It runs along rules that are there, but does not touch them.
    constexpr float kTouch = 0.01f;
    const CJXQDFLR_Rect reach = line_box.Inflated(kTouch, kTouch);
    for (const CJXQDFLR_ContentElement* element : beside) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      // Both must hold. A stroke that touches the line's box may be part of its thickness, and one
      // with no rule along it may be the only thing drawn there.
      if (AnyCovers(rules_on_line, Along(box, axis)) && !box.Intersects(reach)) refused.insert(element);
    }
    HandBack(members, [&](const auto& element) { return refused.contains(&element); });
    // Runs after the refused members are gone, so that they do not distort the spread and the gaps
    // it measures.
    HandBackStragglers(axis, position, members);
  }

  // A bar over thin rules, or one that is ruled all over.
  bool CoversThinRules(Axis axis, const CJXQDFLR_ContentElement& element,
                       const CJXQDFLR_RangeList& thin_rules) const {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(element), axis);
    // The first run of thin rules is tried before the picture is looked at. It decides even for a
    // bar that reaches beyond the picture.
    if (CoversRange(thin_rules.Front(), extent)) return true;
    if (const std::optional<PixelRect> pixels = region_.PixelBox(element)) {
      const KeyBitmap picture = region_.picture();
      const PixelRect inside = pixels->Intersection(picture.Bounds());
      // In a row, a bar that sticks out of the picture is not refused on account of the later
      // runs.
      if (axis == Axis::X && inside != *pixels) return false;
      // An empty intersection has no pixels to fail the test, so it is excluded first.
      if (!inside.IsEmpty() && picture.AllMatch<IsSaturatedRule>(inside)) return true;
    }
    return AnyCovers(thin_rules, extent);
  }

  // A few members that lie apart from the line's own rulings, where these make up all that is drawn there.
  void HandBackStragglers(Axis axis, int position, ElementList& members) {
    constexpr float kLeastSpread = 3, kLeastGap = 2;
    // The comparison is negated so that a spread that is not a number also ends here. Besides a
    // spread of 3, there must be a gap of 2 between members across the line.
    if (members.size() < 2 || members.size() > 5 ||
        !(Across(BoxOf(members), axis).Length() >= kLeastSpread) ||
        ProjectBoxes(members, Other(axis)).ExtremeGap(Extreme::kLargest) < kLeastGap) {
      return;
    }
    ElementList on_line, stragglers;
    CJXQDFLR_IntRangeSet covered;
    for (CJXQDFLR_ContentElement* element : members) {
      const ElementMark* mark = region_.marks.OnlyOf(*element);
      if (!mark) continue;
      // Only a mark that begins exactly at the line's position counts as its own ruling. Members
      // without a single mark go into neither list and stay.
      if (Across(mark->place.box, axis).begin == position) {
        on_line.push_back(element);
        covered.Insert(Along(mark->place.box, axis));
      } else {
        stragglers.push_back(element);
      }
    }
    // The gap must lie between the two lists as wholes, not merely somewhere among the stragglers.
    const CJXQDFLR_RangeList apart{Across(BoxOf(on_line), axis), Across(BoxOf(stragglers), axis)};
    if (apart.ExtremeGap(Extreme::kLargest) < kLeastGap) return;
    for (const CJXQDFLR_IntRange run :
         CollectLightPixelRanges(region_.picture(), axis, position, /*drop_short=*/true)) {
      // If a drawn run extends beyond the line's own rulings, say from 10 to 90 where they cover
      // 10 to 60, the stragglers may draw the remainder, so all members stay.
      if (!covered.ContainsRange(run)) return;
    }
    HandBack(members, [&](CJXQDFLR_ContentElement& element) {
      return std::ranges::find(stragglers, &element) != stragglers.end();
    });
  }

  TableRegion& region_;
  const ElementSet outlines_;
  PerAxis<ElementSet> protected_;  // they draw double rules
  // all that were handed back so far, from rows and columns alike
  ElementSet known_;
  ElementList handed_back_;
};

}  // namespace

// Changes the line members and, for columns of dots, the grid itself; the handed back elements are
// removed from the given rulings. Rows and columns share one refiner, so an element refused in
// both is returned once.
ElementList RefineLineMembers(TableRegion& region, ElementList& rulings, const ElementList& outlines) {
  LineRefiner refiner(region, outlines);
  refiner.RefineRows();
  refiner.RefineColumns();
  return refiner.TakeHandedBack(rulings);
}

}  // namespace layout
