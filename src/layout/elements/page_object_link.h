#pragma once

// The way back from an element to the PDF. Links form chains that end at the page:
//
//   page <- object        page <- form <- form <- object        page <- annotation <- its form <- object

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/function_ref.h"
#include "layout/elements/fwd.h"
#include "layout/framework/fonts/char_range_extent.h"
#include "layout/framework/recognize_context.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

class CJXQPDF_Annot;
class CJXQPDF_AnnotList;

namespace layout {

struct CodeText;

enum class LinkType : uint16_t {
  kText = 1,
  kPath = 2,
  kImage = 3,
  kShading = 4,
  kForm = 5,
  kPage = 0x69,
  kAnnotation = 0x100,
};

using ContentDigest = std::array<uint8_t, 20>;

// The link of one page object; also the base of the other two kinds. What it caches follows the context's
// rotation.
class CJXQDFLR_PageObjectElement : public CJXQDFLR_RefCounted<CJXQDFLR_PageObjectElement> {
 public:
  CJXQDFLR_PageObjectElement(LinkRef parent, CJXQPDF_PageObject& object, int index);
  virtual ~CJXQDFLR_PageObjectElement();

  LinkType GetType() const { return type_; }
  CJXQDFLR_PageObjectElement* GetParent() const { return parent_.Get(); }  // null for the page
  const CJXQDFLR_PageObjectElement& GetRootElement() const;
  CJXQPDF_PageObject* GetPageObject() const { return object_; }  // null for the page and for annotations
  // The place in painting order among all that is no form; -1 for forms and the page.
  int GetIndex() const { return index_; }

  CJXQDFLR_RecognizeContext& GetRecognizeContext() const { return context_; }
  CJXQPDF_Page& GetPage() const { return context_.page; }
  int GetPageIndex() const { return context_.GetPageIndex(); }

  virtual CJXQPDF_Annot* GetAnnot() const { return nullptr; }
  // The annotation to whose appearance this belongs.
  CJXQPDF_Annot* GetOwningAnnot() const;
  // The objects of a form or of the page.
  virtual CJXQPDF_PageObjects* GetObjectHolder() const;

  // ---- Place

  // The matrix leads from object space to page space.
  const CJXQ_Matrix& GetMatrix() const { return Placed().matrix; }
  // The whole object, without regard to any clip.
  CJXQDFLR_Rect GetBBox(Space space) const { return BoxIn(space, Measure::kGlyphs); }
  // The same, but text is cut to the height that its font declares.
  CJXQDFLR_Rect GetAltBBox(Space space) const { return BoxIn(space, Measure::kFontClipped); }
  // Cut by the object's clip and, in page space, by the page. Empty when nothing is left.
  CJXQDFLR_Rect GetVisibleBBox(Space space) const;
  // Keeps the page-space box that an element over the whole object has; see GetPageObjectCalcBox.
  CJXQDFLR_Rect CachedElementBox(Measure measure, base::FunctionRef<CJXQDFLR_Rect()> compute) const;

  // What text elements keep of the object's characters, by index; see GetCharBBox there. Elements are cut and
  // joined again and again, but the characters stay what and where they are.
  using CharBoxes = std::vector<std::optional<CJXQDFLR_Rect>>;
  CharBoxes& KeptCharBoxes(Measure measure) const {
    return Placed().char_boxes[static_cast<size_t>(measure)];  // in page space
  }
  std::vector<const CodeText*>& KeptCharTexts() const { return char_texts_; }
  // Returns where all of its text lies.
  std::optional<CharRangeExtent>& KeptTextExtent() const { return text_extent_; }

  // ---- Identity

  // Returns the dictionary of a form, an image that is not inline, an annotation or (without stream) the
  // page; else null.
  virtual CJXQPDF_Dictionary* GetDictionary() const;
  virtual CJXQPDF_Stream* GetStream() const;
  uint32_t GetObjectNumber() const;  // 0 when it has none
  // The decoded stream with what else decides how it looks, such as an image's mask.
  virtual std::optional<std::string> GetContentBytes() const;

 protected:
  CJXQDFLR_PageObjectElement(CJXQDFLR_RecognizeContext& context, LinkType type, LinkRef parent, int index);

  virtual CJXQDFLR_Rect MeasureInObjectSpace(Measure measure) const;

 private:
  struct Placement {
    int rotation = -1;  // these two of the context, when this was worked out
    float askew = 0;
    CJXQ_Matrix matrix;
    std::array<std::optional<CJXQDFLR_Rect>, 2> element_boxes{};  // by Measure
    std::array<CharBoxes, 2> char_boxes{};                        // by Measure
  };

  Placement& Placed() const {
    if (placement_.rotation != context_.rotation || placement_.askew != context_.askew) Place();
    return placement_;
  }
  void Place() const;
  CJXQDFLR_Rect BoxIn(Space space, Measure measure) const;

  CJXQDFLR_RecognizeContext& context_;
  const LinkRef parent_;
  CJXQPDF_PageObject* const object_ = nullptr;
  const LinkType type_;
  const int index_;
  mutable Placement placement_;
  mutable std::vector<const CodeText*> char_texts_;
  mutable std::optional<CharRangeExtent> text_extent_;
};

class CJXQDFLR_PageObjectElement_Page final : public CJXQDFLR_PageObjectElement {
 public:
  explicit CJXQDFLR_PageObjectElement_Page(CJXQDFLR_RecognizeContext& context);

  CJXQPDF_PageObjects* GetObjectHolder() const override;
  CJXQPDF_Dictionary* GetDictionary() const override;

  // Set by whoever reads the page's annotations. Here they live as long as any link that leads to them.
  std::shared_ptr<CJXQPDF_AnnotList> annot_list;

 private:
  CJXQDFLR_Rect MeasureInObjectSpace(Measure measure) const override;
};

class CJXQDFLR_PageObjectElement_Annot final : public CJXQDFLR_PageObjectElement {
 public:
  struct Source {
    CJXQPDF_Annot* annot;
    CJXQPDF_Dictionary* dictionary;
    CJXQ_FloatRect rect;                    // in the page's user space
    const CJXQPDF_Form* normal_appearance;  // may be null
  };

  // `appearance` is the form object made to show the annotation, if any.
  CJXQDFLR_PageObjectElement_Annot(LinkRef parent, const Source& source, int index,
                                   std::unique_ptr<CJXQPDF_PageObject> appearance);
  ~CJXQDFLR_PageObjectElement_Annot() override;

  CJXQPDF_Annot* GetAnnot() const override { return source_.annot; }
  const CJXQPDF_Form* GetNormalAppearance() const { return source_.normal_appearance; }  // may be null
  CJXQPDF_Dictionary* GetDictionary() const override { return source_.dictionary; }
  CJXQPDF_Stream* GetStream() const override;
  std::optional<std::string> GetContentBytes() const override;

 private:
  CJXQDFLR_Rect MeasureInObjectSpace(Measure measure) const override;

  const Source source_;
  std::unique_ptr<CJXQPDF_PageObject> appearance_;
};

CJXQDFLR_RefCountRef<CJXQDFLR_PageObjectElement_Page> CreatePageElement(CJXQDFLR_RecognizeContext& context);
// A form gets the index -1 whatever is given.
LinkRef CreatePageObjectElement(LinkRef parent, CJXQPDF_PageObject& object, int index);
LinkRef CreateAnnotElement(LinkRef parent, const CJXQDFLR_PageObjectElement_Annot::Source& source, int index,
                           std::unique_ptr<CJXQPDF_PageObject> appearance);

// The matrix leads from the object's own space to the space of the page or form that holds it.
CJXQ_Matrix OwnMatrixOf(const CJXQPDF_PageObject& object);

}  // namespace layout
