/*
 * Passes areas to repaint on to the host in page space or, while repainting is suspended, merges
 * them into one held-back area for each page.
 */
#include "pdf/interaction/system_handler.h"

void CJXQ_SystemHandler::ReportPageRect(const pdf::ShownPage* view, const CJXQ_IntRect& rect,
                                        pdf::RectSpace space) {
  if (!view) return;
  CJXQ_FloatRect area = CJXQ_FloatRect::FromIntRect(rect);
  if (space == pdf::RectSpace::Device) {
    area = view->view_matrix.InverseOrIdentity().TransformRect(area);
  }
  area.Normalize();
  // Rounding outwards keeps partly covered edges: 1.2 to 3.5 becomes 1 to 4.
  RepaintRect(view->page, CJXQ_FloatRect::FromIntRect(area.GetOuterRect()));
}

void CJXQ_SystemHandler::RepaintRect(IJXQ_Page* page, const CJXQ_FloatRect& rect) {
  if (!page) return;
  if (IsRepaintEnabled()) return host_.RepaintRect(*page, rect);
  held_back_[page].UnionNonEmpty(rect);
}

void CJXQ_SystemHandler::ReportControlRect(IJXQ_Page* page, const CJXQ_Matrix& control_to_page,
                                           const CJXQ_FloatRect& rect) {
  if (page) host_.ReportControlRect(*page, control_to_page.TransformRect(rect));
}
