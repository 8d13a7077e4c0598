#pragma once

// What a user is typing into a field: where it stands, its caret, and what is selected.

#include "xfa/layout/box_sizes.h"
#include "xfa/text/text_layout.h"

namespace xfa {

struct TypedText {
  CJXQ_WideString text;
  size_t anchor = 0, caret = 0;  // what lies between them is selected
};

class TypedTextBox {
 public:
  // `room` is the inside of the field, from the field's upper left corner. The text is moved so far that its
  // caret can be seen.
  TypedTextBox(TextLayout& layout, CXFA_Node& field, const TypedText& typed, const Box& room);

  const TextBox& GetLines() const { return lines_; }
  CJXQ_PointF GetOrigin() const { return origin_; }  // of the lines
  Box GetCaret() const;                              // of no width
  std::vector<Box> GetSelection() const;
  size_t FindOffset(CJXQ_PointF point) const;  // the place in the text that is nearest

 private:
  void LayOutComb(TextLayout& layout, const CXFA_Node& field, CJXQ_WideView text, float width, int cells);
  void FindPlaces(float start_of_empty_line);
  void Place(const Box& room, XfaEnum across, XfaEnum down, bool fills_width);

  const TypedText typed_;
  TextBox lines_;
  std::vector<CharacterPlace> places_;  // of each character; the last one is the end of the text
  CJXQ_PointF origin_;
};

}  // namespace xfa
