#pragma once

// Text in code pages of Windows (932, 936, 949, 950, 874, 1250 to 1258, ...) and DOS (437, 850, ...).

#include <optional>
#include <string_view>

#include "base/wide_string.h"

namespace base {

inline constexpr int kSystemCodePage = 0;  // UTF-8; bytes that are not UTF-8 read as kWesternCodePage
inline constexpr int kThaiCodePage = 874;
inline constexpr int kShiftJisCodePage = 932;
inline constexpr int kGbkCodePage = 936;
inline constexpr int kKoreanCodePage = 949;
inline constexpr int kBig5CodePage = 950;
inline constexpr int kWesternCodePage = 1252;
inline constexpr int kJohabCodePage = 1361;  // Korean
inline constexpr int kMacintoshCodePage = 10000;

// Returns nothing when the code page is unknown or the bytes are not text in it.
std::optional<CJXQ_WideString> DecodeExactly(int code_page, std::string_view bytes);

// Returns nothing when the code page is unknown or lacks one of the characters.
std::optional<CJXQ_ByteString> EncodeExactly(int code_page, std::u16string_view text);

}  // namespace base

// What cannot be converted becomes "?"; an unknown code page gives the empty string.
CJXQ_WideString CodePageDecode(int code_page, std::string_view bytes);
CJXQ_ByteString CodePageEncode(int code_page, std::u16string_view text);
