// A photo in a table has a cell of its own, and no line of text may be looked for beside it. Small pictures,
// such as symbols in a line, are content like text.

#include "layout/generators/tables/fill/boxes/box_parts.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"

namespace layout {
namespace {

using Images = std::vector<PlacedElement>;

// A picture that sticks out of the box, even by a pixel, is not among the result.
Images ImagesInside(const Images& images, const PixelRect& box) {
  Images inside;
  std::ranges::copy_if(images, std::back_inserter(inside),
                       [&](const PlacedElement& image) { return box.Contains(image.box); });
  return inside;
}

void TakeAsContent(Fill& fill, const Images& images) {
  if (images.empty()) return;
  std::vector<RowContent::Entry> entries;
  for (const PlacedElement& image : images) entries.push_back({image.element, image.box.Rows()});
  fill.content = fill.content.With(entries);
}

// ---- Where they stand

// The lines around a picture, without those that are only its own outline.
std::optional<PixelRect> FindCellAround(const Fill& fill, const PixelRect& picture) {
  // Rows are searched over the columns of the picture and columns over its rows, so lines that
  // pass elsewhere do not count. A framed photo would otherwise have its own frame as its cell.
  std::vector<int> rows = CollectSpanRulings(fill.lines, kRowLines, picture.Columns());
  std::vector<int> columns = CollectRulingPositionsInSpan(fill.lines, kColumnLines, picture.Rows());
  RemoveEdgeLinesSpanningRect(fill.lines, kRowLines, picture, rows);
  RemoveEdgeLinesSpanningRect(fill.lines, kColumnLines, picture, columns);
  const std::optional<CJXQDFLR_IntRange> y = FindEnclosingPositions(std::move(rows), kRowLines, picture),
                                         x = FindEnclosingPositions(std::move(columns), kColumnLines,
                                                                    picture);
  // Lines must enclose the picture in both directions. One that is open on a side has no cell and
  // so starts no block.
  return x && y ? std::optional(PixelRect::FromRanges(Axis::X, *x, *y)) : std::nullopt;
}

CharSize CharactersBeside(const Fill& fill, const PixelRect& cell) {
  const float pixel = fill.lines.region_pixel();
  // Without characters the size of a pixel stands in, so a picture alone in its cell is measured
  // in pixels and soon counts as large.
  return fill.At(cell).Characters().value_or(CharSize{pixel, pixel});
}

// It is hardly larger than the characters beside it.
bool IsInline(const CJXQDFLR_Rect& picture, const CharSize& size) {
  constexpr float kSmall = 2, kLow = 2.5f;
  const float width = picture.Width() / size.width, height = picture.Height() / size.height;
  // Two characters in either direction are enough. A flat picture may be a little higher: 2.4 high
  // and 5 wide is inline, 2.4 high and 4 wide is not.
  return height <= kSmall || width <= kSmall || (height < kLow && 2 * height < width);
}

// Besides an overlap, this takes cells that continue each other: the same columns with rows that
// meet, or the reverse. Cells that merely touch along part of a side stay apart here, and
// MergeBlocks joins them later.
bool AreOneBlock(const PixelRect& a, const PixelRect& b) {
  const auto meet = [](CJXQDFLR_IntRange c, CJXQDFLR_IntRange d) { return c.Intersection(d).IsValid(); };
  return !a.Intersection(b).IsEmpty() || (a.Columns() == b.Columns() && meet(a.Rows(), b.Rows())) ||
         (a.Rows() == b.Rows() && meet(a.Columns(), b.Columns()));
}

// Blocks that touch become one.
Boxes MergeBlocks(Boxes blocks) {
  Boxes merged;
  while (!blocks.empty()) {
    // This is a copy, because the erase below would destroy what a reference points to.
    PixelRect block = blocks.front();
    blocks.erase(blocks.begin());
    // The block grows while the others are walked through, so one can join by way of another. In
    // the same rows, columns 0 to 10, 10 to 20 and 20 to 30 end as one block from 0 to 30.
    std::erase_if(blocks, [&](const PixelRect& other) {
      const bool touches = block.Columns().Intersection(other.Columns()).IsValid() &&
                           block.Rows().Intersection(other.Rows()).IsValid();
      if (touches) block.Union(other);
      return touches;
    });
    merged.push_back(block);
  }
  return merged;
}

// ---- Labels: a line of text right beside a picture, above or below it

CJXQDFLR_Rect LabelBeside(const CJXQDFLR_Rect& picture, const TableGridBand& line, const CharSize& size) {
  // The result covers the picture and its label, or is null when the line is no label. Bottom is
  // the smaller value, as the page grows upwards.
  const CJXQDFLR_FloatRange columns = line.cross_extents.Extent(), rows = line.extent;
  // The label must stand clear of the picture and nearer than one character. Text that overlaps
  // the picture has a distance of zero or less and does not count.
  const auto is_close = [](float distance, float limit) { return distance > 0 && distance < limit; };
  CJXQDFLR_Rect box;
  if (rows.Intersects(picture.Vertical())) {
    if (is_close(columns.lo - picture.right, size.width)) {
      // Only the width grows to take in the label, while the height stays that of the picture.
      box.Union({picture.left, columns.hi, picture.bottom, picture.top});
    }
    if (is_close(picture.left - columns.hi, size.width)) {
      box.Union({columns.lo, picture.right, picture.bottom, picture.top});
    }
    return box;
  }
  if (columns.Intersects(picture.Horizontal())) {
    if (is_close(picture.bottom - rows.hi, size.height))
      box.Union({picture.left, picture.right, rows.lo, picture.top});
    if (is_close(rows.lo - picture.top, size.height))
      box.Union({picture.left, picture.right, picture.bottom, rows.hi});
  }
  // This catches a label that is set off diagonally. If a picture ends at 100 on the right and 200
  // at the bottom, a line from 104 with its top at 196 belongs to it when characters are 6 wide
  // and 10 high, as 4 is below both.
  const bool is_next_line =
      std::fabs(picture.bottom - rows.hi) < size.height || std::fabs(rows.lo - picture.top) < size.height;
  const bool is_at_corner =
      std::fabs(columns.lo - picture.right) < size.width || std::fabs(picture.left - columns.hi) < size.width;
  if (is_next_line && is_at_corner) {
    box.Union(picture);
    box.Union(CJXQDFLR_Rect::FromRanges(Axis::X, columns, rows));
  }
  return box;
}

// The pictures of the blocks count as content, together with their labels.
void PlaceBlockImages(Fill& fill, const Images& images, const Boxes& blocks) {
  Images placed;
  for (const PixelRect& block : blocks) {
    const Area area = fill.At(block);
    const TextRows& lines = area.Text();
    if (lines.empty()) {
      // Without text there can be no labels, so the pictures are placed as they are.
      for (const PlacedElement& image : ImagesInside(images, block)) placed.push_back(image);
      continue;
    }
    const CharSize size = CharactersBeside(fill, block);
    // One pixel more to the right and below keeps pictures that reach onto the frame of the block.
    const PixelRect around{block.x, block.y, block.width + 1, block.height + 1};
    for (const PlacedElement& image : ImagesInside(images, around)) {
      // The wider search can also find a picture that lies wholly in the added pixel, and that one
      // belongs to a neighbour.
      if (block.Intersection(image.box).IsEmpty()) continue;
      const CJXQDFLR_Rect picture = BoxOf(*image.element);
      CJXQDFLR_Rect with_labels;
      for (const TableGridBand& line : lines) with_labels.Union(LabelBeside(picture, line, size));
      // The boxes gather under the element, and an entry that exists already grows.
      // ShouldSplitImageBand reads them, so the blocks must be placed before anything is cut.
      if (!with_labels.IsNull()) fill.lines.share.element_boxes[image.element].Union(with_labels);
      placed.push_back(image);
    }
  }
  TakeAsContent(fill, placed);
}

// The cells that hold large pictures. All pictures but those that fill their cell become content.
Boxes FindImageBlocks(Fill& fill, const Images& images, const PixelRect& box) {
  constexpr float kNearlyAll = 0.95f;
  ElementList elements;
  for (const PlacedElement& image : images) elements.push_back(image.element);
  const FillBoxes merged = MergeFillBoxes(fill.lines, elements);

  Boxes blocks;
  Images small;
  for (const PlacedElement& image : images) {
    const PixelRect& picture = image.box;
    // A picture left out here goes into neither list, so it becomes neither content nor a block.
    if (IsInsideLargeBox(merged.pixels, box, picture, kNearlyAll, kNearlyAll)) continue;
    const std::optional<PixelRect> cell = FindCellAround(fill, picture);
    const std::optional<CJXQDFLR_Rect> place = fill.lines.GetCellEdgeValues(picture);
    // A pixel may belong to the frame of the table.
    const auto fills = [](int length, int whole) {
      // In a cell 101 wide the limit is 95, so a picture of 96 fills it. One direction is enough,
      // and such a picture needs no cut since the cell is already its own.
      return static_cast<float>(length) > kNearlyAll * static_cast<float>(whole - 1);
    };
    if (!cell || !place || fills(picture.width, cell->width) || fills(picture.height, cell->height)) {
      continue;
    }
    if (IsInline(*place, CharactersBeside(fill, *cell))) {
      small.push_back(image);
      continue;
    }
    // The first block that fits takes the cell. It may then reach another block, which MergeBlocks
    // settles at the end.
    const auto block =
        std::ranges::find_if(blocks, [&](const PixelRect& other) { return AreOneBlock(*cell, other); });
    if (block != blocks.end()) {
      block->Union(*cell);
    } else {
      blocks.push_back(*cell);
    }
  }
  PlaceBlockImages(fill, images, blocks);
  TakeAsContent(fill, small);
  return MergeBlocks(std::move(blocks));
}

// ---- Cutting

// Pictures that stand on each other, with rows of text beside them, are rows of the table:
//
//   +-----+--------+
//   | ### | Robin  |    The block of pictures is not cut out, unless text reaches into the gap between two
//   |     |        |    of them.
//   | ### | Wren   |
//   +-----+--------+
bool ShouldSplitImageBand(const Fill& fill, const Images& images, const PixelRect& band,
                          const PixelRect& block) {
  CJXQDFLR_RangeList pictures;
  for (const PlacedElement& image : ImagesInside(images, block)) {
    const auto with_labels = fill.lines.share.element_boxes.find(image.element);
    const bool has_labels = with_labels != fill.lines.share.element_boxes.end();
    // A label counts as part of the picture's height, so a line of text between two pictures can
    // close the gap between them.
    pictures.InsertRange((has_labels ? with_labels->second : BoxOf(*image.element)).Vertical());
  }
  // Pictures side by side or overlapping in height form a single range. There is no gap that could
  // part rows, so the block is cut out.
  if (pictures.Count() < 2) return true;
  const PixelRect sides[] = {
      PixelRect::FromRanges(Axis::X, {band.x, block.x}, band.Rows()),
      PixelRect::FromRanges(Axis::X, {block.Columns().end, band.Columns().end}, band.Rows())};
  return std::ranges::any_of(sides, [&](const PixelRect& side) {
    // A block at the edge of the band has nothing on that side, which is no reason to cut.
    if (side.IsEmpty()) return false;
    const CJXQDFLR_RangeList lines = fill.At(side).Content(Axis::Y);
    // With pictures at 0 to 40 and 60 to 100, a line of text at 45 to 55 lies in the gap, and the
    // block is cut out. Lines at 10 to 20 and 70 to 80 leave the gap free and are rows of the
    // table. A gap thinner than a pixel parts nothing.
    return std::ranges::any_of(Gaps(pictures), [&](const RangeGap& gap) {
      return gap.Width() < fill.lines.region_pixel() ||
             std::ranges::any_of(lines,
                                 [&](const CJXQDFLR_FloatRange& line) { return line.Intersects(gap.range); });
    });
  });
}

struct ImageBand {
  CJXQDFLR_IntRange rows;
  CJXQDFLR_IntRangeSet columns;  // of its blocks
};
// From the top. Blocks of which one begins beside the other share a band, so that no two bands overlap. What
// of a block lies outside the box belongs to others.
std::vector<ImageBand> SortIntoBands(const PixelRect& box, Boxes blocks) {
  for (PixelRect& block : blocks) block = block.Intersection(box);
  // The loop compares a block with the last band alone, which is enough only when the blocks come
  // from the top.
  std::ranges::stable_sort(blocks, {}, &PixelRect::y);
  std::vector<ImageBand> bands;
  for (const PixelRect& block : blocks) {
    // Blocks at rows 0 to 50, 20 to 80 and 100 to 120 give two bands, 0 to 80 and 100 to 120.
    if (bands.empty() || !bands.back().rows.Intersects(block.Rows())) bands.push_back({block.Rows(), {}});
    bands.back().rows.Union(block.Rows());
    bands.back().columns.Insert(block.Columns());
  }
  return bands;
}

// Works from left to right. A band from 0 to 100 with a block at 30 to 60 gives 0 to 30, 30 to 60
// and 60 to 100. A block gets the full height of its band, even if it was lower itself.
void CutAroundBlocks(const PixelRect& band, const CJXQDFLR_IntRangeSet& blocks, Boxes& pieces) {
  int x = band.x;
  for (const CJXQDFLR_IntRange& block : blocks) {
    AppendIfAny(pieces, PixelRect::FromRanges(Axis::X, {x, block.begin}, band.Rows()));
    AppendIfAny(pieces, PixelRect::FromRanges(Axis::X, block, band.Rows()));
    x = block.end;
  }
  AppendIfAny(pieces, PixelRect::FromRanges(Axis::X, {x, band.Columns().end}, band.Rows()));
}

}  // namespace

// Cuts the box from top to bottom into bands with pictures and the rows between them. The pieces
// cover the box without overlap.
Boxes SplitBoxAroundImageBlocks(Fill& fill, const PixelRect& box) {
  const Images images = ImagesInside(fill.images, box);
  // A table that is a full grid already has a cell for each picture, so its whole box is left
  // alone.
  if (images.empty() || (box == fill.fill_box && IsFullGrid(fill.lines, box))) return {box};
  // This changes the content of the fill even when no block is found and the box comes back whole.
  const Boxes blocks = FindImageBlocks(fill, images, box);
  if (blocks.empty()) return {box};

  Boxes pieces;
  int top = box.y;
  for (const ImageBand& image_band : SortIntoBands(box, blocks)) {
    const PixelRect band = RowsOf(box, image_band.rows);
    AppendIfAny(pieces, RowsOf(box, {top, band.y}));
    const CJXQDFLR_IntRangeSet& columns = image_band.columns;
    // Pictures that stand on each other can be rows of the table only if they form a single block.
    // With two or more beside each other, the band is cut at once.
    if (columns.Count() == 1 &&
        !ShouldSplitImageBand(fill, images, band,
                              PixelRect::FromRanges(Axis::X, columns.At(0), band.Rows()))) {
      pieces.push_back(band);
    } else {
      CutAroundBlocks(band, columns, pieces);
    }
    top = band.Rows().end;
  }
  AppendIfAny(pieces, RowsOf(box, {top, box.Rows().end}));
  return pieces;
}

}  // namespace layout
