#pragma once

// Rows above each other within a line, as the overlap organizer leaves them: a word with its reading, two
// lines of small notes, a fraction, or two lines of text that were taken for one.

#include <cstdint>
#include <vector>

#include "base/function_ref.h"
#include "layout/textrun/line_edit.h"

namespace layout {

// What is written in a row. Letters and digits of ASCII go with any script, and are not counted.
enum RowScripts : uint8_t {
  kCommonCharacters = 1 << 0,
  kLatin = 1 << 1,
  kKana = 1 << 2,
  kHan = 1 << 3,
  kOtherScripts = 1 << 4,
  kNoPlainText = 1 << 5,  // graphics, runs within the row, or nothing at all
};

struct StackRow {
  // Allows nothing but text in the scripts given.
  bool HasOnly(int scripts) const { return (content & ~scripts) == 0; }

  CJXQDFLR_StructureElement* element;
  CJXQDFLR_FloatRange along;
  float height;
  int content;  // of RowScripts
};

struct Stack {
  CJXQDFLR_StructureElement& element;
  std::vector<StackRow> rows;  // the upper one first
};

// Calls `visit` for the stacks in a line, also those inside others, which come later. It may change their
// types and the kinds of their rows, but must leave their children where they are.
void ForEachStack(const LineEdit& line, base::FunctionRef<void(const Stack&)> visit);

// Returns whether any of its rows has a Chinese or Japanese character. Only there are readings and notes of
// small rows in use; other stacks are fractions, indices, accents or rows of text.
bool HoldsChineseOrJapanese(const Stack& stack);

// Returns whether it is, or stands in, a word with its reading or a note of several rows.
bool IsInsideRubyOrWarichu(const CJXQDFLR_StructureElement& element);

}  // namespace layout
