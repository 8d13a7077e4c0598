/*
 * Cuts picture strings into pieces and tells what kind of value they are for. The helpers that
 * take a quoted run, a section head or a literal move the caller's position past what they have
 * read, while the static methods scan a whole picture themselves. Quoted text is opaque to these
 * scans, so a bar, brace or parenthesis in quotes has no effect. An open quote or parenthesis is
 * no error: it runs to the end of the picture.
 */
#include "xfa/locale/picture.h"

#include <algorithm>

#include "base/ascii.h"
#include "xfa/locale/picture_parts.h"

namespace xfa {

// `position` must be on the opening quote. Doubled quotes are passed over as a pair, so 'a''b'
// comes back whole, six characters long.
CJXQ_WideView TakeQuoted(CJXQ_WideView picture, size_t& position) {
  const size_t start = position++;
  while (position < picture.size()) {
    if (picture[position++] != '\'') continue;
    if (position == picture.size() || picture[position] != '\'') break;
    ++position;
  }
  return picture.substr(start, position - start);
}

std::u16string ReadLiteral(CJXQ_WideView picture, size_t& position) {
  CJXQ_WideView quoted = TakeQuoted(picture, position).substr(1);
  // The quotes at the end tell whether the literal was closed: pairs are meant as text, an odd one
  // closes. With its opening quote gone, 'x''' is x''' and loses one of three; an unclosed 'x'' is
  // x'' and loses none.
  size_t quotes = 0;
  while (quotes < quoted.size() && quoted[quoted.size() - 1 - quotes] == '\'') ++quotes;
  if (quotes % 2) quoted.remove_suffix(1);

  std::u16string text;
  for (size_t i = 0; i < quoted.size(); ++i) {
    if (quoted[i] == '\'') ++i;
    if (quoted.substr(i).starts_with(u"\\u")) {
      const CJXQ_WideView digits = quoted.substr(i + 2, 4);
      int unit = 0;
      for (const char16_t c : digits) {
        if (const int digit = base::HexDigitValue(c); digit >= 0) unit = unit * 16 + digit;
      }
      if (unit) text += static_cast<char16_t>(unit);
      i += 1 + digits.size();
    } else if (i < quoted.size()) {
      text += quoted[i];
    }
  }
  return text;
}

// The word is empty when `position` is on one of the three marks, so a caller that steps by its
// length needs another way to move on.
CJXQ_WideView PeekWord(CJXQ_WideView picture, size_t position) {
  return picture.substr(position,
                        std::min(picture.find_first_of(u"(.{", position), picture.size()) - position);
}

SectionHead TakeSectionHead(CJXQ_WideView picture, size_t& position, IJXQ_LocaleMgr& locales) {
  SectionHead head{.word = PeekWord(picture, position)};
  position += head.word.size();
  while (position < picture.size() && !head.has_braces) {
    const char16_t c = picture[position++];
    if (c == '(') {
      const size_t end = std::min(picture.find(u')', position), picture.size());
      head.locale = locales.FindLocale(picture.substr(position, end - position));
      position = std::min(end + 1, picture.size());
    } else if (c == '.') {
      const size_t end = std::min(picture.find_first_of(u"({", position), picture.size());
      head.subcategory = picture.substr(position, end - position);
      // The mark stays unread for the next turn of the loop, so a locale may stand before or
      // behind the subcategory.
      position = end;
    } else {
      head.has_braces = c == '{';
    }
  }
  return head;
}

// With M in `repeated`, "MMM D" gives an M counted three times, a space and a D. With nothing in
// it, "999" gives three symbols.
std::vector<PictureSymbol> ReadSymbols(CJXQ_WideView body, CJXQ_WideView repeated) {
  std::vector<PictureSymbol> symbols;
  for (size_t i = 0; i < body.size();) {
    if (body[i] == '\'') {
      symbols.push_back({.kind = PictureSymbol::kLiteral, .text = ReadLiteral(body, i)});
    } else if (!symbols.empty() && symbols.back().kind == body[i] &&
               repeated.find(body[i]) != repeated.npos) {
      ++symbols.back().count;
      ++i;
    } else {
      symbols.push_back({.kind = body[i++]});
    }
  }
  return symbols;
}

}  // namespace xfa

std::vector<CJXQ_WideString> CJXQ_FormatString::SplitPattern(CJXQ_WideView picture) {
  std::vector<CJXQ_WideString> alternatives;
  bool is_quoted = false;
  size_t start = 0;
  for (size_t i = 0; i < picture.size(); ++i) {
    // A doubled quote flips this twice and so changes nothing.
    if (picture[i] == '\'') is_quoted = !is_quoted;
    if (picture[i] != '|' || is_quoted) continue;
    alternatives.emplace_back(picture.substr(start, i - start));
    start = i + 1;
  }
  // The rest is added even when it is empty, so the result has at least one part and a bar at the
  // end gives an empty last one.
  alternatives.emplace_back(picture.substr(start));
  return alternatives;
}

xfa::PictureCategory CJXQ_FormatString::ClassifyPicture(CJXQ_WideView picture) {
  using enum xfa::PictureCategory;
  xfa::PictureCategory category = kUnknown;
  for (size_t i = 0; i < picture.size();) {
    if (picture[i] == '\'') {
      xfa::TakeQuoted(picture, i);
    } else if (picture[i] == '{') {
      // Letters of a body must not be taken for section names. A quoted "}" does not end the body.
      while (i < picture.size() && picture[i] != '}') {
        if (picture[i] == '\'') {
          xfa::TakeQuoted(picture, i);
        } else {
          ++i;
        }
      }
    } else if (picture[i] == '}' || picture[i] == '(' || xfa::IsConstantCharacter(picture[i])) {
      ++i;
    } else {
      // The branches above have dealt with "(", "." and "{", so the word is not empty and the scan
      // moves on.
      const CJXQ_WideView word = xfa::PeekWord(picture, i);
      i += word.size();
      if (i == picture.size()) break;  // a name with nothing behind it
      if (word == u"null") return kNull;
      if (word == u"num") return kNumber;
      if (word == u"datetime") return kDateTime;
      if (word == u"text") return kText;
      if (word == u"zero") return kZero;
      // These two can't return at once, since the other may follow: in "date{D}time{h}" the first
      // sets kDate and the second returns kDateTime.
      if (word == u"date" || word == u"time") {
        if (category != kUnknown) return kDateTime;
        category = word == u"date" ? kDate : kTime;
      }
    }
  }
  return category;
}

CJXQ_WideString CJXQ_FormatString::ReadLocaleName(CJXQ_WideView picture) {
  for (size_t i = 0; i < picture.size();) {
    if (picture[i] == '\'') {
      xfa::TakeQuoted(picture, i);
    } else if (picture[i++] == '(') {
      return CJXQ_WideString(picture.substr(i, std::min(picture.find(u')', i), picture.size()) - i));
    }
  }
  return {};
}

uint16_t CJXQ_FormatString::ReadLocaleId(CJXQ_WideView picture) {
  unsigned id = 0;
  // "040c" builds up as 0, 4, 0x40 and 0x40C. The first character that is no hex digit ends the
  // number.
  for (const char16_t c : ReadLocaleName(picture)) {
    const int digit = base::HexDigitValue(c);
    if (digit < 0) break;
    id = id << 4 | digit;
  }
  return static_cast<uint16_t>(id);
}
