#include "layout/generators/tables/half_ruled/ruled_rows.h"

#include <numeric>

#include "layout/basics/range_list.h"
#include "layout/basics/rule_thickness.h"
#include "layout/basics/running_text.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/row_lines.h"

namespace layout {
namespace {

constexpr float kSameSide = 2;  // on the page

bool HaveSameSides(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return std::fabs(a.left - b.left) < kSameSide && std::fabs(a.right - b.right) < kSameSide;
}

bool IsColumnLine(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_Rect box = BoxOf(element);
  return element.IsPath() && box.Width() < thickest::kPlainRule && box.Height() >= thickest::kPlainRule;
}

// The box, with the column lines in it that stick out a little above or below.
CJXQDFLR_Rect WithColumnLines(ElementSpan elements, CJXQDFLR_Rect box) {
  constexpr float kLongest = 8;  // points
  const CJXQDFLR_Rect table = box;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect line = BoxOf(*element);
    if (IsColumnLine(*element) && line.Intersects(table) &&
        table.Inflated(kSameSide, kLongest).Contains(line))
      box.Union(line);
  }
  return box;
}

// Column lines that reach into the outer rows, and shading behind these or next to them, show by themselves
// where the table ends. Lines that only part the titles don't, nor does one that crosses the only rule.
bool HasDrawnEnds(ElementSpan elements, const CJXQDFLR_Rect& rules, const CJXQDFLR_Rect& table, float room) {
  constexpr Argb kWhite = 0xFFFFFF;
  const CJXQDFLR_Rect around = table.Inflated(kSameSide, kSameSide);
  const CJXQDFLR_FloatRange at_rules = rules.Vertical().Inflated(kSameSide, kSameSide);
  const bool has_more_rules =
      rules.Height() > thickest::kPlainRule || std::ranges::any_of(elements, [&](const auto* element) {
        const CJXQDFLR_Rect box = BoxOf(*element);
        return element->IsPath() && box.Height() < thickest::kPlainRule &&
               box.Width() > thickest::kPlainRule && box.Intersects(around) &&
               !at_rules.Contains(box.Vertical());
      });
  const bool has_lines_below_titles =
      has_more_rules && std::ranges::any_of(elements, [&](const auto* element) {
        return IsColumnLine(*element) && BoxOf(*element).Intersects(around) &&
               BoxOf(*element).bottom < rules.top - kSameSide;
      });
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    const CJXQDFLR_Rect box = path ? BoxOf(*path) : CJXQDFLR_Rect();
    const bool reaches_out = box.top > rules.top + kSameSide || box.bottom < rules.bottom - kSameSide;
    if (!path || !reaches_out || box.Height() < thickest::kPlainRule) return false;
    if (IsColumnLine(*path)) return has_lines_below_titles && box.Intersects(around);
    return path->IsFilledPath() && !box.Contains(around) && box.Intersects(around.Inflated(0, room)) &&
           (GetPathFillColor(*path->link()).value_or(kWhite) & kWhite) != kWhite;
  });
}

// The upper end of titles above the first rule: lines between them may be higher than their texts.
float TopOfTitles(ElementSpan elements, const CJXQDFLR_Rect& rules, const CJXQDFLR_FloatRange& titles) {
  float top = titles.hi;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (IsColumnLine(*element) && rules.Horizontal().Contains(box.Horizontal()) &&
        box.Vertical().Intersects(titles) && box.bottom > rules.top - kSameSide)
      top = std::max(top, box.top);
  }
  return top;
}

// Texts that stand between two sides or reach across them.
ElementList FindTexts(ElementSpan elements, const CJXQDFLR_FloatRange& sides) {
  ElementList texts;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (element->IsText() && BoxOf(*element).Horizontal().Intersects(sides)) texts.push_back(element);
  }
  return texts;
}

// Rules with the same sides, and the lines around them. `all_rules` may have other sides.
class RowsBetweenRules {
 public:
  RowsBetweenRules(ElementSpan elements, std::vector<CJXQDFLR_Rect> rules,
                   std::span<const CJXQDFLR_Rect> all_rules)
      : elements_(elements), rules_(std::move(rules)), all_rules_(all_rules) {
    const ElementList texts = FindTexts(elements, rules_[0].Horizontal());
    lines_ = ReadRowLines(texts);
    size_ = MeanFontSize(texts).value_or(0);
    for (const CJXQDFLR_ContentElement* element : elements) {
      if (element->IsImage() && Sides().Contains(BoxOf(*element).Horizontal()))
        pictures_.push_back(BoxOf(*element));
    }
  }

  std::optional<RuledRows> Find() {
    for (size_t first = 0; first + 1 < rules_.size();) {
      const size_t last = FindLastRule(first);
      if (last > first) {
        if (const std::optional<RuledRows> found = AddOuterRows(first, last)) return found;
      }
      first = std::max(last, first + 1);
    }
    for (size_t rule = 0; rule < rules_.size(); ++rule) {
      if (const std::optional<RuledRows> found = FindOpenBody(rule)) return found;
    }
    return std::nullopt;
  }

 private:
  static constexpr float kNear = 1.5f;  // from a row to its rule, in type sizes

  CJXQDFLR_FloatRange Sides() const { return rules_[0].Inflated(kSameSide, 0).Horizontal(); }

  // A heading in larger type ends one table, and names the next.
  bool IsHeading(const RowLine& line) const {
    constexpr float kLarger = 1.25f;
    return line.columns.Count() == 1 && line.font_size > kLarger * size_;
  }

  // Returns the columns with those of the line, unless it runs across most gaps.
  static std::optional<CJXQDFLR_RangeList> Join(const CJXQDFLR_RangeList& columns, const RowLine& line) {
    CJXQDFLR_RangeList all = columns;
    all.AddAll(line.columns);
    return 2 * all.GapCount() <= columns.GapCount() ? std::nullopt : std::optional(std::move(all));
  }

  // Follows the rules down as long as rows of a table stand between them.
  size_t FindLastRule(size_t first) {
    columns_.Clear();
    rows_.clear();
    size_t rule = first;
    while (rule + 1 < rules_.size() && AddRowsBetween(rules_[rule], rules_[rule + 1])) ++rule;
    return rule;
  }

  // The upper end of the room between two lines; a picture in a cell takes some of it.
  float BelowPictures(const CJXQDFLR_FloatRange& room) const {
    float top = room.hi;
    for (const CJXQDFLR_Rect& picture : pictures_) {
      if (room.ContainsValue(picture.Center().y)) top = std::min(top, picture.bottom);
    }
    return top;
  }

  bool AddRowsBetween(const CJXQDFLR_Rect& upper, const CJXQDFLR_Rect& lower) {
    constexpr float kFarthest = 2.5f;      // from line to line, in type sizes
    constexpr float kLongestText = 0.75f;  // of the width
    constexpr int kMostLinesOfRow = 2;     // before any columns are known
    const float width = upper.Width();
    const CJXQDFLR_FloatRange between{lower.top, upper.bottom};
    const std::ptrdiff_t lines = std::ranges::count_if(
        lines_, [&](const RowLine& line) { return between.ContainsValue(line.extent.Center()); });
    const bool may_be_columns_of_text = columns_.IsEmpty() && lines > kMostLinesOfRow;
    CJXQDFLR_RangeList own, all = columns_;
    float above = upper.bottom, covered = 0;
    int rows = 0, asked = 0;
    for (const RowLine& line : lines_) {
      if (!between.ContainsValue(line.extent.Center())) continue;
      const std::optional<CJXQDFLR_RangeList> joined = Join(all, line);
      if (!joined || IsHeading(line) || !Sides().Contains(line.columns.Extent()) ||
          BelowPictures({line.extent.hi, above}) - line.extent.hi > kFarthest * size_)
        return false;
      all = *joined;
      own.AddAll(line.columns);
      above = line.extent.lo;
      rows += line.columns.Count() >= 2;
      // A long description leaves little white in its row.
      if (line.columns.Count() >= 2 && !may_be_columns_of_text) continue;
      if (line.columns.ExtremeLength(Extreme::kLargest) > kLongestText * width) return false;
      covered += line.columns.TotalLength();
      ++asked;
    }
    // A single text may name the rows that follow.
    if (lines == 0 || all.Count() < 2 || (own.Count() < 2 && lines > 1) ||
        FillRowsAsText(covered, width, asked))
      return false;
    columns_ = std::move(all);
    rows_.push_back(rows);
    return true;
  }

  // Titles at the left over numbers at the right.
  bool AreTitlesBeforeColumns(const CJXQDFLR_RangeList& titles) const {
    if (titles.Count() != columns_.Count() || titles.Count() < 2) return false;
    for (int i = 0; i < titles.Count(); ++i) {
      if (titles.At(i).hi > columns_.At(i).hi || (i > 0 && titles.At(i).lo < columns_.At(i - 1).hi))
        return false;
    }
    return true;
  }

  // The row that stands outside a rule, with all its lines, when it has a text in nearly every column.
  // `lines` begin next to the rule.
  std::optional<CJXQDFLR_FloatRange> FindOuterRow(const CJXQDFLR_Rect& rule,
                                                  std::span<const RowLine* const> lines) const {
    // To the next line, and to titles of several columns, in type sizes.
    constexpr float kNextLine = 0.6f, kNextTitles = 1;
    constexpr int kMostLines = 4;
    CJXQDFLR_FloatRange extent = rule.Vertical();
    CJXQDFLR_RangeList texts, all = columns_;
    int count = 0;
    for (const RowLine* line : lines) {
      const float gap = std::max(line->extent.lo - extent.hi, extent.lo - line->extent.hi);
      const bool begins_at_side = line->columns.Extent().lo <= columns_.At(0).hi;
      if (gap > (count == 0 ? kNear : begins_at_side ? kNextLine : kNextTitles) * size_) break;
      const std::optional<CJXQDFLR_RangeList> joined = Join(all, *line);
      // What begins at the side and runs across columns is a caption, or a paragraph: then this is no row,
      // but the end of a text.
      if (!joined || !Sides().Contains(line->columns.Extent()) ||
          (joined->Count() < columns_.Count() && begins_at_side) || ++count > kMostLines)
        return std::nullopt;
      texts.AddAll(line->columns);
      all = *joined;
      extent.Union(line->extent);
    }
    if (AreTitlesBeforeColumns(texts)) return extent;
    // Its texts stand above or below those of the other rows, but for one short number in a wide column.
    const int most = std::max(texts.Count(), columns_.Count());
    const bool is_row = texts.Count() >= 2 && texts.Count() + 1 >= columns_.Count() &&
                        all.Count() <= (most > 2 ? most + 1 : most);
    return is_row ? std::optional(extent) : std::nullopt;
  }

  // The sums of an invoice: labels, and amounts that end where the last column does.
  //
  //   Desk lamp         5     16.30      81.50
  //   ----------------------------------------
  //                        Subtotal      81.50
  //                           Total      97.80
  std::optional<CJXQDFLR_FloatRange> FindSums(const CJXQDFLR_Rect& rule,
                                              std::span<const RowLine* const> lines) const {
    constexpr float kNextSum = 2;  // from one to the next, in type sizes
    CJXQDFLR_FloatRange extent = rule.Vertical();
    for (const RowLine* line : lines) {
      const float farthest = (line == lines.front() ? kNear : kNextSum) * size_;
      if (extent.lo - line->extent.hi > farthest || !IsSum(*line)) break;
      extent.Union(line->extent);
    }
    return extent.lo < rule.bottom ? std::optional(extent) : std::nullopt;
  }
  bool IsSum(const RowLine& line) const {
    constexpr float kMostCovered = 0.5f;  // of the width
    const CJXQDFLR_RangeList& texts = line.columns;
    return texts.Count() >= 2 && line.EndsWithNumber() &&
           std::fabs(texts.Back().hi - columns_.Back().hi) <= kSameSide &&
           texts.TotalLength() <= kMostCovered * rules_[0].Width();
  }

  // Titles between rules of their own, as usual: what stands above them is a caption.
  bool HasTitlesBetweenRules() const { return std::ranges::max(rows_) > 2 * std::max(rows_[0], 1); }

  // Where a rule of another length begins with the first column, what lies behind it is another table.
  bool IsInOtherTable(const RowLine& line, const CJXQDFLR_Rect& top, const CJXQDFLR_Rect& bottom) const {
    const float middle = line.extent.Center();
    const CJXQDFLR_FloatRange between{std::min(middle, top.top), std::max(middle, bottom.bottom)};
    return std::ranges::any_of(all_rules_, [&](const CJXQDFLR_Rect& rule) {
      return std::fabs(rule.left - rules_[0].left) < kSameSide && !HaveSameSides(rule, rules_[0]) &&
             between.ContainsValue(rule.Vertical().Center());
    });
  }

  // One row between each two rules, and nothing next to the outer ones that could be another row.
  bool IsClosed(const CJXQDFLR_Rect& top, const CJXQDFLR_Rect& bottom) const {
    return std::ranges::count(rows_, 1) == std::ssize(rows_) &&
           std::ranges::none_of(lines_, [&](const RowLine& line) {
             const float above = line.extent.lo - top.top, below = bottom.bottom - line.extent.hi;
             return std::max(above, below) > -kSameSide && std::max(above, below) < kNear * size_ &&
                    !IsInOtherTable(line, top, bottom) &&
                    (line.columns.Count() >= 2 || line.columns.Extent().lo > columns_.At(0).hi);
           });
  }

  // How many of the gaps between columns have a line from one rule to the next.
  int CountColumnLines(size_t rule) const {
    const CJXQDFLR_FloatRange band{rules_[rule + 1].bottom - kSameSide, rules_[rule].top + kSameSide};
    std::vector<bool> has_line(columns_.GapCount());
    for (const CJXQDFLR_ContentElement* element : elements_) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (!element->IsPath() || box.Width() > thickest::kPlainRule || !band.Contains(box.Vertical()) ||
          2 * box.Height() < band.Length())
        continue;
      for (int gap = 0; gap < columns_.GapCount(); ++gap) {
        const CJXQDFLR_FloatRange between{columns_.At(gap).hi, columns_.At(gap + 1).lo};
        if (between.ContainsValue(box.Horizontal().Center())) has_line[gap] = true;
      }
    }
    return static_cast<int>(std::ranges::count(has_line, true));
  }

  // Then nothing but the head shows that the rows below it have columns.
  bool HasColumnLinesInHeadOnly(size_t first, size_t last) const {
    if (last - first < 2 || CountColumnLines(first) < columns_.GapCount()) return false;
    while (++first < last) {
      if (CountColumnLines(first) > 0) return false;
    }
    return true;
  }

  std::optional<RuledRows> AddOuterRows(size_t first, size_t last) const {
    std::vector<const RowLine*> lines_above, lines_below;
    for (const RowLine& line : lines_) {
      if (IsInOtherTable(line, rules_[first], rules_[last])) continue;
      if (line.extent.Center() > rules_[first].top) lines_above.push_back(&line);
      if (line.extent.Center() < rules_[last].bottom) lines_below.push_back(&line);
    }
    std::ranges::reverse(lines_above);
    std::optional<CJXQDFLR_FloatRange> above, below;
    if (!HasTitlesBetweenRules()) above = FindOuterRow(rules_[first], lines_above);
    below = FindOuterRow(rules_[last], lines_below);
    if (const auto sums = FindSums(rules_[last], lines_below); sums && (!below || sums->lo < below->lo))
      below = sums;
    // Another rule closes the row.
    if (above && first > 0 && rules_[first - 1].bottom - above->hi < kNear * size_) above.reset();
    if (below && last + 1 < rules_.size() && below->lo - rules_[last + 1].top < kNear * size_) below.reset();
    // An invoice may have a single position below its titles.
    constexpr int kFewestColumnsOfTwoRows = 3;
    const int fewest_rows = above && columns_.Count() >= kFewestColumnsOfTwoRows ? 2 : 3;
    const int count = std::reduce(rows_.begin(), rows_.end()) + above.has_value() + below.has_value();
    if (count < fewest_rows || (!above && !below && !IsClosed(rules_[first], rules_[last]) &&
                                !HasColumnLinesInHeadOnly(first, last)))
      return std::nullopt;
    const CJXQDFLR_Rect rules = rules_[first].United(rules_[last]);
    RuledRows rows{.box = rules, .is_open_above = above.has_value(), .is_open_below = below.has_value()};
    if (above) rows.box.top = TopOfTitles(elements_, rules, *above);
    if (below) rows.box.bottom = below->lo;
    if (HasDrawnEnds(elements_, rules, rows.box, size_)) return std::nullopt;
    return rows;
  }

  // The text of a cell goes on below the line that begins its row.
  bool GoesOnInCell(const RowLine& line, const RowLine& row, const RowLine& above) const {
    constexpr float kNextLine = 0.6f;  // in type sizes
    CJXQDFLR_RangeList all = columns_;
    all.AddAll(line.columns);
    const float begin = line.columns.Extent().lo;
    return above.extent.lo - line.extent.hi < kNextLine * size_ && begin > columns_.At(0).hi &&
           all.Count() == columns_.Count() &&
           std::ranges::any_of(row.columns, [&](const CJXQDFLR_FloatRange& text) {
             return std::fabs(text.lo - begin) < kSameSide;
           });
  }

  // Rows below a rule, with a text in each column, and sums below them. They are evenly spaced, unless some
  // texts run on. Nothing ends them but a wider gap.
  std::optional<CJXQDFLR_FloatRange> ReadOpenRows(const CJXQDFLR_Rect& rule) {
    constexpr int kFewestRows = 3, kFewestLongRows = 2;
    constexpr float kEven = 1.25f, kFarthest = 2.5f;  // in steps from row to row, and in type sizes
    constexpr float kLongestText = 0.5f;              // of the width
    columns_.Clear();
    std::vector<const RowLine*> rows;
    const RowLine* last = nullptr;
    float covered = 0, longest = 0;
    bool run_on = false;
    for (const RowLine& line : lines_) {
      if (line.extent.Center() > rule.bottom) continue;
      if (rows.size() > 0 && rows.back()->columns.Count() > 2 && GoesOnInCell(line, *rows.back(), *last)) {
        columns_.AddAll(line.columns);
        last = &line;
        run_on = true;
        continue;
      }
      const float above = last ? last->extent.Center() : rule.bottom;
      const float step = rows.size() < 2 || run_on ? kFarthest * size_ / kEven
                                                   : rows[0]->extent.Center() - rows[1]->extent.Center();
      if (above - line.extent.Center() > kEven * step || (run_on && line.columns.Count() < 2)) break;
      std::optional<CJXQDFLR_RangeList> joined = Join(columns_, line);
      // The name of a sum may stand between columns, or reach over several.
      if (std::ssize(rows) >= kFewestRows && line.columns.Count() == 2 && IsSum(line) &&
          line.columns.Extent().lo > columns_.At(0).hi)
        joined = columns_;
      if (!joined || !Sides().Contains(line.columns.Extent()) || line.columns.Count() < 2)
        return std::nullopt;
      columns_ = *joined;
      covered += line.columns.TotalLength();
      longest = std::max(longest, line.columns.ExtremeLength(Extreme::kLargest));
      rows.push_back(last = &line);
    }
    if (std::ssize(rows) < (run_on ? kFewestLongRows : kFewestRows) ||
        (!run_on && (longest > kLongestText * rule.Width() ||
                     FillRowsAsText(covered, rule.Width(), static_cast<int>(rows.size())))))
      return std::nullopt;
    return CJXQDFLR_FloatRange{last->extent.lo, rule.top};
  }

  // Rows that stand apart, such as groups or a total, belong to the table when the next rule ends it.
  bool GoesOnToNextRule(size_t rule, const CJXQDFLR_FloatRange& body) const {
    if (rule + 1 == rules_.size()) return false;
    const CJXQDFLR_FloatRange rest{rules_[rule + 1].top, body.lo};
    bool has_row = false;
    for (const RowLine& line : lines_) {
      if (!rest.ContainsValue(line.extent.Center())) continue;
      if (!Join(columns_, line) || IsHeading(line) || !Sides().Contains(line.columns.Extent())) return false;
      has_row |= line.columns.Count() >= 2;
    }
    return has_row;
  }

  // A table whose only rules are next to its titles.
  std::optional<RuledRows> FindOpenBody(size_t rule) {
    constexpr int kFewestColumns = 3;  // two may be a list, unless a line parts them
    // Then the next rule stands below the titles of another table.
    const bool is_next_open = rule + 1 < rules_.size() && ReadOpenRows(rules_[rule + 1]);
    const std::optional<CJXQDFLR_FloatRange> body = ReadOpenRows(rules_[rule]);
    if (!body || columns_.Count() < 2 ||
        (columns_.Count() < kFewestColumns && (rule == 0 || CountColumnLines(rule - 1) == 0)) ||
        (rule + 1 < rules_.size() && rules_[rule + 1].top > body->lo - kNear * size_) ||
        (!is_next_open && GoesOnToNextRule(rule, *body)))
      return std::nullopt;
    std::vector<const RowLine*> lines_above;
    for (const RowLine& line : lines_) {
      if (line.extent.Center() > rules_[rule].top) lines_above.push_back(&line);
    }
    std::ranges::reverse(lines_above);
    const std::optional<CJXQDFLR_FloatRange> titles = FindOuterRow(rules_[rule], lines_above);
    if (!titles) return std::nullopt;
    const bool is_open_above = rule == 0 || rules_[rule - 1].bottom - titles->hi > kNear * size_;
    const CJXQDFLR_Rect rules = is_open_above ? rules_[rule] : rules_[rule - 1].United(rules_[rule]);
    RuledRows rows{.box = rules, .is_open_above = is_open_above, .is_open_below = true};
    if (is_open_above) rows.box.top = TopOfTitles(elements_, rules, *titles);
    rows.box.bottom = body->lo;
    if (HasDrawnEnds(elements_, rules, rows.box, size_)) return std::nullopt;
    rows.box = WithColumnLines(elements_, rows.box);
    return rows;
  }

  const ElementSpan elements_;
  const std::vector<CJXQDFLR_Rect> rules_;
  const std::span<const CJXQDFLR_Rect> all_rules_;
  std::vector<RowLine> lines_;
  std::vector<CJXQDFLR_Rect> pictures_;
  float size_ = 0;              // of the type
  CJXQDFLR_RangeList columns_;  // between the rules that were followed last
  std::vector<int> rows_;       // how many there are between each two, without those of a single text
};

// ---- Names of rows beside a grid

// What the column lines cover of the height of a grid: the one at its left side, and those inside.
struct GridColumns {
  CJXQDFLR_RangeList left, inside;
};

GridColumns FindGridColumns(ElementSpan elements, const CJXQDFLR_FloatRange& sides) {
  GridColumns lines;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const float place = BoxOf(*element).Horizontal().Center();
    if (!IsColumnLine(*element) || place < sides.lo - kSameSide || place > sides.hi - kSameSide) continue;
    (place < sides.lo + kSameSide ? lines.left : lines.inside).InsertRange(BoxOf(*element).Vertical());
  }
  for (CJXQDFLR_RangeList* pieces : {&lines.left, &lines.inside}) pieces->MergeCloserThan(kSameSide);
  return lines;
}

// Spreadsheets are often printed with lines around their numbers only:
//
//                 ┌───────┬───────┐
//                 │ Hours │ Costs │
//                 ├───────┼───────┤
//   Printing      │     3 │    60 │
//                 ├───────┼───────┤
//   Shipping      │     1 │    25 │
//                 └───────┴───────┘
//
// Each row but the first must have its name, in one line. Leaders and numbers of items make a form.
std::optional<RuledRows> FindGridWithNames(ElementSpan elements, std::span<const CJXQDFLR_Rect> rules) {
  constexpr size_t kFewestRows = 3;
  const CJXQDFLR_FloatRange sides = rules[0].Horizontal();
  const GridColumns columns = FindGridColumns(elements, sides);
  if (columns.inside.IsEmpty()) return std::nullopt;
  const ElementList texts = FindTexts(elements, {std::numeric_limits<float>::lowest(), sides.lo - kSameSide});
  const std::vector<RowLine> names = ReadRowLines(texts);
  const auto is_row = [&](size_t rule) {
    const CJXQDFLR_FloatRange between{rules[rule + 1].top + kSameSide, rules[rule].bottom - kSameSide};
    return between.HasLength() && columns.left.ContainsRange(between) &&
           columns.inside.ContainsRange(between);
  };
  for (size_t first = 0, last; first + kFewestRows < rules.size(); first = last + 1) {
    last = first;
    while (last + 1 < rules.size() && is_row(last)) ++last;
    if (last < first + kFewestRows) continue;
    CJXQDFLR_Rect box = rules[first].United(rules[last]);
    const CJXQDFLR_FloatRange height = box.Vertical();
    size_t named = first;  // the last rule that has a name above it
    const bool has_names = std::ranges::all_of(names, [&](const RowLine& name) {
      if (!height.Intersects(name.extent)) return true;
      const float middle = name.extent.Center();
      const size_t before = named;
      while (named <= last && rules[named].top > middle) ++named;
      box.left = std::min(box.left, name.columns.Extent().lo);
      return (named == before + 1 || (before == first && named == first + 2)) && named <= last &&
             name.columns.Count() == 1 && name.columns.Extent().hi < sides.lo;
    });
    if (has_names && named == last) return RuledRows{.box = box, .grid_left = sides.lo};
  }
  return std::nullopt;
}

}  // namespace

std::vector<CJXQDFLR_Rect> FindLongRules(ElementSpan elements) {
  constexpr float kShortest = 50, kSameHeight = 1;  // points
  std::vector<CJXQDFLR_Rect> pieces, rules;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsPath()) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.Height() < thickest::kPlainRule && box.Width() > thickest::kPlainRule) pieces.push_back(box);
  }
  std::ranges::stable_sort(pieces, [](const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
    return a.top != b.top ? a.top > b.top : a.left < b.left;
  });
  for (const CJXQDFLR_Rect& piece : pieces) {
    if (!rules.empty() && std::fabs(rules.back().top - piece.top) < kSameHeight &&
        piece.left - rules.back().right < kSameSide && rules.back().left - piece.right < kSameSide) {
      rules.back().Union(piece);
    } else {
      rules.push_back(piece);
    }
  }
  std::erase_if(rules, [](const CJXQDFLR_Rect& rule) { return rule.Width() < kShortest; });
  return rules;
}

std::optional<RuledRows> FindRuledRows(ElementSpan elements) {
  constexpr int kMostSets = 20;        // of rules with the same sides: beyond that it is a drawing
  constexpr size_t kMostRules = 1000;  // in a set
  constexpr float kDouble = 4;         // between the two strokes of a double rule
  const std::vector<CJXQDFLR_Rect> all = FindLongRules(elements);
  std::vector<CJXQDFLR_Rect> rules = all;
  for (int i = 0; i < kMostSets && !rules.empty(); ++i) {
    std::vector<CJXQDFLR_Rect> same, others;
    for (const CJXQDFLR_Rect& rule : rules) {
      if (!HaveSameSides(rules[0], rule)) {
        others.push_back(rule);
      } else if (!same.empty() && same.back().bottom - rule.top < kDouble) {
        same.back().Union(rule);
      } else {
        same.push_back(rule);
      }
    }
    rules = std::move(others);
    if (same.size() > kMostRules) continue;
    if (const std::optional<RuledRows> grid = FindGridWithNames(elements, same)) return grid;
    if (const std::optional<RuledRows> rows = RowsBetweenRules(elements, std::move(same), all).Find())
      return rows;
  }
  return std::nullopt;
}

bool AreTablesInFrame(ElementSpan elements, const CJXQDFLR_Rect& frame) {
  constexpr float kApart = 1.2f, kEven = 1;  // points
  constexpr size_t kFewestRules = 3;         // of a table
  const CJXQDFLR_Rect inside = frame.Inflated(-kApart, -kApart);
  std::vector<CJXQDFLR_Rect> rules = FindLongRules(elements);
  std::erase_if(rules, [&](const CJXQDFLR_Rect& rule) { return !inside.Contains(rule); });
  if (rules.size() < 2 * kFewestRules ||
      !std::ranges::all_of(rules, [&](const auto& rule) { return HaveSameSides(rules[0], rule); }))
    return false;
  const auto step_below = [&](size_t rule) { return rules[rule].top - rules[rule + 1].top; };
  for (size_t last = kFewestRules - 1; last + kFewestRules < rules.size(); ++last) {
    // An empty row is as high as those around it.
    if (std::fabs(step_below(last) - step_below(last - 1)) < kEven ||
        std::fabs(step_below(last) - step_below(last + 1)) < kEven)
      continue;
    const CJXQDFLR_Rect between{rules[last].left, rules[last].right, rules[last + 1].top, rules[last].bottom};
    const bool is_blank = std::ranges::none_of(elements, [&](const CJXQDFLR_ContentElement* element) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      return box.Intersects(between.Inflated(0, -kEven)) && !box.Contains(between.Inflated(kApart, kApart));
    });
    if (is_blank) return true;
  }
  return false;
}

}  // namespace layout
