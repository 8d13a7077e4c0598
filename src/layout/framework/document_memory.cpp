#include "layout/framework/document_memory.h"

#include "layout/framework/page_records.h"
#include "layout/input/document_outline.h"
#include "layout/input/link_destinations.h"
#include "layout/input/page_labels.h"

namespace layout {

DocumentMemory DocumentMemory::WithAllStores() {
  return {.link_targets = std::make_shared<CJXQDFLR_DestStore>(),
          .outline = std::make_shared<CJXQDFLR_OutlineData>(),
          .history = std::make_shared<JXQDFLR_CrossPageHistory>(),
          .page_labels = std::make_shared<CJXQDFLR_PageLabelData>(),
          .legends = std::make_shared<JXQDFLR_AltTextStore>()};
}

}  // namespace layout
