#include "editors/section/controller/text_of_cell.h"

#include <algorithm>
#include <cmath>

#include "editors/section/drawn_table.h"
#include "editors/section/page_content.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

namespace editors {
namespace {

// The paths of a page as it is shown, and which of them colour an area.
struct DrawnPaths {
  std::vector<pdf::PathEdges> edges;
  std::vector<bool> are_grounds;
};

DrawnPaths PathsOn(const CJXQPDF_Page& page, const CJXQ_Matrix& from_page) {
  DrawnPaths paths;
  for (const PlacedObject& placed : ContentOf(page)) {
    const CJXQPDF_PathObject* const path = placed.object->AsPath();
    if (!path) continue;
    const CJXQ_FloatRect box = placed.GetBoxIn({});
    paths.edges.push_back(pdf::EdgesOf(*path, placed.forms.ToPage() * from_page));
    paths.are_grounds.push_back(!path->stroke && std::min(box.Width(), box.Height()) > kThickestRule);
  }
  return paths;
}

// Whether the cell was made of several: the columns of other rows are parted by rules, or else by their
// grounds, but the cell has a single one.
bool IsJoined(const DrawnTable& table, const DrawnPaths& paths) {
  const float left = table.rect.left + 2 * kRuleReach, right = table.rect.right - 2 * kRuleReach;
  const auto parts_columns = [&](const CJXQ_FloatRect& edge) {
    return edge.Width() <= edge.Height() && edge.left > left && edge.right < right;
  };
  CJXQ_FloatRect inner = table.cell;
  inner.Inflate(-kRuleReach, -kRuleReach);
  const auto fills_cell = [&](const pdf::PathEdges& edges) {
    CJXQ_FloatRect box = edges.front();
    for (const CJXQ_FloatRect& edge : edges) box.Union(edge);
    return box.ContainsRect(inner);
  };
  bool have_grounds = false, has_ground = false;
  for (const size_t i : table.paths) {
    const bool parts = std::ranges::any_of(paths.edges[i], parts_columns);
    if (parts && !paths.are_grounds[i]) return true;
    have_grounds |= parts;
    has_ground |= paths.are_grounds[i] && fills_cell(paths.edges[i]);
  }
  return have_grounds && has_ground;
}

bool StandsAcross(const CJXQ_FloatRect& text, const CJXQ_FloatRect& other) {
  return text.left < other.right && other.left < text.right;
}

// Whether texts stand in line above or below `x`, but none of the row's own does. A title runs across several
// columns: its row has no fields.
bool IsEmptyField(float x, std::span<const CJXQ_FloatRect> row, std::span<const CJXQ_FloatRect> others) {
  constexpr float kSamePlace = 1.5f;
  constexpr int kLeastTexts = 2;
  const auto are_in_line = [&](const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
    return std::abs(a.left - b.left) < kSamePlace || std::abs(a.right - b.right) < kSamePlace ||
           std::abs(a.Center().x - b.Center().x) < kSamePlace;
  };
  const auto is_title = [&](const CJXQ_FloatRect& text) {
    return std::ranges::any_of(others, [&](const CJXQ_FloatRect& a) {
      return StandsAcross(text, a) && std::ranges::any_of(others, [&](const CJXQ_FloatRect& b) {
               return StandsAcross(text, b) && a.right < b.left && a.bottom < b.top && b.bottom < a.top;
             });
    });
  };
  if (std::ranges::any_of(row, is_title)) return false;
  return std::ranges::any_of(others, [&](const CJXQ_FloatRect& model) {
    if (x < model.left || x > model.right) return false;
    CJXQ_FloatRect column = model;
    int count = 0;
    for (const CJXQ_FloatRect& text : others) {
      if (!are_in_line(text, model)) continue;
      column.Union(text);
      ++count;
    }
    return count >= kLeastTexts &&
           std::ranges::none_of(row, [&](const auto& text) { return StandsAcross(text, column); });
  });
}

}  // namespace

// Returns the place in the text of the table cell around `point` that is nearest to it, else `point`.
CJXQ_PointF FindTextOfCell(const CPDFSDK_ViewPage& page, std::span<const PageItem> items, CJXQ_PointF point) {
  constexpr float kMoreCells = 3;
  const CJXQPDF_Page& pdf_page = *page.PageViewGetPDFPage();
  // The table is upright as the page is shown.
  const TurnedBox shown({}, page.PageViewGetRotationDegrees(), pdf_page);
  const DrawnPaths paths = PathsOn(pdf_page, shown.FromPage());
  const CJXQ_PointF pressed = shown.FromPage().Transform(point);
  const std::optional<DrawnTable> table = FindDrawnTable(pressed, paths.edges);
  // A single cell is a frame.
  if (!table || (table->rect.Width() < table->cell.Width() + kMoreCells &&
                 table->rect.Height() < table->cell.Height() + kMoreCells)) {
    return point;
  }

  CJXQ_FloatRect cell = table->cell;
  cell.Inflate(kRuleReach, kRuleReach);
  std::optional<PageItem> nearest;
  std::vector<CJXQ_FloatRect> row, others;
  float least = 0, highest_bottom = cell.bottom, lowest_top = cell.top;
  for (const PageItem& item : items) {
    if (item.rect.IsEmpty() || (item.section && item.section->IsDeleted())) continue;
    const CJXQ_FloatRect text = shown.FromPage().TransformRect(item.Turned(pdf_page).OnPage());
    if (!cell.ContainsRect(text)) {
      if (table->rect.ContainsRect(text)) others.push_back(text);
      continue;
    }
    row.push_back(text);
    highest_bottom = std::max(highest_bottom, text.bottom);
    lowest_top = std::min(lowest_top, text.top);
    const float distance = std::max({text.left - pressed.x, pressed.x - text.right, 0.0f});
    if (nearest && distance >= least) continue;
    nearest = item;
    least = distance;
  }
  // Where no rules part the columns, the texts of a row stand side by side. Those below one another may be a
  // whole page with rules around it.
  if (!nearest || highest_bottom >= lowest_top) return point;
  if (!IsJoined(*table, paths) && IsEmptyField(pressed.x, row, others)) return point;
  const TurnedBox box = nearest->Turned(pdf_page);
  const CJXQ_PointF upright = box.FromPage().Transform(point);
  // On the edge itself a press would take hold of the frame.
  constexpr float kInside = 0.5f;
  CJXQ_FloatRect text = box.Rect();
  text.Inflate(-std::min(kInside, text.Width() / 2), -std::min(kInside, text.Height() / 2));
  return box.ToPage().Transform({std::min(std::max(upright.x, text.left), text.right),
                                 std::min(std::max(upright.y, text.bottom), text.top)});
}

bool IsInEmptyTickBox(const CJXQPDF_PageObjects& page, CJXQ_PointF point) {
  constexpr float kSmallest = 5, kLargest = 30, kSquare = 1, kTouching = 1;
  const std::vector<PlacedObject> content = ContentOf(page);
  return std::ranges::any_of(content, [&](const PlacedObject& placed) {
    CJXQ_FloatRect box = placed.GetBoxIn({});
    if (!placed.object->IsPath() || !box.ContainsPoint(point.x, point.y) || box.Height() < kSmallest ||
        box.Height() > kLargest || std::abs(box.Width() - box.Height()) > kSquare ||
        GroundsInRows(*placed.list).Contains(*placed.object->AsPath()))
      return false;
    box.Inflate(-kTouching, -kTouching);
    return std::ranges::none_of(content, [&](const PlacedObject& other) {
      return other.object->IsText() && other.GetBoxIn({}).Overlaps(box);
    });
  });
}

bool HasBoxBetween(const CJXQPDF_PageObjects& page, const TurnedBox& text, CJXQ_PointF point) {
  const CJXQ_PointF upright = text.FromPage().Transform(point);
  const CJXQ_FloatRect& rect = text.Rect();
  if (rect.left <= upright.x && upright.x <= rect.right) return false;
  return std::ranges::any_of(ContentOf(page), [&](const PlacedObject& placed) {
    if (!placed.object->IsPath()) return false;
    const CJXQ_FloatRect box = placed.GetBoxIn(text.FromPage());
    const bool begins_between = rect.right <= box.left && box.left <= upright.x;
    const bool ends_between = upright.x <= box.right && box.right <= rect.left;
    return box.bottom <= upright.y && upright.y <= box.top && (begins_between || ends_between);
  });
}

}  // namespace editors
