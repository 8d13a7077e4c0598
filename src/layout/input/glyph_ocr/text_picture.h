#pragma once

// What images of text and text drawn as paths have in common.

#include <optional>

#include "layout/elements/element_parts.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/input/glyph_ocr/line_ocr.h"

namespace layout {

// An element that may show a line of text, drawn for the line model.
struct TextPicture {
  // Returns nothing if it cannot be drawn.
  static std::optional<TextPicture> Of(CJXQDFLR_ContentElement& element, float pixels_high);

  // Gives `parts` the characters of a reading, unless they cannot be told apart in the picture.
  void Attach(const LineReading& reading, CJXQDFLR_ElementPartList& parts) const;

  CJXQDFLR_ContentElement* element;
  float scale;
  CJXQ_DIBitmap source;  // on a transparent ground
  ElementPicture on_white;
};

// Returns whether it is neither a rule nor a large part of the page.
bool IsOcrCandidateImageBox(const CJXQDFLR_Rect& box, float page_area);

// The one colour of a path or an image, at the size at which it would be read. Text has none.
std::optional<Argb> GetRenderedElementColor(const CJXQDFLR_ContentElement& element);

// Whether the model was sure enough: on average, or with `strict` of each character too.
struct ReadingDemands {
  bool strict = false, lenient = false;
};
bool AcceptLineOcrResult(const LineReading& reading, ReadingDemands demands = {});

// Returns false for text that is mostly strokes, rings and boxes, such as a drawing is read as.
bool IsOcrTextPlausible(std::u16string_view text, bool lenient);

}  // namespace layout
