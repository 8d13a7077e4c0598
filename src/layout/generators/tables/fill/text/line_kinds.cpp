/*
 * Tells kinds of lines apart by their words. Most tests go through EveryPiece, which merges the
 * extents of the line into pieces, reads each through LineText and asks a predicate for cell text.
 * Others take the text of the whole line at once, where a line that cannot be read counts as
 * empty. Leaders are judged by element instead, before any line is needed.
 */
#include "layout/generators/tables/fill/text/line_kinds.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Merges in a copy, as IsBandDateRow compares the pieces with the unmerged extents.
CJXQDFLR_RangeList PiecesOf(const TableGridBand& line) {
  CJXQDFLR_RangeList pieces = line.cross_extents;
  pieces.MergeCloserThan(2 * line.char_width);
  return pieces;
}

// False for a line without pieces, or with one that cannot be read.
template <class Test>
bool EveryPiece(const TableGridBand& line, Test test) {
  const CJXQDFLR_RangeList pieces = PiecesOf(line);
  // all_of is true for an empty list, so without this a line without pieces would pass each of
  // these tests.
  if (pieces.IsEmpty()) return false;
  const LineText text(line);
  return std::ranges::all_of(pieces, [&](const CJXQDFLR_FloatRange& piece) {
    const std::optional<CJXQ_WideString> words = text.In(piece);
    return words && test(std::u16string_view(*words));
  });
}

bool IsMillionsNote(std::u16string_view text) {
  const auto stands_inside = [text](std::u16string_view word) {
    const size_t place = text.find(word);
    // The word must not come first, since an opening bracket has to. "（百萬元）" has 元 at 3 and
    // passes; "（百萬）" has neither word.
    return place != text.npos && place > 0;
  };
  return (stands_inside(u"元") || stands_inside(u"以百萬計")) && IsParenthesizedLabel(text);
}

}  // namespace

bool IsLeaderElement(const CJXQDFLR_ContentElement* element) {
  constexpr CharSet kLeaders =
      U"-._\u00B7\u2018\u2019\u201A\u201B\u201C\u201D\u201E\u201F\u2022\u2024\u2025\u2026\u2027\u2219\u2505"
      U"\u2508\u2509\u30FB\uFBB2\uFBB3\uFE52\uFF0E\uFF65";
  if (!element) return false;
  // Must come before the cast: a dotted line may be a drawing and hold no text.
  if (IsDottedRule(*element)) return true;
  const CJXQDFLR_TextElement* text = AsTextElement(element);
  return text && std::ranges::all_of(MeasuredChars(*text), kLeaders, &MeasuredChar::code_point);
}

bool IsChapterOrNameLabelBand(const TableGridBand& line) {
  const CJXQ_WideString text = CollectBandText(line).value_or(CJXQ_WideString());
  // Exactly one character may stand between 第 and 章. "第三章" passes; "第十二章" has 二 at 2 and fails.
  return text == u"姓名" || (text.size() >= 3 && text[0] == u'第' && text[2] == u'章');
}

bool AreBandPiecesParenthesised(const TableGridBand& line) { return EveryPiece(line, IsParenthesizedLabel); }
bool AreBandPiecesUnauditedLabels(const TableGridBand& line) { return EveryPiece(line, IsAuditStatusText); }
bool AreBandPiecesMillionsNotes(const TableGridBand& line) { return EveryPiece(line, IsMillionsNote); }

bool IsBandDateRow(const TableGridBand& line) {
  // The digits of a year may stand apart from each other.
  constexpr int kDigitsOfYear = 4;
  // "2 0 2 0   2 0 2 1" has eight extents in two pieces, and 8 = 4 * 2. Each piece alone need not
  // have four. A line without extents meets the count as 0 = 0, so the digit test must refuse
  // empty text.
  if (line.cross_extents.Count() == kDigitsOfYear * PiecesOf(line).Count() && IsBandTextAllDigits(line))
    return true;
  return EveryPiece(line, IsYearMonthDayText);
}

bool IsBandTextAllDigits(const TableGridBand& line) {
  return IsAllNumberChars(CollectBandText(line).value_or(CJXQ_WideString()));
}
bool IsBandTextSingleChar(const TableGridBand& line) {
  return CollectBandText(line).value_or(CJXQ_WideString()).size() == 1;
}

}  // namespace layout
