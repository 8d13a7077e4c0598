#pragma once

#include "pdf/core/security/password_algorithms.h"
#include "pdf/core/security/security_handler.h"

// Files that a password opens: RC4 and AES-128 (revisions 2 to 4), AES-256 (revisions 5 and 6).
class CJXQPDF_StandardSecurityHandler final : public CJXQPDF_SecurityHandler {
 public:
  bool Initialize(pdf::Credentials& credentials, CJXQPDF_Dictionary& encrypt,
                  std::string_view file_id) override;

  uint32_t GetPermissionBits() const override { return lock_.permissions.value_or(UINT32_MAX); }
  bool HasOwnerRights() const override { return is_owner_; }
  pdf::CipherAndKey GetCipherAndKey() const override { return {cipher_, key_.Bytes()}; }
  bool EncryptsMetadata() const override { return lock_.encrypts_metadata; }
  CJXQPDF_StandardSecurityHandler* AsStandardHandler() override { return this; }

  // Returns whether the password that the credentials hold by now opens the file.
  bool RecheckPassword();

 private:
  bool ReadCipherSettings(const CJXQPDF_Dictionary& encrypt);
  bool TryBytes(base::ByteSpan password);

  const pdf::Credentials* credentials_ = nullptr;  // set once the dictionary has proved usable
  pdf::PasswordLock lock_;
  pdf::Cipher cipher_ = pdf::Cipher::None;
  pdf::FileKey key_;
  bool is_owner_ = false;
};
