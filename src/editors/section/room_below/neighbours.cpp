/*
 * Gathers what stands on a page into one list of neighbours, each with a box, a way to move it and
 * the text it goes with. NeighboursOn starts from the texts it is given, adds page objects and
 * then annotations, and asks TextUnder, through an index of boxes, which text each of these lies
 * on. What follows a text is sorted to the end, behind all that moves by itself. DrawingsOn lists
 * paths alone and gives them no way to move. BoxIn later turns a neighbour's box into the axes of
 * a text.
 */
#include "editors/section/room_below/neighbours.h"

#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <utility>

#include "editors/section/drawn_table.h"
#include "editors/section/moving.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_moving.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/text/merge/box_index.h"

namespace editors {
namespace {

// NeighboursOn widens the boxes of its index by this as well. With a smaller reach there, the
// index would miss texts that TextUnder accepts.
constexpr float kReach = 1;  // of a text

float AreaOf(const CJXQ_FloatRect& rect) { return rect.Width() * rect.Height(); }

// Rules that reach beyond a text belong to a table or the page, even where they touch the text.
bool IsLongerRule(const CJXQ_FloatRect& box, const CJXQ_FloatRect& text) {
  constexpr float kUnderlineReach = 2;
  // With a text from 100 to 200, a thin line from 99 to 201 can still underline it, while one from
  // 97 to 203 is longer on both sides.
  const bool is_wider = box.left < text.left - kUnderlineReach || box.right > text.right + kUnderlineReach;
  const bool is_taller = box.bottom < text.bottom - kUnderlineReach || box.top > text.top + kUnderlineReach;
  return (box.Height() < kThickestRule && is_wider) || (box.Width() < kThickestRule && is_taller);
}

// Some producers give each text of a slide a ground without colour.
bool IsTransparent(const CJXQPDF_PageObject& object) {
  const CJXQPDF_PathObject* const path = object.AsPath();
  return path && path->IsFilled() && !path->stroke && path->general_state.GetFillAlpha() == 0;
}

// Returns the key of the text in whose margin a comment stands, or null.
const void* TextBeside(const CJXQ_FloatRect& comment, std::span<const Neighbour> texts) {
  constexpr float kMargin = 40;
  const CJXQ_PointF centre = comment.Center();
  for (const Neighbour& text : texts) {
    CJXQ_FloatRect around = text.on_page;
    around.Inflate(kMargin, 0);
    // Only the sides are widened: beside a text from 100 to 300, a comment centred at 330 belongs
    // to it if that centre is level with the text. The first match wins.
    if (around.ContainsPoint(centre.x, centre.y)) return text.key;
  }
  return nullptr;
}

}  // namespace

CJXQ_FloatRect Neighbour::BoxIn(const CJXQ_Matrix& from_page) const {
  const CJXQ_FloatRect box = from_page.TransformRect(on_page);
  if (!IsSlanted(from_page)) return box;
  if (slanted) return (slanted->ToPage() * from_page).TransformRect(slanted->Rect());
  if (!path || path->path.GetPoints().empty()) return box;
  // Points go from the path through its forms to the page, and then to the axes of the text. A
  // line from (0, 0) to (100, 100) has a box about 141 by 141 in axes turned by 45 degrees, but
  // its points span 141 by 0.
  const CJXQ_Matrix matrix = path->matrix * forms.ToPage() * from_page;
  std::vector<float> xs, ys;
  for (const CJXQ_PathPoint& point : path->path.GetPoints()) {
    const CJXQ_PointF here = matrix.Transform(point.position());
    xs.push_back(here.x);
    ys.push_back(here.y);
  }
  CJXQ_FloatRect drawn = {std::ranges::min(xs), std::ranges::max(xs), std::ranges::min(ys),
                          std::ranges::max(ys)};
  // Control points of curves may lie outside what is drawn, so the result never exceeds the turned
  // box.
  drawn.Intersect(box);
  return drawn;
}

bool Neighbour::IsWhiteGround() const { return path && editors::IsWhiteGround(*path); }

const void* TextUnder(const CJXQ_FloatRect& box, std::span<const Neighbour> texts) {
  constexpr float kMuchLarger = 2;
  const CJXQ_PointF centre = box.Center();
  for (const Neighbour& text : texts) {
    if (text.slanted) continue;
    CJXQ_FloatRect around = text.on_page;
    around.Inflate(kReach, kReach);
    // Area and both sides are limited. A text of 100 by 10 reaches 102 by 12, an area of 1224: a
    // box of 150 by 20 passes for width and height, yet its 3000 exceeds 2448.
    if (around.ContainsPoint(centre.x, centre.y) && AreaOf(box) < kMuchLarger * AreaOf(around) &&
        box.Width() < kMuchLarger * around.Width() && box.Height() < kMuchLarger * around.Height() &&
        !IsLongerRule(box, text.on_page))
      return text.key;
  }
  return nullptr;
}

void TellAnnotationMoved(CPDFSDK_ViewPage& page_view, const CJXQPDF_Annot& annot) {
  const int index = page_view.PageViewGetAnnotIndex(page_view.FindAnnotByAnnot(&annot));
  page_view.GetEnvironment().GetHost().OnAnnotationChanged(page_view.PageViewGetPageIndex(), index,
                                                           pdf::AnnotationEvent::Moved);
}

std::vector<Neighbour> NeighboursOn(CPDFSDK_ViewPage& page_view, TextsAround around) {
  std::vector<Neighbour> neighbours = std::move(around.texts);
  const size_t text_count = neighbours.size();
  // The span is made anew at each call, since adding neighbours may reallocate the vector. The
  // count is taken before that, so only texts are searched.
  const auto texts = [&] { return std::span(neighbours).first(text_count); };
  std::vector<CJXQ_FloatRect> reached;
  for (const Neighbour& text : texts()) {
    reached.push_back(text.on_page);
    reached.back().Inflate(kReach, kReach);
  }
  const pdf::BoxIndex index(std::move(reached));
  const auto text_under = [&](const CJXQ_FloatRect& box) -> const void* {
    const CJXQ_PointF centre = box.Center();
    const std::optional<size_t> text =
        index.FindFirst({centre.x, centre.x, centre.y, centre.y}, 0,
                        [&](size_t i) { return TextUnder(box, texts().subspan(i, 1)) != nullptr; });
    return text ? neighbours[*text].key : nullptr;
  };

  constexpr float kHeadHeight = 10;
  std::map<const CJXQPDF_PageObjects*, GroundsInRows> grounds;
  std::vector<CJXQ_FloatRect> unseen;  // words of a scan, which stay where its picture shows them
  for (const PlacedObject& placed : ContentOf(*page_view.PageViewGetPDFPage())) {
    CJXQPDF_PageObject& object = *placed.object;
    if (IsTransparent(object) || around.in_tables.contains(&object)) continue;
    if (IsUnseenText(object)) {
      unseen.push_back(placed.GetShownBox());
      continue;
    }
    const auto is_in_row = [&] {
      // The grounds of a list are worked out once, when first asked for, and then shared by its
      // other paths.
      return object.IsPath() &&
             grounds.try_emplace(placed.list, *placed.list).first->second.Contains(*object.AsPath());
    };
    // Behind the line of a text its cell may have a ground of its own. That grows with the row.
    const bool is_ground = around.objects.contains(&object);
    if (is_ground && !is_in_row()) continue;
    const CJXQ_FloatRect shown = placed.GetShownBox();
    CJXQ_FloatRect head = shown;  // of a ground that may have grown already
    // The centre of a tall ground may lie far below its text. For one from 500 to 700 only 690 to
    // 700 is tested, at 695 instead of 600; lower ones stay whole.
    if (is_ground) head.bottom = std::max(head.bottom, head.top - kHeadHeight);
    const void* text = text_under(head);
    if (is_ground && !text) continue;
    const void* const ground_of = is_ground ? text : nullptr;
    // A ground keeps its text in `ground_of` alone, and other paths in a row follow none.
    if (text && (is_ground || is_in_row())) text = nullptr;
    neighbours.push_back({.key = &object,
                          .on_page = shown,
                          .move = [placed](CJXQ_PointF by) { placed.forms.Move(*placed.object, by); },
                          .has_ink = HaveInk({&object}),
                          .is_image = object.IsImage(),
                          .path = object.AsPath(),
                          .forms = placed.forms,
                          .follows = text,
                          .ground_of = ground_of,
                          .image = object.AsImage()});
  }

  const CJXQPDF_AnnotList* const annotations = page_view.GetAnnotList();
  for (const pdf::AnnotPtr& annot : annotations ? annotations->GetAnnots() : std::vector<pdf::AnnotPtr>{}) {
    const CJXQ_ByteString kind = AnnotGetSubtype(*annot);
    if (kind == "Popup") continue;  // it moves with what it belongs to
    const CJXQ_FloatRect box = AnnotGetRectFromDict(*annot);
    const void* text = kind == "Widget" ? nullptr : text_under(box);
    if (!text && kind == "Text") text = TextBeside(box, texts());
    // A mark on words of a scan stays with the picture, unless it already follows a text.
    if (!text && std::ranges::any_of(unseen, [&](const auto& word) { return word.Overlaps(box); })) continue;
    neighbours.push_back({.key = &annot->GetDict(),
                          .on_page = box,
                          .move =
                              [&page_view, annot](CJXQ_PointF by) {
                                // The move comes first, so that the host is told once the
                                // annotation is in its new place.
                                AnnotMoveBy(*annot, by);
                                TellAnnotationMoved(page_view, *annot);
                              },
                          .has_ink = box.Width() > 0 || box.Height() > 0,
                          .is_annotation = true,
                          .follows = text});
  }
  // Being stable, this keeps the order within both groups, so texts that follow nothing stay in
  // front.
  std::ranges::stable_partition(neighbours, [](const Neighbour& neighbour) { return !neighbour.follows; });
  return neighbours;
}

std::vector<Neighbour> DrawingsOn(const CJXQPDF_Page& page) {
  std::vector<Neighbour> drawings;
  for (const PlacedObject& placed : ContentOf(page)) {
    CJXQPDF_PathObject* const path = placed.object->AsPath();
    if (!path || IsTransparent(*path)) continue;
    // `move` is empty here, and calling it would throw.
    drawings.push_back(
        {.key = path, .on_page = placed.GetShownBox(), .move = {}, .path = path, .forms = placed.forms});
  }
  return drawings;
}

}  // namespace editors
