/*
 * Works out where a region lies and when it is painted from the children it owns, and reads the
 * flags and subtype in an annotation's dictionary. The constructor sorts the children into
 * painting order; the index and character range are then taken from the first alone, while both
 * boxes join those of all children.
 */
#include "layout/elements/region_elements.h"

#include "layout/elements/element_access.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"

namespace layout {
namespace {

CJXQDFLR_Rect BoxAround(ElementSpan elements, Measure measure, Space space) {
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // A zero box becomes null first, so that a child without extent does not stretch the union to
    // the origin.
    all.Union(element->GetBox(measure, space).NullIfZero());
  }
  return all;
}

const CJXQPDF_Dictionary* AnnotDictionaryOf(const CJXQDFLR_ContentElement& element) {
  return element.IsAnnotation() ? element.link()->GetDictionary() : nullptr;
}

}  // namespace

CJXQDFLR_AIContentElement::CJXQDFLR_AIContentElement(ElementKind kind, CJXQDFLR_RecognizeContext& context,
                                                     CJXQDFLR_StructureElement* owner, ElementList children)
    : CJXQDFLR_ContentElement(kind, context, owner), children_(std::move(children)) {
  SortInPaintingOrder(children_);
}

int CJXQDFLR_AIContentElement::GetPageObjectIndex() const {
  return children_.empty() ? -1 : children_.front()->GetPageObjectIndex();
}

CJXQDFLR_IntRange CJXQDFLR_AIContentElement::GetCharIntRange() const {
  return children_.empty() ? CJXQDFLR_ContentElement::GetCharIntRange()
                           : children_.front()->GetCharIntRange();
}

CJXQDFLR_Rect CJXQDFLR_AIContentElement::CalcBBox(Space space) const {
  return BoxAround(children_, Measure::kGlyphs, space);
}

CJXQDFLR_Rect CJXQDFLR_AIContentElement::CalcFontClippedBBox(Space space) const {
  return BoxAround(children_, Measure::kFontClipped, space);
}

ElementList CJXQDFLR_AIContentElement::TakeChildren() {
  // The measurements rest on the children, so they must go with them. The region is left empty,
  // and its index is then -1.
  ForgetMeasurements();
  return std::exchange(children_, {});
}

bool IsAnnotElementVisible(const CJXQDFLR_ContentElement& element) {
  constexpr int kUnseen = pdf::kAnnotInvisible | pdf::kAnnotHidden | pdf::kAnnotNoView;
  const CJXQPDF_Dictionary* annotation = AnnotDictionaryOf(element);
  // One of the three flags is enough to hide it: an F of 4 (print) passes, 6 (print and hidden)
  // does not.
  return annotation && !(annotation->GetIntegerFor("F") & kUnseen);
}

std::string_view GetAnnotSubtypeString(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Dictionary* annotation = AnnotDictionaryOf(element);
  return annotation ? annotation->GetConstStringFor("Subtype") : std::string_view();
}

}  // namespace layout
