// Cuts runs that overlap along the line, and joins what they share.

#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// What sticks out of a range by less does so only because letters overhang.
constexpr float kOverhang = 2;

bool NearlyHolds(const CJXQDFLR_FloatRange& range, const CJXQDFLR_FloatRange& other) {
  return range.Contains(other.Deflate(kOverhang, kOverhang));
}

bool ReadAlike(const Element& a, const Element& b) {
  return a.GetOrientation().GetRotation() == b.GetOrientation().GetRotation() &&
         a.GetOrientation().GetWritingDirection() == b.GetOrientation().GetWritingDirection();
}

// The parts of a run within a stretch of the line and outside it. Either may be null.
struct RunParts {
  Element *inside = nullptr, *outside = nullptr;
};

RunParts SplitRunAtIndex(Element& run, int index, const CJXQDFLR_FloatRange& range, DecoratedLine& line) {
  const int count = run.GetContents().Count();
  if (index <= 0) return {.outside = &run};
  if (index >= count) return {.inside = &run};
  const StructureList pieces = line.line.CutAt(run, {&index, 1});
  const bool tail_is_inside = NearlyHolds(range, line.Along(BoxOf(*pieces[1], line.frame)));
  return tail_is_inside ? RunParts{pieces[1], pieces[0]} : RunParts{pieces[0], pieces[1]};
}

// Runs printed over each other have no order.
Element& MergeRunPair(Element& run, Element& other, DecoratedLine& line) {
  constexpr float kLeastOverlap = 0.35f;
  const CJXQDFLR_Rect box = BoxOf(run, line.frame), other_box = BoxOf(other, line.frame);
  const CJXQDFLR_FloatRange along = line.Along(box), other_along = line.Along(other_box);
  const float longer = std::max(along.Length(), other_along.Length());
  const bool lie_over_each_other =
      !box.OverlapIsMarginal(other_box) && along.Intersection(other_along).Length() >= kLeastOverlap * longer;
  const BlockOrientation orientation =
      ReadAlike(run, other) ? run.GetOrientation() : line.element().GetOrientation();
  const ReadingFrame frame = ReadAlike(run, other) ? line.line.FrameOf(run) : line.frame;
  line.line.Fuse({&run, &other});
  ElementList content = TakeContentElements(run);
  SortElementsByOrientation(content, frame, kLineStart);
  run.GetContents().SetChildren(
      std::move(content), lie_over_each_other ? ContentsKind::kContent : ContentsKind::kTextRun, orientation);
  return run;
}

// Joins what two runs have on the same stretch. What is outside it stays as it is.
void Untangle(Element& first, Element& second, DecoratedLine& line) {
  const CJXQDFLR_FloatRange along = line.Along(BoxOf(first, line.frame)),
                            other = line.Along(BoxOf(second, line.frame));
  const int second_index = FindSplitIndexInRun(&first, along, second, line.frame);
  const int first_index = FindSplitIndexInRun(&second, other, first, line.frame);
  const RunParts b = SplitRunAtIndex(second, second_index, along, line);
  const RunParts a = SplitRunAtIndex(first, first_index, other, line);
  if (!ReadAlike(first, second)) return;
  if (a.inside && b.inside) {
    MergeRunPair(*a.inside, *b.inside, line);
  } else if (a.inside && !a.outside && b.outside) {
    MergeRunPair(*b.outside, *a.inside, line);
  } else if (b.inside && !b.outside && a.outside) {
    MergeRunPair(*a.outside, *b.inside, line);
  }
}

}  // namespace

int FindSplitIndexInRun(const Element* other, const CJXQDFLR_FloatRange& range, const Element& run,
                        const ReadingFrame& frame) {
  const int count = run.GetContents().Count();
  const auto extent_at = [&](int index) { return frame.Along(BoxOf(*run.GetContents().At(index), frame)); };
  // How many items from one end on lie in the range, which grows with them.
  const auto count_from = [&](int index, int step) {
    CJXQDFLR_FloatRange within = range;
    int found = 0;
    for (; index >= 0 && index < count; index += step, ++found) {
      const CJXQDFLR_FloatRange extent = extent_at(index);
      if (!within.Intersection(extent).HasLength() || !NearlyHolds(within, extent)) break;
      within.Union(extent);
    }
    return found;
  };
  if (const int leading = count_from(0, 1)) return leading;
  if (const int trailing = count_from(count - 1, -1)) return count - trailing;
  if (!other || ReadAlike(*other, run)) return -1;

  CJXQDFLR_RangeList covered;
  for (int i = 0; i < count; ++i) covered.InsertRange(extent_at(i));
  for (int gap = 0; gap < covered.GapCount(); ++gap) {
    if (!covered.GapAt(gap).Intersects(range)) continue;
    // The items may be read from either side, and letters that touch cover one stretch.
    const auto is_behind = [&](int index) { return extent_at(index).lo >= covered.GapAt(gap).hi; };
    for (int index = 1; index < count; ++index) {
      if (is_behind(index) != is_behind(0)) return index;
    }
  }
  return -1;
}

void ResolveOverlappingRuns(DecoratedLine& line) {
  line.Sort(line.children);
  for (size_t i = 0; i < line.children.size(); ++i) {
    Element& first = *line.children[i];
    if (!IsTextRun(first)) continue;
    const CJXQDFLR_Rect box = BoxOf(first, line.frame);
    for (size_t j = i + 1; j < line.children.size(); ++j) {
      Element& second = *line.children[j];
      const CJXQDFLR_Rect other = BoxOf(second, line.frame);
      if (line.frame.GapAlong(box, other) >= 0) break;  // so are all that follow
      if (!IsTextRun(second) || !line.Along(box).Intersection(line.Along(other)).HasLength()) continue;
      const bool stay_apart = ReadAlike(first, second) &&
                              first.GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft;
      if (!stay_apart) Untangle(first, second, line);
      if (i == line.children.size() || line.children[i] != &first) --i;  // the next one has taken its place
      break;
    }
  }
  line.Sort(line.children);
}

}  // namespace layout
