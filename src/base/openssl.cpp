#include "base/openssl.h"

#include <openssl/crypto.h>
#include <openssl/provider.h>

#include <stdexcept>

namespace base {

OSSL_LIB_CTX* OpenSslContext() {
  static OSSL_LIB_CTX* const context = [] {
    OSSL_LIB_CTX* made = OSSL_LIB_CTX_new();
    RequireOpenSslSuccess(made && OSSL_PROVIDER_load(made, "default"));
    return made;
  }();
  return context;
}

void RequireOpenSslSuccess(bool succeeded) {
  if (!succeeded) throw std::runtime_error("OpenSSL failed");
}

}  // namespace base
