#pragma once

// Makes the forms that elements show: with the note by which an element is known again, its settings, and the
// layer that it belongs to. One makes all forms of a change, which share these.

#include <optional>
#include <string>

#include "base/geometry.h"
#include "editors/page_elements/element_kind.h"
#include "graphics/bitmap/fwd.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/images/bitmap_to_xobject.h"

namespace editors {

// An optional-content group.
struct Layer {
  std::string name;
  std::string element;  // "Subtype" of the page element: "HF", "FG" or "BG"
  // Nothing leaves it to the viewer.
  std::optional<bool> on_print = {}, on_screen = {};
};

class ElementForms {
 public:
  struct Options {
    std::string settings_xml;
    std::optional<Layer> layer = {};
    float opacity = 1;
  };

  ElementForms(CJXQPDF_Document& document, const ElementKind& kind, Options options)
      : document_(document), kind_(kind), options_(std::move(options)) {}

  CJXQPDF_Document& GetDocument() const { return document_; }
  const CJXQPDF_Stream* MakeForm(std::string_view content, const CJXQ_FloatRect& box,
                                 std::unique_ptr<CJXQPDF_Dictionary> resources);
  // A pixel is a point. Null if the picture cannot be stored.
  const CJXQPDF_Stream* MakePictureForm(const CJXQ_DIBSource& picture, const pdf::ImageWriteOptions& options);

  // "OC" for what is to belong to the layer.
  void PutOnLayer(CJXQPDF_Dictionary& dictionary, const Layer& layer);
  // The object number of a group that the catalog must list; 0 if there is none.
  uint32_t GetGroupToList() const { return registered_group_; }

 private:
  void AddPieceInfo(CJXQPDF_Dictionary& form);

  CJXQPDF_Document& document_;
  const ElementKind& kind_;
  const Options options_;
  uint32_t registered_group_ = 0;
  const CJXQPDF_Object* membership_ = nullptr;
  const CJXQPDF_Object* settings_ = nullptr;
};

}  // namespace editors
