#pragma once

// Text and characters of an element, whatever its kind: a drawing or a picture has those that were recognised
// in it.

#include "base/function_ref.h"
#include "base/wide_string.h"
#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// A formula counts as "+".
CJXQ_WideString GetElementText(const CJXQDFLR_ContentElement& element);

// The items of a text are its characters and kernings, counted from its own first one.
int GetElementCharCount(const CJXQDFLR_ContentElement& element);
// Font-clipped. Null for an index outside, and for a blank.
CJXQDFLR_Rect GetElementItemBox(const CJXQDFLR_ContentElement& element, int index);
// Does not count the kernings.
int GetElementMappedCharCount(const CJXQDFLR_ContentElement& element);

// The share of their characters that pass; 0 when they have none.
struct CharShare {
  float share = 0;
  int total = 0;
};
CharShare AverageOverElementsBy(ElementSpan elements, base::FunctionRef<bool(char32_t)> test);

// Returns what a line says, or the part of it within `rect`; the null box stands for all of it. Only its
// spans speak: no decorations and no figures. Of characters printed over each other the last counts.
CJXQ_WideString GetStructureElementText(const CJXQDFLR_StructureElement& line,
                                        const CJXQDFLR_Rect& rect = {});

}  // namespace layout
