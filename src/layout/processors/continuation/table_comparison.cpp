/*
 * Decides whether the first table of a page goes on from the last table of the page before, using
 * recorded column bounds and cell texts. ContinuedHeaderRows asks for matching titles and columns,
 * rejects tables that merely repeat the same row labels, then counts the repeated header rows and
 * checks that the numbering goes on behind them. RefineHeaderRows takes that count as input and
 * judges whether the first row behind the header is the second half of a broken row; besides the
 * records it reads the table element for cell heights and the embedding model. No state is kept
 * between calls.
 */
#include "layout/processors/continuation/table_comparison.h"

#include <cmath>
#include <map>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/continuation/table_record.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

// Two column bounds this close are taken for one. It is an absolute distance, unlike the relative
// tolerance that TableColumnsMatch applies to widths.
constexpr float kSameBound = 2;  // points

// Signs and blanks alone pass as well, so "-" or "10:30" is a number cell, while "1,200" and "5%"
// are not.
bool IsNumberCell(std::u16string_view text) {
  return !text.empty() && text.find_first_not_of(u"0123456789 +-.:") == text.npos;
}

// ---- Columns

// The places where the cells of all rows begin and end, near ones as one.
std::vector<float> MergeColumnBounds(std::span<const std::vector<float>> rows) {
  std::vector<float> bounds;
  for (const std::vector<float>& row : rows) {
    for (const float value : row) {
      // A bound moves to the mean of itself and each value that joins it, so later rows weigh
      // more: 100 and 102 give 101, and 103 is then still near enough and moves it to 102.
      const auto near = std::ranges::find_if(
          bounds, [value](float bound) { return std::fabs(bound - value) <= kSameBound; });
      if (near == bounds.end()) {
        bounds.push_back(value);
      } else {
        *near = (*near + value) / 2;
      }
    }
  }
  // Bounds were added in the order in which they turned up. TableColumnsMatch takes differences of
  // neighbours and needs them ascending.
  std::ranges::sort(bounds);
  return bounds;
}

// The last row with the commonest number of cells.
std::vector<float> ModalRowBounds(std::span<const std::vector<float>> rows) {
  std::map<size_t, int> counts;
  size_t modal = 0;
  int most = 0;
  for (const std::vector<float>& row : rows) {
    // Only a higher count replaces the leader, so of two equally common sizes the one that reached
    // the count first stays.
    if (++counts[row.size()] > most) {
      most = counts[row.size()];
      modal = row.size();
    }
  }
  // The search runs from the end, as the rows nearest to the break tell most about the columns
  // there. Without rows nothing is found and the result is empty.
  const auto last = std::find_if(rows.rbegin(), rows.rend(),
                                 [modal](const std::vector<float>& row) { return row.size() == modal; });
  return last == rows.rend() ? std::vector<float>() : *last;
}

// Two bounds of the smaller set may be matched by the same bound of the larger one; the extra
// bounds there are ignored.
bool HasAllBounds(const std::vector<float>& fewer, const std::vector<float>& more) {
  return std::ranges::all_of(fewer, [&](float bound) {
    return std::ranges::any_of(more, [bound](float other) { return std::fabs(other - bound) < kSameBound; });
  });
}

// ---- Rows

// At most one letter is different, missing or too many.
bool DifferInOneLetter(std::u16string_view a, std::u16string_view b) {
  if (a.size() < b.size()) std::swap(a, b);
  // Short labels must be equal, since one letter is too much of them: "Row A" and "Row B" are
  // different labels.
  if (b.size() < 6 || a.size() - b.size() > 1) return false;
  const auto [in_a, in_b] = std::ranges::mismatch(a, b);
  const std::u16string_view rest_a(std::min(in_a + 1, a.end()), a.end());
  // With equal lengths one letter is skipped on both sides, otherwise only in the longer text.
  // "Subtotal" and "Subtotals" first differ at the final s; behind it both rests are empty, so
  // they match.
  const std::u16string_view rest_b(a.size() == b.size() ? std::min(in_b + 1, b.end()) : in_b, b.end());
  return rest_a == rest_b;
}

// Only the first cells are compared. Numbers, blanks and cells without words prove nothing, so
// they never count as the same label.
bool HaveSameLabel(const std::vector<CJXQ_WideString>& previous,
                   const std::vector<CJXQ_WideString>& current) {
  if (previous.empty() || current.empty()) return false;
  const CJXQ_WideString &a = previous[0], &b = current[0];
  const auto has_text = [](const CJXQ_WideString& label) { return !label.empty() && label[0] != kWordless; };
  return has_text(a) && has_text(b) && !IsNumberCell(a) && !IsNumberCell(b) &&
         (a == b || DifferInOneLetter(a, b));
}

bool RowHasNonZeroNumber(const std::vector<CJXQ_WideString>& row) {
  return std::ranges::any_of(row, [](const CJXQ_WideString& cell) {
    // The float is read as well because a value such as 0.5 may have no integer part. The negated
    // comparison lets a NaN count as non-zero.
    return IsNumberCell(cell) && (cell.GetInteger() != 0 || !(std::fabs(cell.GetFloat()) < 1e-6f));
  });
}

// "第2页" behind "第1页"
bool CellTextsMatch(const CJXQ_WideString& previous, const CJXQ_WideString& current) {
  if (previous == current) return true;
  const auto page_number = [](const CJXQ_WideString& text) {
    const CJXQ_WideString plain = WithoutSpaces(text);
    // The first of each sign is taken, so "第1页共3页" gives 1, but "共3页第1页" gives 0, because its
    // first 页 stands before 第.
    const size_t start = plain.find(u'第'), end = plain.find(u'页');
    return start != plain.npos && end != plain.npos && start < end
               ? CJXQ_WideString(std::u16string_view(plain).substr(start + 1, end - start - 1)).GetInteger()
               : 0;
  };
  const int before = page_number(previous);
  // Without the test for a positive number, a text without a page number would give 0 and match
  // "第1页".
  return before > 0 && page_number(current) == before + 1;
}

// Compares two rows cell by cell to find a header that is printed again. Both rows need the same
// number of cells, and either both or neither may hold a non-zero number, since a header row and a
// data row tend to differ there.
bool IsRepeatedRow(const std::vector<CJXQ_WideString>& previous,
                   const std::vector<CJXQ_WideString>& current) {
  constexpr int kManyCells = 10;
  const auto cells = static_cast<int>(current.size());
  if (current.empty() || previous.size() != current.size() ||
      RowHasNonZeroNumber(current) != RowHasNonZeroNumber(previous)) {
    return false;
  }
  int matches = 0, empty = 0, numbers = 0;
  for (size_t i = 0; i < current.size(); ++i) {
    const bool are_numbers = IsNumberCell(previous[i]) && IsNumberCell(current[i]);
    // Pairs of numbers are counted even where they differ; wide rows made up largely of numbers or
    // blanks are turned down at the end.
    numbers += are_numbers;
    if (are_numbers && previous[i] == current[i]) {
      ++matches;
    } else if (CellTextsMatch(previous[i], current[i])) {
      ++matches;
      empty += previous[i].empty();
    }
  }
  // Matching blanks alone say nothing, except in a row of a single cell. More than five of them
  // spoil the comparison even beside matching texts.
  if ((empty == matches && cells != 1) || (matches > empty && empty > 5)) return false;
  // Below ten cells each one must match. From ten on a tenth may differ, in whole numbers: of 12
  // cells 10 must match, and at most 5 may be blanks or pairs of numbers.
  return cells < kManyCells ? matches == cells
                            : matches >= cells * 9 / 10 && empty + numbers <= cells * 45 / 100;
}

// ---- Texts by their meaning

// The last cell of the row that is not as high as those before it: cells that span rows. -1 without one.
int LastSpanChangeCellIndex(const CJXQDFLR_StructureElement& table, int row) {
  // The result is the start of the last run of equally high cells. With a row height of 20 and
  // cells of 60, 20 and 20, cell 0 differs from the row and cell 1 from cell 0, which gives 1: the
  // cells before it span rows.
  const StructureList rows = CollectDescendants(table, StructureType::kTableRow);
  if (row < 0 || row >= static_cast<int>(rows.size())) return -1;
  const StructureList cells = CollectDescendants(*rows[row], StructureType::kTableCell);
  float height = BoxOf(*rows[row]).Height();
  int changed = -1;
  for (size_t i = 0; i < cells.size(); ++i) {
    const float own = BoxOf(*cells[i]).Height();
    if (!(std::fabs(own - height) > 0.1f * height)) continue;
    height = own;
    changed = static_cast<int>(i);
  }
  return changed;
}

using Vectors = std::vector<std::vector<float>>;

// The vector that lies furthest from all others; -1 where none does.
int MostDistinctRowIndex(const Vectors& vectors, int asked) {
  auto best = static_cast<double>(asked - 1);
  int distinct = -1;
  for (size_t i = 0; i < vectors.size(); ++i) {
    double total = 0;
    for (const std::vector<float>& other : vectors) {
      // Vectors of different length cannot be compared. The empty vector of a text that was not
      // embedded therefore meets only other empty ones, at distance 0.
      if (other.size() != vectors[i].size()) continue;
      double squares = 0;
      for (size_t k = 0; k < other.size(); ++k)
        squares += (vectors[i][k] - other[k]) * (vectors[i][k] - other[k]);
      total += std::sqrt(squares);
    }
    if (i == 0 ? total > best : std::fabs(total - best) < 0.5) {
      best = total;
      distinct = static_cast<int>(i);
    }
  }
  return distinct;
}

size_t CountEmpty(const std::vector<CJXQ_WideString>& row) {
  return static_cast<size_t>(std::ranges::count_if(row, &CJXQ_WideString::empty));
}

// The last row of the earlier page with the first one of this page, cell by cell. Empty where they are no two
// halves of one row.
CJXQ_WideString PairText(const std::vector<CJXQ_WideString>& last, const std::vector<CJXQ_WideString>& first,
                         int span_change) {
  const auto offset = static_cast<size_t>(std::max(span_change, 0));
  // The last row may lack the cells that span rows here: with a span change at 1, three cells
  // there belong to four cells here.
  if (offset + last.size() != first.size()) return {};
  CJXQ_WideString text;
  int empty = 0;
  for (size_t i = 0; i < last.size(); ++i) {
    if (last[i].empty() && !first[i].empty()) return {};
    empty += first[i].empty();
    text += last[i] + first[offset + i] + u";";
  }
  // A row without any blank looks complete, so a pair needs at least one blank in the current row.
  // "Steel", "12" above "pipe", "" gives "Steelpipe;12;".
  return empty > 0 ? text : CJXQ_WideString();
}

}  // namespace

// An empty result and 0 are different answers: 0 means that the table goes on without repeating
// its header. The label test works the other way round from the two before it, as a match there
// speaks against a continuation.
std::optional<int> ContinuedHeaderRows(const CJXQ_TableAttribute& previous,
                                       const CJXQ_TableAttribute& current) {
  if (!TableTitlesMatch(previous.title, current.title) ||
      !TableColumnsMatch(previous.bound_rows, current.bound_rows, 0.08f) ||
      TableRowLabelsMatch(previous.text_rows, current.text_rows)) {
    return std::nullopt;
  }
  const int header_rows = CountRepeatedHeaderRows(previous, current);
  return SerialNumbersContinue(header_rows, previous.text_rows, current.text_rows)
             ? std::optional(header_rows)
             : std::nullopt;
}

bool HasContinuationMarker(std::u16string_view text) {
  // This turns fullwidth brackets into plain ones and drops blanks, so one spelling of each marker
  // covers "（续）" and "( 续 )" too.
  CJXQ_WideString plain = NormalizeFullwidthText(text);
  constexpr std::u16string_view kAnywhere[] = {u"(续)", u"续表", u"(接上页)"};
  if (std::ranges::any_of(kAnywhere, [&](auto marker) { return plain.find(marker) != plain.npos; }))
    return true;

  // "Table 3 (continued)", "Continued from the last page", but not "Works continued in spring".
  constexpr std::u16string_view kWords[] = {u"continued",   u"cont.", u"cont'd", u"cont’d",
                                            u"fortsetzung", u"suite", u"fin",    u"continuación"};
  LowerCaseWithoutSpaces(plain);
  // A view into plain, so it must be taken after the lower-casing and plain must not change behind
  // it.
  const std::u16string_view whole = plain;
  const size_t bracket = whole.find_last_of(u"([");
  const std::u16string_view remark = bracket == whole.npos ? whole : whole.substr(bracket + 1);
  // "Table 3 (continued)" becomes "table3(continued)"; the remark behind the last bracket is
  // "continued)" and its rest ")". Inside brackets the word must stand alone, while a text without
  // brackets only has to begin with it.
  return std::ranges::any_of(kWords, [&](auto word) {
    if (!remark.starts_with(word)) return false;
    const std::u16string_view rest = remark.substr(word.size());
    return rest.empty() || rest == u")" || rest == u"]" || bracket == whole.npos;
  });
}

// The relation is not symmetric: a current table without a title fits any earlier one, but a new
// title below an untitled table needs a continuation marker.
bool TableTitlesMatch(std::u16string_view previous, std::u16string_view current) {
  if (HasContinuationMarker(current)) return true;
  if (previous.empty()) return current.empty();
  if (current.empty()) return true;
  if (previous.size() < current.size()) {
    // Counts the letters both titles begin with. "表2价格" and "表2价格续" share 4, the whole earlier
    // title, and 续 follows, so they match.
    const auto common = static_cast<size_t>(std::ranges::mismatch(previous, current).in1 - previous.begin());
    if ((common > 10 || common == previous.size()) && current.substr(common).find(u'续') != current.npos)
      return true;
  }
  // An addition must be at least three letters long. "Table 1" therefore does not pass for the
  // start of "Table 12", but does for "Table 1, part 2".
  if (current.size() >= previous.size() + 3) return previous.size() >= 5 && current.starts_with(previous);
  return previous == current;
}

// Compares column widths, not positions, once the numbers of bounds agree, so a table that is
// shifted or scaled on the next page can still match.
bool TableColumnsMatch(const BoundRows& previous, const BoundRows& current, float tolerance) {
  constexpr size_t kFewRows = 10, kManyRows = 50;
  if (previous.empty() || current.empty()) return false;
  // Not by the head of a long table, nor by its end.
  const std::span all_before(previous), all_here(current);
  // With 20 rows on each side, the first 4 of the earlier table and the last 6 of the current one
  // are left out.
  const auto before = previous.size() <= kFewRows ? all_before : all_before.subspan(previous.size() / 5);
  const auto here = current.size() <= kFewRows ? all_here : all_here.first(current.size() * 7 / 10);
  std::vector<float> a = MergeColumnBounds(before), b = MergeColumnBounds(here);
  if (a.size() < 3 || b.size() < 3) return false;
  if (a.size() != b.size()) {
    // Merged or split cells add bounds without moving the others, so it is enough that the smaller
    // set is found in the larger. Otherwise one typical row from each side stands for its table.
    if (a.size() < b.size() ? HasAllBounds(a, b) : HasAllBounds(b, a)) return true;
    a = ModalRowBounds(before);
    b = ModalRowBounds(here);
    if (a.size() != b.size() || a.size() < 2) return false;
  }

  std::vector<float> ratios;
  float sum = 0;
  for (size_t i = 0; i + 1 < a.size(); ++i) {
    const float width = a[i + 1] - a[i], other = b[i + 1] - b[i];
    // Keeps the division valid; a NaN fails the test too.
    if (!(width > 0 && other > 0)) return false;
    ratios.push_back(other / width);
    sum += ratios.back();
  }
  const float mean = sum / static_cast<float>(ratios.size());
  if (std::fabs(mean - 1) < tolerance) return true;
  // For two long tables of two columns, a narrow first column that keeps its width is enough,
  // whatever the second one does.
  if (a.size() == 3 && std::fabs(ratios[0] - 1) < 0.01f && previous.size() > kManyRows &&
      current.size() > kManyRows && a[1] - a[0] < 30) {
    return true;
  }
  // Equal ratios mean the same table at another scale. From four columns on, one may deviate: 1.2
  // four times and 1.4 have the mean 1.24, and at a tolerance of 0.08 four of five lie within
  // 0.099 of it, which suffices.
  const auto alike = static_cast<size_t>(
      std::ranges::count_if(ratios, [&](float ratio) { return std::fabs(ratio - mean) < tolerance * mean; }));
  return alike + (ratios.size() >= 4) >= ratios.size();
}

bool TableRowLabelsMatch(const TextRows& previous, const TextRows& current) {
  constexpr size_t kFewRows = 5, kManyRows = 15, kManyCells = 6;
  const size_t rows = current.size();
  if (previous.size() != rows || rows <= kFewRows) return false;
  bool is_regular = true;
  for (size_t i = 0; i < rows; ++i) {
    if (previous[i].size() != current[i].size() || !HaveSameLabel(previous[i], current[i])) return false;
    is_regular = is_regular && current[i].size() == current[0].size();
  }
  // In a large regular grid, of more than 15 rows and 6 cells per row, equal labels are not held
  // against a continuation.
  return !(is_regular && current[0].size() > kManyCells && rows > kManyRows);
}

int CountRepeatedHeaderRows(const CJXQ_TableAttribute& previous, const CJXQ_TableAttribute& current) {
  constexpr size_t kMaxHeaderRows = 5;
  const TextRows& before = previous.text_rows;
  // The earlier table may carry its title as its first row, which a continuation need not repeat.
  // That row is skipped so that its second row is compared with the current first one.
  const bool begins_with_title = !previous.title.empty() && current.title.empty() && !before.empty() &&
                                 before[0].size() == 1 && before[0][0] == previous.title;
  const size_t skipped = begins_with_title ? 1 : 0;
  if (before.size() <= skipped) return 0;
  const size_t most = std::min({before.size() - skipped, current.text_rows.size(), kMaxHeaderRows});
  size_t rows = 0;
  while (rows < most && IsRepeatedRow(before[skipped + rows], current.text_rows[rows])) ++rows;
  return static_cast<int>(rows);
}

// The numbering is looked at only where a repeated header row begins with 序号. With no header rows
// the loop does not run and the answer is true.
bool SerialNumbersContinue(int header_rows, const TextRows& previous, const TextRows& current) {
  const auto header = static_cast<size_t>(header_rows);
  if (header_rows < 0 || previous.size() < header || current.size() < header) return false;
  if (header == current.size()) return true;
  const auto is_numbered = [](const std::vector<CJXQ_WideString>& row) {
    return !row.empty() && IsNumberCell(row[0]);
  };
  for (size_t i = 0; i < header; ++i) {
    if (previous[i].empty() || current[i].empty()) return true;
    if (previous[i][0] != u"序号" && current[i][0] != u"序号") continue;
    if (!is_numbered(current[header])) return true;
    for (size_t last = previous.size(); last-- > header;) {
      // Searches upwards for the last full, numbered row, passing over shorter ones such as
      // totals. If it says 12, the current table must go on with 13.
      if (previous[last].size() >= previous[0].size() && is_numbered(previous[last]))
        return previous[last][0].GetInteger() + 1 == current[header][0].GetInteger();
    }
    return true;
  }
  return true;
}

HeaderRefinement RefineHeaderRows(const CJXQ_TableAttribute& previous, const CJXQ_TableAttribute& current,
                                  const CJXQDFLR_StructureElement& table, int header_rows) {
  constexpr size_t kRowsRead = 5;
  HeaderRefinement refined{header_rows};
  const TextRows& rows = current.text_rows;
  const auto first = static_cast<size_t>(header_rows);
  if (header_rows < 0 || first >= rows.size() || previous.text_rows.empty()) return refined;
  const std::vector<CJXQ_WideString>& row = rows[first];
  const auto cells = static_cast<int>(row.size());
  const int span_change = LastSpanChangeCellIndex(table, header_rows);
  // Counts the leading blanks of the table's very first row, which is the examined row only if no
  // header is repeated. Without any text it is the number of cells.
  const auto lead = static_cast<int>(
      std::ranges::find_if(rows[0], [](const auto& cell) { return !cell.empty(); }) - rows[0].begin());

  std::vector<CJXQ_WideString> texts;
  // The limit is a row index, not a number of rows: behind three header rows at most two texts
  // remain, too few for the comparison below. The first row is never skipped, so that entry 0
  // stands for it.
  for (size_t i = first; i < std::min(rows.size(), kRowsRead); ++i) {
    if (i != first && CountEmpty(rows[i]) >= rows[i].size() / 2) continue;
    CJXQ_WideString& text = texts.emplace_back();
    const size_t start = i == first ? static_cast<size_t>(std::max(span_change, 0)) : 0;
    for (size_t cell = start; cell < rows[i].size(); ++cell) text += rows[i][cell] + u";";
  }
  const CJXQ_WideString pair = PairText(previous.text_rows.back(), row, span_change);
  const bool is_half_empty = CountEmpty(row) >= row.size() / 2;
  // A leading blank in a half-empty row without spanning cells is clear enough to be decided
  // without the model.
  if (!row.empty() && row[0].empty() && is_half_empty && span_change < 0) {
    if (!pair.empty()) refined.continued_cells = cells;
    return refined;
  }
  if (texts.size() < 3) return refined;

  CJXQDF_ALBERT_Module* model = ModelsOf(table.GetRecognizeContext()).embedding;
  const auto embed = [model](const CJXQ_WideString& text) {
    return model ? model->Embed(text).value_or(std::vector<float>()) : std::vector<float>();
  };
  Vectors vectors;
  int asked = 0;
  size_t letters = 0;
  for (const CJXQ_WideString& text : texts) {
    const bool is_asked = text.size() > 10 && text.size() < 150;
    asked += is_asked;
    letters += is_asked ? text.size() : 0;
    // Texts outside 11 to 149 letters get an empty vector instead of being dropped, which keeps
    // the indices of texts and vectors equal.
    vectors.push_back(is_asked ? embed(text) : std::vector<float>());
  }
  const int distinct = MostDistinctRowIndex(vectors, asked);
  if (distinct != 0 && span_change < 0) return refined;
  if (distinct < 0) {
    refined.continued_cells = lead;
    return refined;
  }
  if (pair.size() < 10 || pair.size() > 150) {
    if (span_change >= 0) refined.continued_cells = lead;
    return refined;
  }
  // Tries the row again as joined with the last row of the earlier page. If the embedding fails,
  // the vector of the row alone stays.
  if (std::vector<float> vector = embed(pair); !vector.empty()) vectors[0] = std::move(vector);
  const int distinct_pair = MostDistinctRowIndex(vectors, asked);
  const bool are_long = asked > 0 && letters > static_cast<size_t>(80 * asked);
  // Even joined, the row stands apart from the others. Without a repeated header nothing else ties
  // the tables together, so the continuation is withdrawn.
  if (distinct_pair == 0) {
    if (header_rows == 0) refined.header_rows = -1;
  } else {
    // Long means over 80 letters on average: three texts with 270 letters exceed 240. Then the
    // whole row counts as continued, otherwise, with spanning cells, just its leading blanks.
    refined.continued_cells = span_change < 0 || distinct_pair < 0 || are_long ? cells : lead;
  }
  return refined;
}

}  // namespace layout
