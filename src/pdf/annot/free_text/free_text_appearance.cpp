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

struct TextLook {
  CJXQ_ByteString font_key;
  float size = 0;
  CPWL_Color colour;
  TextAlignment alignment = TextAlignment::Left;
};

// The name under which forms know the standard font that comes nearest to a family.
std::string StandardFontKey(std::string_view family) {
  const auto has = [&](std::string_view part) { return family.find(part) != family.npos; };
  const bool is_bold = has("Bold"), is_italic = has("Italic") || has("Oblique");
  if (has("Cour") || has("Mono")) return is_bold ? "CoBo" : "Cour";
  if (has("Times") || has("TiRo") || has("Serif") || has("SimSun") || has("Georgia"))
    return is_bold && is_italic ? "TiBI" : is_bold ? "TiBo" : is_italic ? "TiIt" : "TiRo";
  return is_bold ? "HeBo" : is_italic ? "HeOb" : "Helv";
}

TextAlignment AlignmentOf(const CJXQPDF_Annot& annot, const DefaultStyle& style) {
  const int quadding = annot.GetDict().GetIntegerFor("Q");
  if (quadding == 1 || style.text_align == "center") return TextAlignment::Centre;
  return quadding == 2 || style.text_align == "right" ? TextAlignment::Right : TextAlignment::Left;
}

// "DS" goes before "DA", which other programs often leave as it was first.
TextLook LookOf(const CJXQPDF_Annot& annot) {
  const CJXQPDF_DAString appearance(annot.GetDict().GetStringFor("DA"));
  const DAFont font = appearance.DAStringGetFont();
  const DefaultStyle style = ParseDefaultStyle(annot.GetDict().GetStringFor("DS"));
  TextLook look{.font_key = font.key,
                .size = style.font_size > 0 ? style.font_size : font.size,
                .colour = appearance.DAStringGetColor(DAPaint::Fill),
                .alignment = AlignmentOf(annot, style)};
  if (!style.font_name.empty()) look.font_key = StandardFontKey(style.font_name);
  if (!(look.size > 0)) look.size = kUsualFontSize;
  if (style.color)
    look.colour = ColorFromBytes(*style.color >> 16, *style.color >> 8 & 0xFF, *style.color & 0xFF);
  if (look.colour.type == DAColorType::None) look.colour = GrayColor(0);
  return look;
}

void AppendUnchanged(Appearance& to, const Appearance& part) {
  to.content.Operator("q").Raw(part.content.text()).Operator("Q");
}

}  // namespace

std::vector<float> FreeTextColourOf(const CJXQPDF_Annot& annot) {
  const DAColor colour = CJXQPDF_DAString(annot.GetDict().GetStringFor("DA")).DAStringGetColor(DAPaint::Fill);
  const size_t count = colour.type == DAColorType::Gray   ? 1
                       : colour.type == DAColorType::Rgb  ? 3
                       : colour.type == DAColorType::Cmyk ? 4
                                                          : 0;
  return {colour.components.begin(), colour.components.begin() + count};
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
  const std::vector<float> colour = FreeTextColourOf(annot);
  std::vector<float> ground = ColourOf(annot, "C");
  if (ground.size() == 2 || std::ranges::any_of(ground, [](float component) { return component < 0; }))
    ground.clear();
  const bool is_callout = AnnotIsFreeTextCallout(annot);
  const bool has_lines = width >= kNoBorder && !colour.empty();
  if (!has_lines && ground.empty()) return std::nullopt;

  Appearance frame = StartAppearance(annot, "", ClampedOpacityOf(annot));
  frame.content.Clear();
  if (is_callout && has_lines) {
    Appearance line = StartAppearance(annot, "", ClampedOpacityOf(annot));
    line.content.Colour(colour, Ink::Stroke);
    AnnotWriteStrokeStyle(line.content, dictionary, width);
    AnnotWriteCalloutLine(line.content, dictionary, width);
    AppendUnchanged(frame, line);
  }
  const CJXQ_FloatRect box = is_callout ? AnnotGetInnerRect(annot) : AnnotGetRectFromDict(annot);
  const MaybeAppearance rectangle =
      AnnotBuildRectangleAppearance(annot, box, has_lines ? width : 0, ground, colour);
  if (rectangle) AppendUnchanged(frame, *rectangle);
  return frame;
}

MaybeAppearance BuildFreeTextAppearance(const CJXQPDF_Annot& annot, CJXQPDF_Document& document) {
  MaybeAppearance frame = BuildFreeTextFrame(annot);
  const std::u16string contents = FreeTextContentsOf(annot);
  if (contents.empty()) return frame;
  const TextLook look = LookOf(annot);

  // The box as it is when the text runs from left to right.
  const CJXQ_FloatRect box = AnnotGetInnerRect(annot);
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, annot.GetDict().GetNumberFor("Rotate"));
  CJXQ_FloatRect plate = turn.InverseOrIdentity().TransformRect(box);
  const float border = AnnotGetBorderWidth(annot);
  plate.Inflate(-border, -border);

  const auto look_dictionary = annot.GetDict().CloneDict();
  look_dictionary->SetStringFor("DA", "/" + look.font_key + " 12 Tf");
  CBA_FontMap fonts(document, *look_dictionary, FontAccess::Read);
  CJXQ_Edit_Provider provider(fonts);
  CJXQPDF_VariableText text;
  text.SetProvider(&provider);
  text.SetPlateRect(plate);
  text.SetAlignment(look.alignment);
  text.SetFontSize(look.size);
  text.SetMultiLine(true);
  text.SetAutoReturn(true);
  text.Initialize();
  text.SetText(contents);
  text.RearrangeAll();
  ContentCanvas canvas;
  canvas.Text(GetTextRuns(text, fonts), fonts, look.colour);

  Appearance whole = frame ? std::move(*frame) : StartAppearance(annot, "", ClampedOpacityOf(annot));
  if (!frame) whole.content.Clear();
  whole.content.Operator("q").Name("X").Operator("gs");
  if (!turn.IsIdentity()) whole.content.WriteMatrix(turn);
  whole.content.Raw(canvas.content()).Operator("Q");
  for (const auto& [name, font] : canvas.fonts())
    whole.AddResource("Font", name, ReferenceToFont(document, *font->GetFontDict(), FontAccess::Read));
  return whole;
}

}  // namespace pdf
