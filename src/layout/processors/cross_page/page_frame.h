#pragma once

// What the steps of the comparison with earlier pages share about this page.

#include <optional>

#include "layout/elements/tree/structure_element.h"
#include "layout/framework/page_records.h"

namespace layout {

struct PageFrame {
  // Returns nothing for a page without content or with an unusual shape, and without a history.
  static std::optional<PageFrame> Of(CJXQDFLR_RecognizeContext& context);

  bool IsLandscape() const { return page_box.Width() > page_box.Height(); }
  int PageIndex() const { return context.GetPageIndex(); }

  CJXQDFLR_RecognizeContext& context;
  CJXQDFLR_StructureElement& root;
  JXQDFLR_CrossPageHistory& history;
  CJXQDFLR_Rect page_box;
  CJXQDFLR_Rect header_band, footer_band;  // the strips in which they are looked for
  float thumbnail_scale = 1;
};

// The strip at the top or at the bottom of a page. "Inner" looks towards the body text.
struct PageBand {
  Decoration kind;

  bool IsHeader() const { return kind == Decoration::kHeader; }
  float Inner(const CJXQDFLR_Rect& box) const { return IsHeader() ? box.bottom : box.top; }
  float Outer(const CJXQDFLR_Rect& box) const { return IsHeader() ? box.top : box.bottom; }
  float Inner(CJXQDFLR_FloatRange range) const { return IsHeader() ? range.lo : range.hi; }
  // Returns whether `a` lies nearer to the body text than `b`.
  bool IsFurtherIn(float a, float b) const { return IsHeader() ? a < b : a > b; }
  const CJXQDFLR_Rect& Strip(const PageFrame& page) const {
    return IsHeader() ? page.header_band : page.footer_band;
  }
  const RepeatedContent& Of(const JXQDFLR_CrossPageRecord& record) const {
    return IsHeader() ? record.header : record.footer;
  }
};

inline constexpr PageBand kHeaderBand{Decoration::kHeader}, kFooterBand{Decoration::kFooter};

}  // namespace layout
