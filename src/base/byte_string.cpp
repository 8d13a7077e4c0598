/*
 * Adapts the byte string to shared helpers for encoding, searching and reading numbers, and
 * handles negative offsets before they become huge unsigned ones.
 */
#include "base/byte_string.h"

#include "base/code_page.h"
#include "base/wide_string.h"

CJXQ_ByteString CJXQ_ByteString::FromUnicode(std::u16string_view text) {
  return CodePageEncode(base::kSystemCodePage, text);
}

int CJXQ_ByteString::Find(std::string_view part, int start) const {
  return part.empty() || start < 0 ? -1 : ToIndex(find(part, start));
}

uint32_t CJXQ_ByteString::ReadBigEndianU32(int offset) const {
  return offset < 0 ? 0 : ::ReadBigEndianU32(*this, offset);
}
