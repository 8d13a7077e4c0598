#pragma once

// From a password to the file key: ISO 32000-1, Algorithms 2 to 7, and ISO 32000-2, Algorithms 2.A and 2.B.

#include <optional>
#include <string>

#include "pdf/core/security/file_key.h"

namespace pdf {

// What the Encrypt dictionary and the trailer say.
struct PasswordLock {
  int revision = 0;
  size_t key_size = 0;
  std::optional<uint32_t> permissions;  // "P"
  bool encrypts_metadata = true;
  std::string owner_hash;          // "O"
  std::string user_hash;           // "U"
  std::string owner_key;           // "OE"
  std::string user_key;            // "UE"
  std::string sealed_permissions;  // "Perms"
  std::string file_id;
};

enum class PasswordRole { User, Owner };

// The file key, if this is the password of that role. Its bytes are used as they are.
std::optional<FileKey> TryPassword(const PasswordLock& lock, base::ByteSpan password, PasswordRole role);

}  // namespace pdf
