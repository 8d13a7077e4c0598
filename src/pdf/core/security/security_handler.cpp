/*
 * Builds crypto handlers from the file key and sends whole objects through their piecewise
 * interface. Encrypting and decrypting take the same path: reserve the upper bound, begin with the
 * object's numbers, pass the source as one chunk, then end. The secrets in the credentials are
 * wiped here as well.
 */
#include "pdf/core/security/security_handler.h"

#include "base/ciphers.h"
#include "pdf/core/security/object_cipher.h"

pdf::Credentials::~Credentials() {
  base::Wipe(password);
  base::Wipe(certificate.password);
  base::Wipe(own_seed);
  for (CertificateFile& recipient : recipients) base::Wipe(recipient.password);
}

std::unique_ptr<CJXQPDF_CryptoHandler> CJXQPDF_SecurityHandler::CreateCryptoHandler() const {
  auto handler = std::make_unique<CJXQPDF_StandardCryptoHandler>();
  return handler->Initialize(GetCipherAndKey()) ? std::move(handler) : nullptr;
}

base::Bytes CJXQPDF_CryptoHandler::EncryptObject(uint32_t object_number, uint32_t generation,
                                                 base::ByteSpan source) const {
  base::Bytes output;
  output.reserve(GetEncryptedSize(source.size()));
  const std::unique_ptr<pdf::Encryption> encryption = BeginEncrypt(object_number, generation);
  encryption->EncryptChunk(source, output);
  // The end may still append, so the output is complete only after this call.
  encryption->EndEncrypt(output);
  return output;
}

base::Bytes CJXQPDF_CryptoHandler::DecryptObject(uint32_t object_number, uint32_t generation,
                                                 base::ByteSpan source) const {
  base::Bytes output;
  output.reserve(GetDecryptedSize(source.size()));
  const std::unique_ptr<pdf::Decryption> decryption = BeginDecrypt(object_number, generation);
  decryption->DecryptChunk(source, output);
  decryption->EndDecrypt(output);
  return output;
}

void CJXQPDF_CryptoHandler::DecryptString(uint32_t object_number, uint32_t generation,
                                          std::string& text) const {
  // The source is a view of `text` itself; the result stands in a buffer of its own before the
  // assignment overwrites it.
  text = base::AsText(DecryptObject(object_number, generation, base::AsBytes(text)));
}
