#pragma once

// Edits the text, paths and shadings of pages object by object, in the modes and with the drawing tools for
// that.
//
//   pdf::PageObjectEditor& editor = pdf::PageObjectEditor::Of(environment);
//   environment.EnvGetSDKDocument().SetEditMode(pdf::EditMode::PathObjects);
//   view.OnLButtonDown(point, flags);

#include <map>
#include <memory>
#include <vector>

#include "editors/page_objects/object_registry.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/sdk/page_editor.h"

namespace pdf {

class PageObjectEditor final : public PageEditor {
 public:
  // The environment's own; the first call brings it.
  static PageObjectEditor& Of(CPDFDoc_Environment& environment);

  explicit PageObjectEditor(CJXQPDF_Document& document) : fonts_(document) {}

  // The objects that can be edited in the present mode, in painting order.
  const CPDFSDK_PageObjectIterator::Objects& GetObjects(CPDFSDK_ViewPage& view);
  CPDFSDK_PageObject* GetFocus() const { return focus_.lock().get(); }
  void SetFocus(CPDFSDK_PageObject* object);  // may be null
  void Forget(const CPDFSDK_PageObject& object);
  CPWL_FontMap& GetFontMap() { return fonts_; }

  bool OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) override;
  bool OnKeyDown(CPDFSDK_ViewPage& view, int key, EventFlags flags) override;
  bool OnChar(CPDFSDK_ViewPage& view, char32_t character, EventFlags flags) override;

  void Draw(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
            const CJXQPDF_RenderOptions& options) override;
  // What was changed is then part of the page's content.
  void EndEditing(CPDFSDK_ViewPage& view) override;
  void OnViewClosing(CPDFSDK_ViewPage& view) override;
  bool RouteEdit(CPDFSDK_ViewPage& view) override;
  std::shared_ptr<void> Suspend(CPDFSDK_ViewPage& view) override;
  void Resume(CPDFSDK_ViewPage& view, const std::shared_ptr<void>& suspended) override;

 private:
  void Hover(CPDFSDK_ViewPage& view, CPDFSDK_PageObject* object, EventFlags keys);
  struct PageObjects {
    int mode = -1;  // that the list was made for
    CPDFSDK_PageObjectIterator::Objects listed;
    // All that were ever listed: undo items may still ask for them.
    std::map<const CJXQPDF_PageObject*, std::shared_ptr<CPDFSDK_PageObject>> known;
  };
  CPDFSDK_PageObject* FindAt(CPDFSDK_ViewPage& view, CJXQ_PointF point);
  void FinishShape(CPDFSDK_ViewPage& view);
  CPDFSDK_PageObject* StartShape(CPDFSDK_ViewPage& view);

  CPDFSDK_PageObjectHandlerMgr handlers_;
  CPWL_FontMap fonts_;  // not the form's: pages hold subsets that no form should be filled with
  std::map<CPDFSDK_ViewPage*, PageObjects> pages_;
  std::weak_ptr<CPDFSDK_PageObject> focus_;    // has the keyboard
  std::weak_ptr<CPDFSDK_PageObject> hovered_;  // under the pointer
  std::shared_ptr<CPDFSDK_PageObject> shape_;  // being drawn
};

}  // namespace pdf
