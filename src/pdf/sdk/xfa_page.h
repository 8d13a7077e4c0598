#pragma once

#include <memory>

#include "base/geometry.h"
#include "pdf/page/page.h"
#include "pdf/sdk/fwd.h"

// A page of a document that may be an XFA form: a PDF page, or one that a dynamic form has laid out. It is
// shared; one that outlives its document is empty.
class CPDFXFA_Page final : public IJXQ_Page {
 public:
  CPDFXFA_Page(CPDFXFA_Document& document, int index) : document_(&document), index_(index) {}
  CPDFXFA_Page(const CPDFXFA_Page&) = delete;
  CPDFXFA_Page& operator=(const CPDFXFA_Page&) = delete;
  ~CPDFXFA_Page() override { SetPDFPage(nullptr); }

  CJXQPDF_Page* GetPDFPage() override { return pdf_page_.get(); }
  IJXQ_Page* GetXFAPage() override { return this; }
  bool IsPDFPage() const override { return false; }

  const std::shared_ptr<CJXQPDF_Page>& SharePDFPage() const { return pdf_page_; }
  void SetPDFPage(std::shared_ptr<CJXQPDF_Page> page);
  IXFA_PageView* GetPageView() const { return view_; }

  // A PDF page is parsed in one go.
  bool LoadPage();
  int GetPageIndex() const;

  // Returns zero until the page is loaded.
  float GetPageWidth() const { return GetViewBox().Width(); }
  float GetPageHeight() const { return GetViewBox().Height(); }
  CJXQ_FloatRect GetViewBox() const;

  // Turns the shown page by quarter turns clockwise.
  void SetupDisplay(int rotation);
  int GetRotation() const { return rotation_; }  // 0 to 3
  CJXQ_Matrix GetDisplayMatrix() const;

 private:
  friend class CPDFXFA_Document;

  bool LoadLaidOutPage();

  CPDFXFA_Document* document_;
  int index_;
  std::shared_ptr<CJXQPDF_Page> pdf_page_;
  IXFA_PageView* view_ = nullptr;
  int rotation_ = 0;
};
