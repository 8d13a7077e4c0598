// Labels beside their texts, as on forms:
//
//   Name       one or several lines
//              of text
//   Address    and so on
//
// Where that is no table, each label is read before its text.

#include <algorithm>

#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

// An empty section is refused on its own, because all_of accepts a list without members.
bool IsBlockOfLines(const CJXQDFLR_StructureElement& column) {
  return column.Is(StructureType::kSection) && !Children(column).empty() &&
         std::ranges::all_of(Children(column),
                             [](const auto* line) { return line->Is(StructureType::kLine); });
}

CJXQDFLR_FloatRange HeightOf(const CJXQDFLR_StructureElement& line) {
  return BoxOf(line, Measure::kFontClipped).Vertical();
}

// Positive where next stands lower, since vertical positions grow upwards here.
float StepDown(const CJXQDFLR_StructureElement& line, const CJXQDFLR_StructureElement& next) {
  return HeightOf(line).Center() - HeightOf(next).Center();
}

// Starts a new text wherever a step down is more than 1.3 times the smallest one. Centres at 700,
// 688, 664 and 652 give steps of 12, 24 and 12, so the limit is 15.6 and the cut falls between 688
// and 664. Lines at even steps stay one text.
std::vector<StructureList> SplitAtLargerSteps(const StructureList& lines) {
  constexpr float kLarger = 1.3f;
  float least = std::numeric_limits<float>::max();
  for (size_t i = 1; i < lines.size(); ++i) least = std::min(least, StepDown(*lines[i - 1], *lines[i]));
  return SplitWhere(lines, [least](const auto* line, const auto* next) {
    return StepDown(*line, *next) > kLarger * least;
  });
}

// Two labels at the same height fail as well, as their rows could not be stacked.
bool RunsDownwards(const StructureList& lines) {
  return std::ranges::adjacent_find(lines, [](const auto* line, const auto* next) {
           return StepDown(*line, *next) <= 0;
         }) == lines.end();
}

// The text reaches from the bottom of its last line to the top of its first. With a text from 664
// to 700, a label centred at 694 stands beside it, and one centred at 660 does not.
bool StandsBeside(const CJXQDFLR_StructureElement& label, const StructureList& text) {
  const float middle = HeightOf(label).Center();
  return HeightOf(*text.back()).lo < middle && middle < HeightOf(*text.front()).hi;
}

// A part of the column that has its place and look.
CJXQDFLR_StructureElement& PartOf(const CJXQDFLR_StructureElement& column, StructureList lines) {
  // Numbered first, because the list is moved into the new group below.
  NumberRows(lines);
  CJXQDFLR_StructureElement& part =
      NewGroup(column.GetRecognizeContext(), StructureType::kSection, std::move(lines),
               column.GetContentsKind(), column.GetOrientation());
  part.CopyAttrsFrom(column);
  return part;
}

}  // namespace

Visit StepReadLabelsWithTheirTexts(CJXQDFLR_StructureElement& element, ColumnWork&) {
  const StructureSpan columns = Children(element);
  if (!element.Is(StructureType::kColumnSet) || columns.size() != 2 || !IsBlockOfLines(*columns[0]) ||
      !IsBlockOfLines(*columns[1]) || GetColumnWritingMode(element) != WritingDirection::kLeftToRight)
    return Visit::kDescend;

  CJXQDFLR_StructureElement &label_column = *columns[0], &text_column = *columns[1];
  // Copied, since the columns give up their children before the rows are built from these lists.
  const StructureList labels(Children(label_column).begin(), Children(label_column).end());
  const std::vector<StructureList> texts =
      SplitAtLargerSteps({Children(text_column).begin(), Children(text_column).end()});
  // Nothing has been changed up to here, so a refusal leaves the tree as it was. Labels and texts
  // are paired by position, and equal also fails when their numbers differ: three labels beside
  // two texts are left alone.
  if (labels.size() < 2 || !RunsDownwards(labels) ||
      !std::ranges::equal(labels, texts, [](const auto* label, const StructureList& text) {
        return StandsBeside(*label, text);
      }))
    return Visit::kDescend;

  CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  TakeChildren(label_column);
  TakeChildren(text_column);
  StructureList rows;
  for (size_t i = 0; i < labels.size(); ++i) {
    rows.push_back(&NewGroup(context, StructureType::kColumnSet,
                             {&PartOf(label_column, {labels[i]}), &PartOf(text_column, texts[i])},
                             ContentsKind::kSideBySide, element.GetOrientation()));
  }
  NumberRows(rows);
  // The old columns go last, because PartOf still reads their attributes, contents kind and
  // orientation for each row. By now they hold no lines, which have moved into the rows.
  DestroyDetachedElements(TakeChildren(element));
  element.SetType(StructureType::kGroup);
  element.GetContents().SetStructureChildren(std::move(rows), ContentsKind::kStacked,
                                             element.GetOrientation());
  NoteSubject(context, element);
  NoteDecision(context, "labels beside their texts");
  return Visit::kSkip;
}

}  // namespace layout
