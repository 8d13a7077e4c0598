// Is a strip one row of the table, or several? Its columns tell: how much of the height each of them takes,
// and what kind of text it is.
//
//   Bolt, galvanised     12         Address    14 Mill Lane
//   Nut                   7                    Leeds
//   two rows                        one row

#include "base/numbers.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "layout/framework/characters/characters.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"
#include "layout/generators/tables/fill/text/line_kinds.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// A strip may have column lines that are not in this set, so AnswerOfRules sifts the strip's lines
// through this test before it counts between them.
bool IsLine(const CJXQDFLR_BorderInfoData& lines, Axis axis, int position) {
  return lines.Lengths(axis).contains(position);
}

// Below a header whose cells have been divided.
bool IsUnderDividedHeader(const Fill& fill, const PixelRect& strip) {
  // The strip must start at or below the end of the divided header and stay within the header
  // strip in both directions. The two checks for emptiness come first, because without a divided
  // header there is nothing to lie under.
  const PixelRect& below = fill.header_strip;
  return fill.divided_header.HasLength() && !below.IsEmpty() && below.Columns().Contains(strip.Columns()) &&
         strip.y >= fill.divided_header.end && strip.Rows().end <= below.Rows().end;
}

// The strip has the width of the table and one column, whose text leaves one or two gaps: columns first.
bool NeedsColumnsFirst(const Fill& fill, const Area& strip) {
  constexpr float kNarrow = 0.1f;
  const std::vector<int>& lines = strip.Lines(kColumnLines);
  // Two lines bound one column. A third is let through only for the case below, where it cuts off
  // an empty margin.
  if (strip.Width() != fill.fill_box.width || lines.size() < 2 || lines.size() > 3) return false;
  CJXQDFLR_IntRange column{lines.front(), lines.back()};
  if (lines.size() == 3) {
    const auto width = static_cast<float>(strip.Width());
    const int inner = lines[1] - strip.box().x;
    // An empty margin narrower than a tenth of the strip is cut off, on whichever side it lies. In
    // a strip 400 pixels wide, a middle line less than 40 pixels from the left qualifies when
    // nothing stands before it, and one more than 360 pixels from the left when nothing stands
    // behind it.
    if (inner < base::CeilToInt(kNarrow * width) && strip.Part(Axis::X, {lines[0], lines[1]}).IsEmpty()) {
      column.begin = lines[1];
    } else if (inner > base::FloorToInt((1 - kNarrow) * width) &&
               strip.Part(Axis::X, {lines[1], lines[2]}).IsEmpty()) {
      column.end = lines[1];
    } else {
      return false;
    }
  }
  const Area only = strip.Part(Axis::X, column);
  // A column rule drawn inside what remains means that the columns are already marked, so the gaps
  // in the text need not be asked.
  if (std::ranges::any_of(only.Strokes(kColumnLines),
                          [](const Stroke& stroke) { return stroke.runs.TotalLength() > 0; })) {
    return false;
  }
  // One or two clear gaps stand for two or three columns of text that no line divides yet. With
  // none there is nothing to divide, and with more the strip goes on to the later checks.
  const int gaps = CountClearGaps(only.Content(Axis::X), fill.lines.section_pixel());
  return gaps == 1 || gaps == 2;
}

// A cell with a list in it: most lines begin with a bullet, and have text behind it. Its items are no rows.
bool HasBulletedList(const Area& strip) {
  constexpr std::ptrdiff_t kFewestItems = 3;
  return std::ranges::any_of(strip.Columns(), [&](const Area& column) {
    const TextRows& lines = column.Text();
    const std::ptrdiff_t items = std::ranges::count_if(lines, [&](const TableGridBand& line) {
      // More than two characters are asked for, so a bullet with a single character behind it does
      // not count. The size is tested first, which also keeps text[0] within an empty text.
      const CJXQ_WideString text = GetBandText(line);
      return text.size() > 2 && base::IsBullet(text[0]);
    });
    // Both conditions must hold in the same column: three bullets among five lines are a list,
    // since 6 > 5, but three among six are not.
    return items >= kFewestItems && 2 * items > std::ssize(lines);
  });
}

// Rules between rows that are drawn in one column and not in another. Nothing when all have as many.
std::optional<StripAnswer> AnswerOfRules(const Fill& fill, const Area& strip) {
  // Only column lines that are drawn bound the columns here. With fewer than three of them there
  // are not two columns to compare, and the rules give no answer.
  std::vector<int> drawn;
  std::ranges::copy_if(strip.Lines(kColumnLines), std::back_inserter(drawn),
                       [&](int line) { return IsLine(fill.lines, kColumnLines, line); });
  std::vector<int> counts;
  for (size_t i = 1; i < drawn.size(); ++i) {
    const std::vector<int> rows = CollectLinesInRect(
        fill.lines, kRowLines, PixelRect::FromRanges(Axis::X, {drawn[i - 1], drawn[i]}, strip.Span(Axis::Y)));
    counts.push_back(static_cast<int>(
        std::ranges::count_if(rows, [&](int row) { return IsLine(fill.lines, kRowLines, row); })));
  }
  // The first and the last column decide; the counts between them play no part in the comparison.
  if (counts.size() < 2 || counts.front() == counts.back()) return {};
  // Rules above, between and below rows are one more than the rows. If the first of at least three
  // columns has five rules, the last has fewer, and the strip's content falls into four stretches,
  // then the first column's rules fit the text and the question stays open.
  if (counts.size() > 2 && counts.front() >= 4 && counts.front() > counts.back() &&
      counts.front() - 1 == strip.Content(Axis::Y).Count()) {
    return StripAnswer::kOpen;
  }
  return StripAnswer::kFinished;
}

// Chinese written downwards, a character a line.
bool IsWrittenDown(const TextRows& texts) {
  return std::ranges::all_of(texts, [](const TableGridBand& line) {
    const std::optional<CJXQ_WideString> text = CollectBandText(line);
    // The length is tested before the character is read, so an empty line makes the whole column
    // fail.
    return text && text->GetLength() == 1 && IsCjkScript(GetUnicodeScript((*text)[0]));
  });
}

// All lines but the first, or but the last, are indented.
bool IsIndentedList(const Fill& fill, const TextRows& texts, float left) {
  constexpr int kIndent = 4;  // characters
  // Lines that are flush at the start, or centred, form an ordinary column, however far single
  // lines are set in.
  if (AreBandsAlignedAtTableEdge(texts, TextEnd::kStart, InnerGaps::kRefused) ||
      AreBandsCentredLines(fill.lines, texts)) {
    return false;
  }
  std::vector<int> indents;
  for (const TableGridBand& line : texts)
    indents.push_back(base::CeilToInt((line.cross_extents.Extent().lo - left) / line.char_width));
  // Indents are rounded up to whole characters: with characters 5 wide, a line set in by 18 gives
  // 3.6 and counts as 4, which is enough. The caller passes the leftmost start of these lines as
  // left, so the line that stands out has an indent of exactly 0.
  const auto indented = std::ranges::count_if(indents, [](int indent) { return indent >= kIndent; });
  return indented + 1 == static_cast<ptrdiff_t>(indents.size()) &&
         (indents.front() == 0 || indents.back() == 0);
}

// What the columns of a strip look like, without those that say nothing.
class StripProfile {
 public:
  // The fill and the strip are held by reference and must outlive the profile. The columns are
  // kept here, as AddColumn works on references into them.
  StripProfile(const Fill& fill, const Area& strip)
      : fill_(fill), strip_(strip), columns_(strip.Columns()), rows_(strip.Content(Axis::Y).Extent()) {}

  // Columns are taken from left to right, and the first that settles the matter ends the search.
  // Only then are the collected facts compared, from the special cases to the general one.
  StripGate Judge() {
    for (size_t i = 0; i < columns_.size(); ++i) {
      if (const std::optional<StripAnswer> answer = AddColumn(i)) return {*answer, {}};
    }
    // A column that AddColumn passes over without counting it, such as a lone number in the first
    // column, keeps this sum below the number of columns, so the strip is then judged by the later
    // steps.
    if (odd_ >= 1 && odd_ + empty_ == columns_.size()) return {StripAnswer::kFinished, {}};
    if (is_list_ && !DoOthersReachAlike()) return {StripAnswer::kFinished, {}};
    // The methods after this read facts_[1] and compare with the first column, so they need at
    // least two entries.
    if (facts_.size() < 2) return {StripAnswer::kOpen, {}};
    if (const std::optional<StripGate> gate = AnswerOfSingleLines()) return *gate;
    return {AnswerOfReach(), {}};
  }

 private:
  struct ColumnFacts {
    // In a strip from 0 to 100, text from 60 to 100 reaches min(100, 40) = 40. Text in the middle,
    // from 40 to 60, reaches 60 and not 20, because the space up to the nearer end counts too.
    float reach;                 // how much of the strip it takes, from that end from which it is less
    int lines;                   // of text
    int offset;                  // in lines, of its text from the foot of the strip
    CJXQDFLR_FloatRange extent;  // of its text
  };

  // An answer only if the column settles it.
  std::optional<StripAnswer> AddColumn(size_t index) {
    // Returning nothing before the end leaves the column without an entry in facts_, so the first
    // entry there need not belong to the first column.
    const Area& column = columns_[index];
    const TextRows& texts = column.ContentRows();
    const bool is_first = index == 0, is_full = fill_.edition() == Edition::Full;
    if (texts.empty()) return AddEmptyColumn(is_first);
    // A lone number at the left may be just a row's number. One edition leaves it out of the
    // comparison, the other takes it as the answer.
    if (is_first && texts.size() == 1 && IsBandTextAllDigits(texts.front()))
      return is_full ? std::nullopt : std::optional(StripAnswer::kFinished);
    const CJXQDFLR_RangeList across = UniteExtents(texts),
                             along = UniteExtents(texts, &TableGridBand::along_extents);
    if (across.IsEmpty() || along.IsEmpty()) return {};

    // Single characters say little about height. One of them in any column but the last is passed
    // over or settles the strip, depending on the edition, while a first column of more than two
    // CJK lines is writing that runs downwards.
    if (std::ranges::all_of(texts, IsBandTextSingleChar)) {
      if (index + 1 != columns_.size() && texts.size() == 1)
        return is_full ? std::nullopt : std::optional(StripAnswer::kLeft);
      if (is_first && texts.size() > 2 && IsWrittenDown(texts)) return StripAnswer::kLeft;
    }
    if (IsNumberWrappedInCell(texts, column)) return StripAnswer::kLeft;
    // Judged for the first column only, and remembered until Judge knows how far the others reach.
    if (is_first && texts.size() > 2 && columns_.size() < 5)
      is_list_ = IsIndentedList(fill_, texts, across.Extent().lo);
    // An odd column is counted and still gets its facts, unlike an empty one, so the strip can be
    // compared further when other columns look like a table.
    if (IsOdd(column, across, along)) ++odd_;

    const CJXQDFLR_FloatRange extent = along.Extent();
    // Neither list of extents is empty here, so the count is not zero.
    const float line = along.TotalLength() / static_cast<float>(along.Count());
    facts_.push_back({std::min(extent.hi - rows_.lo, rows_.hi - extent.lo), static_cast<int>(texts.size()),
                      base::ToIntClamped((extent.lo - rows_.lo) / line), extent});
    return {};
  }

  std::optional<StripAnswer> AddEmptyColumn(bool is_first) {
    const PixelRect& box = strip_.box();
    // A low strip at the very top of the table with nothing in its first cell looks like a header
    // over a column of labels.
    if (is_first && box.y == fill_.fill_box.y && box.height <= kLowHeader && columns_.size() >= 2)
      return StripAnswer::kFinished;
    // An empty first cell with a rule both above and below is closed off by drawing. Otherwise the
    // column is merely counted, for the test in Judge.
    if (is_first && IsLine(fill_.lines, kRowLines, box.y) && IsLine(fill_.lines, kRowLines, box.Rows().end))
      return StripAnswer::kLeft;
    ++empty_;
    return {};
  }

  // Not like the body of a table: a block of text, or a few words at the top.
  bool IsOdd(const Area& column, const CJXQDFLR_RangeList& across, const CJXQDFLR_RangeList& along) const {
    constexpr float kManyPixels = 10, kUpperQuarter = 0.75f;
    // For narrow text, or a cell that is not a single column, position alone decides: in a strip
    // from 0 to 100 the text is odd when its foot lies above 75, so that it fills no more than the
    // upper quarter.
    if (across.TotalLength() <= kManyPixels * fill_.lines.region_pixel() || !IsSingleColumnCell(column))
      return along.Extent().lo > rows_.lo * (1 - kUpperQuarter) + rows_.hi * kUpperQuarter;
    const TextRows& texts = column.ContentRows();
    const bool is_aligned = AreBandsAlignedAtTableEdge(texts, TextEnd::kStart, InnerGaps::kAllowed) ||
                            AreBandsAlignedAtTableEdge(texts, TextEnd::kEnd, InnerGaps::kAllowed) ||
                            AreBandsCentredLines(fill_.lines, texts);
    // Wide text is odd if it keeps to no edge and is not centred, and also if it is aligned but
    // reads as a paragraph or as punctuated prose.
    return !is_aligned || AreBandsWrappedParagraph(fill_.lines, texts, &column.box()) ||
           IsPunctuatedTextBlock(column);
  }

  // Beside a list, all other columns reach as far as each other.
  bool DoOthersReachAlike() const {
    if (facts_.size() < 2) return false;
    float sum = 0;
    // The list's own reach goes into the mean, though only the others are held against it. Reaches
    // of 90, 100 and 100 give a mean of 96.7 and a tolerance of 9.7, which both others meet.
    for (const ColumnFacts& column : facts_) sum += column.reach;
    return AreReachesNear(sum / static_cast<float>(facts_.size()));
  }
  bool AreReachesNear(float mean) const {
    // The first column is left out, so there must be at least one entry.
    return std::ranges::all_of(facts_.begin() + 1, facts_.end(), [mean](const ColumnFacts& column) {
      return std::fabs(column.reach - mean) <= 0.1f * mean;
    });
  }

  // Single lines in the middle of what stands beside them belong to one row.
  std::optional<StripGate> AnswerOfSingleLines() const {
    const size_t count = facts_.size();
    // A label on one line beside columns that each fill every line of the strip, say one line
    // against four and four, names a group of rows.
    if (count > 2 && facts_.front().lines == 1) {
      const auto all = static_cast<int>(strip_.ContentRows().size());
      if (std::all_of(facts_.begin() + 1, facts_.end(),
                      [all](const ColumnFacts& column) { return column.lines == all; })) {
        return StripGate{StripAnswer::kLeft, {}};
      }
    }
    const auto is_single = [](const ColumnFacts& column) { return column.lines == 1; };
    // A single line in the first column alone does not count here; one of the columns after it
    // must have one.
    if (std::none_of(facts_.begin() + 1, facts_.end(), is_single)) return {};
    CJXQDFLR_RangeList single, others;
    for (const ColumnFacts& column : facts_) (is_single(column) ? single : others).InsertRange(column.extent);
    // The single lines must fall into one stretch, and that must hold the middle of the rest.
    // Beside text from 10 to 90, lines at 45 to 55 pass, as they hold 50, while lines at 80 to 90
    // do not.
    if (single.Count() != 1 || others.IsEmpty() || !single.Front().ContainsValue(others.Extent().Center())) {
      return {};
    }
    StripGate gate{StripAnswer::kFinished, {}};
    if (is_single(facts_.back()) && count >= 4 && count == columns_.size()) {
      Area rest = strip_.Before(kColumnLines, strip_.Lines(kColumnLines)[columns_.size() - 1]);
      // The strip without its last column is offered only if the remaining columns share their
      // lines of text.
      if (DoStripsShareLines(rest)) gate.narrower = std::move(rest);
    }
    return gate;
  }

  // In rows of a table, the columns take about the same of the height.
  StripAnswer AnswerOfReach() const {
    const float height = rows_.Length(), near = 0.05f * height, most = 0.95f * height;
    const ColumnFacts &first = facts_.front(), &second = facts_[1], &last = facts_.back();
    const auto is_near = [near](float a, float b) { return std::fabs(a - b) < near; };
    if (is_near(first.reach, second.reach) || is_near(first.reach, last.reach)) return StripAnswer::kOpen;
    // A first column of full height may have one line more than its neighbour, or start from the
    // same foot as the others, and still stand beside several rows. The mean here leaves the first
    // column out, unlike the one for lists.
    if (facts_.size() >= 3 && is_near(first.reach, height) && first.lines >= 3 &&
        (first.lines - second.lines == 1 || first.lines - last.lines == 1 ||
         (first.offset == second.offset && first.offset == last.offset))) {
      float sum = 0;
      for (const ColumnFacts& column : std::span(facts_).subspan(1)) sum += column.reach;
      if (AreReachesNear(sum / static_cast<float>(facts_.size() - 1))) return StripAnswer::kOpen;
    }
    const auto count = static_cast<int>(facts_.size());
    const auto tall = static_cast<int>(
        std::ranges::count_if(facts_, [most](const ColumnFacts& column) { return column.reach > most; }));
    // With ten columns a third is 4, so five must be tall; with six or fewer the floor of two
    // applies, and three are enough. If the first column is not tall, all the others have to be,
    // and at least three of them.
    const int third = base::CeilToInt(0.33f * static_cast<float>(count));
    if ((first.reach > most && tall > std::max(2, third)) || (tall > 2 && tall == count - 1))
      return StripAnswer::kOpen;
    // Reaches of 30 and 70 differ by more than half, since 60 < 70, and settle the strip; 40 and
    // 70 leave it open.
    return 2 * last.reach < first.reach || 2 * first.reach < last.reach ? StripAnswer::kFinished
                                                                        : StripAnswer::kOpen;
  }

  const Fill& fill_;
  const Area& strip_;
  const std::vector<Area> columns_;
  const CJXQDFLR_FloatRange rows_;
  std::vector<ColumnFacts> facts_;
  size_t odd_ = 0, empty_ = 0;
  bool is_list_ = false;
};

}  // namespace

StripGate PreCheckStrip(const Fill& fill, const Area& strip) {
  constexpr PerEdition<StripAnswer> kLowStrip{.full = StripAnswer::kFinished, .lite = StripAnswer::kLeft};
  constexpr int kLow = 7;  // pixels
  const bool is_leftmost = strip.box().x == fill.fill_box.x;
  // This comes before the other tests, so neither a low height nor a list can settle such a strip.
  if (is_leftmost && (IsUnderDividedHeader(fill, strip.box()) || fill.IsBorderless()))
    return {StripAnswer::kOpen, {}};
  const size_t lines = strip.Lines(kColumnLines).size();
  // Two columns in a low strip count only at the left edge of the table; a strip with a single
  // column counts anywhere.
  if (lines <= 3 && strip.Height() <= kLow && (lines < 3 || is_leftmost))
    return {kLowStrip[fill.edition()], {}};
  if (IsRowOfCentredCells(strip) || (fill.region().kind == TableKind::kRuled && HasBulletedList(strip)))
    return {StripAnswer::kFinished, {}};
  if (NeedsColumnsFirst(fill, strip)) return {StripAnswer::kLeft, {}};
  // StripProfile takes the extent of this content as its measure of height, so an empty strip must
  // not get that far.
  if (!strip.PageBox() || strip.Content(Axis::Y).IsEmpty()) return {StripAnswer::kFinished, {}};
  // Drawn rules are asked before the text, and their answer stands if they give one.
  if (const std::optional<StripAnswer> answer = AnswerOfRules(fill, strip)) return {*answer, {}};
  return StripProfile(fill, strip).Judge();
}

bool CheckStripAgainstRuledStrips(const Fill& fill, const Area& strip) {
  if (fill.row_bands.empty()) return true;
  const std::vector<int>& lines = strip.Lines(kColumnLines);
  // At least two columns are needed; the first of them is read through lines[0] and lines[1] at
  // the end.
  if (lines.size() < 3) return false;
  if (DoStripsShareLines(strip, 3, 2) || AreStripLinesAligned(strip)) return true;
  int around = 0;
  for (const auto& [rows, columns] : fill.row_bands) {
    if (!rows.IsValid() || !rows.Contains(strip.Span(Axis::Y))) continue;
    // A ruled strip around these rows that begins at the same edge speaks against this one at
    // once, whatever was found before.
    if (columns.begin == strip.box().x) return false;
    const PixelRect box = PixelRect::FromRanges(Axis::X, columns, rows);
    if (box.Contains(strip.box())) ++around;
    std::vector<int> others = CollectLinesInRect(fill.lines, kColumnLines, box);
    // Only a ruled strip with exactly one column to the left of this one is compared line by line.
    // Against lines at 0, 50, 90 and 130, a strip with 50, 90 and 130 passes, and one with 50 and
    // 130 fails.
    if (others.size() < 3 || others[1] != lines.front()) continue;
    others.erase(others.begin());
    if (others != lines) return false;
  }
  // The text is consulted only if a single ruled strip encloses this one and none are nested.
  if (around != 1 || fill.nested_bands) return true;
  const CJXQDFLR_RangeList texts = strip.Part(Axis::X, {lines[0], lines[1]}).Content(Axis::Y);
  // Stretches of text that are all shorter than the widest gap, such as 10 against 15, stand apart
  // like entries of their own.
  return texts.ExtremeLength(Extreme::kLargest) < texts.ExtremeGap(Extreme::kLargest) ||
         DoStripsShareLines(strip);
}

}  // namespace layout
