#pragma once

#include <memory>

namespace layout {

class CJXQDFLR_DestStore;
class CJXQDFLR_OutlineData;
class CJXQDFLR_PageLabelData;
struct CJXQDFLR_PageNumberTexts;
struct CJXQDFLR_TocPageRecord;
struct JXQDFLR_AltTextStore;
struct JXQDFLR_CrossPageHistory;

// What a caller keeps from page to page of one document, whose pages it then passes in order. It makes the
// stores that it wants; a step does nothing about one that is null.
struct DocumentMemory {
  static DocumentMemory WithAllStores();

  std::shared_ptr<CJXQDFLR_DestStore> link_targets;
  std::shared_ptr<CJXQDFLR_OutlineData> outline;
  std::shared_ptr<JXQDFLR_CrossPageHistory> history;
  std::shared_ptr<CJXQDFLR_PageLabelData> page_labels;
  std::shared_ptr<CJXQDFLR_PageNumberTexts> page_numbers;
  std::shared_ptr<CJXQDFLR_TocPageRecord> contents;  // of the last page that had some
  std::shared_ptr<JXQDFLR_AltTextStore> legends;
};

}  // namespace layout
