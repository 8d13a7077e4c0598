#include "base/openssl.h"

#include <dlfcn.h>
#include <openssl/crypto.h>
#include <openssl/provider.h>

#include <stdexcept>
#include <string>

namespace base {

void* OpenSslSymbol(const char* name) {
  static void* const library =
      dlopen("libcrypto.so." OPENSSL_MSTR(OPENSSL_SHLIB_VERSION), RTLD_LAZY | RTLD_LOCAL);
  void* const symbol = library ? dlsym(library, name) : nullptr;
  if (!symbol) throw std::runtime_error(std::string("OpenSSL's libcrypto is missing, or lacks ") + name);
  return symbol;
}

OSSL_LIB_CTX* OpenSslContext() {
  static OSSL_LIB_CTX* const context = [] {
    OSSL_LIB_CTX* made = OPENSSL_CALL(OSSL_LIB_CTX_new)();
    RequireOpenSslSuccess(made && OPENSSL_CALL(OSSL_PROVIDER_load)(made, "default"));
    return made;
  }();
  return context;
}

void RequireOpenSslSuccess(bool succeeded) {
  if (!succeeded) throw std::runtime_error("OpenSSL failed");
}

}  // namespace base
