#include "pdf/core/security/password_security.h"

#include "base/ciphers.h"
#include "base/utf8.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/object.h"

namespace {

using pdf::Cipher;
using pdf::FileKey;
using pdf::PasswordRole;

constexpr int kFirstVersionWithCryptFilters = 4;
constexpr int kFirstAes256Revision = 5;
constexpr int kLeastKeyBits = 40;

pdf::PasswordLock ReadLock(const CJXQPDF_Dictionary& encrypt, std::string_view file_id) {
  pdf::PasswordLock lock;
  lock.revision = encrypt.GetIntegerFor("R");
  if (encrypt.KeyExist("P")) lock.permissions = encrypt.GetIntegerFor("P");
  lock.encrypts_metadata = encrypt.GetBooleanForOr("EncryptMetadata", true);
  lock.owner_hash = encrypt.GetConstStringFor("O");
  lock.user_hash = encrypt.GetConstStringFor("U");
  lock.owner_key = encrypt.GetConstStringFor("OE");
  lock.user_key = encrypt.GetConstStringFor("UE");
  lock.sealed_permissions = encrypt.GetConstStringFor("Perms");
  lock.file_id = file_id;
  return lock;
}

// Writers give it in bits or in bytes.
int KeySizeOfFilter(const CJXQPDF_Dictionary& encrypt, const CJXQPDF_Dictionary& filter, int version) {
  const bool is_version_4 = version == kFirstVersionWithCryptFilters;
  int length = is_version_4 ? filter.GetIntegerFor("Length") : 0;
  if (length == 0) length = encrypt.GetIntegerForOr("Length", is_version_4 ? 128 : 256);
  return length < kLeastKeyBits ? length : length / 8;
}

}  // namespace

std::unique_ptr<CJXQPDF_SecurityHandler> CreateStandardSecurityHandler() {
  return std::make_unique<CJXQPDF_StandardSecurityHandler>();
}

bool CJXQPDF_StandardSecurityHandler::Initialize(pdf::Credentials& credentials, CJXQPDF_Dictionary& encrypt,
                                                 std::string_view file_id) {
  lock_ = ReadLock(encrypt, file_id);
  credentials_ = ReadCipherSettings(encrypt) ? &credentials : nullptr;
  return RecheckPassword();
}

bool CJXQPDF_StandardSecurityHandler::ReadCipherSettings(const CJXQPDF_Dictionary& encrypt) {
  const int version = encrypt.GetIntegerFor("V");
  cipher_ = Cipher::Rc4;
  int key_size = (version < 2 ? kLeastKeyBits : encrypt.GetIntegerForOr("Length", kLeastKeyBits)) / 8;

  if (version >= kFirstVersionWithCryptFilters) {
    const std::string_view name = encrypt.GetConstStringFor("StmF");
    const CJXQPDF_Dictionary* filters = encrypt.GetDictFor("CF");
    if (!filters || name != encrypt.GetConstStringFor("StrF")) return false;
    if (name == "Identity") {
      cipher_ = Cipher::None;
      return true;
    }
    const CJXQPDF_Dictionary* filter = filters->GetDictFor(name);
    if (!filter) return false;
    const std::string_view method = filter->GetConstStringFor("CFM");
    if (method == "AESV2" || method == "AESV3") cipher_ = Cipher::Aes;
    key_size = KeySizeOfFilter(encrypt, *filter, version);
  }

  // These revisions store the key itself, whatever "Length" says.
  lock_.key_size = lock_.revision >= kFirstAes256Revision ? FileKey::kGreatestSize : std::max(key_size, 0);
  return lock_.key_size >= FileKey::kLeastSize && lock_.key_size <= FileKey::kGreatestSize;
}

// Hosts give passwords in UTF-8. The older revisions want them in PDFDocEncoding, but some writers took the
// bytes that they had.
bool CJXQPDF_StandardSecurityHandler::RecheckPassword() {
  if (!credentials_) return false;
  if (cipher_ == Cipher::None || TryBytes(base::AsBytes(credentials_->password))) return true;
  if (lock_.revision >= kFirstAes256Revision || !base::IsValidUtf8(credentials_->password)) return false;
  std::string encoded = EncodePdfTextString(CJXQ_WideString::FromUTF8(credentials_->password));
  const bool opens = encoded != credentials_->password && TryBytes(base::AsBytes(encoded));
  base::Wipe(encoded);
  return opens;
}

bool CJXQPDF_StandardSecurityHandler::TryBytes(base::ByteSpan password) {
  std::optional<FileKey> key = TryPassword(lock_, password, PasswordRole::Owner);
  const bool is_owner_password = key.has_value();
  // An empty owner password must not open a file that has a user password.
  if (!key || password.empty()) key = TryPassword(lock_, password, PasswordRole::User);
  is_owner_ = key && is_owner_password;
  key_ = key.value_or(FileKey());
  return key.has_value();
}
