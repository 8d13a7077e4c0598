#pragma once

// The checksum by which a stored form packet tells that it belongs to its template and data.

#include <string>
#include <string_view>

#include "base/digests.h"

class CXFA_ChecksumContext {
 public:
  // One packet, from the "<" of its start tag to the ">" of its end tag. Packets follow each other in the
  // digest.
  void HashRange(std::string_view packet);
  std::string Finish();  // 28 characters of Base64

 private:
  Sha1Context digest_;
};
