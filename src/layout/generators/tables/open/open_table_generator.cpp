#include "layout/generators/tables/open/open_table_generator.h"

#include "layout/elements/element_access.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/cells/frame_borders.h"
#include "layout/generators/tables/open/open_table.h"

namespace layout {
namespace {

// The lite edition knows no tables without any rule.
std::optional<OpenTable> FindTable(const Attempt& attempt) {
  constexpr Editions kNeedsNoRule = kFullOnly;
  std::optional<OpenTable> table = FindOpenTable(attempt.elements());
  return table && (table->IsRuled() || table->has_column_rules || kNeedsNoRule[attempt.edition()])
             ? table
             : std::nullopt;
}

// The index of the cell whose text holds the word.
int FindCell(const OpenTable& table, const CJXQDFLR_Rect& word) {
  const CJXQDFLR_FloatRange height = word.Vertical(), extent = word.Horizontal();
  int nearest = 0;
  float least = std::numeric_limits<float>::max();
  for (int i = 0; i < std::ssize(table.cells); ++i) {
    const OpenTable::Cell& cell = table.cells[i];
    const CJXQDFLR_FloatRange row{table.rows[cell.row + 1], table.rows[cell.row]};
    const float beside = std::max({cell.extent.lo - extent.Center(), extent.Center() - cell.extent.hi, 0.0f}),
                above = std::max({row.lo - height.Center(), height.Center() - row.hi, 0.0f});
    if (beside + above < least) {
      least = beside + above;
      nearest = i;
    }
  }
  return nearest;
}

// Shares the texts out among the cells. One that runs through several is cut between words.
std::vector<ElementList> FillCells(const OpenTable& table, CJXQDFLR_StructureElement& section) {
  struct Piece {
    int begin, cell;
  };
  std::vector<ElementList> cells(table.cells.size());
  ElementList content;
  for (CJXQDFLR_ContentElement* element : Content(section)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) {
      content.push_back(element);
      continue;
    }
    std::vector<Piece> pieces;
    for (const MeasuredWord& word :
         MeasuredWords(MeasuredChars(*text), GetElementFontSize(*text).value_or(0))) {
      const int cell = FindCell(table, word.box);
      if (pieces.empty() || pieces.back().cell != cell) pieces.push_back({word.first.index, cell});
    }
    for (size_t i = 0; i < pieces.size(); ++i) {
      if (i > 0) text = &text->SplitOffTail(pieces[i].begin);
      content.push_back(text);
      cells[pieces[i].cell].push_back(text);
    }
  }
  StoreChildren(section, std::move(content));
  return cells;
}

// The rule below the titles. Returns how it looks as the border of the cells beside it.
Borders AddRule(CJXQDFLR_SectRecipe& recipe, ElementSpan elements) {
  constexpr PerSide<BorderStyle> kNone{BorderStyle::kHidden, BorderStyle::kHidden, BorderStyle::kHidden,
                                       BorderStyle::kHidden};
  ElementList rules;
  std::ranges::copy_if(elements, std::back_inserter(rules),
                       [](const CJXQDFLR_ContentElement* element) { return !element->IsText(); });
  if (rules.empty()) return Borders::WithStyles(kNone);
  if (const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe, rules)) {
    layer->type = StructureType::kRulings;
    layer->keep = false;
    recipe.layers.push_back(layer);
  }
  Borders look = Borders::WithStyles(kNone);
  const CJXQDFLR_ContentElement& rule = *rules.front();
  for (const Side side : {Side::Top, Side::Bottom}) {
    look.colors[side] = GetRulingColor(rule).value_or(kOpaqueBlack);
    look.widths[side] = MeasureRulingWidth(rule, BoxOf(rule)).value_or(kNaN);
    look.styles[side] = MeasureRulingStyle(rule);
  }
  return look;
}

void AddCell(CJXQDFLR_SectRecipe& recipe, const OpenTable& table, int row, CJXQDFLR_IntRange columns,
             ElementSpan content, Borders borders) {
  LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe, content);
  if (!layer) {
    layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(&recipe);
    layer->keep = false;
  }
  layer->type = StructureType::kTableCell;
  layer->aux_rect = {table.columns[columns.begin], table.columns[columns.end], table.rows[row + 1],
                     table.rows[row]};
  layer->attributes.SetAttr(attr::kRowColSpan, {CJXQDFLR_IntRange::At(row), columns});
  if (row != table.ruled_row) borders.styles[Side::Top] = BorderStyle::kHidden;
  if (row + 1 != table.ruled_row) borders.styles[Side::Bottom] = BorderStyle::kHidden;
  WriteBorders(borders, layer->attributes);
  recipe.layers.push_back(std::move(layer));
}

}  // namespace

bool OpenTableGenerator::Run(Attempt& attempt) {
  const ElementSpan elements = attempt.elements();
  const std::optional<OpenTable> table = FindTable(attempt);
  if (!table) return false;
  const std::optional<StackedParts> parts = FindStackedParts(elements, table->Box());
  if (!parts || !parts->IsOnePart()) return false;
  const std::vector<ElementList> texts = FillCells(*table, attempt.section);
  const Borders rule = AddRule(attempt.recipe, elements);
  const int columns = static_cast<int>(table->columns.size()) - 1;
  size_t next = 0;
  for (int row = 0; row + 1 < std::ssize(table->rows); ++row) {
    for (int column = 0; column < columns;) {
      const bool has_text =
          next < texts.size() && table->cells[next].row == row && table->cells[next].columns.begin == column;
      const CJXQDFLR_IntRange covered = has_text ? table->cells[next].columns : CJXQDFLR_IntRange::At(column);
      AddCell(attempt.recipe, *table, row, covered, has_text ? ElementSpan(texts[next]) : ElementSpan(),
              rule);
      next += has_text;
      column = covered.end;
    }
  }
  attempt.recipe.type = StructureType::kTable;
  attempt.recipe.contents_kind = ContentsKind::kStacked;
  return true;
}

bool OpenTableCut::Run(Attempt& attempt) {
  const std::optional<OpenTable> table = FindTable(attempt);
  if (!table) return false;
  const std::optional<StackedParts> parts = FindStackedParts(attempt.elements(), table->Box());
  return parts && !parts->IsOnePart() && SplitIntoStack(attempt, *parts);
}

}  // namespace layout
