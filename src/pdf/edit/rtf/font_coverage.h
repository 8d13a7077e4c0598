#pragma once

#include <map>
#include <string>

#include "pdf/font/fonts/font_face.h"

// Which characters the fonts named by pasted text would show. Opening a face takes time, so one of these
// serves a whole paste.
class RtfFontCache {
 public:
  // A font that is not installed is judged by the one that stands in for it. False if there is none.
  bool HasGlyph(char32_t character, int charset, std::u16string_view font_name);

 private:
  std::map<std::pair<int, std::u16string>, CJXQ_Font> fonts_;
};
