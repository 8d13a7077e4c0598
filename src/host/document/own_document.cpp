/*
 * Opens a PDF by its path and remembers how the last attempt ended. Each attempt runs on the same
 * document object and goes through State::Take, which keeps the detailed result for Explain and
 * reduces it to an Opening. The password and certificate calls carry on from what Open has begun,
 * so Open comes first.
 */
#include "host/document/own_document.h"

#include "base/file_stream.h"
#include "host/own_host.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/core/security/security_handler.h"

namespace host {

struct OwnDocument::State {
  Opening Take(pdf::OpenResult result) {
    last_result = result;
    // Asked first: a result with open pages counts as opened, and what is neither that nor a
    // request is kFailed.
    if (pdf::HasOpenPages(result)) return Opening::kOpened;
    if (result == pdf::OpenResult::NeedsPassword) return Opening::kNeedsPassword;
    if (result == pdf::OpenResult::NeedsCertificate) return Opening::kNeedsCertificate;
    return Opening::kFailed;
  }

  const std::string path;
  CVQZ_PDFDocument document{};
  pdf::OpenResult last_result = pdf::OpenResult::Failed;
  bool has_password = false, has_certificate = false;  // given since Open
};

OwnDocument::OwnDocument(const std::string& path) : state_(new State{.path = path}) {}
OwnDocument::~OwnDocument() = default;

Opening OwnDocument::Open() {
  InstallOwnHost();
  // Otherwise a password refused earlier would make Explain call the first request of a new Open a
  // wrong password.
  state_->has_password = state_->has_certificate = false;
  return state_->Take(state_->document.OpenFile(state_->path));
}

Opening OwnDocument::OpenWithPassword(const std::string& password) {
  state_->has_password = true;
  return state_->Take(state_->document.OpenWithPassword(password));
}

Opening OwnDocument::OpenWithCertificate(const std::string& certificate_path, const std::string& password) {
  state_->has_certificate = true;
  return state_->Take(state_->document.OpenWithCertificate({.path = certificate_path, .password = password}));
}

const char* OwnDocument::Explain() const {
  const pdf::OpenResult result = state_->last_result;
  // Without a password since Open, the same result is only a request, and Describe words it.
  if (result == pdf::OpenResult::NeedsPassword && state_->has_password) return "wrong password";
  if (result == pdf::OpenResult::NeedsCertificate && state_->has_certificate)
    return "the certificate does not open it, or the certificate's password is wrong";
  return pdf::Describe(result).data();
}

std::u16string OwnDocument::GetFilePath() { return base::PathToText(state_->path); }
CVQZ_PDFDocument* OwnDocument::GetOpenDocument() { return &state_->document; }
int32_t OwnDocument::GetPageCount() { return state_->document.GetPageCount(); }

}  // namespace host
