#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/content/exact_matrix.h"
#include "pdf/page/fwd.h"
#include "pdf/page/state/content_marks.h"
#include "pdf/page/state/graphic_states.h"

namespace pdf {

enum class PageObjectType : std::uint8_t { Text = 1, Path = 2, Image = 3, Shading = 4, Form = 5 };

}  // namespace pdf

// One painted thing of a page or form. Its box is not kept up to date by itself: whoever changes the
// object other than by Transform calls RecalcBBox.
class CJXQPDF_PageObject : public CJXQPDF_GraphicStates {
 public:
  using DestroyCallback = std::function<void(CJXQPDF_PageObject&)>;

  static std::unique_ptr<CJXQPDF_PageObject> CreatePageObject(pdf::PageObjectType type);

  CJXQPDF_PageObject(const CJXQPDF_PageObject&) = delete;
  CJXQPDF_PageObject& operator=(const CJXQPDF_PageObject&) = delete;
  virtual ~CJXQPDF_PageObject();

  pdf::PageObjectType GetType() const { return type_; }
  bool IsText() const { return type_ == pdf::PageObjectType::Text; }
  bool IsPath() const { return type_ == pdf::PageObjectType::Path; }
  bool IsImage() const { return type_ == pdf::PageObjectType::Image; }
  bool IsShading() const { return type_ == pdf::PageObjectType::Shading; }
  bool IsForm() const { return type_ == pdf::PageObjectType::Form; }

  // Returns null for an object of another kind.
  CJXQPDF_TextObject* AsText();
  CJXQPDF_PathObject* AsPath();
  CJXQPDF_ImageObject* AsImage();
  CJXQPDF_ShadingObject* AsShading();
  CJXQPDF_FormObject* AsForm();
  const CJXQPDF_TextObject* AsText() const;
  const CJXQPDF_PathObject* AsPath() const;
  const CJXQPDF_ImageObject* AsImage() const;
  const CJXQPDF_ShadingObject* AsShading() const;
  const CJXQPDF_FormObject* AsForm() const;

  // The copy shares the graphic states; of the content marks only a text's are kept.
  std::unique_ptr<CJXQPDF_PageObject> Clone() const;
  // Does nothing when the kinds differ.
  void CopyObject(const CJXQPDF_PageObject& other);

  virtual void Transform(const CJXQ_Matrix& matrix) = 0;
  // The stream of a form or an image.
  virtual CJXQPDF_Stream* GetSourceStream() const { return nullptr; }
  // Returns that stream, or a shading's dictionary or stream; null for other kinds.
  const CJXQPDF_Object* GetResource() const;
  // Returns the width (x) and height (y) of what the object's matrix is applied to.
  virtual CJXQ_PointF GetScale() const { return {1, 1}; }
  // Returns null for text, which has GetTextMatrix.
  virtual const CJXQ_Matrix* GetMatrix() const { return nullptr; }

  // This is mostly the painted box through the matrix; a text is measured by its font's ascent and descent
  // instead.
  virtual CJXQ_FloatRect GetBBox(const CJXQ_Matrix* matrix = nullptr) const;
  // The whole units around the painted box, for every kind.
  CJXQ_IntRect GetBBoxRect(const CJXQ_Matrix* matrix = nullptr) const;
  // Returns what the object can paint, without its clip, in the user space of the page or form that holds it.
  // Texts and forms are measured when their box is first asked for.
  const CJXQ_FloatRect& GetPaintedBox() const {
    if (!painted_box_) painted_box_ = MeasurePaintedBox();
    return *painted_box_;
  }
  void SetPaintedBox(const CJXQ_FloatRect& box) { painted_box_ = box; }
  bool IsMeasured() const { return painted_box_.has_value(); }
  void RecalcBBox();
  void SetBBoxFromClip();

  bool IsVisible() const { return visible_; }
  void SetVisible(bool visible) { visible_ = visible; }
  // The callback is called once, when the object ends, whoever owns it then. The object is still whole, but
  // already in no list. Copies don't take it over.
  void SetDestroyCallback(DestroyCallback callback);

  // Decorations that their producer marked as no part of the reading content.
  bool IsBackgroundArtifact() const;
  bool IsWatermarkArtifact() const;
  bool IsHeaderFooterArtifact() const;

  CJXQPDF_ContentMarks content_marks;
  // The CTM under which content painted the object; null if that was the identity, or is not known.
  std::shared_ptr<const pdf::MatrixAsRead> matrix_as_read;

 protected:
  explicit CJXQPDF_PageObject(pdf::PageObjectType type) : type_(type) {}
  // Copies what is the kind's own; `other` is of the same kind.
  virtual void CopyFrom(const CJXQPDF_PageObject& other) = 0;
  void ForgetPaintedBox() { painted_box_.reset(); }
  // Each kind calls this first in its destructor.
  void ReportEnd() {
    if (destroy_callback_) CallDestroyCallback();
  }

 private:
  virtual CJXQ_FloatRect MeasurePaintedBox() const { return {}; }
  void CallDestroyCallback();

  mutable std::optional<CJXQ_FloatRect> painted_box_ = CJXQ_FloatRect();
  std::unique_ptr<DestroyCallback> destroy_callback_;  // rare, so kept out of line
  const pdf::PageObjectType type_;
  bool visible_ = true;
};
