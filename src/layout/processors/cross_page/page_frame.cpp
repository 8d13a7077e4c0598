/*
 * Decides whether a page can be compared with earlier ones and, if so, fixes the strips and the
 * thumbnail scale for all steps. The result refers to the context, the root and the history, so it
 * must not outlive them.
 */
#include "layout/processors/cross_page/page_frame.h"

#include "layout/elements/element_access.h"
#include "layout/framework/document_memory.h"

namespace layout {

std::optional<PageFrame> PageFrame::Of(CJXQDFLR_RecognizeContext& context) {
  constexpr float kUnusualShape = 5;
  constexpr float kThumbnailSide = 200;  // pixels
  const DocumentMemory* memory = context.options.memory;
  CJXQDFLR_StructureElement* root = context.result_root;
  if (!memory || !memory->history || !root) return std::nullopt;
  const CJXQDFLR_Rect page = context.GetPageRect();
  if (!page.HasArea() || page.LongSide() > kUnusualShape * page.ShortSide()) return std::nullopt;
  if (!FirstPainted(*root)) return std::nullopt;
  // At a height of 842 the header strip starts at 690.44 and the footer strip ends at 143.14; a
  // long side of 842 scales by about 0.24.
  return PageFrame{.context = context,
                   .root = *root,
                   .history = *memory->history,
                   .page_box = page,
                   .header_band = {page.left, page.right, 0.82f * page.Height(), page.top},
                   .footer_band = {page.left, page.right, page.bottom, 0.17f * page.Height()},
                   .thumbnail_scale = std::min(kThumbnailSide / page.LongSide(), 1.0f)};
}

}  // namespace layout
