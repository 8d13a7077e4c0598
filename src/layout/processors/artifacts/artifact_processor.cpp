/*
 * Takes the page's tree through a fixed list of stages that set headers, footers, watermarks,
 * drawings and unseen content apart. Most stages go through VisitBlocks, which asks a rule about
 * one block per call, gathers the answers in a partition and changes the tree only after the last
 * block. The pass and the cursor live in the state, so a run can stop between two blocks and go on
 * later. Findings carry what early rules learn to later ones.
 */
#include "layout/processors/artifacts/artifact_processor.h"

namespace layout {
namespace {

using Pass = CJXQDFLR_ArtifactProcessorState::Pass;

// Runs `rule` on each block, or on a part of one, and then lets `finish` apply what it has found.
template <class BlockRule, class Finish>
StageResult VisitBlocks(std::optional<Pass>& pass, CJXQDFLR_StructureElement& root, BlockRule rule,
                        Finish finish) {
  // Taken anew for each rule, so that a rule sees the blocks that the one before it has left.
  if (!pass) pass = Pass{ContentBlocks(root)};
  if (pass->next < pass->blocks.size()) {
    CJXQDFLR_StructureElement& block = *pass->blocks[pass->next];
    // A rule without a result is done with its block in one call. One that returns kMore adds 0 to
    // `next` and gets the same block again.
    if constexpr (std::is_void_v<decltype(rule(block, pass->partition))>) {
      rule(block, pass->partition);
      ++pass->next;
    } else {
      pass->next += rule(block, pass->partition) == kDone;
    }
    return kMore;
  }
  finish(pass->partition);
  pass.reset();
  return kDone;
}

}  // namespace

Status CJXQDFLR_ArtifactProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (!context().result_root) return kFailure;
  CJXQDFLR_StructureElement& root = *context().result_root;
  ArtifactFindings& findings = state_->findings;
  using Block = CJXQDFLR_StructureElement&;

  const auto visit = [&](auto rule, auto finish) { return VisitBlocks(state_->pass, root, rule, finish); };
  const auto apply = [&](Partition& found) { found.Apply(root); };
  const auto apply_with_colors = [&](Partition& found) { found.Apply(root, /*mark_colors=*/true); };
  const auto apply_to_tiles = [&](Partition& found) {
    constexpr size_t kMaxTiles = 10;
    const size_t count = found.groups().size();
    // Seven tiles are recorded as 7; one group, or eleven, leaves the count as it was.
    if (count > 1 && count <= kMaxTiles) findings.tile_count = static_cast<int>(count);
    found.Apply(root);
  };
  const auto apply_if_low = [&](Partition& found) {
    // All or nothing: if the test fails, the partition is dropped and the tree stays unchanged.
    if (IsHeaderOrFooter(root, found)) found.Apply(root);
  };
  const auto mark = [](GroupKind kind) {
    // `kind` is captured by value, because the rule outlives this call.
    return [kind](Block block, Partition& found) { RecognizeMarkedHeaderFooter(block, kind, found); };
  };

  return RunStages(
      state_->cursor,
      {[&] { AttachPopupAnnotations(root); }, [&] { return visit(SplitLargeDrawing, apply_to_tiles); },
       [&] {
         return visit(
             [&](Block block, Partition& found) {
               return state_->compound_paths.SplitCompoundPaths(block, findings, found);
             },
             apply);
       },
       [&] {
         return visit([&](Block block, Partition& found) { RecognizeGraphicBlocks(block, findings, found); },
                      apply_with_colors);
       },
       [&] { return visit(SeparateRepeatedTextBands, apply); },
       [&] { return visit(RecognizeImageMosaics, apply_with_colors); },
       [&] {
         return visit(
             [&](Block block, Partition& found) {
               return state_->invisible.SetAsideInvisibleContent(block, findings, found);
             },
             apply);
       },
       [&] { return visit(mark(GroupKind::kHeader), apply_if_low); },
       [&] { return visit(mark(GroupKind::kFooter), apply_if_low); },
       [&] { return visit(RecognizeWatermark, apply); }, [&] { SetAsideWhiteGraphics(root); },
       [&] { OrderRootChildren(root); }},
      callback);
}

}  // namespace layout
