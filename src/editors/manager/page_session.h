#pragma once

// Connects the content of pages with the handles of the editors: finds what can be edited when a page is
// opened, and writes the content once it was edited.

#include <map>
#include <unordered_set>
#include <vector>

#include "editors/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/sdk/fwd.h"

struct MergeSectionRecord;

namespace editors {

class PageSession {
 public:
  explicit PageSession(CJXQPDF_EditManager& manager) : manager_(manager) {}

  // Makes the handles of a page, unless it was opened before. A page whose content was read only up to some
  // limit gets none, because it could not be written again without losing the rest.
  void Open(CPDFSDK_ViewPage& page);
  // Makes the handles of the text of a stamp on an open page.
  void OpenStampAt(CPDFSDK_ViewPage& page, CJXQ_PointF point);
  // Returns all objects that editors have borrowed to the page, and writes its content if it was edited.
  // Returns false if the content can't be written; the page stays marked as edited then.
  bool Write(CPDFSDK_ViewPage& page);
  using Decorations = std::unordered_set<const CJXQPDF_PageObject*>;
  // Returns what Reopen needs, when the page has its handles again.
  Decorations Close(const CPDFSDK_ViewPage& page) {
    const auto closed = decorations_.extract(&page);
    return closed ? std::move(closed.mapped()) : Decorations();
  }
  void Reopen(const CPDFSDK_ViewPage& page, Decorations decorations) {
    decorations_[&page] = std::move(decorations);
  }

  // Returns whether the object is an underline or the like, or a ruling of a table. Such objects have no
  // handles: they are edited with their text or table.
  bool IsTextDecoration(const CPDFSDK_ViewPage& page, const CJXQPDF_PageObject& object) const;

 private:
  // Makes the handles of text blocks. Returns the tables that were found, with the text in their cells.
  std::vector<MergeSectionRecord> FindTexts(CPDFSDK_ViewPage& page);

  CJXQPDF_EditManager& manager_;
  std::map<const CPDFSDK_ViewPage*, Decorations> decorations_;
};

}  // namespace editors
