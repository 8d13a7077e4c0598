/*
 * Turns the numbered children of a section into one line a row. Gaps in the row numbers are closed
 * first, then children that mix text and graphics are cut, sorted into rows and put in reading
 * order. Mostly Mongolian sections written from right to left are reordered after that. The lines
 * replace the section's children; what had no row goes beside the section or, failing that, after
 * the lines. Graphic and formula pieces get their final form last.
 */
#include "layout/processors/separate/line_recognizer.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/processors/separate/mixed_spans.h"
#include "layout/processors/separate/row_numbers.h"
#include "layout/processors/separate/wrapping.h"

namespace layout {
namespace {

// Just over half, so an even split is not enough: 1 of 2 fails against 1.02, 2 of 3 passes against
// 1.53.
constexpr float kMostOfText = 0.51f;

// ---- Row numbers

bool IsNumberedWithGaps(const StructureList& elements) {
  CJXQDFLR_IntRangeSet rows;
  for (const CJXQDFLR_StructureElement* element : elements) rows.Insert(RowsOf(*element));
  return !rows.IsEmpty() && (rows.Count() > 1 || rows.Front().begin != 0);
}

// Rows 3, 3 and 7 become 0, 0 and 1. A first row 1 stays: it leaves an empty line.
void CloseGaps(StructureList& elements) {
  std::ranges::stable_sort(elements,
                           [](const auto* a, const auto* b) { return RowsOf(*a).Less(RowsOf(*b)); });
  int shift = 0, row = 0, rows_so_far = 0;
  bool is_first = true;
  for (CJXQDFLR_StructureElement* element : elements) {
    if (!RowsOf(*element).IsValid()) continue;
    CJXQDFLR_IntRange& rows = element->FindAttr(attr::kRowColSpan)->rows;
    // How far this start lies beyond the row reached. For 3, 3, 7: the first is 3 ahead, so the
    // shift is -3; the second is 0 ahead; the third is 4 ahead, so the shift drops to -6 and it
    // lands on 1.
    const int ahead = rows.begin + shift - row;
    if (ahead > 1 || (is_first && ahead < 0)) shift += (is_first ? 0 : 1) - ahead;
    is_first = false;
    rows.begin += shift;
    rows.end += shift;
    rows_so_far = std::max(rows_so_far, rows.end);
    if (rows.begin > row || rows.end <= row) row = std::max(rows_so_far - 1, 0);
  }
}

// ---- Mongolian

bool IsMongolianLine(const CJXQDFLR_StructureElement& line) {
  ElementList texts;
  for (const CJXQDFLR_StructureElement* span : Children(line)) {
    if (!span->Is(StructureType::kSpan)) continue;
    const ElementList content = GetContentElementsDeep(*span);
    texts.insert(texts.end(), content.begin(), content.end());
  }
  const auto count = std::ranges::count_if(texts, [](auto* text) { return IsMostlyMongolianElement(*text); });
  return static_cast<float>(count) > kMostOfText * static_cast<float>(texts.size());
}

// Its vertical lines follow each other from left to right; they were numbered from the right.
void ReorderMongolianLines(CJXQDFLR_StructureElement& section, StructureList& lines) {
  const BlockOrientation orientation(section.GetOrientation().GetRotation(),
                                     WritingDirection::kVerticalLeftToRight);
  // Set on the section itself, since the caller reads its orientation again when it stores the
  // lines.
  section.GetContents().SetOrientation(orientation);

  std::optional<ElementRectRotation> slant;
  if (const int angle = section.GetAttr(attr::kRotation, -1); angle > 0) {
    slant = ElementRectRotation{angle, BoxOf(section).Center()};
  }
  SortElementsByOrientation(lines, ReadingFrame(orientation, slant), kHead);

  CJXQDFLR_IntRange all;
  for (const CJXQDFLR_StructureElement* line : lines) all.Union(RowsOf(*line));
  int next = all.begin;
  for (CJXQDFLR_StructureElement* line : lines) {
    const int height = RowsOf(*line).IsValid() ? RowsOf(*line).Length() : 0;
    if (height == 0) continue;
    // Lines keep their height and follow on from the lowest row: heights 2 and 1 from row 0 become
    // 0 to 2 and 2 to 3.
    line->FindAttr(attr::kRowColSpan)->rows = {next, next + height};
    next += height;
  }
}

}  // namespace

bool CJXQDFLR_LineRecognizer::Recognize(CJXQDFLR_StructureElement& section) {
  if (!section.Is(StructureType::kSection) || section.IsLeaf()) return false;
  StructureList numbered, others;
  for (CJXQDFLR_StructureElement* child : Children(section)) {
    if (child->Is(StructureType::kLine)) return false;  // recognised already
    (child->HasAttr(attr::kRowColSpan) ? numbered : others).push_back(child);
  }
  // Before counting, so that 3, 3, 7 makes two lines rather than eight.
  if (IsNumberedWithGaps(numbered)) CloseGaps(numbered);
  const int row_count = CountRows(numbered);
  if (row_count == 0) return false;

  StructureList lines = MakeLines(section, numbered, row_count);
  // MakeLines has taken the rest out, so `numbered` now holds just the pieces that lie in no row.
  others.insert(others.end(), numbered.begin(), numbered.end());
  const auto mongolian = std::ranges::count_if(lines, [](auto* line) { return IsMongolianLine(*line); });
  if (section.GetOrientation().GetWritingDirection() == WritingDirection::kVerticalRightToLeft &&
      static_cast<float>(mongolian) > kMostOfText * static_cast<float>(lines.size())) {
    ReorderMongolianLines(section, lines);
  }

  section.GetContents().SetStructureChildren(lines, ContentsKind::kFlow, section.GetOrientation());
  if (!others.empty()) {
    if (CJXQDFLR_StructureElement* wrapper = WrapWith(section, others)) {
      if (section.HasAttr(attr::kLRMode)) wrapper->SetAttr(attr::kLRMode, section.GetAttr(attr::kLRMode));
    } else {
      ChildEdit edit(section);
      edit.items.insert(edit.items.end(), others.begin(), others.end());
    }
  }
  // Marking needs a formula to be one element still; unwrapping puts its parts in its place. A
  // piece that gets marked is no kFormula any more and stays wrapped.
  MarkGraphicSpans(lines);
  UnwrapFormulas(lines);
  return true;
}

// Those that lie in no row are left in `numbered`.
StructureList CJXQDFLR_LineRecognizer::MakeLines(CJXQDFLR_StructureElement& section, StructureList& numbered,
                                                 int row_count) {
  StructureList pieces;
  for (CJXQDFLR_StructureElement* child : numbered) {
    const StructureList split = SplitMixedChild(*child);
    pieces.insert(pieces.end(), split.begin(), split.end());
  }
  numbered = std::move(pieces);

  const ReadingFrame frame(section.GetOrientation());
  StructureList lines;
  for (StructureList& members : TakeRows(numbered, row_count)) {
    // The rows move up from the members to the line: a member over rows 0 to 3 makes its line span
    // 0 to 3. A row without members still gets a line, with an empty span.
    CellSpan span;
    for (CJXQDFLR_StructureElement* member : members) {
      span.rows.Union(RowsOf(*member));
      member->RemoveAttr(attr::kRowColSpan);
    }
    SortElementsByOrientation(members, frame, kLineStart);
    lines.push_back(&NewGroup(context_, StructureType::kLine, std::move(members), ContentsKind::kFlow,
                              section.GetOrientation()));
    lines.back()->SetAttr(attr::kRowColSpan, span);
  }
  return lines;
}

}  // namespace layout
