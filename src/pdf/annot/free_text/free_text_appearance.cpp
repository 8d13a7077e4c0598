#include "pdf/annot/free_text/free_text_appearance.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/line_endings.h"
#include "pdf/annot/free_text/callout.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/styled_text.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/page/form.h"
#include "pdf/page/text_object.h"

namespace pdf {
namespace {

constexpr float kNoBorder = 0x1p-23f;
constexpr float kPadding = 2;  // between border and text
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

struct StyledText {
  std::u16string text;
  std::vector<CharacterLook> looks;       // one for each unit
  std::vector<TextAlignment> alignments;  // one for each paragraph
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

// What "Q" or "DS" says holds for the whole text, else each paragraph is aligned as "RC" says.
TextAlignment AlignmentOf(int quadding, const RichCharStyle& usual, const RichCharStyle& paragraph) {
  constexpr int kCentre = 1, kRight = 2;
  for (const int alignment : {kCentre, kRight}) {
    if (quadding == alignment || usual.text_align == alignment) return static_cast<TextAlignment>(alignment);
  }
  const bool is_aligned = paragraph.text_align == kCentre || paragraph.text_align == kRight;
  return is_aligned ? static_cast<TextAlignment>(paragraph.text_align) : TextAlignment::Left;
}

// "RC" goes before "DS" and "DA". It must say the same as "Contents", though: some programs change only
// those.
StyledText StyledTextOf(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary& entries = annot.GetDict();
  RichCharStyle usual =
      DefaultStyleOf(CJXQPDF_DAString(entries.GetStringFor("DA")), entries.GetStringFor("DS"));
  if (usual.font_size <= 0) usual.font_size = kUsualFontSize;
  StyledText styled{.text = FreeTextContentsOf(annot), .looks = {}, .alignments = {}};
  const auto rich = ReadRichText(WideStringToUtf8(entries.GetUnicodeTextFor("RC")));
  const bool has_looks = rich && HasLettersOf(*rich, styled.text);
  const RichText own = WithText(has_looks ? *rich : RichText(), styled.text);
  const std::vector<RichCharStyle> styles = StylesOf(own, usual);
  for (size_t i = 0; i < own.style_of.size(); ++i) {
    const RichCharStyle& style = styles[own.style_of[i]];
    styled.looks.push_back(LookOf(style));
    if (i == 0 || styled.text[i - 1] == u'\n')
      styled.alignments.push_back(AlignmentOf(entries.GetIntegerFor("Q"), usual, style));
  }
  return styled;
}

// How the lines of the present appearance stand, in sizes of their largest letters.
struct ShownLines {
  // Between those that have the text's font alone; 0 if they don't tell. Letters that stand in from another
  // font may be taller.
  float leading = 0;
  int count = 0;
  bool has_indent = false;  // some begin behind the start of the first
};

ShownLines ShownLinesOf(const CJXQPDF_Annot& annot, CJXQPDF_Document& document, const CJXQPDF_Font& font) {
  constexpr float kLeast = 0.8f, kMost = 2;  // nearer texts stand in the same line
  constexpr float kLeastIndent = 0.4f;
  CJXQPDF_Stream* const stream = AnnotGetAppearanceStream(annot.GetDict());
  if (!stream) return {};
  CJXQPDF_Form form(&document, stream);
  form.ParseContent();
  struct Line {
    float y, size;
    bool has_font_alone;
  };
  ShownLines shown;
  std::vector<Line> lines;
  CJXQ_Matrix to_first;
  for (const auto& object : form.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || text->GetFontSize() <= 0) continue;
    if (lines.empty()) to_first = text->GetTextMatrix().InverseOrIdentity();
    const bool has_font = text->GetFont() && text->GetFont()->GetBaseFont() == font.GetBaseFont();
    const CJXQ_PointF start = to_first.Transform(text->GetPosition());
    const Line line{start.y, text->GetFontSize(), has_font};
    if (lines.empty() || lines.back().y - line.y > kLeast * line.size) {
      lines.push_back(line);
      shown.has_indent |= start.x > kLeastIndent * line.size;
    } else {
      lines.back().size = std::max(lines.back().size, line.size);
      lines.back().has_font_alone &= has_font;
    }
  }
  float leading = kMost;
  for (size_t i = 1; i < lines.size(); ++i)
    if (lines[i - 1].has_font_alone && lines[i].has_font_alone)
      leading = std::min(leading, (lines[i - 1].y - lines[i].y) / lines[i].size);
  if (leading > kLeast && leading < kMost) shown.leading = leading;
  shown.count = static_cast<int>(lines.size());
  return shown;
}

// Returns whether the items of lists go on behind their labels. Those of many programs go on below them,
// which shows once a line wraps.
bool HasHangingItems(const ShownLines& shown, std::u16string_view text) {
  int paragraphs = 0;
  for (size_t i = 0; i < text.size(); ++i) paragraphs += text[i] != u'\n' && (i == 0 || text[i - 1] == u'\n');
  return shown.has_indent || (shown.count > 0 && shown.count <= paragraphs);
}

// Sets the text. Boxes are often fitted to their text, and a font that stands in for another may be wider, or
// a border may be new: lines that lack room stand nearer to the edges. Returns the matrix with which the
// letters are narrow enough, if that gives all lines their room.
CJXQ_Matrix SetIntoBox(CJXQPDF_VariableText& text, const CJXQ_FloatRect& box, float inset) {
  constexpr float kMostWidth = 1.16f, kStep = 0.02f;
  const auto fits = [&](float distance, float side, float width) {
    CJXQ_FloatRect plate = box;
    plate.Inflate(-std::max(distance, side), -distance);
    plate.right = plate.left + width * plate.Width();
    text.SetPlateRect(plate);
    return text.RearrangeAll().Height() < plate.Height() + text.GetFontSize() / 2;
  };
  // A border hides letters, but fewer than are lost with a line.
  for (const float side : {inset - kPadding, 0.0f}) {
    constexpr int kSteps = 3;  // however wide the border is
    if (!fits(0, side, kMostWidth)) continue;
    for (int step = kSteps; step >= 0; --step) {
      const float distance = inset * static_cast<float>(step) / kSteps;
      for (float width = 1; width < kMostWidth; width += kStep)
        if (fits(distance, side, width))
          return {1 / width, 0, 0, 1, text.GetPlateRect().left * (1 - 1 / width), 0};
    }
  }
  fits(inset, inset, 1);
  return {};
}

// Where the lines of a note stand, in font sizes.
struct LineRaster {
  float first_baseline, leading;
};

constexpr float kTails = 0.22f;  // of letters, for which the last line needs room, too

// Lines keep their distances, with which they fit their box. Text on the bare page that shows none has those
// of its font.
std::optional<LineRaster> RasterOf(const CJXQPDF_Annot& annot, const FamilyMetrics& metrics,
                                   float shown_leading) {
  if (shown_leading > 0)
    return LineRaster{std::min(metrics.first_baseline, shown_leading - kTails), shown_leading};
  if (!AnnotIsFreeTextOrCallout(annot)) return std::nullopt;
  return LineRaster{metrics.first_baseline, metrics.leading};
}

// Inserts the text in runs of one look and one font.
void InsertRuns(const StyledText& styled, const CJXQPVT_SecProps& paragraph, const FamilyMetrics& metrics,
                std::string_view default_key, CBA_FontMap& fonts, CJXQPDF_VariableText& text) {
  CJXQPVT_WordPlace place = text.GetBeginWordPlace();
  for (size_t begin = 0; begin < styled.text.size();) {
    const CharacterLook& look = styled.looks[begin];
    const auto* const last = std::find_if(&look, styled.looks.data() + styled.looks.size(),
                                          [&](const CharacterLook& other) { return other != look; });
    const int usual_font =
        FontIndexOf(fonts, look, default_key, std::u16string_view(styled.text).substr(begin, last - &look));
    const auto read = [&](size_t& at) {  // returns the character's font
      const char32_t character = base::NextCodePoint(styled.text, at);
      const int font = character <= U' '
                           ? usual_font
                           : fonts.GetCharFontIndex(character, FontCharset::kDefault, usual_font);
      return font < 0 ? usual_font : font;
    };
    size_t end = begin;
    CJXQPVT_WordProps props = WordPropsOf(look, read(end));
    const FontPtr font = fonts.GetFontByIndex(props.font_index);
    const bool is_own = font && LowerCase(font->GetBaseFont()).find(metrics.name) != std::string::npos;
    for (size_t next = end; next < styled.text.size() && styled.looks[next] == look;) {
      if (read(next) != props.font_index) break;
      end = next;
    }
    if (!is_own) props.horz_scale = metrics.width;
    place = text.InsertText(place, std::u16string_view(styled.text).substr(begin, end - begin),
                            FontCharset::kDefault, {.section = &paragraph, .words = &props});
    begin = end;
  }
}

// Returns the matrix that the content needs.
CJXQ_Matrix DrawNote(ContentCanvas& canvas, const CJXQPDF_Annot& annot, const StyledText& styled,
                     const CJXQ_FloatRect& box, float inset, CBA_FontMap& fonts) {
  const auto default_key = CJXQPDF_DAString(annot.GetDict().GetStringFor("DA")).DAStringGetFont().key;
  const CharacterLook& first = styled.looks[0];
  const FamilyMetrics& metrics = MetricsOf(first.family);
  CJXQ_Edit_Provider provider(fonts);
  CJXQPDF_VariableText text;
  text.SetProvider(&provider);
  text.SetFontSize(first.size);
  text.SetMultiLine(true);
  text.SetAutoReturn(true);
  text.SetRichText(true);
  text.Initialize();

  const int first_font = FontIndexOf(fonts, first, default_key);
  const FontPtr font = fonts.GetFontByIndex(first_font);
  const ShownLines shown = font ? ShownLinesOf(annot, *fonts.OwnerDocument(), *font) : ShownLines();
  const float ascent = text.GetFontAscent(first_font, first.size);
  const float height = ascent - text.GetFontDescent(first_font, first.size);
  const std::optional<LineRaster> raster = RasterOf(annot, metrics, shown.leading);
  CJXQPVT_SecProps paragraph;
  paragraph.line_spacing = raster && height > 0 ? raster->leading * first.size / height - 1 : 0;
  text.SetSecProps(0, paragraph);
  InsertRuns(styled, paragraph, metrics, default_key, fonts, text);
  const bool hangs = HasHangingItems(shown, styled.text);
  if (!hangs) text.SetLineProps(0, 1, {});  // else the first paragraph alone would hang behind its label
  for (int i = 0; i < std::ssize(styled.alignments); ++i) {
    paragraph.alignment = styled.alignments[i];
    text.SetSecProps(i, paragraph);
    if (hangs && i > 0) text.SetLineProps(i, 0, {});
  }
  const CJXQ_Matrix fit = SetIntoBox(text, box, inset);
  // A font may state a taller line than it had when the box was closed around it.
  const float excess = std::max(text.GetContentRect().Height() - text.GetPlateRect().Height(), 0.0f);
  const float too_low = std::max(ascent - (1 - kTails) * first.size, 0.0f);
  const CJXQ_PointF offset{0,
                           raster ? ascent - raster->first_baseline * first.size : std::min(excess, too_low)};
  DrawStyledText(canvas, text, fonts, GrayColor(0), {.offset = offset});
  return fit;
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

float FreeTextInset(const CJXQPDF_Annot& annot) {
  const float border = AnnotGetBorderWidth(annot);
  return border >= kNoBorder && AnnotIsFreeTextOrCallout(annot) ? border + kPadding : border;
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

MaybeAppearance BuildFreeTextFrame(const CJXQPDF_Annot& annot, const FreeTextColors* colors) {
  if (!AnnotIsFreeTextOrCallout(annot) && !(colors && colors->HasBox())) return std::nullopt;
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const float width = AnnotGetBorderWidth(annot);
  const std::vector<float> color = colors ? colors->border : FreeTextColorOf(annot);
  const std::vector<float> line_color = colors ? colors->line : color;
  std::vector<float> ground = colors ? colors->ground : ColorOf(annot, "C");
  if (ground.size() == 2 || std::ranges::any_of(ground, [](float component) { return component < 0; }))
    ground.clear();
  const bool is_callout = AnnotIsFreeTextCallout(annot);
  const bool has_border = width >= kNoBorder && !color.empty(), has_line = is_callout && !line_color.empty();
  if (!has_border && !has_line && ground.empty()) return std::nullopt;

  Appearance frame = StartAppearance(annot, "", ClampedOpacityOf(annot));
  frame.content.Clear();
  if (has_line) {  // as thin as can be if the box has no border
    Appearance line = StartAppearance(annot, "", ClampedOpacityOf(annot));
    line.content.Color(line_color, Ink::Stroke);
    AnnotWriteStrokeStyle(line.content, dictionary, width);
    AnnotWriteCalloutLine(line.content, dictionary, CalloutEndingWidth(annot));
    AppendUnchanged(frame, line);
  }
  const CJXQ_FloatRect box = is_callout ? AnnotGetInnerRect(annot) : AnnotGetRectFromDict(annot);
  const MaybeAppearance rectangle =
      AnnotBuildRectangleAppearance(annot, box, has_border ? width : 0, ground, color);
  if (rectangle) AppendUnchanged(frame, *rectangle);
  return frame;
}

MaybeAppearance BuildFreeTextAppearance(const CJXQPDF_Annot& annot, CJXQPDF_Document& document,
                                        FontAccess access, const FreeTextColors* colors) {
  MaybeAppearance frame = BuildFreeTextFrame(annot, colors);
  const StyledText text = StyledTextOf(annot);
  if (text.text.empty()) return frame;

  // The box as it is when the text runs from left to right.
  const CJXQ_FloatRect box = AnnotGetInnerRect(annot);
  CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, annot.GetDict().GetNumberFor("Rotate"));
  const CJXQ_FloatRect upright = turn.InverseOrIdentity().TransformRect(box);
  const float inset = AnnotIsFreeTextOrCallout(annot) ? FreeTextInset(annot) : 0;

  CBA_FontMap fonts(document, annot.GetDict(), access);
  ContentCanvas canvas;
  turn = DrawNote(canvas, annot, text, upright, inset, fonts) * turn;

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
