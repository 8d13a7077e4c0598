/*
 * Makes a memory in which no store is null, so that no step is skipped for want of one. Copies of
 * it share the same stores.
 */
#include "layout/framework/document_memory.h"

#include "layout/elements/document_outline.h"
#include "layout/elements/link_destinations.h"
#include "layout/elements/page_labels.h"
#include "layout/framework/page_records.h"

namespace layout {

DocumentMemory DocumentMemory::WithAllStores() {
  // The designated initializers must keep the order of the fields in the struct.
  return {.link_targets = std::make_shared<CJXQDFLR_DestStore>(),
          .outline = std::make_shared<CJXQDFLR_OutlineData>(),
          .history = std::make_shared<JXQDFLR_CrossPageHistory>(),
          .page_labels = std::make_shared<CJXQDFLR_PageLabelData>(),
          .page_numbers = std::make_shared<CJXQDFLR_PageNumberTexts>(),
          .contents = std::make_shared<CJXQDFLR_TocPageRecord>(),
          .legends = std::make_shared<JXQDFLR_AltTextStore>()};
}

}  // namespace layout
