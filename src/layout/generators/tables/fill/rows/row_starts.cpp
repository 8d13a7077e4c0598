// Which lines of text begin a row of the table, and which go on in the one above?
//
//   Bolt, galvanised     12    begins a row
//   or stainless               goes on
//   Nut                   7    begins a row

#include "base/text/unicode_classes.h"
#include "layout/basics/range_algebra.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/fill/text/sentences.h"

namespace layout {
namespace {

// Both ways to make the lines of a strip, which pair up: of its text, and of all its content.
struct StripLines {
  // Lines with the same index belong together, so whatever joins lines in one list has to do so in
  // the other.
  TextRows text, content;
};

// Lines first to last, both included, become the line at first. The stretches along the page are
// added to its list, not replaced by one span, and SingleLine later uses them to find the parts
// again.
void JoinLines(TextRows& lines, size_t first, size_t last) {
  TableGridBand& joined = lines[first];
  for (size_t i = first + 1; i <= last; ++i) {
    const TableGridBand& line = lines[i];
    joined.elements.insert(joined.elements.end(), line.elements.begin(), line.elements.end());
    joined.char_width += line.char_width;
    joined.char_height += line.char_height;
    joined.cross_extents.AddAll(line.cross_extents);
    joined.along_extents.AddAll(line.along_extents);
  }
  // The sums become means over the joined lines: widths of 5 and 6 give 5.5.
  joined.char_width /= static_cast<float>(last - first + 1);
  joined.extent = joined.along_extents.Extent();
  lines.erase(lines.begin() + static_cast<ptrdiff_t>(first) + 1,
              lines.begin() + static_cast<ptrdiff_t>(last) + 1);
  // Keys of the lines below drop by the number of lines removed, so that they stay in step; after
  // two lines are joined, a key of 4 becomes 3.
  for (size_t i = first + 1; i < lines.size(); ++i) lines[i].key -= static_cast<int>(last - first);
}
// The same indices go to both lists, which keeps them paired for SplitSpanningBands.
void JoinLines(StripLines& lines, size_t first, size_t last) {
  JoinLines(lines.text, first, last);
  JoinLines(lines.content, first, last);
}

float HeightOf(const TableGridBand& line) { return line.extent.Length(); }

// The first line whose only stretch holds that of a line of the first column.
std::optional<size_t> LineWith(const TextRows& lines, const TableGridBand& label) {
  // The caller makes sure that the label has a stretch of its own. A joined line with several
  // stretches is no candidate.
  const auto line = std::ranges::find_if(lines, [&](const TableGridBand& candidate) {
    return candidate.along_extents.Count() == 1 &&
           candidate.along_extents.Front().Contains(label.along_extents.Front());
  });
  return line == lines.end() ? std::nullopt : std::optional<size_t>(line - lines.begin());
}

// A text of the first column that runs on makes one line of all that stands beside it.
void RegroupBandsByFirstColumn(const CJXQDFLR_BorderInfoData& table, const TextRows& labels,
                               StripLines& lines) {
  // A longer run is not cut to this length but left alone as a whole.
  constexpr PerEdition<size_t> kMaxLines{.full = 3, .lite = 2};
  const auto runs_on = [&](size_t i) {
    const TableGridBand &upper = labels[i], &lower = labels[i + 1];
    // The page's vertical axis points upwards, so the gap runs from the foot of the upper line to
    // the top of the lower. It may be as high as the taller of the two.
    return upper.extent.lo - lower.extent.hi <= std::max(HeightOf(upper), HeightOf(lower)) &&
           AreBandsTextContinuous(table, upper, lower);
  };
  // Each pass takes the longest run from first on and continues behind it, so no label belongs to
  // two runs.
  for (size_t first = 0, last = 0; first < labels.size(); first = last + 1) {
    last = first;
    while (last + 1 < labels.size() && runs_on(last)) ++last;
    const size_t count = last - first + 1;
    if (count < 2 || count > kMaxLines[table.region().edition()] ||
        labels[first].along_extents.Count() != 1 || labels[last].along_extents.Count() != 1) {
      continue;
    }
    // Labels are counted within the first column, lines across the whole strip, so an index of one
    // is no index of the other. The search is made anew for each run, because joining moves the
    // lines behind it.
    const std::optional<size_t> upper = LineWith(lines.text, labels[first]);
    const std::optional<size_t> lower = LineWith(lines.text, labels[last]);
    // At most three lines are joined. A greater distance means that the neighbours have more lines
    // than a wrapped label would explain.
    if (upper && lower && *lower > *upper && *lower - *upper <= 2) JoinLines(lines, *upper, *lower);
  }
}

// A header on two lines, with the title of the first column between them:
//
//              Sum of
//   Region               <- the first label
//              sales
//   North        12
void MergeLeadingHeaderBands(const TextRows& labels, StripLines& lines) {
  const TextRows& text = lines.text;
  if (labels.size() < 2 || text.size() < 3) return;
  const CJXQDFLR_FloatRange title = labels[0].extent;
  const float upper_gap = text[0].extent.lo - text[1].extent.hi,
              lower_gap = text[1].extent.lo - text[2].extent.hi;
  // From top to bottom: the first line lies above the title, the second overlaps it, the third
  // lies below it, and the next label comes only after that. With a title from 100 to 110, lines
  // at 112 to 122 and 88 to 98 fit around it.
  if (text[0].extent.lo >= title.hi && title.Intersects(text[1].extent) && text[2].extent.hi <= title.lo &&
      labels[1].extent.hi <= text[2].extent.lo &&
      upper_gap <= std::min(HeightOf(text[0]), HeightOf(text[1])) &&
      lower_gap <= std::min(HeightOf(text[1]), HeightOf(text[2]))) {
    // Only the first two lines become one; the third keeps its place and is judged by itself.
    JoinLines(lines, 0, 1);
  }
}

// What a line has in the first column.
struct Label {
  // The first word is kept apart from the whole, because BeginsLabel asks whether that word alone
  // would have fitted into the line above.
  CJXQDFLR_FloatRange extent, first_word;
  char32_t first_character = 0;
  bool begins_bold = false, ends_bold = false;
};
bool IsBold(const CJXQDFLR_TextElement& text) {
  return text.GetFontUtils().IsBoldFont(text.GetTextObject(), StyleBy::kName);
}
Label FindLabel(const TableGridBand& line, const CJXQDFLR_FloatRange& column) {
  constexpr float kBlank = 0.15f;  // of a character's height: some producers only move on between words
  // Sorted on a copy, as the line's own elements must keep their order. The loop relies on
  // characters coming from the start of the line.
  ElementList elements = line.elements;
  SortElementsByOrientation(elements, ReadingFrame(), kLineStart);
  Label label;
  bool is_first_word = true;
  for (const MeasuredChar& character : MeasuredChars(elements)) {
    const CJXQDFLR_Rect box = character.Box(Measure::kFontClipped);
    // A character without a box ends the first word, but only once something has been found;
    // blanks at the front change nothing.
    if (box.IsNull()) {
      is_first_word = is_first_word && label.extent.IsEmpty();
      continue;
    }
    // Characters that are not wholly inside the column are passed over, so text that crosses its
    // edge counts only up to there.
    if (!column.Contains(box.Horizontal())) continue;
    if (label.extent.IsEmpty()) {
      label.first_character = character.code_point;
      label.begins_bold = IsBold(*character.text);
    } else if (box.left - label.extent.hi > kBlank * line.char_height || base::IsCjk(character.code_point)) {
      is_first_word = false;
    }
    // The gap above is measured from the end of the characters before, so the extent may grow only
    // after that test.
    label.extent.Union(box.Horizontal());
    if (is_first_word) label.first_word.Union(box.Horizontal());
    // Overwritten with each character, so the last one inside the column decides.
    label.ends_bold = IsBold(*character.text);
  }
  return label;
}

using Places = std::vector<float>;  // of the column lines

class StartFinder {
 public:
  // The lines are held by reference and must stay unchanged while this object is in use, as the
  // end of the labels is worked out once and kept. There must be at least three places, that is,
  // two columns.
  StartFinder(const Area& part, const CJXQDFLR_BorderInfoData& table, Places columns, const StripLines& lines,
              const TextRows& single_lines)
      : part_(part),
        table_(table),
        columns_(std::move(columns)),
        lines_(lines),
        single_lines_(single_lines) {}

  // Its first text goes on with a clause of the line above, in any column.
  bool ContinuesClause(size_t index) const {
    const bool is_full = table_.region().edition() == Edition::Full;
    // Needs an index of at least 1. Where lines have been joined, the lowest part of the upper one
    // meets the topmost part of the lower one, since only these two are neighbours on the page.
    const TableGridBand* const upper = SingleLine(lines_.content[index - 1], /*top=*/false);
    const TableGridBand* const lower = SingleLine(lines_.content[index], /*top=*/true);
    if (!upper || !lower || lower->cross_extents.IsEmpty()) return false;
    const LineText upper_text(*upper), lower_text(*lower);
    for (size_t i = 0; i + 1 < columns_.size(); ++i) {
      const std::optional<CJXQ_WideString> before = upper_text.In(Column(i)),
                                           after = lower_text.In(Column(i));
      if (!before || !after || before->IsEmpty() || after->IsEmpty()) continue;
      // A pause at the end of the text above is enough in both editions. Other signs of continuity
      // count only in the full one, and only if the lower line has more than one piece.
      if (EndsWithCjkPausePunctuation(*before)) return true;
      if (is_full && lower->cross_extents.Count() != 1 && AreTextsContinuous(*before, *after)) return true;
    }
    return false;
  }

  // It runs out of the first column, or reaches clearly further than the line above.
  bool BeginsRow(size_t index) const {
    const CJXQDFLR_RangeList& pieces = lines_.text[index].cross_extents;
    const CJXQDFLR_FloatRange extent = pieces.Extent();
    const float first_column_end = columns_[1];
    bool lies_in_column = false;
    // Text that begins exactly on the end of the first column touches it without running out of
    // it; lying within a later column rules that case out.
    for (size_t i = 1; i + 1 < columns_.size(); ++i) lies_in_column |= Column(i).Contains(extent);
    if (extent.lo <= first_column_end && first_column_end <= extent.hi && !lies_in_column) return true;
    // The tests against the line above are skipped for the first line, which has none. If it does
    // not run out of the first column, it counts as no start here, and SplitSpanningBands may
    // still move it up.
    if (index > 0 && (BeginsLabel(index) || IsTitleOfRows(part_, lines_.text, index))) return true;
    return index > 0 && ReachesFurther(pieces, lines_.text[index - 1].cross_extents);
  }

 private:
  CJXQDFLR_FloatRange Column(size_t index) const { return {columns_[index], columns_[index + 1]}; }

  // Beside a label without anything else, or below one that stands alone: a text that goes on would have
  // begun in the line above, if its first word had found room there.
  //
  //   Net profit      12
  //   Liabilities            names the rows below it
  //   Taxes            7
  bool BeginsLabel(size_t index) const {
    constexpr float kBlank = 0.5f, kApart = 0.5f;  // of a character's width
    const TableGridBand &line = lines_.text[index], &above = lines_.text[index - 1];
    const auto is_alone = [&](const TableGridBand& band) {
      return Column(0).Contains(band.cross_extents.Extent());
    };
    // Either this line or the one above must keep to the first column. Otherwise both have values
    // beside them, and how far their pieces reach decides instead.
    if (line.along_extents.Count() != 1 || (!is_alone(line) && !is_alone(above))) return false;
    const Label own = FindLabel(line, Column(0)), other = FindLabel(above, Column(0));
    if (own.extent.IsEmpty() || other.extent.IsEmpty() || !BeginsText(own.first_character)) return false;
    // A line set in by more than half a character under the one above is taken as its
    // continuation.
    if (is_alone(line) && own.extent.lo - other.extent.lo > kApart * line.char_width) return false;
    const bool begins_further_left = other.extent.lo - own.extent.lo > kApart * line.char_width;
    // One sign is enough: a start further left, confirmed by other labels; a change of weight; or
    // unused room above. If the text above ends at 60, characters are 6 wide and the first word is
    // 30 long, it would have ended at 93, so with labels reaching to 120 this is a new one.
    return (begins_further_left && HasLabelsFrom(other.extent, kApart * line.char_width)) ||
           own.begins_bold != other.ends_bold ||
           other.extent.hi + kBlank * line.char_width + own.first_word.Length() < LabelEnd();
  }
  static bool BeginsText(char32_t character) {
    const base::CharClass kind = GetCharClass(character);
    // Small letters and punctuation suggest the middle of a text. LabelEnd uses the same test to
    // recognise labels that wrap.
    return kind != base::CharClass::LowerLetter &&
           (base::MajorOf(kind) == base::MajorClass::Letter || kind == base::CharClass::Digit);
  }
  // Others begin where this one does, and end elsewhere: they are neither centred nor aligned at the right.
  bool HasLabelsFrom(const CJXQDFLR_FloatRange& label, float apart) const {
    constexpr float kSame = 0.1f;
    return std::ranges::any_of(lines_.text, [&](const TableGridBand& line) {
      const CJXQDFLR_FloatRange other = ExtentIn(line.cross_extents, 0);
      // The line that the label came from has the same end and so cannot confirm itself.
      return other.IsValid() && std::fabs(other.lo - label.lo) < kSame * line.char_height &&
             std::fabs(other.hi - label.hi) > apart;
    });
  }
  // How far labels may reach: as the longest does, or up to the next column where none goes on in a second
  // line.
  float LabelEnd() const {
    constexpr float kClear = 2;  // characters' heights
    if (label_end_) return *label_end_;
    // If nothing stands in the later columns and no label goes on, this stays at the largest
    // float, and there is room for any word.
    float longest = columns_[0], next_column = std::numeric_limits<float>::max();
    bool goes_on = false;
    for (const TableGridBand& line : lines_.text) {
      const Label label = FindLabel(line, Column(0));
      if (!label.extent.IsEmpty()) {
        longest = std::max(longest, label.extent.hi);
        goes_on = goes_on || !BeginsText(label.first_character);
      }
      for (const CJXQDFLR_FloatRange& piece : line.cross_extents) {
        if (piece.lo >= columns_[1])
          next_column = std::min(next_column, piece.lo - kClear * line.char_height);
      }
    }
    // A label that goes on shows that text wraps, so the longest one marks the edge. With a
    // longest end of 80, a next column at 130 and characters 10 high, the result is 80 then, and
    // 130 - 20 = 110 otherwise.
    label_end_ = goes_on ? longest : std::max(longest, next_column);
    return *label_end_;
  }

  // What a line was made of that was joined from several: the part next to its neighbour.
  const TableGridBand* SingleLine(const TableGridBand& line, bool top) const {
    // A line with one stretch was not joined from separate ones and stands for itself.
    if (line.along_extents.Count() == 1) return &line;
    if (line.along_extents.IsEmpty()) return nullptr;
    const CJXQDFLR_FloatRange part = top ? line.along_extents.Back() : line.along_extents.Front();
    // The lines from before the joining are searched for one at the same height. The pointer leads
    // into a list held by the caller, and is null if no line fits.
    const auto single = std::ranges::find_if(single_lines_, [&](const TableGridBand& candidate) {
      return candidate.along_extents.Count() == 1 && candidate.along_extents.Front().NearlyEqual(part);
    });
    return single == single_lines_.end() ? nullptr : &*single;
  }

  CJXQDFLR_FloatRange ExtentIn(const CJXQDFLR_RangeList& pieces, size_t column) const {
    CJXQDFLR_FloatRange extent;
    for (const CJXQDFLR_FloatRange& piece : pieces) {
      // Pieces that cross a column line belong to no column. If none remains, the extent is not
      // valid, which callers test.
      if (Column(column).Contains(piece)) extent.Union(piece);
    }
    return extent;
  }

  bool ReachesFurther(const CJXQDFLR_RangeList& pieces, const CJXQDFLR_RangeList& above) const {
    const float size = table_.section_pixel();
    const bool is_lite = table_.region().edition() == Edition::Lite;
    const bool begins_later = pieces.Extent().lo > columns_[1];
    for (size_t i = 0; i + 1 < columns_.size(); ++i) {
      const CJXQDFLR_FloatRange own = ExtentIn(pieces, i), other = ExtentIn(above, i);
      if (!own.IsValid()) continue;
      if (!other.IsValid()) {
        // Text in a column that is empty in the line above begins a row in one edition; the other
        // looks for a better sign further right.
        if (is_lite) return true;
        continue;
      }
      // A line with nothing in the first column that starts flush with the text above goes on with
      // it. This ends the search, so columns further right are not asked, while those further left
      // have already been.
      if (begins_later && std::fabs(other.lo - own.lo) < table_.region_pixel()) return false;
      // The start has to lie more than two section pixels further left, the end only more than one
      // further right.
      if (other.lo - own.lo > 2 * size || own.hi - other.hi > size) return true;
    }
    return false;
  }

  const Area& part_;
  const CJXQDFLR_BorderInfoData& table_;
  const Places columns_;
  const StripLines& lines_;
  const TextRows& single_lines_;
  mutable std::optional<float> label_end_;
};

}  // namespace

bool IsTitleOfRows(const Area& strip, const TextRows& lines, size_t index) {
  const std::optional<CJXQDFLR_Rect> box = strip.PageBox();
  const TableGridBand& line = lines[index];
  const CJXQDFLR_FloatRange title = line.cross_extents.Extent();
  // The title has to sit in the middle of the whole strip, within one character's width. An index
  // of 0 is refused because the line before it is read below.
  if (index == 0 || !box || std::fabs(title.Center() - box->Horizontal().Center()) > line.char_width)
    return false;
  const std::vector<Area> columns = strip.Columns();
  return std::any_of(columns.begin() + 1, columns.end(), [&](const Area& column) {
    const std::optional<CJXQDFLR_Rect> place = column.PageBox();
    if (!place || !place->Horizontal().Contains(title)) return false;
    CJXQDFLR_FloatRange above;
    for (const CJXQDFLR_FloatRange& piece : lines[index - 1].cross_extents) {
      if (place->Horizontal().Contains(piece)) above.Union(piece);
    }
    // Taking the smaller distance means that both must exceed a character's width: text above that
    // shares either its centre or its start with this line makes it an ordinary line of that
    // column.
    return above.IsValid() && std::min(std::fabs(above.Center() - title.Center()),
                                       std::fabs(above.lo - title.lo)) > line.char_width;
  });
}

RowStarts SplitSpanningBands(Fill& fill, const Area& part) {
  constexpr float kLeastShare = 0.2f;
  const std::vector<int>& positions = part.Lines(kColumnLines);
  if (positions.size() < 3 || AreColumnsAlignedBesideEmptyEdge(part)) return {};
  StripLines lines{part.Text(), part.ContentRows()};
  // The two lists can be paired by index only if they are equally long.
  if (lines.text.empty() || lines.text.size() != lines.content.size()) return {};
  // Copied before any joining, since SingleLine has to find the lines as they were.
  const TextRows single_lines = lines.content;

  const Area first_column = part.Part(Axis::X, {positions[0], positions[1]});
  // Labels are used only if the first column has as many lines of text as of content. Runs are
  // joined before the header is looked at, so the header test sees the lines that result.
  if (first_column.Text().size() == first_column.ContentRows().size()) {
    RegroupBandsByFirstColumn(fill.lines, first_column.Text(), lines);
    MergeLeadingHeaderBands(first_column.Text(), lines);
  }

  Places columns;
  for (const int position : positions)
    columns.push_back(fill.region().PageBox({position, part.box().y, 1, 1}).left);
  // Built after the joining, because it reads the lines through references. The places are in page
  // units like the text, not in pixels like the positions.
  const StartFinder finder(part, fill.lines, std::move(columns), lines, single_lines);
  RowStarts rows;
  for (size_t i = 0; i < lines.text.size(); ++i) {
    const TableGridBand &text = lines.text[i], &content = lines.content[i];
    // Where something other than text stands furthest left, or there is no text, the line goes
    // into neither group.
    if (text.cross_extents.IsEmpty() || content.cross_extents.IsEmpty() ||
        text.cross_extents.Extent().lo > content.cross_extents.Extent().lo) {
      continue;
    }
    // The first line has none above it to continue, and ContinuesClause must not be called for it.
    const bool begins = (i == 0 || !finder.ContinuesClause(i)) && finder.BeginsRow(i);
    (begins ? rows.starts : rows.others).push_back(text);
  }
  // Without a start there is no top to measure from; the lines are returned as others, and
  // are_clear keeps its initial value.
  if (rows.starts.empty()) return rows;

  // What stands above the first row goes on in none.
  const float top = rows.starts.front().along_extents.Extent().hi;
  // Lines whose foot is higher than the top of the first start move to the starts, and the rest
  // keep their order. They are copied over before being erased here, as the range points into this
  // list.
  const auto above = std::ranges::stable_partition(
      rows.others, [&](const TableGridBand& line) { return line.along_extents.Extent().lo <= top; });
  rows.starts.insert(rows.starts.begin(), above.begin(), above.end());
  rows.others.erase(above.begin(), above.end());

  const bool is_lite = fill.edition() == Edition::Lite;
  // The editions measure against different numbers: with two starts and nine others, the share is
  // 1.8 of the others and clear, but 2.2 of all eleven lines and not clear.
  const auto others = static_cast<float>(is_lite ? rows.others.size() : lines.text.size());
  rows.are_clear = static_cast<float>(rows.starts.size()) >= kLeastShare * others;
  for (TextRows* group : {&rows.starts, &rows.others})
    std::ranges::stable_sort(*group, {}, &TableGridBand::key);
  return rows;
}

}  // namespace layout
