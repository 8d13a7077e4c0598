#pragma once

// Opening an encrypted file: a security handler checks the credentials and finds the file key, its
// crypto handler then decrypts strings and streams.

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/bytes.h"

class CJXQPDF_CryptoHandler;
class CJXQPDF_Dictionary;
class CJXQPDF_PubKeySecurityHandler;
class CJXQPDF_StandardSecurityHandler;

namespace pdf {

enum class Cipher { None = 0, Rc4 = 1, Aes = 2 };

struct CipherAndKey {
  Cipher cipher = Cipher::None;
  base::ByteSpan key;
};

struct CertificateFile {
  std::string path;
  std::string password;
};

// What the user gives to open a file, and what the handlers keep from one set-up to the next. The
// parser holds it; the secrets are wiped when it goes.
struct Credentials {
  ~Credentials();

  std::string password;
  CertificateFile certificate;              // PKCS#12; no path: none
  std::vector<CertificateFile> recipients;  // whom to encrypt for, if the file names nobody yet
  uint32_t certificate_permissions = 0;     // read from an envelope, or written into a new one

  // Set by the certificate handler once it has made an envelope.
  std::string own_seed;
  std::string own_envelope;
};

}  // namespace pdf

class CJXQPDF_SecurityHandler {
 public:
  virtual ~CJXQPDF_SecurityHandler() = default;

  // Returns whether the credentials open the file. They must outlive the handler; the dictionary need not. It
  // is changed only when a new envelope is made. `file_id` is the first string of the trailer's "ID".
  virtual bool Initialize(pdf::Credentials& credentials, CJXQPDF_Dictionary& encrypt,
                          std::string_view file_id) = 0;

  virtual uint32_t GetPermissionBits() const = 0;
  virtual bool HasOwnerRights() const = 0;
  virtual pdf::CipherAndKey GetCipherAndKey() const = 0;
  virtual bool EncryptsMetadata() const = 0;

  virtual CJXQPDF_StandardSecurityHandler* AsStandardHandler() { return nullptr; }
  virtual CJXQPDF_PubKeySecurityHandler* AsPubKeyHandler() { return nullptr; }

  // Returns one that is ready for use, with a copy of the key; null if the key does not suit the cipher.
  std::unique_ptr<CJXQPDF_CryptoHandler> CreateCryptoHandler() const;
};

// These make the handlers for the "Filter" names "Standard" and "Adobe.PubSec".
std::unique_ptr<CJXQPDF_SecurityHandler> CreateStandardSecurityHandler();
std::unique_ptr<CJXQPDF_SecurityHandler> CreatePubKeySecurityHandler();

namespace pdf {

// One object's decryption in progress.
class Decryption {
 public:
  virtual ~Decryption() = default;
  // Both append to `output`.
  virtual void DecryptChunk(base::ByteSpan source, base::Bytes& output) = 0;
  virtual void EndDecrypt(base::Bytes& output) = 0;
};

// Encrypts in pieces, as Decryption decrypts.
class Encryption {
 public:
  virtual ~Encryption() = default;
  virtual void EncryptChunk(base::ByteSpan source, base::Bytes& output) = 0;
  virtual void EndEncrypt(base::Bytes& output) = 0;
};

}  // namespace pdf

// Bad data is never an error: what is no whole block is dropped. Serves several threads at once.
class CJXQPDF_CryptoHandler {
 public:
  virtual ~CJXQPDF_CryptoHandler() = default;

  virtual std::unique_ptr<pdf::Decryption> BeginDecrypt(uint32_t object_number,
                                                        uint32_t generation) const = 0;
  virtual std::unique_ptr<pdf::Encryption> BeginEncrypt(uint32_t object_number,
                                                        uint32_t generation) const = 0;

  // These return upper bounds.
  virtual size_t GetDecryptedSize(size_t source_size) const = 0;
  virtual size_t GetEncryptedSize(size_t source_size) const = 0;

  base::Bytes EncryptObject(uint32_t object_number, uint32_t generation, base::ByteSpan source) const;
  base::Bytes DecryptObject(uint32_t object_number, uint32_t generation, base::ByteSpan source) const;
  void DecryptString(uint32_t object_number, uint32_t generation, std::string& text) const;
};
