/*
 * Turns the steady clock and the kernel's random bytes into plain values, and sixteen such bytes
 * into identifier text. The string makers end in FormatGuidString, so case and dashes are settled
 * there alone.
 */
#include "base/clock_and_ids.h"

#include <sys/random.h>

#include <cerrno>
#include <chrono>
#include <system_error>

#include "base/byte_string.h"
#include "base/number_text.h"

int64_t GetMillisecondClock() {
  return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1);
}

void FillRandomBytes(base::MutableByteSpan bytes) {
  // getrandom may fill only part of the span or be interrupted by a signal, so the span shrinks by
  // what arrived until nothing is left.
  while (!bytes.empty()) {
    const ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
    if (count >= 0) {
      bytes = bytes.subspan(count);
    } else if (errno != EINTR) {
      throw std::system_error(errno, std::generic_category(), "no random bytes");
    }
  }
}

base::Uuid GenerateRandomUuid() {
  base::Uuid uuid;
  FillRandomBytes(uuid);
  uuid[6] = (uuid[6] & 0x0F) | 0x40;  // version 4: random
  uuid[8] = (uuid[8] & 0x3F) | 0x80;  // the standard variant
  return uuid;
}

std::string FormatGuidString(const base::Uuid& uuid, base::UuidStyle style) {
  CJXQ_ByteString text = base::ToHex(base::AsText(uuid));
  if (!style.upper_case) text.MakeLower();
  if (style.dashes) {
    // Inserting from the back keeps the earlier positions valid: 32 digits split as 8-4-4-4-12.
    for (const int position : {20, 16, 12, 8}) text.InsertChar(position, '-');
  }
  return text;
}

std::string FormatUuidBytes(const base::Uuid& uuid, bool dashes) {
  return FormatGuidString(uuid, {.dashes = dashes, .upper_case = true});
}

std::string MakeUuidString(base::UuidStyle style) { return FormatGuidString(GenerateRandomUuid(), style); }
