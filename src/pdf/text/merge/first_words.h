#pragma once

// The words with which lines begin, and the labels of lists among them.

#include <optional>
#include <string>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

struct FirstWord {
  std::u16string text;
  CJXQ_FloatRect box{};
  float blank = 0;            // behind it
  std::optional<float> next;  // where another word begins

  float WidthWithBlank() const { return text.empty() ? 0 : box.Width() + blank; }
};

FirstWord FindFirstWord(const TextBoxLine& line);

// Returns whether the next line goes on with an item of a list: it begins below the text behind the bullet or
// number of the line.
bool HangsBelowLabel(const TextBoxLine& line, const TextBoxLine& next);

}  // namespace pdf
