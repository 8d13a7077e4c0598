// Labels such as 第三章, "(2)" and "1.2", and numbers that only look like one.

#include "base/ascii.h"
#include "base/utf8.h"
#include "layout/elements/element_access.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

constexpr CharSet kCountedThings =
    U"个只条本阶张瓶种米时台件双块分部支万亿秒周美多元指倍人和到类号期°℃℉股卷头日月年亩%套点~篇克位岁天";
constexpr std::u16string_view kUnitsOfMeasure[] = {u"ml",   u"ｍｌ", u"mm",   u"ｍｍ",   u"cm",
                                                   u"ｃｍ", u"dm",   u"ｄｍ", u"km",     u"ｋｍ",
                                                   u"kg",   u"ｋｇ", u"min",  u"ｍｉｎ", u"平方"};
constexpr bool IsGreekLetter(char32_t c) { return base::InRange(c, 0x391, 0x3FF); }

bool LeavesText(ListLabelCode label, std::u16string_view text) {
  return label && text.size() > label.length + size_t{1};
}

// "5•1": the first of May.
bool IsMonthAndDay(std::u16string_view run_text) {
  const size_t bullet = run_text.find(u'•');
  if (bullet == run_text.npos || bullet == 0) return false;
  int month = 0, day = 0;
  for (size_t i = 0; i < run_text.size(); ++i) {
    if (i == bullet || GetCharClass(run_text[i]) == base::CharClass::Space) continue;
    if (!IsDigitOfAnyWidth(run_text[i])) break;
    int& number = i < bullet ? month : day;
    number = AppendDigit(number, static_cast<int>(FullwidthDigitToAscii(run_text[i]) - '0'));
  }
  return base::InRange(month, 1, 12) && base::InRange(day, 1, 31);
}

// "28.12", "1,250.00": nothing but a number, as in a column of a table.
bool IsLoneFigure(std::u16string_view run_text) {
  return !run_text.empty() && IsDigitOfAnyWidth(run_text.back()) &&
         std::ranges::all_of(run_text, [](char16_t c) { return IsDigitOfAnyWidth(c) || IsOneOf(c, U".,"); });
}

// "5月" and the like behind a number, but not 月薪 (wages) and 日本 (Japan). The lite edition is not that
// careful.
bool GoesOnAsDate(const HeadLabel& found, std::u16string_view run_text, Edition edition) {
  if (edition == Edition::Lite) {
    const std::u16string_view next =
        run_text.substr(std::min<size_t>(found.label.length, run_text.size()), 2);
    return ContainsAny(next, U"年月日");
  }
  CJXQ_WideString next = found.text.Mid(found.label.length, 2);
  while (!next.empty() && IsSpaceChar(next.front())) next.erase(0, 1);
  const char16_t second = CharAt(next, 1);
  return next.starts_with(u'年') || (next.starts_with(u'月') && second != u'薪') ||
         (next.starts_with(u'日') && second != u'本') ||
         (found.label.length > 0 && CharAt(found.text, found.label.length - size_t{1}) == u',');
}

std::optional<HeadLabel> ParseHeadLabel(const CJXQ_WideString& text, const CJXQ_WideString& run_text,
                                        Edition edition, bool is_footnote) {
  const ListLabelCode label = ParseListLabel(text);
  if (LeavesText(label, text)) return HeadLabel{label, text};
  if (label && edition == Edition::Lite) return std::nullopt;
  if (const ListLabelCode of_runs = ParseListLabel(run_text); LeavesText(of_runs, run_text))
    return HeadLabel{of_runs, run_text};

  if (edition == Edition::Lite || !is_footnote) return std::nullopt;
  const auto end = std::ranges::find_if_not(run_text, [](char16_t c) {
    return GetCharClass(c) == base::CharClass::Digit || RomanNumeralDigitValue(c);
  });
  if (end == run_text.begin() || end == run_text.end()) return std::nullopt;
  CJXQ_WideString spaced = run_text;
  spaced.InsertChar(static_cast<int>(end - run_text.begin()), ' ');
  const ListLabelCode of_note = ParseListLabel(spaced);
  return LeavesText(of_note, spaced) ? std::optional(HeadLabel{of_note, spaced}) : std::nullopt;
}

// A label with a line of its own under it.
bool IsUnderlinedAtHead(const CJXQDFLR_StructureElement& line) {
  const StructureSpan children = Children(line);
  if (children.size() < 3 || !HasCode(*children[0], attr::kDecoration, Decoration::kUnderline) ||
      !children[1]->Is(StructureType::kSpan)) {
    return false;
  }
  const BlockOrientation orientation = line.GetOrientation().WithDefaults();
  return orientation.SelectAxisPair(BoxOf(*children[0]))
      .Contains(orientation.SelectAxisPair(BoxOf(*children[1])));
}

}  // namespace

std::optional<HeadLabel> FindHeadLabel(const CJXQ_WideString& text, const CJXQ_WideString& run_text,
                                       Edition edition, bool is_footnote) {
  std::optional<HeadLabel> found = ParseHeadLabel(text, run_text, edition, is_footnote);
  if (!found || IsMonthAndDay(run_text) || IsLoneFigure(run_text)) return std::nullopt;
  const bool has_letters =
      found->label.kind == NumberingKind::kLowerLetter || found->label.kind == NumberingKind::kUpperLetter;
  if (has_letters && found->label.form == LabelForm::kMultiLevel) return std::nullopt;
  return found;
}

void LineHead::DetectChapterNumber() {
  const CJXQDFLR_TextBlockProcessorState& block = content_->block();
  starts_with_numeral = !text.empty() && (IsNumberChar(text[0]) || GetChineseNumeralMap().Contains(text[0]) ||
                                          GetFormalChineseNumeralMap().Contains(text[0]));
  const std::optional<HeadLabel> found =
      FindHeadLabel(text, run_text, block.edition(), block.region_kind == RegionKind::kFootnote);
  if (!found) return;

  const ListLabelCode label = found->label;
  has_marked_number =
      label.form > LabelForm::kOrdinal && label.kind == NumberingKind::kDigit && label.detail > 0;
  if (has_marked_number && IsUnderlinedAtHead(*element)) {
    chapter_label_underlined = true;
    return;
  }
  const bool may_be_date = label.kind == NumberingKind::kDigit && label.form == LabelForm::kMultiLevel;
  if (may_be_date && GoesOnAsDate(*found, run_text, block.edition())) return;
  labels.push_back({.ordinal_label = PackLabel(label), .code = label_code::kOrdinal});
}

// ---- No labels

namespace {

// Of a number with a unit behind it, such as "2.5kg" and "3个".
bool IsQuantity(std::u16string_view text) {
  const auto end = std::find_if_not(text.begin() + 1, text.end(),
                                    [](char32_t c) { return IsDigitOfAnyWidth(c) || IsDotLeaderChar(c); });
  const std::u16string_view behind = text.substr(end - text.begin());
  if (behind.empty()) return false;
  if (ContainsAny(behind.substr(0, 3), kUnitsOfMeasure)) return true;
  const char32_t unit = behind[0], next = CharAt(behind, 1);
  const bool is_letter = base::IsAsciiLower(unit) || IsGreekLetter(unit);
  return (is_letter && (base::IsCjk(next) || IsPunctuation(next))) || kCountedThings(unit);
}

}  // namespace

bool OpensWithFalseLabel(std::u16string_view text, std::u16string_view run_text, ListLabelCode ordinal,
                         Edition edition) {
  const char32_t first = CharAt(text, 0), second = CharAt(text, 1);
  const char32_t behind_label = CharAt(run_text, ordinal.length);
  if (base::InRange(first, 'a', 'g') || IsGreekLetter(first))
    return base::IsCjk(second) || IsOneOf(second, U"=⩵⩶");
  if (first == kOrdinalPrefix) {
    const base::MajorClass kind = base::MajorClassOf(behind_label);
    const bool is_part_of_whole = edition == Edition::Full && behind_label == U'分' &&
                                  OrdinalUnit{ordinal.detail} == OrdinalUnit::kPart;
    return ordinal.form == LabelForm::kOrdinal && kind != base::MajorClass::Punctuation &&
           kind != base::MajorClass::Separator && !is_part_of_whole;
  }
  if (ordinal.form == LabelForm::kBracketed && ordinal.kind == NumberingKind::kDigit)
    return IsColonChar(behind_label);
  if (run_text.starts_with(u"[J]")) return IsDotLeaderChar(CharAt(run_text, 3));  // a journal, in references
  return IsDigitOfAnyWidth(first) && IsQuantity(text);
}

void LineHead::DetectFalseNumberLabel() {
  if (!HasLabels()) return;
  const int packed = StatisticLineFirstPositive(*this).value_or(0);
  const int deciding = packed > 0 ? 1 : 0;  // the ordinal label is the first
  if (deciding < std::ssize(labels) && labels[deciding].form != number_form::kDot &&
      labels[deciding].form != number_form::kApart)
    return;
  const ListLabelCode ordinal = UnpackLabel(packed);
  is_false_number_label = OpensWithFalseLabel(text, run_text, ordinal, content_->block().edition());
  // "(1): " counts something.
  if (is_false_number_label && ordinal.form == LabelForm::kBracketed && ordinal.kind == NumberingKind::kDigit)
    starts_with_bracket_number = false;
}

}  // namespace layout
