/*
 * Reads a page's structure tree for the comparison with earlier pages, clears leaves without a
 * valid box out of it, and judges whether two boxes hold the same place on different pages. The
 * walks skip decorations and set-aside content to differing degrees, so the function chosen
 * decides what a caller gets to move. Tidying first takes the content of leaves without a box and
 * then prunes, since the first step is what leaves them empty. Box matching treats thin rules
 * apart and falls back on the general tests when those give no answer.
 */
#include "layout/processors/cross_page/page_tree.h"

#include <map>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/watermarks/watermark_output.h"

namespace layout {
namespace {

constexpr int Red(Argb color) { return color >> 16 & 0xFF; }
constexpr int Green(Argb color) { return color >> 8 & 0xFF; }
constexpr int Blue(Argb color) { return color & 0xFF; }

bool IsLargeDrawing(const CJXQDFLR_StructureElement& element) {
  // Both limits must be passed: a figure with 1000 items, or one with an area of 200, still counts
  // as ordinary content.
  return element.Is(StructureType::kFigure) && element.GetContents().Count() > 1000 &&
         BoxOf(element).Area() > 200;
}

bool IsPageDecoration(const CJXQDFLR_StructureElement& element) {
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return element.Is(StructureType::kDecoration) &&
         (kind == Decoration::kFooter || kind == Decoration::kHeader || kind == Decoration::kWatermark);
}

// The type is tested on the children, not on the element passed in, so a leaf handed in directly
// is queued whatever it is. Decorations of other kinds are walked like text.
void QueueLeaves(CJXQDFLR_StructureElement& element, StructureList& leaves) {
  if (element.IsLeaf()) {
    leaves.push_back(&element);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (!child->Is(StructureType::kArtifacts) && !IsPageDecoration(*child)) QueueLeaves(*child, leaves);
  }
}

void CollectInvalidLeaves(CJXQDFLR_StructureElement& element, StructureList& leaves) {
  // Unlike QueueLeaves, this walk does enter headers, footers and watermarks.
  if (element.GetContents().Count() == 0 || element.Is(StructureType::kArtifacts)) return;
  if (element.IsLeaf()) {
    if (BoxOf(element).IsInvalid()) leaves.push_back(&element);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) CollectInvalidLeaves(*child, leaves);
}

struct Difference {
  bool IsBelow(float limit) const { return width < limit && height < limit; }

  float width, height;
};

// Nothing when their likeness as rules does not decide.
std::optional<bool> MatchRules(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, Difference difference,
                               bool is_recognised) {
  const float reach = is_recognised ? 10 : 5;
  const float foot_distance = std::fabs(a.bottom - b.bottom);
  // Practically equal sizes earn the widest allowance, 15 units between the bottoms, whatever the
  // reach. The horizontal position isn't compared.
  if (difference.width < 0.5f && difference.height < 0.1f && foot_distance < 15) return true;
  // Two flat rules whose widths differ by less than 5% of their mean are decided here for good.
  // Widths of 500 and 480 differ by 20, below the limit of 24.5, so position and height settle it.
  if (a.Height() < 0.1f * a.Width() && b.Height() < 0.1f * b.Width() &&
      difference.width < 0.05f * (a.Width() + b.Width()) / 2) {
    return foot_distance <= reach && difference.height <= 4;
  }
  if (a.Width() < 0.1f * a.Height() && b.Width() > 0.1f * b.Height() &&
      difference.height < 0.05f * (a.Height() + b.Height()) / 2) {
    return std::fabs(a.left - b.left) <= reach;
  }
  return std::nullopt;
}

}  // namespace

ElementList CollectPageContentElements(const CJXQDFLR_StructureElement& root, SetAside set_aside) {
  // A leaf root has no children to sort by type, so its content comes back unfiltered, whatever
  // `set_aside` asks for.
  if (root.IsLeaf()) return GetContentElementsDeep(root);
  constexpr float kNarrow = 0.3f;
  const float widest = kNarrow * BoxOf(root).Width();
  ElementList elements;
  for (const CJXQDFLR_StructureElement* child : Children(root)) {
    if (child->Is(StructureType::kDecoration) || IsLargeDrawing(*child)) continue;
    const bool is_set_aside = child->Is(StructureType::kArtifacts);
    if (is_set_aside && set_aside == SetAside::kLeftOut) continue;
    ForEachContentElement(*child, [&](CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_Rect box = BoxOf(element);
      // Width is limited for set-aside content alone: with a root box 600 wide, pieces up to 180
      // pass. Invalid boxes are dropped there too, while ordinary content keeps them.
      if (!is_set_aside || (!box.IsInvalid() && !(box.Width() > widest))) elements.push_back(&element);
    });
  }
  return elements;
}

CJXQDFLR_StructureElement* FindDecorationGroup(const CJXQDFLR_StructureElement& root, Decoration kind) {
  // Looks at the root's direct children, so a group nested deeper isn't found.
  const auto found = std::ranges::find_if(Children(root), [kind](const CJXQDFLR_StructureElement* child) {
    return child->Is(StructureType::kDecoration) && HasCode(*child, attr::kDecoration, kind);
  });
  return found == Children(root).end() ? nullptr : *found;
}

int CountDecorationGroupElements(const CJXQDFLR_StructureElement& root, Decoration kind) {
  const CJXQDFLR_StructureElement* group = FindDecorationGroup(root, kind);
  return group ? static_cast<int>(GetContentElementsDeep(*group).size()) : 0;
}

StructureList QueueLeafStructureElements(CJXQDFLR_StructureElement& element) {
  StructureList leaves;
  QueueLeaves(element, leaves);
  return leaves;
}

void MoveInvalidLeavesToNonStruct(CJXQDFLR_StructureElement& root) {
  // A root that is itself a leaf keeps its content even when its box is invalid.
  if (root.IsLeaf()) return;
  StructureList leaves;
  CollectInvalidLeaves(root, leaves);
  ElementList content;
  // The leaves were listed before this loop empties them, and their content goes back in one call.
  // The emptied leaves stay in the tree until they are pruned, as TidyPage does next.
  for (CJXQDFLR_StructureElement* leaf : leaves) {
    const ElementList own = TakeContentElements(*leaf);
    content.insert(content.end(), own.begin(), own.end());
  }
  ReinsertHeldBackElements(root.GetRecognizeContext(), content);
}

void TidyPage(CJXQDFLR_StructureElement& root) {
  MoveInvalidLeavesToNonStruct(root);
  PruneEmptyStructureElements(root);
}

bool IsRedStampElement(const CJXQDFLR_ContentElement& element) {
  ColorCounts counts;
  // A single colour needs strong red with green or blue low, so an orange of 255, 165, 0 passes as
  // well. When no single colour comes back, the counts decide.
  if (const std::optional<Argb> color = GetElementColor(element, {.cluster_counts = &counts})) {
    return Red(*color) > 128 && (Green(*color) < 100 || Blue(*color) < 100);
  }
  int64_t all = 0, red = 0;
  for (const auto& [color, count] : counts) {
    // A value of 0 is transparent black and must not weigh against red.
    if (color == 0) continue;
    all += count;
    const bool is_red = (Red(color) > 50 && Green(color) < 50 && Blue(color) < 50) ||
                        (Red(color) > 20 && Green(color) == 0 && Blue(color) == 0);
    if (is_red) red += count;
  }
  // More than nine tenths must be red: 91 of 100 passes, 90 doesn't. With nothing counted this is
  // 0 > 0, hence false.
  return red * 10 > all * 9;
}

bool RectsMatchAcrossPages(const CJXQDFLR_Rect& recorded, const CJXQDFLR_Rect& box, bool is_recognised,
                           float tolerance) {
  const auto near = [](float a, float b, float limit) { return std::fabs(a - b) < limit; };
  const Difference difference{std::fabs(recorded.Width() - box.Width()),
                              std::fabs(recorded.Height() - box.Height())};
  if (recorded.IsRuleLike() && box.IsRuleLike()) {
    // An undecided pair of rules skips the size limit below and goes straight to the alignment
    // tests.
    if (const std::optional<bool> match = MatchRules(recorded, box, difference, is_recognised)) return *match;
  } else {
    // When the recorded box is over 20 in both directions, nearly equal size and close bottoms are
    // enough; a sideways shift isn't looked at.
    if (difference.IsBelow(0.5f) && near(recorded.bottom, box.bottom, 5) && recorded.Height() > 20 &&
        recorded.Width() > 20) {
      return true;
    }
    if (!difference.IsBelow(2 * tolerance)) return false;
  }
  // Holds when the new box covers the recorded one to within 2.5 units of area, so the new box may
  // be the larger.
  const bool lies_inside =
      recorded.Meets(box) && near(recorded.Intersection(box).Area(), recorded.Area(), 2.5f);
  const auto shares_columns = [&](float limit) {
    return near(recorded.left, box.left, limit) && near(recorded.right, box.right, limit);
  };
  const auto shares_rows = [&](float limit) {
    return near(recorded.bottom, box.bottom, limit) && near(recorded.top, box.top, limit);
  };
  const auto is_aligned = [&](float limit) { return shares_columns(limit) || shares_rows(limit); };
  // The closer the sizes, the more the position may differ. With a tolerance of 1.6, sizes within
  // 1.6 need one pair of opposite edges aligned to 1.6, while sizes equal within kEpsilon need it
  // to 4.8. Along the other axis the box may then lie at any distance.
  return lies_inside || (shares_columns(tolerance) && shares_rows(tolerance)) ||
         (difference.IsBelow(tolerance) && is_aligned(tolerance)) ||
         (difference.IsBelow(kEpsilon) && is_aligned(3 * tolerance));
}

CJXQDFLR_Rect UnionOfItemRects(const std::vector<JXQDFLR_CrossPageBox>& items) {
  // Without items this stays a default rectangle, so RecognizeRepeatedWatermark tests it with
  // HasArea before use.
  CJXQDFLR_Rect all;
  for (const JXQDFLR_CrossPageBox& item : items) all.Union(item.box.NullIfZero());
  return all;
}

}  // namespace layout
