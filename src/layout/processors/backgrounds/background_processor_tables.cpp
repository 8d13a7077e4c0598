// Finds the panels that lie behind tables and their cells.

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/backgrounds/background_processor.h"
#include "layout/processors/backgrounds/coverage_agreement.h"

namespace layout {
namespace {

// The cells of all rows; nothing when a row is empty or holds anything else.
std::optional<StructureList> CellsOfRows(const CJXQDFLR_StructureElement& table) {
  StructureList cells;
  for (const CJXQDFLR_StructureElement* row : Children(table)) {
    // Children that are not rows are passed over, so a table without rows gives an empty list,
    // which the caller treats like no list at all.
    if (!row->Is(StructureType::kTableRow)) continue;
    const StructureSpan own = Children(*row);
    // The check for an empty row is needed because all_of holds for an empty span. One misfit
    // drops the whole table, as the matching compares its counts with the number of all cells.
    if (own.empty() || !std::ranges::all_of(own, [](const auto* cell) { return IsTableCell(*cell); })) {
      return std::nullopt;
    }
    cells.insert(cells.end(), own.begin(), own.end());
  }
  return cells;
}

// Panels beside the table, and in the groups beside it.
std::vector<Panel> CollectTableBackgroundCandidates(const CJXQDFLR_StructureElement& table) {
  using enum StructureType;
  std::vector<Panel> candidates;
  const auto add_if_panel = [&](CJXQDFLR_StructureElement& element) {
    const CJXQDFLR_Rect box = BoxOf(element);
    // A decoration comes in with colour 0, which makes the matching work out a colour for each
    // cell. It can therefore serve single cells, but not the table as a whole.
    if (element.Is(kDecoration)) {
      candidates.push_back({&element, 0});
    } else if (IsBackgroundSection(element, box)) {
      candidates.push_back(PanelWithColor(element, box));
    } else {
      return false;
    }
    return true;
  };
  const auto holds_content = [](const CJXQDFLR_StructureElement& element) {
    return element.Is(kFrame) || element.Is(kTable) || element.Is(kSection);
  };

  const CJXQDFLR_StructureElement* const parent = table.GetOwner();
  if (!parent) return {};
  const CJXQDFLR_Rect box = BoxOf(table);
  for (CJXQDFLR_StructureElement* sibling : Children(*parent)) {
    // add_if_panel has to stay last, because it adds to the candidates while it tests. A sibling
    // it takes is not searched further. One that gets past all the tests without being a panel has
    // its children tried below, whether or not they meet the table themselves.
    if (sibling == &table || sibling->Is(kArtifacts) || holds_content(*sibling) ||
        !BoxOf(*sibling).Intersects(box) || IsKnownAbove(*parent, *sibling) || add_if_panel(*sibling)) {
      continue;
    }
    for (CJXQDFLR_StructureElement* child : Children(*sibling)) {
      if (!holds_content(*child)) add_if_panel(*child);
    }
  }
  return candidates;
}

// Whether all that is painted of the text has about that colour.
bool TextColorMatches(const CJXQDFLR_ContentElement& text, Argb color) {
  const std::optional<Argb> fill = GetTextFillColor(*text.link()), stroke = GetTextStrokeColor(*text.link());
  const auto matches = [&](std::optional<Argb> own) { return !own || !ColorsDiffer(*own, color); };
  // A colour that is not painted does not count against the match, but one of the two must exist:
  // a yellow fill without a stroke matches a yellow panel, a yellow fill with a black stroke does
  // not.
  return (fill || stroke) && matches(fill) && matches(stroke);
}

// Text in the panel's own colour could only be read where it reaches beyond the panel, so it stands on none.
bool HasTextInPanelColor(ElementSpan texts, const CJXQDFLR_Rect& panel, Argb color) {
  return std::ranges::any_of(texts, [&](const CJXQDFLR_ContentElement* text) {
    return !panel.Contains(BoxOf(*text)) && TextColorMatches(*text, color);
  });
}

// Whether the pieces fill most of the cell, both by their extent and by their areas.
bool PiecesFillCell(ElementSpan pieces, const CJXQDFLR_Rect& cell) {
  constexpr float kMostOfCell = 0.8f;
  CJXQDFLR_Rect extent;
  float area = 0;
  for (const CJXQDFLR_ContentElement* piece : pieces) {
    const CJXQDFLR_Rect common = BoxOf(*piece).Intersection(cell);
    if (common.IsInvalid()) continue;
    extent.Union(common);
    area += common.Area();
  }
  const float least = kMostOfCell * cell.Area();
  // Each test catches what the other lets through. For a cell of 100 by 40 the least is 3200: two
  // strips of 100 by 4 at its top and bottom have an extent of 4000 but an area of 800, while
  // three stacked pieces of 40 by 40 have an area of 4800 but an extent of 1600.
  return extent.Area() >= least && area >= least;
}

// The colour that most of a gradient has; 0 when none dominates.
Argb DominantColor(ElementSpan pieces, const CJXQDFLR_Rect& rect) {
  constexpr double kDominant = 0.72;
  ColorCounts counts;
  // Only the counts are wanted from this call, so the colour it returns is dropped.
  GetElementsColorByRendering(pieces, rect, /*test_edges=*/false, {.cluster_counts = &counts});
  const auto most = std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; });
  int64_t total = 0;
  for (const auto& [color, count] : counts) total += count;
  // With 80 of 100 counts a colour wins, with 70 it does not. Without any counts, max_element
  // returns the end and the result is 0.
  return most != counts.end() && most->second > kDominant * static_cast<double>(total) ? most->first : 0;
}

ElementList TextsIn(const CJXQDFLR_StructureElement& cell) {
  ElementList texts = GetContentElementsDeep(cell);
  std::erase_if(texts, [](const CJXQDFLR_ContentElement* element) { return !element->IsText(); });
  return texts;
}

}  // namespace

// Gathers the cells that lie on the panel, each with its colour, and then demands that together
// they cover about the same ground as the panel, first by their boxes and then pixel by pixel. It
// changes no attributes; the caller acts on the match.
std::optional<CJXQDFLR_BackgroundProcessor::TableMatch>
CJXQDFLR_BackgroundProcessor::MatchTableCellsToBackground(const CJXQDFLR_StructureElement& table,
                                                          const Panel& panel) {
  constexpr float kMostOfCell = 0.85f, kNearlyAll = 0.9f;
  constexpr size_t kMaxGradientCells = 2;
  const std::optional<StructureList> cells = CellsOfRows(table);
  if (!cells || cells->empty()) return std::nullopt;

  const PanelPieces& pieces = PiecesOf(*panel.element);
  const CJXQDFLR_Rect ground = BoxOf(*panel.element);
  const bool has_gradient = std::ranges::any_of(pieces.all(), &CJXQDFLR_ContentElement::IsShading);
  TableMatch match;
  // Without a colour of its own the panel has none to give to the table, so only its cells can be
  // linked.
  match.is_whole_table = panel.color != 0;
  std::vector<ColoredCell> gradient_cells;
  std::vector<CJXQDFLR_Rect> matched_boxes;
  CJXQDFLR_Rect matched;
  ElementList matched_texts;

  for (CJXQDFLR_StructureElement* cell : *cells) {
    const CJXQDFLR_Rect box = BoxOf(*cell);
    // A cell off the panel rules out the whole table but not the others: a panel behind the first
    // of two rows still matches the cells of that row.
    if (!ground.NearlyContains(box, kMostOfCell)) {
      match.is_whole_table = false;
      continue;
    }
    const ElementList behind = pieces.Meeting(box);
    if (!PiecesFillCell(behind, box)) continue;
    if (const std::optional<Argb> own = FindElementBackground(*cell)) {
      // A cell that already has a colour behind it is left alone. One whose background has colour
      // 0 is still tried, and noted so that the caller can remove its old link.
      if (*own != 0) continue;
      match.cells_on_others.push_back(cell);
    }

    const ElementList texts = TextsIn(*cell);
    Argb color = panel.color;
    if (color == 0) {
      // The colour is taken inside the borders, so that their ink does not mix with it.
      const CJXQDFLR_Rect inside = BoxInsideBorders(*cell);
      color = GetElementsColorByRendering(behind, inside, /*test_edges=*/false).value_or(0);
      if (color == 0) {
        const Argb dominant = has_gradient ? DominantColor(behind, inside) : 0;
        // Gradient cells are kept apart and do not count towards the matched area; they are only
        // added at the end.
        if (dominant != 0) gradient_cells.push_back({cell, dominant});
        continue;
      }
    }
    if (HasTextInPanelColor(texts, ground, color)) {
      match.is_whole_table = false;
      continue;
    }
    match.cells.push_back({cell, color});
    matched_boxes.push_back(box);
    matched.Union(box);
    matched_texts.insert(matched_texts.end(), texts.begin(), texts.end());
  }

  // Both directions are needed: the first fails when the panel reaches far beyond the matched
  // cells, the second when the cells reach beyond the panel.
  if (!matched.NearlyContains(ground, kNearlyAll) || !ground.NearlyContains(matched, kNearlyAll)) {
    return std::nullopt;
  }
  // The text size sets the size of the pixels. If no mean can be found, it is 0, for which the
  // raster check finds no agreement.
  const float pixel = matched_texts.empty() ? kDefaultFontSize : MeanFontSize(matched_texts).value_or(0);
  if (!RasterCoverageAgrees(matched_boxes, BoxesOf(pieces.all()), {matched.United(ground), pixel})) {
    return std::nullopt;
  }
  // One or two cells with a gradient may complete the table.
  if (gradient_cells.size() <= kMaxGradientCells &&
      gradient_cells.size() + match.cells.size() == cells->size()) {
    // In a table of four cells, three matched and one with a gradient make 3 + 1 = 4, so the
    // gradient cell joins. With only two matched, 2 + 1 falls short and it is left out.
    match.cells.insert(match.cells.end(), gradient_cells.begin(), gradient_cells.end());
  }
  return match;
}

void CJXQDFLR_BackgroundProcessor::LinkCells(const TableMatch& match, CJXQDFLR_StructureElement& panel) {
  for (const auto& [cell, color] : match.cells) {
    // The colour is written only when the link was made, so a refused cell does not get a colour
    // from this panel.
    if (Link(*cell, {&panel, color})) SetBackgroundColorAttr(*cell, color);
  }
  ClearSiblingBackgroundRef(panel);
}

void CJXQDFLR_BackgroundProcessor::ProcessTableBackground(CJXQDFLR_StructureElement& table) {
  // GetBackgroundOf may lend the link of the parent to a table that nearly fills it. A panel
  // without a colour is matched cell by cell instead.
  if (const std::optional<Panel> known = GetBackgroundOf(table)) {
    if (known->color != 0) {
      SetBackgroundColorAttr(table, known->color);
      ProcessTableCellBackgrounds(table);
    } else if (const std::optional<TableMatch> match = MatchTableCellsToBackground(table, *known)) {
      LinkCells(*match, *known->element);
    }
  }

  for (const Panel& panel : CollectTableBackgroundCandidates(table)) {
    const std::optional<TableMatch> match = MatchTableCellsToBackground(table, panel);
    if (!match) continue;
    if (match->is_whole_table) {
      if (Link(table, panel)) SetBackgroundColorAttr(table, panel.color);
      continue;
    }
    // The old links go first, so that LinkCells starts from cells without a background reference.
    for (CJXQDFLR_StructureElement* cell : match->cells_on_others) cell->RemoveAttr(attr::kBackgroundRef);
    LinkCells(*match, *panel.element);
    panel.element->SetAttr(attr::kBackgroundMark, 1);
  }
  ProcessTableCellBackgrounds(table);
}

void CJXQDFLR_BackgroundProcessor::ProcessTableCellBackgrounds(const CJXQDFLR_StructureElement& table) {
  const PanelFit fit = context().options.reduced_analysis ? PanelFit::kBySize : PanelFit::kNineTenths;
  for (const CJXQDFLR_StructureElement* row : Children(table)) {
    if (!row->Is(StructureType::kTableRow)) continue;
    // An empty row ends the pass for the rows after it too; cells of earlier rows keep what they
    // were given.
    if (Children(*row).empty()) return;
    for (CJXQDFLR_StructureElement* cell : Children(*row)) {
      // Cells that were linked by the matching keep their panel, so this pass only fills the gaps.
      if (GetBackgroundOf(*cell)) continue;
      const CJXQDFLR_Rect inside = BoxInsideBorders(*cell);
      for (CJXQDFLR_StructureElement* child : Children(*cell)) {
        // The child itself is tried with the chosen fit, then its own children with the default
        // one. The first panel found ends the search in this cell.
        CJXQDFLR_StructureElement* const panel =
            IsBackgroundSection(*child, inside, fit) ? child : FindBackgroundChild(*child, inside);
        if (!panel) continue;
        LinkToOwnPanel(*cell, PanelWithColor(*panel, inside));
        break;
      }
    }
  }
}

}  // namespace layout
