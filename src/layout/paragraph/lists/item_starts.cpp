// Tells a list from a paragraph whose lines happen to begin with a number.

#include "base/function_ref.h"
#include "base/utf8.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lists/list_range.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// ---- References

// "[1] … [J]", "[2]: …": the entries of a bibliography go on with the type of a work, or with a number and a
// colon.
bool IsReferenceTypeLabelPair(const Line& first, const Line& line) {
  constexpr char32_t kReferenceTypeLetters[] = U"JBCDRPSMAZＪＢＣＤＲＰＳＭＡＺ";
  constexpr int kSquare = 4, kFullwidthSquare = 5;
  // The first line of the list cannot be an entry that follows itself, and both lines need a label
  // before their label codes are compared.
  if (&first == &line || !first.HasLabels() || !line.HasLabels()) return false;
  const ListLabelCode entry = OrdinalLabelOf(first), label = OrdinalLabelOf(line);
  if (entry.form != LabelForm::kBracketed || entry.kind != NumberingKind::kDigit ||
      (entry.detail != kSquare && entry.detail != kFullwidthSquare)) {
    return false;
  }
  // Below a first entry such as "[1]", a label that is not in brackets is accepted without a look
  // at its text.
  if (label.form != LabelForm::kBracketed) return true;

  // Without blanks, positions can be counted from the label: in "[J]" the letter is text[1], and
  // in "[2]:" a label of length 3 puts the colon at text[3].
  CJXQ_WideString text = line.run_text;
  std::erase(text, u' ');
  switch (label.kind) {
    case NumberingKind::kLowerLetter:
    case NumberingKind::kUpperLetter:
      return label.detail >= 1 && label.detail <= 5 && text.size() > 1 &&
             IsOneOf(text[1], kReferenceTypeLetters);
    case NumberingKind::kDigit:
      return text.size() > label.length && IsColonChar(text[label.length]);
    default:
      return false;
  }
}

// ---- Bullets

bool StartsWithBullet(const Line& line) {
  return !line.text.empty() && IsOneOf(line.text[0], U"\u2219•\u2027·\uFE52\uFF65\uFBB3\u30FB●");
}

bool StartsWithDigit(const Line& line) {
  return !line.text.empty() && ClassifyNumberingChar(line.text[0]) == NumberingKind::kDigit;
}

// A line that begins with a digit may go on with a sentence of the bulleted line above it.
bool BulletLineBeforeNumberContinues(const RangeFacts& range) {
  // Only the first bullet and the first number count. If the number comes first, or either is
  // missing, nothing continues.
  int bullet = -1, number = -1;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    if (bullet < 0 && StartsWithBullet(line)) {
      bullet = i;
    } else if (number < 0 && StartsWithDigit(line)) {
      number = i;
    }
  }
  if (bullet < 0 || number < 0 || bullet >= number) return false;
  const Line& above = range.At(number - 1);
  // With a line height of 12, the line above must end less than 6 from the edge and must not close
  // with a full stop or semicolon.
  return 0.5f * above.line_height > above.end_indent && !IsOneOf(above.LastChar(), U".。;；");
}

// ---- Items

struct ItemStart : LineBreak {
  ItemStart(const RangeFacts& range, int index, float unit, int level_above)
      : LineBreak(range.block, index), list_start(range.First()), unit(unit), level_above(level_above) {}

  const Line& list_start;  // the first line
  float unit;
  int level_above;  // of the last item; -1 for the first
};

// Text from edge to edge: the label is a part of it, and does no harm.
bool IsInsideFullText(const ItemStart& item) {
  const bool is_full = item.block.edition() == Edition::Full;
  const float unit = item.unit, start = item.line.start_indent;
  // With a unit of 10, a room of 9 and a start of 20 fill the line in the full edition (9 < 10, 20
  // < 21) but not in the other, where the room must stay below 1 whatever the unit.
  const bool fills_line =
      is_full ? item.room < unit && start < 2.1f * unit : item.room < 1 && start < 2 * unit;
  // The first test is negated rather than turned round so that a NaN counts as a line that is not
  // full.
  if (!(1.5f * unit > item.room + start) && !fills_line) return false;
  const Line &above = item.above, &line = item.line;
  return (line.is_false_number_label && !above.ends_with_sentence_mark) ||
         (unit > std::fabs(above.lead_label_width - above.bbox.Width()) && line.text.size() < 10) ||
         (is_full && item.list_start.latin_only && line.latin_only &&
          item.list_start.starts_with_numeral != line.starts_with_numeral);
}

// The numbers begin again, as on another level.
bool NumbersBeginAgain(const ItemStart& item) {
  const ListLabelCode first = OrdinalLabelOf(item.list_start), label = OrdinalLabelOf(item.line);
  // Labels of different kinds cannot be compared by number; only in a footnote do they count as a
  // new beginning.
  if (first.kind != label.kind) return item.block.region_kind == RegionKind::kFootnote;
  const auto number = [](const Line& line, ListLabelCode code) {
    return CJXQ_WideString(line.text.substr(0, code.length)).GetInteger();
  };
  return number(item.list_start, first) > number(item.line, label);
}

// The line above is full, so that nothing but the label tells what the line is.
bool IsPlausibleBelowFullLine(const ItemStart& item) {
  const bool is_full = item.block.edition() == Edition::Full;
  const Line &above = item.above, &line = item.line;
  if (is_full ? item.room >= 4.5f : item.room + line.start_indent >= 1.5f) return false;
  // labels.front() needs at least one label. ListItemStartsPlausible skips lines without labels
  // before it gets here.
  const int form = line.labels.front().form;
  if (form == number_form::kCircled && line.indent_level < item.level_above) return true;
  if (is_full && !line.has_marked_number && item.list_start.has_marked_number) {
    // One blank between every two characters: 31 characters have 30 blanks, and 61 + 1 is 2 * 31.
    const bool is_spaced =
        line.latin_only && line.text.size() > 30 && line.run_text.size() + 1 == 2 * line.text.size();
    if (form == number_form::kDot || is_spaced) return true;
  }
  return (!above.ends_with_sentence_mark && line.closes_open_bracket) || (is_full && NumbersBeginAgain(item));
}

// "see the figures 3, 4 and\n5": a row of numbers goes on.
bool GoesOnWithNumbers(const ItemStart& item) {
  const auto is_letter = [](const Line& line) {
    return line.HasLabels() && line.labels.front().code == label_code::kLetter &&
           line.labels.front().form == number_form::kDot;
  };
  const bool has_bullet = item.line.labels.front().code > label_code::kBullet;
  // Two lines that both begin with a letter and a dot are left to the other rules, even if the
  // upper one ends with a separator.
  return !has_bullet && (IsNumberSeparatorChar(item.last) || item.last == u'第') &&
         3 * item.unit > item.room && !(is_letter(item.above) && is_letter(item.line));
}

// True means that the label does not speak against the list, whether it opens an item or is only a
// part of running text. The order matters: the rules above the level test win over it, while those
// below it are not reached once it has refused the line.
bool IsItemStart(const ItemStart& item, base::FunctionRef<bool()> bullet_line_continues) {
  const bool is_full = item.block.edition() == Edition::Full;
  const Line& line = item.line;
  if (IsInsideFullText(item) || IsPlausibleBelowFullLine(item) || GoesOnWithNumbers(item)) return true;
  if (IsDashLeaderChar(item.last) && line.lead_label_width > item.room) return true;
  if (item.block.HasLabelInText(item.index)) return true;
  if (IsReferenceTypeLabelPair(item.list_start, line) || line.continues_semicolon_list ||
      line.is_digits_and_punct || (is_full && line.closes_open_bracket)) {
    return true;
  }
  // After an item on level 2, a label on level 1 is refused here; one on level 0 goes on to the
  // rules below.
  if (item.level_above > 0 && line.indent_level > 0 && line.indent_level < item.level_above) return false;
  if (line.is_bracketed_number_only && !line.is_mostly_non_text && !line.has_column_gaps) return true;
  // This rule walks the whole range, so it is passed as a function and called only when the
  // cheaper rules have not decided.
  if (bullet_line_continues()) return true;
  if (is_full && item.first == u'\u21E8' && item.above.has_marked_number && item.unit > item.room &&
      !IsPunctuation(item.last)) {
    return true;
  }
  // A year at the head of a line of running text.
  return 0.5f * item.unit > item.room && !IsPunctuation(item.last) && line.first_part_text.size() == 4 &&
         line.first_part_text.GetInteger() > 0;
}

}  // namespace

bool IsNextItemFurtherOut(const CJXQDFLR_TextBlockProcessorState& block, int index) {
  const Line& line = *block.lines[index];
  if (!line.HasLabels() || line.is_false_number_label) return false;
  // Walks up over deeper lines, as far as the start of the segment and not just of the range. With
  // levels 1, 2, 2, 1 the last line passes two lines and meets the first, which must carry the
  // label before its own. A neighbour directly above on the same level does not count, since
  // nothing deeper lies between.
  for (int i = index - 1; i >= block.segment_lines.begin; --i) {
    const Line& above = *block.lines[i];
    if (above.indent_level < line.indent_level) return false;
    if (above.indent_level == line.indent_level) return i + 1 < index && IsNextLabel(above, line);
  }
  return false;
}

bool ListItemStartsPlausible(const RangeFacts& range, float unit) {
  constexpr size_t kShortText = 6;
  if (range.Count() < 2) return true;
  // Filled at the first request and reused, so the range is searched once at most, however many
  // items ask.
  std::optional<bool> continues;
  const auto bullet_line_continues = [&] {
    if (!continues) continues = BulletLineBeforeNumberContinues(range);
    return *continues;
  };
  int level_above = -1;
  bool has_item = false;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    // Applies to the first line and to lines without labels too, so it has to stay above the check
    // that skips those.
    if (line.HasOptions() && line.has_column_gaps) return false;
    if (i > range.lines.begin && (range.block.RepeatsFirstWord(i) || range.block.IsAmongNumbers(i)))
      return false;
    if (!line.HasLabels()) continue;
    if (range.edition() == Edition::Lite && line.is_bracketed_number_only && !line.is_mostly_non_text &&
        line.text.size() > kShortText) {
      return false;
    }
    // The first labelled line has no item above it to be compared with and is accepted as it is.
    // Later ones are checked before level_above moves on, because the rules need the level of the
    // previous item.
    if (has_item && (IsNextItemFurtherOut(range.block, i) ||
                     !IsItemStart(ItemStart(range, i, unit, level_above), bullet_line_continues)))
      return false;
    level_above = line.indent_level;
    has_item = true;
  }
  return true;
}

}  // namespace layout
