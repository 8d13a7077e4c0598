#pragma once

// Text in and out of bytes: UTF-8, or UTF-16 with a byte order mark.

#include <string>
#include <string_view>

#include "base/streams.h"
#include "base/wide_string.h"

namespace xfa {

enum class CodePage { kUtf16LittleEndian = 1200, kUtf16BigEndian = 1201, kUtf8 = 65001 };

// Returns whether it is a tab, a line end, or anything from U+0020 on but lone surrogates, U+FFFE and U+FFFF.
// No XML may hold others, not even as references.
bool IsValidXmlChar(char32_t code_point);
// Returns what is left of a text without those.
CJXQ_WideString KeepValidXmlChars(CJXQ_WideView text);
// Returns what stands for a character that has a meaning in XML, such as "&lt;"; null for all others.
const char16_t* XmlEntityOf(char16_t unit);

}  // namespace xfa

// The text of some bytes. In UTF-8, a byte that is none reads as Windows-1252, so nothing is lost behind it.
class CJXQ_TextStream {
 public:
  // The bytes must outlive the stream.
  explicit CJXQ_TextStream(std::string_view bytes);

  xfa::CodePage GetCodePage() const { return code_page_; }
  const CJXQ_WideString& GetText() const { return text_; }  // without the mark
  size_t ToByteOffset(size_t unit) const;                   // where the unit's character begins

 private:
  std::string_view bytes_;
  xfa::CodePage code_page_ = xfa::CodePage::kUtf8;
  size_t mark_length_ = 0;
  CJXQ_WideString text_;
};

// Writes text to a stream of bytes, in large pieces.
class CJXQ_TextSink {
 public:
  // The stream must outlive the sink. What is still to be written goes out with the sink.
  explicit CJXQ_TextSink(IJXQ_StreamWrite& stream, xfa::CodePage code_page = xfa::CodePage::kUtf8)
      : stream_(stream), code_page_(code_page) {}
  CJXQ_TextSink(const CJXQ_TextSink&) = delete;
  CJXQ_TextSink& operator=(const CJXQ_TextSink&) = delete;
  ~CJXQ_TextSink() { Flush(); }

  xfa::CodePage GetCodePage() const { return code_page_; }
  void WriteText(CJXQ_WideView text);
  bool Flush();  // false once the stream has refused anything

 private:
  IJXQ_StreamWrite& stream_;
  const xfa::CodePage code_page_;
  std::string pending_;
  bool succeeded_ = true;
};
