/*
 * Works out how newly typed text should look and where it goes, judging by the words around the
 * caret. A place names the word before the caret, so word -1 is the head of a line. ModelForTyping
 * picks the word to imitate and PlaceForTyping the spot to insert at; PropsBefore and
 * PropsOfSelection then read a look from the text, and TypingProps replaces values that can't be
 * typed with. For a single character, ChooseFont, LeaveGapForBlank and LetterAndAccent settle the
 * font and the code, or what stands in for them. Nothing is kept between calls: results are
 * returned or written into the props and words passed in.
 */
#include "editors/section/typing_properties.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/text/drop_caps.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/wingdings.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/letter_design.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/text/accented_letters.h"

namespace editors {

// Bullets and boxes have fonts of their own, in which letters are Greek or pictures.
static bool IsSign(CJXQ_Edit& edit, const CJXQPVT_Word& word) {
  // Without a font map or a font the word counts as ordinary text.
  IJXQ_Edit_FontMap* const fonts = edit.GetFontMap();
  const pdf::FontPtr font = fonts ? fonts->GetFontByIndex(word.font_index) : nullptr;
  return font && pdf::HasSignsForLetters(*font);
}

// Returns the place of the first word of text behind a drop cap, or the caret unchanged. Callers
// compare the result with the caret to learn whether a cap was found.
static CJXQPVT_WordPlace ModelBesideDropCap(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret) {
  using namespace base::drop_cap;
  // A cap stands at the very start of a section, so carets on later lines or further in are spared
  // the search.
  if (caret.line > 0 || caret.word > kMostLetters) return caret;
  std::optional<CJXQPVT_Word> before;
  // Here i counts blanks too, but letters doesn't. One letter more than the longest cap is looked
  // at, since the cap shows only by the smaller word behind it.
  for (int i = 0, letters = 0; letters <= kMostLetters; ++i) {
    const std::optional<CJXQPVT_Word> word = edit.GetWordAt({caret.section, 0, i});
    if (!word) break;
    if (word->character == u' ') continue;
    if (before && IsNumberChar(word->code_point)) break;  // as in chemical formulas
    const bool is_behind_cap = before && word->font_size * kLeastSize <= before->font_size;
    if (is_behind_cap) {
      constexpr float kSameHeight = 0.1f;  // a raised sign, such as "®", stands higher, but in the same line
      const float rise = std::abs(word->y - before->y) / word->font_size;
      const bool is_raised = rise > kSameHeight && rise < kLeastDrop;
      // The first drop in size ends the search either way. From word i on, the caret already
      // stands behind a word of the text, which is a good model itself. Before that it stands in
      // front of the cap, within it or right behind it, and typed text would come out as large as
      // the cap.
      return caret.word < i && !is_raised ? CJXQPVT_WordPlace{caret.section, 0, i} : caret;
    }
    before = word;
    ++letters;
  }
  return caret;
}

// Bullets and the variables of formulas have fonts of their own, and numbers of notes are raised. Only a word
// tells how text looks.
static CJXQPVT_WordPlace ModelAtLineHead(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret) {
  // Elsewhere than at a head, the word before the caret serves as the model, and the caret is
  // returned as it is.
  const std::optional<CJXQPVT_Word> first = caret.word < 0 ? edit.GetCaretWord() : std::nullopt;
  if (!first) return caret;
  const CJXQPVT_WordPlace& place = first->place;
  const std::optional<CJXQPVT_Word> second = edit.GetWordAt({place.section, place.line, place.word + 1});
  const auto is_letter = [](const CJXQPVT_Word& word) {
    return base::MajorClassOf(word.code_point) == base::MajorClass::Letter;
  };
  // Two letters alike in font and size are taken for the start of a plain word. A lone bullet, a
  // variable or a raised number fails one of these tests, and then the caret stays.
  const bool begins_word = second && is_letter(*first) && is_letter(*second) &&
                           first->font_index == second->font_index && first->font_size == second->font_size;
  return begins_word ? place : caret;
}

// The blank behind a raised sign, as in "30th of June", is often as high as that, and may be as small. The
// next word of the text isn't.
static bool IsBlankOfRaisedSign(CJXQ_Edit& edit, const CJXQPVT_Word& blank) {
  constexpr float kSmall = 0.85f, kRaised = 0.1f;  // in font sizes of the text
  const auto [section, line, index] = blank.place;
  const std::optional<CJXQPVT_Word> sign = edit.GetWordAt({section, line, index - 1}),
                                    next = edit.GetWordAt({section, line, index + 1});
  if (blank.character != u' ' || !next || base::MajorClassOf(next->code_point) != base::MajorClass::Letter)
    return false;
  // Sizes and heights are measured against the next word, as that is plain text. If it has size
  // 10, small means below 8.5 and raised means more than 1 above it. A blank of size 10 that
  // stands 3 higher still counts if the sign before it has size 6.
  const auto is_small = [&](const CJXQPVT_Word& word) { return word.font_size < kSmall * next->font_size; };
  return blank.y > next->y + kRaised * next->font_size && (is_small(blank) || (sign && is_small(*sign)));
}

// Digits and punctuation are never foreign, whatever their script, as the class must be Letter.
static bool IsForeignLetter(char32_t letter) {
  using enum base::Script;
  constexpr base::Script kShared[] = {Common, Inherited, Latin, Greek, Cyrillic};
  return base::MajorClassOf(letter) == base::MajorClass::Letter &&
         std::ranges::find(kShared, GetUnicodeScript(letter)) == std::end(kShared);
}

// The first word of an item's text if only its label stands before the caret; else the caret. Fonts of other
// scripts lack many letters, and only take the place of those for signs.
static CJXQPVT_WordPlace ModelBehindLabel(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret) {
  constexpr int kLongestLabel = 8;  // with the blanks behind it
  // The words from 0 to caret.word would all belong to the label, so this also bounds the loop
  // below.
  if (caret.line > 0 || caret.word < 0 || caret.word >= kLongestLabel) return caret;
  std::u16string label;
  bool has_blank = false;
  for (int i = 0; i <= caret.word; ++i) {
    const std::optional<CJXQPVT_Word> word = edit.GetWordAt({caret.section, 0, i});
    // Blanks may only end the label. In "1. " the label becomes "1." and has_blank stays set; in
    // "a b" the letter behind the blank shows that text has begun already.
    if (!word || (has_blank && word->character != u' ')) return caret;
    has_blank = word->character == u' ';
    if (!has_blank) label += word->character;
  }
  const std::optional<CJXQPVT_Word> first = edit.GetWordAt({caret.section, 0, 0}),
                                    text = edit.GetWordAt({caret.section, 0, caret.word + 1});
  // A bullet counts as a label by its font, because its character may be any letter.
  const bool is_label = base::IsListLabel(label) || (label.size() == 1 && first && IsSign(edit, *first));
  const bool is_text = text && (base::MajorClassOf(text->code_point) == base::MajorClass::Letter ||
                                base::MajorClassOf(text->code_point) == base::MajorClass::Number);
  if (!has_blank || !is_label || !is_text) return caret;
  // The loop has read this same place, so there is a word here, and has_blank says that it is a
  // blank.
  const std::optional<CJXQPVT_Word> blank = edit.GetWordAt(caret);
  // Text in a foreign script is imitated only if the blank has a font for signs, which would be
  // worse for typing.
  return IsForeignLetter(text->code_point) && !IsSign(edit, *blank) ? caret : text->place;
}

// Returns the place whose word typed text should imitate. The checks run from the most particular
// to the most general, and the first that applies wins.
CJXQPVT_WordPlace ModelForTyping(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret) {
  constexpr float kWideGap = 1;  // in font sizes
  if (caret.line > 0 && caret.word < 0) return ModelAtLineHead(edit, caret);
  const std::optional<CJXQPVT_Word> before = edit.GetWordAt(caret);
  const CJXQPVT_WordPlace next{caret.section, caret.line, caret.word + 1};
  // A blank of size 12 with an extra advance of 15 is a gap between columns or behind a label:
  // what is typed there belongs to the text behind it. If nothing stands behind it, the later
  // checks decide.
  const bool is_behind_gap =
      before && before->character == u' ' && before->props.extra_advance > kWideGap * before->props.font_size;
  if (is_behind_gap && edit.GetWordAt(next)) return next;
  if (before && IsBlankOfRaisedSign(edit, *before)) return next;
  if (const CJXQPVT_WordPlace text = ModelBehindLabel(edit, caret); text != caret) return text;
  // The cap is tried before the line head. Two cap letters of one font and size would pass for the
  // start of a word there, and typing before them would be as large as they are.
  const CJXQPVT_WordPlace beside_cap = ModelBesideDropCap(edit, caret);
  return beside_cap == caret ? ModelAtLineHead(edit, caret) : beside_cap;
}

// Some programs draw an accent first, and then its letter below it.
static bool IsBelowAccent(const CJXQPVT_Word& letter, const CJXQPVT_Word& accent) {
  if (!pdf::IsAccent(accent.character)) return false;
  // The centre of the accent decides, not its edges, since it may be wider than its letter. An
  // accent at 102 that is 4 wide has its centre at 104, which is above a letter reaching from 100
  // to 106.
  const float middle = accent.x + accent.width / 2;
  return letter.place.line == accent.place.line && letter.x <= middle && middle < letter.x + letter.width;
}

// Tells whether two neighbouring words are a letter and its accent, in either order, drawn over
// each other.
bool AreOneLetter(const CJXQPVT_Word& first, const CJXQPVT_Word& second) {
  // In font sizes, and in widths of the first one. What only follows it, as in "i^2", begins further behind.
  constexpr float kBefore = 0.25f, kBehind = 0.5f;
  const bool can_join = pdf::JoinAccent(first.character, second.character) != 0 ||
                        pdf::JoinAccent(second.character, first.character) != 0;
  // With a first word of size 10 and 5 wide, the second may begin from 2.5 before to 2.5 behind
  // its start. The extra advance is taken off the width, as PutAbove makes it strongly negative
  // for a letter that has an accent.
  const float behind = second.x - first.x;
  return can_join && first.place.line == second.place.line && behind >= -kBefore * first.font_size &&
         behind <= kBehind * (first.width - first.props.extra_advance);
}

void JoinAccents(std::span<CJXQPVT_Word> words) {
  for (size_t i = 1; i < words.size(); ++i) {
    CJXQPVT_Word &first = words[i - 1], &second = words[i];
    if (!AreOneLetter(first, second)) continue;
    // The order must be found out before either character is changed, as it is read from both.
    const bool is_accent_first = pdf::JoinAccent(second.character, first.character) != 0;
    CJXQPVT_Word &letter = is_accent_first ? second : first, &accent = is_accent_first ? first : second;
    letter.character = pdf::JoinAccent(letter.character, accent.character);
    // The accent's word stays in the span with no character, so the indices of the others don't
    // shift. Read the accent before this, as the line above does.
    accent.character = 0;
  }
}

// Returns where typed text goes, so that it neither parts a letter from its accent nor lands
// before a hanging cap.
CJXQPVT_WordPlace PlaceForTyping(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret) {
  const std::optional<CJXQPVT_Word> left = edit.GetWordAt(caret),
                                    right = edit.GetWordAt({caret.section, caret.line, caret.word + 1});
  // If the accent is word 5 and its letter word 6, the caret is at 5 and moves to 4, in front of
  // both.
  if (left && right && IsBelowAccent(*right, *left)) return {caret.section, caret.line, caret.word - 1};
  if (left && right && AreOneLetter(*left, *right)) {
    const bool is_accent_first = pdf::JoinAccent(right->character, left->character) != 0;
    // Moves past the accent, whichever side it is on: back if it comes first, forward if it
    // follows its letter.
    return {caret.section, caret.line, caret.word + (is_accent_first ? -1 : 1)};
  }
  // The word before the text is the cap or a blank behind it.
  const CJXQPVT_WordPlace first = ModelBesideDropCap(edit, caret),
                          before{first.section, first.line, first.word - 1};
  if (first == caret) return caret;
  const std::optional<CJXQPVT_Word> cap = edit.GetWordAt(before), text = edit.GetWordAt(first);
  if (!cap || !text) return caret;
  const bool hangs =
      cap->props.baseline_offset > text->props.baseline_offset + base::drop_cap::kLeastDrop * text->font_size;
  // A cap that reaches down into the lines below has its text beside it, so typing goes right in
  // front of that text, even from before the cap. A large first letter on the line's own baseline
  // is ordinary text, and the caret stays.
  return hangs ? before : caret;
}

// Programs also write letter spacing as kerning, which has exceptions. Returns that of the letters up to a
// place, or behind the first one, in font sizes; 0 unless most of them plainly have it.
static float LetterSpacingAround(CJXQ_Edit& edit, const CJXQPVT_WordPlace& place) {
  constexpr int kMostWords = 24, kLeastLetters = 4, kFewOfMany = 8;
  constexpr float kPlain = 0.015f, kSame = 0.01f;
  const auto is_letter = [](const CJXQPVT_Word& word) {
    return base::MajorClassOf(word.code_point) == base::MajorClass::Letter;
  };
  std::vector<float> spacings;
  // The window ends at the place, so for word 30 it covers 7 to 30. At the first word or the line
  // head there is nothing to look back on, so it covers 0 to 23.
  const int end = place.word > 0 ? place.word : kMostWords - 1;
  std::optional<CJXQPVT_Word> next;
  for (int i = std::max(end - kMostWords + 1, 0); i <= end; ++i) {
    // Shifts the pair along: word takes the former next, and next the word just read. The first
    // turn has no word yet and merely fills next.
    const std::optional<CJXQPVT_Word> word =
        std::exchange(next, edit.GetWordAt({place.section, place.line, i}));
    if (!next) break;
    if (!word || !is_letter(*word) || !is_letter(*next) || word->props.font_size <= 0) continue;
    const CJXQPVT_WordProps& props = word->props;
    const float scale = static_cast<float>(std::abs(props.horz_scale)) / 100;
    // Brings both kinds of spacing to one measure. At size 10 and a scale of 50, an extra advance
    // of 0.1 and a character space of 0.2 give (0.1 + 0.1) / 10 = 0.02.
    spacings.push_back((props.extra_advance + props.char_space * scale) / props.font_size);
  }
  if (spacings.size() < kLeastLetters) return 0;
  std::ranges::sort(spacings);
  // The median, so that a few kerned pairs don't move it.
  const float usual = spacings[spacings.size() / 2];
  const auto same =
      std::ranges::count_if(spacings, [&](float spacing) { return std::abs(spacing - usual) < kSame; });
  // Letters on whole pixels stand too far apart and too close by turns; kerning pulls few together so far.
  const auto opposite = std::ranges::count_if(
      spacings, [&](float spacing) { return std::abs(spacing) > kPlain && spacing * usual < 0; });
  // Of 16 spacings, two may run against the usual one; a third makes 24 > 16 and rules letter
  // spacing out.
  if (opposite * kFewOfMany > std::ssize(spacings)) return 0;
  // Two thirds must lie close to the median: 8 of 12 are enough, 7 aren't.
  return std::abs(usual) > kPlain && same * 3 >= std::ssize(spacings) * 2 ? usual : 0;
}

// Returns the look of the word at a place, cleaned of what belongs to that one spot, such as
// kerning or a wide gap. Empty if there is no word.
std::optional<CJXQPVT_WordProps> PropsBefore(CJXQ_Edit& edit, const CJXQPVT_WordPlace& place) {
  const std::optional<CJXQPVT_Word> word = edit.GetWordAt(place);
  if (!word) return std::nullopt;
  CJXQPVT_WordProps props = pdf::LookOf(word->props);
  const std::optional<CJXQPVT_Word> before =
      place.word > 0 ? edit.GetWordAt({place.section, place.line, place.word - 1}) : std::nullopt;
  const std::optional<CJXQPVT_Word> next = edit.GetWordAt({place.section, place.line, place.word + 1});
  const auto& beside = before ? before : next;
  const bool is_blank = word->character == u' ';
  // A neighbour shows whether the advance is usual here. Between two blanks it would prove
  // nothing, since both may be stretched, so a blank then counts as 0 and a letter without a
  // neighbour keeps its own.
  const float other = beside && !(is_blank && beside->character == u' ') ? beside->props.extra_advance
                      : is_blank                                         ? 0
                                                                         : props.extra_advance;
  // The smaller advance wins and is never negative: 3 beside 0.2 gives 0.2, and 3 beside -0.5
  // gives 0. Otherwise each typed letter would repeat a gap or a pull meant for one pair.
  props.extra_advance = std::max(std::min(props.extra_advance, other), 0.0f);
  if (word->props.HasStyle(pdf::word_style::kListLabel)) props.extra_advance = 0;  // the gap behind the label
  props.extra_space = 0;
  if (const float spacing = LetterSpacingAround(edit, place); spacing != 0 && props.horz_scale != 0) {
    // The reverse of the sum in LetterSpacingAround: 0.02 at size 10 and a scale of 50 gives 0.4.
    // The advance is cleared below, as the spacing already includes it.
    props.char_space = spacing * props.font_size * 100 / static_cast<float>(std::abs(props.horz_scale));
    props.extra_advance = 0;
  }
  // The line under a word may begin a little behind its first letter, which then doesn't count as underlined.
  if (next && !is_blank && next->character != u' ' && (!before || before->character == u' '))
    props.style_flags |= next->props.style_flags & pdf::word_style::kUnderline;
  return props;
}

// The number of a row may stand in a colour of its own, as in white on a ball.
static bool IsNumberOfRow(CJXQ_Edit& edit, CJXQPVT_WordPlace place) {
  // The mark is on the blank behind the number, so this walks over the remaining digits to it. A
  // number that ends its line has no such blank and isn't one of a row.
  std::optional<CJXQPVT_Word> word = edit.GetWordAt(place);
  while (word && word->character != u' ') word = edit.GetWordAt({place.section, place.line, ++place.word});
  return word && word->props.on_page.is_behind_number;
}

// Returns the look of the first letter or number selected that is typical of the text. Signs,
// numbers of rows and caps are passed over, but a sign serves if there is nothing better.
std::optional<CJXQPVT_WordProps> PropsOfSelection(CJXQ_Edit& edit) {
  if (!edit.IsSelected()) return std::nullopt;
  using enum base::MajorClass;
  const CJXQPVT_WordRange selection = edit.GetSelectWordRange();
  std::optional<CJXQPVT_WordPlace> first;  // a bullet or another sign, which may have any font
  CJXQ_Edit_Iterator it = edit.GetIterator();
  // The range begins at the place before its first word, so NextWord comes before the first read.
  // The end is a selected word itself.
  for (it.SetAt(selection.begin); it.NextWord() && it.GetAt() <= selection.end;) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word || word->character == u' ') continue;
    if (!first) first = word->place;
    const base::MajorClass kind = base::MajorClassOf(word->code_point);
    if ((kind != Letter && kind != Number) || IsSign(edit, *word)) continue;
    if (kind == Number && IsNumberOfRow(edit, word->place)) continue;
    // ModelBesideDropCap expects a caret, so it gets the place in front of the word.
    const CJXQPVT_WordPlace before{word->place.section, word->place.line, word->place.word - 1},
        beside_cap = ModelBesideDropCap(edit, before);
    // The text beside a cap is taken only if it is selected as well. With the cap alone selected,
    // the cap's own look is wanted.
    const bool is_cap = beside_cap != before && beside_cap <= selection.end;
    return PropsBefore(edit, is_cap ? beside_cap : word->place);
  }
  return first ? PropsBefore(edit, *first) : std::nullopt;
}

// Returns the nearest such word before a place in its paragraph, else the nearest behind it.
static std::optional<CJXQPVT_Word> FindNearby(CJXQ_Edit& edit, const CJXQPVT_WordPlace& place,
                                              const auto& is_wanted) {
  constexpr int kMostWords = 40;
  for (const int step : {-1, 1}) {
    // The word at the place belongs to the backward search, so the forward one begins behind it.
    // At a line head the backward search ends at once.
    const int first = step < 0 ? place.word : place.word + 1;
    for (int i = first; std::abs(i - first) < kMostWords && i >= 0; i += step) {
      const std::optional<CJXQPVT_Word> word = edit.GetWordAt({place.section, place.line, i});
      if (!word) break;
      if (is_wanted(*word)) return word;
    }
  }
  return std::nullopt;
}

// Returns the character space of the nearest blank. Empty means that no blank is near, which
// differs from a blank with a space of 0.
std::optional<float> SpaceOfBlanks(CJXQ_Edit& edit, const CJXQPVT_WordPlace& place) {
  const auto blank = FindNearby(edit, place, [](const CJXQPVT_Word& word) { return word.character == u' '; });
  return blank ? std::optional(blank->props.char_space) : std::nullopt;
}

// Returns the usual width of the gaps between words, in font sizes, where the page has gaps
// instead of blanks. Empty if no gap qualifies.
std::optional<float> WidthOfGaps(CPWL_FontMap& fonts, CJXQ_Edit& edit, const CJXQPVT_WordPlace& place) {
  constexpr int kMostWords = 200;
  // In font sizes. Narrower ones are thin, as before a unit, and wider ones set things apart.
  constexpr float kNarrowest = 0.19f, kWidest = 0.7f;
  // The place is compared with the index so that a word standing elsewhere isn't taken for the
  // neighbour asked for.
  const auto word_at = [&](int index) {
    const std::optional<CJXQPVT_Word> word = edit.GetWordAt({place.section, 0, index});
    return word && word->place.word == index ? word : std::nullopt;
  };
  // Ideographs stand further from other words, and so do the numbers of items from their text.
  const auto is_letter_at = [&](int index) {
    const std::optional<CJXQPVT_Word> word = word_at(index);
    return word && base::MajorClassOf(word->code_point) == base::MajorClass::Letter &&
           WidthGroupOf(word->code_point) != base::WidthGroup::Wide;
  };
  std::vector<float> widths;
  // Starts at 1 at the earliest, because each gap needs a word before it.
  for (int i = std::max(place.word - kMostWords, 1); i < place.word + kMostWords; ++i) {
    const std::optional<CJXQPVT_Word> gap = word_at(i);
    if (!gap) break;
    const CJXQPVT_WordProps& props = gap->props;
    // Blanks that the font names tabs have a width of their own.
    const float advance = props.char_code == pdf::kNoCharCode ? props.extra_advance : gap->width;
    // At size 10 an advance of 2.5 gives 0.25 and counts, while 1.5 gives 0.15 and is too thin. A
    // size of 0 gives 0 and drops out below.
    const float width = props.font_size > 0 ? advance / props.font_size : 0;
    if (gap->character == u' ' && width > kNarrowest && width < kWidest &&
        !fonts.CoversChar(props.font_index, ' ') && is_letter_at(i - 1) && is_letter_at(i + 1))
      widths.push_back(width);
  }
  if (widths.empty()) return std::nullopt;
  // The median again: of 0.25, 0.28 and 0.6 it is 0.28, so one stretched gap does no harm.
  const auto middle = widths.begin() + std::ssize(widths) / 2;
  std::ranges::nth_element(widths, middle);
  return *middle;
}

// Prefers a font that the text nearby already uses for foreign letters. Props stay as they are if
// their font has the character or no such word is near.
void TakeFontOfScript(CPWL_FontMap& fonts, CJXQ_Edit& edit, const CJXQPVT_WordPlace& place,
                      char32_t character, CJXQPVT_WordProps& props) {
  if (!IsForeignLetter(character) || fonts.CoversChar(props.font_index, character)) return;
  const auto alike = FindNearby(edit, place, [&](const CJXQPVT_Word& word) {
    return IsForeignLetter(word.code_point) && fonts.CoversChar(word.font_index, character);
  });
  if (alike) TakeFont(fonts, alike->font_index, props);
}

CJXQPVT_WordProps TypingProps(const CJXQPVT_WordProps& word) {
  constexpr float kNoSize = 1e-6f;
  CJXQPVT_WordProps props = pdf::LookOf(word);
  // Text of no size or no scale couldn't be seen, so it gets usual values. A negative size is
  // kept.
  if (std::abs(props.font_size) < kNoSize) props.font_size = 12;
  if (props.horz_scale == 0) props.horz_scale = 100;
  props.extra_advance = std::max(props.extra_advance, 0.0f);
  // An empty top byte is filled and the colour below it kept: 0x00336699 becomes 0xFF336699.
  // Partly filled ones stay.
  if (props.fill_color >> 24 == 0) props.fill_color |= 0xFF000000;
  return props;
}

// Returns an empty box for what the font doesn't show.
static pdf::GlyphBox BoxOf(CPWL_FontMap& fonts, int font, char16_t character) {
  if (!fonts.CoversChar(font, character)) return {};
  return fonts.GetFontByIndex(font)->GetCharBox(fonts.GetCharCodeInFont(font, character));
}

// Returns a letter and an accent that together show a character the font lacks, or an empty string
// if they can't.
std::u16string LetterAndAccent(CPWL_FontMap& fonts, char32_t character, int font) {
  constexpr int kTouching = 20, kFarthest = 200;  // in thousandths of the font size
  // The character is cut to 16 bits for decomposing below, so larger ones must be refused here.
  const bool is_accented = character > 0x7F && character <= UINT16_MAX;
  if (!is_accented || fonts.CoversChar(font, character) || IsForForeignWords(fonts, font)) return {};
  const char16_t letter = DecomposeUnicodeChar(static_cast<char16_t>(character))[0];
  const std::u16string_view accents = u"`´ˆ˜¯ˉ˘˙¨˚˝ˇ";
  // Joining must give back exactly this character. Some accents are listed in two forms, and the
  // first that the font has is taken.
  const auto accent = std::ranges::find_if(accents, [&](char16_t sign) {
    return pdf::JoinAccent(letter, sign) == character && fonts.CoversChar(font, sign);
  });
  if (accent == accents.end()) return {};
  // Accents of their own stand above small letters. Capitals reach into them, and so do "d" and the
  // dot of "i"; many programs can't read the dotless one.
  const pdf::GlyphBox box = BoxOf(fonts, font, letter);
  // With a letter's top at 450 and the accent's bottom at 510 the gap is 60, which fits. A capital
  // with its top at 700 gives -190, and the two would overlap.
  const int gap = BoxOf(fonts, font, *accent).bottom - box.top;
  const bool fits = box.top > 0 && gap > -kTouching && gap < kFarthest;
  return fits ? std::u16string{letter, *accent} : std::u16string();
}

// Centres the accent over its letter by advances alone. Both words need their font and character
// code set before this.
void PutAbove(CPWL_FontMap& fonts, CJXQPVT_Word& letter, CJXQPVT_Word& accent) {
  const auto width_of = [&](const CJXQPVT_Word& word) {
    const float width =
        static_cast<float>(fonts.GetFontByIndex(word.font_index)->GetCharAdvance(word.props.char_code));
    return width / 1000 * word.props.EffectiveSize() * static_cast<float>(std::abs(word.props.horz_scale)) /
           100;
  };
  const float width = width_of(letter), width_above = width_of(accent);
  // For a letter 5 wide and an accent 3 wide, the letter moves on by 5 - 4 = 1, so the accent
  // covers 1 to 4. With 3 + 1 it then ends at 5, where the letter alone would have ended. The
  // accent's own spacing is added to, not replaced, so it still applies behind the pair.
  accent.props.extra_advance += (width - width_above) / 2;
  letter.props.extra_advance = -(width + width_above) / 2;
  // A character space here would push the accent off the centre.
  letter.props.char_space = 0;
}

bool IsForForeignWords(CPWL_FontMap& fonts, int font) {
  return pdf::HasOwnProportions(fonts.GetFontCharset(font));
}

// Changes the font and adapts the size, so that letters look as large as before. The character
// code isn't touched and must be set anew by the caller.
void TakeFont(CPWL_FontMap& fonts, int font, CJXQPVT_WordProps& props) {
  const pdf::FontPtr before = fonts.GetFontByIndex(props.font_index), after = fonts.GetFontByIndex(font);
  const bool is_foreign = IsForForeignWords(fonts, props.font_index) || IsForForeignWords(fonts, font);
  const auto size_against = [&](const CJXQPDF_Font& measured, const CJXQPDF_Font& other) {
    return other.UsesGlyphIdCodes() ? fonts.LetterSizeAgainst(measured, other.GetFace(), is_foreign) : 1.0f;
  };
  // If one measure is 1.1 and the other 1, size 12 becomes 13.2. Taking the same font again
  // changes nothing, so repeated calls don't add up. Without one of the fonts the size stays.
  if (before && after && before != after)
    props.font_size *= size_against(*before, *after) / size_against(*after, *before);
  // Comes last, as the lines above still need the former font.
  props.font_index = font;
}

// Stands in for a blank that the font lacks by widening the advance. Returns false with the props
// untouched if the character is no blank or the font has one.
bool LeaveGapForBlank(CPWL_FontMap& fonts, char32_t character, CJXQPVT_WordProps& props,
                      std::optional<float> usual_gap) {
  const pdf::FontPtr font = fonts.GetFontByIndex(props.font_index);
  if (character != ' ' || !font || fonts.CoversChar(props.font_index, ' ')) return false;
  const std::optional<int> pitch = pdf::FixedPitchOf(*font);
  props.char_code = pdf::kNoCharCode;
  // A pitch of 600 at size 10 adds 6, so columns stay aligned; else a usual gap of 0.25 adds 2.5.
  // Spacing already in the props is kept. WidthOfGaps reads such gaps back from the same field.
  props.extra_advance +=
      (pitch ? static_cast<float>(*pitch) / 1000 : usual_gap.value_or(kUsualBlank)) * props.EffectiveSize();
  return true;
}

bool IsInvisible(char32_t character) {
  constexpr char32_t kByteOrderMark = 0xFEFF, kFirstTag = 0xE0000;
  return character < U' ' || base::InRange(character, 0x200B, 0x200F) ||
         base::InRange(character, 0x2028, 0x202E) || base::InRange(character, 0x2060, 0x206F) ||
         base::InRange(character, 0xFE00, 0xFE0F) || character == kByteOrderMark || character >= kFirstTag;
}

// Shows a white square for a character that no font has. Invisible ones get none, as a box would
// show something where nothing belongs.
bool ShowAsBox(CPWL_FontMap& fonts, char32_t character, CJXQPVT_WordProps& props) {
  constexpr char32_t kWhiteSquare = 0x25A1;
  const int font = IsInvisible(character) ? -1 : fonts.GetLetterFontIndex(kWhiteSquare, props.font_index);
  if (font < 0) return false;
  TakeFont(fonts, font, props);
  props.char_code = fonts.GetCharCodeInFont(font, kWhiteSquare);
  // Marks that the glyph shown isn't the character that was typed.
  props.style_flags |= pdf::word_style::kOtherText;
  return true;
}

// Sets the font, the size and the code for a character, falling back to a box. If this returns
// false, the props are unchanged.
bool ChooseFont(CPWL_FontMap& fonts, char32_t character, CJXQPVT_WordProps& props) {
  const int font = fonts.GetLetterFontIndex(character, props.font_index);
  if (font < 0) return ShowAsBox(fonts, character, props);
  TakeFont(fonts, font, props);
  props.char_code = fonts.GetCharCodeInFont(font, character);
  return true;
}

}  // namespace editors
