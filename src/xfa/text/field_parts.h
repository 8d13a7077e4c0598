#pragma once

// The parts of a field: its caption and, beside, below or above it, its value; and how large all that is.

#include "xfa/layout/box_sizes.h"
#include "xfa/model/host.h"
#include "xfa/text/typed_text.h"

namespace xfa {

struct FieldParts {
  Box caption;  // of size 0 without one
  Box value;    // the widget: what the user clicks at
  Box content;  // within the widget's own margins and border
};

class FieldMeasure {
 public:
  explicit FieldMeasure(IJXQ_Edit_FontMap& fonts) : text_(fonts) {}

  // What is given is kept. The template's own sizes and limits come next, then what the text needs.
  Size MeasureField(CXFA_Node& field, std::optional<float> width, std::optional<float> height);
  // Returns the parts in a box of that size, from its upper left corner.
  FieldParts GetParts(CXFA_Node& field, Size size);
  // The last place at or above `height` that cuts no line and no picture. Both count from the piece, which
  // begins `above` points below the top of the field.
  SplitPosition FindSplitPosition(CXFA_Node& field, Size size, float above, float height);

  // Returns whether a field of that size takes a text that is being typed. Most scroll or grow, and take any.
  bool HasRoomFor(CXFA_Node& field, Size size, CJXQ_WideView text);

  // The field shows it in place of its value. Null: no field is typed into.
  void SetTypedText(const CXFA_Node* field, TypedText typed);
  const TypedText* GetTypedText(const CXFA_Node& field) const {
    return &field == typed_into_ ? &typed_ : nullptr;
  }

  ShownText GetShownValue(CXFA_Node& field);
  // The same in lines. It lasts until another field is asked for.
  const TextBox& LayOutValue(CXFA_Node& field, float width);
  TextLayout& GetTextLayout() { return text_; }

 private:
  struct CaptionPlace;
  struct Span {
    float top, bottom;
  };

  const std::vector<Span>& GetUncutParts(CXFA_Node& field, Size size);
  std::vector<Span> FindUncutParts(CXFA_Node& field, Size size);
  CaptionPlace PlaceCaption(CXFA_Node& field, std::optional<float> width);
  static Box PlaceCheckButton(CXFA_Node& field, const Box& room, const CaptionPlace& caption);
  Size MeasureValue(CXFA_Node& field, std::optional<float> width);

  TextLayout text_;
  const CXFA_Node* typed_into_ = nullptr;
  TypedText typed_;
  // A long text is asked for again on each of its pages.
  struct {
    const CXFA_Node* field = nullptr;
    uint64_t edit_count = 0;
    float width = 0;
    TextBox box;
  } known_value_;
  struct {
    const CXFA_Node* field = nullptr;
    uint64_t edit_count = 0;
    Size size;
    std::vector<Span> parts;
  } known_uncut_;
};

}  // namespace xfa
