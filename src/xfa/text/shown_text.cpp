/*
 * Turns the contents of a node into paragraphs, made of spans that each have one look.
 * ReadShownText chooses the way: XHTML goes through RichTextReader, other text through
 * MakeShownText, which splits it at its line ends. Both ways start from the same look and
 * paragraph, read from the font and para of the node, and rich text changes these by its tags and
 * styles. The reader walks down the XML and hands the look on by value, while the paragraph being
 * built and the state of its blanks are shared by all its methods.
 */
#include "xfa/text/shown_text.h"

#include <algorithm>
#include <cmath>

#include "base/number_text.h"
#include "xfa/fields/field_data.h"
#include "xfa/model/document.h"
#include "xfa/xml/xml_tree.h"

namespace xfa {
namespace {

constexpr CJXQ_WideView kTextBlanks = u" \t\r\n";

// The result is a view into the argument and lasts no longer than that text does.
CJXQ_WideView TrimText(CJXQ_WideView text) {
  const size_t start = text.find_first_not_of(kTextBlanks);
  return start == text.npos ? CJXQ_WideView()
                            : text.substr(start, text.find_last_not_of(kTextBlanks) + 1 - start);
}

// "12pt", or a part of the font's size: "1.2em", "120%".
float ReadLength(CJXQ_WideView text, float font_size) {
  // In a font of 10 points, "1.2em" and "120%" both give 12.
  const XfaMeasurement length = XfaMeasurement::Parse(text);
  if (length.unit == XfaUnit::kEm) return length.value * font_size;
  if (length.unit == XfaUnit::kPercent) return length.value / 100 * font_size;
  return length.ToPoints();
}

// Without a font node the text is in Courier, with the defaults of CharLook for the rest.
CharLook LookOfFont(const CXFA_Node* font) {
  CharLook look{.typeface = u"Courier"};
  if (!font) return look;
  look.typeface = font->GetTextOrEmpty(XfaAttribute::kTypeface);
  look.size = font->GetPointsOrZero(XfaAttribute::kSize);
  look.bold = font->GetEnumOrUnknown(XfaAttribute::kWeight) == XfaEnum::kBold;
  look.italic = font->GetEnumOrUnknown(XfaAttribute::kPosture) == XfaEnum::kItalic;
  const auto rules = [&](XfaAttribute count, XfaAttribute period) {
    return TextRules{.count = static_cast<uint8_t>(std::clamp(font->GetIntegerOrZero(count), 0, 2)),
                     .by_word = font->GetEnumOrUnknown(period) == XfaEnum::kWord};
  };
  look.underline = rules(XfaAttribute::kUnderline, XfaAttribute::kUnderlinePeriod);
  look.line_through = rules(XfaAttribute::kLineThrough, XfaAttribute::kLineThroughPeriod);
  // Read before the size is scaled below, so "em" refers to the size that the font names.
  look.letter_spacing = ReadLength(font->GetTextOrEmpty(XfaAttribute::kLetterSpacing), look.size);
  look.baseline_shift = font->GetPointsOrZero(XfaAttribute::kBaselineShift);
  const auto scale = [&](XfaAttribute attribute) {
    const float percent = XfaMeasurement::Parse(font->GetTextOrEmpty(attribute)).value;
    // A value of zero or less means no scaling. Others are held between 1% and 1000%.
    return percent > 0 ? std::clamp(percent, 1.0f, 1000.0f) / 100 : 1;
  };
  // Higher letters are larger ones that have become narrower.
  const float height = scale(XfaAttribute::kFontVerticalScale);
  look.size *= height;
  // A font of 10 points with a vertical scale of 200% becomes one of 20 points at half the width:
  // twice as high, and as wide as before. At least 1, as rounding could give 0.
  look.horizontal_scale =
      std::max(1, static_cast<int>(std::lround(100 * scale(XfaAttribute::kFontHorizontalScale) / height)));
  CXFA_Node* const fill = font->FindChildByElement(XfaElement::kFill);
  look.color = CXFA_FillData(fill).GetFillColor(true);
  return look;
}

// Such as "after 1in left leader (dots page 12pt) 4.9in": each position may follow an alignment and a leader.
std::vector<TabStop> ReadTabStops(CJXQ_WideView text) {
  std::vector<TabStop> stops;
  TabStop next;
  bool is_in_leader = false;
  // One word is taken in each round, together with the character that ends it. A parenthesis at
  // the start gives an empty word, but it is removed too, so the loop moves on.
  while (!(text = TrimText(text)).empty()) {
    const size_t end = std::min(text.find_first_of(u" \t\r\n()"), text.size());
    const CJXQ_WideView word = text.substr(0, end);
    const char16_t behind = end < text.size() ? text[end] : u' ';
    text.remove_prefix(std::min(end + 1, text.size()));
    if (is_in_leader) {
      if (word == u"dots") next.leader = TabStop::Leader::kDots;
      if (word == u"rule") next.leader = TabStop::Leader::kRule;
      // Within a leader, a word that starts below "A" is taken for a length. In the example "page"
      // is passed over, and "12pt" is the step of the dots.
      if (next.leader == TabStop::Leader::kDots && !word.empty() && word[0] < u'A')
        next.leader_step = XfaMeasurement::Parse(word).ToPoints();
    } else if (word == u"center") {
      next.alignment = TabStop::Alignment::kCenter;
    } else if (word == u"right" || word == u"before" || word == u"decimal") {
      next.alignment = TabStop::Alignment::kRight;
    } else if (next.position = XfaMeasurement::Parse(word).ToPoints(); next.position > 0) {
      // The stop takes along the alignment and leader gathered so far, and the next one starts
      // with defaults. The example gives stops at 72 and 352.8 points, the second with dots.
      stops.push_back(std::exchange(next, {}));
    }
    // Seen only after the word has been handled: in "(dots page 12pt)" the last word still belongs
    // to the leader.
    if (behind == u'(') is_in_leader = true;
    if (behind == u')') is_in_leader = false;
  }
  // Sorted by position; stops at the same place keep the order of the text.
  std::ranges::stable_sort(stops, {}, &TabStop::position);
  return stops;
}

TextParagraph ParagraphOf(const CXFA_Node* para) {
  TextParagraph paragraph;
  if (!para) return paragraph;
  paragraph.alignment = para->GetEnumOrUnknown(XfaAttribute::kHAlign);
  paragraph.line_height = para->GetPointsOrZero(XfaAttribute::kLineHeight);
  paragraph.space_above = para->GetPointsOrZero(XfaAttribute::kSpaceAbove);
  paragraph.space_below = para->GetPointsOrZero(XfaAttribute::kSpaceBelow);
  paragraph.margin_left = para->GetPointsOrZero(XfaAttribute::kMarginLeft);
  paragraph.margin_right = para->GetPointsOrZero(XfaAttribute::kMarginRight);
  paragraph.first_indent = para->GetPointsOrZero(XfaAttribute::kTextIndent);
  paragraph.tab_stops = ReadTabStops(para->GetTextOrEmpty(XfaAttribute::kTabStops));
  // An interval of 0 keeps the default of TextParagraph.
  if (const float interval = para->GetPointsOrZero(XfaAttribute::kTabDefault); interval > 0)
    paragraph.tab_interval = interval;
  return paragraph;
}

const CXFA_Node* FindOwn(const CXFA_Node& owner, XfaElement element) {
  return owner.FindChildByElement(element);
}

// A caption without a font of its own has that of its field.
const CXFA_Node* FontOf(const CXFA_Node& owner) {
  const CXFA_Node* const font = FindOwn(owner, XfaElement::kFont);
  return font || !owner.Is(XfaElement::kCaption) || !owner.GetParent()
             ? font
             : FindOwn(*owner.GetParent(), XfaElement::kFont);
}

// ---- Rich text: the XHTML that forms may hold ----

void ApplyStyle(CJXQ_WideView style, CharLook& look, TextParagraph& paragraph) {
  // Declarations work in their order. "font-size:20pt;text-indent:1em" indents by 20 points; the
  // other way round, the indent comes from the size that held before.
  while (!style.empty()) {
    const CJXQ_WideView part = style.substr(0, style.find(u';'));
    // The last declaration may lack its semicolon, so no more is removed than there is.
    style.remove_prefix(std::min(part.size() + 1, style.size()));
    const size_t colon = part.find(u':');
    if (colon == part.npos) continue;
    const CJXQ_WideView name = TrimText(part.substr(0, colon));
    const CJXQ_WideView value = TrimText(part.substr(colon + 1));
    if (name == u"font-family") {
      CJXQ_WideView family = TrimText(value.substr(0, value.find(u',')));
      // Of several families only the first counts, without its quotes: "'Arial', serif" gives
      // Arial.
      if (family.size() > 1 && (family[0] == u'\'' || family[0] == u'"'))
        family = family.substr(1, family.size() - 2);
      look.typeface = family;
    } else if (name == u"font-size") {
      if (const float size = ReadLength(value, look.size); size > 0) look.size = size;
    } else if (name == u"font-weight") {
      // Other words and lower numbers switch bold off again, as "normal" does within a bold part.
      look.bold = value == u"bold" || WideStringToInt(value) >= 600;
    } else if (name == u"font-style") {
      look.italic = value == u"italic" || value == u"oblique";
    } else if (name == u"text-decoration") {
      // Both lines are set anew, so "none" ends an underline that came from outside.
      look.underline = {.count = value.find(u"underline") != value.npos};
      look.line_through = {.count = value.find(u"line-through") != value.npos};
    } else if (name == u"letter-spacing") {
      look.letter_spacing = ReadLength(value, look.size);
    } else if (name == u"vertical-align") {
      // The words "sub" and "super" are no lengths. They leave the shift as it is, such as one set
      // by the tag.
      if (value != u"sub" && value != u"super") look.baseline_shift = ReadLength(value, look.size);
    } else if (name == u"color") {
      if (value.starts_with(u'#') && value.size() == 7) {
        // Six digits move the first FF to the top, where it makes the color opaque: "#1A2b3C"
        // becomes 0xFF1A2B3C.
        look.color = 0xFF;
        for (const char16_t digit : value.substr(1)) {
          // The bit 0x20 makes a capital letter small. Decimal digits have it already.
          const char16_t lower = digit | 0x20;
          look.color = look.color << 4 | ((lower >= u'a' ? lower - u'a' + 10 : digit - u'0') & 0xF);
        }
      }
    } else if (name == u"text-align") {
      if (const XfaEnumInfo* const alignment = XfaFindEnumInfoByName(value))
        paragraph.alignment = alignment->value;
    } else if (name == u"line-height") {
      paragraph.line_height = ReadLength(value, look.size);
    } else if (name == u"margin-top") {
      paragraph.space_above = ReadLength(value, look.size);
    } else if (name == u"margin-bottom") {
      paragraph.space_below = ReadLength(value, look.size);
    } else if (name == u"margin-left") {
      paragraph.margin_left = ReadLength(value, look.size);
    } else if (name == u"margin-right") {
      paragraph.margin_right = ReadLength(value, look.size);
    } else if (name == u"text-indent") {
      paragraph.first_indent = ReadLength(value, look.size);
    } else if (name == u"xfa-font-horizontal-scale") {
      // The plain number is wanted here. ReadLength would make a percentage into a part of the
      // font's size.
      if (const float scale = XfaMeasurement::Parse(value).value; scale > 0)
        look.horizontal_scale = static_cast<int>(std::clamp(scale, 1.0f, 1000.0f));
    } else if (name == u"tab-stops" || name == u"xfa-tab-stops") {
      paragraph.tab_stops = ReadTabStops(value);
    } else if (name == u"tab-interval") {
      if (const float interval = ReadLength(value, look.size); interval > 0)
        paragraph.tab_interval = interval;
    }
  }
}

// Reads one body, once: Read gives its paragraphs away at the end. Text is gathered in the current
// paragraph until a block begins or ends.
class RichTextReader {
 public:
  RichTextReader(const CXFA_Node& owner, TextParagraph plain) : owner_(owner), current_(std::move(plain)) {}

  std::vector<TextParagraph> Read(const CFDE_XMLNode& body, const CharLook& look) {
    ReadChildren(body, look, current_, false);
    EndParagraph(current_);
    return std::move(paragraphs_);
  }

 private:
  void EndParagraph(const TextParagraph& next) {
    // A line end that ends the paragraph too makes no line of its own.
    if (has_text_ && !current_.spans.empty() && current_.spans.back().text.ends_with(u'\n'))
      current_.spans.back().text.pop_back();
    // Only a paragraph with text is kept, so that blanks between two blocks of the source do not
    // make an empty line.
    if (has_text_) paragraphs_.push_back(std::move(current_));
    current_ = next;
    current_.spans.clear();
    has_text_ = false;
  }

  // With `keeps_blanks` the text is a run of blanks, at any of which a line may end.
  void AddText(CJXQ_WideView text, const CharLook& look, bool keeps_blanks) {
    // A blank that may not break is kept as it is in normal text, and does not merge with its
    // neighbours. In a run of blanks it becomes an ordinary space.
    constexpr char16_t kNoBreakSpace = 0xA0;
    CJXQ_WideString shown;
    for (char16_t unit : text) {
      if (keeps_blanks && unit == kNoBreakSpace) unit = u' ';
      const bool is_line_end = unit == u'\u2028' || unit == u'\u2029';
      if (is_line_end) unit = u'\n';
      const bool is_blank = !is_line_end && kTextBlanks.find(unit) != kTextBlanks.npos;
      // Blanks in a row shrink to the first, and those at the start of a paragraph vanish: "a", a
      // line end, two spaces and "b" become "a b".
      if (is_blank && !keeps_blanks && (ends_with_blank_ || !has_text_)) continue;
      shown += is_blank && !keeps_blanks ? u' ' : unit;
      ends_with_blank_ = is_blank || is_line_end;
      has_text_ = true;
    }
    if (shown.empty()) return;
    // Text with the same look goes on in the same span, whichever elements it comes from. So the
    // empty span at the start of a "p" takes up the first text.
    if (!current_.spans.empty() && current_.spans.back().look == look) {
      current_.spans.back().text.append(shown);
    } else {
      current_.spans.push_back({std::move(shown), look});
    }
  }

  void ReadChildren(const CFDE_XMLNode& parent, const CharLook& look, const TextParagraph& paragraph,
                    bool keeps_blanks) {
    for (CFDE_XMLNode* node = parent.GetFirstChild(); node; node = node->GetNextSibling()) {
      if (const CFDE_XMLText* const text = node->AsText()) AddText(text->GetText(), look, keeps_blanks);
      if (const CFDE_XMLElement* const element = node->AsElement())
        ReadElement(*element, look, paragraph, keeps_blanks);
    }
  }

  // The look is a copy: what an element changes in it holds for its contents, and ends with it.
  void ReadElement(const CFDE_XMLElement& element, CharLook look, const TextParagraph& around,
                   bool keeps_blanks) {
    const CJXQ_WideView tag = element.GetLocalTagName();
    const CJXQ_WideString style = element.GetString(u"style");
    TextParagraph paragraph = around;
    paragraph.spans.clear();
    if (tag == u"b") look.bold = true;
    if (tag == u"i") look.italic = true;
    if (tag == u"u") look.underline = {.count = 1};
    if (tag == u"a") {
      constexpr Color kLinkBlue = 0xFF0000FF;
      look.underline = {.count = 1};
      look.color = kLinkBlue;
    }
    if (tag == u"sub" || tag == u"sup") {
      // The shift is taken from the full size, before that shrinks. At 10 points "sup" rises by 3
      // and is set at 6.6 points.
      look.baseline_shift = look.size * (tag == u"sub" ? -0.15f : 0.3f);
      look.size *= 0.66f;
    }
    // Comes after the tags, so a style overrides what its tag has set: a "b" with a normal weight
    // is not bold.
    ApplyStyle(style, look, paragraph);
    if (tag == u"br") {
      // Passed as text that keeps its blanks, or the line end would become a space or vanish.
      AddText(u"\n", look, true);
      ends_with_blank_ = true;
      return;
    }
    const bool is_block = tag == u"p" || tag == u"div" || tag == u"li";
    if (is_block) {
      // Whatever came before the block without one of its own becomes a paragraph first.
      EndParagraph(paragraph);
      has_text_ = tag == u"p";  // an empty one is an empty line
      ends_with_blank_ = true;
      // Has no text, but gives the empty line its font and size.
      if (has_text_) current_.spans.push_back({u"", look});
    }
    // An embedded value takes the place of whatever the element itself contains.
    if (const CJXQ_WideString embedded = element.GetString(u"xfa:embed"); !embedded.empty()) {
      AddText(EmbeddedValue(embedded), look, true);
    } else if (const size_t tabs = style.find(u"xfa-tab-count:"); tabs != style.npos) {
      // It holds blanks too, for readers that know no tabs.
      constexpr int kMaxTabs = 100;
      // The number stands behind the colon that follows the name. At least one tab is made, and at
      // most 100, whatever the style asks for.
      const int count = WideStringToInt(CJXQ_WideView(style).substr(style.find(u':', tabs) + 1));
      AddText(CJXQ_WideString(std::u16string(std::clamp(count, 1, kMaxTabs), u'\t')), look, true);
    } else {
      ReadChildren(element, look, paragraph, keeps_blanks || style.find(u"xfa-spacerun:yes") != style.npos);
    }
    if (is_block) EndParagraph(around);
  }

  // A field in the middle of a text.
  CJXQ_WideString EmbeddedValue(CJXQ_WideView reference) const {
    // Only references by id, such as "#total", are followed; others give no text.
    if (!reference.starts_with(u'#')) return {};
    // Each page has its own copy of what all of them show: the nearest one is meant.
    CXFA_Node* field = nullptr;
    for (CXFA_Node* around = owner_.GetParent(); around && !field; around = around->GetParent())
      field = XfaDocument::FindNodeById(around, reference.substr(1));
    // An id that is not found, or belongs to something other than a field, gives an empty text
    // too.
    return field && field->Is(XfaElement::kField) ? CXFA_FieldData(*field).GetValue(ValueKind::kDisplay)
                                                  : CJXQ_WideString();
  }

  // The place in the tree from which embedded fields are looked up. It must outlive the reader.
  const CXFA_Node& owner_;
  std::vector<TextParagraph> paragraphs_;
  TextParagraph current_;
  // Whether the current paragraph is to be kept when it ends.
  bool has_text_ = false;
  // True at the start and after a line end as well, since blanks are dropped there too.
  bool ends_with_blank_ = true;
};

XfaEnum VerticalAlignment(const CXFA_Node* para) {
  return para ? para->GetEnumOrUnknown(XfaAttribute::kVAlign) : XfaEnum::kTop;
}

}  // namespace

bool ShownText::IsEmpty() const {
  // No paragraphs at all count as empty, and so do several empty lines.
  return std::ranges::all_of(paragraphs, [](const TextParagraph& paragraph) {
    return std::ranges::all_of(paragraph.spans, [](const TextSpan& span) { return span.text.empty(); });
  });
}

ShownText MakeShownText(const CXFA_Node& owner, CJXQ_WideView text) {
  const CXFA_Node* const para = FindOwn(owner, XfaElement::kPara);
  const CharLook look = LookOfFont(FontOf(owner));
  ShownText shown{.paragraphs = {}, .vertical_alignment = VerticalAlignment(para)};
  bool goes_on = true;
  // Runs at least once, so an empty text still gives a paragraph with the look of its owner. "a",
  // a line end and nothing more gives two, the second one empty.
  while (goes_on) {
    const size_t end = std::min(text.find_first_of(u"\r\n\u2028\u2029"), text.size());
    TextParagraph paragraph = ParagraphOf(para);
    paragraph.spans.push_back({CJXQ_WideString(text.substr(0, end)), look});
    shown.paragraphs.push_back(std::move(paragraph));
    goes_on = end < text.size();
    text.remove_prefix(end);
    // A carriage return with a line feed is one line end, not two, which would put an empty line
    // in between.
    text.remove_prefix(text.starts_with(u"\r\n") ? 2 : goes_on ? 1 : 0);
  }
  return shown;
}

ShownText ReadShownText(const CXFA_Node& owner) {
  const CXFA_Node* const value = FindOwn(owner, XfaElement::kValue);
  CXFA_Node* const content = value ? value->GetFirstChild() : nullptr;
  // Without contents there is not even an empty paragraph, unlike with MakeShownText.
  if (!content) return {};
  const CXFA_Node* const rich = content->FindChildByElement(XfaElement::kXhtmlNode);
  const CFDE_XMLNode* xml = rich ? rich->GetXmlNode() : nullptr;
  // Rich text that only shows the values of fields has no text of its own, and so no node for it.
  const bool is_rich = rich || (content->Is(XfaElement::kExData) && !content->GetFirstChild() &&
                                content->GetTextOrEmpty(XfaAttribute::kContentType) == u"text/html");
  if (!xml && is_rich) xml = content->GetXmlNode();
  // Also the way for rich text that has no XML: its contents are then shown as plain text.
  if (!xml) return MakeShownText(owner, content->GetContentText());
  const CXFA_Node* const para = FindOwn(owner, XfaElement::kPara);
  return {.paragraphs = RichTextReader(owner, ParagraphOf(para)).Read(*xml, LookOfFont(FontOf(owner))),
          .vertical_alignment = VerticalAlignment(para)};
}

}  // namespace xfa
