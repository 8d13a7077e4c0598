#pragma once

// What the column split knows of single elements. Classes and sizes are worked out once for a region.

#include <cstdint>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/content_element.h"

namespace layout::ColumnSplit {

enum class ElementClass : uint8_t {
  kUnset,    // not asked for yet
  kContent,  // belongs to the flow of text
  kRule,     // a rule, or text or a picture that looks like one
  kGraphic,
};

struct ElementFacts {
  ElementClass element_class = ElementClass::kUnset;
  float size = 0;
  int char_count = -1;  // not counted yet
};

// The facts of a region's elements, as far as they have been asked for. A hash table by creation index: most
// elements of a region were made one after the other, so hardly any two meet in one place.
class ElementFactTable {
 public:
  explicit ElementFactTable(size_t count = 0);  // of the elements to be expected

  // The facts are good until the next call.
  ElementFacts& Of(const CJXQDFLR_ContentElement& element) {
    Entry& entry = Find(element);
    return (entry.element ? entry : Add(element)).facts;
  }

 private:
  struct Entry {
    const CJXQDFLR_ContentElement* element = nullptr;
    ElementFacts facts;
  };

  Entry& Find(const CJXQDFLR_ContentElement& element) {
    size_t place = element.GetCreationIndex();
    while (true) {
      Entry& entry = entries_[place++ & (entries_.size() - 1)];
      if (!entry.element || entry.element == &element) return entry;
    }
  }
  Entry& Add(const CJXQDFLR_ContentElement& element);

  std::vector<Entry> entries_;  // a power of two
  size_t count_ = 0;
};

// ---- Boxes in the region's reading frame

CJXQDFLR_Rect BoxOf(const ColumnContext& context, const CJXQDFLR_ContentElement& element);
CJXQDFLR_Rect BoxOf(const ColumnContext& context, ElementSpan elements);
// Returns what the elements cover of an axis. The list walks as the text is read.
CJXQDFLR_RangeList ProjectElementsOnAxis(const ColumnContext& context, ElementSpan elements, Axis axis);
// Returns those whose extent on `axis` overlaps `range`, in their order.
ElementList ElementsOver(const ColumnContext& context, ElementSpan elements, const CJXQDFLR_FloatRange& range,
                         Axis axis);

// The place of its page object in painting order, as a range; null without one.
CJXQDFLR_IntRange PageObjectOf(const CJXQDFLR_ContentElement& element);

// ---- Class, size and length

ElementClass GetElementCacheEntry(const ColumnContext& context, const CJXQDFLR_ContentElement& element);
// Returns whether it is text, a path, a picture or a formula of class kContent: what has a font size.
bool IsContentClassElement(const ColumnContext& context, const CJXQDFLR_ContentElement& element);
bool IsGraphicClassElement(const ColumnContext& context, const CJXQDFLR_ContentElement& element);

// The font size, or what comes nearest to one; 0 when there is none.
float GetElementCachedValue(const ColumnContext& context, const CJXQDFLR_ContentElement& element);
// The characters that have a code, or the characters recognised in a path or image.
int GetElementSourceInfo(const ColumnContext& context, const CJXQDFLR_ContentElement& element);
// Returns whether the element has a single character and no other element shares its page object.
bool IsSoleElementOfPageObject(const ColumnContext& context, const CJXQDFLR_ContentElement& element);

struct SizeRange {
  float smallest = 0, largest = 0;
};

// Returns whether all sizes lie close to each other and, on average, to `reference`. `sizes` gets their
// range, if any element has a size.
bool AreElementSizesUniform(const ColumnContext& context, ElementSpan elements, float reference,
                            SizeRange* sizes = nullptr);
// The size of nearly two thirds of the characters; 0 when there is no such size.
float ComputeDominantElementSize(const ColumnContext& context, ElementSpan elements);

// All of this at once.
struct ElementSummary {
  ElementClass element_class = ElementClass::kUnset;
  bool is_main_text = false;  // see IsContentClassElement; only then there are sizes
  float size = 0;
  int char_count = 0;
};
ElementSummary SummariseElement(const ColumnContext& context, const CJXQDFLR_ContentElement& element);

// Gives the element a class that its looks don't suggest. It stays when the region's elements are read anew,
// then for whatever is left of this one; in the lite edition, for all of its page object.
void OverrideElementClass(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                          ElementClass element_class);
enum class Overrides : uint8_t { kKeep, kForget };
void ForgetElementFacts(ColumnContext& context, Overrides overrides);

// ---- Paths and images that stand for characters

// Returns whether it is small enough to stand in a line of text of that size, or known to hold characters.
// `aspect` allows for signs that are so many times wider than high; `loose` takes long thin ones too.
bool IsInlineGraphicElement(const CJXQDFLR_ContentElement& element, float size, float aspect, bool loose);
// Returns those elements; only the ones that hold characters if `recognised_only`.
ElementList CollectInlineGraphicElements(ElementSpan elements, float size, bool recognised_only);
// Their share, from 0 to 1.
float GraphicElementShare(ElementSpan elements, float size, bool recognised_only);
// The greatest ratio of long to short side among elements that hold characters, at least `least`.
float MaxPartedElementAspect(ElementSpan elements, float least);
// Returns, among the page's paths that are as high as text, the share of those that hold characters.
float ComputeMidPathPartShare(const CJXQDFLR_ContentElement& element, float size);
bool IsMidPathPartShareHigh(const ColumnContext& context);

}  // namespace layout::ColumnSplit
