// How much room words take.

#include <cmath>
#include <limits>

#include "base/text/unicode_properties.h"
#include "pdf/edit/text/variable_text.h"

namespace {

constexpr float kEm = 0.001f;  // metrics are in 1/1000 em
constexpr float kPerCent = 0.01f;
constexpr float kEpsilon = std::numeric_limits<float>::epsilon();
constexpr char16_t kZeroWidthSpace = 0x200B;

// The size at which a style matrix that widens its glyphs shows them.
float WidenedSize(float size, const CJXQPVT_WordProps& props) {
  // Here a stretches the glyph sideways and d upwards; if they are equal, nothing is widened. Size
  // 12 with a = 1.5 and d = 1 gives 18. ComputeCharWidth multiplies by the horizontal scale later,
  // so that scale is divided out here: at 150 percent the result is 12, which becomes 18 again. A
  // scale near zero is left out to avoid dividing by it.
  const CJXQ_Matrix& m = props.style_matrix;
  if (std::abs(m.a - m.d) <= kEpsilon || m.d <= kEpsilon) return size;
  const float scale = static_cast<float>(props.horz_scale) * kPerCent;
  const float widened = size / m.d * m.a;
  return std::abs(scale) < 0.0001f ? widened : widened / scale;
}

}  // namespace

// What decides a word's width, whether it has properties or takes the text's settings.
struct CJXQPDF_VariableText::WordStyle {
  int font_index;
  float size;  // without widening
  float char_space, extra_space = 0, extra_advance = 0;
  int horz_scale;
  // Negative means that the letter is measured by itself; 0 is a real width, of a letter that
  // another's glyph draws too.
  int joined_width = -1;
  uint32_t code = pdf::kNoCharCode;
  // Null leaves out the widening by the style matrix.
  const CJXQPVT_WordProps* props = nullptr;
};

// Works in layers. The text's settings come first; properties then add their character code and
// extra space, even in plain text; rich text alone also takes font, size, spacing and scale from
// them.
CJXQPDF_VariableText::WordStyle CJXQPDF_VariableText::StyleOf(const CJXQPVT_WordInfo& word) const {
  const CJXQPVT_WordProps* const props = word.props.get();
  WordStyle style{.font_index = word.font_index,
                  .size = font_size_,
                  .char_space = char_space_,
                  .horz_scale = horz_scale_,
                  .joined_width = JoinsLetters() ? word.joined_width : -1,
                  .props = props};
  if (!props) return style;
  style.code = props->char_code;
  style.extra_space = props->extra_space;
  if (!rich_text_) return style;
  style.font_index = props->font_index;
  style.size = props->EffectiveSize();
  style.char_space = props->char_space;
  style.extra_advance = props->extra_advance;
  // A negative scale still takes up positive room.
  style.horz_scale = std::abs(props->horz_scale);
  return style;
}

float CJXQPDF_VariableText::ComputeCharWidth(const WordStyle& style, char32_t character) const {
  const float size = style.props ? WidenedSize(style.size, *style.props) : style.size;
  // A joined width goes before anything the provider would say. A password character replaces the
  // real one, and the code is dropped with it, since it would select the real character's glyph.
  const int width =
      style.joined_width >= 0 ? style.joined_width
      : provider_ ? provider_->GetCharWidth(style.font_index, password_char_ ? password_char_ : character,
                                            password_char_ ? pdf::kNoCharCode : style.code)
                  : 0;
  // Spaces shrink and grow with the horizontal scale, but extra_advance does not. Width 500 at
  // size 12 with char_space 1, scale 50 and extra_advance 2 gives (6 + 1) * 0.5 + 2 = 5.5.
  return (static_cast<float>(width) * size * kEm + style.char_space + style.extra_space) *
             static_cast<float>(style.horz_scale) * kPerCent +
         style.extra_advance;
}

// Stores the widths in the words, where StyleOf picks them up. It has to run again after letters
// or fonts change, before widths are asked for, or the old ones are used.
void CJXQPDF_VariableText::MeasureJoinedLetters(CSection& section) const {
  if (!provider_ || !JoinsLetters()) return;
  const auto joins = [&](int i) {
    const char16_t letter = section.words[i].character;
    return IsArabicBlockChar(letter) && !IsArabicIndicDigit(letter);
  };
  for (int begin = 0; begin < section.WordCount();) {
    // Clears what an earlier run left, also for words that no longer join.
    section.words[begin].joined_width = -1;
    if (!joins(begin)) {
      ++begin;
      continue;
    }
    const int font = section.words[begin].font_index;
    std::u16string letters;
    int end = begin;
    // A change of font ends the run, because one font has to shape all its letters. The run holds
    // at least the word at begin, so the outer loop moves on.
    for (; end < section.WordCount() && section.words[end].font_index == font && joins(end); ++end)
      letters += section.words[end].character;
    const std::vector<int> widths = provider_->GetJoinedWidths(font, letters);
    // Relies on one width for each letter passed. An empty result means that the letters stand
    // alone.
    for (int i = begin; i < end; ++i) section.words[i].joined_width = widths.empty() ? -1 : widths[i - begin];
    begin = end;
  }
}

// The first half of a surrogate pair carries the width of the whole character, so the second adds
// nothing and widths can be summed over all units.
float CJXQPDF_VariableText::GetWordWidth(const CSection& section, int index, bool with_justification) const {
  const CJXQPVT_WordInfo& word = section.words[index];
  if (word.character == kZeroWidthSpace || section.IsSecondHalf(index) || word.IsHidden()) return 0;
  WordStyle style = StyleOf(word);
  const int next = section.IsSecondHalf(index + 1) ? index + 2 : index + 1;
  // Inside a cluster, spacing would pull a mark away from its base; it follows the cluster's last
  // character instead.
  if (section.ContinuesCluster(next)) style.char_space = 0;
  if (with_justification) style.extra_space += word.justify_space;
  return ComputeCharWidth(style, section.CodePointAt(index));
}

float CJXQPDF_VariableText::GetWordWidth(const CJXQPVT_Word& word) const {
  // Points at the caller's properties without owning them, so nothing is freed when it goes. It
  // must not outlive this call.
  const std::shared_ptr<const CJXQPVT_WordProps> borrowed(std::shared_ptr<void>(), &word.props);
  return ComputeCharWidth(StyleOf({.font_index = word.font_index, .props = borrowed}), word.code_point);
}

// As plain text, which properties do not change.
float CJXQPDF_VariableText::GetMeasureWidth(const CSection& section, int index, float size) const {
  if (section.IsSecondHalf(index)) return 0;
  const CJXQPVT_WordInfo& word = section.words[index];
  const int next = section.IsSecondHalf(index + 1) ? index + 2 : index + 1;
  // Leaves props null, so no style matrix widens the result, but keeps the character code so that
  // the same glyph is measured.
  const WordStyle style{.font_index = word.font_index,
                        .size = size,
                        .char_space = section.ContinuesCluster(next) ? 0 : char_space_,
                        .horz_scale = horz_scale_,
                        .joined_width = JoinsLetters() ? word.joined_width : -1,
                        .code = word.props ? word.props->char_code : pdf::kNoCharCode};
  return ComputeCharWidth(style, section.CodePointAt(index));
}

// ---- Heights ----

float CJXQPDF_VariableText::GetFontAscent(int font_index, float size) const {
  return provider_ ? static_cast<float>(provider_->GetFontAscent(font_index)) * size * kEm : 0;
}

float CJXQPDF_VariableText::GetFontDescent(int font_index, float size) const {
  return provider_ ? static_cast<float>(provider_->GetFontDescent(font_index)) * size * kEm : 0;
}

// A line of small glyphs need not keep the room that the font's tallest would take.
pdf::LineMetrics CJXQPDF_VariableText::TightenedMetrics(pdf::LineMetrics metrics, int font_index,
                                                        char32_t character, uint32_t code, float size) const {
  if (!glyph_box_metrics_ || !provider_) return metrics;
  const pdf::GlyphBox box = provider_->GetCharBBox(font_index, character, code);
  // An empty box, as a blank may have, says nothing about height.
  if (box.left >= box.right || box.bottom >= box.top) return metrics;
  const float top = static_cast<float>(box.top) * size * kEm;
  const float bottom = static_cast<float>(box.bottom) * size * kEm;
  // Glyphs of at least half the line's height keep the usual metrics. With ascent 9 and descent
  // -3, a glyph has to be lower than 6 to go on.
  if (top - bottom >= (metrics.ascent - metrics.descent) / 2) return metrics;
  const float ascent = static_cast<float>(provider_->GetFaceAscender(font_index)) * size * kEm;
  const float descent = static_cast<float>(provider_->GetFaceDescender(font_index)) * size * kEm;
  // The face's own metrics are taken if they hold the glyph and lie within the given ones, so the
  // result never grows. With 9 and -3 given, a face of 8 and -2 is accepted for a full stop.
  const bool fits =
      top <= ascent && descent <= bottom && ascent <= metrics.ascent && metrics.descent <= descent;
  return fits ? pdf::LineMetrics{ascent, descent} : metrics;
}

pdf::LineMetrics CJXQPDF_VariableText::GetWordMetrics(const CSection& section, int index,
                                                      bool ignore_script) const {
  const CJXQPVT_WordInfo& word = section.words[index];
  const WordStyle style = StyleOf(word);
  // With ignore_script, rich text is measured at the font_size of its properties instead of their
  // effective size.
  const float size = rich_text_ && word.props && ignore_script ? word.props->font_size : style.size;
  const pdf::LineMetrics metrics{GetFontAscent(style.font_index, size),
                                 GetFontDescent(style.font_index, size)};
  return TightenedMetrics(metrics, style.font_index, section.CodePointAt(index), style.code, size);
}

pdf::LineMetrics CJXQPDF_VariableText::GetMeasureMetrics(const CSection& section, int index,
                                                         float size) const {
  const CJXQPVT_WordInfo& word = section.words[index];
  pdf::LineMetrics metrics{GetFontAscent(word.font_index, size), GetFontDescent(word.font_index, size)};
  if (glyph_box_metrics_ && provider_) {
    const uint32_t code = word.props ? word.props->char_code : pdf::kNoCharCode;
    const pdf::GlyphBox box = provider_->GetCharBBox(word.font_index, section.CodePointAt(index), code);
    const float height = static_cast<float>(box.top - box.bottom) * size * kEm;
    if (box.left < box.right && height > 0 && height < (metrics.ascent - metrics.descent) / 2) {
      metrics.ascent -= (metrics.ascent - metrics.descent) / 4;
      metrics.descent += (metrics.ascent - metrics.descent) / 4;
    }
  }
  if (!word.props) return metrics;
  const CJXQ_Matrix& m = word.props->style_matrix;
  // Heights are taken relative to the width. With a = 1 and d = 2, metrics of 8 and -2 become 16
  // and -4; with a = 2 and d = 1 they stay 8 and -2. A zero a counts as 1, to avoid dividing by
  // it.
  const float width = m.a != 0 ? std::abs(m.a) : 1;
  const float height = m.a <= m.d ? std::abs(m.d) : std::abs(m.a);
  return {std::abs(std::max(m.a, m.d)) * metrics.ascent / width, metrics.descent / width * height};
}

float CJXQPDF_VariableText::GetWordAscent(const CJXQPVT_Word& word) const {
  return rich_text_ ? GetFontAscent(word.props.font_index, word.props.EffectiveSize())
                    : GetFontAscent(word.font_index, font_size_);
}

float CJXQPDF_VariableText::GetWordDescent(const CJXQPVT_Word& word) const {
  return rich_text_ ? GetFontDescent(word.props.font_index, word.props.EffectiveSize())
                    : GetFontDescent(word.font_index, font_size_);
}

// Font and size are chosen by rich_text_ just as in GetWordAscent and GetWordDescent. They have to
// agree, or the glyph's box would be compared with metrics of another font or size.
pdf::LineMetrics CJXQPDF_VariableText::GetWordAscentDescent(const CJXQPVT_Word& word) const {
  const pdf::LineMetrics metrics{GetWordAscent(word), GetWordDescent(word)};
  return TightenedMetrics(metrics, rich_text_ ? word.props.font_index : word.font_index, word.code_point,
                          word.props.char_code, rich_text_ ? word.props.EffectiveSize() : font_size_);
}

bool CJXQPDF_VariableText::IsCharCodeValid(int font_index, char32_t character, uint32_t code) const {
  // Accepted even without a provider, as it needs no glyph.
  return character == kZeroWidthSpace ||
         (provider_ && provider_->IsCharSupported(font_index, character, code));
}
