#pragma once

// Does a line open with the label of a list item or a heading, and which number does the label give?

#include <cstdint>
#include <string_view>
#include <vector>

#include "layout/framework/characters/characters.h"

namespace layout {

enum class LabelForm : uint8_t {
  kNone,
  kOrdinal,        // 第三章
  kBeforeBracket,  // 2)
  kBracketed,      // (2)
  kMultiLevel,     // 1.2.3, but also "1." and "1 "
};

struct ListLabelCode {
  bool operator==(const ListLabelCode&) const = default;
  explicit operator bool() const { return form != LabelForm::kNone; }

  uint8_t length = 0;  // with its brackets, its unit and the punctuation behind it
  LabelForm form = LabelForm::kNone;
  NumberingKind kind = NumberingKind::kNone;
  uint8_t detail = 0;  // by the form: an OrdinalUnit, a BracketKind, or the number of levels
};

// A text of more than 255 characters has no label. Nor is a number that ends the text part of one: "1.2"
// alone is the label "1.".
ListLabelCode ParseListLabel(std::u16string_view text);
// One form each.
ListLabelCode ParseOrdinalChapterLabel(std::u16string_view text);
ListLabelCode ParseNumberBeforeBracket(std::u16string_view text);
ListLabelCode ParseMultiLevelNumberLabel(std::u16string_view text);

// The number in a label of each form; 0 when there is none. Letters count from 1.
int EvalOrdinalLabelNumber(std::u16string_view text);
int EvalPlainLabelNumber(std::u16string_view text);
int EvalBracketedLabelNumber(std::u16string_view text);
// A level that is not numbered like the first is 0. Empty unless the text starts with a number.
std::vector<int> EvalMultiLevelLabelNumbers(std::u16string_view text);

// Returns false for "(0)" and "1.0", which are rather figures than labels; a lone "0." passes.
bool LabelNumberIsNonZero(std::u16string_view text, ListLabelCode code);

}  // namespace layout
