/*
 * Shares the loose elements of a region out among its cells, cutting texts and filled paths at the
 * borders on the way. For each cell the elements nearby are fetched, cut, sorted and tested, and
 * those that belong leave the pool, so the order of the cells matters: what one has taken, no
 * later one gets. Each cut is noted in both directions, forward to place the pieces in the section
 * and backward to find the marks of their source. Finish comes last, because it empties the pool.
 */
#include "layout/generators/tables/cells/cell_content.h"

#include <utility>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/tables/cells/whole_words.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Text reaches further by the height of its font than by its glyphs.
CJXQDFLR_Rect WidestBox(const CJXQDFLR_ContentElement& element) {
  return BoxOf(element).United(BoxOf(element, Measure::kFontClipped));
}

std::vector<CJXQDFLR_Rect> WidestBoxes(ElementSpan elements) {
  std::vector<CJXQDFLR_Rect> boxes;
  boxes.reserve(elements.size());
  for (const CJXQDFLR_ContentElement* element : elements) boxes.push_back(WidestBox(*element));
  return boxes;
}

// A box that surrounds the cell crosses its border too; one wholly inside or wholly outside does
// not.
bool CrossesBorder(const CJXQDFLR_Rect& cell, const CJXQDFLR_Rect& box) {
  return cell.Intersects(box) && !cell.Contains(box);
}

}  // namespace

// ---- Loose elements

LooseElements::LooseElements(ElementSpan elements)
    : boxes_(WidestBoxes(elements)), elements_(elements.begin(), elements.end()) {
  for (int i = 0; i < std::ssize(elements_); ++i) indices_[elements_[i]] = i;
}

// The index from the grid must equal the position at which the element is appended, or Near would
// return the wrong elements.
void LooseElements::Add(CJXQDFLR_ContentElement& element) {
  indices_[&element] = boxes_.Add(WidestBox(element));
  elements_.push_back(&element);
}

// Only the slot is cleared, while the box stays in the grid, so the indices of all others remain
// valid. An element that is not in the pool is ignored.
void LooseElements::Remove(const CJXQDFLR_ContentElement& element) {
  const auto found = indices_.find(&element);
  if (found == indices_.end()) return;
  elements_[found->second] = nullptr;
  indices_.erase(found);
}

ElementList LooseElements::Near(const CJXQDFLR_Rect& box) const {
  ElementList found;
  for (const int index : boxes_.Meeting(box)) {
    if (elements_[index]) found.push_back(elements_[index]);
  }
  SortInPaintingOrder(found);
  return found;
}

// The grid keeps its boxes though the list is gone, so Near must not be called afterwards.
ElementList LooseElements::TakeAll() {
  ElementList all = std::move(elements_);
  std::erase(all, nullptr);
  SortInPaintingOrder(all);
  indices_.clear();
  return all;
}

struct CellContentCollector::Place {
  CJXQDFLR_Rect cell;
  CJXQDFLR_Rect with_margin;
  std::unordered_set<int> text_objects = {};  // of which the cell has a piece already
  // Texts that a word made longer than what lies in the cell, or shorter, with what was cut off them.
  std::unordered_set<const CJXQDFLR_ContentElement*> own_words = {}, words_of_others = {};
};

// ---- Cutting

CellContentCollector::CellContentCollector(TableRegion& region)
    : region_(region),
      section_box_(BoxOf(region.section())),
      unit_(region.section_pixel_size()),
      loose_(region.elements) {}

// Links the tail in right behind the element and hands it the element's former successor. If A
// leads to C and A is cut again into A and B, the chain becomes A, B, C. The first cut leaves a
// null behind the tail, which ends the chain.
void CellContentCollector::NoteCut(CJXQDFLR_ContentElement& element, CJXQDFLR_ContentElement& tail) {
  next_piece_[&tail] = std::exchange(next_piece_[&element], &tail);
  cut_from_[&tail] = &element;
}

// At most the piece in front of the cell, the one in it and the one behind.
void CellContentCollector::CutTexts(Place& place, ElementList& candidates) {
  constexpr float kHalf = 0.5f;
  const CJXQDFLR_Rect& cell = place.cell;
  ElementList pieces;
  for (CJXQDFLR_ContentElement* element : candidates) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text || !CrossesBorder(cell, BoxOf(*text, Measure::kFontClipped))) continue;
    std::optional<CJXQDFLR_IntRange> inside = text->FindCharRangeInRect(cell, kHalf);
    const CJXQDFLR_IntRange by_characters = inside.value_or(CJXQDFLR_IntRange{});
    if (by_characters.HasLength()) {
      inside = KeepWordsWhole(*text, by_characters, cell);
    } else {
      inside = text->FindCharRangeAtGap(cell);
    }
    // Keeping words whole has changed the range, so shares of area would now give the wrong
    // answer. The texts concerned are listed in the place, and BelongsToCell asks these lists
    // before it measures anything.
    const bool is_moved = by_characters.HasLength() && *inside != by_characters;
    if (is_moved && !inside->HasLength()) place.words_of_others.insert(text);
    if (!inside || !inside->HasLength()) continue;

    // Read before any cut, since cutting shortens the text. Indices count on through the pieces:
    // with 0 to 20 as the whole and 5 to 12 inside, the cuts at 5 and 12 leave 0 to 5, 5 to 12 and
    // 12 to 20.
    const CJXQDFLR_IntRange whole = text->GetCharIntRange();
    if (inside->begin > whole.begin && inside->begin < whole.end) {
      CJXQDFLR_TextElement& tail = text->SplitOffTail(inside->begin);
      NoteCut(*text, tail);
      pieces.push_back(&tail);
      if (is_moved) place.words_of_others.insert(text);
      text = &tail;
    }
    if (inside->end < whole.end && inside->end > text->GetCharIntRange().begin) {
      CJXQDFLR_TextElement& tail = text->SplitOffTail(inside->end);
      NoteCut(*text, tail);
      pieces.push_back(&tail);
      if (is_moved) place.words_of_others.insert(&tail);
    }
    if (is_moved) place.own_words.insert(text);
  }
  // The pieces wait until the loop is over, because appending to the candidates would invalidate
  // its iterators. The text in front keeps its old, wider box in the pool, so Near may still offer
  // it where it no longer reaches; BelongsToCell measures it afresh.
  for (CJXQDFLR_ContentElement* piece : pieces) loose_.Add(*piece);
  candidates.insert(candidates.end(), pieces.begin(), pieces.end());
}

// Whether the parts of a path stand apart, like the dots of a leader or the fills of several cells.
bool CellContentCollector::IsScattered(const CJXQDFLR_PathElement& path) {
  constexpr int kManyParts = 100;
  constexpr float kOneUnit = 1.05f, kShareOfRows = 0.8f;
  const int parts = path.GetCharIntRange().Length();
  const CJXQDFLR_Rect box = BoxOf(path);
  // The budget comes last in the condition, so that only paths that are really measured use it up.
  // Once it is spent, paths count as not scattered and stay whole.
  if (parts < 2 || (parts > kManyParts && box.LongSide() < kOneUnit * unit_) || ElementPartsHaveMarks(path) ||
      !region_.context().budget.Spend(parts)) {
    return false;
  }
  PerAxis<CJXQDFLR_RangeList> covered;
  const auto add = [&](const CJXQDFLR_Rect& part) {
    covered.x.InsertRange(part.Horizontal());
    covered.y.InsertRange(part.Vertical());
  };
  const CJXQDFLR_IntRange segments = path.GetSegmentRange(), shapes = path.GetShapeRange();
  for (int i = segments.begin; i < segments.end; ++i) add(path.GetSegmentRect(i));
  for (int i = shapes.begin; i < shapes.end; ++i) add(path.GetShapeRect(i));
  const auto has_gaps = [&](const CJXQDFLR_RangeList& ranges, float usual) {
    // The gaps must be wider than usual on average: three gaps of 4 in total pass for a usual gap
    // of 1. Without gaps this is 0 > 0, which is false.
    return ranges.TotalGap() > static_cast<float>(ranges.GapCount()) * usual;
  };
  return has_gaps(covered.x, unit_) || has_gaps(covered.y, unit_ * kShareOfRows);
}

void CellContentCollector::CutPaths(const CJXQDFLR_Rect& cell, ElementList& candidates) {
  const CJXQDFLR_Rect page = region_.context().GetPageRect();
  ElementList kept;
  for (CJXQDFLR_ContentElement* element : candidates) {
    CJXQDFLR_PathElement* path = AsPathElement(element);
    if (!path || dense_paths_.contains(path) || !CrossesBorder(cell, BoxOf(*path)) || path->IsStrokedPath() ||
        !path->IsFilledPath()) {
      kept.push_back(element);
      continue;
    }
    if (!IsScattered(*path)) {
      // The verdict does not depend on the cell, so it is remembered and the next cell need not
      // pay for the measuring again.
      dense_paths_.insert(path);
      kept.push_back(element);
      continue;
    }
    ElementList pieces{path};
    // Cuts off everything behind the first part until one is left, so five parts take four cuts
    // and give five pieces.
    while (path->GetCharIntRange().Length() > 1) {
      CJXQDFLR_PathElement& tail = path->SplitOffTail(path->GetCharIntRange().begin + 1);
      NoteCut(*path, tail);
      pieces.push_back(&tail);
      path = &tail;
    }
    // The first piece is the element itself. It must be removed and added again, or it would still
    // be found by the box of the whole path.
    loose_.Remove(*element);
    for (CJXQDFLR_ContentElement* piece : pieces) {
      if (BoxOf(*piece).Intersects(page) && ElementRendersVisiblePixels(*piece)) {
        loose_.Add(*piece);
        kept.push_back(piece);
      } else {
        // Such a piece goes to no cell, but it stays in the chain of cuts, so Finish still stores
        // it in the section.
        set_aside_.push_back(piece);
      }
    }
  }
  candidates = std::move(kept);
}

void CellContentCollector::Finish() {
  region_.elements = loose_.TakeAll();
  if (next_piece_.empty()) return;
  ElementList content;
  // Follows each child with the pieces cut from it, which puts them at the same place in the
  // painting order.
  for (CJXQDFLR_ContentElement* element : Content(region_.section())) {
    while (element) {
      content.push_back(element);
      const auto next = next_piece_.find(element);
      element = next == next_piece_.end() ? nullptr : next->second;
    }
  }
  StoreChildren(region_.section(), std::move(content));
}

// ---- Collecting

CellDiagonals CellContentCollector::TakeDiagonals(const CJXQDFLR_Rect& cell) {
  ElementList candidates = loose_.Near(cell);
  CellDiagonals found = ExtractCellDiagonals(cell, region_, candidates);
  // The candidates are a copy, so the pool has to be told separately what was taken.
  for (const CJXQDFLR_ContentElement* path : found.paths) loose_.Remove(*path);
  return found;
}

ElementList CellContentCollector::CollectCellContent(const CJXQDFLR_Rect& cell) {
  constexpr float kMostMargin = 0.1f;
  // The margin is one unit, but at most a tenth of the cell: with a unit of 1, a cell 6 wide gets
  // 0.6 and one 50 wide gets 1.
  Place place{cell, cell.Inflated(std::min(unit_, kMostMargin * cell.Width()),
                                  std::min(unit_, kMostMargin * cell.Height()))};
  ElementList candidates = loose_.Near(place.with_margin);
  CutTexts(place, candidates);
  CutPaths(cell, candidates);
  // Cutting has appended pieces at the end, and the content must be in painting order.
  SortInPaintingOrder(candidates);

  ElementList content;
  for (CJXQDFLR_ContentElement* element : candidates) {
    if (!BelongsToCell(*element, place)) continue;
    // Noted while the loop runs, so that later pieces of the same text object get in with a
    // smaller share.
    if (element->IsText()) place.text_objects.insert(element->GetPageObjectIndex());
    loose_.Remove(*element);
    content.push_back(element);
  }
  return content;
}

// The lists made by CutTexts decide first, then the share of the element's box that lies in the
// cell. The first test that settles the matter ends it.
bool CellContentCollector::BelongsToCell(const CJXQDFLR_ContentElement& element, const Place& place) const {
  constexpr float kShareBesideSibling = 0.1f, kHalf = 0.5f, kLeastShareInside = 0.15f;
  constexpr PerEdition<float> kCharactersOutside{.full = 0.45f, .lite = 0.5f};
  if (place.own_words.contains(&element)) return true;
  if (place.words_of_others.contains(&element)) return false;
  const CJXQDFLR_Rect& cell = place.cell;
  const CJXQDFLR_Rect box = BoxOf(element), common = cell.Intersection(box);

  bool is_inside = place.with_margin.Contains(BoxOf(element, Measure::kFontClipped)) && !common.IsInvalid();
  // An overlap without area counts only if the cell or the element has none itself, as with a thin
  // rule. Merely touching the border is not enough.
  if (is_inside && !common.HasArea()) is_inside = !cell.HasArea() || !box.HasArea();
  // Must come before the share, which divides by this area.
  if (!box.HasArea()) return is_inside;

  const float share = common.Area() / box.Area();
  if (share > kShareBesideSibling && element.IsText() &&
      place.text_objects.contains(element.GetPageObjectIndex())) {
    return true;
  }
  if (share < kHalf) {
    if (IsSmallTextOfCell(element, place)) return true;
    if (!is_inside || share < kLeastShareInside) return false;
    // What reaches the edge of the section has no other cell beyond that.
    const float close = 0.1f * unit_;
    return std::ranges::any_of(
        base::kSides, [&](Side side) { return std::fabs(box.Edge(side) - section_box_.Edge(side)) < close; });
  }
  if (is_inside) return true;

  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    // The box may be half inside while the glyphs are not. If 47 of 100 units of character area
    // lie in the cell, the full edition goes on and the lite one refuses the text.
    float all = 0, inside = 0;
    for (const MeasuredChar& character : MeasuredChars(*text)) {
      all += character.Box().Area();
      inside += character.Box().Intersection(cell).Area();
    }
    if (all * kCharactersOutside[region_.edition()] > inside) return false;
  }
  return cell.Inflated(unit_, unit_).Contains(box);
}

// A character or two at the left border of the next cell, such as a currency sign.
bool CellContentCollector::IsSmallTextOfCell(const CJXQDFLR_ContentElement& element,
                                             const Place& place) const {
  constexpr float kLeastShare = 0.05f;
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text) return false;
  const CJXQDFLR_Rect box = BoxOf(*text);
  // The area is not zero here, as BelongsToCell has returned before for such boxes. Both left
  // corners must lie in the cell, and the text must stay small: with a unit of 4 its area must be
  // below 32.
  return place.cell.Intersection(box).Area() / box.Area() > kLeastShare &&
         place.cell.ContainsPoint({box.left, box.bottom}) && place.cell.ContainsPoint({box.left, box.top}) &&
         box.Area() < 2 * unit_ * unit_ && !CheckTextMarkNeighbours(place.cell, *text);
}

// Whether small text goes on outside the cell: the picture shows more text at its right, or none at its left.
bool CellContentCollector::CheckTextMarkNeighbours(const CJXQDFLR_Rect& cell,
                                                   const CJXQDFLR_TextElement& text) const {
  constexpr int kReach = 2;  // pixels
  for (const MeasuredChar& character : MeasuredChars(text)) {
    if (character.kind != CharKind::kBlank && !character.Box().Intersects(cell)) return true;
  }
  PixelRect box;
  // A piece that was cut off may have no marks of its own, so those of its source are used, and
  // the box then spans all of that.
  for (const ElementMark& mark : region_.marks.Of(FindRecordedSourceElement(text))) box.Union(mark.place.box);
  // Without marks the picture cannot be consulted, and the text is not claimed for the cell.
  if (box.IsEmpty()) return true;

  const KeyBitmap picture = region_.picture();
  const auto has_text = [&](const PixelRect& strip) { return picture.Any<IsTextPixel>(strip); };
  const int right = box.x + box.width, left = std::max(box.x - kReach, 0);
  const PixelRect behind{right, box.y, std::min(kReach, picture.width() - right), box.height};
  const PixelRect before{left, box.y, box.x - left, box.height};
  // At the right edge of the picture nothing can follow, so the text counts as complete whatever
  // stands at its left.
  if (behind.width < 1) return false;
  if (has_text(behind)) return true;
  return before.width >= 1 && !has_text(before);
}

// The element, or the one that it was cut from, as it was painted.
const CJXQDFLR_ContentElement& CellContentCollector::FindRecordedSourceElement(
    const CJXQDFLR_ContentElement& element) const {
  const CJXQDFLR_ContentElement* source = &element;
  while (region_.marks.Of(*source).empty()) {
    const auto cut = cut_from_.find(source);
    // No source has marks either. The element itself is returned, and the caller finds its marks
    // empty.
    if (cut == cut_from_.end()) return element;
    source = cut->second;
  }
  return *source;
}

}  // namespace layout
