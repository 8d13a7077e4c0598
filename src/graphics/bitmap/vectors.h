#pragma once

// What the inner loops share: short vectors that any processor has, and wider ones where it has them.

#include <bit>
#include <cstdint>
#include <cstring>

// Compiles a function a second time for AVX2; the loader picks. Its choice is made before a sanitizer is
// ready.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && \
    !defined(__SANITIZE_THREAD__)
#define PDF_WIDE_LOOPS __attribute__((target_clones("avx2", "default"), flatten))
#else
#define PDF_WIDE_LOOPS
#endif

namespace pdf {

static_assert(std::endian::native == std::endian::little, "32-bit pixels are read as ARGB words");

using U8x8 = uint8_t __attribute__((vector_size(8)));
using U8x16 = uint8_t __attribute__((vector_size(16)));
using U16x8 = uint16_t __attribute__((vector_size(16)));
using U32x4 = uint32_t __attribute__((vector_size(16)));
using I32x4 = int32_t __attribute__((vector_size(16)));
using F32x4 = float __attribute__((vector_size(16)));

template <class T = uint32_t>
T Load(const uint8_t* bytes) {
  T value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

template <class T>
void Store(uint8_t* bytes, T value) {
  std::memcpy(bytes, &value, sizeof value);
}

// Loads eight bytes, each into a lane of its own.
inline U16x8 LoadWidened(const uint8_t* bytes) { return __builtin_convertvector(Load<U8x8>(bytes), U16x8); }

// Each byte of the word in a lane of its own.
inline U32x4 SpreadBytes(uint32_t word) {
  const auto bytes = U8x16(U32x4{word, 0, 0, 0});
  const auto halves =
      U16x8(__builtin_shufflevector(bytes, U8x16{}, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23));
  return U32x4(__builtin_shufflevector(halves, U16x8{}, 0, 8, 1, 9, 2, 10, 3, 11));
}

// Truncates like a division, for products of two bytes; also lane by lane.
template <class T>
constexpr T Div255(T value) {
  return T(value + 1 + (value >> 8)) >> 8;
}

// Mixes two colours: `from` at weight 0, `to` at weight 255.
template <class T>
constexpr T Mix(T from, T to, T weight) {
  return Div255(T(to * weight + from * (255 - weight)));
}

}  // namespace pdf
