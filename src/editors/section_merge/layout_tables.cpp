// Reads the tables of a recognised page, with the fills and borders of their cells.

#include <algorithm>
#include <limits>
#include <ranges>
#include <unordered_map>

#include "base/numbers.h"
#include "editors/section_merge/layout_structure.h"
#include "layout/elements/content_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/path_object.h"
#include "pdf/page/solid_ground.h"

namespace editors {
namespace {

using enum layout::StructureType;
using Element = layout::CJXQDFLR_StructureElement;
namespace attr = layout::attr;

constexpr int kRgb = 0xFFFFFF;

// Returns null for what an annotation draws. It is no part of the page, and goes with the recognition.
CJXQPDF_PageObject* FindObjectOnPage(const layout::CJXQDFLR_ContentElement& content) {
  return content.GetAnnot() || content.GetEnclosingAnnot() ? nullptr : content.GetPageObject();
}

// Opacity is left out of the comparison. A path that is no plain rectangle, or whose fill has no
// RGB value, does not match.
bool IsFilledWith(const CJXQPDF_PathObject& path, layout::Argb color) {
  if (!path.IsFilled() || !path.path.AsRect() || !path.color_state) return false;
  const std::optional<pdf::Rgb8> rgb = path.color_state->fill_color.GetRGB();
  return rgb && rgb->AsRgbWord() == (color & kRgb);
}

// Behind each line of text there may be a strip in the colour of the cell: it would not go with the text.
void TakeStripsAsGround(LrTableDataCell& cell) {
  if (cell.background == -1) return;
  // The predicate is true for what stays, so the strips end up behind it and come back as the
  // second part. They are copied before the erase, which ends that range.
  const auto strips = std::ranges::stable_partition(cell.objects, [&](const CJXQPDF_PageObject* object) {
    return !object->IsPath() || !IsFilledWith(*object->AsPath(), static_cast<layout::Argb>(cell.background));
  });
  cell.background_objects.insert(cell.background_objects.end(), strips.begin(), strips.end());
  cell.objects.erase(strips.begin(), strips.end());
}

// The colour of a cell may count as a box around its text.
void TakeBoxAsGround(const Element& element, LrTableDataCell& cell) {
  // Takes the first filled rectangle without a stroke that spans 90 % of the cell both ways: at
  // least 90 by 18 in a cell of 100 by 20. Must run after FillCell, as it takes the object out of
  // cell.objects again.
  constexpr float kNearlyAll = 0.9f;
  if (cell.background != -1) return;
  layout::ForEachContentElement(element, [&](layout::CJXQDFLR_ContentElement& content) {
    CJXQPDF_PageObject* const object = FindObjectOnPage(content);
    if (cell.background != -1 || !object || !content.IsPath()) return;
    const CJXQPDF_PathObject& path = *object->AsPath();
    const CJXQ_FloatRect box = content.GetBBox().ToFloatRect();
    if (!path.IsFilled() || path.stroke || !path.path.AsRect() || !path.color_state ||
        box.Width() < kNearlyAll * cell.rect.Width() || box.Height() < kNearlyAll * cell.rect.Height())
      return;
    const std::optional<pdf::Rgb8> rgb = path.color_state->fill_color.GetRGB();
    if (!rgb) return;
    cell.background = static_cast<int>(rgb->AsRgbWord());
    cell.background_objects.push_back(object);
    std::erase(cell.objects, object);
  });
}

// The fills behind the cells of a table, each with the cells that it colours. One may colour a whole row.
class Fills {
 public:
  // The index is the one that the cell gets in the places of ReadTable. A fill counts for a cell
  // if it covers half of its area or more: 1000 of the 2000 in a cell of 100 by 20.
  void Add(const Element& ground, layout::Argb color, const CJXQ_FloatRect& cell, size_t cell_index) {
    layout::ForEachContentElement(ground, [&](layout::CJXQDFLR_ContentElement& content) {
      CJXQPDF_PageObject* const object = FindObjectOnPage(content);
      if (!content.IsPath() || !object || !IsFilledWith(*object->AsPath(), color)) return;
      const CJXQ_FloatRect box = content.GetBBox().ToFloatRect();
      CJXQ_FloatRect common = cell;
      common.Intersect(box);
      if (common.Width() * common.Height() < 0.5f * cell.Width() * cell.Height()) return;
      const auto [place, is_new] = places_.emplace(object, fills_.size());
      if (is_new) fills_.push_back({.object = object});
      Fill& fill = fills_[place->second];
      fill.box = box;
      fill.colored.UnionNonEmpty(cell);
      fill.cells.push_back(cell_index);
    });
  }
  // Visits a fill only if its box matches the cells it colours, taken together, in both
  // directions. The visitor may rely on at least one cell, as Add puts one into each entry it
  // makes.
  template <class Visit>
  void ForEach(Visit visit) const {
    constexpr float kSameBox = 0.9f;
    for (const Fill& fill : fills_) {
      if (fill.box.VerticalOverlapAtLeast(fill.colored, kSameBox) &&
          fill.box.HorizontalOverlapAtLeast(fill.colored, kSameBox))
        visit(fill.object, fill.cells);
    }
  }

 private:
  struct Fill {
    CJXQPDF_PageObject* object;
    CJXQ_FloatRect box = {}, colored = {};
    std::vector<size_t> cells = {};
  };
  std::vector<Fill> fills_;
  std::unordered_map<const CJXQPDF_PageObject*, size_t> places_;  // among these
};

// A thickness that is not a number is unknown and becomes 0.5. A thickness of 0 or a hidden style
// gives a border that is not shown, and its width is set to 0.5 as well.
void ReadBorders(const Element& element, LrTableDataCell& cell) {
  constexpr float kUnknownWidth = 0.5f;
  const auto styles = element.GetAttr(attr::kBorderStyle);
  const auto colors = element.GetAttr(attr::kBorderColor);
  const auto widths = element.GetAttr(attr::kBorderThickness);
  for (const base::Side side : base::kSides) {
    TableBorderSide& border = cell.sides[side];
    const layout::BorderStyle style = styles[side];
    const bool is_dotted = style == layout::BorderStyle::kDotted || style == layout::BorderStyle::kDashed;
    border.style = is_dotted ? TableBorderSide::kDashed : TableBorderSide::kSolid;
    border.color = static_cast<int>(colors[side] & kRgb);
    border.width = std::isnan(widths[side]) ? kUnknownWidth : widths[side];
    border.shown = border.width > 0 && style != layout::BorderStyle::kHidden;
    if (!border.shown) border.width = kUnknownWidth;
  }
  // A cell keeps one diagonal: if both have a width, the falling one wins.
  const float falling = element.GetAttr(attr::kTL2BR), rising = element.GetAttr(attr::kTR2BL);
  if (falling > 0) {
    cell.diagonal = Diagonal::Falling;
    cell.diagonal_width = falling;
    cell.diagonal_color = static_cast<int>(element.GetAttr(attr::kTL2BRColor) & kRgb);
  } else if (rising > 0) {
    cell.diagonal = Diagonal::Rising;
    cell.diagonal_width = rising;
    cell.diagonal_color = static_cast<int>(element.GetAttr(attr::kTR2BLColor) & kRgb);
  }
}

void AddGraphics(const Element& element, std::vector<CJXQPDF_PageObject*>& objects) {
  layout::ForEachContentElement(element, [&](layout::CJXQDFLR_ContentElement& content) {
    CJXQPDF_PageObject* const object = FindObjectOnPage(content);
    if (object && !object->IsText() && !object->IsForm() && !std::ranges::count(objects, object))
      objects.push_back(object);
  });
}

// A label has a frame or a ground of its own. That of the whole cell may count as one, too.
bool IsLabelInCell(const Element& element, const LrTableDataCell& cell) {
  // Falling short in one direction is enough. In a cell of 100 by 20, a box of 95 by 10 is a
  // label, since 10 is below 18; one of 95 by 19 is the ground of the cell itself.
  constexpr float kNearlyAll = 0.9f;
  const Element* const ground = element.Is(kFrame) ? &element : element.GetAttr(attr::kBackgroundRef).Get();
  if (!ground) return false;
  const CJXQ_FloatRect box = ground->GetBBox().ToFloatRect();
  return box.Width() < kNearlyAll * cell.rect.Width() || box.Height() < kNearlyAll * cell.rect.Height();
}

// Sorts the children, in their order, into paragraphs and graphic objects of the cell. Other
// groups are entered by recursion and append to the same cell, so the paragraphs of such a group
// are those behind the size noted before the call. cell.rect must be set by then, since
// IsLabelInCell measures against it.
void FillCell(const Element& element, LrTableDataCell& cell) {
  for (const Element* const child : Children(element)) {
    if (child->Is(kTable)) {
      // Its text and lines go wherever the cell goes.
      LrTable nested = ReadTable(*child);
      // The nested grid is flattened row by row. Its cells and borders are not kept as such, only
      // the texts and the objects that draw them.
      for (auto& row : nested.rows) {
        for (LrTableDataCell& inner : row) {
          std::ranges::move(inner.paragraphs, std::back_inserter(cell.paragraphs));
          cell.objects.insert(cell.objects.end(), inner.objects.begin(), inner.objects.end());
          cell.objects.insert(cell.objects.end(), inner.background_objects.begin(),
                              inner.background_objects.end());
        }
      }
      cell.objects.insert(cell.objects.end(), nested.ruling_objects.begin(), nested.ruling_objects.end());
    } else if (child->Is(kFigure)) {
      AddGraphics(*child, cell.objects);
    } else if (IsMergeSectionType(child)) {
      if (LrParagraph paragraph = ReadParagraph(*child); !paragraph.lines.empty())
        cell.paragraphs.push_back(std::move(paragraph));
    } else if (child->Is(kLine) || child->IsLeaf()) {
      LrLine line = ReadLine(*child);
      if (line.IsEmpty()) continue;
      LrParagraph& paragraph = cell.paragraphs.emplace_back();
      paragraph.rect = child->GetBBox().ToFloatRect();
      paragraph.lines.push_back(std::move(line));
    } else {
      const size_t first = cell.paragraphs.size();
      FillCell(*child, cell);
      if (!IsLabelInCell(*child, cell)) continue;
      // Counts on from the paragraph just before, so two labels in a row get 1 and 2. After text
      // without a frame, which has 0, it begins at 1 again: the number tells neighbours apart and
      // is not unique in the cell. It also replaces the numbers that labels further inside got in
      // the recursion.
      const int frame = first > 0 ? cell.paragraphs[first - 1].frame + 1 : 1;
      for (LrParagraph& paragraph : cell.paragraphs | std::views::drop(first)) paragraph.frame = frame;
      for (const Element* const part : Children(*child)) {
        if (part->Is(kRulings)) AddGraphics(*part, cell.objects);
      }
    }
  }
}

// Some programs draw rules as pictures of a single pixel, or of a row of them for each dash. Any other
// picture shows something, however small it is.
bool IsPictureOfRule(const CJXQPDF_PageObject& object) {
  // Both tests are needed: a picture of 1 by 40 pixels painted at 0.5 by 200 is a rule, while a
  // single pixel blown up to 50 by 50 is not.
  constexpr float kThickest = 3;
  const CJXQPDF_ImageObject* const picture = object.AsImage();
  if (!picture || !picture->image || std::min(picture->image->width(), picture->image->height()) != 1)
    return false;
  const CJXQ_FloatRect& box = object.GetPaintedBox();
  return std::min(box.Width(), box.Height()) < kThickest;
}

// Returns the width of the thinnest bar that a filled path draws; infinite for none.
float ThinnestBar(const CJXQPDF_PathObject& path) {
  // Takes the points from one Move to the next as a bar and measures their box after the path's
  // matrix. Bars of 200 by 0.5 and 0.75 by 40 give 0.5. An infinite result leaves the widths in
  // MatchBars as they are, since the smaller value is taken there.
  float thinnest = std::numeric_limits<float>::infinity();
  CJXQ_FloatRect box;
  const auto finish_bar = [&] {
    // At the first Move the box is still empty. Its side of 0 must be skipped, or it would win
    // over each real bar.
    const float side = std::min(box.Width(), box.Height());
    if (side > 0) thinnest = std::min(thinnest, side);
  };
  for (const CJXQ_PathPoint& point : path.path.GetPoints()) {
    const CJXQ_PointF at = path.matrix.Transform(point.position());
    if (point.kind == pdf::PointKind::Move) {
      finish_bar();
      box = {at.x, at.x, at.y, at.y};
    }
    box = {std::min(box.left, at.x), std::max(box.right, at.x), std::min(box.bottom, at.y),
           std::max(box.top, at.y)};
  }
  finish_bar();
  return thinnest;
}

// Borders and grounds of cells have no opacity: they get the colour that is seen on what lies below them.
int SeenOn(int ground, int color, float alpha) {
  // Mixes each colour byte by itself: black with an opacity of 0.2 on white gives 255 - 51 = 204
  // in all three, so 0xCCCCCC. With an opacity of 1 the result is the colour, whatever the ground.
  int seen = 0;
  for (const int shift : {16, 8, 0}) {
    const int below = ground >> shift & 0xFF, above = color >> shift & 0xFF;
    seen |= (below + base::RoundToInt(alpha * static_cast<float>(above - below))) << shift;
  }
  return seen;
}

// The cell's box lies on the page turned upright, so it is taken back to page coordinates for the
// search. Where that finds no ground, white is assumed.
int GroundUnder(const LrTableDataCell& cell, const layout::CJXQDFLR_RecognizeContext& context) {
  const CJXQ_Matrix to_page = context.GetDisplayMatrix().InverseOrIdentity();
  const auto ground = pdf::GroundUnder(to_page.TransformRect(cell.rect), context.page);
  return static_cast<int>(ground.value_or(pdf::kOpaqueWhite));
}

// Many programs draw all rules as one path of thin bars, black and nearly transparent.
void MatchBars(LrTable& table, const layout::CJXQDFLR_RecognizeContext& context) {
  if (table.ruling_objects.size() != 1 || !table.ruling_objects[0]->IsPath()) return;
  const auto& path = static_cast<const CJXQPDF_PathObject&>(*table.ruling_objects[0]);
  if (!path.IsFilled() || path.stroke) return;
  const float thinnest = ThinnestBar(path), alpha = path.general_state.GetFillAlpha();
  for (auto& row : table.rows) {
    for (LrTableDataCell& cell : row) {
      // An opaque path hides what lies below, so even a ground of -1 will do then, and the search
      // on the page is spared.
      const int ground = alpha == 1 || cell.background != -1 ? cell.background : GroundUnder(cell, context);
      for (const base::Side side : base::kSides) {
        TableBorderSide& border = cell.sides[side];
        border.width = std::min(border.width, thinnest);
        border.color = SeenOn(ground, border.color, alpha);
      }
    }
  }
}

// Some programs draw a white rule below one of dots, to fill its gaps. The border looks like the upper one.
void TakeLookOfUpperRules(LrTable& table,
                          const std::vector<std::pair<CJXQPDF_PathObject*, CJXQ_FloatRect>>& rules) {
  constexpr float kSamePlace = 1.5f, kMost = 0.5f;
  for (LrTableDataCell& cell : table.rows | std::views::join) {
    for (const base::Side side : base::kSides) {
      TableBorderSide& border = cell.sides[side];
      if (!border.shown || border.color != kRgb) continue;
      // Moving the opposite side onto this one turns the box into a line. Its width or height is
      // then 0, so their sum is the length of the side. It is taken before the box is inflated,
      // which would add to it.
      CJXQ_FloatRect edge = cell.rect;
      base::EdgeOf(edge, base::Opposite(side)) = base::EdgeOf(edge, side);
      const float length = edge.Width() + edge.Height();
      edge.Inflate(kSamePlace, kSamePlace);
      // A rule must be thin and cover half of the side, 50 for a side of 100. The loop does not
      // stop at a match, so of several the last in the list wins.
      for (const auto& [path, box] : rules) {
        const std::optional<pdf::Rgb8> color = path->color_state->stroke_color.GetRGB();
        CJXQ_FloatRect common = edge;
        common.Intersect(box);
        if (!color || std::max(common.Width(), common.Height()) < kMost * length ||
            std::min(box.Width(), box.Height()) > kSamePlace)
          continue;
        border.color = static_cast<int>(color->AsRgbWord());
        border.width = path->matrix.TransformDistance(path->stroke_style->line_width);
        if (!path->stroke_style->dashes.empty()) border.style = TableBorderSide::kDashed;
      }
    }
  }
}

}  // namespace

// The loop over the children collects the rulings and builds the cells; places and opacities hold
// one entry for each cell, under the same index. What needs the whole table follows, since a fill
// may colour several cells and the rulings may come after the rows. AddEmptyRows comes last: rows
// added earlier could shift those that places points to.
LrTable ReadTable(const Element& element) {
  LrTable table;
  table.rect = element.GetBBox().ToFloatRect();
  Fills fills;
  std::vector<std::pair<size_t, size_t>> places;
  std::vector<float> opacities;                                       // of the grounds of these cells
  std::vector<std::pair<CJXQPDF_PathObject*, CJXQ_FloatRect>> rules;  // that are stroked
  for (const Element* const child : Children(element)) {
    if (child->Is(kRulings)) {
      layout::ForEachContentElement(*child, [&](layout::CJXQDFLR_ContentElement& content) {
        CJXQPDF_PageObject* const object = FindObjectOnPage(content);
        if (object && (content.IsPath() || IsPictureOfRule(*object)) &&
            !std::ranges::count(table.ruling_objects, object))
          table.ruling_objects.push_back(object);
        CJXQPDF_PathObject* const path = object ? object->AsPath() : nullptr;
        // A path is listed once in ruling_objects, but gives a rule for each of its content
        // elements, with the box of that element.
        if (path && path->stroke && path->stroke_style && path->color_state)
          rules.emplace_back(path, content.GetBBox().ToFloatRect());
      });
    }
    if (!child->Is(kTableRow)) continue;
    // Those of a table that is read from the right come in that order.
    layout::StructureList cells(Children(*child).begin(), Children(*child).end());
    std::erase_if(cells,
                  [](const Element* item) { return !item->Is(kTableCell) && !item->Is(kTableHeaderCell); });
    std::ranges::stable_sort(
        cells, {}, [](const Element* item) { return item->GetAttr(attr::kRowColSpan).columns.begin; });
    std::vector<LrTableDataCell> row;
    for (const Element* const item : cells) {
      LrTableDataCell& cell = row.emplace_back();
      cell.rect = item->GetBBox().ToFloatRect();
      const layout::CellSpan span = item->GetAttr(attr::kRowColSpan);
      cell.row = span.rows.begin;
      cell.row_span = span.rows.Length();
      cell.column = span.columns.begin;
      cell.column_span = span.columns.Length();
      // Ground and colour come from the same element: the cell if it has a ground, otherwise the
      // table. A colour with an opacity of 0 counts as none.
      const Element& colored = item->HasAttr(attr::kBackgroundRef) ? *item : element;
      const Element* const ground = colored.GetAttr(attr::kBackgroundRef).Get();
      opacities.push_back(1);
      if (const layout::Argb* const color = colored.FindAttr(attr::kBackgroundColor); color && *color >> 24) {
        cell.background = static_cast<int>(*color & kRgb);
        opacities.back() = static_cast<float>(*color >> 24) / 255;
        if (ground) fills.Add(*ground, *color, cell.rect, places.size());
      }
      // The row is not in the table yet, but will get this index: it now has a cell, so it is
      // added below.
      places.emplace_back(table.rows.size(), row.size() - 1);
      ReadBorders(*item, cell);
      FillCell(*item, cell);
      TakeBoxAsGround(*item, cell);
    }
    if (!row.empty()) table.rows.push_back(std::move(row));
  }
  fills.ForEach([&](CJXQPDF_PageObject* fill, const std::vector<size_t>& cells) {
    // The first cell alone gets the fill as its background object, so it is listed once. It is
    // taken out of the objects of each cell that it colours.
    const auto [first_row, first_column] = places[cells.front()];
    table.rows[first_row][first_column].background_objects.push_back(fill);
    for (const size_t index : cells) {
      const auto [row, column] = places[index];
      std::erase(table.rows[row][column].objects, fill);
    }
  });
  // Must run before the colours are mixed below: the strips are compared with the plain colour of
  // the ground, and a mixed one would no longer match them.
  for (auto& row : table.rows) std::ranges::for_each(row, TakeStripsAsGround);
  const layout::CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  for (size_t i = 0; i < places.size(); ++i) {
    LrTableDataCell& cell = table.rows[places[i].first][places[i].second];
    if (opacities[i] < 1) cell.background = SeenOn(GroundUnder(cell, context), cell.background, opacities[i]);
  }
  // At most one of these two changes a table: MatchBars wants a single path without a stroke, and
  // such a table has no stroked rules. The grounds must be mixed by now, as MatchBars mixes the
  // borders onto them.
  TakeLookOfUpperRules(table, rules);
  MatchBars(table, context);
  AddEmptyRows(table);
  return table;
}

}  // namespace editors
