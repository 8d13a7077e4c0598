/*
 * Turns laid-out text into what can be drawn: runs of codes, selection boxes, zigzags under
 * misspelled words, and the shifts that keep letters inside their plate. The walk over the layout
 * gathers words line by line, and each visitor works on one line at a time. For runs, a line is
 * first cleared of words without a glyph, then shaped in text order, then sorted into display
 * order and cut where the look or the place changes. Positions come from the layout, with the
 * caller's offset added, so a shift has to be part of that offset before runs are made.
 */
#include "pdf/form/appearance/text_runs.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/text/unicode_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/writing/text_shaper.h"

namespace pdf {
namespace {

// Glyph measures are in thousandths of the font size: 700 at size 12 gives 8.4.
constexpr float kEm = 0.001f;

using Place = CJXQPVT_WordPlace;

// Sizes that differ by less than this count as equal, so that rounding does not split a run.
constexpr float kSameSize = 1e-6f;
constexpr uint32_t kRgb = 0xFFFFFF;

CJXQPVT_WordRange WholeText(const CJXQPDF_VariableText& text) {
  return {text.GetBeginWordPlace(), text.GetEndWordPlace()};
}

// Calls `visit` with the words of each line that the range touches. A line head has no word.
template <class Visit>
void VisitLines(CJXQPDF_VariableText& text, const CJXQPVT_WordRange& range, Visit visit) {
  std::vector<CJXQPVT_Word> words;
  auto it = text.GetIterator();
  it.SetAt(range.begin);
  // The iterator steps before it reads, so the range starts behind its begin place and includes
  // its end place.
  while (it.NextWord() && it.GetAt() <= range.end) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    if (!words.empty() &&
        (words[0].place.section != word->place.section || words[0].place.line != word->place.line)) {
      // The visitor may erase or reorder the words, as GetTextRuns does, because the vector is
      // emptied right after.
      visit(words);
      words.clear();
    }
    words.push_back(*word);
  }
  // No later word announces the end of the last line, so it is handed over here. A visitor is not
  // called without words, which is why the others may read words[0] unchecked.
  if (!words.empty()) visit(words);
}

// The password character hides everything else, then comes a code that the word already carries,
// such as one from ShapeThaiMarks, and only then the font map is asked. Brackets in right-to-left
// text are mirrored for that: an opening one is looked up as a closing one. The result may be
// kNoCharCode.
uint32_t CodeOf(const CJXQPVT_Word& word, const CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts) {
  if (text.GetPasswordChar()) return fonts.GetCharCodeInFont(word.font_index, text.GetPasswordChar());
  if (word.props.char_code != kNoCharCode) return word.props.char_code;
  return fonts.GetCharCodeInFont(word.font_index,
                                 word.right_to_left ? MirroredChar(word.code_point) : word.code_point);
}

// Arabic letters join their neighbours, for which fonts have glyphs that no character names. Only the fonts
// that were added here can write those.
bool IsJoined(const CJXQPVT_Word& word, const CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts) {
  const bool has_glyph = word.shaped && word.props.char_code != kNoCharCode;
  if (!word.right_to_left || has_glyph || text.GetPasswordChar() || !IsArabicBlockChar(word.code_point))
    return false;
  const FontPtr font = fonts.GetFontByIndex(word.font_index);
  return font && font->UsesGlyphIdCodes();
}

// `words` stand from left to right.
std::vector<uint32_t> JoinedCodes(std::span<const CJXQPVT_Word> words, CJXQPDF_Font& font) {
  // Each word goes in front of those before it, which gives the reading order: C B A on the line
  // is shaped as A B C. The glyphs are put in front in the same way, so the codes stand from left
  // to right again.
  std::u16string reading;
  for (const CJXQPVT_Word& word : words) reading.insert(reading.begin(), word.character);
  std::vector<uint32_t> codes;
  for (const CJXQ_ShapedCluster& cluster : CJXQ_FontShaper(font.GetFace()).ShapeText(reading)) {
    codes.insert(codes.begin(), cluster.glyph);
    // A glyph code says nothing about its letters, so they are recorded for turning the text back
    // into characters.
    if (!cluster.characters.empty()) font.SetToUnicodeText(cluster.glyph, cluster.characters);
  }
  return codes;
}

// Thai marks have other glyphs or places where they stand on a bare letter or beside a tall one. Plain text
// has no place for those, either.
void ShapeThaiMarks(std::span<CJXQPVT_Word> words, const CJXQPDF_VariableText& text,
                    IJXQ_Edit_FontMap& fonts) {
  constexpr char16_t kSaraAm = 0x0E33;  // its own circle stands below the mark
  if (text.IsRichText() || text.GetPasswordChar()) return;
  // One shaper for each font, made when a group first needs it and used again for later groups.
  std::map<int, CJXQ_FontShaper> shapers;  // of the fonts
  for (size_t begin = 0, end = 0; begin < words.size(); begin = end) {
    std::u16string letters(1, words[begin].character);
    const auto has_mark = [&](size_t i) {
      return i < words.size() && IsThaiCombiningChar(words[i].character) &&
             words[i].font_index == words[begin].font_index;
    };
    // A group is one character and the combining marks right behind it in the same font. It holds
    // at least one word, so the outer loop always moves on.
    for (end = begin + 1; has_mark(end); ++end) letters += words[end].character;
    const bool is_before_sara_am = end < words.size() && words[end].character == kSaraAm;
    const FontPtr font = fonts.GetFontByIndex(words[begin].font_index);
    // A bare letter keeps the code it had, and so does a group whose font cannot take glyph codes.
    if (letters.size() == 1 || is_before_sara_am || !font || !font->UsesGlyphIdCodes()) continue;
    const std::vector<CJXQ_ShapedCluster> clusters =
        shapers.try_emplace(words[begin].font_index, font->GetFace()).first->second.ShapeThaiLetters(letters);
    for (size_t i = 0; i < clusters.size(); ++i) {
      // Cluster i belongs to letter i of the group, so there must not be more clusters than
      // letters.
      CJXQPVT_Word& word = words[begin + i];
      // From here on CodeOf returns this glyph and no longer asks the font map.
      word.props.char_code = static_cast<uint32_t>(clusters[i].glyph);
      word.glyph_offset_x = static_cast<float>(clusters[i].x_offset) * word.font_size * kEm;
      word.glyph_offset_y = static_cast<float>(clusters[i].y_offset) * word.font_size * kEm;
      font->SetToUnicodeText(word.props.char_code, {&letters[i], 1});
    }
  }
}

// A run has a single origin, so a word that is moved off its place can neither continue a run nor
// be continued.
bool HasOwnPlace(const CJXQPVT_Word& word) { return word.glyph_offset_x != 0 || word.glyph_offset_y != 0; }

// Justified lines have wider blanks than their font.
bool IsWideBlank(const CJXQPVT_Word& word, const CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts) {
  constexpr float kSameWidth = 0.001f;
  const FontPtr font =
      text.IsRichText() && word.character == u' ' ? fonts.GetFontByIndex(word.font_index) : nullptr;
  if (!font) return false;
  // The width that the viewer will advance by itself: a blank of a quarter em at size 12 and a
  // scale of 50 per cent takes 1.5. If the layout gave it more, the next word needs a new origin.
  const float advance = static_cast<float>(font->GetCharAdvance(CodeOf(word, text, fonts))) * word.font_size /
                        kGlyphUnitsPerEm * static_cast<float>(text.GetHorzScale()) / 100;
  return word.width > advance + kSameWidth;
}

void AppendZigzag(CJXQ_PathData& path, float left, float right, float y, float step) {
  constexpr float kLeastStep = 0.1f, kMostSteps = 10'000;
  step = std::max({step, kLeastStep, (right - left) / kMostSteps});
  path.MoveTo(left, y);
  bool is_up = true;
  // Corners alternate between y + step and y: from 0 to 10 with a step of 3 they lie at 3 (up), 6
  // (down) and 9 (up).
  for (float x = left + step; x < right; x += step) {
    path.LineTo(x, is_up ? y + step : y);
    is_up = !is_up;
  }
}

// Fonts state any ascent, so the middle of a line says little about where its letters stand. A single line
// has its capitals in the middle of the plate, or as much higher as letters need that reach below it and its
// border. In a high plate it may also stand at the top or the bottom, as far from there as from another line.
float GetShiftOfLine(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts, VerticalAlignment alignment,
                     float offset, float border) {
  constexpr float kLeading = 0.2f;  // of the font size
  auto it = text.GetIterator();
  it.SetAt(text.GetBeginWordPlace());
  const std::optional<CJXQPVT_Line> line = it.GetLine();
  const std::optional<CJXQPVT_Word> word = it.NextWord() ? it.GetWord() : std::nullopt;
  // Empty text has no word to ask, so the first font and the size of the text stand in for it.
  const int font_index = word ? word->font_index : 0;
  const FontPtr font = fonts.GetFontByIndex(font_index);
  if (!line || !font) return 0;
  const auto box_of = [&](char32_t letter) {
    const uint32_t code = fonts.GetCharCodeInFont(font_index, letter);
    return code == kNoCharCode ? GlyphBox{} : font->GetCharBox(code);
  };
  const float font_size = word ? word->font_size : text.GetFontSize(), em = font_size * kEm;
  const float above = static_cast<float>(box_of(U'H').top) * em;
  const float below = static_cast<float>(-box_of(U'p').bottom) * em;
  if (above <= 0) return 0;  // a font for other scripts, or with few letters
  const CJXQ_FloatRect plate = text.GetPlateRect();
  // What the plate has left over once a capital stands in it.
  const float room = plate.Height() - above;
  // With capitals of 8.4, descenders of 2.4 and a border of 1, a plate 20 high puts the baseline
  // at 5.8, half of the room of 11.6. In a plate 10 high half the room is only 0.8, so the
  // descenders decide and lift it to 1.4.
  float baseline = plate.bottom + std::max(room / 2, std::min(below - border, room));
  // The middle is the limit for both alignments, so low plates fall back to it. At size 12 in a
  // plate 40 high the middle is 15.8, while the top gives 30.4 and the bottom 4.8.
  if (alignment == VerticalAlignment::Top) baseline = std::max(baseline, plate.top - font_size + below);
  if (alignment == VerticalAlignment::Bottom)
    baseline = std::min(baseline, plate.bottom + below + kLeading * font_size);
  // The layout's own baseline and the offset are taken off, so the result is only what is still to
  // be moved; positive is up.
  return baseline - (line->y + offset);
}

// Accents of capitals reach above their line. Returns how far the text has to move, lest the edge of its
// plate cuts those of the first line; not farther than there is room. A single line that is higher than even
// the border loses as much above as below.
float GetShiftForAccents(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts, float offset, float border) {
  if (text.GetPasswordChar()) return 0;
  if (!HasOneLine(text)) border = 0;  // lines that are scrolled away would show there
  const CJXQ_FloatRect plate = text.GetPlateRect();
  // The top starts at the edge of the plate, so the excess below cannot be negative, and text that
  // fits is not moved.
  float top = plate.top, bottom = plate.top;
  std::vector<CJXQPVT_Word> words;
  auto it = text.GetIterator();
  it.SetAt(text.GetBeginWordPlace());
  while (it.NextWord() && it.GetAt().section == 0 && it.GetAt().line == 0)
    if (const std::optional<CJXQPVT_Word> word = it.GetWord()) words.push_back(*word);
  // Done as in GetTextRuns, so that the glyphs measured are those that will be drawn.
  ShapeThaiMarks(words, text, fonts);
  for (const CJXQPVT_Word& word : words) {
    const FontPtr font = fonts.GetFontByIndex(word.font_index);
    const uint32_t code = font ? CodeOf(word, text, fonts) : kNoCharCode;
    if (code == kNoCharCode) continue;
    const float glyph_top = static_cast<float>(font->GetCharBox(code).top) * word.font_size * kEm;
    top = std::max(top, word.y + glyph_top + offset);
    bottom = std::min(bottom, word.y + word.descent + offset);
  }
  const float excess = top - plate.top;
  // An offset that has moved the text down uses up room: a plate of 20 with content of 18 leaves
  // 2, but only 1 after an offset of -1.
  const float room = std::max(plate.Height() - text.GetContentRect().Height() + offset, 0.0f);
  const float shift = std::min(excess, room);
  if (!HasOneLine(text)) return -shift;
  // `above` is what sticks out over the border, `below` what is free under the line down to the
  // border's outer edge. With 4 and 2 the line moves down by 3, and 1 is lost on either side.
  const float above = excess - border, below = bottom - (plate.bottom - border);
  return -std::max(shift, std::min(above, (above + below) / 2));
}

}  // namespace

std::vector<TextRun> GetTextRuns(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts,
                                 const TextRunOptions& options) {
  std::vector<TextRun> runs;
  const auto add_run = [&](std::span<const CJXQPVT_Word> words, bool is_joined) {
    TextRun run{
        .font_index = words[0].font_index,
        .font_size = words[0].font_size,
        .horz_scale = text.GetHorzScale(),
        .char_space = text.GetCharSpace(),
        .origin = CJXQ_PointF{words[0].x + words[0].glyph_offset_x, words[0].y + words[0].glyph_offset_y} +
                  options.offset,
        .codes = {}};
    // Plain text leaves the colour unset, so its runs take that of the whole text.
    if (text.IsRichText()) run.color = words[0].props.fill_color & kRgb;
    // The font needs no check here: IsJoined was true for these words, and it asks for the font of
    // that index first.
    if (is_joined) run.codes = JoinedCodes(words, *fonts.GetFontByIndex(run.font_index));
    for (size_t i = 0; i < words.size() && !is_joined; ++i) {
      const uint32_t code = CodeOf(words[i], text, fonts);
      if (code != kNoCharCode) run.codes.push_back(code);
    }
    // Words without a code are skipped above, so a run may end up empty.
    if (!run.codes.empty()) runs.push_back(std::move(run));
  };

  VisitLines(text, options.range.value_or(WholeText(text)), [&](std::vector<CJXQPVT_Word>& words) {
    std::erase_if(words, [](const CJXQPVT_Word& word) {
      return word.code_point == 0 || word.props.HasStyle(word_style::kNoOwnGlyph);
    });
    // Marks follow their letter in text order only, so this has to come before the sort.
    if (!options.word_by_word) ShapeThaiMarks(words, text, fonts);
    std::ranges::stable_sort(words, {}, &CJXQPVT_Word::display_index);
    for (size_t begin = 0; begin < words.size();) {
      const CJXQPVT_Word& first = words[begin];
      const bool is_joined = !options.word_by_word && IsJoined(first, text, fonts);
      const auto goes_on = [&](size_t i) {
        // The first word is always in the run, so i - 1 is valid here. The wide blank is looked
        // for in the word before: in a justified "ab cd" the runs are "ab " and "cd".
        return i < words.size() && !options.word_by_word && words[i].font_index == first.font_index &&
               std::abs(words[i].font_size - first.font_size) < kSameSize &&
               words[i].props.fill_color == first.props.fill_color && !HasOwnPlace(words[i]) &&
               !HasOwnPlace(words[i - 1]) && !IsWideBlank(words[i - 1], text, fonts) &&
               IsJoined(words[i], text, fonts) == is_joined;
      };
      size_t end = begin + 1;
      while (goes_on(end)) ++end;
      add_run(std::span(words).subspan(begin, end - begin), is_joined);
      begin = end;
    }
  });
  return runs;
}

bool HasOneLine(const CJXQPDF_VariableText& text) {
  const Place end = text.GetEndWordPlace();
  return !text.IsMultiLine() || (end.section == 0 && end.line == 0);
}

float GetShiftForLetters(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts, VerticalAlignment alignment,
                         float offset, float border) {
  float shift = 0;
  if (!text.IsMultiLine()) {
    shift = GetShiftOfLine(text, fonts, alignment, offset, border);
  } else if (HasOneLine(text) && text.GetContentRect().Height() > text.GetPlateRect().Height()) {
    // At the top it would lose its feet.
    shift = GetShiftOfLine(text, fonts, VerticalAlignment::Middle, offset, border);
  }
  // Accents are measured where the first shift has put the line, so the order matters, and the two
  // shifts add up.
  return shift + GetShiftForAccents(text, fonts, offset + shift, border);
}

std::vector<CJXQ_FloatRect> GetSelectionRects(CJXQPDF_VariableText& text, const CJXQPVT_WordRange& range,
                                              CJXQ_PointF offset) {
  std::vector<CJXQ_FloatRect> rects;
  auto it = text.GetIterator();
  VisitLines(text, range, [&](const std::vector<CJXQPVT_Word>& words) {
    // This iterator is separate from the one that walks the range, so moving it does not disturb
    // the walk.
    it.SetAt(words[0].place);
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    for (const CJXQPVT_Word& word : words) {
      // The height is that of the line and not of the glyph, so the boxes of a line form an even
      // band.
      rects.push_back({word.x, word.x + word.width, line->y + line->descent, line->y + line->ascent});
      rects.back().Translate(offset.x, offset.y);
    }
  });
  return rects;
}

CJXQ_PathData GetSpellingMarks(CJXQPDF_VariableText& text, SpellChecker& checker,
                               const CJXQPVT_WordRange& range, CJXQ_PointF offset) {
  CJXQ_PathData marks;
  auto it = text.GetIterator();
  VisitLines(text, range, [&](const std::vector<CJXQPVT_Word>& words) {
    it.SetAt(words[0].place);
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    for (size_t begin = 0; begin < words.size();) {
      std::u16string letters;
      size_t end = begin;
      for (; end < words.size() && IsSpelled(words[end].character); ++end) letters += words[end].character;
      if (!letters.empty() && !checker.IsCorrect(letters)) {
        const CJXQPVT_Word& last = words[end - 1];
        // The teeth grow with the line: an ascent of 11 and a descent of -5 give a step of 1.
        AppendZigzag(marks, offset.x + words[begin].x, offset.x + last.x + last.width, offset.y + line->y,
                     (line->ascent - line->descent) / 16);
      }
      // `end` stands on a character that is not spelled, or past the line, and is skipped either
      // way. In "ab, cd" the search goes on at 3, the blank, and then at 4.
      begin = end + 1;
    }
  });
  return marks;
}

float CombFontSize(const CJXQPDF_Font* font, const CJXQ_FloatRect& rect, int cells) {
  const GlyphBox box = font ? font->GetFontBBox() : GlyphBox{};
  const auto width = static_cast<float>(box.right - box.left),
             height = static_cast<float>(box.top - box.bottom);
  // Also the way out for a missing font, whose box is empty, and it keeps the divisions below from
  // a zero.
  if (width <= 0 || height <= 0 || cells <= 0) return 0;
  // The tighter direction decides. A box 1 em wide and 1.2 em high, in ten cells over 100 by 24,
  // would allow 20 by height but only 10 by width.
  return std::min(rect.Height() / height, rect.Width() / static_cast<float>(cells) / width) *
         kGlyphUnitsPerEm;
}

TextSize TextExtent(std::string_view codes, const CJXQPDF_Font& font, float font_size) {
  if (codes.empty()) return {};
  // The height is the font size, whatever the glyphs. Widths of 0.5 and 0.25 em at size 12 give 9
  // by 12.
  return {static_cast<float>(font.GetTextWidth(codes)) * font_size / kGlyphUnitsPerEm, font_size};
}

}  // namespace pdf
