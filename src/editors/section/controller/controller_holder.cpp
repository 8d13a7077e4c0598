/*
 * Puts off making the section controller until somebody asks for it, and passes the page's events
 * on to it. Until then, drawing, closing and the end of editing do nothing, and no page counts as
 * modified.
 */
#include "editors/section/controller/controller_holder.h"

CJXQPDF_PageSectionEditCtrl& SectionEditCtrlHolder::GetOrCreateCtrl() {
  if (!controller_) controller_ = std::make_unique<CJXQPDF_PageSectionEditCtrl>(environment_);
  return *controller_;
}

void SectionEditCtrlHolder::Draw(CPDFSDK_ViewPage& page, CJXQ_RenderDevice& device,
                                 const CJXQ_Matrix& page_to_device, const CJXQPDF_RenderOptions& options) {
  if (controller_) controller_->OnDraw(&page, device, page_to_device, options);
}

// Ends editing whichever page is given, as the controller is not told of one.
void SectionEditCtrlHolder::EndEditing(CPDFSDK_ViewPage& /*page*/) {
  if (!controller_) return;
  controller_->DropEmptyFocus();
  controller_->ExitEditing(/*keep=*/false);
}

void SectionEditCtrlHolder::OnViewClosing(CPDFSDK_ViewPage& page) {
  if (controller_) controller_->ReleasePage(&page);
}

bool SectionEditCtrlHolder::RouteEdit(CPDFSDK_ViewPage& page) {
  return controller_ && controller_->HasModifiedSections(&page);
}

// What is returned means something only to the controller, and goes back to it in `Resume`; null
// if there is no controller.
std::shared_ptr<void> SectionEditCtrlHolder::Suspend(CPDFSDK_ViewPage& page) {
  return controller_ ? controller_->SuspendPage(page) : nullptr;
}

void SectionEditCtrlHolder::Resume(CPDFSDK_ViewPage& page, const std::shared_ptr<void>& suspended) {
  if (controller_) controller_->ResumePage(page, suspended);
}
