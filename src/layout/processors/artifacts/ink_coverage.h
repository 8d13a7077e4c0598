#pragma once

// What of a block can a reader see? Content that is transparent, white on white, or painted over is found by
// its colours when each element is rendered alone, and by what was painted before and after it.

#include <unordered_map>

#include "base/work_limits.h"
#include "layout/basics/box_grid.h"
#include "layout/basics/run_stages.h"
#include "layout/elements/ink/color_sampling.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {

// One element, with what it shows when it is rendered alone. Dark text is sure to be seen, and rendered only
// for the sake of what lies over or under it: until then it counts as something of several colours. So a
// stage that judges an element reads its record as it is; one that asks for the colour of what lies beneath
// another calls `Measured`.
struct InkItem {
  bool IsOpaque() const { return color == 0 || color >> 24 >= 0xF0; }
  bool IsRuleOrDot() const { return box.IsRuleLike() || box.IsDotLike(); }
  bool IsPaintedBefore(const InkItem& other) const { return index < other.index; }

  CJXQDFLR_ContentElement* element;
  CJXQDFLR_Rect box;
  int index = -1;  // of its page object
  Argb color = 0;  // 0 where it shows several, or has not been rendered
  ColorCounts colors =
      {};  // groups of like colours; only of images, and of what is transparent or of several
  ColorCounts pixels = {};  // each colour; only of what is transparent or of several
  bool shows_only_white = false;
  bool is_measured = false;
  bool is_gone = false;
};

class InkCoverage {
 public:
  // `children` are those of the page that were set apart before.
  InkCoverage(CJXQDFLR_RecognizeContext& context, const std::vector<ChildRecord>& children,
              ElementList visible);

  // ---- The stages, in their order

  StageResult MeasureNext();  // looks at one element
  void DropTransparent();
  void DropUnderImages();
  void DropUnderShapes();
  void DropWhiteShapes();
  void DropNearWhite();
  void DropWhiteRules();

  ElementList TakeVisible();
  ElementList TakeDropped() { return std::move(dropped_); }

 private:
  // A shape that has been judged near white and kept, or one of another colour.
  struct Decided {
    int item;
    bool is_near_white = false;
    bool is_covered = false;  // lies within a white shape that can be seen
  };

  // Of all rules of the block; the second is what white ones look like.
  struct WhiteRules {
    bool prevail = false;  // over those of other colours
    int dots = 0;
    float thickness = 0;
  };

  const InkItem& Measured(int item);  // renders it, unless that has been done
  void Drop(int item);
  // The items painted before this one that meet `box`, the last first.
  std::vector<int> Beneath(int item, const CJXQDFLR_Rect& box);
  bool HasCostEnough() const { return comparisons_.IsExhausted(); }

  bool IsWhiteInkOnly(int item);
  bool CoversUnderImage(const InkItem& image, int below);
  bool IsLongOrJoinedRule(int item) const;
  bool HidesRest(const InkItem& shape, int rule);
  bool IsMarkedWatermark(const CJXQDFLR_ContentElement& element) const;
  bool HidesAnything(int item);

  std::vector<Decided*> DecidedMeeting(const CJXQDFLR_Rect& box);
  bool StandsOnWhite(const CJXQDFLR_Rect& inner);
  Argb TextColorFromRender(const InkItem& item);
  Argb TwoColorInkColor(const InkItem& item);
  bool IsThinWhiteRule(const InkItem& item) const;
  bool IsNearWhiteElementInvisible(const InkItem& item, const ColorCounts* colors);
  bool IsSolid(const InkItem& item, const ColorCounts* colors) const;
  void MarkCoveredBy(const InkItem& item);
  bool MakesVisible(const Decided& decided, const InkItem& item);
  bool IsWhiteThroughout(const InkItem& item);
  float WhiteDistance(Argb color, const CJXQDFLR_Rect& box, float usual) const;
  bool IsRuleOverWhiteOnly(int item);

  CJXQDFLR_RecognizeContext& context_;
  const std::vector<ChildRecord>& children_;
  const CJXQDFLR_Rect page_;
  ElementList visible_, dropped_;
  std::vector<InkItem> items_;  // in painting order
  std::optional<BoxGrid> grid_;
  std::unordered_map<int, CJXQDFLR_RangeList> hidden_;  // parts of rules, along them
  WhiteRules white_rules_;
  std::vector<Decided> decided_;
  std::optional<BoxGrid> decided_grid_;
  int decided_paths_ = 0;
  base::WorkBudget comparisons_;
};

}  // namespace layout
