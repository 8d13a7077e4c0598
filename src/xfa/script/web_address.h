#pragma once

#include "base/ascii.h"
#include "base/wide_string.h"

namespace xfa {

// Returns whether scripts may ask for it. Files and other schemes are not even shown to the user.
inline bool IsWebAddress(CJXQ_WideView url) {
  const CJXQ_ByteString text = CJXQ_WideString(url.substr(0, 8)).UTF8Encode();
  return base::EqualsNoCase(text, "https://") ||
         base::EqualsNoCase(std::string_view(text).substr(0, 7), "http://");
}

}  // namespace xfa
