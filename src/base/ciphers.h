#pragma once

// RC4, and what every user of keys needs.

#include <array>
#include <string>

#include "base/bytes.h"

struct Rc4Context {
  std::array<uint8_t, 256> permutation;
  uint8_t x;
  uint8_t y;
};

// The key must not be empty.
void Rc4Setup(Rc4Context& context, base::ByteSpan key);
// Encrypts and decrypts alike, in place.
void Rc4Crypt(Rc4Context& context, base::MutableByteSpan buffer);
void Rc4CryptBuffer(base::MutableByteSpan buffer, base::ByteSpan key);

namespace base {

void FillWithSecureRandom(MutableByteSpan bytes);

// Overwrites in a way that no compiler leaves out. The string is empty afterwards.
void Wipe(MutableByteSpan secret);
void Wipe(std::string& secret);

}  // namespace base
