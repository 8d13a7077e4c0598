#pragma once

// Tells scanned pages from those with real text.

#include <cstdint>

#include "base/geometry.h"
#include "pdf/page/fwd.h"

namespace orientation {

// Invisible text does not count, nor what stands in the forms of backgrounds, watermarks, headers and
// footers.
struct PageContentStats {
  int64_t characters = 0;
  int64_t objects = 0;
  CJXQ_IntRect image_union;  // each image's box as it is in its own page or form
};

// Adds to `stats`.
void CollectPageContentStats(const CJXQPDF_PageObjects& objects, PageContentStats& stats);

// Covers are whole per cent of the page.
struct ScanThresholds {
  int image_cover = 80;
  int text_cover = 20;
  int characters = 200;
};

// What a page was found to hold. Covers are whole per cent, and -1 where they weren't measured.
struct PageCover {
  int64_t characters = 0;
  int image_cover = -1;
  int text_cover = -1;
};

// Returns whether it is mostly pictures with little text on them; or is without any visible text, even if it
// is a drawing. Measuring all text for `measured` takes longer on pages that have much.
bool IsScannedImagePage(const CJXQPDF_Page& page, const ScanThresholds& thresholds = {},
                        PageCover* measured = nullptr);

}  // namespace orientation
