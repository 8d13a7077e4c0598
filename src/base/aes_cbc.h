#pragma once

// AES with chained blocks and without padding. First the key, then the vector; the calls after that
// continue one chain.

#include <memory>

#include "base/bytes.h"

struct evp_cipher_ctx_st;

namespace base {

inline constexpr size_t kAesBlockSize = 16;

enum class CipherDirection { Decrypt, Encrypt };

}  // namespace base

// Its keys are wiped when it goes.
struct RijndaelContext {
  std::unique_ptr<evp_cipher_ctx_st, void (*)(evp_cipher_ctx_st*)> state{nullptr, nullptr};
};

// Keys have 16, 24 or 32 bytes. The vector is all zeros until it is set.
void AesSetKey(RijndaelContext& context, base::ByteSpan key, base::CipherDirection direction);
void AesSetIV(RijndaelContext& context, std::span<const uint8_t, base::kAesBlockSize> vector);

// Only whole blocks are read and written. `output` may be `input` itself.
void AesEncryptBuffer(RijndaelContext& context, base::MutableByteSpan output, base::ByteSpan input);
void AesDecryptBuffer(RijndaelContext& context, base::MutableByteSpan output, base::ByteSpan input);
