#pragma once

#include <memory>

#include "base/bytes.h"

struct ossl_lib_ctx_st;

namespace base {

template <class T, class Result>
std::unique_ptr<T, Result (*)(T*)> Own(T* object, Result (*release)(T*)) {
  return {object, release};
}

// This is our own set of algorithms, which neither the system's configuration nor the host's use of OpenSSL
// changes.
ossl_lib_ctx_st* OpenSslContext();

// Throws std::runtime_error if a call has failed that only a lack of memory can make fail.
void RequireOpenSslSuccess(bool succeeded);

}  // namespace base
