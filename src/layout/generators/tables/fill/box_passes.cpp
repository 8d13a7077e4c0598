/*
 * Runs the passes in the order of their table, each on the boxes left by the one before, skipping
 * those switched off for the edition.
 */
#include "layout/generators/tables/fill/box_passes.h"

namespace layout {

Boxes RunBoxPasses(Fill& fill, std::span<const BoxPass> passes, Boxes boxes) {
  const CJXQDFLR_RecognizeContext& context = fill.region().context();
  for (const BoxPass& pass : passes) {
    if (!pass.editions[context.edition()]) continue;
    Boxes next = pass.ask(fill, boxes);
    if (next != boxes) NoteDecision(context, pass.name);
    boxes = std::move(next);
  }
  return boxes;
}

}  // namespace layout
