#include "editors/clipboard/section_xml.h"

#include <tinyxml.h>

#include <array>
#include <charconv>
#include <cmath>

#include "base/numbers.h"
#include "base/utf8.h"
#include "editors/clipboard/html_envelope.h"
#include "editors/clipboard/rich_paste.h"
#include "editors/html_paste/style_values.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"

namespace {

constexpr std::string_view kBlank = "&#32;";  // as text, so that no reader drops blanks
constexpr uint32_t kRgb = 0xFFFFFF;
constexpr char kEndsParagraph[] = "endsparagraph";  // of a line; other readers pass over it

void ReplaceAllOccurrences(std::string& text, std::string_view pattern, std::string_view replacement) {
  std::string replaced;
  size_t from = 0;
  for (size_t at; (at = text.find(pattern, from)) != text.npos; from = at + pattern.size())
    replaced.append(text, from, at - from).append(replacement);
  text = replaced.append(text, from);
}

// ---- Writing ----

void SetNumber(TiXmlElement& element, const char* name, float value, int decimals) {
  element.SetAttribute(name, Utf16ToUtf8String(editors::FixedText(value, decimals)).c_str());
}
void SetInteger(TiXmlElement& element, const char* name, int64_t value) {
  element.SetAttribute(name, std::to_string(value).c_str());
}

TiXmlElement& AddElement(TiXmlNode& parent, const char* name, std::string_view text = {}) {
  TiXmlNode* const element = parent.LinkEndChild(new TiXmlElement(name));
  if (!text.empty()) element->LinkEndChild(new TiXmlText(std::string(text).c_str()));
  return *element->ToElement();
}

TiXmlElement& AddLine(TiXmlElement& lines, std::span<const CJXQPVT_Word> words, CPWL_FontMap& fonts) {
  TiXmlElement& line = AddElement(lines, "line");
  const auto runs = editors::RunsOf(words, [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    constexpr float kSameSize = 0.1f;
    return std::abs(a.props.font_size - b.props.font_size) < kSameSize && a.font_index == b.font_index &&
           a.props.fill_color == b.props.fill_color;
  });
  for (const auto& run : runs) {
    std::u16string units;
    for (const CJXQPVT_Word& word : run) units += word.character;
    std::string text = Utf16ToUtf8String(units);
    if (text.empty()) continue;
    ReplaceAllOccurrences(text, " ", kBlank);
    const pdf::FontPtr font = fonts.GetFontByIndex(run.front().font_index);
    std::string name = font ? Utf16ToUtf8String(font->GetDisplayFontName()) : std::string();
    if (name.empty()) name = "SimSun";
    TiXmlElement& element = AddElement(line, "words", text);
    SetNumber(element, "fontsize", run.front().props.font_size, 1);
    SetInteger(element, "color", run.front().props.fill_color & kRgb);
    element.SetAttribute("fontname", name.c_str());
  }
  return line;
}

void AddLines(TiXmlElement& parent, std::span<const CJXQPVT_Word> words, CPWL_FontMap& fonts) {
  if (words.empty()) return;
  TiXmlElement& lines = AddElement(parent, "lines");
  while (!words.empty()) {
    size_t end = 0;
    while (end < words.size() && !pdf::IsBreakWord(words[end])) ++end;
    TiXmlElement& line = AddLine(lines, words.first(end), fonts);
    const auto skip_break = [&](std::u16string_view units) {
      const bool is_there = end + 1 < words.size() && words[end].character == units[0];
      if (is_there) end += 2;
      return is_there;
    };
    skip_break(pdf::kLineEnd);
    if (skip_break(pdf::kParagraphEnd)) SetInteger(line, kEndsParagraph, 1);
    words = words.subspan(end);
  }
}

struct PointRow {
  const char *x, *y;
  CJXQ_PointF CJXQPDF_FreeTextProps::*point;
};
constexpr PointRow kPoints[] = {{"startx", "starty", &CJXQPDF_FreeTextProps::arrow_point},
                                {"kneex", "kneey", &CJXQPDF_FreeTextProps::knee_point},
                                {"endx", "endy", &CJXQPDF_FreeTextProps::attach_point}};

struct NameRow {
  const char* name;
  std::u16string CJXQPDF_FreeTextProps::*text;
};
constexpr NameRow kNames[] = {{"font", &CJXQPDF_FreeTextProps::font_name},
                              {"lineet", &CJXQPDF_FreeTextProps::line_ending},
                              {"subject", &CJXQPDF_FreeTextProps::subject}};

void AddProperties(TiXmlElement& parent, const CJXQPDF_FreeTextProps& props) {
  TiXmlElement& element = AddElement(parent, "property", "1");
  SetInteger(element, "bm", props.flags);
  SetNumber(element, "linewidth", props.border_width, 1);
  SetInteger(element, "fcolor", props.fill_color & kRgb);
  SetInteger(element, "scolor", props.text_color & kRgb);
  SetInteger(element, "tcolor", props.text_color & kRgb);
  SetInteger(element, "intensity", props.border_effect);
  SetInteger(element, "opacity", props.opacity);
  SetNumber(element, "fontsize", props.font_size, 1);
  for (const PointRow& row : kPoints) {
    SetNumber(element, row.x, (props.*row.point).x, 2);
    SetNumber(element, row.y, (props.*row.point).y, 2);
  }
  SetNumber(element, "rotate", props.rotation, 1);
  SetInteger(element, "endi", props.ending_index);
  std::string dashes;
  for (const int dash : props.dash) dashes += (dashes.empty() ? "" : " ") + std::to_string(dash);
  if (!dashes.empty()) element.SetAttribute("dashs", dashes.c_str());
  for (const NameRow& row : kNames) {
    const std::string name = Utf16ToUtf8String(props.*row.text);
    if (!name.empty()) element.SetAttribute(row.name, name.c_str());
  }
}

// ---- Reading ----

// The parser calls itself for each level.
bool IsShallow(std::string_view xml) {
  constexpr int kMaxLevels = 64;
  int levels = 0;
  for (size_t at = 0; (at = xml.find('<', at)) != xml.npos; ++at) {
    const bool is_end = xml.substr(at + 1).starts_with('/');
    levels += is_end ? -1 : 1;
    const size_t end = xml.find('>', at);
    if (end == xml.npos) break;
    if (!is_end && (xml[end - 1] == '/' || xml[at + 1] == '?' || xml[at + 1] == '!')) --levels;
    if (levels > kMaxLevels) return false;
  }
  return true;
}

// What it has read so far, and whether all of it was sound.
class Reader {
 public:
  float Number(const TiXmlElement& element, const char* name, float least, float most) {
    const char* const text = element.Attribute(name);
    const std::string_view digits = text ? text : "";
    float value = 0;
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    if (read.ec != std::errc() || !(value >= least && value <= most)) sound_ = false;
    return sound_ ? value : least;
  }
  int64_t Integer(std::string_view text, int64_t least, int64_t most) {
    int64_t value = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), value);
    if (read.ec != std::errc() || value < least || value > most) sound_ = false;
    return sound_ ? value : least;
  }
  int64_t Integer(const TiXmlElement& element, const char* name, int64_t least, int64_t most) {
    const char* const text = element.Attribute(name);
    return Integer(std::string_view(text ? text : ""), least, most);
  }
  uint32_t Color(const TiXmlElement& element, const char* name) {
    constexpr int64_t kMaxArgb = 0xFFFFFFFF;
    return static_cast<uint32_t>(Integer(element, name, INT32_MIN, kMaxArgb)) & kRgb;
  }
  static std::u16string Name(const TiXmlElement& element, const char* name) {
    const char* const text = element.Attribute(name);
    return text ? std::u16string(std::u16string_view(CJXQ_WideString::FromUTF8(text))) : std::u16string();
  }
  static std::string_view Text(const TiXmlElement& element) {
    const char* const text = element.GetText();
    return text ? text : "";
  }
  bool IsSound() const { return sound_; }

 private:
  bool sound_ = true;
};

constexpr float kMostCoordinate = 1e6f, kMostFontSize = 2000;

void ReadProperties(const TiXmlElement& element, Reader& reader, CJXQPDF_FreeTextProps& props) {
  constexpr int kMaxByte = 255;
  props.flags = static_cast<uint32_t>(reader.Integer(element, "bm", INT32_MIN, UINT32_MAX));
  props.border_width = reader.Number(element, "linewidth", 0, 1000);
  props.fill_color = reader.Color(element, "fcolor");
  props.text_color = reader.Color(element, "scolor");
  reader.Color(element, "tcolor");
  props.border_effect = static_cast<uint8_t>(reader.Integer(element, "intensity", 0, kMaxByte));
  props.opacity = static_cast<uint8_t>(reader.Integer(element, "opacity", 0, kMaxByte));
  props.font_size = reader.Number(element, "fontsize", 0, kMostFontSize);
  for (const PointRow& row : kPoints) {
    (props.*row.point) = {reader.Number(element, row.x, -kMostCoordinate, kMostCoordinate),
                          reader.Number(element, row.y, -kMostCoordinate, kMostCoordinate)};
  }
  props.rotation = reader.Number(element, "rotate", -3600, 3600);
  props.ending_index = static_cast<int>(reader.Integer(element, "endi", INT32_MIN, INT32_MAX));
  const char* const written = element.Attribute("dashs");
  constexpr size_t kMaxDashes = 100;
  for (std::string_view dashes = written ? written : ""; !dashes.empty() && props.dash.size() < kMaxDashes;) {
    const size_t end = std::min(dashes.find(' '), dashes.size());
    props.dash.push_back(base::ToIntClamped(editors::ReadNumber(dashes.substr(0, end))));
    dashes.remove_prefix(std::min(end + 1, dashes.size()));
  }
  for (const NameRow& row : kNames) props.*row.text = Reader::Name(element, row.name);
}

int CountChildren(const TiXmlElement* parent, const char* name) {
  int count = 0;
  for (const TiXmlElement* child = parent ? parent->FirstChildElement(name) : nullptr; child;
       child = child->NextSiblingElement(name)) {
    ++count;
  }
  return count;
}

// Another program does not say where paragraphs end. They have alignments, though: if those are as many as
// the lines, each line is a paragraph.
void ReadLines(const TiXmlElement& lines, int paragraphs, Reader& reader, CPWL_FontMap& fonts,
               std::vector<CJXQPVT_Word>& words) {
  const bool are_paragraphs = CountChildren(&lines, "line") == paragraphs;
  for (const TiXmlElement* line = lines.FirstChildElement("line"); line;
       line = line->NextSiblingElement("line")) {
    editors::RichText text;
    for (const TiXmlElement* run = line->FirstChildElement("words"); run;
         run = run->NextSiblingElement("words")) {
      std::string utf8(Reader::Text(*run));
      ReplaceAllOccurrences(utf8, kBlank, " ");
      text.runs.push_back({.font_family = Reader::Name(*run, "fontname"),
                           .color = reader.Color(*run, "color") | 0xFF000000,
                           .font_size = reader.Number(*run, "fontsize", 0, kMostFontSize),
                           .text = CJXQ_WideString::FromUTF8(utf8)});
    }
    const std::vector<CJXQPVT_Word> read = editors::WordsOfRichText(text, {}, fonts);
    words.insert(words.end(), read.begin(), read.end());
    pdf::AppendBreak(words, pdf::kLineEnd);
    if (line->Attribute(kEndsParagraph) || (are_paragraphs && line->NextSiblingElement("line")))
      pdf::AppendBreak(words, pdf::kParagraphEnd);
  }
}

}  // namespace

std::string WriteSectionClipXml(std::span<const SectionClipRecord> records, CPWL_FontMap& fonts) {
  if (records.empty()) return {};
  TiXmlDocument document;
  document.LinkEndChild(new TiXmlDeclaration("1.0", "UTF-8", ""));
  TiXmlElement& data = AddElement(document, "data");
  SetInteger(data, "n", static_cast<int64_t>(records.size()));
  for (const SectionClipRecord& record : records) {
    if (!record.IsFreeText()) continue;
    TiXmlElement& annot = AddElement(data, "Annot");
    AddLines(annot, record.content.words, fonts);
    if (!record.content.lines.empty()) {
      TiXmlElement& lines = AddElement(annot, "lineprop");
      for (const CJXQPVT_LineProps& line : record.content.lines) {
        TiXmlElement& prop = AddElement(lines, "prop", "1");
        SetNumber(prop, "indent", line.indent, 2);
        SetNumber(prop, "leading", line.spacing, 2);
        SetNumber(prop, "offset", line.offset, 2);
      }
    }
    TiXmlElement& rect = AddElement(annot, "rect", "1");
    SetNumber(rect, "width", record.rect.Width(), 2);
    SetNumber(rect, "height", record.rect.Height(), 2);
    if (!record.content.paragraphs.empty()) {
      TiXmlElement& align = AddElement(annot, "align");
      for (const CJXQPVT_SecProps& paragraph : record.content.paragraphs)
        AddElement(align, "item", std::to_string(static_cast<int>(paragraph.alignment)));
    }
    AddElement(annot, "type", std::to_string(static_cast<int>(record.kind)));
    AddProperties(annot, record.properties);
    if (!record.intent.empty()) AddElement(annot, "it", record.intent);
    TiXmlElement& rotate =
        AddElement(annot, "rotate", Utf16ToUtf8String(editors::FixedText(record.angle, 6)));
    SetInteger(rotate, "v", record.page_rotation);
  }
  TiXmlPrinter printer;
  printer.SetIndent("    ");
  document.Accept(&printer);
  return printer.CStr();
}

std::optional<SectionClipRecord> ReadSectionClipXml(std::string_view xml, CPWL_FontMap& fonts) {
  constexpr size_t kMaxXml = 16 << 20;
  if (xml.size() > kMaxXml || !IsShallow(xml)) return {};
  TiXmlDocument document;
  document.Parse(std::string(xml).c_str(), nullptr, TIXML_ENCODING_UTF8);
  const TiXmlElement* const data = document.RootElement();
  if (document.Error() || !data || data->ValueStr() != "data") return {};

  SectionClipRecord note{.kind = SectionClipRecord::Kind::Note};
  editors::SectionContent& content = note.content;
  Reader reader;
  for (const TiXmlElement* annot = data->FirstChildElement("Annot"); annot;
       annot = annot->NextSiblingElement("Annot")) {
    for (const TiXmlElement* part = annot->FirstChildElement(); part; part = part->NextSiblingElement()) {
      const std::string_view name = part->ValueStr();
      if (name == "property") {
        ReadProperties(*part, reader, note.properties);
      } else if (name == "it") {
        note.intent = Reader::Text(*part);
      } else if (name == "rect") {
        note.rect = {0, reader.Number(*part, "width", 0, kMostCoordinate),
                     -reader.Number(*part, "height", 0, kMostCoordinate), 0};
      } else if (name == "lines") {
        if (!content.words.empty())
          pdf::AppendBreak(content.words, pdf::kParagraphEnd);  // behind the note before
        ReadLines(*part, CountChildren(annot->FirstChildElement("align"), "item"), reader, fonts,
                  content.words);
      } else if (name == "lineprop") {
        for (const TiXmlElement* prop = part->FirstChildElement(); prop; prop = prop->NextSiblingElement()) {
          content.lines.push_back(
              {.indent = reader.Number(*prop, "indent", -kMostCoordinate, kMostCoordinate),
               .spacing = reader.Number(*prop, "leading", -1000, 1000),
               .offset = reader.Number(*prop, "offset", -kMostCoordinate, kMostCoordinate)});
        }
      } else if (name == "align") {
        for (const TiXmlElement* item = part->FirstChildElement("item"); item;
             item = item->NextSiblingElement("item")) {
          constexpr auto kLast = static_cast<int64_t>(pdf::TextAlignment::Distribute);
          const int64_t alignment = reader.Integer(Reader::Text(*item), 0, kLast);
          content.paragraphs.push_back({.alignment = static_cast<pdf::TextAlignment>(alignment)});
        }
      }
    }
  }
  if (!reader.IsSound()) return {};
  if (content.paragraphs.empty()) content.paragraphs.emplace_back();
  if (content.lines.empty()) content.lines.emplace_back();
  if (note.properties.opacity != 255) {
    for (CJXQPVT_Word& word : content.words)
      word.props.fill_color = (word.props.fill_color & kRgb) | static_cast<uint32_t>(note.properties.opacity)
                                                                   << 24;
  }
  return note;
}
