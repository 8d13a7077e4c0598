/*
 * Builds a tree of elements and text from XML in a single forward pass, then answers questions
 * about it. The parser holds the unread rest of the text and takes bytes off its front, so each
 * step begins where the one before stopped. ParseElement and ReadContent call each other for
 * nested elements, while a Utf8Decoder gathers the text between them. Damage ends an element or is
 * passed over, and what was built before it stays.
 */
#include "base/xml_reader.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/limits.h"
#include "base/utf8.h"

namespace {

// Control characters count as white space, and so do 0xFE and 0xFF, which never occur in UTF-8.
// The unsigned parameter keeps bytes from 0x80 up from comparing as negative.
bool IsSpace(uint8_t byte) { return byte <= ' ' || byte >= 0xFE; }
// Bytes of multi-byte characters count as letters, so names in other scripts pass without being
// decoded.
bool IsLetter(uint8_t byte) {
  return base::IsAsciiLetter(byte) || byte == '_' || (byte >= 0x80 && byte <= 0xFD);
}
bool StartsName(uint8_t byte) { return IsLetter(byte) || byte == ':'; }
bool ContinuesName(uint8_t byte) {
  return StartsName(byte) || base::IsAsciiDigit(byte) || byte == '-' || byte == '.';
}

// What stands between "&" and ";". An unknown name is U+0000; what is no digit is passed over.
char32_t ReferenceValue(std::string_view reference) {
  if (!reference.starts_with('#')) {
    constexpr std::pair<std::string_view, char> kNames[] = {
        {"amp", '&'}, {"apos", '\''}, {"gt", '>'}, {"lt", '<'}, {"quot", '"'}};
    for (const auto& [name, character] : kNames) {
      if (name == reference) return character;
    }
    return 0;
  }
  const int radix = reference.starts_with("#x") ? 16 : 10;
  char32_t value = 0;
  for (const char c : reference) {
    const int digit = base::HexDigitValue(c);
    // Digits stop counting once the value is past the last code point. It therefore stays below
    // 0x1100000 and cannot overflow, and AppendCodePoint turns it into U+FFFD.
    if (digit >= 0 && digit < radix && value <= base::kLastCodePoint) value = value * radix + digit;
  }
  return value;
}

}  // namespace

// One pass of recursive descent over the text.
class CJXQ_XMLParser {
 public:
  CJXQ_XMLParser(std::string_view text, bool keep_spaces) : rest_(text), keep_spaces_(keep_spaces) {}

  std::unique_ptr<CJXQ_XMLElement> ParseRoot() {
    // Each round stops behind a "<". A declaration there is skipped and the search goes on;
    // anything else is left to ParseElement, which returns null if no name follows, as in "</a>".
    // At the end of the text nothing matches, so the loop ends.
    do {
      SkipLiterals("<");
    } while (SkipDeclaration());
    return ParseElement(nullptr, 1);
  }

  size_t BytesLeft() const { return rest_.size(); }

 private:
  std::string_view Take(size_t count) {
    // The count may exceed what is left, even as npos: substr cuts it down, and callers get a
    // shorter or empty view.
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  std::string_view TakeWhile(auto belongs) {
    return Take(std::ranges::find_if_not(rest_, belongs) - rest_.begin());
  }
  bool Accept(std::string_view literal) {
    // Take is called for its effect. The literal must not be empty, or the answer is false.
    return rest_.starts_with(literal) && !Take(literal.size()).empty();
  }
  void SkipWhiteSpaces() { TakeWhile(IsSpace); }

  // Goes on behind `literal`, or to the end. A byte that breaks a match does not begin the next one,
  // so "--->" closes no comment.
  void SkipLiterals(std::string_view literal) {
    for (size_t matched = 0; matched < literal.size() && !rest_.empty();) {
      matched = Take(1)[0] == literal[matched] ? matched + 1 : 0;
    }
  }

  // Behind a "<": a processing instruction, a comment or a document type, if one stands here.
  bool SkipDeclaration() {
    if (Accept("?")) {
      SkipLiterals("?>");
    } else if (Accept("!--")) {
      SkipLiterals("-->");
    } else if (Accept("!")) {
      // The part in brackets may hold ">" of its own, as in "[<!ENTITY b 'c'>]", so it is skipped
      // up to "]" before the closing ">" is looked for.
      TakeWhile([](char c) { return c != '[' && c != '>'; });
      if (Accept("[")) SkipLiterals("]");
      SkipLiterals(">");
    } else {
      return false;
    }
    return true;
  }

  base::QualifiedName GetName() { return SplitQualifiedName(TakeWhile(ContinuesName)); }

  // One byte of text, or one reference.
  void ReadCharacter(Utf8Decoder& text) {
    const char byte = Take(1)[0];
    if (byte == '&') {
      const std::string_view near = rest_.substr(0, base::limits::kMaxXmlReferenceLength);
      // The search stops at the first byte that cannot belong to a reference, and looks no further
      // than the limit, so a run of "&" costs little for each. In "R&D & more" a space comes
      // before any ";", and both "&" remain text.
      if (const size_t end = near.find_first_of("; \t\r\n<&\"'"); end != near.npos && near[end] == ';') {
        text.AppendCodePoint(ReferenceValue(Take(end + 1).substr(0, end)));
        return;
      }
    }
    text.Input(byte);
  }

  CJXQ_WideString GetAttrValue() {
    // A value without quotes is empty and nothing is consumed. For "k=1" the "1" then ends the
    // attributes, and ParseElement gives the element up.
    if (!rest_.starts_with('"') && !rest_.starts_with('\'')) return {};
    const std::string_view quote = Take(1);
    Utf8Decoder value;
    while (!rest_.empty() && !Accept(quote)) ReadCharacter(value);
    return value.Take();
  }

  void ReadAttributes(CJXQ_XMLElement& element) {
    for (SkipWhiteSpaces(); !rest_.empty() && StartsName(rest_[0]); SkipWhiteSpaces()) {
      const base::QualifiedName name = GetName();
      SkipWhiteSpaces();
      if (!Accept("=")) return;
      SkipWhiteSpaces();
      // Repeated attributes are all kept, in their order, on which GetAttrValue relies.
      element.attributes_.push_back({name.prefix, name.local, GetAttrValue()});
    }
  }

  // Behind the "<" of a start tag.
  std::unique_ptr<CJXQ_XMLElement> ParseElement(const CJXQ_XMLElement* parent, int depth) {
    // Too deep: the rest of the text is thrown away. The name is then empty, this call returns
    // null, and each outer level finds nothing left and returns what it has.
    if (depth > base::limits::kMaxXmlDepth) Take(rest_.size());
    const base::QualifiedName name = GetName();
    if (name.local.empty()) return nullptr;

    auto element = std::make_unique<CJXQ_XMLElement>();
    // A plain pointer suffices: the parent owns this element, and stays at its address on the heap
    // while its list of children grows.
    element->parent_ = parent;
    element->prefix_ = name.prefix;
    element->tag_ = name.local;
    ReadAttributes(*element);

    // At the end of the text this is empty, and the unfinished element is kept. Any other byte but
    // ">" or "/" drops the element, and its parent reads on from there as content.
    const std::string_view closing = Take(1);
    if (closing == ">") {
      ReadContent(*element, depth);
    } else if (closing == "/") {
      Take(1);
    } else if (!closing.empty()) {
      return nullptr;
    }
    return element;
  }

  // Up to the end tag, whose name is not checked.
  void ReadContent(CJXQ_XMLElement& element, int depth) {
    // One decoder serves the whole stretch between child elements, so text on both sides of a
    // comment or CDATA section becomes one piece.
    Utf8Decoder text;
    const auto skip_spaces = [this] {
      if (!keep_spaces_) SkipWhiteSpaces();
    };
    skip_spaces();
    while (!rest_.empty()) {
      // The order of the tests matters: CDATA also begins with "!", and SkipDeclaration would
      // discard it.
      if (!Accept("<")) {
        ReadCharacter(text);
      } else if (Accept("/")) {
        GetName();
        SkipWhiteSpaces();
        Take(1);
        break;
      } else if (Accept("![CDATA[")) {
        // These bytes bypass ReadCharacter, so "<" and "&" stand for themselves. If "]]>" is
        // missing, all that is left is taken.
        for (const char byte : Take(rest_.find("]]>"))) text.Input(byte);
        Accept("]]>");
      } else if (SkipDeclaration()) {
        skip_spaces();
      } else {
        // The text goes in before the child is parsed, which keeps the children in document order.
        InsertContentSegment(element, text.Take());
        if (auto child = ParseElement(&element, depth + 1)) element.children_.emplace_back(std::move(child));
        skip_spaces();
      }
    }
    InsertContentSegment(element, text.Take());
  }

  void InsertContentSegment(CJXQ_XMLElement& element, CJXQ_WideString text) const {
    // Leading white space was skipped while reading, so the right end remains. Text of nothing but
    // spaces leaves no child.
    if (!keep_spaces_) text.TrimRightChars(u" \t\r\n");
    if (!text.empty()) element.children_.emplace_back(std::move(text));
  }

  std::string_view rest_;
  bool keep_spaces_;
};

base::QualifiedName SplitQualifiedName(std::string_view name) {
  const size_t colon = name.find(':');
  if (colon == name.npos) return {{}, name};
  return {name.substr(0, colon), name.substr(colon + 1)};
}

std::unique_ptr<CJXQ_XMLElement> CJXQ_XMLElement::Parse(std::string_view text, bool keep_spaces,
                                                        size_t* parsed_size) {
  CJXQ_XMLParser parser(text, keep_spaces);
  std::unique_ptr<CJXQ_XMLElement> root = parser.ParseRoot();
  if (parsed_size) *parsed_size = text.size() - parser.BytesLeft();
  return root;
}

CJXQ_ByteString CJXQ_XMLElement::GetTagName(bool qualified) const {
  if (!qualified || prefix_.empty()) return tag_;
  return prefix_ + ":" + tag_;
}

std::optional<CJXQ_WideString> CJXQ_XMLElement::GetAttrValue(std::string_view qualified_name) const {
  const auto [prefix, name] = SplitQualifiedName(qualified_name);
  // The first attribute that fits; if the text gave it twice, with its later value.
  const Attribute* found = nullptr;
  for (const Attribute& attribute : attributes_) {
    if (attribute.name != name) continue;
    // Once an attribute is found, its own prefix is the one wanted, so just a repetition can
    // replace it. With p:k='1', q:k='2' and p:k='3', asking for "k" finds the first, passes over
    // q:k and ends with '3'.
    const std::string_view wanted = found ? std::string_view(found->prefix) : prefix;
    if (attribute.prefix == wanted || (!found && prefix.empty())) found = &attribute;
  }
  return found ? std::optional(found->value) : std::nullopt;
}

std::optional<int> CJXQ_XMLElement::GetAttrInteger(std::string_view qualified_name) const {
  const std::optional<CJXQ_WideString> value = GetAttrValue(qualified_name);
  return value ? std::optional(value->GetInteger()) : std::nullopt;
}

const CJXQ_XMLElement* CJXQ_XMLElement::GetElement(int index) const {
  if (index < 0 || index >= CountChildren()) return nullptr;
  const auto* element = std::get_if<std::unique_ptr<CJXQ_XMLElement>>(&children_[index]);
  return element ? element->get() : nullptr;
}

CJXQ_WideString CJXQ_XMLElement::GetContent(int index) const {
  // GetElement rules out elements first, as std::get would throw on one. ReadContent never stores
  // a null element, so null from a valid index means text.
  if (index < 0 || index >= CountChildren() || GetElement(index)) return {};
  return std::get<CJXQ_WideString>(children_[index]);
}

bool CJXQ_XMLElement::Matches(std::string_view prefix, std::string_view tag) const {
  return tag_ == tag && (prefix.empty() || prefix_ == prefix);
}

int CJXQ_XMLElement::CountElements(std::string_view prefix, std::string_view tag) const {
  int count = 0;
  for (int i = 0; i < CountChildren(); ++i) {
    const CJXQ_XMLElement* child = GetElement(i);
    count += child && child->Matches(prefix, tag);
  }
  return count;
}

const CJXQ_XMLElement* CJXQ_XMLElement::GetElementByTag(std::string_view prefix, std::string_view tag,
                                                        int nth) const {
  for (int i = 0; i < CountChildren() && nth >= 0; ++i) {
    const CJXQ_XMLElement* child = GetElement(i);
    // nth counts down on matches alone, and the match that finds it at 0 is returned. A negative
    // nth ends the loop at once.
    if (child && child->Matches(prefix, tag) && nth-- == 0) return child;
  }
  return nullptr;
}
