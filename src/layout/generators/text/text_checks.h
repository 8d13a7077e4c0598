#pragma once

// Questions about single elements that decide how they are put into lines.

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/text_element.h"
#include "layout/framework/fonts/code_text.h"

namespace layout {

// Returns whether `test` holds for the code points of all characters, of which there must be one.
template <class Test>
bool AllMappedCharsPass(const CJXQDFLR_TextElement& text, Test test) {
  bool any = false;
  const auto [begin, end] = text.GetCharIntRange();
  for (int i = begin; i < end; ++i) {
    if (text.GetCharCode(i) == kNoCharCode) continue;
    if (!test(text.GetCharCodePoint(i))) return false;
    any = true;
  }
  return any;
}

// Returns whether every character has a text, and nothing in it fails the test. True without characters.
template <class Test>
bool AllUnicodeUnitsPass(const CJXQDFLR_TextElement& text, Test test) {
  const auto [begin, end] = text.GetCharIntRange();
  for (int i = begin; i < end; ++i) {
    if (text.GetCharCode(i) == kNoCharCode) continue;
    const CJXQ_WideString units = text.GetCharText(i);
    if (units.empty() || !std::ranges::all_of(units, test)) return false;
  }
  return true;
}

// Returns whether it is a blank such as "____".
inline bool IsBlankToWriteOn(const CJXQDFLR_TextElement& text) {
  return AllMappedCharsPass(text, [](char32_t c) { return c == '_'; });
}

// Returns whether it is text, a formula, or graphics in which text has been recognised.
bool ShowsText(const CJXQDFLR_ContentElement& element);

// Returns whether it is a Chinese, Japanese or Korean character whose glyph is far from filling its font's
// height, such as a dash.
bool IsOversizedGlyphElement(const CJXQDFLR_ContentElement& element);

// Returns whether it is text that lies on its side within vertical lines.
bool IsRotatedWesternText(const CJXQDFLR_ContentElement& element);
bool IsRotatedMongolianText(const CJXQDFLR_ContentElement& element);

// Returns whether its font writes these characters from top to bottom. False for a mark without advance.
bool RunsDown(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange characters);
inline bool RunsDown(const CJXQDFLR_TextElement& text) { return RunsDown(text, text.GetCharIntRange()); }

// Asks the texts with Chinese, Japanese or Korean characters: returns whether there is one and all run down,
// or whether any does.
bool AllVerticalUnityText(ElementSpan elements);
bool HasVerticalUnityText(ElementSpan elements);

// Returns whether it is Chinese, Japanese, Korean or Mongolian text, which can stand in columns. Text
// recognised in graphics counts too.
bool MayRunVertically(const CJXQDFLR_ContentElement& element);

}  // namespace layout
