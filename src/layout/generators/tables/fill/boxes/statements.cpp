// Account statements have rules between their rows and none between their columns. The titles are always the
// same few, so the columns follow from the header:
//
//   交易日期     摘要      交易金额      账户余额      对方户名
//   -------------------------------------------------------
//   2021-05-03  工资      5,000.00     6,211.40     ...

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "layout/basics/range_algebra.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/fill/boxes/box_parts.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

constexpr std::u16string_view kStatementTitles[] = {
    u"交易日期",  // date of the transaction
    u"记账日期",  // date of posting
    u"摘要",      // summary
    u"支收",      // in or out
    u"交易金额",  // amount
    u"账户余额",  // balance
    u"交易地点",  // place
    u"对方户名",  // the other's name,
    u"对方账户",  // account
    u"对方银行",  // and bank
    u"对曰银行",  // the same, as some fonts tell it
};

// Many fonts map a character to the radical that looks like it, such as U+2F47 for 日. The one for a door
// stands for the simplified 户 as well, but folds to another of its shapes.
char16_t FoldRadical(char32_t c) {
  constexpr char32_t kLastOfPlane = 0xFFFF, kDoorRadical = 0x2F3E;
  if (c == kDoorRadical) return u'户';
  if (c > kLastOfPlane) return u'\uFFFD';
  const auto unit = static_cast<char16_t>(c);
  return base::InRange(c, 0x2F00, 0x2FD5) ? DecomposeUnicodeChar(unit).front() : unit;
}

// What stands in one column of the header. `places` has the box of each character of the text.
struct HeaderText {
  std::u16string text;
  std::vector<CJXQDFLR_FloatRange> places;
};
HeaderText ReadHeaderText(ElementSpan elements) {
  HeaderText header;
  for (const MeasuredChar& c : MeasuredChars(elements)) {
    if (c.kind == CharKind::kBlank) continue;
    header.text += FoldRadical(c.code_point);
    header.places.push_back(c.Box().Horizontal());
  }
  return header;
}

// The columns of pixels between two titles, or beside a title that stands among further words.
class StatementHeader {
 public:
  // Whether it is the header of a statement.
  bool Read(const Area& row) {
    constexpr int kLeastColumns = 5, kLeastGaps = 4;
    const TextRows& lines = row.Text();
    if (lines.size() != 1 || lines[0].elements.empty() ||
        ExceedsRatio135(lines[0].char_height, lines[0].char_width)) {
      return false;
    }
    TableGridBand line = lines[0];
    if (!std::ranges::all_of(line.elements, &CJXQDFLR_ContentElement::IsText)) return false;
    SortBandTextElements({}, line);
    width_ = line.char_width;
    columns_ = WithoutGapsBelow(line.cross_extents, width_);
    if (columns_.Count() < kLeastColumns) return false;
    for (int i = 0; i < columns_.Count(); ++i) {
      if (!ReadColumn(i, line.elements)) return false;
    }
    if (gaps_.Count() < kLeastGaps) return false;
    TakeOtherGaps(line.cross_extents);
    return true;
  }

  float width() const { return width_; }
  const CJXQDFLR_RangeList& gaps() const { return gaps_; }
  const CJXQDFLR_RangeList& gaps_beside_titles() const { return gaps_beside_titles_; }
  bool HasTitleAmongWords(const CJXQDFLR_FloatRange& gap) const {
    return std::ranges::any_of(mixed_columns_,
                               [&](const CJXQDFLR_FloatRange& column) { return column.Contains(gap); });
  }

 private:
  // False when it holds none of the titles.
  bool ReadColumn(int index, ElementSpan line) {
    const CJXQDFLR_FloatRange column = columns_.At(index);
    ElementList elements;
    std::ranges::copy_if(line, std::back_inserter(elements), [&](const CJXQDFLR_ContentElement* element) {
      return BoxOf(*element).Horizontal().Intersection(column).Length() >= width_;
    });
    const HeaderText header = ReadHeaderText(elements);
    bool has_title = false;
    for (const std::u16string_view title : kStatementTitles) {
      const size_t start = header.text.find(title), end = start + title.size();
      if (start == header.text.npos) continue;
      has_title = true;
      const bool is_at_end = end == header.text.size();
      if (start == 0 || is_at_end) TakeGapsBeside(index);
      if (start == 0 && is_at_end) break;
      mixed_columns_.push_back(column);
      const size_t next = is_at_end ? start : end;  // the first character behind the gap
      gaps_beside_titles_.InsertRange({header.places[next - 1].hi, header.places[next].lo});
    }
    return has_title;
  }
  void TakeGapsBeside(int column) {
    for (const int gap : {column - 1, column}) gaps_.InsertRange(columns_.GapAt(gap));
  }
  // Those that are as clear as gaps between columns are.
  void TakeOtherGaps(const CJXQDFLR_RangeList& words) {
    for (const RangeGap& gap : Gaps(columns_)) {
      if (gaps_.ContainsRange(gap.range)) continue;
      const std::optional<RangeGap> between_words = Gaps(words).Holding(gap.range);
      if (between_words && between_words->Padded(width_) > width_) gaps_.InsertRange(gap.range);
    }
  }

  float width_ = 0;  // of a character
  CJXQDFLR_RangeList columns_, gaps_, gaps_beside_titles_;
  std::vector<CJXQDFLR_FloatRange> mixed_columns_;
};

// ---- The rows below

// Which gap of the body belongs to a gap of the header: the one that shares most with it, unless it is narrow
// and ends elsewhere.
std::optional<int> ChooseBodyGap(const CJXQDFLR_FloatRange& title_gap, std::vector<RangeGap> gaps,
                                 float width) {
  constexpr float kLeastShared = 0.15f, kSameEnd = 0.1f;
  const auto shared = [&](const RangeGap& gap) { return gap.range.Intersection(title_gap).Length(); };
  std::ranges::reverse(gaps);  // of equal ones the last counts
  std::ranges::stable_sort(gaps, std::greater<>(), shared);
  const auto belongs = [&](const RangeGap& gap) {
    const bool ends_alike = std::fabs(gap.range.lo - title_gap.lo) <= kSameEnd * width ||
                            std::fabs(gap.range.hi - title_gap.hi) <= kSameEnd * width;
    return gap.Width() > width || (shared(gap) > kLeastShared * width && ends_alike);
  };
  const auto kept = std::ranges::find_if(gaps, belongs);
  return kept == gaps.end() ? std::nullopt : std::optional(kept->index);
}

// What the body covers, with one gap at most below each gap of the header.
CJXQDFLR_RangeList MatchBodyColumns(const StatementHeader& header, const CJXQDFLR_RangeList& body) {
  constexpr float kSlit = 0.25f;
  std::vector<std::vector<RangeGap>> below(header.gaps().Count());
  std::vector<int> closed;
  for (const RangeGap& gap : Gaps(body)) {
    int title_gap = 0;
    while (title_gap < header.gaps().Count() && !header.gaps().At(title_gap).Intersects(gap.range))
      ++title_gap;
    if (title_gap < header.gaps().Count()) {
      below[title_gap].push_back(gap);
    } else if (gap.Width() <= kSlit * header.width() || !header.HasTitleAmongWords(gap.range)) {
      closed.push_back(gap.index);
    }
  }
  for (size_t i = 0; i < below.size(); ++i) {
    if (below[i].size() < 2) continue;
    const std::optional<int> kept =
        ChooseBodyGap(header.gaps().At(static_cast<int>(i)), below[i], header.width());
    for (const RangeGap& gap : below[i]) {
      if (gap.index != kept) closed.push_back(gap.index);
    }
  }
  CJXQDFLR_RangeList columns = body;
  RangeListMergeAtGaps(columns, std::move(closed));
  return columns;
}

// In the middle of what header and body leave free. Where that is narrow, the text beside it must be aligned.
std::optional<float> PlaceColumnLine(const CJXQDFLR_FloatRange& title_gap, const CJXQDFLR_RangeList& columns,
                                     std::span<const TableGridBand> lines, float width) {
  constexpr float kWide = 0.5f, kSameEnd = 0.1f;
  for (const RangeGap& gap : Gaps(columns)) {
    const CJXQDFLR_FloatRange free = title_gap.Intersection(gap.range);
    if (!free.HasLength()) continue;
    if (free.Length() > kWide * width ||
        (std::fabs(title_gap.lo - gap.range.lo) < kSameEnd * width &&
         AreBandsAlignedInColumn(lines, gap.before, width, TextEnd::kEnd)) ||
        (std::fabs(title_gap.hi - gap.range.hi) < kSameEnd * width &&
         AreBandsAlignedInColumn(lines, gap.after, width, TextEnd::kStart))) {
      return free.Center();
    }
  }
  return std::nullopt;
}

bool IsRuledLikeStatement(const Fill& fill, const Area& table) {
  const std::vector<int>& columns = fill.lines.Separators(kColumnLines);
  const std::vector<int>& rows = table.Lines(kRowLines);
  const CJXQDFLR_IntRange sides = table.Span(Axis::X);
  return columns.size() == 2 && columns[0] == sides.begin && columns[1] == sides.end && rows.size() >= 3 &&
         rows.size() == fill.lines.Separators(kRowLines).size() && rows[1] - rows[0] <= kOneLine;
}

// False when some gap of the header does not go on below it.
bool AddStatementColumns(Fill& fill, const Area& table) {
  if (!IsRuledLikeStatement(fill, table)) return false;
  const std::vector<int>& rows = table.Lines(kRowLines);
  StatementHeader header;
  if (!header.Read(table.Part(Axis::Y, {rows[0], rows[1]}))) return false;

  const Area body = table.Part(Axis::Y, {rows[1], rows.back()});
  const CJXQDFLR_RangeList columns = MatchBodyColumns(header, body.Content(Axis::X));
  const auto place = [&](const CJXQDFLR_FloatRange& gap) {
    return PlaceColumnLine(gap, columns, body.ContentRows(), header.width());
  };
  std::vector<float> places;
  for (const CJXQDFLR_FloatRange& gap : header.gaps()) {
    const std::optional<float> x = place(gap);
    if (!x) return false;
    places.push_back(*x);
  }
  for (const CJXQDFLR_FloatRange& gap : header.gaps_beside_titles()) {
    if (const std::optional<float> x = place(gap)) places.push_back(*x);
  }
  for (const float x : places)
    Propose(fill, kColumnLines, x, table.Span(Axis::Y), "the titles of a statement tell its columns");
  CommitSeparators(fill);
  return true;
}

}  // namespace

bool TryStatementTable(Fill& fill, const Area& table) {
  if (!AddStatementColumns(fill, table)) return false;
  FillRows(fill, table);
  return true;
}

}  // namespace layout
