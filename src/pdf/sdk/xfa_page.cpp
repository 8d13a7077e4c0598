#include "pdf/sdk/xfa_page.h"

#include "pdf/core/objects/document.h"
#include "pdf/sdk/xfa_document.h"

void CPDFXFA_Page::SetPDFPage(std::shared_ptr<CJXQPDF_Page> page) {
  if (pdf_page_) pdf_page_->xfa_page = nullptr;
  pdf_page_ = std::move(page);
  if (pdf_page_) pdf_page_->xfa_page = this;
}

int CPDFXFA_Page::GetPageIndex() const {
  if (!document_) return 0;
  const CJXQPDF_Dictionary* dictionary =
      pdf_page_ && !document_->IsDynamic() ? pdf_page_->GetDict() : nullptr;
  const uint32_t number = dictionary ? dictionary->GetObjNum() : 0;
  return number != 0 ? document_->GetPDFDocument().GetPageIndex(number) : index_;
}

bool CPDFXFA_Page::LoadPage() {
  const int index = GetPageIndex();
  if (!document_ || index < 0) return false;
  if (document_->IsDynamic()) return LoadLaidOutPage();

  CJXQPDF_Document& document = document_->GetPDFDocument();
  CJXQPDF_Dictionary* dictionary = document.GetPage(index);
  if (!dictionary) return false;
  index_ = index;
  if (pdf_page_ && pdf_page_->GetDict() == dictionary) return true;
  SetPDFPage(std::make_shared<CJXQPDF_Page>());
  pdf_page_->Load(&document, dictionary);
  pdf_page_->ParseContent();
  return true;
}

bool CPDFXFA_Page::LoadLaidOutPage() {
  IXFA_PageView* view = document_->GetDocView() ? document_->GetDocView()->GetViewPage(index_) : nullptr;
  if (!view) return false;
  if (view != view_) {
    view_ = view;
    view->LoadViewPage();
    SetupDisplay(0);
  }
  return true;
}

CJXQ_FloatRect CPDFXFA_Page::GetViewBox() const {
  if (document_ && document_->IsDynamic()) {
    const pdf::XfaRect rect = view_ ? view_->GetViewPageRect() : pdf::XfaRect();
    return {0, rect.width, 0, rect.height};
  }
  if (!pdf_page_) return {};
  return {0, pdf_page_->GetPageWidth(), 0, pdf_page_->GetPageHeight()};
}

void CPDFXFA_Page::SetupDisplay(int rotation) { rotation_ = (rotation % 4 + 4) % 4; }

CJXQ_Matrix CPDFXFA_Page::GetDisplayMatrix() const {
  const float width = GetPageWidth();
  const float height = GetPageHeight();
  const CJXQ_Matrix turned[] = {
      {1, 0, 0, 1, 0, 0}, {0, -1, 1, 0, 0, width}, {-1, 0, 0, -1, width, height}, {0, 1, -1, 0, height, 0}};
  return turned[rotation_];
}
