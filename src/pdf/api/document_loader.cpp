/*
 * Opens one file through the parser and keeps its stream, parser and XFA side together for as long
 * as it is open. A parse that fails for want of a password can be repeated on the same stream,
 * since the credentials are stored in the parser between attempts. Success creates the XFA
 * document, and its presence is what turns a later password call from another attempt into a
 * change of password.
 */
#include "pdf/api/document_loader.h"

#include "base/ciphers.h"
#include "base/file_stream.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/security/password_security.h"
#include "pdf/sdk/xfa_document.h"

using pdf::OpenResult;
using pdf::ParseStatus;

namespace {

constexpr std::string_view kRightsManagementFilter = "QRTD_quvel";

struct LoaderLink {
  CVQZ_PDFDocLoader* loader = nullptr;
};

OpenResult MapLoadResult(ParseStatus status, const CJXQPDF_Dictionary* encryption) {
  switch (status) {
    case ParseStatus::Success:
      return OpenResult::Opened;
    case ParseStatus::NoFile:
    case ParseStatus::FormatError:
      return OpenResult::Malformed;
    case ParseStatus::WrongPassword:
      return OpenResult::NeedsPassword;
    case ParseStatus::WrongCertificate:
      return OpenResult::NeedsCertificate;
    case ParseStatus::NoHeader:
      return OpenResult::NoHeader;
    case ParseStatus::UnknownEncryption:
      return encryption && encryption->GetConstStringFor("Filter") == kRightsManagementFilter
                 ? OpenResult::RightsManaged
                 : OpenResult::UnknownEncryption;
  }
  return OpenResult::Failed;
}

// Wipes before assigning, since assignment alone could leave the old characters in memory. The
// replacement must therefore not view the secret itself.
void ReplaceSecret(std::string& secret, std::string_view replacement) {
  base::Wipe(secret);
  secret = replacement;
}

}  // namespace

CVQZ_PDFDocLoader::CVQZ_PDFDocLoader(CPDFXFA_App& app) : app_(app) {}
CVQZ_PDFDocLoader::~CVQZ_PDFDocLoader() = default;

CVQZ_PDFDocLoader* CVQZ_PDFDocLoader::Of(CJXQPDF_Document& document) {
  return document.GetService<LoaderLink>().loader;
}

OpenResult CVQZ_PDFDocLoader::OpenFile(const std::string& path) {
  file_ = CreateFileReadFromPath(path);
  if (!file_) return OpenResult::Failed;
  path_ = path;
  return Open();
}

OpenResult CVQZ_PDFDocLoader::Open() {
  const ParseStatus status = parser_.StartParse(file_);
  if (status == ParseStatus::Success) {
    xfa_document_ = std::make_unique<CPDFXFA_Document>(*parser_.GetDocument(), app_);
    // This link is what Of reads. It is a bare pointer, so it holds only while the loader lives.
    parser_.GetDocument()->GetService<LoaderLink>().loader = this;
  }
  return MapLoadResult(status, parser_.GetEncryptDict());
}

// An open document is never parsed again: others point into it.
OpenResult CVQZ_PDFDocLoader::OpenWithPassword(std::string_view password) {
  if (GetDocument()) {
    CJXQPDF_SecurityHandler* handler = parser_.GetSecurityHandler();
    CJXQPDF_StandardSecurityHandler* standard = handler ? handler->AsStandardHandler() : nullptr;
    // Only the standard handler checks a new password. With another handler or no encryption the
    // password is ignored and the answer is Opened.
    return standard ? ChangePassword(*standard, password) : OpenResult::Opened;
  }
  pdf::Credentials& credentials = parser_.GetCredentials();
  const bool has_certificate = !credentials.certificate.path.empty();
  if (has_certificate) ReplaceSecret(credentials.certificate.password, password);
  ReplaceSecret(credentials.password, password);
  return Open();
}

OpenResult CVQZ_PDFDocLoader::OpenWithCertificate(const pdf::CertificateFile& certificate) {
  if (GetDocument()) return OpenResult::Opened;
  // Must be set before the call below, which gives the password to the certificate only if it
  // finds a path.
  parser_.GetCredentials().certificate.path = certificate.path;
  return OpenWithPassword(certificate.password);
}

OpenResult CVQZ_PDFDocLoader::ChangePassword(CJXQPDF_StandardSecurityHandler& handler,
                                             std::string_view password) {
  std::string& present = parser_.GetCredentials().password;
  std::string former = present;
  ReplaceSecret(present, password);
  // The recheck takes no argument, so the new password has to be in the credentials by now.
  const bool accepted = handler.RecheckPassword();
  if (!accepted) {
    ReplaceSecret(present, former);
    handler.RecheckPassword();  // the refusal has taken its key and rights
  }
  base::Wipe(former);
  return accepted ? OpenResult::Opened : OpenResult::NeedsPassword;
}
