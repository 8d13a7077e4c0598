/*
 * Cuts XML text into tokens, one for each call of ParseNext, by moving a single cursor, position_,
 * forward through the text. Outside a tag it reads text, CDATA and whatever begins with "<".
 * ReadTag sets in_tag_ behind the name of a start tag, and from then on ReadInTag delivers the
 * attributes until the tag closes. The small helpers move the same cursor, so the order in which
 * they are called is the grammar. Results go into name_ and value_, which later tokens overwrite.
 * An error is final.
 */
#include "xfa/xml/xml_tokens.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "base/limits.h"
#include "base/utf8.h"
#include "xfa/xml/text_stream.h"

namespace {

using xfa::XmlToken;

constexpr CJXQ_WideView kSpaces = u" \t\r\n";

bool IsXmlSpace(char16_t unit) { return kSpaces.find(unit) != kSpaces.npos; }

// The code point of "#x41", "amp" and the like; 0 for what is unknown, or may not stand in XML.
char32_t ResolveReference(CJXQ_WideView name) {
  if (!name.starts_with(u'#')) {
    constexpr std::pair<CJXQ_WideView, char32_t> kNames[] = {
        {u"amp", '&'}, {u"lt", '<'}, {u"gt", '>'}, {u"apos", '\''}, {u"quot", '"'}};
    const auto* found = std::ranges::find(kNames, name, [](const auto& entry) { return entry.first; });
    return found == std::end(kNames) ? 0 : found->second;
  }
  const int radix = name.starts_with(u"#x") ? 16 : 10;
  char32_t value = 0;
  for (const char16_t unit : name.substr(radix == 16 ? 2 : 1)) {
    const int digit = unit < 0x80 ? base::HexDigitValue(static_cast<char>(unit)) : -1;
    // The check comes before the multiplication, so the value stops growing once it is past the
    // last code point and cannot wrap round to a valid one. For "#x41" the digits 4 and 1 give 4 *
    // 16 + 1 = 65, an "A".
    if (digit < 0 || digit >= radix || value > base::kLastCodePoint) break;
    value = value * radix + digit;
  }
  return xfa::IsValidXmlChar(value) ? value : 0;
}

// Line ends become "\n", in attributes blanks; references become their characters, unknown ones nothing. An
// "&" that begins no reference stays.
void DecodeXmlText(CJXQ_WideView raw, bool is_attribute, bool has_references, CJXQ_WideString& text) {
  text.clear();
  // Runs without any of these are copied whole. "\n" is special only in attributes, where it
  // becomes a blank; elsewhere it is already right. CDATA and instructions come without
  // references, so "&" is plain there.
  const CJXQ_WideView special = is_attribute ? u"&\r\n\t" : has_references ? u"&\r" : u"\r";
  while (!raw.empty()) {
    const size_t plain = std::min(raw.find_first_of(special), raw.size());
    text.append(raw.substr(0, plain));
    raw.remove_prefix(plain);
    if (raw.empty()) return;

    if (raw[0] != '&') {
      text += is_attribute ? u' ' : u'\n';
      raw.remove_prefix(raw.starts_with(u"\r\n") ? 2 : 1);
      continue;
    }
    // Looking only this far for the ";" keeps a text full of lone "&" from being scanned to its
    // end for each of them.
    const CJXQ_WideView near = raw.substr(1, base::limits::kMaxXmlReferenceLength);
    const size_t end = near.find_first_of(u"; \t\r\n<&\"'");
    if (end == near.npos || near[end] != ';') {
      text += u'&';
      raw.remove_prefix(1);
      continue;
    }
    // The character is appended and not read again, so "&amp;lt;" gives "&lt;" and not "<".
    if (const char32_t code_point = ResolveReference(near.substr(0, end))) {
      base::AppendUtf16CodePoint(text, code_point);
    }
    // The "&", the name and the ";" go together: for "&amp;" end is 3, and 5 units are removed.
    raw.remove_prefix(end + 2);
  }
}

}  // namespace

bool IsXmlNameChar(char16_t unit, bool first) {
  struct Range {
    char16_t from, to;
    bool starts;
  };
  constexpr Range kRanges[] = {
      {0x2D, 0x2E, false},    {0x30, 0x39, false},    {0x3A, 0x3A, false},     {0x41, 0x5A, true},
      {0x5F, 0x5F, true},     {0x61, 0x7A, true},     {0xB7, 0xB7, false},     {0xC0, 0xD6, true},
      {0xD8, 0xF6, true},     {0xF8, 0x2FF, true},    {0x300, 0x36F, false},   {0x370, 0x37D, true},
      {0x37F, 0x1FFF, true},  {0x200C, 0x200D, true}, {0x203F, 0x2040, false}, {0x2070, 0x218F, true},
      {0x2C00, 0x2FEF, true}, {0x3001, 0xD7FF, true}, {0xD800, 0xDFFF, true},  // pairs: beyond U+FFFF
      {0xF900, 0xFDCF, true}, {0xFDF0, 0xFFFD, true}};
  // The ranges must stay sorted and must not overlap: this finds the first one that ends at or
  // behind the unit, and only that one is tested. "/" (0x2F) finds 0x30 to 0x39, lies before its
  // start and is refused.
  const Range* range = std::ranges::lower_bound(kRanges, unit, {}, &Range::to);
  return range != std::end(kRanges) && unit >= range->from && (range->starts || !first);
}

bool CFDE_XMLSyntaxParser::Accept(CJXQ_WideView literal) {
  if (!text_.substr(position_).starts_with(literal)) return false;
  position_ += literal.size();
  return true;
}

// Without the end mark this gives the whole rest and leaves the cursor at the end of the text.
// Clamping the result of find first keeps the sum below from wrapping.
CJXQ_WideView CFDE_XMLSyntaxParser::TakeUntil(CJXQ_WideView end) {
  const size_t start = position_;
  const size_t found = std::min(text_.find(end, start), text_.size());
  position_ = std::min(found + end.size(), text_.size());
  return text_.substr(start, found - start);
}

// Gives an empty view and does not move when no name starts here.
CJXQ_WideView CFDE_XMLSyntaxParser::TakeName() {
  const size_t start = position_;
  while (position_ < text_.size() && IsXmlNameChar(text_[position_], position_ == start)) ++position_;
  return text_.substr(start, position_ - start);
}

void CFDE_XMLSyntaxParser::SkipSpaces() {
  while (position_ < text_.size() && IsXmlSpace(text_[position_])) ++position_;
}

// Behind "<!": brackets and quotes may hold any ">".
bool CFDE_XMLSyntaxParser::SkipDocumentType() {
  // A stack of the closing marks still awaited, the innermost last. After "[" and "<" it holds
  // ">]>", and only its last mark can be taken off next. When the first one goes too, the
  // declaration is over.
  CJXQ_WideString closers = u">";
  while (position_ < text_.size()) {
    // Comments and instructions are passed over whole, since a lone quote or bracket in them would
    // upset the stack.
    if (Accept(u"<!--")) {
      TakeUntil(u"-->");
      continue;
    }
    if (Accept(u"<?")) {
      TakeUntil(u"?>");
      continue;
    }
    const char16_t unit = text_[position_++];
    if (unit == closers.back()) {
      closers.pop_back();
      if (closers.empty()) return true;
    } else if (unit == '"' || unit == '\'') {
      TakeUntil({&unit, 1});
    } else if (unit == '<' || unit == '[' || unit == '(') {
      if (closers.size() > base::limits::kMaxXmlDepth) return false;
      closers += unit == '<' ? u'>' : unit == '[' ? u']' : u')';
    }
  }
  return true;
}

XmlToken CFDE_XMLSyntaxParser::Fail() {
  failed_ = true;
  return XmlToken::kError;
}

XmlToken CFDE_XMLSyntaxParser::ParseNext() {
  if (failed_) return XmlToken::kError;
  if (in_tag_) return ReadInTag();
  while (position_ < text_.size()) {
    // Not set again while in_tag_ holds, so attributes and the end of a start tag report where
    // their "<" stood.
    token_start_ = position_;
    if (text_[position_] != '<') {
      const size_t end = std::min(text_.find(u'<', position_), text_.size());
      DecodeXmlText(text_.substr(position_, end - position_), false, true, value_);
      position_ = end;
      return XmlToken::kText;
    }
    // The longer openings must be tried before the plain "<!", which would match them too.
    // Comments give no token, so the loop goes on.
    if (Accept(u"<!--")) {
      TakeUntil(u"-->");
    } else if (Accept(u"<![CDATA[")) {
      DecodeXmlText(TakeUntil(u"]]>"), false, false, value_);
      return XmlToken::kCData;
    } else if (Accept(u"<!")) {
      if (!SkipDocumentType()) return Fail();
    } else {
      return ReadTag();
    }
  }
  return XmlToken::kEnd;
}

XmlToken CFDE_XMLSyntaxParser::ReadTag() {
  ++position_;
  if (Accept(u"?")) {
    name_ = TakeName();
    if (name_.empty()) return Fail();
    SkipSpaces();
    DecodeXmlText(TakeUntil(u"?>"), false, false, value_);
    return XmlToken::kInstruction;
  }
  const bool is_end = Accept(u"/");
  name_ = TakeName();
  if (is_end) {
    SkipSpaces();
    // A tag cut off here by the end of the text gives kEnd, not an error.
    if (position_ == text_.size()) return XmlToken::kEnd;
    // An end tag with no element open is an error. Only the depth is counted here; the name is not
    // compared with that of the start tag.
    if (!Accept(u">") || --depth_ < 0) return Fail();
    return XmlToken::kElementEnd;
  }
  if (position_ == text_.size()) return XmlToken::kEnd;
  if (name_.empty() || ++depth_ > base::limits::kMaxXmlDepth) return Fail();
  in_tag_ = true;
  return XmlToken::kElementStart;
}

// Behind the name of a start tag, or one of its attributes.
XmlToken CFDE_XMLSyntaxParser::ReadInTag() {
  SkipSpaces();
  if (position_ == text_.size()) return XmlToken::kEnd;
  if (Accept(u">")) {
    in_tag_ = false;
    return XmlToken::kStartTagEnd;
  }
  if (Accept(u"/")) {
    SkipSpaces();
    if (!Accept(u">")) return Fail();
    in_tag_ = false;
    // The empty name tells "/>" from a written end tag. The depth loses what ReadTag added for
    // this element.
    name_.clear();
    --depth_;
    return XmlToken::kElementEnd;
  }
  name_ = TakeName();
  SkipSpaces();
  if (name_.empty() || !Accept(u"=")) return Fail();
  SkipSpaces();
  if (position_ == text_.size()) return XmlToken::kEnd;
  const char16_t quote = text_[position_];
  if (quote != '"' && quote != '\'') return Fail();
  ++position_;
  // Only the same kind of quote ends the value, so the other kind, "<" and ">" may stand in it.
  DecodeXmlText(TakeUntil({&quote, 1}), true, true, value_);
  return XmlToken::kAttribute;
}

int CFDE_XMLSyntaxParser::GetProgress() const {
  if (failed_) return -1;
  // Empty text counts as finished, which also avoids a division by zero. Position 50 of 200 gives
  // 25.
  return text_.empty() ? 100 : static_cast<int>(position_ * 100 / text_.size());
}
