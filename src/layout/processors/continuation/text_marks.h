#pragma once

// What a text says about whether it goes on elsewhere.

#include <string_view>

#include "base/text/unicode_classes.h"
#include "base/wide_string.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"

namespace layout {

constexpr bool IsParagraphEndChar(char32_t c) { return IsOneOf(c, U"!).:;?”□。！）．：；？｡"); }
constexpr bool IsContinuationPunct(char32_t c) { return IsOneOf(c, U",–—（，"); }

inline bool EndsParagraph(std::u16string_view text) {
  return !text.empty() && IsParagraphEndChar(text.back());
}

CJXQ_WideString WithoutSpaces(std::u16string_view text);
size_t FirstDigit(std::u16string_view text);  // npos without one
size_t FirstColonOf(std::u16string_view text);

// Returns whether it begins as "Figure 12" does.
bool StartsWithCaptionLabel(std::u16string_view text);
// Returns whether the head closes a bracket that was opened in the tail.
bool HasBracketOpenInTailClosedInHead(std::u16string_view tail, std::u16string_view head);
// Returns whether they are as like as, for example, the running titles of two pages.
bool AreTextsNearlyEqual(std::u16string_view a, std::u16string_view b);
// Returns whether they are two Chinese names of one length around a comma.
bool IsSymmetricCommaPair(std::u16string_view text);

// A new key for the parts of one table or paragraph. Never 0, which stands for none.
int NextCrossParagraphId();

}  // namespace layout
