#pragma once

// The core of a text is a narrow stripe through its middle, or for a single glyph a shrunken box. Painted as
// their cores, neighbouring lines stay apart even where their boxes touch.

#include <optional>
#include <span>
#include <vector>

#include "layout/basics/turns.h"
#include "layout/elements/layers/layer_bitmap.h"

namespace layout {

struct TextCore {
  CJXQDFLR_Rect rect;
  bool has_cjk = false;
  bool is_sideways = false;  // Western text that runs down, as it does within vertical lines
};

[[nodiscard]] CJXQDFLR_Rect NarrowRectAroundCentre(const CJXQDFLR_Rect& rect, float size, Axis axis);

// Returns whether a matrix at that angle makes text run down the page.
constexpr bool RunsDown(int angle) { return angle >= 265 && angle <= 270; }

// Returns nothing without a character or an area. The second also takes graphics in which text has been
// recognised.
std::optional<TextCore> TextCoreRect(const CJXQDFLR_TextElement& text,
                                     const std::optional<ElementRectRotation>& rotation = {});
std::optional<TextCore> ElementTextCoreRect(const CJXQDFLR_ContentElement& element,
                                            const std::optional<ElementRectRotation>& rotation = {});
// The null box when there is no core.
inline CJXQDFLR_Rect ElementTextCoreRectPlain(const CJXQDFLR_ContentElement& element,
                                              const std::optional<ElementRectRotation>& rotation = {}) {
  return ElementTextCoreRect(element, rotation).value_or(TextCore{}).rect;
}

// ---- Cores in a grid

struct PlacedCore : TextCore {
  PixelRect pixels;
  bool is_text = false;  // and no graphics
};

// Returns those that fall on the grid; none for a grid that gets no bitmap.
std::vector<PlacedCore> PlaceTextCores(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                                       const std::optional<ElementRectRotation>& rotation = {});

// Paints in kKeyText. There is no bitmap without a core.
TrimmedBitmap PaintTextCoresToBitmap(std::span<const PlacedCore> cores);

// Returns whether fewer than three texts reach into the columns, of which there must be two or more.
bool FewTextCoresInColumns(std::span<const PlacedCore> cores, CJXQDFLR_IntRange columns);

// About the texts that lie wholly within a band.
struct BandMarks {
  bool has_cjk = false;
  bool all_sideways = true;
};
std::vector<BandMarks> MarkBandsWithText(const CJXQDFLR_IntRangeSet& column_bands,
                                         std::span<const PlacedCore> cores);

}  // namespace layout
