#pragma once

// What kind of text is this? Questions about the text of a line, or of a part of it.

#include <span>
#include <string_view>

#include "layout/basics/edition.h"
#include "layout/basics/ranges.h"

namespace layout {

// ---- Leaders

// Returns how many dots of a leader the character stands for; 0 if it is none.
int LeaderWeight(char32_t c);
// Weighs the leader with which the text begins, or ends; returns -1 for an empty text.
int CountLeaderWeight(std::u16string_view text, bool from_start);

// ---- Characters and brackets

struct BracketPair {
  char16_t opening, closing;
};
std::span<const BracketPair> GetBracketPairMap();

int DecimalValue(char32_t digit);  // in any script
bool AreAllCjk(std::u16string_view text);

// ---- Whole texts. None of these holds for an empty text.

bool IsNumeralLabelText(std::u16string_view text);  // "12", "(iv)", "[3]", "1/2"
bool IsDateText(std::u16string_view text);          // "2020-02-29", "2020年2月29日"; the day must exist
bool IsChineseDateText(std::u16string_view text, int part_count, bool ends_sentence);  // also "2023年5月"
bool IsPlainNumber(std::u16string_view text);                  // "12", "12.5", neither "12." nor "1.2.3"
bool IsPercentageText(std::u16string_view text);               // "45%+55%", not "1.2.3%"
bool EndsWithOrganisationWord(std::u16string_view text);       // all Chinese, more than the word alone
bool IsDictionaryEntryText(std::u16string_view text);          // "abandon/əˈbændən/vt.放弃"
bool IsCheckboxPairText(std::u16string_view text);             // "☐ yes ☐ no"
bool IsOrderNoteText(std::u16string_view text);                // "（排名不分先后）"
bool IsFramedText(std::u16string_view text, Edition edition);  // "---- 5 ----"; "/* … */"
bool LooksLikeUrl(std::u16string_view text);
// Returns whether it consists of short words, of which one begins with a Chinese surname.
bool LooksLikePersonNames(std::u16string_view text, Edition edition);

// ---- Where lines end

// Returns whether a line may end anywhere in it, as in ideographs and kana. It must not be empty.
bool BreaksAnywhere(std::u16string_view text);
// Returns whether both end with the same name, as "29a Totals" and "b Totals". Small words such as "to" may
// end two lines of a text.
bool EndWithSameName(std::u16string_view text, std::u16string_view next);

// ---- How it begins

bool HasCoverFieldLabel(std::u16string_view text, Edition edition);  // "作者" and the like, near the start
bool StartsWithAbstractLabel(std::u16string_view text);              // "abstract:"
// Returns whether it goes on from the line above with a Japanese particle, as "が入る" does below "電源". No
// label or sentence begins so.
bool StartsWithParticle(std::u16string_view text);
bool HasRomanChoiceRow(std::u16string_view text);  // "①Ⅰ…  ②Ⅱ…  ③Ⅲ…  ④Ⅳ…"

struct OptionMarkers {
  bool ab = false, cd = false, abc = false;  // found in this order
};
OptionMarkers FindOptionMarkers(std::u16string_view text);  // "A. yes B. no"

// ---- Contacts

struct ContactText {
  std::u16string_view text, run_text;
  int colon_index;  // of the "Name:" that opens the line, else -1
  int part_count;
  bool latin_only;
};
bool IsContactText(const ContactText& line);  // a telephone number, an address and the like

// ---- Colours

struct LabPoint {
  float l, a, b;
};
// Uses the weights of graphic arts. Below 3 is next to the same.
float ColorDifferenceCIE94(const LabPoint& reference, const LabPoint& sample);
// The value with a sliver that single precision can hold beside it, so that equal values share a stretch.
CJXQDFLR_FloatRange MakePointRange(float value);

}  // namespace layout
