#include "pdf/form/appearance/styled_text.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/pdf_font.h"

namespace pdf {
namespace {

uint32_t ArgbOf(const DeviceColor& color) {
  const DeviceColor rgb = ConvertColorType(color, DAColorType::Rgb);
  uint32_t argb = 0xFF;
  for (int i = 0; i < 3; ++i)
    argb = argb << 8 | static_cast<uint32_t>(std::clamp(rgb.components[i], 0.0f, 1.0f) * 255 + 0.5f);
  return color.type == DAColorType::None ? 0xFF000000 : argb;
}

// The standard font that comes nearest to a family.
std::string_view StandardFontFor(const CharacterLook& look) {
  CJXQ_ByteString name(look.family);
  name.MakeLower();
  const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
  const bool is_bold = look.bold || has("bold"), is_italic = look.italic || has("italic") || has("oblique");
  const auto choose = [&](std::string_view plain, std::string_view bold, std::string_view italic,
                          std::string_view both) {
    return is_bold && is_italic ? both : is_bold ? bold : is_italic ? italic : plain;
  };
  if (has("cour") || has("mono") || has("consolas"))
    return choose("Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique");
  constexpr std::string_view kWithSerifs[] = {"times",    "tiro",    "roman",   "georgia",
                                              "simsun",   "cambria", "minion",  "bookman",
                                              "palatino", "century", "garamond"};
  const bool has_serifs = std::ranges::any_of(kWithSerifs, has) || (has("serif") && !has("sans"));
  return has_serifs ? choose("Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic")
                    : choose("Helvetica", "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique");
}

}  // namespace

CharacterLook LookOf(const RichCharStyle& style) {
  return {.family = std::string(WideStringToUtf8(style.font_family)),
          .size = style.font_size,
          .color = style.color,
          .bold = style.bold,
          .italic = style.italic,
          .underline = style.underline,
          .line_through = style.line_through,
          .script = static_cast<ScriptKind>(style.vertical_align)};
}

RichCharStyle DefaultStyleOf(const CJXQPDF_DAString& appearance, std::string_view style) {
  const DAFont font = appearance.DAStringGetFont();
  RichCharStyle usual{.font_family = CJXQ_WideString::FromUTF8(font.key),
                      .font_size = font.size,
                      .color = ArgbOf(appearance.DAStringGetColor(DAPaint::Fill))};
  ParseRichTextStyle(style, usual);
  return usual;
}

int FontIndexOf(CBA_FontMap& fonts, const CharacterLook& look, std::string_view default_key,
                std::u16string_view text) {
  const FontPtr own = fonts.GetFontByIndex(0);
  const bool is_default = look.family == default_key || look.family.empty();
  if (own && is_default && !look.bold && !look.italic) return 0;
  CharacterLook wanted = look;
  if (own && is_default) wanted.family = WideStringToUtf8(CJXQ_WideString::FromLocal(own->GetBaseFont()));
  FaceName face = ParseFaceName(CJXQ_WideString::FromUTF8(wanted.family));
  face.bold |= look.bold;
  face.italic |= look.italic;
  if (own) {
    const FaceName own_face = ParseFaceName(CJXQ_WideString::FromLocal(own->GetBaseFont()));
    if (own_face.family == face.family && own_face.bold == face.bold && own_face.italic == face.italic)
      return 0;
  }
  const int offered = fonts.FindFormFontIndex(face);
  if (offered >= 0 && fonts.CoversText(offered, WithoutBlanks(text))) return offered;
  return fonts.GetOrAddFont(GetStockStandardFont(StandardFontFor(wanted)));
}

CJXQPVT_WordProps WordPropsOf(const CharacterLook& look, int font_index) {
  CJXQPVT_WordProps props;
  props.font_index = props.requested_font_index = font_index;
  props.font_size = look.size;
  props.fill_color = look.color;
  props.script_kind = look.script;
  if (look.script != ScriptKind::Normal) props.script_scale = kSmallScript;
  props.style_flags =
      (look.underline ? word_style::kUnderline : 0) | (look.line_through ? word_style::kStrikeOut : 0);
  return props;
}

void DrawStyledText(Canvas& canvas, CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts,
                    const DeviceColor& color, const TextRunOptions& options) {
  constexpr float kThickness = 0.05f, kBelow = -0.15f, kThrough = 0.25f;  // in font sizes
  auto it = text.GetIterator();
  if (options.range) it.SetAt(options.range->begin);
  while (text.IsRichText() && it.NextWord() && (!options.range || it.GetAt() <= options.range->end)) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    const auto draw_line = [&](float height) {
      const CJXQ_PointF start = CJXQ_PointF{word->x, word->y + height * word->font_size} + options.offset;
      canvas.FillRect({start.x, start.x + word->width, start.y, start.y + kThickness * word->font_size},
                      ColorFromRgb(word->props.fill_color));
    };
    if (word->props.HasStyle(word_style::kUnderline)) draw_line(kBelow);
    if (word->props.HasStyle(word_style::kStrikeOut)) draw_line(kThrough);
  }
  canvas.Text(GetTextRuns(text, fonts, options), fonts, color);
}

}  // namespace pdf
