/*
 * Finds a fill colour for each cell, and then a colour, width and style for each of its sides. The
 * fills must be ready before the borders, because a ruling is compared with the fill of its cell
 * and of the neighbour. For one cell the nearby pieces are assigned to sides and measured as
 * samples, one sample is chosen per side, and the side colours are then harmonised together. Looks
 * of elements are kept from cell to cell, so a chooser gathers state while it serves its region.
 */
#include "layout/generators/tables/cells/cell_borders.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout {
namespace {

// An unfilled path and text give nothing, so a mere stroke cannot tint a cell.
std::optional<Argb> GetFillColor(const CJXQDFLR_ContentElement& element) {
  if (element.IsImage()) return GetElementColor(element);
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  return path && path->IsFilledPath() ? GetPathFillColor(*path->link()) : std::nullopt;
}

// The first element may be painted beneath all others.
Argb ColorOfGround(const TableRegion& region) {
  // Only a path can be the ground; an image in first place leaves it white.
  if (region.elements.empty() || !region.elements[0]->IsPath()) return kWhite;
  const std::span<const ElementMark> marks = region.marks.Of(*region.elements[0]);
  if (marks.empty() || marks[0].ink != InkClass::kGraphic) return kWhite;
  return GetFillColor(*region.elements[0]).value_or(kWhite);
}

}  // namespace

std::vector<Argb> ComputeCellFillColors(const TableRegion& region, std::span<const CellPlace> places) {
  constexpr float kNearlyAll = 0.9f;
  ElementList graphics;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (element->IsImage() || element->IsPath()) graphics.push_back(element);
  }
  // The grid hands back indices into graphics, so that list must keep its order from here on.
  const BoxGrid boxes(BoxesOf(graphics));
  std::vector<Argb> colors(places.size(), ColorOfGround(region));
  for (size_t i = 0; i < places.size(); ++i) {
    // Starts at the area of one pixel, so that specks do not colour a cell: with a pixel size of
    // 0.5, a graphic needs an area of at least 0.25.
    float largest = region.pixel_size() * region.pixel_size();
    for (const int index : boxes.Meeting(places[i].rect)) {
      const float area = boxes[index].Area();
      // Of two graphics with equal area the one visited later wins. The bar rises only once a
      // colour is found, so a large graphic without one does not shut out a smaller one.
      if (area < largest || !places[i].rect.NearlyContains(boxes[index], kNearlyAll)) continue;
      if (const std::optional<Argb> color = GetFillColor(*graphics[index])) {
        colors[i] = *color;
        largest = area;
      }
    }
  }
  return colors;
}

// ---- Borders

struct CellBorderChooser::Question {
  PixelRect pixels;  // of the cell
  CJXQDFLR_Rect rect;
  Argb fill;
  PerSide<Argb> neighbour_fills;
};

// Keeps a reference to the region and a view of the fills, so both must outlive the chooser.
CellBorderChooser::CellBorderChooser(const TableRegion& region, std::span<const Argb> fills)
    : region_(region),
      fills_(fills),
      finder_(region.cells),
      pieces_(region, ElementsOfLines(region.line_members)) {}

// Measures an element on first use only, since one ruling may border many cells. The returned
// reference stays valid while others are added, as an unordered_map does not move its entries.
const CellBorderChooser::Look& CellBorderChooser::LookOf(const BorderPiece& piece) {
  const auto [entry, is_new] = looks_.try_emplace(piece.element);
  if (is_new) {
    const CJXQDFLR_ContentElement& element = *piece.element;
    entry->second = {GetRulingColor(element).value_or(kOpaqueBlack), MeasureRulingStyle(element)};
    if (element.IsPath()) {
      // One that draws several borders is measured border by border.
      if (IsRuleOrDot(BoxOf(element))) entry->second.path_width = MeasureRulingWidth(element, BoxOf(element));
      entry->second.object_box = element.link()->GetBBox(Space::kPage);
    }
  }
  return entry->second;
}

// The extent runs along the side, so for Left it is vertical. A width measured for the whole path
// goes before one measured for this piece, and one point is assumed if neither is known. A path is
// given the box of its whole object, which later decides by area between samples of like length.
CellBorderChooser::BorderSample CellBorderChooser::Measure(const BorderPiece& piece, Side side) {
  constexpr float kUnknownWidth = 1;  // points
  const Look& look = LookOf(piece);
  const CJXQDFLR_Rect& rect = piece.place.rect;
  const std::optional<float> width =
      look.path_width ? look.path_width : MeasureRulingWidth(*piece.element, rect);
  return {piece.element->IsPath() ? look.object_box : rect, Along(rect, Other(AxisOf(side))), look.color,
          width.value_or(kUnknownWidth), look.style};
}

// Dots belong to a row if they can.
std::optional<Side> CellBorderChooser::SideOf(const BorderPiece& piece, const PixelRect& cell) const {
  const PixelRect& box = piece.place.box;
  const auto lies_in_row = [&] { return box.height == 1 && region_.rulings.HasLine(Axis::X, box.y); };
  // A wide piece may lie in a row. So may a square one if it is a path or text, or if it is one
  // pixel high on a known line.
  const bool may_be_in_row =
      box.width > box.height ||
      (box.width == box.height && (piece.element->IsPath() || piece.element->IsText() || lies_in_row()));
  if (may_be_in_row && box.y == cell.y) return Side::Top;
  // The far side may be off by one pixel: if the rows end at 40, a piece at 39, 40 or 41 is at the
  // bottom. Top and Left need an exact match.
  if (may_be_in_row && std::abs(cell.Rows().end - box.y) < 2) return Side::Bottom;
  if (box.width > box.height) return std::nullopt;
  if (box.x == cell.x) return Side::Left;
  if (std::abs(cell.Columns().end - box.x) < 2) return Side::Right;
  return std::nullopt;
}

SideColor CellBorderChooser::ChooseSample(const Samples& samples, const Question& question, Side side,
                                          Argb last_color, Borders& borders) const {
  constexpr int kManyPieces = 20;  // the line is drawn dot by dot
  constexpr float kNearlyAll = 0.9f, kShortShare = 0.05f, kShort = 0.5f;
  if (samples.empty()) {
    // Only the colour is set here. The width stays as the caller had it, which lets
    // ComputeCellBorders find the sides that still lack a ruling.
    borders.colors[side] = question.fill;
    return SideColor::kMissing;
  }
  const auto all_are = [&](Argb color) {
    return std::ranges::all_of(samples, [&](const BorderSample& sample) { return sample.color == color; });
  };
  // With a single colour on the whole side there is nothing better to prefer, so even the colour
  // of a fill may then be chosen.
  const bool has_one_color = all_are(samples[0].color);
  const CJXQDFLR_FloatRange border = Along(question.rect, Other(AxisOf(side)));
  const int line = side == Side::Left     ? question.pixels.x
                   : side == Side::Bottom ? question.pixels.Rows().end
                   : side == Side::Right  ? question.pixels.Columns().end
                                          : question.pixels.y;
  const float shortest = pieces_.CountOnLine(Other(AxisOf(side)), line) > kManyPieces ? 0 : 1;
  // Lengths that differ by less than this count as equal: 0.3 for a side of 6, but no more than
  // 0.5 for a side of 40.
  const float alike = std::min(kShortShare * border.Length(), kShort);

  float best_length = 0, best_area = 0;
  std::optional<Argb> first_color;
  bool is_chosen = false, colors_differ = false, last_was_fill = false;
  for (const BorderSample& sample : samples) {
    const float length = sample.extent.Intersection(border).Length();
    // Negated so that a length that is not a number is skipped as well.
    if (!(length >= shortest)) continue;
    if (!has_one_color && (sample.color == question.fill || sample.color == question.neighbour_fills[side])) {
      last_was_fill = sample.color == question.fill;
      continue;
    }
    if (!first_color) first_color = sample.color;
    colors_differ |= sample.color != *first_color;

    const float area = sample.rect.Intersection(question.rect).Area();
    // A longer sample must also match the side well or cover more than half of it. One of about
    // equal length replaces the choice if it continues the last colour or has more area in the
    // cell. That leaves best_length alone, so a series of slightly shorter samples cannot drift
    // away from the longest.
    if (length > best_length &&
        (FloatRangesOverlapByRatio(border, sample.extent, kNearlyAll) ||
         FloatRangesOverlapByRatio(sample.extent, border, kNearlyAll) || length > 0.5f * border.Length())) {
      best_length = length;
    } else if (!(length != 0 && std::fabs(length - best_length) < alike &&
                 (sample.color == last_color || area > best_area))) {
      continue;
    }
    best_area = area;
    borders.colors[side] = sample.color;
    borders.widths[side] = sample.width;
    borders.styles[side] = sample.style;
    is_chosen = true;
  }
  // Every sample that was long enough had the colour of a fill, the last one that of this cell.
  if (!first_color && last_was_fill) {
    borders.colors[side] = question.fill;
    return SideColor::kCertain;
  }
  if (!is_chosen) return SideColor::kMissing;
  return colors_differ ? SideColor::kUncertain : SideColor::kCertain;
}

void CellBorderChooser::ChooseBorderSides(std::span<const BorderPiece* const> pieces,
                                          const Question& question, Borders& borders) {
  PerSide<Samples> samples;
  for (const BorderPiece* piece : pieces) {
    if (const auto side = SideOf(*piece, question.pixels)) samples[*side].push_back(Measure(*piece, *side));
  }
  PerSide<SideColor> known;
  Argb last_color = kOpaqueBlack;
  for (const Side side : base::kSides) {
    known[side] = ChooseSample(samples[side], question, side, last_color, borders);
    constexpr Editions kRemembersFills = kFullOnly;
    // A side without samples was just given the fill as its colour. Unless the edition remembers
    // fills, this must not sway the choice for the next side.
    if (!samples[side].empty() || kRemembersFills[region_.edition()]) last_color = borders.colors[side];
  }
  HarmoniseSideColors(known, borders.widths, borders.colors);
}

Borders CellBorderChooser::ComputeCellBorders(int cell, const CellPlace& place) {
  Borders borders = Borders::WithStyles(place.styles);
  const CJXQDFLR_TableCell& own = region_.cells[cell];
  if (!HasBorderElements(region_, own)) return borders;

  // Cells and fills share one index, so the fills must cover all cells of the region.
  Question question{GetCellPixelRect(region_.rulings, own), place.rect, fills_[cell], {}};
  for (const Side side : base::kSides) {
    const int neighbour = finder_.FindNeighbour(own, side);
    question.neighbour_fills[side] = neighbour < 0 ? 0 : fills_[neighbour];
  }
  // Paths that frame something come second.
  const std::vector<const BorderPiece*> all = pieces_.Near(question.pixels);
  std::vector<const BorderPiece*> frames, plain;
  for (const BorderPiece* piece : all) {
    const CJXQDFLR_PathElement* path = AsPathElement(piece->element);
    const bool is_frame =
        path && path->GetPieceKind().value_or(PieceKind::kPlainFill) != PieceKind::kPlainFill;
    (is_frame ? frames : plain).push_back(piece);
  }
  ChooseBorderSides(plain.empty() ? all : plain, question, borders);

  const auto has_no_width = [&](Side side) { return std::isnan(borders.widths[side]); };
  if (frames.empty() || std::ranges::none_of(base::kSides, has_no_width)) return borders;
  Borders framed = Borders::WithStyles(kAllSolid);
  framed.colors = {};
  ChooseBorderSides(frames, question, framed);
  for (const Side side : base::kSides) {
    // Frames only fill in sides that have no width yet, and so never replace a plain ruling.
    if (!has_no_width(side) || std::isnan(framed.widths[side])) continue;
    borders.colors[side] = framed.colors[side];
    borders.widths[side] = framed.widths[side];
    borders.styles[side] = framed.styles[side];
  }
  return borders;
}

}  // namespace layout
