#pragma once

// For rules that go through text character by character:
//
//   for (const MeasuredChar& c : MeasuredChars(text)) {
//     if (c.kind == CharKind::kLeaderDot) dots.Union(c.Box());
//   }

#include <span>
#include <vector>

#include "layout/elements/text_element.h"

namespace layout {

enum class CharKind : uint8_t {
  kBlank,  // a space, or a glyph without ink
  kLeaderDot,
  kLeaderDash,
  kOther,
};

struct MeasuredChar {
  // The box is in page space, and measured when first asked for. It is null once a cut has taken the
  // character from `text`.
  CJXQDFLR_Rect Box(Measure measure = Measure::kGlyphs) const { return text->GetCharBBox(index, measure); }

  const CJXQDFLR_TextElement* text;
  int index;
  int code;
  char32_t code_point;
  CharKind kind;
};

// The kernings are left out. Of a list, the characters of its text elements are returned.
std::vector<MeasuredChar> MeasuredChars(const CJXQDFLR_TextElement& text);
std::vector<MeasuredChar> MeasuredChars(ElementSpan elements);

struct MeasuredWord {
  MeasuredChar first;
  CJXQDFLR_Rect box;
};

// Some producers only move on between words, so white parts them too; `size` is that of the text. A Chinese
// character is a word of its own.
std::vector<MeasuredWord> MeasuredWords(std::span<const MeasuredChar> chars, float size);

}  // namespace layout
