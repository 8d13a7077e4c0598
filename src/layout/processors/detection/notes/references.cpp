// Decides which elements belong to the lists of references that were detected.

#include <algorithm>
#include <unordered_set>

#include "layout/processors/detection/notes/notes.h"
#include "layout/processors/detection/notes/running_heads.h"
#include "layout/processors/detection/region_growth.h"

namespace layout {
namespace {

// The content of the leaf without running heads.
CJXQDFLR_Rect BodyBox(const Claim& claim) {
  // The candidates are gathered in page order and selected once more by themselves, so an element
  // is left out of the body only if it passes both times.
  const DetectionCandidates::Set& candidates = claim.all_candidates.Of(CandidateKind::kRunningHeads);
  ElementList marginal;
  std::ranges::copy_if(claim.page.elements, std::back_inserter(marginal),
                       [&](const auto* element) { return candidates.contains(element); });
  const ElementList heads = SelectRunningHeads(marginal, claim.page.box);
  const std::unordered_set<const CJXQDFLR_ContentElement*> left_out(heads.begin(), heads.end());
  CJXQDFLR_Rect body;
  for (const CJXQDFLR_ContentElement* element : claim.leaf.loose) {
    if (!left_out.contains(element)) body.Union(BoxOf(*element));
  }
  return body;
}

void TakeInHeading(DetectedBoxes& boxes, const CJXQDFLR_Rect& heading) {
  // The first box that spans the heading sideways is extended to it, however far above or below it
  // lies.
  const auto box = std::ranges::find_if(boxes, [&](const CJXQDFLR_DetectedBox& each) {
    return each.rect.Horizontal().Contains(heading.Horizontal()) &&
           (boxes.size() == 1 || !each.rect.Contains(heading));
  });
  if (box != boxes.end()) box->rect.Union(heading);
}

// Boxes that nearly fill the body fill it.
void SnapToBody(CJXQDFLR_Rect& box, const CJXQDFLR_Rect& body) {
  constexpr float kNearlyFull = 0.95f, kNear = 2;
  // In a body from 100 to 700, a box from 110 to 690 is 580 high, more than the 570 needed, and
  // takes the body's full height. The sides below snap one by one.
  if (box.Height() > kNearlyFull * body.Height() && body.Vertical().Contains(box.Vertical())) {
    box.bottom = body.bottom;
    box.top = body.top;
  }
  if (std::abs(box.left - body.left) < kNear) box.left = body.left;
  if (std::abs(box.right - body.right) < kNear) box.right = body.right;
}

// A few words scattered over the area are no list.
bool IsDense(const ElementList& members) {
  constexpr float kLeastCovered = 0.176f;
  float covered = 0;
  // Areas are added up, so overlapping elements count twice. Members in a box of 200 by 100 must
  // cover 3520.
  for (const CJXQDFLR_ContentElement* element : members) covered += BoxOf(*element).Area();
  return covered >= kLeastCovered * BoxOf(members).Area();
}

}  // namespace

void CollectReferences(Claim& claim) {
  constexpr float kNarrowest = 0.26f, kMostlyInside = 0.65f;
  if (claim.candidates.empty()) return;
  // Merging goes first, so that the width test below sees the joined boxes. In loose content 500
  // wide, those narrower than 130 are dropped.
  MergeMeetingBoxes(claim.boxes, /*enough=*/true);
  const float width = BoxOf(claim.leaf.loose).Width();
  std::erase_if(claim.boxes, [&](const auto& box) { return box.rect.Width() < kNarrowest * width; });
  if (claim.boxes.empty()) return;
  // Done before snapping, so that a box made taller by its heading may still fill the body.
  if (!claim.page.reference_heading.IsEmpty()) TakeInHeading(claim.boxes, claim.page.reference_heading);
  const CJXQDFLR_Rect body = BodyBox(claim);
  for (CJXQDFLR_DetectedBox& box : claim.boxes) SnapToBody(box.rect, body);

  // Takes in more than the candidates, so that rules and annotations can join the list they lie
  // in.
  ElementList pool = TakeElements(claim.leaf.loose, [&](const CJXQDFLR_ContentElement& element) {
    return (element.IsText() || element.IsPath() || element.IsAnnotation()) &&
           !IsPageBackground(element, claim.page.box);
  });
  for (const CJXQDFLR_DetectedBox& box : claim.boxes) {
    ElementList members = GrowRegion(pool, box.rect, [](const CJXQDFLR_Rect& region, const auto& element) {
      return region.NearlyContains(GetElementBox(element), kMostlyInside);
    });
    if (IsDense(members)) {
      claim.leaf.regions.push_back({Decoration::kBibliography, std::move(members)});
    } else {
      // Goes back to the loose elements and not to the pool, so a later box cannot pick these
      // members up.
      AppendElements(claim.leaf.loose, members);
    }
  }
  // What no region took returns to the leaf.
  AppendElements(claim.leaf.loose, pool);
}

}  // namespace layout
