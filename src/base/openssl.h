#pragma once

// OpenSSL is loaded when it is first needed: linked the usual way, it would add milliseconds to the
// start of every process, and few documents are encrypted. Call it as OPENSSL_CALL(RAND_bytes)(data, size).

#include <memory>

#include "base/bytes.h"

struct ossl_lib_ctx_st;

#define OPENSSL_CALL(name)                                                                      \
  ([] {                                                                                         \
    static const auto function = reinterpret_cast<decltype(&name)>(base::OpenSslSymbol(#name)); \
    return function;                                                                            \
  }())

namespace base {

template <class T, class Result>
std::unique_ptr<T, Result (*)(T*)> Own(T* object, Result (*release)(T*)) {
  return {object, release};
}

// Throws std::runtime_error if the library is not installed.
void* OpenSslSymbol(const char* name);

// Our own set of algorithms, which neither the system's configuration nor the host's use of OpenSSL changes.
ossl_lib_ctx_st* OpenSslContext();

// For calls that only a lack of memory can make fail: throws std::runtime_error.
void RequireOpenSslSuccess(bool succeeded);

}  // namespace base
