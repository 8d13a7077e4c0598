#include "base/rijndael.h"

#include <gtest/gtest.h>

#include "base/aes_cbc.h"

namespace {

std::string Hex(base::ByteSpan bytes) {
  std::string text;
  for (const uint8_t byte : bytes) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

TEST(Rijndael, IsAesForItsBlocksAndHasAWayBackForAll) {
  base::Bytes plain(32), key(32);
  for (uint8_t i = 0; i < 32; ++i) plain[i] = 7 * i, key[i] = 200 - 5 * i;
  for (const size_t key_size : {16, 24, 32}) {
    for (const size_t block_size : {16, 24, 32}) {
      const base::Rijndael cipher(block_size, std::span(key).first(key_size));
      base::Bytes block(plain.begin(), plain.begin() + block_size);
      EXPECT_TRUE(cipher.EncryptBlock(block));
      if (block_size == base::kAesBlockSize) {
        RijndaelContext aes;
        AesSetKey(aes, std::span(key).first(key_size), base::CipherDirection::Encrypt);
        base::Bytes expected(block_size);
        AesEncryptBuffer(aes, expected, std::span(plain).first(block_size));
        EXPECT_EQ(block, expected);
      }
      EXPECT_TRUE(cipher.DecryptBlock(block));
      EXPECT_EQ(Hex(block), Hex(std::span(plain).first(block_size)));
      EXPECT_FALSE(cipher.EncryptBlock(std::span(block).first(15)));
    }
  }
  EXPECT_FALSE(base::Rijndael(16, std::span(key).first(5)).EncryptBlock(std::span(plain).first(16)));
  EXPECT_FALSE(base::Rijndael(0, key).DecryptBlock({}));
}

// The example of FIPS 197, with key and text prolonged by further digits of e and pi.
TEST(Rijndael, EncryptsLongBlocks) {
  const base::Bytes key = {0x2B, 0x7E, 0x15, 0x16, 0x28, 0xAE, 0xD2, 0xA6, 0xAB, 0xF7, 0x15, 0x88,
                           0x09, 0xCF, 0x4F, 0x3C, 0x76, 0x2E, 0x71, 0x60, 0xF3, 0x8B, 0x4D, 0xA5};
  const base::Bytes plain = {0x32, 0x43, 0xF6, 0xA8, 0x88, 0x5A, 0x30, 0x8D, 0x31, 0x31, 0x98,
                             0xA2, 0xE0, 0x37, 0x07, 0x34, 0x4A, 0x40, 0x93, 0x82, 0x22, 0x99,
                             0xF3, 0x1D, 0x00, 0x82, 0xEF, 0xA9, 0x8E, 0xC4, 0xE6, 0xC8};
  const std::pair<size_t, std::string_view> cases[] = {
      {16, "3925841d02dc09fbdc118597196a0b32"},
      {24, "725ae43b5f3161de806a7c93e0bca93c967ec1ae1b71e1cf"},
      {16, "7d15479076b69a46ffb3b3beae97ad8313f622f67fedb487de9f06b9ed9c8f19"}};
  for (const auto& [key_size, expected] : cases) {
    base::Bytes block(plain.begin(), plain.begin() + expected.size() / 2);
    base::Rijndael(block.size(), std::span(key).first(key_size)).EncryptBlock(block);
    EXPECT_EQ(Hex(block), expected);
  }
}

}  // namespace
