#pragma once

#include <memory>

#include "base/geometry.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/sdk/fwd.h"

class CJXQ_RenderDevice;
struct CJXQPDF_RenderOptions;

namespace pdf {

// An editor of page content, as the page views need to know it. A document has at most one of each kind.
class PageEditor {
 public:
  virtual ~PageEditor() = default;
  virtual void Draw(CPDFSDK_ViewPage&, CJXQ_RenderDevice&, const CJXQ_Matrix& /*page_to_device*/,
                    const CJXQPDF_RenderOptions&) {}
  virtual void EndEditing(CPDFSDK_ViewPage&) {}
  // The user has chosen another tool; see CPDFSDK_FormFillDoc::GetEditTool.
  virtual void OnToolChosen(CPDFSDK_ViewPage&) {}
  virtual void OnViewClosing(CPDFSDK_ViewPage&) {}

  // Another editor gets the page; see PageTurns. All that is open there goes back onto it. Returns what
  // Resume needs to go on, for a page that has the same objects again.
  virtual std::shared_ptr<void> Suspend(CPDFSDK_ViewPage&) { return nullptr; }
  virtual void Resume(CPDFSDK_ViewPage&, const std::shared_ptr<void>& /*suspended*/) {}

  // Events of the mouse and the keyboard, in page coordinates, while the document is open for this editor.
  // All return whether the event was used.
  virtual bool OnPointer(CPDFSDK_ViewPage&, const PointerEvent&) { return false; }
  virtual bool OnKeyDown(CPDFSDK_ViewPage&, int /*key*/, EventFlags) { return false; }
  virtual bool OnChar(CPDFSDK_ViewPage&, char32_t, EventFlags) { return false; }
  // Answers an application that does not know which editor has the page: whether something is being edited
  // there. The editing of a clip path ends with that.
  virtual bool RouteEdit(CPDFSDK_ViewPage&) { return false; }
};

enum class PageEditorKind { Sections, PageObjects, Content };

}  // namespace pdf
