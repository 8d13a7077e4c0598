/*
 * Divides a section's elements into three lists around a chosen run of graphics: what stands
 * before it, the run itself, and what stands after it. The constructor sorts everything in one
 * pass and notes on the way what lies outside the run. Run then may refuse the result, and
 * otherwise lets the outer lists flow into the ground. The joining steps work on the same stack
 * one after the other, so each sees what the step before it has moved, while the box of the ground
 * and the notes on the outside stay as the constructor left them.
 */
#include "layout/generators/backgrounds/run_split.h"

#include <algorithm>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/scans/element_grids.h"
#include "layout/generators/backgrounds/layer_geometry.h"
#include "layout/generators/backgrounds/painting_classes.h"
#include "layout/generators/backgrounds/panel_grid.h"

namespace layout {
namespace {

ElementList Joined(ElementSpan first, ElementSpan second) {
  ElementList both(first.begin(), first.end());
  AppendElements(both, second);
  return both;
}

class GroundSplitter {
 public:
  GroundSplitter(ElementSpan elements, ChosenRun run, float cell, GroundSearch search)
      : cell_(cell), search_(search) {
    // This comes before the loop, which sorts by the positions as they stand after the trim. The
    // run is a copy, so the caller's stays as it was.
    TrimRunAtPanelGrid(elements, run.positions);
    is_panel_for_some_text_ = run.is_panel_for_some_text;
    for (int position = 0; position < std::ssize(elements); ++position) {
      CJXQDFLR_ContentElement* const element = elements[position];
      // The end of the run is exclusive. With positions 2 to 5 among seven elements, 0 and 1 go
      // under, 2 to 4 are the ground, 5 and 6 go above, and each list keeps the order of the
      // section.
      const bool is_under = position < run.positions.begin, is_above = position >= run.positions.end;
      (is_under ? stack_.under : is_above ? stack_.above : stack_.ground).push_back(element);
      // Elements of the run count here too, so SuitsForeground also weighs what the run itself
      // holds of this kind.
      if (element->IsText() || HasPathOrImageParts(*element)) foreground_.push_back(element);
      if (!is_under && !is_above) continue;
      if (!IsInFront(*element)) {
        graphics_outside_.Add(BoxOf(*element));
      } else {
        (is_under ? has_text_under_ : has_text_above_) = true;
      }
    }
    box_ = BoxOf(stack_.ground);
  }

  std::optional<ElementStack> Run() {
    // Before the columns a run can be refused; after them the caller gets a stack whatever the
    // text looks like.
    if (search_ == GroundSearch::kBeforeColumns && !SuitsForeground()) return std::nullopt;
    JoinWhatIsHidden();
    JoinWhatGoesOn();
    JoinSmallDrawings();
    // The stack is moved out, so a splitter serves for one call.
    return std::move(stack_);
  }

 private:
  bool IsInFront(const CJXQDFLR_ContentElement& element) const {
    return search_ == GroundSearch::kBeforeColumns ? IsForeground(element, search_)
                                                   : IsForegroundKind(element, search_);
  }

  // The ground and the text are one block, and no text stands between parts of the ground.
  bool SuitsForeground() const {
    if (IsMostlyGridMarked(stack_.ground, cell_)) return false;
    // A crowd of graphics outside the run settles the matter before the geometry is looked at.
    if (graphics_outside_.IsCrowded()) return true;
    const auto is_one_block = [&](Axis axis) {
      // The foreground and the ground's box must merge into one range on the axis. A ground from 0
      // to 100 with text from 20 to 60 is one range; text from 300 to 350 would be a second and
      // refuse the run.
      CJXQDFLR_RangeList covered = ProjectBoxes(foreground_, axis);
      covered.InsertRange(Along(box_, axis));
      return covered.Count() < 2;
    };
    // A panel behind some of the text need not form one block with the rest, but it must still
    // pass the gap test below.
    if (!is_panel_for_some_text_ && !std::ranges::all_of(base::kAxes, is_one_block)) return false;
    const PerAxis<CJXQDFLR_RangeList> covered{ProjectBoxes(stack_.ground, Axis::X),
                                              ProjectBoxes(stack_.ground, Axis::Y)};
    return !HasElementInGap(covered, box_, foreground_);
  }

  bool LiesWithinGround(const CJXQDFLR_ContentElement* element) const {
    return box_.Contains(BoxOf(*element));
  }

  bool IsHiddenByGround(const CJXQDFLR_ContentElement* element) const {
    const auto covers = [&](const CJXQDFLR_ContentElement* piece) {
      return BoxOf(*piece).Contains(BoxOf(*element));
    };
    const auto piece = std::ranges::find_if(stack_.ground, covers);
    // The first piece of the ground whose box holds the element decides alone. It hides the
    // element if it comes no earlier on the page, is opaque and blends normally.
    return piece != stack_.ground.end() && (*piece)->GetPageObjectIndex() >= element->GetPageObjectIndex() &&
           !(*piece)->LetsContentShowThrough() && (*piece)->IsNormalBlend();
  }

  void JoinWhatIsHidden() {
    constexpr size_t kMaxPairs = 500;
    const auto lies_within = [&](const auto* element) { return LiesWithinGround(element); };
    const auto is_hidden = [&](const auto* element) { return IsHiddenByGround(element); };
    // All or nothing: one foreground element under the run, or one graphic that reaches out of its
    // box, leaves the whole list where it is.
    if (has_text_under_ || !std::ranges::all_of(stack_.under, lies_within)) return;
    // The test of each element against the pieces is skipped from 500 pairs on: 20 elements under
    // 24 pieces are tested, under 25 they are not. Then, as after the columns, lying within the
    // box is enough.
    if (search_ == GroundSearch::kBeforeColumns && stack_.under.size() * stack_.ground.size() < kMaxPairs &&
        !std::ranges::all_of(stack_.under, is_hidden)) {
      return;
    }
    // What was under goes first, so that the joined list stays in the order of the section.
    stack_.ground = Joined(stack_.under, stack_.ground);
    stack_.under.clear();
  }

  // Links lie over all else, but belong to the text that comes first.
  void MoveLinksToTextUnder() {
    const auto is_no_link = [](const auto* element) { return !IsLinkAnnotElement(*element); };
    // The partition is stable, so the links and what stays above both keep their order.
    const auto links = std::stable_partition(stack_.above.begin(), stack_.above.end(), is_no_link);
    stack_.under.insert(stack_.under.end(), links, stack_.above.end());
    stack_.above.erase(links, stack_.above.end());
  }

  void JoinWhatGoesOn() {
    if (has_text_above_) return;
    // The links leave before the test below, so a link that reaches out of the ground can't keep
    // the rest from joining.
    if (search_ == GroundSearch::kBeforeColumns && has_text_under_) MoveLinksToTextUnder();
    const auto lies_within = [&](const auto* element) { return LiesWithinGround(element); };
    if (stack_.above.empty() || !std::ranges::all_of(stack_.above, lies_within)) return;

    ElementList both = Joined(stack_.ground, stack_.above);
    // A ground of one colour takes in what follows only if the two together still have that
    // colour. A ground without a common colour has none to lose, so nothing is compared.
    if (const std::optional<Argb> color = GetElementsColor(stack_.ground, /*test_edges=*/true)) {
      const std::optional<Argb> common = GetElementsColor(both, /*test_edges=*/true);
      if (!common || ColorsDiffer(*color, *common)) return;
    }
    stack_.ground = std::move(both);
    stack_.above.clear();
  }

  // A map or a plot of thousands of small things is all ground; only the text stays in front.
  void JoinSmallDrawings() {
    constexpr int kLeastDrawings = 1000;
    constexpr double kLeastDensity = 0.75;
    constexpr float kWidestGap = 0.5f;  // of a cell
    if (!graphics_outside_.IsCrowded()) return;
    ElementList text_under, text_above, drawings;
    SplitTextAndGraphics(stack_.under, text_under, drawings);
    SplitTextAndGraphics(stack_.above, text_above, drawings);
    Coverage coverage;
    for (const CJXQDFLR_ContentElement* drawing : drawings) coverage.Add(BoxOf(*drawing));
    // Both limits must be met: at least 1000 drawings, and an area of three quarters of their
    // common box, which is 300 for a box of 400.
    if (coverage.count < kLeastDrawings || coverage.area < kLeastDensity * coverage.all.Area()) return;
    // In cells of 12, a gap of 6 is still allowed and anything wider leaves the drawings where
    // they are.
    const auto has_gap = [&](Axis axis) {
      return ProjectBoxes(drawings, axis).ExtremeGap(Extreme::kLargest) > kWidestGap * cell_;
    };
    if (std::ranges::any_of(base::kAxes, has_gap)) return;
    // Before the columns, drawings that make up a table must stay outside the ground, or the table
    // would be lost in it.
    if (search_ == GroundSearch::kBeforeColumns) {
      const ElementList all = Joined(Joined(stack_.under, stack_.ground), stack_.above);
      if (ElementsRenderAsTableBySize(all, drawings) || ElementsInsideRuledGrid(all, drawings)) return;
    }
    // Drawings from both sides go behind the run's own elements, so from here on the ground is no
    // longer in the order of the section.
    AppendElements(stack_.ground, drawings);
    stack_.under = std::move(text_under);
    stack_.above = std::move(text_above);
  }

  const float cell_;
  const GroundSearch search_;
  bool is_panel_for_some_text_ = false;
  ElementStack stack_;
  CJXQDFLR_Rect box_;  // of the run as it was chosen
  ElementList foreground_;
  Coverage graphics_outside_;
  bool has_text_under_ = false, has_text_above_ = false;
};

}  // namespace

std::optional<ElementStack> SplitAtRun(ElementSpan elements, ChosenRun run, float cell, GroundSearch search) {
  return GroundSplitter(elements, run, cell, search).Run();
}

}  // namespace layout
