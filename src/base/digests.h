#pragma once

// MD5 and the SHA family: of one buffer, or of data that comes in pieces (Start, Update, Finish).

#include <array>
#include <memory>
#include <optional>

#include "base/bytes.h"

struct evp_md_ctx_st;

namespace base {

// The algorithms are told apart by the size of their digests: 16, 20, 32, 48 or 64 bytes.
template <size_t kSize>
class DigestContext {
 public:
  using Value = std::array<uint8_t, kSize>;

  DigestContext();  // started

  static Value Of(ByteSpan data) { return DigestContext().Update(data).Finish(); }

  void Start();
  DigestContext& Update(ByteSpan data);
  Value Finish();

 private:
  std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> state_;
};

}  // namespace base

using Md5Context = base::DigestContext<16>;
using Sha1Context = base::DigestContext<20>;
using Sha256Context = base::DigestContext<32>;
using Sha384Context = base::DigestContext<48>;
using Sha512Context = base::DigestContext<64>;

inline Md5Context::Value Md5Digest(base::ByteSpan data) { return Md5Context::Of(data); }
inline Sha1Context::Value Sha1Digest(base::ByteSpan data) { return Sha1Context::Of(data); }
inline Sha256Context::Value Sha256Digest(base::ByteSpan data) { return Sha256Context::Of(data); }
inline Sha384Context::Value Sha384Digest(base::ByteSpan data) { return Sha384Context::Of(data); }
inline Sha512Context::Value Sha512Digest(base::ByteSpan data) { return Sha512Context::Of(data); }
