#pragma once

#include "layout/elements/page_object_link.h"
#include "layout/framework/processor.h"

namespace layout {

struct CJXQDFLR_ParsingProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  CJXQDFLR_RefCountRef<CJXQDFLR_PageObjectElement_Page> page_link;
  int next_object_index = 0;
  bool vote_done = false;
};

// The first step of every pipeline. It links the page's objects and annotations, finds out from the direction
// of the text how the page is turned, reports that, and puts one content element for each link under a new
// root.
class CJXQDFLR_ParsingProcessor final : public Step<CJXQDFLR_ParsingProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;

  Status CollectPageObjects(IJXQDFLR_CallBack* callback);
  Status CollectAnnotations(IJXQDFLR_CallBack* callback);
  Status OrientPageAndBuildRoot(IJXQDFLR_CallBack* callback);
};

}  // namespace layout
