#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "orientation/job_manager.h"

namespace host {

enum class Opening : int32_t {
  kOpened,
  kFailed,
  kNeedsPassword,     // also after a wrong one; another may be tried
  kNeedsCertificate,  // the same
};

// The document of a program that has no PDF engine of its own. IZPdfAiRotateLiteMgr::ScanFile needs no more
// than its path; ScanOpenDocument wants it opened here, which also serves encrypted files.
class [[gnu::visibility("default")]] OwnDocument final : public IHostDocument {
 public:
  explicit OwnDocument(const std::string& path);
  OwnDocument(const OwnDocument&) = delete;
  OwnDocument& operator=(const OwnDocument&) = delete;
  ~OwnDocument() override;

  Opening Open();
  // Both follow an Open that has asked for them. The certificate is a PKCS #12 file with its private key.
  Opening OpenWithPassword(const std::string& password);
  Opening OpenWithCertificate(const std::string& certificate_path, const std::string& password);
  // Returns what came of the last attempt, in a few words that stay valid, such as "not a PDF file".
  const char* Explain() const;

  std::u16string GetFilePath() override;
  CVQZ_PDFDocument* GetOpenDocument() override;
  int32_t GetPageCount() override;  // 0 while it is not open

 private:
  struct State;
  const std::unique_ptr<State> state_;
};

}  // namespace host
