#pragma once

#include <unordered_map>
#include <unordered_set>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// The thick borders of a page that are drawn cell by cell. By itself such a piece is as stout as a small
// area; only with those before and behind it does it make a rule.
//
//   ====|====|====
//   a   |b   |c
//   ====|====|====
class ThickBorders {
 public:
  // Makes the box of a piece as thin as a rule of its length may be; returns any other box as it is. `link`
  // is the path that has this box on the page.
  static CJXQDFLR_Rect BoxAsRule(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& box);
  // The same for one side of a path that may draw the boxes around cells.
  static CJXQDFLR_Rect SideAsRule(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& side);
  // Returns how thick such sides are drawn; 0 for any other path.
  static float ThicknessOfSides(const CJXQDFLR_PageObjectElement& link);

 private:
  static const ThickBorders& Of(CJXQDFLR_RecognizeContext& context);
  void Find(const CJXQDFLR_RecognizeContext& context);

  std::unordered_set<const CJXQDFLR_PageObjectElement*> pieces_;
  std::unordered_map<const CJXQDFLR_PageObjectElement*, float> cells_;  // with the thickness of their sides
  size_t links_seen_ = 0;
};

}  // namespace layout
