#pragma once

// How the page's text goes on beside the strip in which a header or footer is looked for.

#include "layout/processors/cross_page/page_frame.h"

namespace layout {

class BodyRows {
 public:
  BodyRows(const PageFrame& page, PageBand band);

  // Returns whether the row is further from the next one inwards than the rows there are from each other. The
  // last row of a list is not, whatever the last page had there.
  bool StandsApart(const CJXQDFLR_Rect& row) const;
  // Returns whether it is one of several lines at just the same distance, as those of running text are, and
  // another one follows inwards.
  bool GoesOn(const CJXQDFLR_Rect& row) const;
  // Returns whether a line is larger than most text of the page.
  bool IsLarger(const JXQDFLR_CrossPageText& line) const;
  // Returns whether a line looks like a heading: it is larger or bolder than most text of the page.
  bool StandsOut(const JXQDFLR_CrossPageText& line) const;

 private:
  // The blanks from the row inwards, its own first.
  std::vector<float> GapsFrom(const CJXQDFLR_Rect& row, int count) const;

  const PageBand band_;
  CJXQDFLR_RangeList rows_;  // the middle of each line of text, for lines may touch
  float usual_size_ = 0;
  int usual_weight_ = 0;
};

}  // namespace layout
