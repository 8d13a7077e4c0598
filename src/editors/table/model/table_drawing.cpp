/*
 * Turns the cells and the grid of a table into lists of shapes, and the shapes into path objects
 * on the page. Update is the centre: while the cells look as they did in SetOriginals, the page's
 * own objects are stretched to the grid; otherwise these go on loan, and the layers of fills and
 * rulings take their place. Set compares the new shapes with those of the layer and touches the
 * page only if they differ. Update has no effect before Show or while the table is removed.
 */
#include "editors/table/model/table_drawing.h"

#include <algorithm>
#include <unordered_set>

#include "editors/section/moving.h"
#include "editors/section/section_edit.h"
#include "editors/table/model/table_edit_handle.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/page_object_factories.h"

using base::Side;

namespace {

using PageObjects = std::vector<CJXQPDF_PageObject*>;

// Returns all objects in the cells, including those that stand in for a text that is being edited.
PageObjects ContentsOf(const CJXQPDF_TableEditHandle& table) {
  PageObjects objects;
  table.ForEachCell([&](const TableCellPtr& cell) {
    for (const auto& content : cell->contents) {
      const auto handle = content.lock();
      if (!handle) continue;
      // A text consists of many objects, and generated ones may stand in for them while it is
      // edited. Other contents count as one object, which is the form if they have one.
      if (const auto* const text = dynamic_cast<const CJXQPDF_TextEditHandle*>(handle.get())) {
        for (const TextBoxLine& line : text->GetTextBoxRecord().lines) {
          for (const auto& attributes : line.objects) objects.push_back(attributes->object);
        }
        if (text->section) {
          const auto& stand_ins = text->section->GetGeneratedObjects();
          objects.insert(objects.end(), stand_ins.begin(), stand_ins.end());
        }
      } else if (handle->form) {
        objects.push_back(handle->form);
      } else {
        objects.push_back(handle->GetPageObject());
      }
    }
  });
  std::erase(objects, nullptr);
  return objects;
}

void TakeOffPage(CJXQPDF_Page& page, const PageObjects& objects) {
  const std::unordered_set<const CJXQPDF_PageObject*> sought(objects.begin(), objects.end());
  // Going backwards, a removal does not shift the indices still to be visited.
  for (size_t i = page.CountObjects(); !sought.empty() && i-- > 0;) {
    if (sought.contains(page.GetObjectAtIndex(i))) page.RemoveObject(i);
  }
}

}  // namespace

std::vector<TableDrawing::Shape> TableDrawing::FillsOf(const CJXQPDF_TableEditHandle& table) {
  std::vector<Shape> fills;
  table.ForEachCell([&](const TableCellPtr& cell) {
    CJXQ_FloatRect rect = cell->GetInnerRect();
    if (cell->background == -1 || rect.IsEmpty()) return;
    for (const Side side : base::kSides) {
      // Grounds meet where no ruling lies between them.
      if (!cell->sides[side].IsPresent()) base::EdgeOf(rect, side) = base::EdgeOf(cell->GetRect(), side);
    }
    fills.push_back(
        {.from = {rect.left, rect.bottom}, .to = {rect.right, rect.top}, .color = cell->background});
  });
  return fills;
}

std::vector<TableDrawing::Shape> TableDrawing::RulingsOf(const CJXQPDF_TableEditHandle& table) {
  // Borders come from the units of the grid, not from the cells, so a border along a merged cell
  // is drawn in pieces, one per unit, each with its own width and colour.
  const TableBorderGrid& grid = table.grid;
  const auto is_present = [&](int row, int column, Side side) {
    return grid.Has(row, column) && grid.At(row, column).sides[side].IsPresent();
  };
  std::vector<Shape> rulings;
  for (int row = 0; row < grid.CountRows(); ++row) {
    for (int column = 0; column < grid.CountColumns(); ++column) {
      const base::PerSide<TableBorderSide>& sides = grid.At(row, column).sides;
      CJXQ_FloatRect outer = grid.GetRect(row, column);
      // Strips are centred on the grid line: for a left border 2 wide at x = 100, outer starts at
      // 99 and the strip runs from 99 to 101. A strip also reaches to the outer edges of the
      // borders that cross it, which fills the corners.
      outer = {outer.left - sides.left.width / 2, outer.right + sides.right.width / 2,
               outer.bottom - sides.bottom.width / 2, outer.top + sides.top.width / 2};
      // Where both neighbours have the border, the right side gives way to the left side of the
      // next unit, and the top to the bottom of the unit above, so the width and colour of those
      // count.
      for (const Side side : base::kSides) {
        // The border between two units is drawn only once.
        if (!sides[side].IsPresent() || (side == Side::Right && is_present(row, column + 1, Side::Left)) ||
            (side == Side::Top && is_present(row - 1, column, Side::Bottom)))
          continue;
        const float width = sides[side].width;
        CJXQ_FloatRect strip = outer;
        base::EdgeOf(strip, base::Opposite(side)) =
            base::EdgeOf(strip, side) + (side == Side::Left || side == Side::Bottom ? width : -width);
        Shape ruling = {
            .from = {strip.left, strip.bottom}, .to = {strip.right, strip.top}, .color = sides[side].color};
        // A filled rectangle cannot be dashed, so this becomes a stroked line through the middle
        // of the strip. Vertical ones run from top to bottom and horizontal ones from left to
        // right, which decides where the dashes begin.
        if (sides[side].style == TableBorderSide::kDashed) {
          const CJXQ_PointF centre = strip.Center();
          ruling.line_width = width;
          ruling.is_dashed = true;
          if (base::AxisOf(side) == base::Axis::X) {
            ruling.from.x = ruling.to.x = centre.x;
            std::swap(ruling.from.y, ruling.to.y);
          } else {
            ruling.from.y = ruling.to.y = centre.y;
          }
        }
        rulings.push_back(ruling);
      }
    }
  }
  table.ForEachCell([&](const TableCellPtr& cell) {
    // A diagonal belongs to the cell and crosses its whole rectangle, however many units that
    // spans. Without a width of its own it takes that of the bottom border.
    if (cell->diagonal == editors::Diagonal::None) return;
    const CJXQ_FloatRect& rect = cell->GetRect();
    const bool rises = cell->diagonal == editors::Diagonal::Rising;
    rulings.push_back(
        {.from = {rect.left, rises ? rect.bottom : rect.top},
         .to = {rect.right, rises ? rect.top : rect.bottom},
         .color = cell->diagonal_color,
         .line_width = cell->diagonal_width > 0 ? cell->diagonal_width : cell->sides.bottom.width});
  });
  return rulings;
}

std::unique_ptr<CJXQPDF_PageObject> TableDrawing::MakeObject(const Shape& shape) const {
  using enum pdf::PointKind;
  const auto [from, to] = std::pair(shape.from, shape.to);
  const auto color = static_cast<uint32_t>(shape.color) & 0xFFFFFF;
  const bool is_line = shape.line_width > 0;
  CJXQ_PathData path;
  path.MoveTo(from.x, from.y);
  if (is_line) {
    path.LineTo(to.x, to.y);
  } else {
    path.LineTo(to.x, from.y);
    path.LineTo(to.x, to.y);
    path.LineTo(from.x, to.y);
    path.LineTo(from.x, from.y);
    path.CloseFigure();
  }
  auto object =
      CreatePathObject(path.points(), shape.line_width, shape.is_dashed ? dash_cap_ : pdf::LineCap::Square,
                       pdf::LineJoin::Miter, color);
  if (!is_line) return object;
  object->fill_rule = pdf::FillRule::None;
  object->stroke = true;
  // The colour is 0xRRGGBB: 0xFF8000 gives 1, 128 / 255 = 0.502 and 0.
  const auto channel = [&](int shift) { return static_cast<float>((color >> shift) & 0xFF) / 255; };
  object->color_state.SetStrokeColor(GetStockColorSpace(ColorSpaceFamily::DeviceRGB),
                                     std::array{channel(16), channel(8), channel(0)});
  if (shape.is_dashed) object->stroke_style.GetModify().dashes = dashes_;
  object->RecalcBBox();
  return object;
}

void TableDrawing::Set(CJXQPDF_Page& page, const CJXQPDF_TableEditHandle& table, Layer& layer,
                       std::vector<Shape> shapes) {
  if (layer.shapes == shapes) return;
  const bool is_ground = &layer == &fills_;
  editors::ObjectLoan::Objects objects;
  PageObjects present;
  for (const Shape& shape : shapes) {
    objects.push_back(MakeObject(shape));
    objects.back()->content_marks = marks_;
    present.push_back(objects.back().get());
  }
  // New rulings are placed beside the originals in the painting order.
  PageObjects neighbours = originals_;
  // Fills must lie below the contents and the rulings, so all of these are neighbours. Rulings
  // need them only where no originals mark a place in the painting order.
  if (is_ground || originals_.empty()) {
    const PageObjects contents = ContentsOf(table);
    neighbours.insert(neighbours.end(), contents.begin(), contents.end());
    const Layer& other = is_ground ? rulings_ : fills_;
    neighbours.insert(neighbours.end(), other.objects.begin(), other.objects.end());
  }
  neighbours.insert(neighbours.end(), layer.objects.begin(), layer.objects.end());
  editors::ObjectLoan::PutBeside(page, std::move(objects),
                                 std::vector<const CJXQPDF_PageObject*>(neighbours.begin(), neighbours.end()),
                                 /*above=*/!is_ground);
  // The old objects go last, since until then they help to mark the place for the new ones.
  TakeOffPage(page, layer.objects);
  layer = {std::move(shapes), std::move(present)};
}

// The originals may be destroyed later. After this they are only compared.
void TableDrawing::SetOriginals(const CJXQPDF_TableEditHandle& table, PageObjects originals,
                                PageObjects companions) {
  originals_ = std::move(originals);
  companions_ = std::move(companions);
  looks_ = LooksOf(table);
  PageObjects all = originals_;
  all.insert(all.end(), companions_.begin(), companions_.end());
  stretched_.Set(all, table.grid);
  const auto has_same_marks = [&](const CJXQPDF_PageObject* original) {
    return original->content_marks == originals_[0]->content_marks;
  };
  // Marks are taken over only if all originals share them; otherwise marks_ stays as it was. The
  // test for an empty list guards the access to the first one.
  if (!originals_.empty() && std::ranges::all_of(originals_, has_same_marks))
    marks_ = originals_[0]->content_marks;
  for (const CJXQPDF_PageObject* const original : originals_) {
    // The first dashed original decides. Without one the dashes stay as they were, either the
    // defaults or those from CopyLook.
    if (!original->stroke_style || original->stroke_style->dashes.empty()) continue;
    dashes_ = original->stroke_style->dashes;
    dash_cap_ = original->stroke_style->line_cap;
    return;
  }
}

std::vector<TableCellBase> TableDrawing::LooksOf(const CJXQPDF_TableEditHandle& table) {
  std::vector<TableCellBase> looks;
  table.ForEachCell([&](const TableCellPtr& cell) { looks.push_back(*cell); });
  return looks;
}

bool TableDrawing::HasOriginalLooks(const CJXQPDF_TableEditHandle& table) const {
  // Sizes are not compared, since the originals can be stretched to follow them. A merge, another
  // background or a changed side makes the looks differ; once that is undone they are equal again,
  // and Update brings the originals back.
  const auto look = [](const TableCellBase& cell) {
    return std::tie(cell.row, cell.column, cell.row_span, cell.column_span, cell.background, cell.diagonal,
                    cell.diagonal_width, cell.diagonal_color);
  };
  return !originals_.empty() && table.grid.HasDrawnLines() &&
         std::ranges::equal(looks_, LooksOf(table), [&](const TableCellBase& a, const TableCellBase& b) {
           return look(a) == look(b) && a.sides == b.sides;
         });
}

void TableDrawing::GiveOriginalsBack(CJXQPDF_Page& page, const CJXQPDF_TableEditHandle& table) {
  if (!std::exchange(replaced_, false)) return;
  // Empty lists take the new objects off the page before the originals return.
  Set(page, table, fills_, {});
  Set(page, table, rulings_, {});
  loan_.GiveBack();
}

bool TableDrawing::Show(const CJXQPDF_TableEditHandle& table) {
  if (!table.GetPDFPage()) return false;
  if (shown_) return true;
  shown_ = true;
  Update(table);
  return true;
}

void TableDrawing::Update(const CJXQPDF_TableEditHandle& table) {
  CJXQPDF_Page* const page = table.GetPDFPage();
  if (!page || !shown_ || removed_) return;
  // The originals return first, so that they are on the page when they are stretched.
  if (HasOriginalLooks(table)) {
    GiveOriginalsBack(*page, table);
    return stretched_.Place(*page, table.grid);
  }
  // The companions are not taken on loan, so they still have to follow the grid. At the first
  // change this also happens while the originals are in place.
  stretched_.Place(*page, table.grid);
  if (!std::exchange(replaced_, true)) loan_.Take(*page, originals_);
  Set(*page, table, fills_, FillsOf(table));
  Set(*page, table, rulings_, RulingsOf(table));
}

void TableDrawing::ShowOriginals(const CJXQPDF_TableEditHandle& table) {
  CJXQPDF_Page* const page = table.GetPDFPage();
  if (!page || !shown_) return;
  GiveOriginalsBack(*page, table);
  stretched_.Place(*page, table.grid);
  shown_ = false;
}

void TableDrawing::Keep(const CJXQPDF_TableEditHandle& table) {
  // If the originals still draw the table, they are part of the page and stay.
  if (!replaced_ && !removed_) return;
  if (CJXQPDF_Page* const page = table.GetPDFPage()) {
    removed_objects_.Replace(*page);
    loan_.Replace(*page);
  }
  stretched_.Forget(originals_);
  originals_.clear();
}

void TableDrawing::MoveBy(const CJXQPDF_TableEditHandle& table, CJXQ_PointF by) {
  for (CJXQPDF_PageObject* const original : replaced_ ? loan_.GetAll() : originals_)
    editors::MoveObject(*original, by);
  const std::unordered_set<const CJXQPDF_PageObject*> companions(companions_.begin(), companions_.end());
  // Companions may have been deleted, so their pointers are only looked up among the objects of
  // the page, and what is found there is moved.
  if (const CJXQPDF_Page* const page = companions.empty() ? nullptr : table.GetPDFPage()) {
    for (const auto& object : page->GetObjects()) {
      if ((object->IsPath() || object->IsImage()) && companions.contains(object.get()))
        editors::MoveObject(*object, by);
    }
  }
  stretched_.MarkMoved(by);
  for (Layer* const layer : {&fills_, &rulings_}) {
    for (CJXQPDF_PageObject* const object : layer->objects) editors::MoveObject(*object, by);
    // Shapes move with their objects, so that the next Update compares against where these are
    // now.
    for (Shape& shape : layer->shapes) {
      shape.from = shape.from + by;
      shape.to = shape.to + by;
    }
  }
}

void TableDrawing::SetRemoved(const CJXQPDF_TableEditHandle& table, bool removed) {
  CJXQPDF_Page* const page = table.GetPDFPage();
  // The page is checked first, so without one removed_ keeps its value. Repeating the same state
  // does nothing, which keeps the objects from being taken twice.
  if (!page || std::exchange(removed_, removed) == removed) return;
  if (removed) {
    removed_objects_.Take(*page, GetObjects());
  } else {
    removed_objects_.GiveBack();
  }
}

PageObjects TableDrawing::GetObjects() const {
  if (!replaced_) return originals_;
  PageObjects objects = fills_.objects;
  objects.insert(objects.end(), rulings_.objects.begin(), rulings_.objects.end());
  return objects;
}
