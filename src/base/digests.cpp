/*
 * Wraps OpenSSL's EVP digests in one template whose digest size selects the algorithm. The
 * constructor calls Start, so a new context takes Update at once; after Finish, Start must run
 * before more data is added.
 */
#include "base/digests.h"

#include <openssl/evp.h>

#include "base/openssl.h"

namespace base {
namespace {

constexpr const char* AlgorithmName(size_t size) {
  return size == 16 ? "MD5" : size == 20 ? "SHA1" : size == 32 ? "SHA256" : size == 48 ? "SHA384" : "SHA512";
}

}  // namespace

template <size_t kSize>
DigestContext<kSize>::DigestContext() : state_(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
  Start();
}

template <size_t kSize>
void DigestContext<kSize>::Start() {
  // This static exists once per digest size, so the fetch happens on first use and later contexts
  // share its result.
  static const EVP_MD* const algorithm = EVP_MD_fetch(OpenSslContext(), AlgorithmName(kSize), nullptr);
  RequireOpenSslSuccess(state_ && EVP_DigestInit_ex2(state_.get(), algorithm, nullptr));
}

template <size_t kSize>
DigestContext<kSize>& DigestContext<kSize>::Update(ByteSpan data) {
  RequireOpenSslSuccess(EVP_DigestUpdate(state_.get(), data.data(), data.size()));
  return *this;
}

template <size_t kSize>
typename DigestContext<kSize>::Value DigestContext<kSize>::Finish() {
  Value value;
  RequireOpenSslSuccess(EVP_DigestFinal_ex(state_.get(), value.data(), nullptr));
  return value;
}

// The members are defined in this source, so only the sizes instantiated here link.
template class DigestContext<16>;
template class DigestContext<20>;
template class DigestContext<32>;
template class DigestContext<48>;
template class DigestContext<64>;

}  // namespace base
