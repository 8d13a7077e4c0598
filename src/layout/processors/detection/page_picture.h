#pragma once

// The picture of a page that a detection service is given, and the way back to the page.

#include <optional>

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/element_access.h"
#include "layout/framework/model_modules.h"

namespace layout {

// Closes up the wide blanks between the lines of a page, so that its content can be pictured larger.
class CJXQDFLR_Rescaler {
 public:
  // The picture must fit into `target_size` pixels each way; blanks are cut to `gap_cap` pixels.
  explicit CJXQDFLR_Rescaler(float target_size, int gap_cap = 32)
      : target_size_(target_size), gap_cap_(gap_cap) {}

  // Raises the scale where that is possible; else false, and RenderCompacted has no picture.
  bool ComputeCompactScale(ElementSpan elements, float& scale);
  std::optional<CJXQ_DIBitmap> RenderCompacted(float scale);
  int top() const { return top_; }  // of that picture, in pixels from the foot of the page

  // Leads from rows of the picture to those that a picture with all blanks would have.
  CJXQDFLR_FloatRange MapFromCompact(CJXQDFLR_FloatRange compact_rows) const;
  // The way back. No step goes it; services for trials do, which are given their answers in page space.
  CJXQDFLR_FloatRange MapToCompact(CJXQDFLR_FloatRange rows) const;

 private:
  struct Band {
    ElementList elements;
    CJXQDFLR_FloatRange extent;  // in page space
  };
  struct MappedRows {
    int compact, plain, count;
  };

  float target_size_;
  int gap_cap_;
  std::vector<Band> bands_;         // from the foot upwards; none unless there is something to close up
  CJXQDFLR_FloatRange width_;       // of all bands
  std::vector<MappedRows> mapped_;  // from the top down
  int top_ = 0;
};

struct PagePicture {
  // The smallest box of whole units around pixels of the picture.
  CJXQDFLR_Rect ToPage(const ModelDetection& found) const;
  // A box of the page in pixels of the picture, for services for trials.
  ModelDetection ToPicture(const CJXQDFLR_Rect& box) const;

  CJXQ_DIBitmap bitmap;
  float scale = 1;        // pixels to a unit
  int left = 0, top = 0;  // of the pictured region, in pixels from the page's lower left corner
  std::optional<CJXQDFLR_Rescaler> rescaler;
};

struct PictureLimits {
  float longest_side;  // pixels
  bool keeps_scale;    // small signs must stay legible, and in their places
  bool closes_blanks;
};
// Returns nothing where there is too little to see, or the page's budget is spent.
std::optional<PagePicture> PrepareModelInput(ElementSpan elements, const PictureLimits& limits);

}  // namespace layout
