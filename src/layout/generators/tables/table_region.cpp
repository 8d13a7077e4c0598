/*
 * Keeps the picture of a table section and the marks of its elements in step. The picture is
 * prepared on demand, and boxes are converted between the page and its pixels. Each change of a
 * mark's class first alters the pixels in the mark's box and then the mark itself, so that both
 * tell the same story.
 */
#include "layout/generators/tables/table_region.h"

#include "layout/generators/tables/mark_checks.h"

namespace layout {

TableRegion::TableRegion(Attempt& attempt, TableKind kind) : attempt(attempt), kind(kind) {}

bool TableRegion::EnsurePrepared() {
  constexpr Editions kFindsHiddenRules = kFullOnly;
  // A picture that is already there short-circuits the check, so repeated calls don't prepare it
  // again.
  return HasPicture() || PreCheck({.find_hidden_rules = IsRuledKind(kind) && kFindsHiddenRules[edition()]});
}

CJXQDFLR_RangeList TableRegion::Spans(Axis axis) const {
  CJXQDFLR_RangeList each, all;
  for (const CJXQDFLR_Rect& piece : painted) each.Append(Along(piece, axis));
  all.AddAll(each);
  return all;
}

void TableRegion::SetPicture(LayerBitmap bitmap, const CJXQDFLR_PixelGrid& grid, PixelPoint offset) {
  bitmap_ = std::move(bitmap);
  // Reads the member, because the parameter has just been moved from.
  pristine_ = CropBitmap(*bitmap_, KeyBitmap(*bitmap_).Bounds());
  grid_ = grid;
  offset_ = offset;
}

std::optional<PixelRect> TableRegion::PixelBox(const CJXQDFLR_Rect& box) const {
  const std::optional<PixelRect> pixels = ClipRectToGrid(grid_, box);
  // The grid counts from its own origin, the picture from offset_: with an offset of 100, grid
  // column 130 is column 30 here, and PageBox adds the 100 again.
  return pixels ? std::optional(pixels->Moved(PixelPoint{} - offset_)) : std::nullopt;
}

std::optional<PixelRect> TableRegion::PixelBox(const CJXQDFLR_ContentElement& element) const {
  return PixelBox(BoxOf(element));
}

CJXQDFLR_Rect TableRegion::PageBox(const PixelRect& pixels) const {
  return PixelRectToRect(grid_, pixels.Moved(offset_)).value_or(CJXQDFLR_Rect{});
}

void TableRegion::Promote(ElementMark& mark) {
  TurnAreaIntoRuling(picture(), mark.place.box);
  mark.ink = InkClass::kRule;
  mark.was_promoted = true;
}

void TableRegion::PromoteOver(ElementMark& mark) {
  MarkRectRuling(picture(), mark.place.box);
  mark.ink = InkClass::kRule;
  mark.was_promoted = true;
}

void TableRegion::Demote(ElementMark& mark) {
  TurnRulingIntoArea(picture(), mark.place.box);
  // was_promoted stays set, so a promoted mark can still be told after its demotion.
  mark.ink = InkClass::kGraphic;
}

void TableRegion::DemoteToText(ElementMark& mark) {
  TurnRulingIntoText(picture(), mark.place.box);
  mark.ink = InkClass::kText;
}

void TableRegion::MoveRule(ElementMark& mark, const PixelRect& box) {
  MarkRectRuling(picture(), box, MarkWhere::kOnlyUnmarked);
  // Needs the old box, so the mark takes the new one only afterwards.
  WeakenRulingMarks(picture(), mark.place.box);
  mark.place.box = box;
}

void TableRegion::DemoteElementRulings(ElementSpan rules) {
  for (const CJXQDFLR_ContentElement* element : rules) {
    for (ElementMark& mark : marks.Of(*element)) {
      if (mark.IsRule()) Demote(mark);
    }
  }
}

}  // namespace layout
