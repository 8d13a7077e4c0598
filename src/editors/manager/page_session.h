#pragma once

// What lies between a page's content and its handles: finds what can be edited when the page is opened, and
// writes the content when that was edited.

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

  // Does nothing for a page that has been opened. A page whose content can't be written again, since a limit
  // has cut some of it off, stays without handles.
  void Open(CPDFSDK_ViewPage& page);
  // Puts back what editors have borrowed, then gives the page new content if any of it was edited. Until
  // then, or if the content can't be written, the page stays marked as edited; the answer is false then.
  bool Write(CPDFSDK_ViewPage& page);
  void Close(const CPDFSDK_ViewPage& page) { decorations_.erase(&page); }

  // Underlines and the like belong to their text, rulings to their table: they have no handles.
  bool IsTextDecoration(const CPDFSDK_ViewPage& page, const CJXQPDF_PathObject& path) const;

 private:
  // Answers the tables, whose cells keep their text for now.
  std::vector<MergeSectionRecord> FindTexts(CPDFSDK_ViewPage& page);

  CJXQPDF_EditManager& manager_;
  std::map<const CPDFSDK_ViewPage*, std::unordered_set<const CJXQPDF_PageObject*>> decorations_;
};

}  // namespace editors
