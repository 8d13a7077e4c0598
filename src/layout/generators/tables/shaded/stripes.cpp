#include "layout/generators/tables/shaded/stripes.h"

#include "layout/basics/range_gaps.h"
#include "layout/basics/rule_thickness.h"
#include "layout/basics/running_text.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/half_ruled/ruled_rows.h"
#include "layout/generators/tables/row_lines.h"

namespace layout {
namespace {

constexpr float kSameEdge = 2;  // on the page
constexpr float kBlank = 0.7f;  // between columns, in heights of the text

constexpr float kMostHeight = 100;      // of a shaded row: slides have large type
constexpr float kMostJoined = 60;       // the same, when its lines were shaded one by one: more are a list
constexpr float kMostStretched = 1.7f;  // a row, to the lowest one beside it

// What a path shades, if it is large enough to have text on it.
std::optional<Argb> ShadeOf(const CJXQDFLR_ContentElement& element) {
  constexpr float kLeastWidth = 10, kLeastHeight = 6;  // points
  constexpr Argb kRgb = 0xFFFFFF;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path || !path->IsFilledPath()) return std::nullopt;
  const CJXQDFLR_Rect box = BoxOf(element);
  const Argb color = GetPathFillColor(*element.link()).value_or(kRgb) & kRgb;
  if (box.Width() < kLeastWidth || box.Height() < kLeastHeight || color == kRgb) return std::nullopt;
  return color;
}

bool IsShading(const CJXQDFLR_ContentElement& element) {
  return BoxOf(element).Height() <= kMostHeight && ShadeOf(element);
}

bool AreClose(float a, float b) { return std::fabs(a - b) < kSameEdge; }

bool HasSidesOf(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return AreClose(a.left, b.left) && AreClose(a.right, b.right);
}

struct Ground {
  CJXQDFLR_Rect box;
  Argb color;
  bool is_joined = false;  // of rows that touch
};

// Shaded areas from the top. Cells that were shaded one by one are united, and so are rows of one color that
// touch: lines of text that were shaded one by one lie on one ground.
std::vector<Ground> FindGrounds(ElementSpan elements) {
  constexpr float kTouching = 0.3f;  // points
  std::vector<Ground> cells;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (const std::optional<Argb> color = ShadeOf(*element)) cells.push_back({BoxOf(*element), *color});
  }
  std::ranges::stable_sort(cells, [](const Ground& a, const Ground& b) {
    return a.box.top != b.box.top ? a.box.top > b.box.top : a.box.left < b.box.left;
  });
  std::vector<Ground> rows;
  for (const Ground& cell : cells) {
    if (!rows.empty() && rows.back().box.top == cell.box.top &&
        AreClose(rows.back().box.bottom, cell.box.bottom) &&
        cell.box.left - rows.back().box.right < kSameEdge) {
      rows.back().box.Union(cell.box);
    } else {
      rows.push_back(cell);
    }
  }
  std::vector<Ground> grounds;
  for (const Ground& row : rows) {
    if (!grounds.empty() && grounds.back().color == row.color &&
        std::fabs(grounds.back().box.bottom - row.box.top) < kTouching &&
        HasSidesOf(grounds.back().box, row.box)) {
      grounds.back().box.Union(row.box);
      grounds.back().is_joined = true;
    } else {
      grounds.push_back(row);
    }
  }
  return grounds;
}

std::vector<Ground> FindShadedRows(std::span<const Ground> grounds) {
  std::vector<Ground> rows;
  std::ranges::copy_if(grounds, std::back_inserter(rows), [](const Ground& ground) {
    return ground.box.Height() <= (ground.is_joined ? kMostJoined : kMostHeight);
  });
  return rows;
}

float MiddleOf(const CJXQDFLR_Rect& text) { return text.Vertical().Center(); }

// From the bottom up by their middles: a table has thousands of rows, and each looks for its texts.
std::vector<CJXQDFLR_Rect> TextsOf(ElementSpan elements) {
  std::vector<CJXQDFLR_Rect> texts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsText() && !std::isnan(MiddleOf(BoxOf(*element)))) texts.push_back(BoxOf(*element));
  }
  std::ranges::stable_sort(texts, {}, MiddleOf);
  return texts;
}

std::span<const CJXQDFLR_Rect> TextsBetween(std::span<const CJXQDFLR_Rect> texts,
                                            const CJXQDFLR_FloatRange& rows) {
  if (!rows.IsValid()) return {};
  return {std::ranges::lower_bound(texts, rows.lo, {}, MiddleOf),
          std::ranges::upper_bound(texts, rows.hi, {}, MiddleOf)};
}

// What stands in a row, with the words of each text joined, and how high it reaches.
struct Row {
  CJXQDFLR_RangeList columns;
  CJXQDFLR_FloatRange extent;
};

Row ReadRow(std::span<const CJXQDFLR_Rect> texts, const CJXQDFLR_FloatRange& sides,
            const CJXQDFLR_FloatRange& rows) {
  Row row;
  float height = 0;
  const auto read = [&](const CJXQDFLR_FloatRange& within) {
    for (const CJXQDFLR_Rect& text : TextsBetween(texts, within)) {
      if (!within.ContainsValue(MiddleOf(text)) || !text.Horizontal().Intersects(sides)) continue;
      row.columns.InsertRange(text.Horizontal());
      row.extent.Union(text.Vertical());
      height = std::max(height, text.Height());
    }
  };
  read(rows);
  // At the edge of a row some words of a line lie within and others, with longer letters, do not.
  read(CJXQDFLR_FloatRange(row.extent));
  row.columns.MergeCloserThan(kBlank * height);
  return row;
}

int CountTexts(const CJXQDFLR_Rect& shaded, std::span<const CJXQDFLR_Rect> texts) {
  return ReadRow(texts, shaded.Horizontal(), shaded.Vertical()).columns.Count();
}
bool HoldsOneText(const CJXQDFLR_Rect& shaded, std::span<const CJXQDFLR_Rect> texts) {
  return CountTexts(shaded, texts) == 1;
}

// Between two tables that look the same stands a heading, and the next one begins with a head of its own. So
// it does below a box that has no columns:
//
//   ░Payment░░░░░░░░░░░░░░
//   Bank of Foxbury
//   ░Item░░░░░░░░░░░Price░
//   Pump            10.00
bool IsHeadOfNextTable(const Ground& row, const Ground& last, std::span<const CJXQDFLR_Rect> texts) {
  return (row.color != last.color || (HoldsOneText(last.box, texts) && !HoldsOneText(row.box, texts))) &&
         ReadRow(texts, row.box.Horizontal(), {row.box.top, last.box.bottom}).columns.Count() == 1;
}

// Whether rows fill the space between two titles of groups: "7  Harbour" has fewer columns than these.
bool PartsGroups(const CJXQDFLR_Rect& upper, const CJXQDFLR_Rect& lower,
                 std::span<const CJXQDFLR_Rect> texts) {
  const int titles = std::max(CountTexts(upper, texts), CountTexts(lower, texts));
  if (titles < 1) return false;
  const CJXQDFLR_FloatRange sides = upper.Horizontal(), between{lower.top, upper.bottom};
  CJXQDFLR_RangeList rows;
  for (const CJXQDFLR_Rect& text : TextsBetween(texts, between)) {
    if (between.ContainsValue(MiddleOf(text)) && text.Horizontal().Intersects(sides))
      rows.InsertRange(text.Vertical());
  }
  if (rows.IsEmpty()) return false;
  const float farthest = std::min(upper.Height(), lower.Height());
  float last = upper.bottom;
  for (int i = rows.Count() - 1; i >= 0; --i) {
    if (last - rows.At(i).hi > farthest || ReadRow(texts, sides, rows.At(i)).columns.Count() <= titles)
      return false;
    last = rows.At(i).lo;
  }
  return last - lower.top <= farthest;
}

// Whether a white row lies between two shaded ones. It may be as high as three lines of text beside a single
// one, if nothing is shaded in it.
bool PartsStripes(const CJXQDFLR_Rect& upper, const CJXQDFLR_Rect& lower, std::span<const Ground> rows) {
  constexpr float kLeastWhite = 0.6f, kMostWhite = 3.2f;  // of the lower of both
  const float white = upper.bottom - lower.top, height = std::min(upper.Height(), lower.Height());
  if (white <= kLeastWhite * height || white >= kMostWhite * height) return false;
  const CJXQDFLR_FloatRange between{lower.top, upper.bottom};
  return white < kMostStretched * height || std::ranges::none_of(rows, [&](const Ground& row) {
           return HasSidesOf(row.box, upper) && between.ContainsValue(row.box.Vertical().Center());
         });
}

// The longest run of rows with the same sides and a white row between each two.
std::vector<CJXQDFLR_Rect> FindStripes(std::span<const Ground> rows, std::span<const CJXQDFLR_Rect> texts) {
  constexpr size_t kMaxRuns = 50;  // at once: beyond that it is a drawing
  std::vector<std::vector<Ground>> runs;
  for (const Ground& row : rows) {
    const auto run = std::ranges::find_if(runs, [&](const std::vector<Ground>& other) {
      return HasSidesOf(other.back().box, row.box) &&
             (PartsStripes(other.back().box, row.box, rows) ||
              PartsGroups(other.back().box, row.box, texts)) &&
             !IsHeadOfNextTable(row, other.back(), texts);
    });
    if (run != runs.end()) {
      run->push_back(row);
    } else if (runs.size() == kMaxRuns) {
      return {};
    } else {
      runs.push_back({row});
    }
  }
  const auto longest = std::ranges::max_element(runs, {}, &std::vector<Ground>::size);
  std::vector<CJXQDFLR_Rect> stripes;
  if (longest != runs.end() && longest->size() >= 2)
    std::ranges::transform(*longest, std::back_inserter(stripes), &Ground::box);
  return stripes;
}

class StripedRows {
 public:
  StripedRows(std::span<const CJXQDFLR_Rect> texts, const std::vector<CJXQDFLR_Rect>& stripes)
      : stripes_(stripes), texts_(texts) {}

  std::optional<CJXQDFLR_Rect> Find() {
    constexpr int kMaxTitles = 3;
    CJXQDFLR_Rect box = stripes_.front().United(stripes_.back());
    for (size_t i = 0; i < stripes_.size(); ++i) {
      // The title of a group may reach over several columns.
      if (!AddRow(box, stripes_[i].Vertical(), /*may_be_title=*/true) ||
          (i > 0 && !AddRow(box, {stripes_[i].top, stripes_[i - 1].bottom}))) {
        return std::nullopt;
      }
    }
    if (columns_.Count() < 2) return std::nullopt;
    const float height = stripes_.back().Height();
    for (int i = 0; i < kMaxTitles; ++i) {
      if (!AddOuterRow(box, {box.top, box.top + height})) break;
    }
    StepOverNote(box, height);
    while (AddOuterRow(box, {box.bottom - height, box.bottom}) && HaveGroups()) {
    }
    return box;
  }

 private:
  bool AddRow(const CJXQDFLR_Rect& table, const CJXQDFLR_FloatRange& rows, bool may_be_title = false) {
    const Row row = ReadRow(texts_, table.Horizontal(), rows);
    if (!may_be_title || row.columns.Count() > 1) columns_.AddAll(row.columns);
    return !row.columns.IsEmpty();
  }
  // A shaded row that holds a single text is the title of the rows below it, however many these are.
  bool HaveGroups() const {
    const auto is_group = [&](const CJXQDFLR_Rect& upper, const CJXQDFLR_Rect& lower) {
      return upper.bottom - lower.top > kMostStretched * lower.Height() && PartsGroups(upper, lower, texts_);
    };
    return std::ranges::adjacent_find(stripes_, is_group) != stripes_.end() ||
           std::ranges::any_of(stripes_,
                               [&](const CJXQDFLR_Rect& stripe) { return HoldsOneText(stripe, texts_); });
  }
  // A white row above the first stripe or below the last one is part of the table when it has its columns.
  bool AddOuterRow(CJXQDFLR_Rect& table, const CJXQDFLR_FloatRange& rows) {
    const Row row = ReadRow(texts_, table.Horizontal(), rows);
    if (row.columns.Count() < 2 || !table.Horizontal().Contains(row.columns.Extent())) return false;
    // The label and the text of an item both stand in the first column.
    if (row.columns.Extent().hi < columns_.At(1).lo) return false;
    CJXQDFLR_RangeList all = columns_;
    all.AddAll(row.columns);
    // A caption or a paragraph begins where the first column does; titles of several columns begin later, and
    // the last week of a calendar keeps to its columns.
    if (2 * row.columns.Count() <= columns_.Count() && row.columns.Extent().lo <= columns_.At(0).hi &&
        all.Count() != columns_.Count())
      return false;
    if (2 * all.GapCount() <= columns_.GapCount()) return false;
    columns_ = std::move(all);
    table.bottom = std::min(table.bottom, row.extent.lo);
    table.top = std::max(table.top, row.extent.hi);
    return true;
  }

  // The last group may begin with a unit or a note, which has no columns. It belongs to the table when rows
  // with names follow; the head of another table leaves the first column free:
  //
  //   ░Vegetables░░░░░░░░░░░░░░
  //   (in tonnes)
  //   Carrots       210     205
  void StepOverNote(CJXQDFLR_Rect& table, float height) {
    if (!HoldsOneText(stripes_.back(), texts_)) return;
    const Row note = ReadRow(texts_, table.Horizontal(), {table.bottom - height, table.bottom});
    if (note.columns.Count() != 1 || !table.Horizontal().Contains(note.columns.Extent())) return;
    CJXQDFLR_Rect longer = table;
    longer.bottom = note.extent.lo;
    const CJXQDFLR_FloatRange below{longer.bottom - height, longer.bottom};
    const Row next = ReadRow(texts_, table.Horizontal(), below);
    const bool has_name = !next.columns.IsEmpty() && next.columns.Extent().lo <= columns_.At(0).hi;
    if (has_name && AddOuterRow(longer, below)) table = longer;
  }

  const std::vector<CJXQDFLR_Rect>& stripes_;
  std::span<const CJXQDFLR_Rect> texts_;
  CJXQDFLR_RangeList columns_;
};

std::vector<RowLine> ReadLinesBelow(ElementSpan elements, float top) {
  ElementList texts;
  std::ranges::copy_if(elements, std::back_inserter(texts), [&](const CJXQDFLR_ContentElement* element) {
    return element->IsText() && BoxOf(*element).Vertical().Center() < top;
  });
  return ReadRowLines(std::move(texts));
}

// Rules from side to side, which may be drawn cell by cell.
std::vector<CJXQDFLR_Rect> FindRulesAcross(ElementSpan elements, const CJXQDFLR_Rect& table) {
  std::vector<CJXQDFLR_Rect> rules = FindLongRules(elements);
  std::erase_if(rules, [&](const CJXQDFLR_Rect& rule) { return !HasSidesOf(rule, table); });
  return rules;
}
bool IsColumnLine(const CJXQDFLR_ContentElement& element) {
  return element.IsPath() && BoxOf(element).Width() < thickest::kPlainRule;
}

// A table ends with the rule below its last row, if that is not further away than `farthest`.
void AddFoot(CJXQDFLR_Rect& table, ElementSpan elements, float farthest) {
  const std::vector<CJXQDFLR_Rect> rules = FindRulesAcross(elements, table);
  const auto foot = std::ranges::find_if(rules, [&](const CJXQDFLR_Rect& rule) {
    return rule.bottom < table.bottom + kSameEdge && table.bottom - rule.top < farthest;
  });
  if (foot != rules.end()) table.bottom = foot->bottom;
}

// A table whose body lies on a ground of its own, which begins where its shaded titles end. It is as large as
// that, and has one row or more:
//
//   ▓Script▓▓▓▓▓▓Sample▓▓▓▓▓▓▓▓▓
//   ░Latin░░░░░░░All human beings
//   ░░░░░░░░░░░░░are born free░░
bool HasBodyOnGround(ElementSpan elements, const CJXQDFLR_Rect& head, const CJXQDFLR_Rect& body) {
  const CJXQDFLR_FloatRange sides = head.Inflated(kSameEdge, 0).Horizontal();
  CJXQDFLR_RangeList columns;
  bool has_titles = false, has_row = false;
  for (const RowLine& line : ReadLinesBelow(elements, head.top)) {
    const float center = line.extent.Center();
    if (center < body.bottom) break;
    if (!sides.Contains(line.columns.Extent())) return false;
    columns.AddAll(line.columns);
    (center > head.bottom ? has_titles : has_row) |= line.columns.Count() >= 2;
  }
  return has_titles && has_row && columns.Count() >= 2;
}

// A table that has only its titles shaded ends with the last line that keeps to their columns.
std::optional<CJXQDFLR_Rect> FindTableBelowHead(ElementSpan elements, const CJXQDFLR_Rect& head) {
  constexpr float kFarthest = 1.5f;  // from line to line, in heights of the head
  constexpr float kFullLine = 0.9f;  // of the width: wide blanks of a justified line are no columns
  constexpr int kFewestRows = 2;
  const CJXQDFLR_FloatRange sides = head.Inflated(kSameEdge, 0).Horizontal();
  CJXQDFLR_Rect table = head;
  CJXQDFLR_RangeList columns;
  float last = head.top, covered = 0;
  int rows = -1;  // without the titles
  for (const RowLine& line : ReadLinesBelow(elements, head.top)) {
    if (last - line.extent.hi > kFarthest * head.Height() || !sides.Contains(line.columns.Extent()) ||
        line.columns.TotalLength() > kFullLine * head.Width())
      break;
    CJXQDFLR_RangeList all = columns;
    all.AddAll(line.columns);
    if (2 * all.GapCount() <= columns.GapCount()) break;
    last = line.extent.lo;
    if (line.columns.Count() < 2) {
      if (rows < 0) return std::nullopt;
      continue;
    }
    columns = std::move(all);
    table.bottom = std::min(table.bottom, last);
    covered += line.columns.TotalLength();
    ++rows;
  }
  if (rows < kFewestRows || columns.Count() < 2 || FillRowsAsText(covered, head.Width(), rows + 1))
    return std::nullopt;
  AddFoot(table, elements, head.Height());
  return table;
}

// A shaded row may be the one that matters most. Then titles or other rows stand right above it.
bool IsRowOfBody(const CJXQDFLR_Rect& shaded, std::span<const CJXQDFLR_Rect> texts) {
  const CJXQDFLR_FloatRange sides = shaded.Horizontal();
  const CJXQDFLR_RangeList own = ReadRow(texts, sides, shaded.Vertical()).columns,
                           above = ReadRow(texts, sides, {shaded.top, shaded.top + shaded.Height()}).columns;
  CJXQDFLR_RangeList all = own;
  all.AddAll(above);
  return above.Count() >= 2 && std::min(above.Count(), all.Count()) + 1 >= own.Count() &&
         sides.Contains(above.Extent());
}

// A table with shaded titles, in which a row or a total may be shaded as well.
std::optional<CJXQDFLR_Rect> FindTableWithShadedHead(ElementSpan elements, std::span<const Ground> shaded,
                                                     std::span<const CJXQDFLR_Rect> texts) {
  const CJXQDFLR_Rect& head = shaded.front().box;
  const auto is_row_below = [&](const Ground& row) {
    return HasSidesOf(head, row.box) && IsRowOfBody(row.box, texts);
  };
  if (IsRowOfBody(head, texts) || !std::ranges::all_of(shaded.subspan(1), is_row_below)) return std::nullopt;
  std::optional<CJXQDFLR_Rect> table = FindTableBelowHead(elements, head);
  for (const Ground& row : shaded) {
    if (table && row.box.Vertical().ContainsValue(table->bottom)) table->Union(row.box);
  }
  return table;
}

// What lies above the table, in it, and below. Nothing when something stands beside it, or reaches into it,
// or when column lines part the titles too: a full grid is known by its rulings.
struct Parts {
  ElementList above, inside, below;
};
std::optional<Parts> PartAt(const CJXQDFLR_Rect& table, ElementSpan elements) {
  constexpr size_t kFewestRules = 2;  // in a grid: what is upright between fewer is part of a drawing
  Parts parts;
  bool has_column_lines = false;
  const CJXQDFLR_Rect around = table.Inflated(kSameEdge, kSameEdge);
  std::vector<CJXQDFLR_Rect> rules = FindRulesAcross(elements, table);
  std::erase_if(rules, [&](const CJXQDFLR_Rect& rule) { return !around.Contains(rule); });
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (around.Contains(box)) {
      parts.inside.push_back(element);
      if (element->IsText() || ShadeOf(*element)) continue;
      if (std::ranges::any_of(rules, [&](const CJXQDFLR_Rect& rule) { return rule.Contains(box); })) continue;
      if (!IsColumnLine(*element) || box.top >= table.top - kSameEdge) return std::nullopt;
      has_column_lines = true;
    } else if (box.Vertical().Center() > table.top) {
      parts.above.push_back(element);
    } else if (box.Vertical().Center() < table.bottom) {
      parts.below.push_back(element);
    } else {
      return std::nullopt;
    }
  }
  return has_column_lines && rules.size() < kFewestRules ? std::nullopt : std::optional(std::move(parts));
}

std::optional<Parts> FindParts(const Attempt& attempt) {
  const std::optional<CJXQDFLR_Rect> table = FindStripedTable(attempt.painted());
  return table ? PartAt(*table, attempt.elements()) : std::nullopt;
}

}  // namespace

std::optional<CJXQDFLR_Rect> FindStripedTable(ElementSpan elements) {
  const std::vector<Ground> grounds = FindGrounds(elements);
  const std::vector<Ground> shaded = FindShadedRows(grounds);
  const std::vector<CJXQDFLR_Rect> texts = TextsOf(elements), stripes = FindStripes(shaded, texts);
  if (!stripes.empty()) {
    std::optional<CJXQDFLR_Rect> table = StripedRows(texts, stripes).Find();
    // The titles above the first stripe and the row below the last one may have grounds of other colors.
    for (const Ground& ground : grounds) {
      const auto holds = [&](float edge) { return ground.box.Vertical().ContainsValue(edge); };
      if (table && HasSidesOf(stripes.front(), ground.box) && (holds(table->top) || holds(table->bottom)))
        table->Union(ground.box);
    }
    if (table) AddFoot(*table, elements, stripes.back().Height());
    // One shaded row below shaded titles is no pattern: white rows may follow.
    if (table && stripes.size() == 2) {
      const std::optional<CJXQDFLR_Rect> whole = FindTableWithShadedHead(elements, shaded, texts);
      if (whole && whole->Contains(*table)) return whole;
    }
    return table;
  }
  if (shaded.empty()) return std::nullopt;
  const CJXQDFLR_Rect& head = shaded.front().box;
  const auto body = std::ranges::find_if(grounds, [&](const Ground& ground) {
    return AreClose(ground.box.top, head.bottom) && HasSidesOf(head, ground.box);
  });
  if (body != grounds.end()) {
    if (!HasBodyOnGround(elements, head, body->box)) return std::nullopt;
    CJXQDFLR_Rect table = head.United(body->box);
    // It may as well be the first stripe of two rows, and the other one white.
    if (body->box.Height() < kMostStretched * head.Height())
      table.Union(StripedRows(texts, {body->box}).Find().value_or(table));
    AddFoot(table, elements, head.Height());
    return table;
  }
  // The title of a box above the table may be shaded like its head.
  const auto titles =
      std::ranges::find_if(shaded, [&](const Ground& row) { return !HoldsOneText(row.box, texts); });
  if (titles == shaded.end()) return std::nullopt;
  return FindTableWithShadedHead(elements, {titles, shaded.end()}, texts);
}

bool IsStripedTable(const Attempt& attempt) {
  const std::optional<Parts> parts = FindParts(attempt);
  return parts && parts->above.empty() && parts->below.empty();
}

bool IsGridBelowShadedHead(const Attempt& attempt) {
  constexpr float kWhole = 0.95f;
  const std::vector<Ground> shaded = FindShadedRows(FindGrounds(attempt.painted()));
  if (shaded.size() != 1) return false;
  const CJXQDFLR_Rect head = shaded.front().box, whole = BoxOf(attempt.elements());
  if (!AreClose(head.left, whole.left) || !AreClose(head.right, whole.right) ||
      !AreClose(head.top, whole.top))
    return false;

  CJXQDFLR_RangeList titles, columns;
  int rules = 0;
  bool has_foot = false;
  for (const CJXQDFLR_ContentElement* element : attempt.elements()) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText()) {
      columns.InsertRange(box.Horizontal());
      if (head.Vertical().ContainsValue(box.Vertical().Center())) titles.InsertRange(box.Horizontal());
    } else if (!IsShading(*element)) {
      if (!element->IsPath() || std::min(box.Width(), box.Height()) > thickest::kPlainRule) return false;
      if (box.Width() <= kWhole * head.Width()) continue;
      ++rules;
      has_foot = has_foot || AreClose(box.bottom, whole.bottom);
    }
  }
  const float blank = kBlank * head.Height() / 2;
  titles.MergeCloserThan(blank);
  columns.MergeCloserThan(blank);
  return rules >= 2 && has_foot && titles.Count() >= 2 && columns.Count() >= 2;
}

bool IsGridOfShadedCells(const Attempt& attempt) {
  constexpr int kFewestLines = 3;
  constexpr float kWidestGap = 6;  // points
  PerAxis<CJXQDFLR_RangeList> lines;
  std::vector<CJXQDFLR_Rect> cells, texts;
  for (const CJXQDFLR_ContentElement* element : attempt.elements()) {
    const bool is_cell = IsShading(*element);
    if (!is_cell && !element->IsText()) return false;
    (is_cell ? cells : texts).push_back(BoxOf(*element));
    if (!is_cell) continue;
    // Cells that touch stay apart.
    for (const Axis axis : base::kAxes) lines[axis].InsertRange(Along(cells.back().Inflated(-1, -1), axis));
  }
  const CJXQDFLR_Rect whole = BoxOf(attempt.elements());
  const bool is_grid = std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_RangeList& spans = lines[axis];
    for (int i = 0; i < spans.GapCount(); ++i) {
      if (spans.GapAt(i).Length() > kWidestGap + 2) return false;
    }
    return spans.Count() >= kFewestLines &&
           Along(whole, axis).Length() < spans.Extent().Length() + 2 * kSameEdge;
  });
  return is_grid && std::ssize(cells) == lines.x.Count() * lines.y.Count() &&
         std::ranges::all_of(texts, [&](const CJXQDFLR_Rect& text) {
           return std::ranges::all_of(
               base::kAxes, [&](Axis axis) { return lines[axis].FindContainingGap(Along(text, axis)) < 0; });
         });
}

bool StripedTableCut::Run(Attempt& attempt) {
  const std::optional<Parts> parts = FindParts(attempt);
  if (!parts || (parts->above.empty() && parts->below.empty())) return false;
  return SplitIntoStack(attempt, {parts->above, parts->inside, parts->below});
}

}  // namespace layout
