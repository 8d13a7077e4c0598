#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace layout {

class CJXQDFLR_AIContentElement;
class CJXQDFLR_AnnotElement;
class CJXQDFLR_ContentElement;
class CJXQDFLR_ElementPartList;
class CJXQDFLR_ImageElement;
class CJXQDFLR_PageObjectElement;
class CJXQDFLR_PathElement;
class CJXQDFLR_SectRecipe;
class CJXQDFLR_SectRecipeLayer;
class CJXQDFLR_ShadingElement;
class CJXQDFLR_StructureElement;
class CJXQDFLR_TextElement;
class IJXQDFLR_Element;

// Lists borrow their elements from the recognition context, and hold no null.
using ElementList = std::vector<CJXQDFLR_ContentElement*>;
using ElementSpan = std::span<CJXQDFLR_ContentElement* const>;
using StructureList = std::vector<CJXQDFLR_StructureElement*>;
using StructureSpan = std::span<CJXQDFLR_StructureElement* const>;

using Argb = uint32_t;  // 0xAARRGGBB

enum class Space : uint8_t {
  kPage,    // the page turned upright, its lower left corner at the origin
  kObject,  // before the page object's own matrix; for text, scaled to the font size
};

// Two ways to measure text. For all other content they are the same.
enum class Measure : uint8_t {
  kGlyphs,
  kFontClipped,  // cut to the height that the font declares
};

enum class Paint : uint8_t { kFill, kStroke };

}  // namespace layout
