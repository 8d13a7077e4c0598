#include "pdf/annot/free_text/free_text_appearance.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/line_endings.h"
#include "pdf/annot/free_text/callout.h"
#include "pdf/annot/free_text/rich_content.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/canvas.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/fonts/field_font_map.h"
#include "pdf/form/model/default_appearance.h"

namespace pdf {
namespace {

constexpr float kNoBorder = 0x1p-23f;
constexpr float kUsualFontSize = 12;

// Fonts that notes are often set in, and that hardly any document brings along: how wide they are against the
// standard font that stands in for them, where the first baseline lies below the top of the box, and how far
// lines are apart, in font sizes.
struct FamilyMetrics {
  std::string_view name;
  int width;  // per cent
  float first_baseline, leading;
};
constexpr FamilyMetrics kFamilies[] = {
    {"comic", 106, 0.8f, 1.275f}, {"verdana", 115, 1, 1.215f}, {"calibri", 90, 0.95f, 1.22f}};
constexpr FamilyMetrics kOtherFamilies{"", 100, 0.92f, 1.15f};

struct CharacterLook {
  std::string family;
  float size = 0;
  uint32_t color = 0xFF000000;
  bool bold = false, italic = false, underline = false, line_through = false;

  bool operator==(const CharacterLook&) const = default;
};

struct StyledText {
  std::u16string text;
  std::vector<CharacterLook> looks;  // one for each unit
  TextAlignment alignment = TextAlignment::Left;
};

std::string LowerCase(std::string_view text) {
  CJXQ_ByteString lower(text);
  lower.MakeLower();
  return lower;
}

const FamilyMetrics& MetricsOf(const std::string& family) {
  const std::string name = LowerCase(family);
  const auto* const known = std::ranges::find_if(
      kFamilies, [&](const FamilyMetrics& metrics) { return name.find(metrics.name) != name.npos; });
  return known == std::end(kFamilies) ? kOtherFamilies : *known;
}

// The standard font that comes nearest to a family.
std::string_view StandardFontFor(const CharacterLook& look) {
  const std::string name = LowerCase(look.family);
  const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
  const bool is_bold = look.bold || has("bold"), is_italic = look.italic || has("italic") || has("oblique");
  const auto choose = [&](std::string_view plain, std::string_view bold, std::string_view italic,
                          std::string_view both) {
    return is_bold && is_italic ? both : is_bold ? bold : is_italic ? italic : plain;
  };
  if (has("cour") || has("mono") || has("consolas"))
    return choose("Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique");
  const bool has_serifs = has("times") || has("tiro") || has("roman") || has("georgia") || has("simsun") ||
                          has("cambria") || has("garamond");
  return has_serifs ? choose("Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic")
                    : choose("Helvetica", "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique");
}

TextAlignment AlignmentOf(const CJXQPDF_Annot& annot, const DefaultStyle& style) {
  const int quadding = annot.GetDict().GetIntegerFor("Q");
  if (quadding == 1 || style.text_align == "center") return TextAlignment::Centre;
  return quadding == 2 || style.text_align == "right" ? TextAlignment::Right : TextAlignment::Left;
}

uint32_t ArgbOf(const DeviceColor& color) {
  const DeviceColor rgb = ConvertColorType(color, DAColorType::Rgb);
  uint32_t argb = 0xFF;
  for (int i = 0; i < 3; ++i)
    argb = argb << 8 | static_cast<uint32_t>(std::clamp(rgb.components[i], 0.0f, 1.0f) * 255 + 0.5f);
  return color.type == DAColorType::None ? 0xFF000000 : argb;
}

bool IsBlank(char16_t unit) { return unit <= u' ' || unit == 0xA0; }

// "DS" goes before "DA", which other programs often leave as it was first, and "RC" before both. That must
// say the same as "Contents", though: some programs change only those.
StyledText StyledTextOf(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary& entries = annot.GetDict();
  const CJXQPDF_DAString appearance(entries.GetStringFor("DA"));
  const DAFont font = appearance.DAStringGetFont();
  const DefaultStyle style = ParseDefaultStyle(entries.GetStringFor("DS"));
  const CharacterLook look{
      .family = style.font_name.empty() ? std::string(font.key) : style.font_name,
      .size = style.font_size > 0 ? style.font_size
              : font.size > 0     ? font.size
                                  : kUsualFontSize,
      .color = style.color ? 0xFF000000 | *style.color : ArgbOf(appearance.DAStringGetColor(DAPaint::Fill))};
  StyledText styled{.text = FreeTextContentsOf(annot), .looks = {}, .alignment = AlignmentOf(annot, style)};
  styled.looks.assign(styled.text.size(), look);

  const auto rich = ReadRichContent(WideStringToUtf8(entries.GetUnicodeTextFor("RC")));
  if (!rich) return styled;
  std::vector<CharacterLook> looks = styled.looks;
  size_t at = 0;
  for (const RichCharStyle& character : *rich) {
    if (IsBlank(character.character)) continue;
    while (at < styled.text.size() && IsBlank(styled.text[at])) ++at;
    if (at == styled.text.size() || styled.text[at] != character.character) return styled;
    CharacterLook& own = looks[at++];
    if (!character.font_family.empty()) own.family = WideStringToUtf8(character.font_family);
    own.size = character.font_size;
    if (character.color != 0) own.color = character.color;
    own.bold = character.bold;
    own.italic = character.italic;
    own.underline = character.underline;
    own.line_through = character.line_through;
  }
  // Blanks look like what stands before them.
  for (size_t i = 0; i < at; ++i) {
    if (i > 0 && IsBlank(styled.text[i])) looks[i] = looks[i - 1];
  }
  for (; at < styled.text.size(); ++at) {
    if (!IsBlank(styled.text[at])) return styled;
  }
  styled.looks = std::move(looks);
  return styled;
}

// The font that "DA" names may be embedded somewhere; all others are standard fonts.
int FontIndexOf(CBA_FontMap& fonts, const CharacterLook& look, std::string_view default_key) {
  const FontPtr own = fonts.GetFontByIndex(0);
  const bool is_own =
      own && (look.family == default_key || look.family.empty()) && !look.bold && !look.italic;
  return is_own ? 0 : fonts.GetOrAddFont(GetStockStandardFont(StandardFontFor(look)));
}

void DrawStyledText(ContentCanvas& canvas, const StyledText& styled, const CJXQ_FloatRect& plate,
                    CBA_FontMap& fonts, std::string_view default_key) {
  const CharacterLook& first = styled.looks[0];
  const FamilyMetrics& metrics = MetricsOf(first.family);
  CJXQ_Edit_Provider provider(fonts);
  CJXQPDF_VariableText text;
  text.SetProvider(&provider);
  text.SetPlateRect(plate);
  text.SetFontSize(first.size);
  text.SetHorzScale(metrics.width);
  text.SetMultiLine(true);
  text.SetAutoReturn(true);
  text.SetRichText(true);
  text.Initialize();

  const int first_font = FontIndexOf(fonts, first, default_key);
  const float ascent = text.GetFontAscent(first_font, first.size);
  const float height = ascent - text.GetFontDescent(first_font, first.size);
  CJXQPVT_SecProps paragraph;
  paragraph.alignment = styled.alignment;
  paragraph.line_spacing = height > 0 ? metrics.leading * first.size / height - 1 : 0;
  CJXQPVT_WordPlace place = text.GetBeginWordPlace();
  text.SetSecProps(0, paragraph);
  for (size_t begin = 0; begin < styled.text.size();) {
    const CharacterLook& look = styled.looks[begin];
    const int usual_font = FontIndexOf(fonts, look, default_key);
    const auto read = [&](size_t& at) {  // returns the character's font
      const char32_t character = base::NextCodePoint(styled.text, at);
      const int font = character <= U' '
                           ? usual_font
                           : fonts.GetCharFontIndex(character, FontCharset::kDefault, usual_font);
      return font < 0 ? usual_font : font;
    };
    size_t end = begin;
    CJXQPVT_WordProps props;
    props.font_index = read(end);
    for (size_t next = end; next < styled.text.size() && styled.looks[next] == look;) {
      if (read(next) != props.font_index) break;
      end = next;
    }
    props.font_size = look.size;
    props.fill_color = look.color;
    props.horz_scale = metrics.width;
    props.style_flags =
        (look.underline ? word_style::kUnderline : 0) | (look.line_through ? word_style::kStrikeOut : 0);
    place = text.InsertText(place, std::u16string_view(styled.text).substr(begin, end - begin),
                            FontCharset::kDefault, {.section = &paragraph, .words = &props});
    begin = end;
  }
  text.RearrangeAll();

  // One piece for each stretch of one colour.
  const CJXQ_PointF offset{0, ascent - metrics.first_baseline * first.size};
  struct Stretch {
    CJXQPVT_WordRange range;
    uint32_t color;
  };
  std::vector<Stretch> stretches;
  CJXQPVT_WordPlace before = text.GetBeginWordPlace();
  for (auto it = text.GetIterator(); it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    if (stretches.empty() || stretches.back().color != word->props.fill_color)
      stretches.push_back({{before, it.GetAt()}, word->props.fill_color});
    stretches.back().range.end = before = it.GetAt();
    const auto draw_line = [&](float height_above) {
      constexpr float kThickness = 0.05f;
      const float y = word->y + offset.y + height_above * word->font_size;
      canvas.FillRect({word->x, word->x + word->width, y, y + kThickness * word->font_size},
                      ColorFromRgb(word->props.fill_color));
    };
    if (word->props.HasStyle(word_style::kUnderline)) draw_line(-0.15f);
    if (word->props.HasStyle(word_style::kStrikeOut)) draw_line(0.25f);
  }
  for (const Stretch& stretch : stretches) {
    canvas.Text(GetTextRuns(text, fonts, {.offset = offset, .range = stretch.range}), fonts,
                ColorFromRgb(stretch.color));
  }
}

void AppendUnchanged(Appearance& to, const Appearance& part) {
  to.content.Operator("q").Raw(part.content.text()).Operator("Q");
}

}  // namespace

std::vector<float> FreeTextColorOf(const CJXQPDF_Annot& annot) {
  const DeviceColor color =
      CJXQPDF_DAString(annot.GetDict().GetStringFor("DA")).DAStringGetColor(DAPaint::Fill);
  return {ComponentsOf(color).begin(), ComponentsOf(color).end()};
}

std::u16string FreeTextContentsOf(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  std::u16string text;
  if (dictionary.KeyExist("Contents")) {
    const CJXQ_WideString contents = dictionary.GetUnicodeTextFor("Contents");
    for (size_t i = 0; i < contents.size(); ++i) {
      if (contents[i] != u'\r') {
        text += contents[i];
      } else if (i + 1 == contents.size() || contents[i + 1] != u'\n') {
        text += u'\n';
      }
    }
    return text;
  }
  const auto characters = ReadRichContent(WideStringToUtf8(dictionary.GetUnicodeTextFor("RC")));
  int paragraph = 0;
  for (const RichCharStyle& character : characters.value_or(std::vector<RichCharStyle>())) {
    for (; paragraph < character.paragraph; ++paragraph) text += u'\n';
    text += character.character;
  }
  return text;
}

MaybeAppearance BuildFreeTextFrame(const CJXQPDF_Annot& annot) {
  if (!AnnotIsFreeTextOrCallout(annot)) return std::nullopt;
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const float width = AnnotGetBorderWidth(annot);
  const std::vector<float> color = FreeTextColorOf(annot);
  std::vector<float> ground = ColorOf(annot, "C");
  if (ground.size() == 2 || std::ranges::any_of(ground, [](float component) { return component < 0; }))
    ground.clear();
  const bool is_callout = AnnotIsFreeTextCallout(annot);
  const bool has_border = width >= kNoBorder && !color.empty(), has_line = is_callout && !color.empty();
  if (!has_border && !has_line && ground.empty()) return std::nullopt;

  Appearance frame = StartAppearance(annot, "", ClampedOpacityOf(annot));
  frame.content.Clear();
  if (has_line) {  // as thin as can be if the box has no border
    Appearance line = StartAppearance(annot, "", ClampedOpacityOf(annot));
    line.content.Color(color, Ink::Stroke);
    AnnotWriteStrokeStyle(line.content, dictionary, width);
    AnnotWriteCalloutLine(line.content, dictionary, width >= kNoBorder ? width : 1);
    AppendUnchanged(frame, line);
  }
  const CJXQ_FloatRect box = is_callout ? AnnotGetInnerRect(annot) : AnnotGetRectFromDict(annot);
  const MaybeAppearance rectangle =
      AnnotBuildRectangleAppearance(annot, box, has_border ? width : 0, ground, color);
  if (rectangle) AppendUnchanged(frame, *rectangle);
  return frame;
}

MaybeAppearance BuildFreeTextAppearance(const CJXQPDF_Annot& annot, CJXQPDF_Document& document,
                                        FontAccess access) {
  MaybeAppearance frame = BuildFreeTextFrame(annot);
  const StyledText text = StyledTextOf(annot);
  if (text.text.empty()) return frame;

  // The box as it is when the text runs from left to right.
  const CJXQ_FloatRect box = AnnotGetInnerRect(annot);
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, annot.GetDict().GetNumberFor("Rotate"));
  CJXQ_FloatRect plate = turn.InverseOrIdentity().TransformRect(box);
  const float border = AnnotGetBorderWidth(annot);
  plate.Inflate(-border, -border);

  CBA_FontMap fonts(document, annot.GetDict(), access);
  ContentCanvas canvas;
  DrawStyledText(canvas, text, plate, fonts,
                 CJXQPDF_DAString(annot.GetDict().GetStringFor("DA")).DAStringGetFont().key);

  Appearance whole = frame ? std::move(*frame) : StartAppearance(annot, "", ClampedOpacityOf(annot));
  if (!frame) whole.content.Clear();
  whole.content.Operator("q").Name("X").Operator("gs");
  if (!turn.IsIdentity()) whole.content.WriteMatrix(turn);
  whole.content.Raw(canvas.content()).Operator("Q");
  for (const auto& [name, font] : canvas.fonts())
    whole.AddResource("Font", name, ReferenceToFont(document, *font->GetFontDict(), access));
  return whole;
}

}  // namespace pdf
