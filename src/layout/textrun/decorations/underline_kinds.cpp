// Tells plain, double, dotted and wavy underlines apart.

#include "layout/elements/path_element.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Null unless the element holds exactly one content element and that is a path. An underline drawn
// in several pieces is therefore skipped by the methods that ask here. The size is checked first,
// so index 0 is not read from an empty list.
const CJXQDFLR_PathElement* OnlyPathOf(const Element& element) {
  return Content(element).size() == 1 ? AsPathElement(Content(element)[0]) : nullptr;
}

// Gives values to candidates that already carry kUnderline and whose single path passes the
// pattern test. A stroke that is still kSolid is passed over, so the decoration has to be settled
// before this runs. The extent is measured along the line in the reading frame, not in page
// coordinates.
void SetValuesOfUnderlines(DecoratedLine& line, bool (*has_pattern)(const CJXQDFLR_ContentElement&),
                           UnderlineValues::Kind kind) {
  for (Element* candidate : line.candidates) {
    const CJXQDFLR_PathElement* path = OnlyPathOf(*candidate);
    if (!path || !HasCode(*candidate, attr::kDecoration, Decoration::kUnderline) || !has_pattern(*path))
      continue;
    candidate->SetAttr(attr::kUnderlineValues,
                       {.extents = {line.Along(BoxOf(*path, line.frame))}, .kind = kind});
  }
}

}  // namespace

bool IsPlainStrokeUnderline(const Element& candidate, const DecoratedLine& line) {
  constexpr float kLeastRatio = 3, kMostThickness = 2;
  const CJXQDFLR_PathElement* path = OnlyPathOf(candidate);
  if (!path || !HasCode(candidate, attr::kDecoration, Decoration::kSolid)) return false;
  const CJXQDFLR_PathElement::PartCounts& parts = path->GetPartCounts();
  // One straight part and nothing else: a zigzag, a curve or a filled shape is no plain stroke.
  if (parts.straight != 1 || parts.curved != 0 || parts.shapes != 0) return false;
  const CJXQDFLR_Rect stroke = BoxOf(*path, line.frame);
  const float length = line.Along(stroke).Length(), thickness = line.Across(stroke).Length();
  // Written as a negation so that a NaN length is refused as well.
  if (!(length > thickness)) return false;
  // A box that counts as rule-like is accepted here without a look at the text, so the limits
  // below only concern thicker or shorter strokes.
  if (stroke.IsRuleLike(-1)) return true;
  const CJXQDFLR_Rect text = BoxOf(line.line.AsItWas(), line.frame);
  // How far the head of the stroke lies above the foot of the text. A stroke wholly below the text
  // gives a negative height, which passes the next test.
  const float height =
      -(line.frame.Edge(stroke, kHead) - line.frame.Edge(text, kFoot)) * line.frame.Sign(kHead);
  // With text 12 high the stroke's head must lie less than 4 above the foot. A stroke 30 long and
  // 1.5 thick then passes, with a ratio of 20; one that is 2 thick fails, since the limits are
  // exclusive.
  return line.Across(text).Length() / 3 > height && FloatRatioMaxOverMin(length, thickness) > kLeastRatio &&
         thickness < kMostThickness;
}

// Turns kSolid into kUnderline where the stroke lies as an underline does. Candidates made kSolid
// by DefaultImageCandidatesToPlain are not promoted, because they hold images and no path.
void PromotePlainStrokes(DecoratedLine& line) {
  for (Element* candidate : line.candidates) {
    if (IsPlainStrokeUnderline(*candidate, line))
      candidate->SetAttr(attr::kDecoration, Decoration::kUnderline);
  }
}

void SetDottedUnderlineValues(DecoratedLine& line) {
  SetValuesOfUnderlines(line, IsDottedRule, UnderlineValues::Kind::kDots);
}

void SetWavyUnderlineValues(DecoratedLine& line) {
  SetValuesOfUnderlines(line, IsZigzagRule, UnderlineValues::Kind::kTildes);
}

void DefaultImageCandidatesToPlain(DecoratedLine& line) {
  for (Element* candidate : line.candidates) {
    // An element without content is left alone, and so is one whose decoration has already been
    // decided.
    if (!Content(*candidate).empty() && HasOnly(Content(*candidate), {ElementKind::kImage}) &&
        HasCode(*candidate, attr::kDecoration, Decoration::kNone)) {
      candidate->SetAttr(attr::kDecoration, Decoration::kSolid);
    }
  }
}

// A double underline is drawn as two strokes. They become one block, which tells where they lie above each
// other.
void MergeStackedUnderlines(DecoratedLine& line) {
  constexpr float kShareOfHeight = 0.3f, kMostOfStroke = 0.8f, kLeastThickness = 1;
  struct Stroke {
    Element* element;
    CJXQDFLR_Rect box;
  };
  StructureList members;
  for (Element* candidate : line.candidates) {
    // Strokes that were not promoted yet count too, so the merge doesn't depend on
    // PromotePlainStrokes.
    if (HasCode(*candidate, attr::kDecoration, Decoration::kUnderline) ||
        IsPlainStrokeUnderline(*candidate, line))
      members.push_back(candidate);
  }
  if (members.size() < 2) return;
  // The search below compares each stroke only with the run just before it, so strokes of one
  // stack must follow each other.
  line.Sort(members);
  std::vector<Stroke> strokes;
  for (Element* member : members) strokes.push_back({member, BoxOf(*member, line.frame)});

  // What a stroke must share with those before it along the line. It never grows again.
  float least_overlap = kShareOfHeight * line.line.OldHeight();
  // Finds the next stack as the half-open range from begin to end. Where a run breaks off, the
  // stroke that broke it begins the next one.
  const auto find_stack = [&](size_t& begin, size_t& end) {
    for (begin = end = 0; end < strokes.size(); begin = end) {
      CJXQDFLR_FloatRange extent = line.Along(strokes[begin].box);
      CJXQDFLR_Rect box = strokes[begin].box;
      const float most_of_first = kMostOfStroke * extent.Length();
      for (end = begin + 1; end < strokes.size(); ++end) {
        const CJXQDFLR_FloatRange next = line.Along(strokes[end].box), common = extent.Intersection(next);
        least_overlap = std::min({least_overlap, most_of_first, kMostOfStroke * next.Length()});
        if (!common.HasLength() || common.Length() < least_overlap) break;
        // The extent grows with the stack, so a third stroke may join by overlapping the second
        // alone.
        extent.Union(next);
        box.Union(strokes[end].box);
      }
      // Strokes that overlap but together are less than 1 high lie on one level and are not
      // stacked.
      if (end - begin > 1 && line.Across(box).Length() >= kLeastThickness) return true;
    }
    return false;
  };
  size_t begin, end;
  // Each round removes at least two strokes from the list, so the search, which starts again from
  // the front, comes to an end.
  while (find_stack(begin, end)) {
    StructureList stack;
    for (size_t i = begin; i < end; ++i) stack.push_back(strokes[i].element);
    strokes.erase(strokes.begin() + begin, strokes.begin() + end);
    Element& block = line.FuseIntoBlock(stack);
    block.SetAttr(attr::kDecoration, Decoration::kUnderline);
    line.candidates.push_back(&block);

    // Only stretches where two strokes share a length along the line but no height across it are
    // doubled. Strokes from 0 to 100 and from 10 to 90, one above the other, give 10 to 90.
    CJXQDFLR_RangeList doubled;
    std::vector<CJXQDFLR_Rect> boxes;
    for (const CJXQDFLR_ContentElement* element : Content(block))
      boxes.push_back(BoxOf(*element, line.frame));
    for (size_t i = 0; i < boxes.size(); ++i) {
      for (size_t j = i + 1; j < boxes.size(); ++j) {
        if (line.frame.GapAlong(boxes[i], boxes[j]) >= 0) break;  // so are all that follow
        const CJXQDFLR_FloatRange common = line.Along(boxes[i]).Intersection(line.Along(boxes[j]));
        if (common.HasLength() && !line.Across(boxes[i]).Intersection(line.Across(boxes[j])).HasLength())
          doubled.InsertRange(common);
      }
    }
    // A block whose strokes nowhere lie apart from each other stays an underline without values.
    if (!doubled.IsEmpty()) block.SetAttr(attr::kUnderlineValues, {.extents = doubled});
  }
  // The new blocks were appended at the end, so the order along the line has to be restored.
  line.Sort(line.candidates);
}

}  // namespace layout
