#pragma once

// What a field, a drawing or a caption shows, as paragraphs of text in several looks.

#include <vector>

#include "xfa/fields/property_views.h"
#include "xfa/model/node.h"

namespace xfa {

// Lines under or through text.
struct TextRules {
  uint8_t count = 0;
  bool by_word = false;  // not between the words

  bool operator==(const TextRules&) const = default;
};

struct CharLook {
  CJXQ_WideString typeface;
  float size = 10;
  float letter_spacing = 0;
  float baseline_shift = 0;  // upwards
  int horizontal_scale = 100;
  Color color = kBlack;
  bool bold = false, italic = false;
  TextRules underline = {}, line_through = {};

  bool operator==(const CharLook&) const = default;
};

struct TextSpan {
  CJXQ_WideString text;
  CharLook look;
};

// Where text goes on behind a tab. The way there may be filled.
struct TabStop {
  enum class Alignment : uint8_t { kLeft, kCenter, kRight };
  enum class Leader : uint8_t { kNone, kDots, kRule };

  float position = 0;  // from the left end of the line
  Alignment alignment = Alignment::kLeft;
  Leader leader = Leader::kNone;
  float leader_step = 0;  // from dot to dot; 0: as close as they come
};

struct TextParagraph {
  std::vector<TextSpan> spans;  // a tab in them leads to the next stop
  XfaEnum alignment = XfaEnum::kLeft;
  float line_height = 0;  // 0: the font's own
  float space_above = 0, space_below = 0;
  float margin_left = 0, margin_right = 0;
  float first_indent = 0;
  std::vector<TabStop> tab_stops = {};
  float tab_interval = 36;  // between those that follow
};

struct ShownText {
  std::vector<TextParagraph> paragraphs;
  XfaEnum vertical_alignment = XfaEnum::kTop;

  bool IsEmpty() const;
};

// Makes the text of a field or caption, with the given text in its own look.
ShownText MakeShownText(const CXFA_Node& owner, CJXQ_WideView text);

// Returns what the "value" of a caption or drawing holds, which may be rich text.
ShownText ReadShownText(const CXFA_Node& owner);

}  // namespace xfa
