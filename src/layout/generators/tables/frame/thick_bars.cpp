/*
 * Tests whether a region still has a frame when its thick filled bars no longer count as rulings.
 * The trial runs on a copy of the picture, and the marks, rulings and element lists take over the
 * result only after both the line check and the frame detection have passed.
 */
#include "layout/generators/tables/frame/thick_bars.h"

#include <unordered_set>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/path_element.h"
#include "layout/generators/tables/frame/framed_section.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Equal sides rule a mark out, as such a fill has no long direction to act as a bar.
bool IsThickBar(const CJXQDFLR_ContentElement& element, const ElementMark& mark) {
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  const CJXQDFLR_Rect& box = mark.place.rect;
  return path && path->IsFilledPath() && !mark.HasSegments() && box.Width() != box.Height() &&
         box.ShortSide() > thickest::kHairline;
}

}  // namespace

std::optional<ElementList> RetryWithoutThickBars(TableRegion& region, ElementList& frame) {
  if (frame.empty()) return std::nullopt;
  std::vector<ElementMark*> bars;
  ElementList others;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    for (ElementMark& mark : entry.marks) {
      if (!mark.IsRule()) continue;
      if (IsThickBar(*entry.element, mark)) {
        bars.push_back(&mark);
      } else if (others.empty() || others.back() != entry.element) {
        // The marks of one entry come in succession, so comparing with the last element is enough
        // to list it once.
        others.push_back(entry.element);
      }
    }
  }
  const LayerBitmap copy = bars.empty() ? nullptr : CropBitmap(region.picture(), region.picture().Bounds());
  if (!copy) return std::nullopt;
  for (const ElementMark* bar : bars) TurnRulingIntoArea(*copy, bar->place.box);
  RunMaps lines = FindRunMaps(*copy);
  if (AdjacentIndexRatios(LinesOf(lines))) return std::nullopt;

  // The detection works on the region itself, so its rulings are saved here and put back whether
  // it succeeds or not.
  const RulingGrid rulings = region.rulings;
  const bool were_extracted = region.rulings_extracted;
  const bool is_framed = DetectFramedSection(region, *copy);
  region.rulings = rulings;
  region.rulings_extracted = were_extracted;
  if (!is_framed) return std::nullopt;

  for (ElementMark* bar : bars) region.Demote(*bar);
  region.rulings.positions = LinesOf(lines);
  // Moved last, because the positions above are read from the same maps.
  region.rulings.lengths = std::move(lines);
  const std::unordered_set<const CJXQDFLR_ContentElement*> held(others.begin(), others.end());
  const auto is_held = [&](const CJXQDFLR_ContentElement* element) { return held.contains(element); };
  std::erase_if(frame, is_held);
  std::erase_if(region.elements, is_held);
  region.elements.insert(region.elements.end(), frame.begin(), frame.end());
  return others;
}

}  // namespace layout
