/*
 * Answers what layout asks of one element, mostly by passing the question on to its page object
 * link. An element without a link gets neutral answers instead: null boxes, full opacity, normal
 * blending. Page boxes, the colour and the hidden flag are caches in mutable fields, which const
 * methods fill; ForgetMeasurements empties all three together.
 */
#include "layout/elements/content_element.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/page_object_readers.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/page/page_object.h"

namespace layout {
namespace {

constexpr int kOpaque = 255;
// What is painted more thinly lets the content beneath it show.
constexpr int kLeastCoveringAlpha = 210;

}  // namespace

// The base is initialised before link_, so the context is read while `link` still holds its value.
// The link must not be null here.
CJXQDFLR_ContentElement::CJXQDFLR_ContentElement(ElementKind kind, LinkRef link,
                                                 CJXQDFLR_StructureElement* owner)
    : IJXQDFLR_Element(link->GetRecognizeContext(), owner), kind_(kind), link_(std::move(link)) {}

// Leaves link_ null, which is why the context has to be passed in.
CJXQDFLR_ContentElement::CJXQDFLR_ContentElement(ElementKind kind, CJXQDFLR_RecognizeContext& context,
                                                 CJXQDFLR_StructureElement* owner)
    : IJXQDFLR_Element(context, owner), kind_(kind) {}

void CJXQDFLR_ContentElement::ForgetMeasurements() {
  page_boxes_ = {};
  color_.reset();
  hidden_.reset();
  // An element without an owner is in no tree; those made only to measure a link must not empty all caches.
  if (GetOwner()) NoteEdit();
}

CJXQDFLR_FontUtils& CJXQDFLR_ContentElement::GetFontUtils() const {
  return FontUtilsOf(GetRecognizeContext());
}

int CJXQDFLR_ContentElement::GetPartCount() const { return FindPartList() ? FindPartList()->Count() : 0; }

std::optional<CJXQDFLR_ElementPart> CJXQDFLR_ContentElement::GetPart(int index) const {
  return FindPartList() ? FindPartList()->GetPart(index, GetBBox()) : std::nullopt;
}

bool CJXQDFLR_ContentElement::IsInsideForm() const {
  // Whatever is in a form, however deep, has one for its parent.
  return link_ && link_->GetParent() && link_->GetParent()->GetType() == LinkType::kForm;
}

// Climbs from the element's own link outwards and compares before it steps up. For an object in
// form A within form B, the object gives A, and A gives B. An object that is not on this chain
// gives null, as does an outermost one.
CJXQPDF_PageObject* CJXQDFLR_ContentElement::GetFormObjectAbove(const CJXQPDF_PageObject* object) const {
  for (const CJXQDFLR_PageObjectElement* link = link_.Get(); link && link->GetParent();
       link = link->GetParent()) {
    if (link->GetPageObject() == object) return link->GetParent()->GetPageObject();
  }
  return nullptr;
}

// ---- Boxes and matrices

CJXQDFLR_Rect CJXQDFLR_ContentElement::CalcBBox(Space space) const {
  return link_ ? link_->GetBBox(space) : CJXQDFLR_Rect{};
}

CJXQDFLR_Rect CJXQDFLR_ContentElement::GetTurnedBox(Measure measure,
                                                    const ElementRectRotation& rotation) const {
  const CJXQDFLR_Rect upright = GetBox(measure, Space::kPage);
  if (rotation.angle == 0 || (rotation.angle == 180 && !rotation.centre)) return upright;
  // The object space of a region is a mixture of its children's.
  if (!link_) return RotatedBBox(upright, rotation.centre.value_or(upright.Center()), rotation.angle);

  // The pieces of one page object turn about one point, and so stay in their order.
  const CJXQDFLR_Point centre =
      rotation.centre ? *rotation.centre : GetPageObjectBox(*link_, measure, Space::kPage).Center();
  return RotatedBBox(upright, centre, GetMatrix(), CalcBox(measure, Space::kObject), rotation.angle);
}

CJXQ_Matrix CJXQDFLR_ContentElement::GetParentMatrix() const {
  return link_ && link_->GetParent() ? link_->GetParent()->GetMatrix() : CJXQ_Matrix{};
}

CJXQ_Matrix CJXQDFLR_ContentElement::GetRotationMatrix(const ElementRectRotation& rotation) const {
  CJXQ_Matrix matrix;
  matrix.MatchRect(GetTurnedBox(Measure::kGlyphs, rotation).ToFloatRect(),
                   GetBBox(Space::kObject).ToFloatRect());
  return matrix;
}

// ---- Clips

bool CJXQDFLR_ContentElement::HasClip() const { return link_ && HasClipPath(*link_); }

CJXQDFLR_Rect CJXQDFLR_ContentElement::GetClipRect(Space space) const {
  return link_ ? GetPageObjectClipBox(*link_, space) : CJXQDFLR_Rect{};
}

CJXQDFLR_Rect CJXQDFLR_ContentElement::GetClippedBBox(Space space) const {
  const CJXQDFLR_Rect box = GetBBox(space).NullIfZero();
  return HasClip() ? box.Intersection(GetClipRect(space)) : box;
}

CJXQDFLR_Rect CJXQDFLR_ContentElement::GetClippedFontClippedBBox(Space space) const {
  const CJXQDFLR_Rect box = GetFontClippedBBox(space).NullIfZero();
  if (!HasClip()) return box;
  const CJXQPDF_PageObject& object = *GetPageObject();
  const CJXQDFLR_Rect clip = CJXQDFLR_Rect::FromFloatRect(object.clip_path.GetClipBox());
  if (!clip.HasArea()) return box;
  // The clip box is given in the space around the object. The parent matrix therefore leads it to
  // the page, and the inverse of the object's own matrix leads it into object space.
  return box.Intersection(
      clip.Transformed(space == Space::kPage ? GetParentMatrix() : OwnMatrixOf(object).InverseOrIdentity()));
}

CJXQDFLR_Rect CJXQDFLR_ContentElement::GetEnclosingFormsClipRect() const {
  CJXQDFLR_Rect common;
  for (const CJXQDFLR_PageObjectElement* form : CollectEnclosingForms(*this)) {
    const CJXQDFLR_Rect clip = GetPageObjectClipBox(*form, Space::kPage);
    // A form with an empty clip box counts as not clipping and is passed over.
    if (!clip.IsEmpty()) common = common.IsEmpty() ? clip : common.Intersection(clip);
  }
  return common;
}

// ---- How it is painted

int CJXQDFLR_ContentElement::GetOpacity(Paint paint) const {
  return link_ ? GetPageObjectAlpha(*link_, paint).value_or(kOpaque) : kOpaque;
}

bool CJXQDFLR_ContentElement::IsNormalBlend() const { return !link_ || BlendsNormally(*link_); }

bool CJXQDFLR_ContentElement::IsSaturationBlend() const { return link_ && UsesSaturationBlend(*link_); }

bool CJXQDFLR_ContentElement::IsOrCarriesText() const { return IsText() || HasPathOrImageParts(*this); }

bool CJXQDFLR_ContentElement::IsInkHidden(const CJXQDFLR_Rect& rect) const {
  return ElementShowsNoInk(*this, rect);
}

bool CJXQDFLR_ContentElement::LetsContentShowThroughIn(const CJXQDFLR_Rect& rect) const {
  const bool whole = IsAboutWholeElement(rect);
  if (whole && hidden_) return *hidden_;
  // Opacity and blending do not depend on `rect`, so this answer is kept even when only a part was
  // asked about. An opacity of 200 ends here, while 210 with normal blending goes on to the ink.
  if (GetOpacity(Paint::kFill) < kLeastCoveringAlpha || !IsNormalBlend()) return hidden_.emplace(true);
  // The ink found in a part says nothing about the rest, so only an answer about the whole element
  // is kept.
  return whole ? hidden_.emplace(IsInkHidden(rect)) : IsInkHidden(rect);
}

std::optional<Argb> CJXQDFLR_ContentElement::GetKnownColor(const CJXQDFLR_Rect& rect) const {
  return IsAboutWholeElement(rect) ? color_ : std::nullopt;
}

// Returns whether `color` is now the kept one. A question about a part returns false and leaves
// the kept colour alone.
bool CJXQDFLR_ContentElement::SetKnownColor(const CJXQDFLR_Rect& rect, Argb color) const {
  if (!IsAboutWholeElement(rect)) return false;
  // With nothing kept, value_or yields `color` itself, so the first colour is always taken. If red
  // is kept and blue comes, the field is emptied, and the next colour counts as a first one again.
  color_ = color_.value_or(color) == color ? std::optional(color) : std::nullopt;
  return color_.has_value();
}

}  // namespace layout
