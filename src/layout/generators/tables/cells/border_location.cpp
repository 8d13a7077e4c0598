/*
 * Works out for each cell of a table region where its four borders run on the page and how they
 * look. LocateCellBorders runs Locate once per cell in the order of region.cells, then lets
 * guessed edges follow the cells beyond them, so the places and the flags for guessed sides must
 * share one index. Locate takes the first source that answers: recorded rulings where no element
 * draws the cell, then the dotted borders, then a measurement of the pieces near the cell. A side
 * that none of these finds falls back to the cell's box on the page.
 */
#include "layout/generators/tables/cells/border_location.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/generators/tables/cells/border_pieces.h"
#include "layout/generators/tables/cells/dotted_borders.h"
#include "layout/generators/tables/cells/table_cells.h"
#include "layout/generators/tables/grid_checks.h"

namespace layout {
namespace {

bool IsLowSide(Side side) { return side == base::LowSide(AxisOf(side)); }

// Both tests must hold: a mark of 3 by 3 pixels that measures 1.2 by 1.9 on the page differs by
// 0.7 and is not square.
bool IsSquareMark(const GridPlace& place) {
  return place.box.width == place.box.height && std::fabs(place.rect.Width() - place.rect.Height()) < 0.5f;
}

// Finds out where the four borders of one cell run, from the pieces that draw them.
class CellMeasurement {
 public:
  CellMeasurement(const TableRegion& region, const PixelRect& pixels, const CJXQDFLR_Rect& page)
      : region_(region), pixels_(pixels), page_(page) {}

  // Expects the pieces of one element next to each other; an element that came back after another
  // would be counted twice.
  void Add(std::span<const BorderPiece* const> pieces) {
    const CJXQDFLR_ContentElement* element = nullptr;
    bool is_settled = false;
    for (const BorderPiece* piece : pieces) {
      if (piece->element != element) {
        element = piece->element;
        // Taken once when an element begins, so that all its pieces are judged alike even if the
        // first of them completes the four sides.
        is_settled = HasAllSides();
        (element->IsPath() ? paths_ : element->IsText() ? texts_ : pictures_) += 1;
      }
      if (const std::optional<Side> side = SideOf(*piece)) Measure(*side, *piece, is_settled);
    }
  }

  // Whether it is too little to tell where the border is: no piece, or a dot or two.
  bool IsUncertain(Side side) const {
    const Border& border = borders_[side];
    // Only paths raise these two counts, so a side found from pictures or text alone is certain as
    // soon as it has a position.
    return std::isnan(border.position) || (border.lines == 0 && (border.dots == 1 || border.dots == 2));
  }
  void SetPosition(Side side, float position) { borders_[side].position = position; }
  float GetPosition(Side side) const { return borders_[side].position; }
  const CJXQDFLR_RangeList& GetDrawn(Side side) const { return borders_[side].drawn; }

  // Borders of pictures alone, one for each stroke, lie where nearly all of them do.
  void FollowPictures() {
    constexpr float kNearlyAll = 0.9f;
    if (paths_ > 0 || texts_ > 0 || pictures_ == 0) return;
    for (const Side side : base::kSides) {
      std::vector<float>& centres = borders_[side].picture_centres;
      std::ranges::sort(centres);
      const float enough = kNearlyAll * static_cast<float>(centres.size());
      for (size_t begin = 0, end; begin < centres.size(); begin = end) {
        // A run reaches less than kEpsilon from its first centre, not from one centre to the next.
        // If nine of ten centres on a left side lie at 100 and one at 102, Measure has chosen 102
        // as the innermost, and the run of nine moves the border back to 100.
        for (end = begin + 1; end < centres.size() && centres[end] - centres[begin] < kEpsilon;) ++end;
        if (static_cast<float>(end - begin) < enough) continue;
        borders_[side].position = centres[begin];
        break;
      }
    }
  }

 private:
  struct Border {
    float position = kNaN;
    CJXQDFLR_RangeList drawn;  // along the side
    int dots = 0, lines = 0;   // of paths
    std::vector<float> picture_centres;
  };

  bool HasAllSides() const {
    // An unset position is NaN and fails any comparison, so this is true only once all four sides
    // have been found.
    return borders_.left.position <= borders_.right.position &&
           borders_.bottom.position <= borders_.top.position;
  }

  // A dot in a corner belongs to the next cell's borders as much as to this one's.
  bool IsCornerDot(const PixelRect& dot) const {
    // Counts the edges of the cell that the dot starts on; two or more make a corner.
    return (dot.x == pixels_.x) + (dot.x == pixels_.x + pixels_.width - 1) + (dot.y == pixels_.y) +
               (dot.y == pixels_.y + pixels_.height - 1) >
           1;
  }
  // At the end of the side, unless that is all there is.
  bool IsEndDot(const PixelRect& dot, Axis axis) const {
    const CJXQDFLR_IntRange side = Along(pixels_, axis), covered = Along(dot, axis);
    return side.Length() > 3 && (covered.begin <= side.begin || side.end <= covered.end);
  }

  std::optional<Side> SideOf(const BorderPiece& piece) const {
    const auto& [rect, box] = piece.place;
    const bool is_path = piece.element->IsPath();
    const bool is_dot = IsSquareMark(piece.place);
    const bool is_horizontal = rect.Width() > rect.Height();

    // Rows are tried before columns. A piece that may lie in either, such as a dot, goes on to the
    // columns only if it is on neither the top nor the bottom line.
    bool may_be_in_row = is_horizontal;
    if (is_dot && is_path) {
      if (IsCornerDot(box)) return std::nullopt;
      may_be_in_row = true;
    } else if (is_dot && piece.element->IsText()) {
      if (!rect.Intersects(page_)) return std::nullopt;
      may_be_in_row = true;
    } else if (is_dot) {
      may_be_in_row |= BoxLiesOnGridLine(region_.rulings.positions, region_.picture().Bounds(), box);
    }

    const bool is_path_dot = is_dot && is_path;
    const auto unless_at_end = [&](Side side) {
      return is_path_dot && IsEndDot(box, Other(AxisOf(side))) ? std::nullopt : std::optional(side);
    };
    // The top must match to the pixel, while the bottom may be one off: with Rows().end at 60,
    // pieces at 59, 60 and 61 count. Left and right below follow the same pattern.
    if (may_be_in_row && box.y == pixels_.y) return unless_at_end(Side::Top);
    if (may_be_in_row && std::abs(pixels_.Rows().end - box.y) <= 1) return unless_at_end(Side::Bottom);
    // A horizontal rule often starts at the cell's left edge and would otherwise be taken for its
    // left border.
    if (is_horizontal && !is_dot) return std::nullopt;
    if (box.x == pixels_.x) return unless_at_end(Side::Left);
    if (std::abs(pixels_.Columns().end - box.x) <= 1) return unless_at_end(Side::Right);
    return std::nullopt;
  }

  // Of several rules side by side the innermost counts, if it clearly is.
  void Measure(Side side, const BorderPiece& piece, bool is_settled) {
    constexpr float kClearly = 1;  // points
    const CJXQDFLR_Rect& rect = piece.place.rect;
    Border& border = borders_[side];
    const float centre = Along(rect, AxisOf(side)).Center();
    // Further in means a greater position on a low side and a smaller one on a high side.
    const bool is_further_in = IsLowSide(side) ? centre > border.position : centre < border.position;
    // While sides are still missing, any centre further in wins. Once earlier elements have given
    // all four, it must be more than a point further in: a left border at 100 stays for 100.6 but
    // moves for 101.5.
    if (std::isnan(border.position) ||
        (is_further_in && (!is_settled || std::fabs(centre - border.position) > kClearly))) {
      border.position = centre;
    }
    // Rules that did not move the border still add to its drawn length, from which its style is
    // told.
    border.drawn.InsertRange(Along(rect, Other(AxisOf(side))));

    if (piece.element->IsPath()) {
      (IsSquareMark(piece.place) ? border.dots : border.lines) += 1;
    } else if (!piece.element->IsText()) {
      border.picture_centres.push_back(centre);
    }
  }

  const TableRegion& region_;
  const PixelRect pixels_;
  const CJXQDFLR_Rect page_;
  PerSide<Border> borders_;
  int paths_ = 0, texts_ = 0, pictures_ = 0;  // elements
};

class CellLocationFinder {
 public:
  explicit CellLocationFinder(const TableRegion& region)
      : region_(region),
        pieces_(region, region.frame_elements.empty() ? ElementList(ElementsOfLines(region.line_members))
                                                      : region.frame_elements),
        dotted_(region) {
    // The axis is the one the lines run along: x holds the last row line, y the last column line.
    for (const CJXQDFLR_TableCell& cell : region.cells) {
      last_.x = std::max(last_.x, cell.rows.end);
      last_.y = std::max(last_.y, cell.columns.end);
    }
  }

  // A picture's pixels are coarse. Where no line tells one cell where its border is, the cell beyond may
  // know.
  void FollowNeighbours(std::vector<CellPlace>& places) const {
    // Two pixels: at 0.5 points a pixel, a guessed edge at 200 follows a neighbour's at 200.8 but
    // not one at 201.5.
    const float reach = 2 * region_.pixel_size();
    const CellFinder cells(region_.cells);
    for (size_t i = 0; i < places.size(); ++i) {
      for (const Side side : base::kSides) {
        const int beyond = is_guessed_[i][side] ? cells.FindNeighbour(region_.cells[i], side) : -1;
        // Only edges not marked as guessed are read and only guessed ones are moved, so a guess
        // does not spread from cell to cell and the order of the cells makes no difference to what
        // is read.
        if (beyond < 0 || is_guessed_[beyond][Opposite(side)] || places[beyond].rect.IsNull()) continue;
        CJXQDFLR_Rect rect = places[i].rect;
        EdgeOf(rect, side) = places[beyond].rect.Edge(Opposite(side));
        if (std::fabs(rect.Edge(side) - places[i].rect.Edge(side)) <= reach && rect.ShortSide() > 0)
          places[i].rect = rect;
      }
    }
  }

  CellPlace Locate(const CJXQDFLR_TableCell& cell) {
    // Must come before any return, or the flags would no longer line up with the places.
    is_guessed_.emplace_back();
    const PixelRect pixels = GetCellPixelRect(region_.rulings, cell);
    CJXQDFLR_Rect page = region_.PageBox(pixels);
    if (page.IsNull()) return {};
    for (const Side side : base::kSides) {
      // Moves the outer sides of the fallback box out to the content, so that Finish gets the
      // right edge there even when nothing was measured.
      if (ReachesEdgeOfRegion(cell, side)) EdgeOf(page, side) = region_.content_rect.Edge(side);
    }

    // Nothing draws this cell, so its styles stay hidden, and a side without a record keeps the
    // edge of the page box.
    if (region_.frame_elements.empty() && !HasBorderElements(region_, cell)) {
      CellPlace place{page};
      for (const Side side : base::kSides) {
        if (const auto position = RecordedPosition(cell, side)) EdgeOf(place.rect, side) = *position;
      }
      return place;
    }
    if (!region_.gutter_grid) {
      if (std::optional<CellPlace> place = dotted_.Locate(cell, page)) return *std::move(place);
    }

    CellMeasurement borders(region_, pixels, page);
    borders.Add(pieces_.Near(pixels));
    for (const Side side : base::kSides) {
      // With no record, a position told by a dot or two is kept as it is.
      const auto position = borders.IsUncertain(side) ? RecordedPosition(cell, side) : std::nullopt;
      if (position) borders.SetPosition(side, *position);
    }
    borders.FollowPictures();
    return Finish(cell, page, borders);
  }

 private:
  // The outer cells are as large as the content, unless a second frame line runs inside the first.
  bool ReachesEdgeOfRegion(const CJXQDFLR_TableCell& cell, Side side) const {
    if (region_.frame_insets[side] != 0) return false;
    const bool is_first = side == Side::Left  ? cell.columns.begin == 0
                          : side == Side::Top ? cell.rows.begin == 0
                                              : false;
    return is_first || (side == Side::Right && cell.columns.end == last_.y) ||
           (side == Side::Bottom && cell.rows.end == last_.x);
  }

  std::optional<float> RecordedPosition(const CJXQDFLR_TableCell& cell, Side side) const {
    // Records are grouped by the direction of the line, which is across the axis of the side.
    const std::vector<RulingRecord>& records = region_.rulings.records[Other(AxisOf(side))];
    const RulingRecord* record = FindRecord(records, GetBorderLine(region_.rulings, cell, side));
    // A position of zero or less counts as not recorded.
    return record && record->page_position > 0 ? std::optional(record->page_position) : std::nullopt;
  }

  CellPlace Finish(const CJXQDFLR_TableCell& cell, const CJXQDFLR_Rect& page,
                   const CellMeasurement& borders) {
    constexpr float kLargestPixel = 2;  // points
    CJXQDFLR_Rect rect;
    for (const Side side : base::kSides) {
      const float position = borders.GetPosition(side);
      EdgeOf(rect, side) = std::isnan(position)              ? page.Edge(side)
                           : ReachesEdgeOfRegion(cell, side) ? region_.content_rect.Edge(side)
                                                             : position;
    }
    // Too thin to be a cell: at 0.5 points a pixel the short side needs 0.5, at 3 points a pixel
    // only 2. The negated test also sends NaN to the page box, whose styles stay hidden.
    if (!(rect.ShortSide() >= std::min(region_.pixel_size(), kLargestPixel))) return {page};

    CellPlace place{rect};
    for (const Side side : base::kSides) {
      // Outer sides follow the content and are not guesses, so FollowNeighbours leaves them alone.
      is_guessed_.back()[side] = std::isnan(borders.GetPosition(side)) && !ReachesEdgeOfRegion(cell, side);
      place.styles[side] = region_.gutter_grid ? BorderStyle::kDouble
                                               : BorderStyleFromSegments(Along(rect, Other(AxisOf(side))),
                                                                         borders.GetDrawn(side));
    }
    return place;
  }

  const TableRegion& region_;
  const BorderPieces pieces_;
  DottedBorders dotted_;
  PerAxis<int> last_;                      // lines of the grid
  std::vector<PerSide<bool>> is_guessed_;  // for each cell
};

}  // namespace

std::vector<CellPlace> LocateCellBorders(const TableRegion& region) {
  CellLocationFinder finder(region);
  std::vector<CellPlace> places;
  places.reserve(region.cells.size());
  for (const CJXQDFLR_TableCell& cell : region.cells) places.push_back(finder.Locate(cell));
  if (!region.gutter_grid) finder.FollowNeighbours(places);  // there, cells have room between them
  return places;
}

}  // namespace layout
