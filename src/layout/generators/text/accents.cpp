/*
 * Keeps accents and short underscores from disturbing the building of lines. TakeLooseAccents
 * pairs each with the letter painted just after or before it and removes it from the text; the
 * caller then builds lines from the rest, and PlaceAccents adds each sign to the line that got its
 * letter. The pairs hold plain pointers, so the elements must live until the second call. A sign
 * without a fitting neighbour stays in the text.
 */
#include "layout/generators/text/accents.h"

#include <unordered_map>

#include "layout/elements/text/font_size.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/generators/text/text_checks.h"

namespace layout {
namespace {

// The length is checked as well as the characters, so a text that holds a letter together with its
// accent is not taken apart.
bool IsAccent(const CJXQDFLR_ContentElement& element) {
  constexpr CharSet kAccents = U"`^\u00A8\u00AF\u00B4\u02C6\u02C7\u02D8\u02D9\u02DA\u02DD";
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && text->GetCharIntRange().Length() == 1 &&
         AllMappedCharsPass(*text, [&](char32_t c) { return kAccents.Contains(c); });
}

bool StandsOver(const CJXQDFLR_ContentElement& accent, const CJXQDFLR_ContentElement& letter,
                const ReadingFrame& frame) {
  constexpr float kGap = 0.3f;  // of the letter's height
  // Dots over Japanese characters are no accents but mark a word.
  if (!ShowsText(letter) || IsAccent(letter) || MayRunVertically(letter)) return false;
  // Both boxes are turned by the frame, so that "above" means above the line for rotated text too.
  const CJXQDFLR_Rect mark = TurnedBoxOf(accent, frame), box = TurnedBoxOf(letter, frame);
  // With a letter from 0 to 10, the accent's bottom must lie above 5 and below 13. It may thus dip
  // into the upper half of the letter, but not belong to the line above.
  return box.Horizontal().ContainsValue(mark.Horizontal().Center()) &&
         mark.bottom > box.Vertical().Center() && mark.bottom - box.top < kGap * box.Height();
}

// "snake_case", "__init__"; longer rows are blanks to fill in.
bool IsShortUnderscore(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && text->GetCharIntRange().Length() <= 2 &&
         AllMappedCharsPass(*text, [](char32_t c) { return c == '_'; });
}

// Whether they are parts of one word.
bool Touches(const CJXQDFLR_ContentElement& underscore, const CJXQDFLR_ContentElement& letter,
             const ReadingFrame& frame) {
  constexpr float kNoBlank = 0.12f;
  if (!letter.IsText() || letter.GetPageObjectIndex() != underscore.GetPageObjectIndex() ||
      IsShortUnderscore(letter)) {
    return false;
  }
  const CJXQDFLR_FloatRange mark = TurnedBoxOf(underscore, frame).Horizontal(),
                            word = TurnedBoxOf(letter, frame).Horizontal();
  // The larger difference is the gap between the two, negative if they overlap. At font size 10 it
  // must stay below 1.2.
  return std::max(mark.lo - word.hi, word.lo - mark.hi) <
         kNoBlank * GetElementFontSize(letter).value_or(kDefaultFontSize);
}

bool BelongsTo(const CJXQDFLR_ContentElement& sign, const CJXQDFLR_ContentElement& letter,
               const ReadingFrame& frame) {
  // Expects a sign that passed one of the two tests in TakeLooseAccents; whatever is no accent is
  // treated as an underscore.
  return IsAccent(sign) ? StandsOver(sign, letter, frame) : Touches(sign, letter, frame);
}

}  // namespace

std::vector<LooseAccent> TakeLooseAccents(ElementList& text, const ReadingFrame& frame) {
  std::vector<LooseAccent> accents;
  // Only collects pairs and removes nothing yet, so `i - 1` and `i + 1` are still the neighbours
  // in painting order. If both fit, as for the underscore in "a_b" painted as three texts of one
  // object, the later one wins.
  for (size_t i = 0; i < text.size(); ++i) {
    if (!IsAccent(*text[i]) && !IsShortUnderscore(*text[i])) continue;
    // Some programs paint the letter first.
    if (i + 1 < text.size() && BelongsTo(*text[i], *text[i + 1], frame)) {
      accents.push_back({text[i], text[i + 1]});
    } else if (i > 0 && BelongsTo(*text[i], *text[i - 1], frame)) {
      accents.push_back({text[i], text[i - 1]});
    }
  }
  // The pairs are in the order of the text, so one cursor that moves on at each match finds them
  // all in a single pass.
  auto next = accents.begin();
  std::erase_if(text, [&](const CJXQDFLR_ContentElement* element) {
    const bool is_taken = next != accents.end() && next->accent == element;
    next += is_taken;
    return is_taken;
  });
  return accents;
}

void PlaceAccents(std::span<const LooseAccent> accents, std::span<CJXQDFLR_TextSection> sections,
                  ElementList& rest) {
  if (accents.empty()) return;
  // Points into the sections' own lines, so these vectors must not grow or move while the map is
  // in use.
  std::unordered_map<const CJXQDFLR_ContentElement*, CJXQDFLR_TextLine*> lines;
  for (CJXQDFLR_TextSection& section : sections) {
    for (CJXQDFLR_TextLine& line : section.lines) {
      for (const CJXQDFLR_ContentElement* element : line.text()) lines.emplace(element, &line);
    }
  }
  for (const LooseAccent& accent : accents) {
    if (const auto line = lines.find(accent.letter); line != lines.end()) {
      line->second->AddElement(*accent.accent);
    } else {
      rest.push_back(accent.accent);
    }
  }
}

}  // namespace layout
