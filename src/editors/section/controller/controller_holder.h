#pragma once

// The way in for everybody outside: makes the section controller when it is first needed.
//
//   auto holder = std::make_unique<SectionEditCtrlHolder>(environment);
//   holder->GetOrCreateCtrl().OnPointer(page, {pdf::PointerKind::LeftDown, point, flags});
//   environment.SetPageEditor(pdf::PageEditorKind::Sections, std::move(holder));

#include <memory>

#include "editors/section/controller/section_controller.h"
#include "pdf/sdk/page_editor.h"

class SectionEditCtrlHolder final : public pdf::PageEditor {
 public:
  explicit SectionEditCtrlHolder(CPDFDoc_Environment& environment) : environment_(environment) {}

  CJXQPDF_PageSectionEditCtrl& GetOrCreateCtrl();
  // A derived controller calls this before the first call of the other.
  void SetCtrl(std::unique_ptr<CJXQPDF_PageSectionEditCtrl> controller) {
    controller_ = std::move(controller);
  }

  // ---- As the page views call it. None of these makes a controller. ----
  void Draw(CPDFSDK_ViewPage& page, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
            const CJXQPDF_RenderOptions& options) override;
  void EndEditing(CPDFSDK_ViewPage& page) override;
  void OnViewClosing(CPDFSDK_ViewPage& page) override;
  bool RouteEdit(CPDFSDK_ViewPage& page) override;
  std::shared_ptr<void> Suspend(CPDFSDK_ViewPage& page) override;
  void Resume(CPDFSDK_ViewPage& page, const std::shared_ptr<void>& suspended) override;

 private:
  CPDFDoc_Environment& environment_;
  std::unique_ptr<CJXQPDF_PageSectionEditCtrl> controller_;
};
