/*
 * Gives out the pages of a document, either from the PDF file or from the layout of its dynamic
 * XFA form. The constructor chooses once, and a null form_ sends the methods to the file. Load
 * keeps the page that it hands out.
 */
#include "host/command_line/shown_pages.h"

#include "host/command_line/script_permission.h"
#include "host/session/scripted_host.h"
#include "pdf/core/objects/document.h"
#include "pdf/sdk/xfa_document.h"
#include "xfa/application/read_form.h"
#include "xfa/drawing/page_drawing.h"
#include "xfa/pages/layout_processor.h"

namespace host {

ShownPages::ShownPages(const OpenedDocument& opened) : opened_(opened) {
  if (DocHasXFAForm(opened.Document()) != pdf::XfaFormType::Dynamic) return;
  host_ = std::make_unique<ScriptedHost>(opened.Document());
  // Must come before OpenForm, as it sets the host's make_scripts.
  AllowScripts(*host_);
  form_ = host_->OpenForm();
  // Without any laid-out page, the file's own pages are shown instead.
  if (form_ && form_->GetLayout().GetPageCount() == 0) form_ = nullptr;
}

ShownPages::~ShownPages() = default;

int ShownPages::CountPages() const {
  return form_ ? form_->GetLayout().GetPageCount() : opened_.Document().GetPageCount();
}

PageRange ShownPages::Pages(std::string_view operand) const {
  return form_ ? opened_.Pages(operand, CountPages()) : opened_.Pages(operand);
}

CJXQPDF_Page* ShownPages::Load(int index, bool create_render_cache) {
  if (form_) {
    laid_out_page_ = form_->DrawPage(index);
    return laid_out_page_ ? &laid_out_page_->GetPage() : nullptr;
  }
  CJXQPDF_Document& document = opened_.Document();
  if (!document.GetPage(index)) return nullptr;
  page_ = std::make_unique<CJXQPDF_Page>();
  page_->Load(&document, document.GetPage(index), create_render_cache);
  return page_.get();
}

bool ShownPages::IsCutShort(int index) const {
  // Work that was cut short is missing at the end, so only the last page counts.
  return form_ && form_->GetLayout().IsCutShort() && index == CountPages() - 1;
}

}  // namespace host
