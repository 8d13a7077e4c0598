/*
 * Builds text objects, filled rectangles and placement records from words that a section has laid
 * out. A text is made in steps: font, size and spacing first, then colours, then position, and
 * last the character codes with their kernings, which are worked out from the state set before.
 * Words and rectangles come in the section's own axes and are turned onto the page about the
 * centre of its box; the placement record turns a finished text back again. Colours come from the
 * old objects where they match, and the caller owns what is returned.
 */
#include "editors/section/to_page/new_page_objects.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>

#include "base/utf8.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

// The width that text has beyond its matrix, after somebody has changed its horizontal scale.
float AddedScale(const CJXQPVT_WordProps& props) {
  const bool is_in_matrix = std::abs(props.style_matrix.a - props.style_matrix.d) > FLT_EPSILON;
  // A scale of 80 gives 0.8. Zero counts as not set, and a matrix whose a and d differ is taken to
  // hold the scale already, so that it is not applied twice.
  return is_in_matrix || props.horz_scale == 0 ? 1 : static_cast<float>(std::abs(props.horz_scale)) / 100;
}

// After a quarter turn the component on the diagonal is zero and the length is in the other one: a
// = 0 and b = 1.5 give 1.5.
float LengthOf(float component, float other) {
  return std::abs(std::abs(component) < FLT_EPSILON ? other : component);
}

// The top byte is the alpha: 0x80FF0000 is red at 128/255, about half opaque. A colour passed
// without that byte would be wholly transparent. An opaque one leaves the general state as it is.
void SetColor(CJXQPDF_PageObject& object, uint32_t argb) {
  const auto channel = [&](int shift) { return static_cast<float>((argb >> shift) & 0xFF) / 255; };
  const std::array<float, 3> rgb{channel(16), channel(8), channel(0)};
  const pdf::ColorSpacePtr space = GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
  object.color_state.SetFillColor(space, rgb);
  object.color_state.SetStrokeColor(space, rgb);
  if (const float alpha = channel(24); alpha < 1) {
    object.general_state.GetModify().fill_alpha = alpha;
    object.general_state.GetModify().stroke_alpha = alpha;
  }
}

// Where the text object stands on the page.
CJXQ_PointF OriginOnPage(const CJXQPDF_PageSectionEdit& section, const CJXQPDF_Font& font,
                         const CJXQPVT_Word& word) {
  const auto [ascent, descent] = section.GetWordAscentDescent(word);
  CJXQ_PointF origin{word.x, word.y};
  if (font.IsVerticalCIDFont()) {  // it hangs from the middle of its column
    // The descent is negative below the baseline: 9 and -3 raise the origin by 3.
    origin.y += (ascent + descent) / 2;
  } else if (section.IsVertical() && word.props.HasStyle(pdf::word_style::kVertical)) {
    // A font that runs to the right stands turned in a vertical section, so the origin turns with
    // the word's box, about its centre.
    const CJXQ_FloatRect box{word.x, word.x + word.width, word.y + descent, word.y + ascent};
    origin = MakeRectCenterRotationMatrix(box, 270, /*reverse=*/true).Transform(origin);
  }
  // Last, because the steps before work in the axes of the section.
  return MakeRectCenterRotationMatrix(section.GetPDFPage()->GetBBox(), section.GetAngle()).Transform(origin);
}

void SetTextState(const CJXQPVT_WordProps& props, const pdf::FontPtr& font, CJXQPDF_TextObject& text) {
  constexpr int kFillAndStroke = 2;
  text.text_state.SetFont(font);
  CJXQPDF_TextStateData& state = text.text_state.GetModify();
  // The matrix scales the glyphs as well, so its share is taken out: an effective size of 12 with
  // d = 1.5 is stored as 8.
  state.font_size = props.EffectiveSize() / LengthOf(props.style_matrix.d, props.style_matrix.b);
  state.char_spacing = props.char_space;
  state.matrix = pdf::LinearMap::Of(props.text_matrix);
  const float added_scale = AddedScale(props);
  state.matrix.a *= added_scale;
  state.matrix.b *= added_scale;
  int mode = props.render_mode;
  // Stroking thickens a face that is not bold itself. Otherwise fill-and-stroke falls back to
  // plain fill, while other modes pass through.
  if (props.HasStyle(pdf::word_style::kSyntheticBold) && !font->GetFace().IsBold()) {
    mode = kFillAndStroke;
  } else if (mode == kFillAndStroke) {
    mode = 0;
  }
  state.render_mode = static_cast<pdf::TextRenderMode>(mode);
  text.stroke_style.GetModify().line_width = props.stroke_width;
}

// The lookups ignore alpha, which stays as SetColor has set it. They come after it because they
// replace its RGB colours with those of the page.
void SetTextColors(const CJXQPVT_WordProps& props, const Inherited& inherited, CJXQPDF_TextObject& text) {
  const uint32_t rgb = props.fill_color & 0xFFFFFF;
  SetColor(text, props.fill_color);
  if (const auto old = inherited.filled.find(rgb); old != inherited.filled.end()) {
    text.color_state.GetModify().fill_color = old->second->fill_color;  // a printer may need its inks
    text.color_state.GetModify().stroke_color = old->second->fill_color;
  }
  const auto outlined = std::ranges::find_if(inherited.outlined, [&](const CJXQPDF_ColorState& colors) {
    return colors->fill_color.GetRGB()->AsRgbWord() == rgb;
  });
  // Outlined text takes the whole colour state, since its stroke may differ from its fill.
  if (props.render_mode != 0 && outlined != inherited.outlined.end()) text.color_state = *outlined;
}

// Words stand where the engine has set them; a kerning makes up for what their advances leave.
void SetItems(const CJXQPDF_PageSectionEdit& section, std::span<const CJXQPVT_Word> run,
              const Inherited& inherited, WidthFractions& fractions, CJXQPDF_TextObject& text) {
  constexpr float kLeastKerning = 0.05f;
  const CJXQPDF_Font& font = *text.GetFont();
  const CJXQPDF_TextStateData& state = *text.text_state;
  const bool runs_down = font.IsVerticalCIDFont();
  const CJXQ_Matrix& style = run[0].props.style_matrix;
  // Of text space along the line, on the page.
  const float x_unit =
      runs_down ? LengthOf(style.d, style.b) : LengthOf(style.a, style.b) * AddedScale(run[0].props);

  std::vector<pdf::TextItem> items;
  for (const CJXQPVT_Word& word : run) items.push_back({word.props.char_code});
  // Taken from the whole run before the loop, so that all advances in it are measured alike.
  const float correction = AverageWidthCorrection(font, state.font_size, items);
  std::vector<uint32_t> codes;
  std::vector<float> kernings;  // kernings[i - 1] belongs to codes[i]
  std::vector<pdf::TextItemAdjustment> adjustments;
  bool is_adjusted = false;
  float drift = 0;  // of what is shown against the places of the words, in thousandths
  for (size_t i = 0; i < run.size(); ++i) {
    const CJXQPVT_Word& word = run[i];
    codes.push_back(word.props.char_code);
    kernings.push_back(0);
    // Offsets are given in page units and stored in text space, hence the division.
    adjustments.push_back(
        {{word.glyph_offset_x / x_unit, word.glyph_offset_y / x_unit}, word.continues_cluster});
    is_adjusted |= word.glyph_offset_x != 0 || word.glyph_offset_y != 0 || word.continues_cluster;
    if (i + 1 == run.size()) break;
    const float distance = (run[i + 1].x - word.x) / x_unit * (runs_down ? -1.0f : 1.0f);
    const float advance =
        CharWidth(font, state.font_size, word.props.char_code, correction) + state.char_spacing;
    // In thousandths of the font size, and positive values pull the next glyph back. At size 10,
    // an advance of 6 and a distance of 6.5 give -50, which opens the gap by 0.5.
    float kerning = (advance - distance) * 1000 / state.font_size;
    drift += fractions.Of(font, word.props.char_code);
    // The drift adds up from word to word and is only paid back where the page had text at the
    // next word's place; then it starts again from zero.
    if (std::abs(drift) > kLeastKerning && inherited.HasTextAt(OriginOnPage(section, font, run[i + 1])))
      kerning += std::exchange(drift, 0);
    if (std::abs(kerning) < kLeastKerning) continue;
    // The kerning is an item of its own. With a gap behind the first of three words, the codes are
    // a, kerning, b, c and the kernings k, 0, 0, 0.
    codes.push_back(pdf::kKerningCode);
    kernings.back() = kerning;
    kernings.push_back(0);
    // An empty entry keeps the adjustments in step with the codes.
    adjustments.push_back({});
  }
  text.SetCharCodes(codes, kernings);
  // Without offsets or clusters the entries would say nothing, so they are not handed over.
  if (is_adjusted) text.SetItemAdjustments(std::move(adjustments));
}

}  // namespace

// The run must not be empty, and its first word speaks for all: font, size, matrix and colours are
// read from it alone. Character codes have to be filled in before. If the word's font is not
// found, the default one is used.
std::unique_ptr<CJXQPDF_TextObject> CreateTextObjectFromRun(const CJXQPDF_PageSectionEdit& section,
                                                            CPWL_FontMap& fonts, WidthFractions& fractions,
                                                            const Inherited& inherited,
                                                            std::span<const CJXQPVT_Word> run) {
  const CJXQPVT_WordProps& props = run[0].props;
  pdf::FontPtr font = fonts.GetFontByIndex(props.font_index);
  if (!font) font = fonts.GetFontByIndex(fonts.DefaultFontIndex());
  if (!font) return nullptr;
  auto text = std::make_unique<CJXQPDF_TextObject>();
  SetTextState(props, font, *text);
  SetTextColors(props, inherited, *text);
  text->SetPosition(OriginOnPage(section, *font, run[0]));
  // Reads the font, size and spacing back from the text, so it has to follow SetTextState.
  SetItems(section, run, inherited, fractions, *text);
  text->CalcPositions();
  return text;
}

// Takes the characters of the words, not their glyph codes, so a word that draws nothing still
// counts. Line breaks are left out.
void MarkWithText(std::span<const CJXQPVT_Word> run, CJXQPDF_TextObject& text) {
  std::u16string letters;
  for (const CJXQPVT_Word& word : run) {
    if (base::IsSurrogate(word.character)) {
      // Half of a surrogate pair is no text by itself, so the whole code point is written.
      base::AppendUtf16CodePoint(letters, word.code_point);
    } else if (!pdf::IsBreakUnit(word.character)) {
      letters += word.character;
    }
  }
  const std::shared_ptr<CJXQPDF_Dictionary> properties = NewPdfDictionary();
  properties->SetUnicodeTextFor("ActualText", letters);
  text.content_marks.AddMark({.name = "Span", .direct = properties});
}

std::unique_ptr<CJXQPDF_PathObject> CreateRectPathObject(const CJXQPDF_PageSectionEdit& section,
                                                         uint32_t argb, const CJXQ_FloatRect& rect) {
  auto path = std::make_unique<CJXQPDF_PathObject>();
  path->path = CJXQPDF_Path::FromRect(rect);
  // The path keeps the section's axes, and this matrix alone turns it onto the page. The bounding
  // box is computed once both are set.
  path->matrix = MakeRectCenterRotationMatrix(section.GetPDFPage()->GetBBox(), section.GetAngle());
  path->fill_rule = pdf::FillRule::Winding;
  SetColor(*path, argb);
  path->stroke_style.GetModify().line_width = 1;
  path->CalcBoundingBox();
  return path;
}

// The record points to the text without owning it, so the object must outlive it; moving the
// owning pointer does no harm. Boxes and origins are measured with the section's angle undone, so
// that rows lie level.
std::shared_ptr<TextObjAttr> MakeTextObjAttr(const CJXQPDF_PageSectionEdit& section,
                                             CJXQPDF_TextObject& text) {
  auto attr = std::make_shared<TextObjAttr>();
  const CJXQ_FloatRect& page = section.GetPDFPage()->GetBBox();
  const auto upright = [&](float degrees) {
    return text.GetTextMatrix() * MakeRectCenterRotationMatrix(page, degrees, /*reverse=*/true);
  };
  attr->object = &text;
  attr->angle = section.GetAngle();
  attr->vertical = section.IsVertical();
  const CJXQ_Matrix to_row = upright(attr->angle);
  attr->box = text.CalcTextBox(&to_row, pdf::CharExtent::Font);
  attr->ink_box = text.CalcTextBox(&to_row, pdf::CharExtent::Glyph);
  // One origin for each item, so that both share their indices.
  for (int i = 0; i < text.CountItems(); ++i)
    attr->char_origins.push_back(text.GetCharBox(i, &to_row)->origin);
  constexpr float kWritingTurn = 270;
  const bool runs_down = attr->vertical && text.GetFont()->AsCIDFont();
  // Text that runs down has another 270 degrees to undo. Adding 360 keeps the angle from going
  // negative: 90 becomes 180, and 270 becomes 0.
  attr->upright_matrix = runs_down ? upright(std::fmod(attr->angle - kWritingTurn + 360, 360.0f)) : to_row;
  // With the turn removed, d holds the height scale: a stored size of 8 with d = 1.5 is 12 on the
  // page.
  attr->font_size = std::abs(attr->upright_matrix.d * text.GetFontSize());
  return attr;
}

}  // namespace editors
