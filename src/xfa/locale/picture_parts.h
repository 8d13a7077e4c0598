#pragma once

// How pictures are taken apart. For this folder.

#include <string>
#include <vector>

#include "xfa/locale/picture.h"

namespace xfa {

// These stand for themselves in front of a section's name.
inline bool IsConstantCharacter(char16_t c) {
  return CJXQ_WideView(u",-:/. ").find(c) != CJXQ_WideView::npos;
}

// The quoted text at `position`, which moves on behind it. The first keeps quotes as they are written; the
// second tells what is meant: '' is a quote and \u0041 an A.
CJXQ_WideView TakeQuoted(CJXQ_WideView picture, size_t& position);
std::u16string ReadLiteral(CJXQ_WideView picture, size_t& position);

// "name(de_DE).long{": what a section begins with.
struct SectionHead {
  CJXQ_WideView word = {};
  IJXQ_Locale* locale = nullptr;  // null: none is named, or an unknown one
  CJXQ_WideView subcategory = {};
  bool has_braces = false;
};

// The word at `position`, up to a "(", "." or "{".
CJXQ_WideView PeekWord(CJXQ_WideView picture, size_t position);
// Moves `position` behind the "{", or to the end.
SectionHead TakeSectionHead(CJXQ_WideView picture, size_t& position, IJXQ_LocaleMgr& locales);

// The symbols of a body: a letter, how often it is repeated, and the text of a literal.
struct PictureSymbol {
  static constexpr char16_t kLiteral = u'\'';
  static constexpr char16_t kCredit = 1;  // CR, cr, DB or db, in `text`

  char16_t kind = 0;
  int count = 1;
  std::u16string text = {};
};

// Letters of `repeated` are counted, all others stand alone.
std::vector<PictureSymbol> ReadSymbols(CJXQ_WideView body, CJXQ_WideView repeated);

}  // namespace xfa
