#pragma once

#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/sdk/fwd.h"

// The annotations of a page in the order in which Tab visits them: by rows, by columns or by the structure if
// the page says so, else as the page lists them. Fields that cannot be typed into are passed over.
class CBA_AnnotIterator {
 public:
  // The types of annotation that are visited, separated by blanks.
  CBA_AnnotIterator(const CPDFSDK_ViewPage& view, std::string_view types);

  // Returns null if there is none. Past either end they go on at the other.
  CPDFSDK_Annot* GetFirstAnnot() const { return order_.empty() ? nullptr : order_.front(); }
  CPDFSDK_Annot* GetLastAnnot() const { return order_.empty() ? nullptr : order_.back(); }
  CPDFSDK_Annot* GetNextAnnot(const CPDFSDK_Annot* annot) const;
  CPDFSDK_Annot* GetPrevAnnot(const CPDFSDK_Annot* annot) const;

 private:
  std::vector<CPDFSDK_Annot*> order_;
};

namespace pdf {

enum class TabOrder { AsListed, Rows, Columns };

// The rectangles' indices in that order.
std::vector<size_t> SortForTab(const std::vector<CJXQ_FloatRect>& rects, TabOrder order);

}  // namespace pdf
