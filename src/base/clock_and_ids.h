#pragma once

// The clock, random bytes and unique identifiers.

#include <array>
#include <cstdint>
#include <string>

#include "base/bytes.h"

// The clock never runs backwards; its zero means nothing.
int64_t GetMillisecondClock();

// Fills the bytes from the system's generator, which is good enough for keys. Throws std::system_error if it
// has none.
void FillRandomBytes(base::MutableByteSpan bytes);

namespace base {

using Uuid = std::array<uint8_t, 16>;

struct UuidStyle {
  bool dashes = true;
  bool upper_case = false;
};

}  // namespace base

base::Uuid GenerateRandomUuid();
std::string FormatUuidBytes(const base::Uuid& uuid, bool dashes);  // upper case
std::string FormatGuidString(const base::Uuid& uuid, base::UuidStyle style);
std::string MakeUuidString(base::UuidStyle style = {});
