// Releases strokes that only seem to underline text or strike it through.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool MeetsRun(const Element& stroke, const std::vector<CJXQDFLR_FloatRange>& runs,
              const DecoratedLine& line) {
  // The run is shortened by a twentieth at both ends before it counts as met. For a run from 0 to
  // 100, a stroke from 96 to 120 touches it but misses 5 to 95. Strikeouts have a second way in,
  // by their share of overlap with the full run.
  constexpr float kMargin = 0.05f, kNearlyAll = 0.99f;
  const CJXQDFLR_FloatRange extent = line.Along(BoxOf(stroke, line.frame));
  const bool strikes_out = HasCode(stroke, attr::kDecoration, Decoration::kLineThrough);
  return std::ranges::any_of(runs, [&](const CJXQDFLR_FloatRange& run) {
    return (strikes_out && FloatRangesOverlapByRatio(run, extent, kNearlyAll)) ||
           (extent.Intersects(run) &&
            extent.Intersects(run.Deflate(kMargin * run.Length(), kMargin * run.Length())));
  });
}

// A blank to fill in, drawn a little high: "City: ____".
bool IsLowRule(const Element& stroke, DecoratedLine& line) {
  constexpr float kLowerHalf = 0.5f, kLong = 1.5f;  // of the text's height
  // The stroke's middle is measured from the foot of the line's ink. For ink 12 high it must lie
  // less than 6 above the foot, and the stroke must be longer than 18.
  const CJXQDFLR_Rect box = BoxOf(stroke, line.frame);
  const float height = line.Across(line.InkBox()).Length();
  const float above_foot =
      (line.frame.Edge(line.InkBox(), kFoot) - line.Across(box).Center()) * line.frame.Sign(kHead);
  return above_foot < kLowerHalf * height && line.Along(box).Length() > kLong * height;
}

}  // namespace

// What meets no text marks none, such as the dashes of a legend and tick marks.
void ReleaseStrayLineCandidates(DecoratedLine& line) {
  // Without children there is no text to compare with, and all candidates stay.
  if (line.candidates.empty() || line.children.empty()) return;
  std::vector<CJXQDFLR_FloatRange> runs;
  for (const Element* child : line.children) {
    if (IsAnyOf(*child, {StructureType::kSpan, StructureType::kActualText}))
      runs.push_back(line.Along(BoxOf(*child, line.frame, Measure::kFontClipped)));
  }
  StructureList released;
  std::erase_if(line.candidates, [&](Element* candidate) {
    // Overlines and strikeouts alone are tested here; underlines and solid grounds stay
    // candidates, as does a stroke whose box has no area.
    const bool is_overline = HasCode(*candidate, attr::kDecoration, Decoration::kOverline);
    if ((!is_overline && !HasCode(*candidate, attr::kDecoration, Decoration::kLineThrough)) ||
        !BoxOf(*candidate, line.frame).HasArea() || MeetsRun(*candidate, runs, line)) {
      return false;
    }
    // A low strikeout stays a candidate as an underline. This comes before the release, which
    // would otherwise turn the blank to fill in into an ordinary child.
    if (!is_overline && IsLowRule(*candidate, line)) {
      candidate->SetAttr(attr::kDecoration, Decoration::kUnderline);
      return false;
    }
    // From here on the stroke is a child of the line and no longer says that it decorates
    // something. It is added after the loop, when the candidates are settled.
    candidate->RemoveAttr(attr::kDecoration);
    released.push_back(candidate);
    return true;
  });
  if (released.empty()) return;
  Append(line.children, released);
  line.Sort(line.children);
}

// A dashed line under the text that it crosses is a ground or a guide.
void DemoteDashedStrikeLines(DecoratedLine& line) {
  ElementList content;
  // The line's content is gathered when the first dashed strikeout turns up, and then serves the
  // later ones too.
  const auto collect = [&] {
    for (const Element* child : line.children) {
      const ElementList part = GetContentElementsDeep(*child);
      Append(content, part);
    }
  };
  for (Element* candidate : line.candidates) {
    if (!HasCode(*candidate, attr::kDecoration, Decoration::kLineThrough)) continue;
    const ElementList strokes = GetContentElementsDeep(*candidate);
    if (strokes.size() != 1 || !IsDottedRule(*strokes[0])) continue;
    if (content.empty()) collect();
    // With no content to cross, no strikeout can be judged, so the rest are left as well.
    if (content.empty()) return;
    const CJXQDFLR_Rect box = BoxOf(*strokes[0]);
    // Order on the page decides. A rule with page object index 7 stays a strikeout if an element
    // with an index below 7 meets its box; if it meets just later ones, it becomes solid.
    const bool crosses_earlier = std::ranges::any_of(content, [&](const CJXQDFLR_ContentElement* element) {
      return element->GetPageObjectIndex() < strokes[0]->GetPageObjectIndex() &&
             BoxOf(*element).Intersects(box);
    });
    if (!crosses_earlier) candidate->SetAttr(attr::kDecoration, Decoration::kSolid);
  }
}

}  // namespace layout
