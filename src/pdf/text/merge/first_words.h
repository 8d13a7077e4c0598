#pragma once

// The words of lines: labels of lists, and lines that stand for themselves.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

struct LineWord {
  std::u16string text = {};
  CJXQ_FloatRect box{};
  float blank = 0;                 // behind it
  std::optional<float> next = {};  // where another word begins

  float WidthWithBlank() const { return text.empty() ? 0 : box.Width() + blank; }
};

std::vector<LineWord> WordsOf(const TextBoxLine& line, size_t most = SIZE_MAX);
LineWord FindFirstWord(const TextBoxLine& line);  // empty if there is none

// Returns whether the next line goes on with an item of a list: it begins below the text behind the bullet or
// number of the line.
bool HangsBelowLabel(const TextBoxLine& line, const TextBoxLine& next);

// Returns whether the next line begins below the bullet or number of an item, and with no small letter. Where
// the item's line is full, it may go on there all the same: many scripts have no small letters.
bool MayFollowList(const TextBoxLine& item, const TextBoxLine& next);

// Returns whether the line begins with a capital or a digit, or a sign: not with a small letter, or one that
// is neither.
bool StartsLikeEntry(const TextBoxLine& line);

// Returns whether the lines are names, addresses, opening hours and the like: none goes on in the next one.
bool AreEntries(std::span<const TextBoxLine> lines);
// Returns whether each line is one or more whole sentences. A short paragraph may be so by chance.
bool AreSentences(std::span<const TextBoxLine> lines);

}  // namespace pdf
