/*
 * Sets up the file key of a document that is encrypted for certificates. Initialize() reads the
 * cipher settings, then opens one of the envelopes present or, if there are none, seals a new one
 * for the recipients in the credentials. Both ways end in DeriveKeyFromSeed(), which hashes the
 * seed together with the envelopes. The credentials are kept by pointer and carry permissions and
 * the own seed between calls, so they must live as long as the handler is used.
 */
#include "pdf/core/security/certificate_security.h"

#include "base/digests.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/security/envelope.h"

namespace {

using pdf::Cipher;
using pdf::FileKey;

// An envelope holds the seed, and mostly the permissions after it.
constexpr size_t kSeedSize = 20;
constexpr size_t kPermissionsSize = 4;

bool HasSizeOfSeed(std::string_view content) {
  return content.size() == kSeedSize || content.size() == kSeedSize + kPermissionsSize;
}

// The order is kept as in the file, because the envelopes go into the key's digest one after the
// other.
std::vector<std::string> ReadEnvelopes(const CJXQPDF_Dictionary& holder) {
  std::vector<std::string> envelopes;
  if (const CJXQPDF_Array* recipients = holder.GetArrayFor("Recipients")) {
    for (const pdf::ObjectPtr& recipient : *recipients) envelopes.emplace_back(recipient->GetConstString());
  }
  return envelopes;
}

}  // namespace

std::unique_ptr<CJXQPDF_SecurityHandler> CreatePubKeySecurityHandler() {
  return std::make_unique<CJXQPDF_PubKeySecurityHandler>();
}

bool CJXQPDF_PubKeySecurityHandler::Initialize(pdf::Credentials& credentials, CJXQPDF_Dictionary& encrypt,
                                               std::string_view /*file_id*/) {
  credentials_ = &credentials;
  // The holder is the dictionary with "Recipients": `encrypt` itself for versions 1 and 2, the
  // crypt filter for 4 and 5.
  CJXQPDF_Dictionary* holder = ReadPubKeySettings(encrypt);
  if (!holder) return false;
  // Without a cipher no key is needed, so envelopes are neither read nor made.
  if (cipher_ == Cipher::None) return true;
  const std::vector<std::string> envelopes = ReadEnvelopes(*holder);
  return envelopes.empty() ? CreateEnvelope(*holder) : OpenEnvelope(envelopes);
}

uint32_t CJXQPDF_PubKeySecurityHandler::GetPermissionBits() const {
  // Before Initialize() has supplied credentials, all bits but the lowest two are set.
  constexpr uint32_t kAllPermissions = 0xFFFFFFFC;
  return credentials_ ? credentials_->certificate_permissions : kAllPermissions;
}

// Returns null for settings that are not supported. The members are reset first, so nothing
// remains from an earlier call.
CJXQPDF_Dictionary* CJXQPDF_PubKeySecurityHandler::ReadPubKeySettings(CJXQPDF_Dictionary& encrypt) {
  encrypts_metadata_ = encrypt.GetBooleanForOr("EncryptMetadata", true);
  key_marks_clear_metadata_ = false;
  cipher_ = Cipher::None;

  const int version = encrypt.GetIntegerFor("V");
  if (version == 1 || version == 2) {
    // Version 1 is fixed at 40 bits, a key of 5 bytes. Version 2 states its length, and 128 bits
    // give 16 bytes.
    const int bits = version == 1 ? 40 : encrypt.GetIntegerFor("Length");
    if (bits < 40 || bits > 128 || bits % 8 != 0) return nullptr;
    cipher_ = Cipher::Rc4;
    key_size_ = bits / 8;
    return &encrypt;
  }
  if (version != 4 && version != 5) return nullptr;
  // Leaves the cipher at None, which Initialize() takes as success.
  if (encrypt.GetConstStringFor("StmF") == "Identity") return &encrypt;

  const CJXQPDF_Dictionary* filters = encrypt.GetDictFor("CF");
  CJXQPDF_Dictionary* filter = filters ? filters->GetDictFor("DefaultCryptFilter") : nullptr;
  if (!filter) return nullptr;
  const std::string_view method = filter->GetConstStringFor("CFM");
  if (method != "V2" && method != "AESV2" && method != "AESV3") return nullptr;
  cipher_ = method == "V2" ? Cipher::Rc4 : Cipher::Aes;
  key_size_ = method == "AESV3" ? 32 : 16;
  // Only a stated false counts here. If the filter has no such entry, the value read from
  // `encrypt` above stands.
  key_marks_clear_metadata_ = filter->GetStringFor("EncryptMetadata") == "false";
  if (key_marks_clear_metadata_) encrypts_metadata_ = false;
  return filter;
}

bool CJXQPDF_PubKeySecurityHandler::OpenEnvelope(std::span<const std::string> envelopes) {
  // This is the state that CreateEnvelope() leaves behind, so the same credentials can open what
  // they have just encrypted.
  if (credentials_->certificate.path.empty()) {
    // Any seed yields some key, so only the one that we sealed into this very envelope will do.
    if (credentials_->own_seed.empty() || envelopes.front() != credentials_->own_envelope) return false;
    DeriveKeyFromSeed(credentials_->own_seed, envelopes);
    return true;
  }

  std::optional<std::string> content =
      pdf::OpenFirstEnvelope(envelopes, credentials_->certificate, HasSizeOfSeed);
  if (!content) return false;
  DeriveKeyFromSeed(*content, envelopes);
  // Content of 24 bytes ends in the permissions, highest byte first. With 20 bytes the permissions
  // in the credentials stay as they were.
  if (content->size() > kSeedSize) {
    credentials_->certificate_permissions = base::BigEndian(base::AsBytes(*content).last(kPermissionsSize));
  }
  base::Wipe(*content);
  return true;
}

bool CJXQPDF_PubKeySecurityHandler::CreateEnvelope(CJXQPDF_Dictionary& holder) {
  if (credentials_->recipients.empty()) return false;
  FileKey content({}, kSeedSize + kPermissionsSize);
  base::FillWithSecureRandom(content.Bytes().first(kSeedSize));
  for (size_t i = 0; i < kPermissionsSize; ++i) {
    // Shifts of 24, 16, 8 and 0 put the highest byte first, as OpenEnvelope() reads it: 0xFFFFFFFC
    // becomes FF FF FF FC.
    content.Bytes()[kSeedSize + i] = credentials_->certificate_permissions >> (24 - 8 * i);
  }
  const std::optional<std::string> envelope =
      pdf::SealEnvelope(base::AsText(content.Bytes()), credentials_->recipients);
  if (!envelope) return false;

  // Written only after sealing has succeeded, so a failure leaves the dictionary as it was.
  holder.SetFor("Recipients", NewPdfArray())->Add(NewPdfString(*envelope, /*is_hex=*/true));
  credentials_->own_seed = base::AsText(content.Bytes().first(kSeedSize));
  credentials_->own_envelope = *envelope;
  // An empty path sends later calls of OpenEnvelope() to the seed kept here instead of a
  // certificate.
  credentials_->certificate.path.clear();
  base::Wipe(credentials_->certificate.password);
  DeriveKeyFromSeed(credentials_->own_seed, {&*envelope, 1});
  return true;
}

void CJXQPDF_PubKeySecurityHandler::DeriveKeyFromSeed(std::string_view seed,
                                                      std::span<const std::string> envelopes) {
  const auto derive = [&](auto digest) {
    // The seed may come with permissions behind it, and these must stay out of the digest.
    digest.Update(base::AsBytes(seed.substr(0, kSeedSize)));
    for (const std::string& envelope : envelopes) digest.Update(base::AsBytes(envelope));
    // These four bytes change the key, so the flag must be settled by ReadPubKeySettings() before
    // a key is derived.
    if (key_marks_clear_metadata_) digest.Update(base::AsBytes("\xFF\xFF\xFF\xFF"));
    return FileKey(digest.Finish(), key_size_);
  };
  // SHA-1 yields 20 bytes, enough for keys of up to 16, while a key of 32 bytes needs SHA-256.
  key_ = key_size_ == FileKey::kGreatestSize ? derive(Sha256Context()) : derive(Sha1Context());
}
