#pragma once

// How applications ask for the look of a text block, and set it.

#include "editors/manager/editor_base.h"
#include "editors/section/text_format.h"

namespace editors {

// Not a property of text: see TextCommand::layer_move.
inline constexpr uint32_t kChangeLayer = 0x40000;

}  // namespace editors

// The mask says which members of the format are to be applied.
struct TextCommand final : editors::EditCommand {
  explicit TextCommand(const CJXQPDF_SectionTextFormat& text_format)
      : EditCommand(text_format.mask), format(text_format) {}
  explicit TextCommand(editors::LayerMove move) : EditCommand(editors::kChangeLayer), layer_move(move) {}

  CJXQPDF_SectionTextFormat format;
  editors::LayerMove layer_move = editors::LayerMove::BringToFront;
};

// The mask of the answer says which members all of the text agrees on.
struct TextProperties final : editors::EditProperties {
  CJXQPDF_SectionTextFormat format;
};
