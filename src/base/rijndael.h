#pragma once

#include "base/bytes.h"

namespace base {

// The cipher that AES was taken from: blocks and keys of 16, 24 or 32 bytes, in any combination. AES itself,
// with its 16-byte blocks, is much faster in aes_cbc.h.
class Rijndael {
 public:
  Rijndael(size_t block_size, ByteSpan key);
  Rijndael(const Rijndael&) = delete;
  Rijndael& operator=(const Rijndael&) = delete;
  ~Rijndael();

  // Each takes one block, in place. Returns false, with the block unchanged, for a block of another size, and
  // always if the sizes given at the start were none of the three.
  bool EncryptBlock(MutableByteSpan block) const;
  bool DecryptBlock(MutableByteSpan block) const;

 private:
  ByteSpan RoundKey(size_t round) const;

  const size_t block_size_;
  const size_t rounds_;
  Bytes round_keys_;  // empty for sizes that are not allowed
};

}  // namespace base
