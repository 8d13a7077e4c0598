#pragma once

// What a short text says: a heading, the label of a field, a number in a list. Words are Chinese for the most
// part, as are the documents that have such labels. An empty text is none of these.

#include <optional>
#include <span>
#include <string_view>

#include "base/wide_string.h"
#include "layout/basics/edition.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {

// ---- How a text is compared with a word

using WordTest = bool (*)(std::u16string_view text, std::u16string_view word);

bool WideStringStartsWith(std::u16string_view text, std::u16string_view word);
// The word must be in lower case.
bool WideStringStartsOrEndsWithLower(std::u16string_view text, std::u16string_view word);

// ---- Words

// Returns whether it is "目录" with up to two characters before it.
bool IsContentsHeadingText(std::u16string_view text);
// Returns whether it begins as "table3", "fig.iv:" or "exhibitb.2" do. It must be in small letters, without
// blanks.
bool IsNumberedCaption(std::u16string_view text);
// Finds labels of a form or an imprint, such as "姓名" or "Tel". Without a `test` the text must contain one.
bool MatchesFieldLabelWord(std::u16string_view text, Edition edition, WordTest test = nullptr);
bool MatchesTableWord(std::u16string_view text, WordTest test);
bool MatchesContinuedMark(std::u16string_view text, WordTest test);
// Returns whether it stands above a column of running numbers.
bool IsSerialNumberHeader(std::u16string_view text);
// Returns whether one has "因为" and the other "所以", which belong together as because and therefore do.
bool ContainsCausalPair(std::u16string_view a, std::u16string_view b);
bool BothSingleColons(std::u16string_view a, std::u16string_view b);

// ---- Numbers

bool IsAllDigitsText(std::u16string_view text);
bool IsNumberingToken(std::u16string_view text);       // "1-2", "(3)", "第三章"
bool IsChapterLabelText(std::u16string_view text);     // also "第三章（上）"
bool IsDashWrappedDigits(std::u16string_view text);    // "12", "-12-", "—7"
bool IsDottedNumberText(std::u16string_view text);     // "3.", "三、", or a lone dot
bool IsBracketedNumberText(std::u16string_view text);  // "(12)", "〔三〕"
inline bool IsListNumberText(std::u16string_view text) {
  return IsDottedNumberText(text) || IsBracketedNumberText(text);
}

// The value of digits in any script, or of a Chinese numeral in which a digit stands before each unit.
std::optional<int> ParseNumberText(std::u16string_view text);
// Returns false for a single text.
bool StringsAreConsecutiveNumbers(std::span<const CJXQ_WideString> texts);

// ---- Characters

// Returns whether there are several texts, and all begin, or all end, with the same character.
bool LinesShareFirstLastChar(std::span<const CJXQ_WideString> texts);

// The share of the items that pass; 0 when there are none.
template <class Items, class Test>
float ShareWhere(const Items& items, Test test) {
  if (std::empty(items)) return 0;
  return static_cast<float>(std::ranges::count_if(items, test)) / static_cast<float>(std::size(items));
}

}  // namespace layout
