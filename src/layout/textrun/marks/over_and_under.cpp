// Groups graphics that stand over or under the words of a line.

#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/rule_position.h"
#include "layout/textrun/marks/mark_runs.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

CJXQDFLR_Rect TurnedBoxOfAll(const LineEdit& line, const StructureList& marks) {
  CJXQDFLR_Rect box;
  for (const Element* mark : marks) box.Union(TurnedBox(line, *mark));
  return box;
}

// The marks beside each stretch of text, and those before, between and behind them. Strokes that go on from
// one word to the next join the two. Nothing when a mark has no clear place.
std::optional<MarkGroups> AssignMarksToTextRanges(const LineEdit& line, const StructureList& marks,
                                                  CJXQDFLR_RangeList text, float half_height) {
  std::vector<CJXQDFLR_FloatRange> extents;
  for (const Element* mark : marks) extents.push_back(TurnedBox(line, *mark).Horizontal());
  // A stroke joins two words if it touches the gap and at least one of them. With words at 10 to
  // 30 and 40 to 60, a stroke from 12 to 35 makes them one stretch, but one from 32 to 38 lies in
  // the gap alone and does not.
  const auto bridges = [&](int gap) {
    return std::ranges::any_of(extents, [&](const CJXQDFLR_FloatRange& extent) {
      return extent.Intersects(text.GapAt(gap)) &&
             (extent.Intersects(text.At(gap)) || extent.Intersects(text.At(gap + 1)));
    });
  };
  // After a merge the next gap has the same index, so the index only moves on when nothing was
  // merged.
  for (int gap = 0; gap < text.GapCount();) bridges(gap) ? text.MergeWithNext(gap) : void(++gap);

  MarkGroups groups;
  size_t placed = 0;
  const auto add_group = [&](auto belongs) {
    StructureList group;
    for (size_t i = 0; i < marks.size(); ++i) {
      if (belongs(extents[i])) group.push_back(marks[i]);
    }
    placed += group.size();
    if (!group.empty()) groups.push_back(std::move(group));
  };
  add_group([&](const CJXQDFLR_FloatRange& extent) { return extent.hi < text.Front().lo; });
  // The groups come out from left to right, each stretch before the gap behind it. The joining
  // below relies on that, as it compares a group with the last one only.
  for (int i = 0; i < text.Count(); ++i) {
    add_group([&](const CJXQDFLR_FloatRange& extent) { return extent.Intersects(text.At(i)); });
    add_group([&](const CJXQDFLR_FloatRange& extent) {
      return i + 1 < text.Count() ? extent.Intersects(text.GapAt(i)) : extent.lo > text.At(i).hi;
    });
  }
  // A mark that no group took lowers the count, one taken twice raises it. The caller then keeps
  // these marks ungrouped.
  if (placed != marks.size()) return std::nullopt;

  MarkGroups joined;
  for (StructureList& group : groups) {
    if (!joined.empty()) {
      const CJXQDFLR_Rect last = TurnedBoxOfAll(line, joined.back()), next = TurnedBoxOfAll(line, group);
      // With a half height of 6, a group that ends at 30 takes in one that begins at 34 but not
      // one at 37. Both must also share some height, so an underline does not go on in a mark that
      // stands lower.
      if ((last.Horizontal().Intersects(next.Horizontal()) || next.left - last.right < half_height) &&
          last.Vertical().Intersects(next.Vertical())) {
        joined.back().insert(joined.back().end(), group.begin(), group.end());
        continue;
      }
    }
    joined.push_back(std::move(group));
  }

  // A double line is two marks.
  MarkGroups rows;
  // Clustering looks at horizontal distance alone and would run the two strokes of a double line
  // together. Strokes at 48 to 48.5 and 46 to 46.5 therefore become two groups here. The extra
  // slot takes marks that no band contains.
  for (const StructureList& group : joined) {
    CJXQDFLR_RangeList bands;
    for (const Element* mark : group) bands.InsertRange(TurnedBox(line, *mark).Vertical());
    MarkGroups in_band(bands.Count() + 1);
    for (Element* mark : group) {
      const int band = bands.FindContainingRange(TurnedBox(line, *mark).Vertical());
      in_band[band < 0 ? bands.Count() : band].push_back(mark);
    }
    for (StructureList& band : in_band) {
      if (!band.empty()) rows.push_back(std::move(band));
    }
  }
  return rows;
}

}  // namespace

void RegroupOverUnderMarks(LineEdit& line) {
  const WritingDirection direction = line.element.GetOrientation().GetWritingDirection();
  // Over and under are judged only for text that runs horizontally; other lines stay as they are.
  if (direction != WritingDirection::kLeftToRight && direction != WritingDirection::kRightToLeft) return;
  StructureList marks, others;
  for (Element* child : line.children) (IsMark(*child) ? marks : others).push_back(child);
  if (marks.empty() || others.empty()) return;

  // The box against which rules are judged covers the whole line, the marks included. Text counts
  // with its font-clipped box, graphics with their own.
  CJXQDFLR_Rect all;
  for (const Element* child : line.children) {
    ForEachContentElement(*child, [&](const CJXQDFLR_ContentElement& element) {
      all.Union(TurnedBox(line, element, element.IsText() ? Measure::kFontClipped : Measure::kGlyphs));
    });
  }
  CJXQDFLR_RangeList text;
  for (const Element* child : others) text.InsertRange(TurnedBox(line, *child).Horizontal());
  // Measured before unclassified marks join the others, so that a tall picture does not widen the
  // distance at which strokes merge.
  const float half_height = HalfOfTallest(line, others);

  StructureList over, under;
  for (Element* mark : marks) {
    switch (ClassifyRulePosition(TurnedBox(line, *mark), all, {})) {
      case Decoration::kOverline:
        over.push_back(mark);
        break;
      case Decoration::kUnderline:
        under.push_back(mark);
        break;
      default:
        others.push_back(mark);
    }
  }
  if (over.empty() && under.empty()) return;
  // Each side is grouped by itself, so an overline never merges with an underline.
  for (const StructureList& rules : {over, under}) {
    if (rules.empty()) continue;
    StructureList merged;
    if (const auto groups = AssignMarksToTextRanges(line, rules, text, half_height)) {
      merged = MergeRunsIntoGroups(line, ClusterMarkRuns(line, *groups, half_height));
    }
    // Without a merge the marks go back as they were. The children are replaced below, and marks
    // missing from the new list would vanish from the line.
    if (merged.empty()) merged = rules;
    others.insert(others.end(), merged.begin(), merged.end());
  }
  line.children = std::move(others);
  line.Sort();
}

}  // namespace layout
