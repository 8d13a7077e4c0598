// Wherever parts of a page stand side by side there is a set of columns by now. Many are something else: the
// cells of a table, a chart, a running head, a picture with its caption. Those become plain groups again.

#include <algorithm>

#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/columns/column_checks.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

using enum StructureType;

// What the columns of text in a set are like.
struct TextColumns {
  // Only columns that are not rated as fillers.
  int count = 0;
  bool has_column_read_alike = false;            // like the set; counts columns without text too
  CJXQDFLR_StructureElement* largest = nullptr;  // null without any
  // May be the same element as `largest`: with a single column of text, or when all have the same
  // area.
  const CJXQDFLR_StructureElement* smallest = nullptr;
};

// What the rules ask about a set.
struct JudgedSet {
  // Direction, line height and nesting are worked out for every set, since several rules need
  // them; the columns wait until a rule asks.
  JudgedSet(CJXQDFLR_StructureElement& set, CJXQDFLR_StructureElement& page, FillerRatings& ratings)
      : set(set),
        page(page),
        ratings(ratings),
        direction(GetColumnWritingMode(set)),
        line_height(AverageLineThickness(set)),
        is_nested(IsNestedColumnSet(set, direction)) {}

  CJXQDFLR_StructureElement& set;
  CJXQDFLR_StructureElement& page;
  FillerRatings& ratings;
  // Must stay declared before `is_nested`, whose initialiser reads it: members are initialised in
  // the order of their declaration.
  WritingDirection direction;
  float line_height;
  bool is_nested;

  const TextColumns& columns();  // measured when first asked for

 private:
  // Optional, so that a measured set without text columns is told from one not yet measured.
  std::optional<TextColumns> columns_;
};

const TextColumns& JudgedSet::columns() {
  if (columns_) return *columns_;
  TextColumns& columns = columns_.emplace();
  // A column without area never beats 0, so `largest` can stay null while `smallest` is set. That
  // is why HasNoTwoColumnsOfText tests both.
  float largest_area = 0, smallest_area = std::numeric_limits<float>::max();
  for (CJXQDFLR_StructureElement* column : Children(set)) {
    columns.has_column_read_alike |= GetColumnWritingMode(*column) == direction;
    // Fillers are left out of the count and of the two extremes, but only after their direction
    // has been looked at.
    if (ratings.GetColumnFiller(*column, direction, &page)) continue;
    ++columns.count;
    const float area = BoxOf(*column).Area();
    // Both comparisons are strict, so the first of several equal columns is kept in both places.
    if (area < smallest_area) {
      smallest_area = area;
      columns.smallest = column;
    }
    if (area > largest_area) {
      largest_area = area;
      columns.largest = column;
    }
  }
  return columns;
}

// ---- Where it stands

bool IsInHeaderTableOrOtherDirection(JudgedSet& judged) {
  // One ancestor that fits is enough. Those that pass their case still go through the block type
  // test at the end, whatever their type.
  return FindAncestorIf(judged.set, [&](const CJXQDFLR_StructureElement& above) {
    switch (above.GetType()) {
      case kDecoration:
        if (HasCode(above, attr::kDecoration, Decoration::kHeader) ||
            HasCode(above, attr::kDecoration, Decoration::kFooter)) {
          return true;
        }
        break;
      case kTable:
        if (HasCode(above, attr::kLRMode, LRMode::kBordered) ||
            HasCode(above, attr::kLRMode, LRMode::kHalfTable)) {
          return true;
        }
        break;
      case kColumnSet:
      case kGroup: {
        // Asks only for a recorded direction. An ancestor without one gives kNone and is passed
        // over rather than analysed.
        const WritingDirection direction = KnownColumnWritingMode(above);
        if (direction != WritingDirection::kNone && direction != judged.direction) return true;
        break;
      }
      default:
        break;
    }
    return above.GetAttr(attr::kColumnBlockType) == kTableBlock;
  });
}

bool IsReadUnlikePage(JudgedSet& judged) { return judged.direction != GetColumnWritingMode(judged.page); }
bool LiesUnderOtherContent(JudgedSet& judged) { return OverlapsForeignElement(judged.set); }
bool LiesOnSmallGround(JudgedSet& judged) { return IsOnBackgroundGroup(judged.set, BoxOf(judged.page)); }

bool HasUnevenLines(JudgedSet& judged) {
  return ColumnLineBalanceFails(judged.set, judged.direction, judged.page, judged.line_height);
}
// Nesting is known already, so testing it first saves counting the lines of outer sets.
bool IsNestedWithUnevenLines(JudgedSet& judged) { return judged.is_nested && HasUnevenLines(judged); }

bool LiesOnDrawing(JudgedSet& judged) {
  const CJXQDFLR_StructureElement* ground = FindAncestorIf(
      judged.set, [](const auto& above) { return HasCode(above, attr::kLRMode, LRMode::kBackground); });
  // Inner sets with uneven lines have a rule of their own, so the line test here is for outer
  // ones. For those, uneven lines count only when there is a ground around them.
  return ground &&
         ((!judged.is_nested && HasUnevenLines(judged)) ||
          ColumnSetOnBackground(judged.set, judged.direction, *ground, judged.page, judged.line_height));
}

// ---- What its columns are

bool IsThinColumn(const CJXQDFLR_StructureElement& column, const JudgedSet& judged) {
  constexpr float kThinnestColumn = 21;  // points
  // Thickness is measured across the lines, which for horizontal text is the height: a figure 200
  // wide and 15 high is a strip.
  const Axis across = Other(ColumnFrame(judged.direction).LineAxis());
  // A column separator is not taken for a strip, however thin, though it may still be small
  // relative to the page.
  const bool is_strip = (column.Is(kFigure) || column.Is(kDecoration)) &&
                        !HasCode(column, attr::kDecoration, Decoration::kColumnSeparator) &&
                        Along(BoxOf(column), across).Length() < kThinnestColumn;
  return is_strip || IsSmallRelativeTo(column, &judged.page);
}

bool HasSmallColumnsInARow(JudgedSet& judged) {
  if (!judged.is_nested) return false;
  bool was_thin = false;
  for (const CJXQDFLR_StructureElement* column : Children(judged.set)) {
    // A single column marked as a column block is enough, without any thin ones.
    if (column->GetAttr(attr::kColumnBlockType) == kColumnBlock) return true;
    const bool is_thin = IsThinColumn(*column, judged);
    // Only direct neighbours count: thin, thin is a hit, while thin, wide, thin is not.
    if (is_thin && was_thin) return true;
    was_thin = is_thin;
  }
  return false;
}

bool HasNoTwoColumnsOfText(JudgedSet& judged) {
  const TextColumns& columns = judged.columns();
  // The null tests also guard the later rules, which follow both pointers unchecked. This rule
  // must therefore stay before them in the table.
  return columns.count < 2 || !columns.has_column_read_alike || !columns.largest || !columns.smallest;
}

// ---- One column is nearly all

bool ContainsColumnSet(const CJXQDFLR_StructureElement& element) {
  // Looks at direct children only, unlike SubtreeHasColumnSet, which goes on through groups.
  return std::ranges::any_of(Children(element), [](const auto* child) { return child->Is(kColumnSet); });
}

// Through plain groups. One that holds content of its own ends the search.
bool SubtreeHasColumnSet(const CJXQDFLR_StructureElement& element) {
  std::vector<const CJXQDFLR_StructureElement*> queue{&element};
  // Goes by index because the insert below may move the storage of the queue, which would break
  // iterators. `at` refers to the element and not to its slot, so it stays valid.
  for (size_t next = 0; next < queue.size(); ++next) {
    const CJXQDFLR_StructureElement& at = *queue[next];
    if (at.Is(kColumnSet)) return true;
    // Other types are passed over without looking inside them.
    if (!at.Is(kGroup)) continue;
    // Ends the whole search and not just this branch, even if groups still wait in the queue. A
    // set found earlier, level by level, has already won.
    if (!Content(at).empty()) return false;
    queue.insert(queue.end(), Children(at).begin(), Children(at).end());
  }
  return false;
}

bool FillsPageWithColumnsOfItsOwn(JudgedSet& judged) {
  const TextColumns& columns = judged.columns();
  // One and the same column means there is no second one of another size to compare it with.
  if (columns.largest == columns.smallest) return false;
  // `page` is the section level above the column here, not the page of the judged set.
  const CJXQDFLR_Rect page = BoxOf(*ClimbToSectionLevel(*columns.largest)), box = BoxOf(*columns.largest);
  return box.Area() > 0.6f * page.Area() && box.Width() > 0.8f * page.Width() &&
         box.Height() > 0.8f * page.Height() && SubtreeHasColumnSet(*columns.largest);
}

bool StandsBesideTinyColumn(JudgedSet& judged) {
  const TextColumns& columns = judged.columns();
  const CJXQDFLR_Rect large = BoxOf(*columns.largest), small = BoxOf(*columns.smallest);
  // Both sides must be over four times as long: 400 by 600 beside 80 by 100 is a hit, but beside
  // 80 by 600 it is not, so a narrow column of full height is kept.
  return columns.count == 2 && large.Width() > 4 * small.Width() && large.Height() > 4 * small.Height();
}

// The page is this set alone, and its widest column is a stack of sets.
bool IsOnlyFrameOfInnerSets(JudgedSet& judged) {
  const TextColumns& columns = judged.columns();
  if (columns.largest == columns.smallest) return false;
  const CJXQDFLR_StructureElement* section = ClimbToSectionLevel(*columns.largest);
  const Axis along_lines = ColumnFrame(GetColumnWritingMode(judged.page)).LineAxis();
  const float width = Along(BoxOf(*columns.largest), along_lines).Length();
  // In a section 500 wide the column must be wider than 330. Its children must also be numbered
  // without columns, which makes them a stack.
  if (!(width > 0.66f * Along(BoxOf(*section), along_lines).Length()) ||
      !ChildrenAllLackColumnSpan(*columns.largest)) {
    return false;
  }
  const CJXQDFLR_StructureElement* below = &judged.set;
  // Climbs from the set to the section. Every group between them must have the part just climbed
  // from as its only block, or something else shares the page.
  for (const CJXQDFLR_StructureElement* at = below->GetOwner(); at; below = at, at = at->GetOwner()) {
    // Tested before the sole block test, so the section itself need not be such a group. If the
    // climb never meets it, the answer is no.
    if (at == section) return ContainsColumnSet(*columns.largest);
    if (GetCellSoleBlock(*at) != below) return false;
  }
  return false;
}

// The last three are for sets with two columns of text.
constexpr Rule<bool(JudgedSet&)> kReasonsAgainstColumns[] = {
    {"columns in a header, a table or text of another direction", IsInHeaderTableOrOtherDirection},
    {"columns read unlike the page", IsReadUnlikePage},
    {"columns under other content", LiesUnderOtherContent},
    {"columns on a small ground", LiesOnSmallGround},
    {"inner columns with uneven lines", IsNestedWithUnevenLines},
    {"columns on a drawing", LiesOnDrawing},
    {"small inner columns in a row", HasSmallColumnsInARow},
    {"no two columns of text", HasNoTwoColumnsOfText},
    {"a column that fills the page with columns of its own", FillsPageWithColumnsOfItsOwn},
    {"a tiny second column", StandsBesideTinyColumn},
    {"only a frame of inner columns", IsOnlyFrameOfInnerSets},
};

}  // namespace

Visit StepVerifyColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  CJXQDFLR_StructureElement& page = *context.result_root;
  // Done on the visit to the page itself. The ratings of columns get the page as their last
  // argument; the page gets null.
  if (&element == &page) work.ratings.RateColumnFiller(page, GetColumnWritingMode(page), nullptr);
  if (!element.Is(kColumnSet)) return Visit::kDescend;

  NoteSubject(context, element);
  JudgedSet judged(element, page, work.ratings);
  // False sets are only collected here, so this step does not change the tree it is being called
  // on.
  if (AnyOf(context, kReasonsAgainstColumns, judged)) work.false_sets.push_back(&element);
  // Goes on into a false set too, so sets inside it are judged on their own.
  return Visit::kDescend;
}

}  // namespace layout
