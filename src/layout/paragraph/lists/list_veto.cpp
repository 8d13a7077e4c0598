// Keeps the other recognisers from swallowing the items of a list.

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lists/list_recognizer.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

bool HasPlausibleLabel(const Line& line) { return line.HasLabels() && !line.is_false_number_label; }

// Judges each covered range by its last two lines. A sentence end followed by a label refuses the
// paragraph at once; weaker signs are gathered over all ranges and weighed afterwards.
bool ListAcceptParagraphRecord(const Block& block, const CJXQDFLR_IntRangeSet& covered) {
  bool looks_like_items = false, all_emphasized = true, any_numbered = false;
  for (const CJXQDFLR_IntRange range : covered) {
    if (range.Length() < 2) continue;
    const Line &above = *block.lines[range.end - 2], &last = *block.lines[range.end - 1];
    // After a separator or 第, which stands before ordinal numbers, the number on the next line
    // completes an expression and labels no item.
    const bool goes_on = IsNumberSeparatorChar(above.LastChar()) || above.LastChar() == u'第';
    // With two lines, the line above is also the first one, whose label may be that of the
    // paragraph itself. The full edition therefore asks for a third line.
    const bool is_long_enough = block.edition() == Edition::Lite || range.Length() > 2;
    // HasPlausibleLabel has to come first, as front() needs a label to read. The comparison
    // depends on the order of the label codes: those from kBullet on do not count here.
    looks_like_items |=
        (is_long_enough && HasPlausibleLabel(above) && above.labels.front().code < label_code::kBullet) ||
        (HasPlausibleLabel(last) && !last.closes_open_bracket && !goes_on);
    if (above.ends_with_sentence_mark && HasPlausibleLabel(last)) {
      const float common =
          block.frame.Across(above.bbox).Intersection(block.frame.Across(last.bbox)).Length();
      // Lines that share more than half a font size across stand beside each other, so the label
      // does not begin a new row: at size 10, a common 6 is enough.
      const bool share_row = common > 0.5f * above.font_size;
      const bool goes_on_in_brackets =
          last.closes_open_bracket && 0.5f * block.block_mean_line_height > above.end_indent;
      if (!share_row && !goes_on_in_brackets) return false;
    }
    any_numbered |= above.has_heading_number;
    all_emphasized &= above.is_emphasized;
  }
  // A numbered heading that wraps looks like items too; it is let through if every pair examined
  // has an emphasized upper line.
  if (!looks_like_items || (any_numbered && all_emphasized)) return true;

  // Text that starts below a gap, as that of an item behind its label does.
  for (const CJXQDFLR_IntRange range : covered) {
    for (int i = range.begin; i + 1 < range.end; ++i) {
      if (block.lines[i]->gap_meets_next_start || block.lines[i + 1]->gap_meets_prev_start) return false;
    }
  }
  return true;
}

bool ListAcceptContentsRecord(const Block& block, const CJXQDFLR_IntRangeSet& covered) {
  constexpr int kSquareBracket = 4;
  for (const CJXQDFLR_IntRange range : covered) {
    const Line& first = *block.lines[range.begin];
    if (!HasPlausibleLabel(first)) continue;
    const auto labelled =
        std::ranges::find_if(first.labels, [](const LineLabel& label) { return label.ordinal_label != 0; });
    const ListLabelCode code = UnpackLabel(labelled == first.labels.end() ? 0 : labelled->ordinal_label);
    const bool is_reference = code.form == LabelForm::kBracketed && code.detail == kSquareBracket;
    // Refuses a range of exactly three lines that begins with a label in square brackets, such as
    // "[1]", as an entry of a bibliography does.
    if (range.Length() == 3 && is_reference) return false;
    if (first.LastChar() == u'。' && !first.is_contents_entry) return false;
  }
  return true;
}

bool ListAcceptTableRecord(const Block& block, const CJXQDFLR_IntRangeSet& covered) {
  // The extent also takes in lines between the covered ranges, so their labels count as well.
  const CJXQDFLR_IntRange all = covered.Extent();
  CJXQDFLR_RangeList extents;
  int labelled = 0;
  for (int i = all.begin; i < all.end; ++i) {
    extents.AddAll(block.lines[i]->child_ranges);
    labelled += block.lines[i]->HasLabels();
  }
  if ((extents.Count() >= 3 || covered.Count() == 1) && labelled == all.Length()) return false;
  // Below four lines one label is tolerated, from four on a third of the lines: 2 of 6 or 7, 3 of
  // 9.
  return all.Length() < 4 ? labelled <= 1 : 3 * labelled <= all.Length();
}

}  // namespace

bool CJXQDFLR_TBPListRecognizer::AcceptRecord(const CJXQDFLR_TBPRecord& record) {
  switch (record.TypeCode()) {
    case RecordType::kParagraph:
      return ListAcceptParagraphRecord(block_, record.CollectLines());
    case RecordType::kTextTable:
      return ListAcceptTableRecord(block_, record.CollectLines());
    case RecordType::kContents:
      return ListAcceptContentsRecord(block_, record.CollectLines());
    default:
      return true;
  }
}

}  // namespace layout
