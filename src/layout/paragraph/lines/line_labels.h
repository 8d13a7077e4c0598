#pragma once

// What the labels of a line say (see LineLabel): which sort, and for an ordinal label how it is written.

#include <span>

#include "layout/framework/characters/list_labels.h"
#include "layout/paragraph/lines/statistic_line.h"

namespace layout {

// Values of LineLabel::code. Those of numbers and letters are the high byte of the recogniser's answer, whose
// low byte is the form: see CJXQDFLR_TxtRcgr_ListLbl.
namespace label_code {
inline constexpr int kOrdinal = -1;           // the line's `ordinal_label` says all
inline constexpr int kNumber = 0x100;         // "1.", "(1)", "Part IV", a raised "1"
inline constexpr int kSectionNumber = 0x200;  // "1.2.3"
inline constexpr int kLetter = 0x300;         // "a.", "a)"
inline constexpr int kDotOfLink = 0x901;      // a dot before a link
inline constexpr int kGroup = 0x1000;         // the line begins with a group
inline constexpr int kFigure = 0x2000;        // or with a figure
inline constexpr int kBullet = 0x4000;        // plus the character behind the bullet
}  // namespace label_code

// Values of LineLabel::form: how the label is written. 0 for what is no number, letter or bullet.
namespace number_form {
inline constexpr int kDot = 0x01;            // "1. ", "a. ", "1.2.3 "
inline constexpr int kApart = 0x02;          // "1 a", "Part IV a"; and all bullets
inline constexpr int kDash = 0x03;           // "1 - "
inline constexpr int kBracketed = 0x04;      // "(1)"
inline constexpr int kBeforeBracket = 0x05;  // "1) "
inline constexpr int kCircled = 0x06;        // "①"
inline constexpr int kComma = 0x07;          // "1、"
inline constexpr int kOrdinal = 0x10;        // "第1步"
inline constexpr int kChinese = 0x17;        // "一、"
}  // namespace number_form

constexpr bool IsChineseForm(int form) {
  return form == number_form::kOrdinal || form == number_form::kChinese;
}

// LineLabel::ordinal_label holds a ListLabelCode in one number, which is 0 for no label.
constexpr int PackLabel(ListLabelCode label) {
  return label.length | static_cast<int>(label.form) << 8 | static_cast<int>(label.kind) << 16 |
         label.detail << 24;
}
constexpr ListLabelCode UnpackLabel(int packed) {
  return {static_cast<uint8_t>(packed & 0xFF), static_cast<LabelForm>(packed >> 8 & 0xFF),
          static_cast<NumberingKind>(packed >> 16 & 0xFF), static_cast<uint8_t>(packed >> 24 & 0xFF)};
}

// Returns the first of the line's ordinal labels, such as that of 第三章; an empty one for none.
ListLabelCode OrdinalLabelOf(const LineHead& line);
// The numbers of "2.3". Letters and Roman numbers are easily mixed up: they have none.
std::span<const int> NumbersOfLabel(const LineHead& line);

// Returns the number with which the line begins if a word in small letters follows, as in "300 people", but
// not in "2 vol. 1". 0 for none.
int QuantityOf(const LineHead& line);

// Returns whether the second label counts on from the first: "2." after "1.", "b)" after "a)", or another
// bullet of the same kind.
bool IsNextLabel(const LineHead& item, const LineHead& line);

// Returns whether the line starts where the text behind the label of the item does.
bool StartsBehindLabel(const LineHead& item, const LineHead& line);

// Returns whether what looks like their labels are initials, as of "J. Miller" and "A. Baker" at the head of
// two paragraphs: no list counts like that.
bool AreNames(const LineHead& line, const LineHead& next);

// The text with which a line begins, where it is set smaller than the line is high, as a raised number is.
struct SmallHead {
  float room_above, room_below;  // within the line
};
std::optional<SmallHead> FindSmallHead(const LineWording& line);

// ---- Questions about the texts of a line

struct HeadLabel {
  ListLabelCode label;
  CJXQ_WideString text;  // of which it is the beginning
};
// The label of 第三章, "2)" or "1.2" at the head of a line, with text behind it; nothing for a date. The
// texts are `text` and `run_text`. A note may lack the space behind its number.
std::optional<HeadLabel> FindHeadLabel(const CJXQ_WideString& text, const CJXQ_WideString& run_text,
                                       Edition edition, bool is_footnote);

// Returns whether the number or letter at the head begins a quantity, an equation or a sentence: "3 kg",
// "a=b", "5个". `ordinal` is the line's ordinal label, if it has one.
bool OpensWithFalseLabel(std::u16string_view text, std::u16string_view run_text, ListLabelCode ordinal,
                         Edition edition);

// Returns whether it begins as a numbered heading does: "三、", "第3章", "（二）", "(12)".
bool HasMarkedHeadingNumber(std::u16string_view text);
// Returns whether it begins as "12.5% of the votes" does.
bool StartsWithPercentage(std::u16string_view text);

}  // namespace layout
