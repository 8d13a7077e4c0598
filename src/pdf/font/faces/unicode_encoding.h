#pragma once

#include <cstdint>

#include "base/wide_string.h"
#include "pdf/font/fonts/fwd.h"

// A way to number the glyphs of a face.
class IJXQ_FontEncoding {
 public:
  virtual ~IJXQ_FontEncoding() = default;

  virtual int GlyphFromCharCode(uint32_t code) const = 0;
  virtual CJXQ_WideString UnicodeFromCharCode(uint32_t code) const = 0;
  virtual uint32_t CharCodeFromUnicode(char16_t unit) const = 0;
};

// Codes are Unicode values. Where the face cannot look them up, a code stands for the glyph of that number.
class CJXQ_UnicodeEncoding final : public IJXQ_FontEncoding {
 public:
  explicit CJXQ_UnicodeEncoding(const CJXQ_Font& face) : face_(face) {}

  int GlyphFromCharCode(uint32_t code) const override;
  // Unless the code is Unicode, it is looked up in the face's first other map.
  int GlyphFromCharCodeEx(uint32_t code, bool is_unicode) const;
  CJXQ_WideString UnicodeFromCharCode(uint32_t code) const override {
    return CJXQ_WideString(1, static_cast<char16_t>(code));
  }
  uint32_t CharCodeFromUnicode(char16_t unit) const override { return unit; }

 private:
  const CJXQ_Font& face_;
};
