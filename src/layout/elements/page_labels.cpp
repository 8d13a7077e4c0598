/*
 * Fills the label data of a document, one entry per page in page order, from scratch at each call.
 */
#include "layout/elements/page_labels.h"

#include <algorithm>

#include "pdf/core/navigation/page_labels.h"
#include "pdf/core/objects/document.h"

namespace layout {

void ReadPageLabels(const CJXQPDF_Document& document, CJXQDFLR_PageLabelData& labels) {
  labels.entries.clear();
  labels.has_custom_labels = false;
  labels.longest_label = 0;
  // Without labels the entries stay empty, which differs from labels that merely repeat the
  // numbers.
  if (!document.GetRoot() || !document.GetRoot()->GetDictFor("PageLabels")) return;

  for (int page = 0; page < document.GetPageCount(); ++page) {
    CJXQDFLR_PageLabelEntry entry{PageLabelGetLabel(document, page), CJXQ_WideString::Format(u"%d", page),
                                  CJXQ_WideString::Format(u"%d", page + 1)};
    // A page without a label counts as labelled by its number, so it does not make the labels
    // custom.
    if (entry.label.empty()) entry.label = entry.number;
    labels.has_custom_labels |= entry.label != entry.number;
    labels.longest_label = std::max(labels.longest_label, entry.label.size());
    labels.entries.push_back(std::move(entry));
  }
}

}  // namespace layout
