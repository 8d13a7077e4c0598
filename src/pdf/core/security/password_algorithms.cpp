#include "pdf/core/security/password_algorithms.h"

#include <numeric>

#include "base/aes_cbc.h"
#include "base/digests.h"

namespace pdf {
namespace {

using base::AsBytes;
using base::ByteSpan;

// ---- Revisions 2 to 4 ----

constexpr size_t kPassCodeSize = 32;
constexpr size_t kCheckedSize = 16;
constexpr int kMd5Rounds = 50;
constexpr int kRc4Rounds = 20;

constexpr std::array<uint8_t, kPassCodeSize> kPadding = {
    0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E, 0x56, 0xFF, 0xFA, 0x01, 0x08,
    0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68, 0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};

FileKey PassCode(ByteSpan password) {
  FileKey code(password, kPassCodeSize);
  const size_t used = std::min(password.size(), kPassCodeSize);
  std::copy_n(kPadding.begin(), kPassCodeSize - used, code.Bytes().begin() + used);
  return code;
}

FileKey Strengthen(const PasswordLock& lock, Md5Context& md5, size_t rehashed_size) {
  Md5Context::Value digest = md5.Finish();
  for (int round = 0; lock.revision >= 3 && round < kMd5Rounds; ++round) {
    md5.Start();
    digest = md5.Update(std::span(digest).first(std::min(rehashed_size, digest.size()))).Finish();
  }
  return FileKey(digest, lock.key_size);
}

void UndoRc4Rounds(const PasswordLock& lock, const FileKey& key, base::MutableByteSpan data) {
  for (int round = lock.revision == 2 ? 0 : kRc4Rounds - 1; round >= 0; --round) {
    FileKey round_key = key;
    for (uint8_t& byte : round_key.Bytes()) byte ^= round;
    Rc4CryptBuffer(data, round_key.Bytes());
  }
}

FileKey ComputeFileKey(const PasswordLock& lock, ByteSpan password, bool marks_clear_metadata) {
  std::array<uint8_t, 4> permissions;
  for (size_t i = 0; i < permissions.size(); ++i) permissions[i] = lock.permissions.value_or(0) >> (8 * i);
  Md5Context md5;
  md5.Update(PassCode(password).Bytes()).Update(AsBytes(lock.owner_hash)).Update(permissions);
  md5.Update(AsBytes(lock.file_id));
  if (marks_clear_metadata) md5.Update(AsBytes("\xFF\xFF\xFF\xFF"));
  return Strengthen(lock, md5, lock.key_size);
}

bool MatchesUserHash(const PasswordLock& lock, const FileKey& key) {
  if (lock.user_hash.size() < kCheckedSize) return false;
  FileKey found(AsBytes(lock.user_hash), kCheckedSize);
  UndoRc4Rounds(lock, key, found.Bytes());
  if (lock.revision == 2) return std::ranges::equal(found.Bytes(), std::span(kPadding).first(kCheckedSize));
  return std::ranges::equal(found.Bytes(),
                            Md5Context().Update(kPadding).Update(AsBytes(lock.file_id)).Finish());
}

// Writers disagree on whether clear metadata goes into the key.
std::optional<FileKey> TryUserPassword(const PasswordLock& lock, ByteSpan password) {
  if (lock.revision >= 3 && !lock.encrypts_metadata) {
    const FileKey key = ComputeFileKey(lock, password, /*marks_clear_metadata=*/true);
    if (MatchesUserHash(lock, key)) return key;
  }
  const FileKey key = ComputeFileKey(lock, password, /*marks_clear_metadata=*/false);
  return MatchesUserHash(lock, key) ? std::optional(key) : std::nullopt;
}

// With its padding, as which it serves just as well.
FileKey RecoverUserPassword(const PasswordLock& lock, ByteSpan owner_password) {
  Md5Context md5;
  md5.Update(PassCode(owner_password).Bytes());
  FileKey pass_code(AsBytes(lock.owner_hash), kPassCodeSize);
  UndoRc4Rounds(lock, Strengthen(lock, md5, sizeof(Md5Context::Value)), pass_code.Bytes());
  return pass_code;
}

// ---- Revisions 5 and 6 ----

// "O" and "U" hold a hash, a salt to check the password, and a salt to make the key.
constexpr size_t kHashSize = 32;
constexpr size_t kSaltSize = 8;
constexpr size_t kEntrySize = kHashSize + 2 * kSaltSize;

// 256 leaves 1 when divided by 3, so the bytes' sum leaves what the number does.
int Mod3OfFirst16Bytes(ByteSpan bytes) { return std::accumulate(bytes.begin(), bytes.begin() + 16, 0) % 3; }

base::Bytes HashChosenByContent(ByteSpan data) {
  switch (Mod3OfFirst16Bytes(data)) {
    case 0:
      return base::ToBytes(Sha256Digest(data));
    case 1:
      return base::ToBytes(Sha384Digest(data));
    default:
      return base::ToBytes(Sha512Digest(data));
  }
}

FileKey HardenedPasswordHash(ByteSpan password, ByteSpan first_hash, ByteSpan user_entry) {
  constexpr int kLeastRounds = 64;
  constexpr int kCopies = 64;
  base::Bytes hash = base::ToBytes(first_hash);
  base::Bytes text;
  RijndaelContext aes;
  for (int round = 0; round < kLeastRounds || round < text.back() + 32; ++round) {
    text.clear();
    for (int copy = 0; copy < kCopies; ++copy) {
      for (const ByteSpan part : {password, ByteSpan(hash), user_entry}) base::Append(text, part);
    }
    AesSetKey(aes, std::span(hash).first<16>(), base::CipherDirection::Encrypt);
    AesSetIV(aes, std::span(hash).subspan<16, base::kAesBlockSize>());
    AesEncryptBuffer(aes, text, text);
    hash = HashChosenByContent(text);
  }
  return FileKey(hash, kHashSize);
}

FileKey PasswordHash(const PasswordLock& lock, ByteSpan password, ByteSpan salt, ByteSpan user_entry) {
  const Sha256Context::Value hash = Sha256Context().Update(password).Update(salt).Update(user_entry).Finish();
  return lock.revision >= 6 ? HardenedPasswordHash(password, hash, user_entry) : FileKey(hash, kHashSize);
}

FileKey Unseal(std::string_view sealed, size_t size, const FileKey& key) {
  FileKey content(AsBytes(sealed), size);
  RijndaelContext aes;
  AesSetKey(aes, key.Bytes(), base::CipherDirection::Decrypt);
  AesDecryptBuffer(aes, content.Bytes(), content.Bytes());
  return content;
}

// "Perms" shows whether somebody has changed what stands in the clear.
bool PermissionsAreGenuine(const PasswordLock& lock, const FileKey& key) {
  if (lock.sealed_permissions.empty()) return false;
  const FileKey record = Unseal(lock.sealed_permissions, base::kAesBlockSize, key);
  const ByteSpan bytes = record.Bytes();
  return base::AsText(bytes.subspan(9, 3)) == "adb" &&
         base::LittleEndian(bytes.first(4)) == lock.permissions.value_or(UINT32_MAX) &&
         bytes[8] != (lock.encrypts_metadata ? 'F' : 'T');
}

std::optional<FileKey> TryAes256Password(const PasswordLock& lock, ByteSpan password, PasswordRole role) {
  const bool as_owner = role == PasswordRole::Owner;
  const std::string& sealed_key = as_owner ? lock.owner_key : lock.user_key;
  if (lock.owner_hash.size() < kEntrySize || lock.user_hash.size() < kEntrySize ||
      sealed_key.size() < kHashSize) {
    return std::nullopt;
  }
  const ByteSpan entry = AsBytes(as_owner ? lock.owner_hash : lock.user_hash);
  const ByteSpan user_entry = AsBytes(lock.user_hash).first(as_owner ? kEntrySize : 0);
  const auto hash_with_salt_at = [&](size_t offset) {
    return PasswordHash(lock, password, entry.subspan(offset, kSaltSize), user_entry);
  };
  if (!std::ranges::equal(hash_with_salt_at(kHashSize).Bytes(), entry.first(kHashSize))) return std::nullopt;

  const FileKey key = Unseal(sealed_key, FileKey::kGreatestSize, hash_with_salt_at(kHashSize + kSaltSize));
  return PermissionsAreGenuine(lock, key) ? std::optional(key) : std::nullopt;
}

}  // namespace

std::optional<FileKey> TryPassword(const PasswordLock& lock, ByteSpan password, PasswordRole role) {
  if (lock.revision >= 5) return TryAes256Password(lock, password, role);
  if (role == PasswordRole::Owner) return TryUserPassword(lock, RecoverUserPassword(lock, password).Bytes());
  return TryUserPassword(lock, password);
}

}  // namespace pdf
