/*
 * Converts between bytes in a numbered code page and UTF-16, through ICU, with iconv for Johab and
 * UTF-8 helpers for the system code page. The public functions differ only in direction and in the
 * policy they pass to Decode or Encode: one policy fails the whole call at the first unconvertible
 * piece, the other puts a question mark in its place. A converter is opened for each conversion
 * and closed after it, so calls share no converter state.
 */
#include "base/code_page.h"

#include <iconv.h>
#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

#include <algorithm>
#include <memory>

#include "base/numbers.h"
#include "base/scope_exit.h"
#include "base/utf8.h"

namespace {

using Converter = std::unique_ptr<UConverter, base::FreeWith<ucnv_close>>;

enum class Unconvertible { Refuse, QuestionMark };

// ICU's own substitute would be U+FFFD or U+001A.
void WriteQuestionMark(const void*, UConverterToUnicodeArgs* arguments, const char*, int32_t,
                       UConverterCallbackReason reason, UErrorCode* status) {
  // Larger reasons are reset, close and clone notices, not bad input, so nothing may be written
  // for them.
  if (reason > UCNV_IRREGULAR) return;
  *status = U_ZERO_ERROR;
  ucnv_cbToUWriteUChars(arguments, u"?", 1, 0, status);
}

Converter OpenConverter(int code_page, Unconvertible policy) {
  UErrorCode status = U_ZERO_ERROR;
  const std::string number = std::to_string(code_page);
  Converter converter;
  for (const std::string& name : {"windows-" + number, "cp" + number}) {
    if (converter) break;
    // A failed attempt leaves an error in the status, and ICU does nothing when handed one, so it
    // is cleared before the next name.
    status = U_ZERO_ERROR;
    converter.reset(ucnv_open(code_page == base::kMacintoshCodePage ? "macintosh" : name.c_str(), &status));
  }
  if (policy == Unconvertible::Refuse) {
    // If no name opened, the status still holds the error: both setters then return at once
    // without touching the null converter, and the function returns null.
    ucnv_setToUCallBack(converter.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
    ucnv_setFromUCallBack(converter.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
  } else if (converter) {
    ucnv_setToUCallBack(converter.get(), WriteQuestionMark, nullptr, nullptr, nullptr, &status);
    ucnv_setSubstString(converter.get(), u"?", 1, &status);
  }
  return U_SUCCESS(status) ? std::move(converter) : nullptr;
}

// `convert` is ucnv_toUChars or ucnv_fromUChars. No code page makes more than four units of one.
template <class Result, class View>
std::optional<Result> Convert(int code_page, Unconvertible policy, View source, auto convert) {
  // The checked product has no value once it leaves the int32_t range, so a source of 536,870,912
  // units or more is refused.
  const std::optional<int32_t> capacity = (CheckedInt32(source.size()) * 4).Value();
  const Converter converter = OpenConverter(code_page, policy);
  if (!converter || !capacity) return std::nullopt;

  Result result(*capacity, 0);
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = convert(converter.get(), result.data(), *capacity, source.data(),
                                 static_cast<int32_t>(source.size()), &status);
  if (U_FAILURE(status)) return std::nullopt;
  result.resize(length);
  return result;
}

// ICU does not know this one.
std::optional<CJXQ_WideString> DecodeJohab(Unconvertible policy, std::string_view bytes) {
  const iconv_t converter = iconv_open("UTF-16LE", "JOHAB");
  if (converter == iconv_t(-1)) return std::nullopt;
  const base::ScopeExit close([&] { iconv_close(converter); });
  CJXQ_WideString text(bytes.size(), 0);
  char* from = const_cast<char*>(bytes.data());
  char* to = reinterpret_cast<char*>(text.data());
  size_t left = bytes.size(), room = text.size() * sizeof(char16_t);
  // iconv stops at a piece it cannot read, with the pointers and counts moved up to it. One byte
  // is skipped, one question mark written, and the conversion resumes behind it.
  while (iconv(converter, &from, &left, &to, &room) == size_t(-1)) {
    if (policy == Unconvertible::Refuse) return std::nullopt;
    ++from;
    --left;
    // The literal's two bytes, the mark and its terminating zero, form one UTF-16LE unit.
    to = std::copy_n("?", sizeof(char16_t), to);
    room -= sizeof(char16_t);
  }
  text.resize(text.size() - room / sizeof(char16_t));
  return text;
}

std::optional<CJXQ_WideString> Decode(int code_page, Unconvertible policy, std::string_view bytes) {
  if (code_page == base::kSystemCodePage) {
    // Valid UTF-8 is done here; other bytes go on as Windows-1252 under the same policy.
    if (base::IsValidUtf8(bytes)) return CJXQ_WideString::FromUTF8(bytes);
    code_page = base::kWesternCodePage;
  }
  if (code_page == base::kJohabCodePage) return DecodeJohab(policy, bytes);
  return Convert<CJXQ_WideString>(code_page, policy, bytes, ucnv_toUChars);
}

std::optional<CJXQ_ByteString> Encode(int code_page, Unconvertible policy, std::u16string_view text) {
  if (code_page == base::kSystemCodePage) return WideStringToUtf8(text);
  return Convert<CJXQ_ByteString>(code_page, policy, text, ucnv_fromUChars);
}

}  // namespace

namespace base {

std::optional<CJXQ_WideString> DecodeExactly(int code_page, std::string_view bytes) {
  return Decode(code_page, Unconvertible::Refuse, bytes);
}

std::optional<CJXQ_ByteString> EncodeExactly(int code_page, std::u16string_view text) {
  return Encode(code_page, Unconvertible::Refuse, text);
}

}  // namespace base

CJXQ_WideString CodePageDecode(int code_page, std::string_view bytes) {
  return Decode(code_page, Unconvertible::QuestionMark, bytes).value_or(u"");
}

CJXQ_ByteString CodePageEncode(int code_page, std::u16string_view text) {
  return Encode(code_page, Unconvertible::QuestionMark, text).value_or("");
}
