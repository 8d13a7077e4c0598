#pragma once

// A section while its running head and foot are sought. A band is a range of rows of the section's picture; a
// row is about half a line of text.

#include <optional>

#include "layout/elements/element_access.h"
#include "layout/elements/layers/key_bitmap.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

enum class BandSide : uint8_t { kHeader, kFooter };

struct SectionThumbnail {
  int width() const { return bitmap.width(); }
  int height() const { return bitmap.height(); }
  PixelRect Rows(CJXQDFLR_IntRange rows) const { return {0, rows.begin, width(), rows.Length()}; }

  // Both lead between page space and the pixels of the picture. They return nothing, or the null box, for
  // what misses the grid.
  std::optional<PixelRect> PixelBox(const CJXQDFLR_Rect& box) const {
    const std::optional<PixelRect> pixels = ClipRectToGrid(grid, box);
    return pixels ? std::optional(pixels->Moved(PixelPoint{} - offset)) : std::nullopt;
  }
  CJXQDFLR_Rect PageBox(const PixelRect& pixels) const {
    return PixelRectToRect(grid, pixels.Moved(offset)).value_or(CJXQDFLR_Rect{});
  }

  KeyBitmap bitmap;
  CJXQDFLR_PixelGrid grid;
  PixelPoint offset;  // of the bitmap in the grid: blank margins are trimmed off
};

struct BandSearch {
  CJXQDFLR_StructureElement& section;
  SectionThumbnail picture;
  float section_pixel_size = 0;  // of the section's own, coarser picture: about the height of a line

  // Each element of the section is in one of these.
  ElementList contents{};
  ElementList header_elements{}, footer_elements{};  // settled without looking at rows

  CJXQDFLR_IntRange header_rows{}, footer_rows{};
  CJXQDFLR_IntRangeSet row_bands{};         // parted by the blank rows near the top and the bottom
  CJXQDFLR_IntRangeSet page_number_rows{};  // that a detection service has named
  // Whether a band that ends in a rule may still turn out to be part of a table.
  bool test_header_marks = true, test_footer_marks = true;
  CJXQDFLR_Rect frame{};       // see Frame
  bool is_below_rule = false;  // the picture begins below a rule that is beyond the header
  int rows_of_lower_rule = 0;  // at the end of the footer, below its text

  // Leaves out rules beyond the outermost text, if these have been left out.
  CJXQDFLR_Rect Frame() const { return frame.IsInvalid() ? BoxOf(section) : frame; }
  CJXQDFLR_RecognizeContext& context() const { return section.GetRecognizeContext(); }
  Edition edition() const { return section.GetVersion(); }
  float pixel_size() const { return picture.grid.cell; }
};

// A band with what lies in it, before it is decided whether it is set apart. By then `search.contents` may be
// without these elements: there it means the body.
struct BandFacts {
  const BandSearch& search;
  BandSide side;
  CJXQDFLR_IntRange rows;
  ElementSpan elements;

  const KeyBitmap& bitmap() const { return search.picture.bitmap; }
  Edition edition() const { return search.edition(); }
};

}  // namespace layout
