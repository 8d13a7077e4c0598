#pragma once

// The records with which applications query and set the format of a text block.

#include "editors/manager/editor_base.h"
#include "editors/section/text_format.h"

namespace editors {

// Asks for TextCommand::layer_move, which is no property of text.
inline constexpr uint32_t kChangeLayer = 0x40000;

}  // namespace editors

// Sets the members of the format that the mask names.
struct TextCommand final : editors::EditCommand {
  explicit TextCommand(const CJXQPDF_SectionTextFormat& text_format)
      : EditCommand(text_format.mask), format(text_format) {}
  explicit TextCommand(editors::LayerMove move) : EditCommand(editors::kChangeLayer), layer_move(move) {}

  CJXQPDF_SectionTextFormat format;
  editors::LayerMove layer_move = editors::LayerMove::BringToFront;
};

// The mask of the returned format names the members that are the same in all of the text.
struct TextProperties final : editors::EditProperties {
  CJXQPDF_SectionTextFormat format;
};
