/*
 * Runs AES in CBC mode through OpenSSL's cipher contexts. Setting the key chooses the algorithm by
 * key length and fixes the direction; setting the vector keeps both and restarts the chain.
 * Encrypting and decrypting then share one block loop, and the chain's state stays in the context
 * between calls.
 */
#include "base/aes_cbc.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cassert>

#include "base/openssl.h"

namespace {

using base::kAesBlockSize;
using base::RequireOpenSslSuccess;

template <int kKeyBits>
const EVP_CIPHER* Algorithm() {
  constexpr const char* kName = kKeyBits == 128   ? "AES-128-CBC"
                                : kKeyBits == 192 ? "AES-192-CBC"
                                                  : "AES-256-CBC";
  // Fetched once for each key size, at first use, and kept for the life of the process.
  static const EVP_CIPHER* const algorithm = EVP_CIPHER_fetch(base::OpenSslContext(), kName, nullptr);
  return algorithm;
}

[[maybe_unused]] bool IsEncrypting(const RijndaelContext& context) {
  return EVP_CIPHER_CTX_is_encrypting(context.state.get());
}

void CryptBlocks(RijndaelContext& context, base::MutableByteSpan output, base::ByteSpan input) {
  constexpr size_t kLargestPiece = 1 << 30;  // OpenSSL counts in `int`
  // The shorter span decides, rounded down to whole blocks: 40 bytes give 32, and the last 8 stay
  // untouched.
  const size_t size = std::min(output.size(), input.size()) / kAesBlockSize * kAesBlockSize;
  // A piece is a multiple of 16 bytes, so no block is split between two calls and the chain runs
  // on across pieces.
  for (size_t at = 0; at < size; at += kLargestPiece) {
    int written = 0;
    RequireOpenSslSuccess(EVP_CipherUpdate(context.state.get(), &output[at], &written, &input[at],
                                           std::min(size - at, kLargestPiece)));
  }
}

}  // namespace

void AesSetKey(RijndaelContext& context, base::ByteSpan key, base::CipherDirection direction) {
  assert(key.size() == 16 || key.size() == 24 || key.size() == 32);
  const EVP_CIPHER* algorithm = key.size() == 16   ? Algorithm<128>()
                                : key.size() == 24 ? Algorithm<192>()
                                                   : Algorithm<256>();
  constexpr uint8_t kZeros[kAesBlockSize] = {};
  if (!context.state) context.state = base::Own(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  // An existing context is used again with the new key. Padding is off because decryption would
  // otherwise hold back the last block, waiting for a final call.
  RequireOpenSslSuccess(context.state &&
                        EVP_CipherInit_ex2(context.state.get(), algorithm, key.data(), kZeros,
                                           direction == base::CipherDirection::Encrypt, nullptr) &&
                        EVP_CIPHER_CTX_set_padding(context.state.get(), false));
}

void AesSetIV(RijndaelContext& context, std::span<const uint8_t, kAesBlockSize> vector) {
  // For OpenSSL, -1 leaves the direction alone, as the null cipher and key leave those set
  // earlier.
  constexpr int kSameDirection = -1;
  RequireOpenSslSuccess(
      EVP_CipherInit_ex2(context.state.get(), nullptr, nullptr, vector.data(), kSameDirection, nullptr));
}

void AesEncryptBuffer(RijndaelContext& context, base::MutableByteSpan output, base::ByteSpan input) {
  assert(IsEncrypting(context));
  CryptBlocks(context, output, input);
}

void AesDecryptBuffer(RijndaelContext& context, base::MutableByteSpan output, base::ByteSpan input) {
  assert(!IsEncrypting(context));
  CryptBlocks(context, output, input);
}
