// Joins strokes around text into frames, boxes and arrows.

#include <unordered_set>

#include "base/text/unicode_classes.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// ---- Arrows

bool RunsAreOnlyArrows(const StructureList& runs, bool down) {
  // Blanks are skipped but do not count as arrows, so an empty list or runs of blanks alone give
  // false. With `down` set, "↓ ↓" passes and "↓a" does not.
  bool has_arrow = false;
  for (const Element* run : runs) {
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*run)) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      if (!text || !text->GetFont()) return false;
      for (const MeasuredChar& c : MeasuredChars(*text)) {
        if (IsSpaceChar(c.code_point)) continue;
        if (c.code_point != (down ? U'↓' : U'↑')) return false;
        has_arrow = true;
      }
    }
  }
  return has_arrow;
}

// ---- Boxes

// The small runs in a frame; none when anything in it is more than that.
StructureList SmallRunsInside(const Element& frame, float longest, const DecoratedLine& line) {
  // A frame needs at least four times the area of each run in it: a box of 12 by 12 (144) takes a
  // run of 5 by 7 (140 needed), not one of 6 by 7 (168 needed).
  constexpr float kLeastRoom = 4;
  StructureList inside;
  const CJXQDFLR_Rect box = BoxOf(frame, line.frame);
  for (Element* child : line.children) {
    if (!child->Is(StructureType::kSpan)) continue;
    const CJXQDFLR_Rect run = BoxOf(*child, line.frame);
    if (!box.Contains(run)) continue;
    // One run that is too large rules out the whole frame, rather than being left out of it. Runs
    // that are not wholly inside were passed over before.
    if (!(box.Area() >= kLeastRoom * run.Area()) || !(run.LongSide() <= longest)) return {};
    inside.push_back(child);
  }
  return inside;
}

// ---- Frames of four strokes

struct StrokeFrame {
  StructureList strokes;
  CJXQDFLR_Rect box;
};

StrokeFrame StrokesWithin(const StructureList& strokes, const CJXQDFLR_FloatRange& stretch,
                          const DecoratedLine& line) {
  constexpr float kNearlyAll = 0.9f;
  StrokeFrame found;
  for (Element* stroke : strokes) {
    const CJXQDFLR_Rect box = BoxOf(*stroke, line.frame);
    const CJXQDFLR_FloatRange extent = line.Along(box);
    if (!box.HasArea() || !stretch.Intersection(extent).HasLength() ||
        !FloatRangesOverlapByRatio(stretch, extent, kNearlyAll)) {
      continue;
    }
    found.strokes.push_back(stroke);
    found.box.Union(box);
  }
  return found;
}

// A line above and a line below the same stretch.
std::vector<StrokeFrame> FindOutlines(const StructureList& overlines, const StructureList& underlines,
                                      const DecoratedLine& line) {
  // Each length must exceed 0.95 of the other: 100 and 96 pass, 100 and 94 do not, whichever of
  // them is above.
  constexpr float kAlike = 0.95f;
  const auto stretches_of = [&](const StructureList& strokes) {
    CJXQDFLR_RangeList stretches;
    for (const Element* stroke : strokes) {
      const CJXQDFLR_Rect box = BoxOf(*stroke, line.frame);
      if (box.HasArea()) stretches.InsertRange(line.Along(box));
    }
    return stretches;
  };
  const CJXQDFLR_RangeList above = stretches_of(overlines), below = stretches_of(underlines);
  CJXQDFLR_RangeList common;
  // Walks both lists at once and moves on in the one whose stretch ends first, since that stretch
  // can meet nothing further in the other list. 0 to 50 above, with 0 to 20 and 30 to 60 below,
  // gives 0 to 20 and 30 to 50.
  for (int i = 0, j = 0; i < above.Count() && j < below.Count();) {
    const CJXQDFLR_FloatRange stretch = above.At(i).Intersection(below.At(j));
    if (stretch.HasLength()) common.InsertRange(stretch);
    ++(above.At(i).hi < below.At(j).hi ? i : j);
  }
  std::vector<StrokeFrame> outlines;
  for (const CJXQDFLR_FloatRange& stretch : common.Stored()) {
    StrokeFrame frame = StrokesWithin(overlines, stretch, line);
    const StrokeFrame foot = StrokesWithin(underlines, stretch, line);
    const float top = line.Along(frame.box).Length(), bottom = line.Along(foot.box).Length();
    if (!(bottom > kAlike * top && top > kAlike * bottom)) continue;
    Append(frame.strokes, foot.strokes);
    frame.box.Union(foot.box);
    outlines.push_back(std::move(frame));
  }
  return outlines;
}

// Adds the strokes at both ends. False when one is missing.
bool CloseFrame(StrokeFrame& frame, const DecoratedLine& line) {
  constexpr float kThin = 0.1f, kMostThickness = 1, kNearlyAll = 0.9f;
  const CJXQDFLR_FloatRange along = line.Along(frame.box), across = line.Across(frame.box);
  // A tenth of the length, at most 1: 0.6 for a frame 6 long, 1 for one 40 long. It limits both
  // the thickness of an end stroke and how far its middle may lie from the end of the frame.
  const float tolerance = std::min(kThin * along.Length(), kMostThickness);
  const auto covers = [&](const CJXQDFLR_Rect& box, float length) {
    return line.Across(box).Intersection(across).Length() >= kNearlyAll * length;
  };
  StrokeFrame low, high;
  for (Element* child : line.children) {
    if (!IsAnyOf(*child, {StructureType::kDecoration, StructureType::kFigure})) continue;
    const CJXQDFLR_Rect box = BoxOf(*child, line.frame);
    // A stroke with more than a tenth of its own height outside the frame is no end of it. One
    // that is shorter than the frame may still be a piece of an end.
    if (!box.HasArea() || line.Along(box).Length() > tolerance || !covers(box, line.Across(box).Length()))
      continue;
    const float middle = line.Along(box).Center();
    StrokeFrame* end = FloatNearlyEqual(middle, along.lo, tolerance)   ? &low
                       : FloatNearlyEqual(middle, along.hi, tolerance) ? &high
                                                                       : nullptr;
    if (!end) continue;
    end->strokes.push_back(child);
    end->box.Union(box);
  }
  // Together the pieces at either end must span 0.9 of the frame's height. This goes by their
  // common box, so gaps between them are not seen. The frame is still untouched when the test
  // fails.
  if (!covers(low.box, across.Length()) || !covers(high.box, across.Length())) return false;
  Append(frame.strokes, low.strokes);
  Append(frame.strokes, high.strokes);
  return true;
}

}  // namespace

void MergeOverlinesWithArrowRuns(DecoratedLine& line) {
  const StructureList candidates = line.candidates;
  for (Element* overline : candidates) {
    if (!HasCode(*overline, attr::kDecoration, Decoration::kOverline)) continue;
    // Measured anew for each overline: `range` holds indices into line.children, and a fused
    // bracket is added to that list, which is then sorted.
    std::vector<CJXQDFLR_Rect> boxes;
    for (const Element* child : line.children) boxes.push_back(BoxOf(*child, line.frame));
    const CJXQDFLR_IntRange range = FindRunsNearRect(boxes, BoxOf(*overline, line.frame), line.frame);
    if (!range.HasLength()) continue;
    StructureList members(line.children.begin() + range.begin, line.children.begin() + range.end);
    if (!RunsAreOnlyArrows(members, /*down=*/true)) continue;
    members.insert(members.begin(), overline);
    line.children.push_back(&line.FuseIntoBlock(members));
    line.Sort(line.children);
  }
}

void MergeBoxesWithEnclosedRuns(DecoratedLine& line) {
  const CJXQDFLR_Rect all = BoxOf(line.children, line.frame);
  const float longest = line.Across(all).Length() / 2;
  const StructureList candidates = line.candidates;
  for (Element* frame : candidates) {
    if (!HasCode(*frame, attr::kDecoration, Decoration::kSolid) || frame->HasAttr(attr::kColor) ||
        !BoxOf(*frame, line.frame).Meets(all)) {
      continue;
    }
    const ElementList content = GetContentElementsDeep(*frame);
    if (!HasOnly(content, {ElementKind::kPath, ElementKind::kImage})) continue;
    StructureList members = SmallRunsInside(*frame, longest, line);
    if (members.empty()) continue;
    members.insert(members.begin(), frame);
    // One path is enough to make the result a decoration; a box of nothing but images becomes a
    // figure. Either way it goes among the children, where the run stood, and not among the
    // candidates.
    const bool is_drawn = !HasOnly(content, {ElementKind::kImage});
    line.children.push_back(
        &line.FuseIntoBlock(members, is_drawn ? StructureType::kDecoration : StructureType::kFigure));
    line.Sort(line.children);
  }
}

void MergeFramesFromStrokes(DecoratedLine& line) {
  const auto with_code = [&](Decoration code) {
    StructureList found;
    std::ranges::copy_if(line.candidates, std::back_inserter(found), [code](const Element* candidate) {
      return HasCode(*candidate, attr::kDecoration, code);
    });
    return found;
  };
  const StructureList overlines = with_code(Decoration::kOverline),
                      underlines = with_code(Decoration::kUnderline);
  if (overlines.empty() || underlines.empty()) return;
  std::vector<StrokeFrame> frames = FindOutlines(overlines, underlines, line);
  // The predicate also completes the frames that it keeps with their end strokes. The search for
  // shared strokes below needs these, as neighbouring cells may share a side.
  std::erase_if(frames, [&](StrokeFrame& frame) { return !CloseFrame(frame, line); });

  // Strokes that two frames share make a grid.
  std::unordered_set<const Element*> used;
  // Nothing has been fused yet, so giving up here leaves the line as it was, also for frames that
  // share nothing.
  for (const StrokeFrame& frame : frames) {
    for (const Element* stroke : frame.strokes) {
      if (!used.insert(stroke).second) return;
    }
  }
  for (const StrokeFrame& frame : frames) {
    Element& block = line.FuseIntoBlock(frame.strokes);
    const CJXQDFLR_Rect box = BoxOf(block, line.frame);
    // Asked while the new block has not been added to either list; among the children it would
    // meet itself. A frame that touches a child becomes a plain candidate, any other one a child
    // of the line.
    const bool meets_text = std::ranges::any_of(
        line.children, [&](const Element* child) { return BoxOf(*child, line.frame).Meets(box); });
    if (meets_text) block.SetAttr(attr::kDecoration, Decoration::kSolid);
    (meets_text ? line.candidates : line.children).push_back(&block);
  }
  if (frames.empty()) return;
  line.Sort(line.candidates);
  line.Sort(line.children);
}

}  // namespace layout
