// Joins highlights and grounds that were painted in several pieces.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The code that most have; a ground wins over a highlight, and this over a plain block.
Decoration CommonCode(const StructureList& fills) {
  // On a tie the ground wins over both others, and the highlight over the plain block: one ground,
  // one highlight and one plain block give a ground, two highlights and one ground a highlight.
  // When no fill has one of the three codes, all counts are 0 and the answer is a ground.
  const auto count = [&](Decoration code) {
    return std::ranges::count_if(fills,
                                 [&](const auto* fill) { return HasCode(*fill, attr::kDecoration, code); });
  };
  const auto grounds = count(Decoration::kBackground), highlights = count(Decoration::kHighlight),
             plain = count(Decoration::kSolid);
  if (grounds >= std::max(highlights, plain)) return Decoration::kBackground;
  return highlights >= plain ? Decoration::kHighlight : Decoration::kSolid;
}

// A highlight is often painted word by word. Pieces of one colour that stand side by side become one.
StructureList MergeAdjacentColoredBlocks(StructureList blocks, DecoratedLine& line) {
  // A block joins when it shares at least 0.9 of the united height with the first one and begins
  // no farther than 0.05 of that height behind the stretch reached so far. At a height of 12 that
  // is a gap of 0.6; a block that begins within the stretch has a negative gap and passes.
  constexpr float kLevel = 0.9f, kMostGap = 0.05f;
  line.Sort(blocks);
  StructureList merged;
  for (size_t i = 0; i < blocks.size();) {
    Element& first = *blocks[i];
    const CJXQDFLR_Rect box = BoxOf(first, line.frame);
    const CJXQDFLR_FloatRange across = line.Across(box);
    CJXQDFLR_FloatRange along = line.Along(box);
    StructureList group{&first};
    // The block that does not fit ends the group and opens the next one, as `i` stays on it.
    // Colour and height are compared with the first block, so they cannot drift from piece to
    // piece; only the reach along the line grows. A first block without area stays alone.
    for (++i; box.HasArea() && i < blocks.size(); ++i) {
      const CJXQDFLR_Rect other = BoxOf(*blocks[i], line.frame);
      const float height = across.United(line.Across(other)).Length();
      if (ColorsDiffer(first.GetAttr(attr::kColor), blocks[i]->GetAttr(attr::kColor)) ||
          !(across.Intersection(line.Across(other)).Length() >= kLevel * height) ||
          line.Along(other).lo - along.hi > kMostGap * height) {
        break;
      }
      along.Union(line.Along(other));
      group.push_back(blocks[i]);
    }
    merged.push_back(&first);
    if (group.size() == 1) continue;
    first.SetAttr(attr::kDecoration, CommonCode(group));
    ElementList content;
    // The first block takes the content of the whole group and is the one that lives on. The
    // others are retired, so the caller must not keep a list that still names them.
    for (Element* member : group) {
      const ElementList part = DetachContentElementsDeep(*member);
      Append(content, part);
      if (member != &first) Retire(*member);
    }
    StoreChildren(first, std::move(content));
  }
  return merged;
}

// Merges later blocks into earlier ones, as long as `belongs(box of the earlier, the earlier, the later, its
// box)` holds.
template <class Test>
void MergeLaterBlocks(StructureList& blocks, DecoratedLine& line, Test belongs) {
  line.Sort(blocks);
  // Runs parallel to `blocks`. Merged blocks become null and are erased at the end, so that both
  // lists keep the same indices during the walk.
  std::vector<CJXQDFLR_Rect> boxes;
  for (const Element* block : blocks) boxes.push_back(BoxOf(*block, line.frame));
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (!blocks[i]) continue;
    for (size_t j = i + 1; j < blocks.size(); ++j) {
      if (!blocks[j] || !belongs(boxes[i], *blocks[i], *blocks[j], boxes[j]) ||
          !line.MergeBlockContents(*blocks[i], *blocks[j])) {
        continue;
      }
      // The earlier box grows, so a chain can form: a third block is tested against the first two
      // together. Blocks that were passed over before the growth are not tested again.
      boxes[i].Union(boxes[j]);
      blocks[j] = nullptr;
    }
  }
  std::erase(blocks, nullptr);
}

bool HaveOneColor(const Element& a, const Element& b) {
  return a.HasAttr(attr::kColor) && b.HasAttr(attr::kColor) &&
         !ColorsDiffer(a.GetAttr(attr::kColor), b.GetAttr(attr::kColor));
}

}  // namespace

void GroupFillsByColor(DecoratedLine& line) {
  std::map<Argb, StructureList> by_color;
  StructureList rest;
  for (Element* candidate : line.candidates) {
    const bool is_colored =
        !candidate->Is(StructureType::kAnnotation) && IsFill(*candidate) && candidate->HasAttr(attr::kColor);
    (is_colored ? by_color[candidate->GetAttr(attr::kColor)] : rest).push_back(candidate);
  }
  if (by_color.empty()) return;
  line.candidates.clear();
  for (auto group = by_color.begin(); group != by_color.end(); ++group) {
    // Each is compared anew with all that follow, so colours chain only by way of the lowest one.
    for (auto other = std::next(group); other != by_color.end();) {
      if (ColorsDiffer(group->first, other->first)) {
        ++other;
        continue;
      }
      // Erasing from a std::map leaves `group` valid and gives the entry to go on with.
      Append(group->second, other->second);
      other = by_color.erase(other);
    }
    const StructureList merged = MergeAdjacentColoredBlocks(std::move(group->second), line);
    Append(line.candidates, merged);
  }
  Append(line.candidates, rest);
  line.Sort(line.candidates);
}

void MergeNestedFills(DecoratedLine& line) {
  constexpr float kMostGap = 0.2f;
  StructureList grounds, overlines, highlights, rest;
  for (Element* candidate : line.candidates) {
    switch (candidate->GetAttr(attr::kDecoration)) {
      case Decoration::kBackground:
        grounds.push_back(candidate);
        break;
      case Decoration::kOverline:
        overlines.push_back(candidate);
        break;
      case Decoration::kHighlight:
        highlights.push_back(candidate);
        break;
      default:
        rest.push_back(candidate);
    }
  }
  using Box = CJXQDFLR_Rect;
  // Lying inside is not enough for a ground: a patch of another colour, or one without a colour,
  // stays a ground of its own.
  MergeLaterBlocks(grounds, line, [](const Box& outer, const Element& a, const Element& b, const Box& inner) {
    return outer.Contains(inner) && HaveOneColor(a, b);
  });
  // Overlines join by nearness, not by nesting: at a line height of 10 the gap must be below 2.
  const float most_gap = kMostGap * line.line.OldHeight();
  MergeLaterBlocks(overlines, line, [&](const Box& first, const Element&, const Element&, const Box& next) {
    return line.frame.GapAlong(first, next) < most_gap;
  });
  MergeLaterBlocks(highlights, line, [](const Box& outer, const Element&, const Element&, const Box& inner) {
    return outer.Contains(inner);
  });
  line.candidates = std::move(grounds);
  for (const StructureList& list : {overlines, highlights, rest}) {
    Append(line.candidates, list);
  }
  line.Sort(line.candidates);
}

void AbsorbSameColorBlocksIntoBackgrounds(DecoratedLine& line) {
  constexpr float kLevel = 0.9f, kMostGap = 0.05f, kAlwaysNear = 2.5f;
  for (Element* ground : line.candidates) {
    const Argb color = ground->GetAttr(attr::kColor);
    if (!HasCode(*ground, attr::kDecoration, Decoration::kBackground) || color == 0 || !ground->IsLeaf())
      continue;
    const CJXQDFLR_Rect box = BoxOf(*ground, line.frame);
    const CJXQDFLR_FloatRange along = line.Along(box), across = line.Across(box);
    // Measured by the ground's height alone: a piece may stand out above or below the ground, but
    // must cover 0.9 of its height.
    const auto is_level = [&](const CJXQDFLR_Rect& other) {
      return across.Intersection(line.Across(other)).Length() >= kLevel * across.Length();
    };
    StructureList members;
    Argb lowest = 0xFFFFFFFF, highest = 0;
    for (Element* child : line.children) {
      if (!IsAnyOf(*child, {StructureType::kDecoration, StructureType::kFigure})) continue;
      const CJXQDFLR_Rect other = BoxOf(*child, line.frame);
      // The gap allowed is 0.05 of the piece's own length, but at least 2.5: a piece of 100 may
      // stand 5 away, one of 20 still 2.5.
      const CJXQDFLR_FloatRange extent = line.Along(other);
      // Apart, their common stretch has minus their distance as its length.
      const bool is_near =
          -along.Intersection(extent).Length() <= std::max(kMostGap * extent.Length(), kAlwaysNear);
      if (!is_level(other) || !is_near) continue;
      const std::optional<Argb> own = GetElementsColor(GetContentElementsDeep(*child), /*test_edges=*/true);
      if (!own || ColorsDiffer(color, *own)) continue;
      members.push_back(child);
      // Each piece is close to the ground's colour, yet two pieces may lie on either side of it.
      // The extremes are kept to be compared with each other; if they differ, the ground takes
      // none.
      lowest = std::min(lowest, *own);
      highest = std::max(highest, *own);
    }
    if (members.empty() || ColorsDiffer(lowest, highest) || !is_level(BoxOf(members, line.frame))) continue;
    ElementList content = TakeContentElements(*ground);
    // The pieces leave line.children here, after the walk over that list has ended.
    for (Element* member : members) {
      const ElementList part = DetachContentElementsDeep(*member);
      Append(content, part);
      std::erase(line.children, member);
      Retire(*member);
    }
    SortElementsByOrientation(content, line.frame, kLineStart);
    StoreChildren(*ground, std::move(content));
  }
}

}  // namespace layout
