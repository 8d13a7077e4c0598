#pragma once

// Do the rules, logos and pictures at a page's edge repeat those of an earlier page?

#include "layout/processors/cross_page/page_frame.h"

namespace layout {

struct BandGraphicsMatch {
  enum class Kind : uint8_t { kPlain, kLongRule, kTallBand };

  bool HasMatched() const { return !std::isnan(boundary); }

  float boundary = kNaN;  // the inner edge of what repeats
  Kind kind = Kind::kPlain;
};
BandGraphicsMatch MatchBandGraphics(const PageFrame& page, PageBand band, ElementSpan candidates,
                                    const RepeatedContent& recorded);

// Returns whether three boxes of one width lie over each other: rather rows of a table or a form.
bool HasStackedAlignedBoxes(ElementSpan elements);

}  // namespace layout
