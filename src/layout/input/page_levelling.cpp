/*
 * Finds the common slant of the page's text and stores it in the context, and later takes it back.
 * LevelPage only sets `askew`; no box is changed there. LayPageAskewAgain clears it and walks the
 * tree, transforming fixed boxes and having content measured again.
 */
#include "layout/input/page_levelling.h"

#include "layout/basics/turns.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_element.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// Setting a range to the value it already has is meant: it is done here for the new measuring.
void MeasureAnew(CJXQDFLR_ContentElement& element) {
  if (CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    text->SetCharRange(text->GetCharIntRange());
  } else if (CJXQDFLR_PathElement* path = AsPathElement(&element)) {
    path->SetPartRange(path->GetCharIntRange());
  } else {
    element.ForgetMeasurements();
  }
}

void Unlevel(CJXQDFLR_StructureElement& element, const CJXQ_Matrix& from_level) {
  const CJXQDFLR_Rect fixed = element.GetFixedRect();
  // Only a fixed box is transformed; an element without one gets none.
  if (!fixed.IsEmpty()) element.SetRect(fixed.Transformed(from_level));
  for (CJXQDFLR_StructureElement* child : Children(element)) Unlevel(*child, from_level);
  for (CJXQDFLR_ContentElement* content : Content(element)) MeasureAnew(*content);
}

}  // namespace

void LevelPage(CJXQDFLR_RecognizeContext& context) {
  std::vector<AskewText> texts;
  for (const LinkRef& link : context.object_links) {
    if (link->GetType() != LinkType::kText) continue;
    texts.push_back(
        {DegreesAskew(link->GetMatrix()), static_cast<int>(link->GetPageObject()->AsText()->CountChars())});
  }
  const float askew = CommonDegreesAskew(std::move(texts));
  // A larger angle is not taken over, and `askew` keeps its former value.
  if (std::fabs(askew) < kMaxAskew + 0.5f) context.askew = askew;
}

void LayPageAskewAgain(CJXQDFLR_RecognizeContext& context) {
  if (context.askew == 0) return;
  // The matrix is fetched while `askew` still has its value, and `askew` is 0 before any content
  // is measured again.
  const CJXQ_Matrix from_level = context.GetLevellingMatrix().InverseOrIdentity();
  context.askew = 0;
  if (context.result_root) Unlevel(*context.result_root, from_level);
}

}  // namespace layout
