#pragma once

// The codes for run lengths of ITU-T T.4.

#include <array>
#include <cstdint>

namespace pdf {

struct FaxCode {
  uint16_t run : 12;
  uint16_t length : 4;  // 0: no code starts with these bits
};

inline constexpr unsigned kLongestFaxCode = 13;

// Indexed by the next kLongestFaxCode bits.
using FaxCodeTable = std::array<FaxCode, 1 << kLongestFaxCode>;

extern const FaxCodeTable kWhiteFaxCodes;
extern const FaxCodeTable kBlackFaxCodes;

}  // namespace pdf
