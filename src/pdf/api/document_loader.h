#pragma once

// One file from the first attempt to open it until it is closed: its parser, its document and its XFA side.

#include <memory>
#include <string>
#include <string_view>

#include "pdf/api/document_wrapper.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/sdk/fwd.h"

class CVQZ_PDFDocLoader {
 public:
  explicit CVQZ_PDFDocLoader(CPDFXFA_App& app);
  ~CVQZ_PDFDocLoader();

  // Returns null for a document that no loader has opened.
  static CVQZ_PDFDocLoader* Of(CJXQPDF_Document& document);

  pdf::OpenResult OpenFile(const std::string& path);
  pdf::OpenResult OpenWithPassword(std::string_view password);
  pdf::OpenResult OpenWithCertificate(const pdf::CertificateFile& certificate);

  const std::string& GetPath() const { return path_; }
  // Both are null until an attempt has succeeded.
  CJXQPDF_Document* GetDocument() const { return xfa_document_ ? parser_.GetDocument() : nullptr; }
  CPDFXFA_Document* GetXfaDocument() const { return xfa_document_.get(); }

  pdf::XfaFormType xfa_form_type = pdf::XfaFormType::None;

 private:
  pdf::OpenResult Open();
  pdf::OpenResult ChangePassword(CJXQPDF_StandardSecurityHandler& handler, std::string_view password);

  CPDFXFA_App& app_;
  std::string path_;
  std::shared_ptr<IJXQ_FileRead> file_;
  CJXQPDF_Parser parser_;
  std::unique_ptr<CPDFXFA_Document> xfa_document_;
};
