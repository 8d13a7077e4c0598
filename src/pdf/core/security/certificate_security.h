#pragma once

#include "pdf/core/security/file_key.h"
#include "pdf/core/security/security_handler.h"

// Files that a certificate opens. Each entry of "Recipients" is an envelope around the same seed, and the
// file key is a digest of that seed and of all the envelopes.
class CJXQPDF_PubKeySecurityHandler final : public CJXQPDF_SecurityHandler {
 public:
  bool Initialize(pdf::Credentials& credentials, CJXQPDF_Dictionary& encrypt,
                  std::string_view file_id) override;

  uint32_t GetPermissionBits() const override;
  bool HasOwnerRights() const override { return false; }
  pdf::CipherAndKey GetCipherAndKey() const override { return {cipher_, key_.Bytes()}; }
  bool EncryptsMetadata() const override { return encrypts_metadata_; }
  CJXQPDF_PubKeySecurityHandler* AsPubKeyHandler() override { return this; }

 private:
  // Returns the dictionary in which "Recipients" belongs; null if the settings are unusable.
  CJXQPDF_Dictionary* ReadPubKeySettings(CJXQPDF_Dictionary& encrypt);
  bool OpenEnvelope(std::span<const std::string> envelopes);
  bool CreateEnvelope(CJXQPDF_Dictionary& holder);
  void DeriveKeyFromSeed(std::string_view seed, std::span<const std::string> envelopes);

  pdf::Credentials* credentials_ = nullptr;
  pdf::Cipher cipher_ = pdf::Cipher::None;
  size_t key_size_ = 0;
  bool encrypts_metadata_ = true;
  bool key_marks_clear_metadata_ = false;
  pdf::FileKey key_;
};
