#include "base/rijndael.h"

#include <algorithm>
#include <array>
#include <bit>

#include "base/ciphers.h"

namespace base {
namespace {

constexpr size_t kColumn = 4;  // bytes

constexpr uint8_t Double(uint8_t value) { return value << 1 ^ (value & 0x80 ? 0x1B : 0); }

// In the field of 256 elements.
constexpr uint8_t Multiply(uint8_t value, uint8_t factor) {
  uint8_t product = 0;
  for (; factor != 0; factor >>= 1, value = Double(value)) {
    if (factor & 1) product ^= value;
  }
  return product;
}

struct Substitution {
  std::array<uint8_t, 256> forwards{}, backwards{};
};

constexpr Substitution MakeSubstitution() {
  Substitution boxes;
  // `power` runs through all elements but 0 while `inverse` stays its inverse.
  uint8_t power = 1, inverse = 1;
  do {
    power = Multiply(power, 3);
    inverse = Multiply(inverse, 0xF6);
    uint8_t mixed = 0x63;
    for (int shift = 0; shift <= 4; ++shift) mixed ^= std::rotl(inverse, shift);
    boxes.forwards[power] = mixed;
  } while (power != 1);
  boxes.forwards[0] = 0x63;
  for (int i = 0; i < 256; ++i) boxes.backwards[boxes.forwards[i]] = i;
  return boxes;
}

constexpr Substitution kBoxes = MakeSubstitution();

bool IsAllowedSize(size_t size) { return size == 16 || size == 24 || size == 32; }

void AddKey(MutableByteSpan block, ByteSpan key) {
  for (size_t i = 0; i < block.size(); ++i) block[i] ^= key[i];
}

// Turns each row by its own number of columns.
void ShiftRows(MutableByteSpan block, bool forwards) {
  const size_t columns = block.size() / kColumn;
  const std::array<size_t, kColumn> shifts =
      columns == 8 ? std::array<size_t, kColumn>{0, 1, 3, 4} : std::array<size_t, kColumn>{0, 1, 2, 3};
  std::array<uint8_t, 32> before;
  std::ranges::copy(block, before.begin());
  for (size_t i = 0; i < block.size(); ++i) {
    const size_t row = i % kColumn, shift = forwards ? shifts[row] : columns - shifts[row];
    block[i] = before[(i + shift * kColumn) % block.size()];
  }
}

void MixColumns(MutableByteSpan block, const std::array<uint8_t, kColumn>& factors) {
  for (size_t start = 0; start < block.size(); start += kColumn) {
    const std::array<uint8_t, kColumn> column = {block[start], block[start + 1], block[start + 2],
                                                 block[start + 3]};
    for (size_t row = 0; row < kColumn; ++row) {
      uint8_t sum = 0;
      for (size_t i = 0; i < kColumn; ++i) sum ^= Multiply(column[(row + i) % kColumn], factors[i]);
      block[start + row] = sum;
    }
  }
}

void Substitute(MutableByteSpan block, const std::array<uint8_t, 256>& box) {
  for (uint8_t& byte : block) byte = box[byte];
}

}  // namespace

Rijndael::Rijndael(size_t block_size, ByteSpan key)
    : block_size_(block_size), rounds_(6 + std::max(block_size, key.size()) / kColumn) {
  if (!IsAllowedSize(block_size) || !IsAllowedSize(key.size())) return;
  round_keys_.reserve((rounds_ + 1) * block_size);
  round_keys_.assign(key.begin(), key.end());
  uint8_t round_constant = 1;
  while (round_keys_.size() < (rounds_ + 1) * block_size) {
    const size_t at = round_keys_.size();
    std::array<uint8_t, kColumn> word;
    std::copy_n(round_keys_.end() - kColumn, kColumn, word.begin());
    if (at % key.size() == 0) {
      std::ranges::rotate(word, word.begin() + 1);
      Substitute(word, kBoxes.forwards);
      word[0] ^= round_constant;
      round_constant = Double(round_constant);
    } else if (key.size() == 32 && at % key.size() == 16) {
      Substitute(word, kBoxes.forwards);
    }
    for (size_t i = 0; i < kColumn; ++i) round_keys_.push_back(round_keys_[at - key.size() + i] ^ word[i]);
  }
}

Rijndael::~Rijndael() { Wipe(round_keys_); }

ByteSpan Rijndael::RoundKey(size_t round) const {
  return ByteSpan(round_keys_).subspan(round * block_size_, block_size_);
}

bool Rijndael::EncryptBlock(MutableByteSpan block) const {
  if (round_keys_.empty() || block.size() != block_size_) return false;
  AddKey(block, RoundKey(0));
  for (size_t round = 1; round <= rounds_; ++round) {
    Substitute(block, kBoxes.forwards);
    ShiftRows(block, /*forwards=*/true);
    if (round < rounds_) MixColumns(block, {2, 3, 1, 1});
    AddKey(block, RoundKey(round));
  }
  return true;
}

bool Rijndael::DecryptBlock(MutableByteSpan block) const {
  if (round_keys_.empty() || block.size() != block_size_) return false;
  for (size_t round = rounds_; round > 0; --round) {
    AddKey(block, RoundKey(round));
    if (round < rounds_) MixColumns(block, {14, 11, 13, 9});
    ShiftRows(block, /*forwards=*/false);
    Substitute(block, kBoxes.backwards);
  }
  AddKey(block, RoundKey(0));
  return true;
}

}  // namespace base
