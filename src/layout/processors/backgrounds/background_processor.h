#pragma once

#include <map>
#include <optional>
#include <vector>

#include "layout/processors/backgrounds/painting_order.h"
#include "layout/processors/backgrounds/panels.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_BackgroundProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  // Nothing moves in the tree while this step runs.
  std::map<const CJXQDFLR_StructureElement*, PanelPieces> panels;
};

// Tells the page, its sections, tables and cells which panel lies behind them, and its colour. Only
// attributes change.
class CJXQDFLR_BackgroundProcessor final : public Step<CJXQDFLR_BackgroundProcessorState> {
 private:
  struct ColoredCell {
    CJXQDFLR_StructureElement* cell;
    Argb color;
  };
  // What of a table lies on a panel.
  struct TableMatch {
    std::vector<ColoredCell> cells;
    StructureList cells_on_others;  // they already refer to a panel, of which no colour is known
    bool is_whole_table = false;
  };

  Status Run(IJXQDFLR_CallBack* callback) override;
  void WalkStructureTree(CJXQDFLR_StructureElement& element);

  const PanelPieces& PiecesOf(const CJXQDFLR_StructureElement& panel);
  bool Link(CJXQDFLR_StructureElement& element, const Panel& panel);

  // Looks for the panel of the page, or of a cell, below the element. Returns its colour, which may be 0, if
  // there is one.
  std::optional<Argb> FindElementBackground(CJXQDFLR_StructureElement& element);
  std::optional<Argb> LinkToOwnPanel(CJXQDFLR_StructureElement& element, const Panel& panel);
  void FindSiblingBackground(CJXQDFLR_StructureElement& section);

  // ---- Tables

  void ProcessTableBackground(CJXQDFLR_StructureElement& table);
  void ProcessTableCellBackgrounds(const CJXQDFLR_StructureElement& table);
  // A panel without colour is asked for one cell by cell.
  std::optional<TableMatch> MatchTableCellsToBackground(const CJXQDFLR_StructureElement& table,
                                                        const Panel& panel);
  void LinkCells(const TableMatch& match, CJXQDFLR_StructureElement& panel);
};

}  // namespace layout
