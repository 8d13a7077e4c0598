#pragma once

// Moves text out of forms onto the page, where editors can reach it, without changing how it looks.

#include <cstddef>
#include <optional>

#include "pdf/text/merge/text_object_merge.h"

// Marks an object of the form as a member of the form's layer.
void PropagateOptionalContent(CJXQPDF_PageObject& object, CJXQPDF_FormObject& form);

// Returns whether an image or an opaque fill later in the list hides some of the text at `index`.
bool TextCoveredLater(const CJXQPDF_PageObjects& content, size_t index);

namespace pdf {

// What both leave visible. `matrix` leads from the space of `inner` to that of `clip`.
void AppendClip(CJXQPDF_ClipPath inner, const CJXQ_Matrix& matrix, CJXQPDF_ClipPath& clip);

FormNesting EnterForm(CJXQPDF_FormObject& form, const FormNesting& outer);

// Lifts the texts of one form in their drawing order.
class FormLifter {
 public:
  FormLifter(CJXQPDF_PageObjects& owner, const FormNesting& nesting) : owner_(owner), nesting_(nesting) {}

  // Returns false for a text that stays where it is, between other content of the form.
  bool Lift(CJXQPDF_TextObject& text);

 private:
  std::optional<size_t> PlaceFor(size_t index_in_form);

  CJXQPDF_PageObjects& owner_;
  const FormNesting& nesting_;
  size_t placed_behind_ = 0;
};

}  // namespace pdf
