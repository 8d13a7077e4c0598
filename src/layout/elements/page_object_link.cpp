/*
 * Ties recognized content to the page objects, forms and annotations it came from, and tells where
 * these lie. Each link measures its object in object space and reaches page space through a matrix
 * built from those of its parents up to the page. The matrix and the boxes that depend on it are
 * worked out on demand and dropped when the context's rotation or askew angle has changed. Page
 * and annotation have no page object in their link, so they replace the methods that would need
 * one.
 */
#include "layout/elements/page_object_link.h"

#include "layout/elements/page_object_boxes.h"
#include "layout/elements/page_object_readers.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace layout {

// The parent must not be null. Members are set in the order of their declaration, so context_ is
// read from the parent before parent_ takes it over. The cast needs LinkType to number the kinds
// of object as the PDF side does.
CJXQDFLR_PageObjectElement::CJXQDFLR_PageObjectElement(LinkRef parent, CJXQPDF_PageObject& object, int index)
    : context_(parent->context_),
      parent_(std::move(parent)),
      object_(&object),
      type_(static_cast<LinkType>(object.GetType())),
      index_(object.IsForm() ? -1 : index) {}

// For the page and for annotations: object_ stays null.
CJXQDFLR_PageObjectElement::CJXQDFLR_PageObjectElement(CJXQDFLR_RecognizeContext& context, LinkType type,
                                                       LinkRef parent, int index)
    : context_(context), parent_(std::move(parent)), type_(type), index_(index) {}

CJXQDFLR_PageObjectElement::~CJXQDFLR_PageObjectElement() = default;

const CJXQDFLR_PageObjectElement& CJXQDFLR_PageObjectElement::GetRootElement() const {
  return parent_ ? parent_->GetRootElement() : *this;
}

// The search starts at the parent, so an annotation's own link gives null; GetAnnot is the one to
// ask there.
CJXQPDF_Annot* CJXQDFLR_PageObjectElement::GetOwningAnnot() const {
  for (const CJXQDFLR_PageObjectElement* link = GetParent(); link; link = link->GetParent()) {
    if (link->type_ == LinkType::kAnnotation) return link->GetAnnot();
  }
  return nullptr;
}

CJXQPDF_PageObjects* CJXQDFLR_PageObjectElement::GetObjectHolder() const {
  return type_ == LinkType::kForm ? object_->AsForm()->form.get() : nullptr;
}

void CJXQDFLR_PageObjectElement::Place() const {
  // Asking the parent for its matrix brings a stale parent up to date first, and so on up to the
  // page, which starts from the display matrix.
  const CJXQ_Matrix outer = parent_ ? parent_->GetMatrix() : context_.GetDisplayMatrix();
  // Assigning the whole placement also throws away the kept element and character boxes, which
  // belong to the old matrix. The own matrix stands on the left because it applies first.
  placement_ = {.rotation = context_.rotation,
                .askew = context_.askew,
                .matrix = object_ ? OwnMatrixOf(*object_) * outer : outer};
  // Without what rounding has left of the angle, edges that were in line stay so.
  constexpr float kLevel = 1e-4f;
  CJXQ_Matrix& m = placement_.matrix;
  // Both b and c must be tiny against a and d: with a = d = 2 the limit is 0.0002. Content turned
  // by a quarter has its large values in b and c and is left alone.
  if (context_.askew != 0 && std::fabs(m.b) < kLevel * std::fabs(m.a) &&
      std::fabs(m.c) < kLevel * std::fabs(m.d)) {
    m.b = m.c = 0;
  }
}

CJXQDFLR_Rect CJXQDFLR_PageObjectElement::BoxIn(Space space, Measure measure) const {
  const CJXQDFLR_Rect box = MeasureInObjectSpace(measure);
  return space == Space::kPage ? box.Transformed(GetMatrix()) : box;
}

// Needs object_, so links without one must override this. The measure makes a difference for text
// only.
CJXQDFLR_Rect CJXQDFLR_PageObjectElement::MeasureInObjectSpace(Measure measure) const {
  switch (object_->GetType()) {
    case pdf::PageObjectType::Text:
      return MeasureTextObject(context_, *object_->AsText(), measure);
    case pdf::PageObjectType::Path:
      return MeasurePathObject(*object_->AsPath());
    case pdf::PageObjectType::Image:
      // An image fills the unit square of its space; its matrix gives it size and place.
      return {0, 1, 0, 1};
    case pdf::PageObjectType::Shading:
      return MeasureShadingObject(*object_->AsShading());
    case pdf::PageObjectType::Form:
      break;
  }
  // An empty form has nothing to measure and gets the null box.
  const CJXQPDF_PageObjects* form = GetObjectHolder();
  return form && form->CountObjects() > 0 ? CJXQDFLR_Rect::FromFloatRect(form->CalcBoundingBox())
                                          : CJXQDFLR_Rect{};
}

CJXQDFLR_Rect CJXQDFLR_PageObjectElement::GetVisibleBBox(Space space) const {
  CJXQDFLR_Rect box = GetBBox(space);
  // The page and annotations are returned whole, not cut by the page's edge.
  if (!object_) return box;
  if (space == Space::kPage) box.Intersect(context_.GetPageRect());
  if (HasClipPath(*this)) box.Intersect(GetPageObjectClipBox(*this, space));
  return box;
}

CJXQDFLR_Rect CJXQDFLR_PageObjectElement::CachedElementBox(Measure measure,
                                                           base::FunctionRef<CJXQDFLR_Rect()> compute) const {
  // Placed() comes first, so a box from another rotation is never returned. A computed box is kept
  // even if it is empty, since the optional tells whether it was computed.
  std::optional<CJXQDFLR_Rect>& box = Placed().element_boxes[static_cast<size_t>(measure)];
  if (!box) box = compute();
  return *box;
}

CJXQPDF_Stream* CJXQDFLR_PageObjectElement::GetStream() const {
  if (type_ == LinkType::kForm) return object_->GetSourceStream();
  if (type_ != LinkType::kImage) return nullptr;
  const CJXQPDF_Image* image = object_->AsImage()->image.get();
  // An inline image has its data in the content stream and no stream object to hand out.
  return image && !image->is_inline() ? image->GetStream() : nullptr;
}

CJXQPDF_Dictionary* CJXQDFLR_PageObjectElement::GetDictionary() const {
  const CJXQPDF_Stream* stream = GetStream();
  return stream ? stream->GetDict() : nullptr;
}

uint32_t CJXQDFLR_PageObjectElement::GetObjectNumber() const {
  const CJXQPDF_Dictionary* dictionary = GetDictionary();
  // The dictionary comes first because the page and annotations have one of their own. A stream's
  // dictionary may have no number itself, and then the stream's number stands in.
  if (dictionary && dictionary->GetObjNum() != 0) return dictionary->GetObjNum();
  const CJXQPDF_Stream* stream = GetStream();
  return stream ? stream->GetObjNum() : 0;
}

// ---- The page

CJXQDFLR_PageObjectElement_Page::CJXQDFLR_PageObjectElement_Page(CJXQDFLR_RecognizeContext& context)
    : CJXQDFLR_PageObjectElement(context, LinkType::kPage, nullptr, -1) {}

CJXQPDF_PageObjects* CJXQDFLR_PageObjectElement_Page::GetObjectHolder() const { return &GetPage(); }

CJXQPDF_Dictionary* CJXQDFLR_PageObjectElement_Page::GetDictionary() const { return GetPage().GetDict(); }

CJXQDFLR_Rect CJXQDFLR_PageObjectElement_Page::MeasureInObjectSpace(Measure) const {
  return CJXQDFLR_Rect::FromFloatRect(GetPage().GetBBox());
}

// ---- Annotations

CJXQDFLR_PageObjectElement_Annot::CJXQDFLR_PageObjectElement_Annot(
    LinkRef parent, const Source& source, int index, std::unique_ptr<CJXQPDF_PageObject> appearance)
    : CJXQDFLR_PageObjectElement(parent->GetRecognizeContext(), LinkType::kAnnotation, parent, index),
      source_(source),
      appearance_(std::move(appearance)) {}

// Defined here because deleting the appearance needs its complete type, not just a forward
// declaration.
CJXQDFLR_PageObjectElement_Annot::~CJXQDFLR_PageObjectElement_Annot() = default;

CJXQPDF_Stream* CJXQDFLR_PageObjectElement_Annot::GetStream() const {
  return source_.normal_appearance ? source_.normal_appearance->GetFormStream() : nullptr;
}

// The rectangle is in the page's user space already. As the link has no object, its matrix is just
// the parent's, which leads from there to page space.
CJXQDFLR_Rect CJXQDFLR_PageObjectElement_Annot::MeasureInObjectSpace(Measure) const {
  return CJXQDFLR_Rect::FromFloatRect(source_.rect);
}

// ---- Making links

CJXQDFLR_RefCountRef<CJXQDFLR_PageObjectElement_Page> CreatePageElement(CJXQDFLR_RecognizeContext& context) {
  return MakeCounted<CJXQDFLR_PageObjectElement_Page>(context);
}

LinkRef CreatePageObjectElement(LinkRef parent, CJXQPDF_PageObject& object, int index) {
  return MakeCounted<CJXQDFLR_PageObjectElement>(std::move(parent), object, index);
}

LinkRef CreateAnnotElement(LinkRef parent, const CJXQDFLR_PageObjectElement_Annot::Source& source, int index,
                           std::unique_ptr<CJXQPDF_PageObject> appearance) {
  return MakeCounted<CJXQDFLR_PageObjectElement_Annot>(std::move(parent), source, index,
                                                       std::move(appearance));
}

// Text and images have a matrix of their own kind. For the rest it is optional, and a default one
// takes its place.
CJXQ_Matrix OwnMatrixOf(const CJXQPDF_PageObject& object) {
  if (const CJXQPDF_TextObject* text = object.AsText()) return text->GetTextMatrix();
  if (const CJXQPDF_ImageObject* image = object.AsImage()) return image->matrix;
  return object.GetMatrix() ? *object.GetMatrix() : CJXQ_Matrix{};
}

}  // namespace layout
