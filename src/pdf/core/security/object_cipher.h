#pragma once

#include "pdf/core/security/file_key.h"
#include "pdf/core/security/security_handler.h"

// One cipher for all strings and streams, with a key of its own for each object unless it is AES-256.
class CJXQPDF_StandardCryptoHandler final : public CJXQPDF_CryptoHandler {
 public:
  // Fails if the key does not suit the cipher.
  bool Initialize(const pdf::CipherAndKey& cipher_and_key);

  std::unique_ptr<pdf::Decryption> BeginDecrypt(uint32_t object_number, uint32_t generation) const override;
  std::unique_ptr<pdf::Encryption> BeginEncrypt(uint32_t object_number, uint32_t generation) const override;
  size_t GetDecryptedSize(size_t source_size) const override;
  size_t GetEncryptedSize(size_t source_size) const override;

 private:
  pdf::FileKey ObjectKey(uint32_t object_number, uint32_t generation) const;

  pdf::Cipher cipher_ = pdf::Cipher::None;
  pdf::FileKey key_;
};

using CJXQPDF_PubKeyCryptoHandler = CJXQPDF_StandardCryptoHandler;
