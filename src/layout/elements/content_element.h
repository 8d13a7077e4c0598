#pragma once

#include <array>
#include <optional>
#include <type_traits>

#include "base/wide_string.h"
#include "layout/elements/element.h"
#include "layout/elements/element_kind.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/page_object_link.h"

namespace layout {

// The engine's unit of content: a run of text, part of a path, an image, a shading, an annotation or a
// detected region. Rules read the page through these, never through page objects. Several elements may share
// one link.
class CJXQDFLR_ContentElement : public IJXQDFLR_Element {
 public:
  CJXQDFLR_ContentElement* AsContentElement() final { return this; }
  const CJXQDFLR_ContentElement* AsContentElement() const final { return this; }

  ElementKind GetKind() const { return kind_; }
  bool IsText() const { return kind_ == ElementKind::kText; }
  bool IsPath() const { return kind_ == ElementKind::kPath; }
  bool IsImage() const { return kind_ == ElementKind::kImage; }
  bool IsShading() const { return kind_ == ElementKind::kShading; }
  bool IsAnnotation() const { return kind_ == ElementKind::kAnnotation; }
  bool IsRegion() const { return IsRegionKind(kind_); }
  // Returns whether it is text, or a path or image in which characters have been recognised.
  bool IsOrCarriesText() const;

  // ---- What it covers

  // The page object's place in painting order; -1 when there is none.
  virtual int GetPageObjectIndex() const { return link_ ? link_->GetIndex() : -1; }
  // The characters or path parts of the page object.
  virtual CJXQDFLR_IntRange GetCharIntRange() const { return {0, 1}; }
  virtual CJXQ_WideString GetText() const { return {}; }

  // The characters recognised in an image or a path; null when there are none.
  virtual const CJXQDFLR_ElementPartList* FindPartList() const { return nullptr; }
  int GetPartCount() const;
  std::optional<CJXQDFLR_ElementPart> GetPart(int index) const;

  // ---- Where it comes from. A region has no link: null, 0 or nothing.

  const LinkRef& link() const { return link_; }
  CJXQPDF_Page& GetPage() const { return GetRecognizeContext().page; }
  int GetPageIndex() const { return GetRecognizeContext().GetPageIndex(); }
  CJXQDFLR_FontUtils& GetFontUtils() const;
  CJXQPDF_PageObject* GetPageObject() const { return link_ ? link_->GetPageObject() : nullptr; }
  CJXQPDF_Annot* GetAnnot() const { return link_ ? link_->GetAnnot() : nullptr; }
  CJXQPDF_Annot* GetEnclosingAnnot() const { return link_ ? link_->GetOwningAnnot() : nullptr; }

  // The number of the stream of an image or a form; 0 when it has none.
  uint32_t GetXObjectObjNum() const { return link_ ? link_->GetObjectNumber() : 0; }

  bool IsInsideForm() const;
  // The form object around this element's own object, or around one of the forms that it is in.
  CJXQPDF_PageObject* GetParentPageObject() const { return GetFormObjectAbove(GetPageObject()); }
  CJXQPDF_PageObject* GetFormObjectAbove(const CJXQPDF_PageObject* object) const;

  // ---- Boxes and matrices

  CJXQDFLR_Rect GetBox(Measure measure, Space space) const final {
    if (space == Space::kObject) return CalcBox(measure, space);
    std::optional<CJXQDFLR_Rect>& box = page_boxes_[static_cast<size_t>(measure)];
    if (!box) box = CalcBox(measure, space);
    return *box;
  }
  // Without a centre, a half turn leaves the box as it is.
  CJXQDFLR_Rect GetTurnedBox(Measure measure, const ElementRectRotation& rotation) const final;

  // Must be called whenever the element comes to cover something else.
  void ForgetMeasurements();

  // Measures as each kind does; the result is not cached.
  virtual CJXQDFLR_Rect CalcBBox(Space space) const;
  virtual CJXQDFLR_Rect CalcFontClippedBBox(Space space) const { return GetBBox(space); }

  // Leads to page space, from object space and from the space of the enclosing form.
  CJXQ_Matrix GetMatrix() const { return link_ ? link_->GetMatrix() : CJXQ_Matrix{}; }
  CJXQ_Matrix GetParentMatrix() const;
  // Stretches the box in object space onto the turned box.
  CJXQ_Matrix GetRotationMatrix(const ElementRectRotation& rotation) const;

  // ---- Clips

  bool HasClip() const;
  CJXQDFLR_Rect GetClipRect(Space space = Space::kPage) const;
  CJXQDFLR_Rect GetClippedBBox(Space space = Space::kPage) const;
  // Here a clip without area clips nothing.
  CJXQDFLR_Rect GetClippedFontClippedBBox(Space space = Space::kPage) const;
  // Returns what the clips of the forms around it leave; null when none clips.
  CJXQDFLR_Rect GetEnclosingFormsClipRect() const;

  // ---- How it is painted

  int GetOpacity(Paint paint) const;  // 0 to 255
  bool IsNormalBlend() const;
  bool IsSaturationBlend() const;
  // Returns whether it hides nothing that was painted before it: it is translucent, blended, or leaves no ink
  // there. It may well be seen itself. The null box asks about the whole element.
  bool LetsContentShowThrough() const { return LetsContentShowThroughIn({}); }
  bool LetsContentShowThroughIn(const CJXQDFLR_Rect& rect) const;
  bool IsInkHidden(const CJXQDFLR_Rect& rect) const;

  // The element's colour, for those who render it to find out. Only questions about the whole element count.
  std::optional<Argb> GetKnownColor(const CJXQDFLR_Rect& rect) const;
  // A colour that differs from the kept one is refused, and both are forgotten.
  bool SetKnownColor(const CJXQDFLR_Rect& rect, Argb color) const;

 protected:
  CJXQDFLR_ContentElement(ElementKind kind, LinkRef link, CJXQDFLR_StructureElement* owner);
  CJXQDFLR_ContentElement(ElementKind kind, CJXQDFLR_RecognizeContext& context,
                          CJXQDFLR_StructureElement* owner);

 private:
  CJXQDFLR_Rect CalcBox(Measure measure, Space space) const {
    return measure == Measure::kGlyphs ? CalcBBox(space) : CalcFontClippedBBox(space);
  }
  bool IsAboutWholeElement(const CJXQDFLR_Rect& rect) const {
    return rect.IsEmpty() || rect.Contains(GetBBox());
  }

  const ElementKind kind_;
  const LinkRef link_;
  mutable std::array<std::optional<CJXQDFLR_Rect>, 2> page_boxes_;  // by Measure
  mutable std::optional<Argb> color_;
  mutable std::optional<bool> hidden_;
};

using IJXQDFLR_ContentElement = CJXQDFLR_ContentElement;

// The element as a `Kind`, as const as it was; null for null and for any other kind.
template <class Kind, std::derived_from<CJXQDFLR_ContentElement> Element>
auto* ElementCast(Element* element) {
  using Result = std::conditional_t<std::is_const_v<Element>, const Kind, Kind>;
  return element && element->GetKind() == Kind::kKind ? static_cast<Result*>(element) : nullptr;
}

}  // namespace layout
