#pragma once

// How typed words look, and with which font a character is shown.

#include <optional>
#include <span>

#include "editors/section/word_runs.h"

class CPWL_FontMap;
class CJXQ_Edit;

namespace editors {

// Returns the place of the word after which typed text takes its looks: the one before the caret, but beside
// a drop cap the first that follows it, and the next behind the label of an item or a wide gap, which parts a
// caption from its value. Before the first letter of a line, that one tells the looks, not the end of the
// line above.
CJXQPVT_WordPlace ModelForTyping(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret);

// Returns where typed text goes: at the caret, but behind a drop cap instead of before it, which would push
// the letter into the lines that stand beside it, and not between an accent and its letter.
CJXQPVT_WordPlace PlaceForTyping(CJXQ_Edit& edit, const CJXQPVT_WordPlace& caret);

// Typing goes on in the style of the text before the caret. Words of a page also carry what keeps them in
// their places; that is left out, unless it is the letter-spacing of the whole text.
std::optional<CJXQPVT_WordProps> PropsBefore(CJXQ_Edit& edit, const CJXQPVT_WordPlace& place);

// What is typed over a selection looks like its first letter, or like the text beside it if that is a drop
// cap. Returns nothing if only blanks are selected, or nothing.
std::optional<CJXQPVT_WordProps> PropsOfSelection(CJXQ_Edit& edit);

// Returns the letter-spacing of the nearest blank before a place in its paragraph, else of the nearest behind
// it. Letters that are set tight by kerning leave the blanks between them as they are.
std::optional<float> SpaceOfBlanks(CJXQ_Edit& edit, const CJXQPVT_WordPlace& place);

// Returns the look of a word for new characters, with all that they need to be seen.
CJXQPVT_WordProps TypingProps(const CJXQPVT_WordProps& word);

// Returns whether two words are a letter and its accent, whichever comes first.
bool AreOneLetter(const CJXQPVT_Word& first, const CJXQPVT_Word& second);

// For text that leaves the page: gives each letter that is drawn with an accent of its own the character for
// both, and the accent none.
void JoinAccents(std::span<CJXQPVT_Word> words);

// Returns the letter and the accent that show a character in a font without a glyph for both together, as TeX
// sets them: "u¨" for "ü". Empty if the font has the character, or lacks one of the two, and for capitals.
std::u16string LetterAndAccent(CPWL_FontMap& fonts, char32_t character, int font);

// Puts the accent, a typed word, above the letter typed before it.
void PutAbove(CPWL_FontMap& fonts, CJXQPVT_Word& letter, CJXQPVT_Word& accent);

// Returns whether the font shows a script that has its own signs and proportions.
bool IsForForeignWords(CPWL_FontMap& fonts, int font);

// Changes the font. Letters look as large as before, also where one of the fonts has larger ones than its
// size says.
void TakeFont(CPWL_FontMap& fonts, int font, CJXQPVT_WordProps& props);

// Beside Latin words and numbers, other scripts mostly have a font of their own. If the present one lacks the
// letter, takes the one that shows its script near the place; else changes nothing.
void TakeFontOfScript(CPWL_FontMap& fonts, CJXQ_Edit& edit, const CJXQPVT_WordPlace& place,
                      char32_t character, CJXQPVT_WordProps& props);

// Fonts that have no blank get one of this share of the font size, but fixed-width ones one like a letter.
inline constexpr float kUsualBlank = 0.25f;

// Returns how wide most gaps between the words around a place are, in font sizes; nothing if the fonts there
// have blanks.
std::optional<float> WidthOfGaps(CPWL_FontMap& fonts, CJXQ_Edit& edit, const CJXQPVT_WordPlace& place);

// Makes a typed blank a gap if the font is a subset without one, since gaps do for it there; else returns
// false. `usual_gap` is what WidthOfGaps returns.
bool LeaveGapForBlank(CPWL_FontMap& fonts, char32_t character, CJXQPVT_WordProps& props,
                      std::optional<float> usual_gap = std::nullopt);

// Returns whether the character has neither ink nor width: it joins its neighbours, gives them a direction or
// chooses their look.
bool IsInvisible(char32_t character);

// For a character that no font shows: sets the font and code of a box. The page keeps the character as the
// text that the box stands for. False for what has no look anyway.
bool ShowAsBox(CPWL_FontMap& fonts, char32_t character, CJXQPVT_WordProps& props);

// Takes the font and sets the code, if need be those of a box. False for a character that nobody would miss.
bool ChooseFont(CPWL_FontMap& fonts, char32_t character, CJXQPVT_WordProps& props);

}  // namespace editors
