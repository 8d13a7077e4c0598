/*
 * Implements RC4 and wraps OpenSSL's random source and the wiping of secrets. A key shuffles the
 * permutation once; each crypt call then continues the key stream where the last one stopped.
 */
#include "base/ciphers.h"

#include <openssl/rand.h>
#include <string.h>

#include <cassert>
#include <numeric>

#include "base/openssl.h"

void Rc4Setup(Rc4Context& context, base::ByteSpan key) {
  assert(!key.empty());
  auto& permutation = context.permutation;
  std::iota(permutation.begin(), permutation.end(), 0);
  uint8_t j = 0;
  for (size_t i = 0, k = 0; i < permutation.size(); ++i) {
    // The sum wraps at 256, which keeps j a valid index.
    j += permutation[i] + key[k];
    std::swap(permutation[i], permutation[j]);
    if (++k == key.size()) k = 0;
  }
  context.x = context.y = 0;
}

void Rc4Crypt(Rc4Context& context, base::MutableByteSpan buffer) {
  auto [permutation, x, y] = context;  // a copy, which `buffer` cannot alias
  for (uint8_t& byte : buffer) {
    const uint8_t first = permutation[++x];
    const uint8_t second = permutation[y += first];
    permutation[x] = second;
    permutation[y] = first;
    // The operands add as int, so the mask brings 200 + 100 back to 44.
    byte ^= permutation[(first + second) & 0xFF];
  }
  context = {permutation, x, y};
}

void Rc4CryptBuffer(base::MutableByteSpan buffer, base::ByteSpan key) {
  Rc4Context context;
  Rc4Setup(context, key);
  Rc4Crypt(context, buffer);
}

namespace base {

void FillWithSecureRandom(MutableByteSpan bytes) {
  RequireOpenSslSuccess(RAND_bytes_ex(OpenSslContext(), bytes.data(), bytes.size(), 0) == 1);
}

void Wipe(MutableByteSpan secret) {
  if (!secret.empty()) explicit_bzero(secret.data(), secret.size());
}

void Wipe(std::string& secret) {
  // Must come before clear(), which sets the size to 0 and would leave nothing to overwrite.
  explicit_bzero(secret.data(), secret.size());
  secret.clear();
}

}  // namespace base
