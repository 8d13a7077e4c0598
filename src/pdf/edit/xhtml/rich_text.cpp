#include "pdf/edit/xhtml/rich_text.h"

#include <algorithm>

#include "base/css_values.h"
#include "base/markup.h"
#include "base/utf8.h"
#include "base/xml_reader.h"

namespace pdf {
namespace {

constexpr char16_t kNoBreakSpace = 0xA0;
constexpr std::string_view kAlignment = "text-align";

// ---- Reading ----

std::string_view StyleOfTag(std::string_view tag) {
  constexpr std::pair<std::string_view, std::string_view> kStyles[] = {
      {"b", "font-weight:bold"},
      {"strong", "font-weight:bold"},
      {"i", "font-style:italic"},
      {"em", "font-style:italic"},
      {"u", "text-decoration:underline"},
      {"s", "text-decoration:line-through"},
      {"strike", "text-decoration:line-through"},
      {"del", "text-decoration:line-through"},
      {"sup", "vertical-align:super"},
      {"sub", "vertical-align:sub"}};
  const auto* const found =
      std::ranges::find(kStyles, tag, &std::pair<std::string_view, std::string_view>::first);
  return found == std::end(kStyles) ? std::string_view() : found->second;
}

void AddDeclarations(std::string_view declarations, std::string& style) {
  style += declarations;
  if (!declarations.empty() && !declarations.ends_with(';')) style += ';';
}

std::string OwnStyleOf(const CJXQ_XMLElement& element) {
  std::string style;
  AddDeclarations(WideStringToUtf8(element.GetAttrValue("style").value_or(CJXQ_WideString())), style);
  return style;
}

class Reader {
 public:
  explicit Reader(const CJXQ_XMLElement& body) {
    rich_.body_style = OwnStyleOf(body);
    ReadContent(body, {});
  }
  RichText Take() { return std::move(rich_); }

 private:
  void ReadContent(const CJXQ_XMLElement& element, const std::string& style) {
    int own_style = -1;
    for (int i = 0; i < element.CountChildren(); ++i) {
      if (const CJXQ_XMLElement* const child = element.GetElement(i)) {
        ReadElement(*child, style);
        continue;
      }
      const std::u16string content = element.GetContent(i);
      if (!is_in_paragraph_ && std::ranges::all_of(content, IsMarkupBlank)) continue;
      if (own_style < 0) {
        own_style = static_cast<int>(rich_.styles.size());
        rich_.styles.push_back(style);
      }
      has_paragraph_ = true;
      for (const char16_t unit : content) Append(unit, own_style);
    }
  }

  void ReadElement(const CJXQ_XMLElement& element, const std::string& style_around) {
    const std::string tag = element.GetTagName();
    if (tag == "br") return BreakLine();
    std::string style = Inherit(style_around);
    AddDeclarations(StyleOfTag(tag), style);
    // Only whole paragraphs can be aligned.
    const bool is_block = tag == "p" || tag == "div";
    style += is_block ? OwnStyleOf(element) : WithoutDeclaration(kAlignment, OwnStyleOf(element));
    if (tag != "p") return ReadContent(element, style);
    if (has_paragraph_) BreakLine();
    has_paragraph_ = is_in_paragraph_ = true;
    ReadContent(element, style);
    is_in_paragraph_ = false;
  }

  // Every element gets a copy, which could fill the memory if a long style lies around thousands of them.
  std::string Inherit(const std::string& style_around) {
    if (style_around.size() > room_for_copies_) return {};
    room_for_copies_ -= style_around.size();
    return style_around;
  }

  void BreakLine() {
    rich_.text += u'\r';
    rich_.style_of.push_back(rich_.style_of.empty() ? 0 : rich_.style_of.back());
  }

  // Lines of the markup are no lines of the text, and indentation is none.
  void Append(char16_t unit, int style) {
    const bool is_markup_break = unit == u'\r' || unit == u'\n' || unit == u'\t';
    const bool is_blank = is_markup_break || unit == u' ';
    const bool is_superfluous = is_markup_break && (rich_.text.empty() || IsMarkupBlank(rich_.text.back()));
    if (!is_superfluous && !(is_blank && is_behind_markup_break_)) {
      rich_.text += is_markup_break ? u' ' : unit;
      rich_.style_of.push_back(style);
    }
    is_behind_markup_break_ = is_markup_break || (is_blank && is_behind_markup_break_);
  }

  RichText rich_;
  size_t room_for_copies_ = 4 << 20;  // in bytes
  bool has_paragraph_ = false, is_in_paragraph_ = false;
  bool is_behind_markup_break_ = false;
};

std::u16string StyleAttribute(std::string_view style) {
  if (style.empty()) return {};
  return u" style=\"" + EscapeMarkup(CJXQ_WideString::FromUTF8(style)) + u"\"";
}

}  // namespace

const std::string_view kRichTextHead =
    "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\" "
    "xmlns:xfa=\"http://www.xfa.org/schema/xfa-data/1.0/\" xfa:APIVersion=\"Acrobat:11.0.0\" "
    "xfa:spec=\" 2.0.2\"";

std::string WithoutDeclaration(std::string_view name, std::string_view style) {
  if (style.find(name) == style.npos) return std::string(style);
  std::string rest;
  for (const base::Declarations::Item& item : base::Declarations(style)) {
    if (item.name != name) rest.append(item.name).append(":").append(item.value).append(";");
  }
  return rest;
}

std::optional<RichText> ReadRichText(std::string_view markup) {
  const auto body = CJXQ_XMLElement::Parse(markup, /*keep_spaces=*/true);
  if (!body || body->GetTagName() != "body") return std::nullopt;
  return Reader(*body).Take();
}

std::u16string WriteRichText(const RichText& rich) {
  std::vector<std::u16string> spans;
  for (const std::string& style : rich.styles)
    spans.push_back(StyleAttribute(WithoutDeclaration(kAlignment, style)));

  std::u16string markup = CJXQ_WideString::FromUTF8(kRichTextHead) + StyleAttribute(rich.body_style) + u">";
  const std::u16string_view text = rich.text;
  for (size_t begin = 0; begin <= text.size();) {
    const size_t end = std::min(text.find_first_of(u"\r\n", begin), text.size());
    std::string paragraph;
    if (begin < end) {
      const std::string_view alignment =
          base::Declarations(rich.styles[rich.style_of[begin]]).Get(kAlignment);
      if (!alignment.empty()) paragraph.append(kAlignment).append(":").append(alignment);
    }
    markup += u"<p" + StyleAttribute(paragraph) + u">";
    for (size_t at = begin; at < end;) {
      const int style = rich.style_of[at];
      const std::u16string& span = spans[style];
      std::u16string letters;
      for (; at < end && (rich.style_of[at] == style || spans[rich.style_of[at]] == span); ++at) {
        // Of several blanks in a row, readers of XHTML show one.
        const bool is_lost = text[at] == u' ' && (at == begin || text[at - 1] == u' ');
        letters += is_lost ? kNoBreakSpace : text[at];
      }
      letters = EscapeMarkup(letters);
      markup += span.empty() ? letters : u"<span" + span + u">" + letters + u"</span>";
    }
    markup += u"</p>";
    begin = end + (text.substr(end).starts_with(u"\r\n") ? 2 : 1);
  }
  return markup + u"</body>";
}

}  // namespace pdf
