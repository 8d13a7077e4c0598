#pragma once

#include <cstdint>
#include <vector>

#include "base/bytes.h"
#include "pdf/core/objects/object.h"

namespace pdf {

// The decoded data of an object stream, and where its objects lie in them.
class ObjectStream {
 public:
  struct Member {
    uint32_t number = 0;
    int64_t offset = 0;
  };

  explicit ObjectStream(const CJXQPDF_Stream& stream);

  // Returns false if its data exceed a limit; then nothing is known of its objects.
  bool IsDecoded() const { return is_decoded_; }
  const std::vector<Member>& GetMembers() const { return members_; }  // by number
  size_t GetMemorySize() const { return data_.size() + members_.size() * sizeof(Member); }
  // Reads at most `allowance` bytes, and takes them off it.
  ObjectPtr ParseObject(uint32_t number, CJXQPDF_IndirectObjects& holder, int64_t& allowance) const;

 private:
  base::Bytes data_;
  bool is_decoded_ = false;
  std::vector<Member> members_;
};

}  // namespace pdf
