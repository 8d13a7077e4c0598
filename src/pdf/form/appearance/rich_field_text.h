#pragma once

// The text of a rich-text field, on its way from the field into an edit engine and back.

#include <optional>
#include <string_view>
#include <vector>

#include "pdf/edit/edit.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/form/fonts/field_font_map.h"
#include "pdf/form/model/form_control.h"

namespace pdf {

class RichFieldText {
 public:
  // Returns nothing if all of it looks as the default appearance says, and for combs and passwords. `shown`
  // stands for the field's value.
  static std::optional<RichFieldText> Of(const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                                         std::optional<std::u16string_view> shown = std::nullopt);

  // Makes the engine's text rich and puts this in the place of what it holds. The fonts must be the same.
  void Put(CJXQ_Edit& edit, bool undo) const;
  // Returns what the engine holds by now, in the looks that it was given.
  RichFieldText Read(CJXQ_Edit& edit) const;

  const RichText& GetText() const { return text_; }

 private:
  struct Style {
    CJXQPVT_WordProps look;
    TextAlignment alignment = TextAlignment::Left;

    bool operator==(const Style&) const = default;
  };

  RichText text_;
  std::vector<Style> styles_;  // of the text; the last is for what is typed into an empty field
  bool shrinks_ = false;       // until it fits, as the field wants
};

}  // namespace pdf
