#pragma once

#include "pdf/api/document_helpers.h"
#include "pdf/sdk/environment.h"

namespace pdf {

// Lets a document's form be filled in, and its annotations be worked with, while its pages are loaded. To be
// made by DocumentHelpers::MakeFormFillHolder.
class FormFilling final : public FormFillHolder {
 public:
  // The host must outlive the document.
  FormFilling(CVQZ_PDFDocument& document, FormHost& host);

  CPDFDoc_Environment& GetEnvironment() const { return *environment_; }
  std::shared_ptr<FormEnvironment> ShareEnvironment() override { return environment_; }
  void OnPageInUse(CVQZ_PDFPage& page) override;
  void OnPageUnloading(CVQZ_PDFPage& page) override;
  CPDFSDK_Annot* GetSdkAnnot(CVQZ_PDFPage& page, CJXQPDF_Annot& annot) override;

 private:
  const std::shared_ptr<CPDFDoc_Environment> environment_;
};

}  // namespace pdf
