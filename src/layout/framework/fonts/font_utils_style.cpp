// Is it bold, is it italic?

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/font/fonts/font_names.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

constexpr int kMediumWeight = 500;        // anything heavier is bold
constexpr int kGreatestUprightAngle = 5;  // degrees

// Takes a copy, because the name is put in lower case in place. A part of it is enough, so
// "SemiBold" counts as bold.
bool NameSaysBold(std::string name) {
  std::ranges::transform(name, name.begin(), base::ToAsciiLower<char>);
  return base::Contains(name, "bold");
}

// "ABCDEF+ecbx1200": TeX's fonts say in two to four letters what they are, and often nothing in their data.
bool IsBoldFontOfTeX(std::string_view name) {
  constexpr std::string_view kFamilies[] = {"cm", "ec", "tc", "sf", "la"};
  constexpr std::string_view kBold[] = {"bx", "b",  "bxti", "bxsl", "bi", "bl",
                                        "rb", "xc", "ssbx", "sx",   "so"};
  name.remove_prefix(name.find('+') + 1);  // npos + 1 is 0
  // For "ecbx1200" size is 4, which gives the family "ec" and the style "bx": bold. "cmr10" leaves
  // "r", which is not in the list. A name without digits at its end is refused, and so is one of
  // digits alone, where size becomes 0.
  const size_t size = name.find_last_not_of("0123456789") + 1;
  if (size < 3 || size == name.size()) return false;
  std::string style(name.substr(0, size));
  std::ranges::transform(style, style.begin(), base::ToAsciiLower<char>);
  return std::ranges::count(kFamilies, style.substr(0, 2)) > 0 &&
         std::ranges::count(kBold, style.substr(2)) > 0;
}

// A stroke in another colour outlines the letters instead of making them heavier, so the colours
// must agree. An object without a colour state counts as agreeing.
bool IsThickenedByStroke(const CJXQPDF_TextObject& text) {
  return text.text_state->render_mode == pdf::TextRenderMode::FillStroke &&
         (!text.color_state || text.color_state->fill_value == text.color_state->stroke_value);
}

bool IsBoldByData(const CJXQPDF_Font& font) {
  const CJXQ_Font& face = font.GetFace();
  const int weight_class = face.GetWeightClass();  // 0 without the table that tells it
  if (weight_class >= pdf::kBoldWeight || face.IsBold() || IsBoldFontOfTeX(font.GetBaseFont())) return true;
  // An embedded font is decided here: without a weight class it is not bold, whatever its stem
  // says. The tests below serve fonts that are not embedded.
  if (font.IsEmbedded()) return weight_class != 0 && std::max(font.GetStemV(), weight_class) > kMediumWeight;
  if (font.GetKind() != FontKind::kCID &&
      (NameSaysBold(font.GetBaseFont()) || pdf::WeightOfStem(font.GetStemV()) > kMediumWeight)) {
    return true;
  }
  return face.GetSubstFont() && face.GetSubstFont()->weight > kMediumWeight;
}

// The axes of upright and of turned text are at right angles.
bool IsSlanted(const CJXQ_Matrix& matrix) {
  constexpr float kEightyDegrees = 1.3962634f;
  if (matrix.b == 0 && matrix.c == 0 && matrix.d != 0) return false;
  // A slant of 12 degrees leaves 78 between the axes and counts; one of 6 leaves 84 and does not.
  return std::fabs(std::atan2(matrix.b, matrix.a) - std::atan2(matrix.d, matrix.c)) < kEightyDegrees;
}

bool IsItalicByData(const CJXQPDF_Font& font) {
  // These call themselves italic, but their text is not emphasised.
  constexpr std::string_view kFalseItalics[] = {"DroidSansFallback", "BFAHUU+CMSY10",
                                                "SXMUCY+MathDesign-CH-Regular-Symbol-10"};
  if (font.IsEmbedded() && std::ranges::count(kFalseItalics, std::string_view(font.GetBaseFont())) > 0) {
    return false;
  }
  const CJXQ_SubstFont* substitute = font.GetFace().GetSubstFont();
  // An angle of exactly 5 degrees still counts as upright, and its sign does not matter. The
  // substitute is asked too, since its glyphs are the ones drawn.
  return font.GetFace().IsItalic() || std::abs(font.GetItalicAngle()) > kGreatestUprightAngle ||
         (substitute && std::abs(substitute->italic_angle) > kGreatestUprightAngle);
}

// Whether narrow letters are as wide as the others. Many typewriter fonts, above all TeX's, do not say what
// they are.
bool HasEvenLetters(const CJXQPDF_Font& font) {
  constexpr int kFewestLetters = 5;
  if (font.GetKind() == FontKind::kCID) return false;
  int common = 0, letters = 0;
  bool has_narrow = false;
  for (char letter = 'a'; letter <= 'z'; ++letter) {
    const int width = font.GetCharAdvance(static_cast<unsigned char>(letter));
    if (width == 0) continue;  // not in this subset
    if (common != 0 && width != common) return false;
    common = width;
    ++letters;
    has_narrow |= letter == 'i' || letter == 'j' || letter == 'l';
  }
  // Letters such as a, b, d, n and u may share a width in a proportional font too, so an i, j or l
  // has to be among those seen.
  return has_narrow && letters >= kFewestLetters;
}

}  // namespace

bool CJXQDFLR_FontUtils::IsBoldFont(const CJXQPDF_TextObject& text, StyleBy by) {
  const CJXQPDF_Font* font = text.GetFont();
  if (!font) return false;
  FontRecord& record = GetFontRecord(*font);
  if (by == StyleBy::kFontData) {
    // Only the font's own answer is stored. The stroke belongs to the text object and is tested at
    // each call.
    if (!record.is_bold_by_data) record.is_bold_by_data = IsBoldByData(*font);
    return *record.is_bold_by_data || IsThickenedByStroke(text);
  }
  return (record.name.style & font_style::kAnyBold) || record.family_class.IsBold();
}

int CJXQDFLR_FontUtils::GetFontWeight(const CJXQPDF_TextObject& text) {
  const CJXQPDF_Font* font = text.GetFont();
  if (!font) return 0;
  std::optional<int>& weight = GetFontRecord(*font).weight;
  if (!weight) {
    weight = font->GetFace().GetWeightClass();
    // The weight is stored for the font, so it must not depend on this text object: StyleBy::kName
    // looks at the font alone, whereas kFontData would bring in the stroke.
    if (weight == 0) weight = IsBoldFont(text, StyleBy::kName) ? pdf::kBoldWeight : pdf::kNormalWeight;
  }
  return *weight;
}

bool CJXQDFLR_FontUtils::IsItalicText(const CJXQPDF_TextObject& text, StyleBy by) {
  const CJXQPDF_Font* font = text.GetFont();
  if (!font) return false;
  // A slanted matrix decides for either value of by. It belongs to the text, so it is not stored
  // with the font.
  if (IsSlanted(text.GetTextMatrix())) return true;
  return by == StyleBy::kFontData ? IsItalicByData(*font)
                                  : (GetFontRecord(*font).name.style & font_style::kItalic) != 0;
}

bool CJXQDFLR_FontUtils::IsFixedPitch(const CJXQPDF_TextObject& text) {
  const CJXQPDF_Font* font = text.GetFont();
  if (!font) return false;
  FontRecord& record = GetFontRecord(*font);
  if (!record.is_fixed_pitch) {
    // The letters are measured last, only when neither the flag nor the family class says yes, and
    // the answer is stored for the font.
    record.is_fixed_pitch = (font->GetFlags() & pdf::font_flag::kFixedPitch) ||
                            record.family_class.IsFixedPitch() || HasEvenLetters(*font);
  }
  return *record.is_fixed_pitch;
}

}  // namespace layout
