// From text objects to words.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>

#include "base/numbers.h"
#include "base/text/presentation_forms.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "editors/section/actual_text.h"
#include "editors/section/from_page/block_lines.h"
#include "editors/section/typing_properties.h"
#include "editors/section/word_order.h"
#include "editors/section/word_runs.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/interaction/font_survey.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/text/merge/decorations.h"
#include "pdf/text/merge/paragraph_split.h"
#include "pdf/text/merge/text_box_merge.h"
#include "services/engine_context.h"

namespace word_style = pdf::word_style;
using editors::kEm;
using editors::kPerCent;
using editors::TextSource;
using Converter = CJXQPDF_SectionTextConverter;

namespace {

// A lam and the alef behind it are one letter.
std::u16string FoldLamAlef(std::u16string text) {
  constexpr std::pair<char16_t, char16_t> kLigatures[] = {
      {0x622, 0xFEF5}, {0x623, 0xFEF7}, {0x625, 0xFEF9}, {0x627, 0xFEFB}};
  // Folds a text of exactly these two letters: U+0644 U+0627 becomes U+FEFB. Longer texts stay as
  // they are, even if they contain the pair.
  if (text.size() != 2 || text[0] != 0x644) return text;
  for (const auto& [alef, ligature] : kLigatures) {
    if (text[1] == alef) return {ligature};
  }
  return text;
}

// Some fonts call each letter by the shape that it has among its neighbours.
std::u16string WithoutShape(std::u16string text) {
  if (text.size() != 1 || !IsArabicBlockChar(text[0]) || !base::IsPresentationForm(text[0])) return text;
  std::u16string letter = DecomposeUnicodeChar(text[0]);
  // A shape that stands for several letters, such as the ligatures from FoldLamAlef, stays whole:
  // a word holds one character, and here just the shape is to go.
  const bool is_letter = letter.size() == 1 && base::MajorClassOf(letter[0]) == base::MajorClass::Letter;
  return is_letter ? letter : text;
}

// Returns at least one unit, on which TextOfGlyph and its callers rely when they read the first.
// If the font names no letter, a CID font is asked for the first code that its face has for the
// glyph; where this fails as well, the text is a single zero.
std::u16string UnicodeForCode(const CJXQPDF_Font& font, uint32_t code) {
  std::u16string text = FoldLamAlef(std::u16string(std::u16string_view(font.UnicodeFromCharCode(code))));
  if (text.empty() || text[0] == 0) {
    const int glyph = font.AsCIDFont() ? font.GlyphForCharCode(code).index : -1;
    text.assign(1, glyph >= 0 ? static_cast<char16_t>(font.GetFirstFaceCode(glyph)) : u'\0');
  }
  return WithoutShape(std::move(text));
}

// Some Arabic fonts say that their blank is a vowel mark.
bool IsBlankCalledMark(const CJXQPDF_Font& font, uint32_t code, std::u16string_view letters) {
  if (letters.size() != 1 || base::MajorClassOf(letters[0]) != base::MajorClass::Mark) return false;
  const pdf::FontGlyph glyph = font.GlyphForCharCode(code);
  // A real mark has ink or takes no room. What advances, has a glyph other than 0 and draws
  // nothing is a blank, whatever the font calls it.
  return font.GetCharAdvance(code) > 0 && glyph.index > 0 && !glyph.face->GlyphHasInk(glyph.index);
}

// The letters of one glyph. Where they differ from those of the font, the word gets the flag
// kOtherText.
struct GlyphText {
  std::u16string letters;
  bool is_other = false;  // than the font says
};

// `told` is what the application has found out about the glyph; empty where the font is right.
GlyphText TextOfGlyph(const CJXQPDF_Font& font, uint32_t code, std::u16string told) {
  GlyphText text{UnicodeForCode(font, code)};
  const size_t letter = text.letters.find_first_not_of(u' ');
  // Some programs call each blank a usual one and one at which no line ends. The dots of a leader may be
  // called " .".
  if (text.letters == u" \u00A0") {
    text = {u" ", true};
  } else if (letter != 0 && letter != text.letters.npos) {
    // Blanks before a letter are cut off, so " ." becomes ".". A text of nothing but blanks has no
    // such letter and stays.
    text = {text.letters.substr(letter), true};
  }
  // Just the first unit is compared: a ligature whose first letter agrees with what was told keeps
  // all the letters that the font gives.
  if (!told.empty() && told[0] != text.letters[0]) text = {std::move(told), true};
  // Comes last, so that it also holds for a mark that the application was told.
  if (IsBlankCalledMark(font, code, text.letters)) text = {u" ", true};
  return text;
}

// Puts alpha, from 0 to 255, into the top byte above the RGB value. A colour that has no RGB value
// counts as the default Rgb8.
uint32_t FillArgbOf(const CJXQPDF_PageObject& object, int alpha) {
  const pdf::Rgb8 rgb = object.color_state->fill_color.GetRGB().value_or(pdf::Rgb8{});
  return static_cast<uint32_t>(alpha) << 24 | rgb.AsRgbWord();
}

// Compares each decoration with the box of the word, so place, width, ascent, descent, size and
// colour of the word have to be set before. Flags add up: a word may be underlined and highlighted
// at once. Of several highlights, the last one gives the colour.
void ApplyDecorations(CJXQPVT_Word& word, const std::vector<MergePathRect>& decorations,
                      editors::PageGlyphs& glyphs) {
  const CJXQ_FloatRect box{word.x, word.x + word.width, word.y + word.descent, word.y + word.ascent};
  for (const MergePathRect& decoration : decorations) {
    if (!decoration.path || decoration.path->color_state.IsNull()) continue;
    const CJXQPDF_PathObject& path = *decoration.path;
    const uint32_t color = FillArgbOf(path, base::RoundToInt(path.general_state.GetFillAlpha() * 255));
    const pdf::Decoration kind = ClassifyDecoration(color, word.props.fill_color, decoration.rect, box,
                                                    base::ToIntClamped(word.font_size), path.IsFilled());
    // A glyph number of 0 means that the word has none on the page, and there is nothing to tie
    // the path to.
    if (kind != pdf::Decoration::None && word.props.on_page.glyph != 0)
      glyphs.AddMark(word.props.on_page.glyph, &path);
    switch (kind) {
      case pdf::Decoration::Underline:
        word.props.style_flags |= word_style::kUnderline;
        break;
      case pdf::Decoration::Strikeout:
        word.props.style_flags |= word_style::kStrikeOut;
        break;
      case pdf::Decoration::Highlight:
        word.props.style_flags |= word_style::kHighlight;
        word.props.highlight_color = color;
        break;
      case pdf::Decoration::None:
        break;
    }
  }
}

void ApplyStyleFlags(const CJXQPDF_Font& font, bool is_vertical, CJXQPVT_Word& word) {
  constexpr int kFillAndStroke = 2;
  const CJXQ_Matrix& style = word.props.style_matrix;
  // Shear as a part of the height: c = 0.25 with d = 1 gives 0.25, which counts as slanted type.
  // Flat or flipped matrices, where d is not above zero, count as upright and are not divided by.
  const float slant = style.d > FLT_EPSILON ? std::abs(style.c) / style.d : 0;
  // Letters filled and stroked look bold. A face that is bold already needs no flag for it.
  if (word.props.render_mode == kFillAndStroke && !font.GetFace().IsBold())
    word.props.style_flags |= word_style::kSyntheticBold;
  if (slant > 0.2f && slant < 0.35f && !font.GetFace().IsItalic())
    word.props.style_flags |= word_style::kSyntheticItalic;
  // Vertical fonts show Latin letters upright, too.
  const bool stands = word.character > 0xFF || font.IsVerticalCIDFont();
  if (is_vertical && stands) word.props.style_flags |= word_style::kVertical;
}

// Tells whether an object can serve as the one from which the gap to the next is measured. Codes
// for which the font gives no character or several units don't count.
bool HasMoreThanThaiMarks(const CJXQPDF_TextObject& text) {
  for (const uint32_t code : text.GetCharCodes()) {
    const CJXQ_WideString character = text.GetFont()->UnicodeFromCharCode(code);
    if (character.size() == 1 && !IsThaiCombiningChar(character[0])) return true;
  }
  return false;
}

// What the page says that an object means (ISO 32000-1, 14.9.4), if that is this object's alone.
std::u16string OwnActualText(const TextBoxLine& line, const CJXQPDF_TextObject& text) {
  const std::vector<const CJXQPDF_Dictionary*> own = editors::ActualTextsOf(text);
  const auto is_shared = [&](const auto& attr) {
    // Objects that share one entry each show a part of its text, and nothing tells which. The
    // entries are compared by address, so two with equal texts are still two.
    if (!attr->object || attr->object == &text) return false;
    const std::vector<const CJXQPDF_Dictionary*> others = editors::ActualTextsOf(*attr->object);
    return !others.empty() && others[0] == own[0];
  };
  // The test for an empty list must come first, since is_shared reads own[0].
  if (own.empty() || std::ranges::any_of(line.objects, is_shared)) return {};
  return std::u16string(own[0]->GetUnicodeTextFor("ActualText"));
}

// Glyphs mean other letters than their font says.
void SetLetters(std::u16string_view text, std::vector<CJXQPVT_Word>& words) {
  std::u32string letters;
  for (size_t i = 0; i < text.size();) letters += base::NextCodePoint(text, i);
  // The letters can be handed out just if there is one for each word. Otherwise, or with control
  // characters or half pairs among them, the words keep what the font says.
  const bool is_said = letters.size() == words.size() && std::ranges::all_of(letters, [](char32_t letter) {
                         return letter >= U' ' && !base::IsSurrogate(letter);
                       });
  const auto is_same = [](const CJXQPVT_Word& word, char32_t letter) { return word.character == letter; };
  if (!is_said || std::ranges::equal(words, letters, is_same)) return;
  std::vector<CJXQPVT_Word> said;
  for (size_t i = 0; i < words.size(); ++i) {
    CJXQPVT_Word word = words[i];
    word.props.style_flags |= word_style::kOtherText;
    word.code_point = letters[i];
    std::u16string units;
    base::AppendUtf16CodePoint(units, letters[i]);
    // U+1D400 becomes two words, 0xD835 and 0xDC00. The first has the code point and the width,
    // the second has 0 for both, so that the width of the line stays the same.
    for (const char16_t unit : units) {
      word.character = unit;
      said.push_back(word);
      word.code_point = 0;  // in the second half of a pair, which takes no room
      word.width = 0;
    }
  }
  words = std::move(said);
}

// From text space, which is upside down in some Type 3 fonts.
CJXQ_Matrix Upright(CJXQ_Matrix matrix, float size) {
  // The sign of the size moves into the matrix here; WordLike then goes on with the absolute size.
  if (size < 0) {
    matrix.c = -matrix.c;
    matrix.d = -matrix.d;
  }
  return matrix;
}

// Some producers write blanks as letter spacing, and take it back by kerning where letters stand close.
// Others so go on to the next column behind a single letter.
float LetterSpacing(const CJXQPDF_TextObject& text) {
  constexpr float kSame = 0.1f;  // of the spacing
  const float spacing = text.text_state->char_spacing, size = text.GetFontSize();
  // Spacing that is zero or draws letters together is no blank. The test also keeps the size from
  // being zero in the division below.
  if (spacing <= 0 || size <= 0) return spacing;
  const std::span<const pdf::TextItem> items = text.GetItems();
  const auto takes_back = [&](const pdf::TextItem& item) {
    // Kerning counts in thousandths of the size: 250 at size 12 is 3, which takes back a spacing
    // of 3.
    return item.IsKerning() && std::abs(item.position * kEm * size - spacing) < kSame * spacing;
  };
  // Three or more characters without such kerning are truly spaced. One or two may still be the
  // end of a column, so they go through the test below.
  if (text.CountChars() > 2 && std::ranges::none_of(items, takes_back)) return spacing;
  const auto last =
      std::find_if(items.rbegin(), items.rend(), [](const pdf::TextItem& item) { return !item.IsKerning(); });
  const int last_advance = last == items.rend() ? 0 : text.GetFont()->GetCharAdvance(last->code);
  // The spacing is dropped if it is as wide as a gap between words, measured in ems and against
  // the advance of the last glyph. Kernings behind that glyph were skipped above.
  return pdf::IsWordGap(spacing / (size * kEm), /*space=*/0, last_advance) ? 0 : spacing;
}

// What all words of a text object have in common. `size` is that of the font in ems.
CJXQPVT_Word WordLike(const TextObjAttr& attr, int font_index, float size) {
  const CJXQPDF_TextObject& text = *attr.object;
  const CJXQPDF_TextStateData& state = *text.text_state;
  const CJXQ_Matrix matrix = Upright(attr.upright_matrix, size);
  CJXQPVT_Word word;
  CJXQPVT_WordProps& props = word.props;
  props.horz_scale = base::ToIntClamped(state.horizontal_scale);
  // ApplyAdjustment has this scale in its divisor, and a scale below half a per cent may round to
  // 0.
  if (props.horz_scale == 0) props.horz_scale = 100;
  props.char_space = LetterSpacing(text);
  props.render_mode = static_cast<int>(state.render_mode);
  if (!text.color_state.IsNull()) {
    props.fill_color = FillArgbOf(text, base::ToIntClamped(text.general_state.GetFillAlpha() * 255));
  }
  word.font_index = props.font_index = font_index;
  // The line width of stroked text counts in a space of its own.
  const float pen = std::sqrt(std::abs(state.ctm.a * state.ctm.d - state.ctm.b * state.ctm.c));
  props.stroke_width = text.stroke_style.IsNull() ? 0 : text.stroke_style->line_width * (pen > 0 ? pen : 1);
  props.text_matrix = pdf::LinearMap::Of(Upright(text.GetTextMatrix(), size)).ToMatrix();
  props.style_matrix = pdf::LinearMap::Of(matrix).ToMatrix();
  // In text turned by a quarter, d is near zero and the height is found in b. With a height of 2,
  // a state size of 10 and a font size of 1 em, the word gets 20.
  const float height = std::abs(std::abs(matrix.d) < FLT_EPSILON ? matrix.b : matrix.d);
  word.font_size = props.font_size = height * state.font_size * std::abs(size);
  return word;
}

void ApplyAdjustment(const pdf::TextItemAdjustment& adjustment, float scale, CJXQPVT_Word& word) {
  // Offsets are kept relative to the size, so that they grow with it: at size 12 and 100 per cent
  // the unit is 0.012, and an offset of 1.2 becomes 100. With a unit of zero they stay as they
  // were.
  const float unit = word.font_size * kEm * static_cast<float>(std::abs(word.props.horz_scale)) * kPerCent;
  if (unit > 0) {
    word.glyph_offset_x = adjustment.offset.x * scale / unit;
    word.glyph_offset_y = adjustment.offset.y * scale / unit;
  }
  // Overwrites the mark, so this has to run before AppendLetters, which sets it for the further
  // letters of a ligature.
  word.continues_cluster = adjustment.flag != 0;
}

// The glyph of a ligature draws several letters. All but the first take no room; on a line that is read from
// right to left they stand before it. `word` is the first one.
void AppendLetters(CJXQPVT_Word word, std::u16string_view letters, std::vector<CJXQPVT_Word>& words) {
  const size_t begin = words.size();
  words.push_back(word);
  word.width = 0;
  // Letters above U+FFFF come as two units that are one letter. The second is no part of a
  // ligature, and so gets neither the flag nor the mark for a cluster.
  const bool is_pair = word.code_point > 0xFFFF;
  for (size_t k = 1; k < letters.size(); ++k) {
    const bool is_second_half = is_pair && k == 1;
    word.character = letters[k];
    word.code_point = is_second_half ? 0 : letters[k];
    if (!is_second_half) {
      word.props.style_flags |= word_style::kNoOwnGlyph;
      word.continues_cluster = true;
    }
    words.push_back(word);
  }
  // Turns just the words added here. Those of earlier glyphs, before `begin`, stay in place.
  if (IsRightToLeftChar(letters[0])) std::reverse(words.begin() + static_cast<ptrdiff_t>(begin), words.end());
}

}  // namespace

pdf::ScriptKind Converter::ScriptKindAgainst(const Section& section, const CJXQPVT_Word& reference,
                                             const CJXQ_FloatRect& rect) const {
  const auto [ascent, descent] = section.GetWordAscentDescent(reference);
  switch (ScriptPositionOf(ascent, descent, reference.y, rect)) {
    case pdf::ScriptPosition::Superscript:
      return pdf::ScriptKind::Superscript;
    case pdf::ScriptPosition::Subscript:
      return pdf::ScriptKind::Subscript;
    default:
      return pdf::ScriptKind::Normal;
  }
}

// Raised and lowered text is smaller than the regular text before it.
pdf::ScriptKind Converter::FindScript(const Section& section, const CJXQPVT_Word& previous,
                                      const TextObjAttr& attr, const CJXQPDF_Font& font, float font_size) {
  constexpr float kSmallest = 0.49f, kLargest = 0.77f;  // of the regular size
  // The first object of a line comes with an empty word before it, and there is nothing to compare
  // it with.
  if (previous.font_size == 0) return pdf::ScriptKind::Normal;
  // Scripts and breaks are not remembered, so that a second exponent is still measured against the
  // regular letter and not against the first exponent.
  if (previous.props.script_kind == pdf::ScriptKind::Normal && !pdf::IsBreakWord(previous))
    last_word_ = previous;
  const bool has_size = !font.AsType3Font() || font.AsType3Font()->IsEmSizeKnown();
  if (!has_size || last_word_.font_size == 0) return pdf::ScriptKind::Normal;
  const float ratio = font_size / last_word_.font_size;
  const bool is_small = ratio > kSmallest && ratio < kLargest;
  // Size alone isn't enough: 7 after 12 gives 0.58 and is small, but the box must also stand
  // higher or lower than the regular word. 10 after 12 gives 0.83 and is regular text.
  return is_small ? ScriptKindAgainst(section, last_word_, attr.box) : pdf::ScriptKind::Normal;
}

// Measures each font once and keeps the result. Without a document to measure in, the font is
// taken as it is.
const pdf::FontInEms& Converter::InEms(const pdf::FontPtr& font) {
  const auto [entry, is_new] = in_ems_.try_emplace(font);
  CJXQPDF_Document* const document = fonts_.OwnerDocument();
  if (is_new) entry->second = document ? pdf::MeasureInEms(*document, font) : pdf::FontInEms{font};
  return entry->second;
}

Converter::Words Converter::TextObjectToWords(const Section& section, const CJXQPVT_Word& previous,
                                              const TextObjAttr& attr,
                                              const std::vector<MergePathRect>& decorations,
                                              TextSource source) {
  if (!attr.object || !attr.object->GetFont()) return {};
  const CJXQPDF_TextObject& text = *attr.object;
  // The measured font may be another object than the one in the text. Widths, codes and glyphs
  // come from it, while the survey is asked about the font of the text.
  const pdf::FontInEms& in_ems = InEms(text.text_state->font);
  const CJXQPDF_Font& font = *in_ems.font;
  const CJXQPVT_Word model = WordLike(attr, fonts_.GetOrAddFont(in_ems.font), in_ems.size);
  const CJXQ_Matrix& matrix = attr.upright_matrix;
  // The size of a word is its height. With a = 0.8, d = 1 and size 10, letters are 8 wide for each
  // em, and widths are counted from that.
  const float horizontal_size = std::abs(matrix.d) > FLT_EPSILON
                                    ? std::abs(matrix.a) * model.font_size / std::abs(matrix.d)
                                    : model.font_size;

  const pdf::ScriptKind script = FindScript(section, previous, attr, font, model.font_size);

  // Text that runs down hangs from the middle of its column.
  const bool runs_down = font.IsVerticalCIDFont();
  const CJXQ_Matrix to_row =
      text.GetTextMatrix() * attr.parent_matrix *
      MakeRectCenterRotationMatrix(section.GetPDFPage()->GetBBox(), attr.angle, /*reverse=*/true);

  // Only text of the page itself has a survey and glyph numbers; for any other source both stay
  // out.
  const CJXQPDF_Page* const page = source == TextSource::Page ? section.GetPDFPage() : nullptr;
  const pdf::FontSurvey* const survey = page ? section.GetPageView()->PageViewGetFontSurvey().get() : nullptr;
  const std::optional<size_t> drawn_at = page ? page->GetObjectIndex(&text) : std::nullopt;
  Words words;
  for (int i = 0; i < text.CountItems(); ++i) {
    const pdf::TextItem& item = text.GetItems()[i];
    // Origins are indexed by item, with kernings counted, so `i` must not be replaced by a count
    // of glyphs. Text that runs down takes its place from the item instead and needs no origin.
    if (item.IsKerning() || (!runs_down && i >= std::ssize(attr.char_origins))) continue;
    const auto [letters, is_other_text] =
        TextOfGlyph(font, item.code, survey ? survey->GetText(*text.GetFont(), item.code) : std::u16string());
    CJXQPVT_Word word = model;
    if (is_other_text) word.props.style_flags |= word_style::kOtherText;
    const CJXQ_PointF origin = runs_down ? to_row.Transform({0, item.position}) : attr.char_origins[i];
    word.x = origin.x;
    word.y = origin.y;
    word.character = letters[0];
    word.props.extra_space = letters[0] == u' ' || item.code == ' ' ? text.text_state->word_spacing : 0;
    word.width = static_cast<float>(font.GetCharAdvance(item.code)) * horizontal_size * kEm;
    word.props.char_code = item.code;
    if (drawn_at) word.props.on_page.glyph = glyphs_.Add(&text, i, *drawn_at);
    word.props.script_kind = script;
    if (script != pdf::ScriptKind::Normal) {
      // A script keeps the regular size and has its smallness in the scale: 7 after 12 becomes
      // size 12 with a scale of 0.58. FindScript thus finds a regular size in the next word, too.
      word.font_size = word.props.font_size = previous.props.font_size;
      word.props.script_scale = model.font_size / last_word_.font_size;
    }
    size_t index = 0;
    word.code_point = base::NextCodePoint(letters, index);
    // Asked after font, size and script are set, since the answer is for this very word. The
    // decorations below need both values.
    const auto [ascent, descent] = section.GetWordAscentDescent(word);
    word.ascent = ascent;
    word.descent = descent;
    if (runs_down) word.y -= (ascent + descent) / 2;
    ApplyDecorations(word, decorations, glyphs_);
    ApplyStyleFlags(font, section.IsVertical(), word);
    if (source == TextSource::Page) ApplyAdjustment(text.GetItemAdjustment(i), std::abs(matrix.a), word);
    AppendLetters(word, letters, words);
  }
  return words;
}

// ---- Lines ----

// The room that the fractions of a line take: scripts of which one begins before the last.
static std::vector<CJXQ_FloatRect> FractionsOf(const TextBoxLine& line) {
  std::vector<CJXQ_FloatRect> fractions;
  const auto is_attached = [](const auto& attr) { return attr->attached; };
  // Exponents that follow each other go from left to right. A box that begins before the last one
  // lies above or below it, as numerator and denominator do.
  const auto goes_back = [](const auto& a, const auto& b) { return b->box.left < a->box.left; };
  for (auto begin = line.objects.begin(); begin != line.objects.end();) {
    begin = std::find_if(begin, line.objects.end(), is_attached);
    const auto end = std::find_if_not(begin, line.objects.end(), is_attached);
    if (std::adjacent_find(begin, end, goes_back) != end) {
      CJXQ_FloatRect& box = fractions.emplace_back();
      for (const auto& attr : std::ranges::subrange(begin, end)) box.UnionNonEmpty(attr->box);
    }
    begin = end;
  }
  return fractions;
}

// The first word that tells the script decides for the line: Thai keeps the order of drawing, an
// Arabic mark calls for clusters. Without either, words are sorted by place.
void Converter::OrderLineWords(Words& words) {
  for (const CJXQPVT_Word& word : words) {
    const pdf::FontCharset charset = fonts_.CharsetOfChar(word.character, pdf::FontCharset::kDefault);
    if (charset == pdf::FontCharset::kThai) return;  // drawn in order, marks included
    if (charset == pdf::FontCharset::kArabic && HasArabicMarkDecomposition(word.character)) {
      return editors::OrderByClusters(words, [&](const CJXQPVT_Word& mark) {
        const pdf::GlyphBox box = fonts_.GetFontByIndex(mark.font_index)->GetCharBox(mark.props.char_code);
        // A mark is placed by the middle of its ink, since its origin may lie beside its letter:
        // from 100 to 300 at size 10, that is 2 behind the origin.
        return mark.x + static_cast<float>(box.left + box.right) / 2 * kEm * mark.font_size;
      });
    }
  }
  editors::OrderByPlace(words);
}

// Turns the objects of a line into words in order, with blanks where gaps ask for them. The
// objects are returned as well, since they leave the page when the words take their place.
Converter::Line Converter::AssembleLineWords(const Section& section, const TextBoxLine& line,
                                             TextSource source, bool always_spaces) {
  const bool finds_spaces = always_spaces || IsContextFeatureEnabled();
  Line result;
  CJXQPVT_Word last;
  CJXQ_FloatRect previous;
  bool has_new_space = false;
  for (const auto& attr : line.objects) {
    Words words = TextObjectToWords(section, last, *attr, line.decorations, source);
    // An object without words isn't listed either, so it stays on the page.
    if (words.empty()) continue;
    SetLetters(OwnActualText(line, *attr->object), words);
    result.objects.push_back(attr->object);
    // Copies drawn over the same text have to go with it, or they would show behind the edited
    // words.
    result.objects.insert(result.objects.end(), attr->reprints.begin(), attr->reprints.end());
    if (finds_spaces && NeedsSpaceBetween(previous, attr->box, last) && !result.words.empty()) {
      AppendSpaceWord(result.words, last.font_size);
      has_new_space = true;
    }
    result.words.insert(result.words.end(), words.begin(), words.end());
    last = words.back();
    // An accent ends within its letter: measured from there, the next letter would seem to follow a blank.
    const bool is_accent = attr->box.left >= previous.left && attr->box.right <= previous.right;
    if (finds_spaces && !is_accent && HasMoreThanThaiMarks(*attr->object)) previous = attr->box;
  }
  OrderLineWords(result.words);
  // Needs the words in their order on the line. It is left out as soon as a blank was put in
  // above.
  if (!has_new_space) editors::RemoveOverlappingSpaces(result.words);
  FillGaps(result.words);
  // No line ends within a fraction.
  for (const CJXQ_FloatRect& fraction : FractionsOf(line)) {
    // Blanks with a code of their own are written on the page and stay. Those without one go if
    // they lie wholly within the fraction.
    std::erase_if(result.words, [&](const CJXQPVT_Word& word) {
      return word.character == u' ' && word.props.char_code == pdf::kNoCharCode && word.x > fraction.left &&
             word.x + word.width < fraction.right;
    });
  }
  return result;
}

// Null means that the section has no page; a block without text gives an empty list.
std::optional<Converter::Words> Converter::BuildSectionWords(const TextBoxBlock& block,
                                                             const Section& section) {
  if (!section.GetPDFPage()) return std::nullopt;
  // The regular word and the glyph numbers belong to one block and must not reach into the next.
  last_word_ = {};
  glyphs_ = {};
  const float least_distance = pdf::LeastLineDistance(block);
  Words words;
  for (size_t i = 0; i < block.lines.size(); ++i) {
    Words line = AssembleLineWords(section, block.lines[i], TextSource::Page, /*always_spaces=*/true).words;
    if (line.empty()) continue;
    const bool is_last = i + 1 == block.lines.size();
    // What follows an opening bracket or quote at the end of a line isn't joined to it by a blank.
    const bool ends =
        editors::EndsParagraph(block, i, least_distance) || IsOpeningPunctuation(line.back().character);
    const std::u16string text = editors::TextOf(line);
    // Found before a blank is added and before runs are mirrored, as both steps below work with
    // it.
    const CJXQPDF_Text_Layout::Paragraph direction =
        CJXQPDF_Text_Layout::DirectionOf({&text, 1}, /*turns_brackets=*/true);
    if (!ends && !is_last && block.lines[i].alignment == pdf::BlockAlignment::Left)
      JoinToNextLine(line, direction);
    editors::MirrorRtlRuns(line, direction);
    pdf::AppendBreak(line, pdf::kLineEnd);
    // A paragraph end comes in addition to the line end. Of two lines that are paragraphs, the
    // first gets both and the second just the line end.
    if (ends && !is_last) pdf::AppendBreak(line, pdf::kParagraphEnd);
    words.insert(words.end(), line.begin(), line.end());
  }
  return words;
}
