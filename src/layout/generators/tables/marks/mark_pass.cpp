/*
 * Runs the correcting stages one after the other on the same region, so that each sees the marks
 * as the earlier ones left them; the kind of table picks the underline test and the last stage.
 */
#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {

void CorrectMarks(TableRegion& region) {
  const bool is_half_ruled = region.kind == TableKind::kHalfRuled;
  DemoteGradients(region);
  PromoteThinFillBars(region);
  PromoteHairlineChains(region);
  DemoteUnseenStrips(region);
  SwapWhiteRuleMarks(region);
  DemoteUnderlineHairlines(region,
                           is_half_ruled ? TextDecoration::kLinkUnderline : TextDecoration::kUnderline);
  DemoteStrikeThroughHairlines(region);
  DemoteTickBoxes(region);
  DemoteFramesInRows(region);
  ResolveTextDrawnRules(region);
  MergeDoubledHairlines(region);
  if (is_half_ruled) {
    DemoteLineImages(region);
  } else {
    DemoteArrows(region);
  }
}

}  // namespace layout
