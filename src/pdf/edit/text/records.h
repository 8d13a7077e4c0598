#pragma once

// The small records in which variable text is asked about and told what to hold.
//
// A word is one UTF-16 unit. Text is kept in sections (paragraphs), and each section's words are counted in
// reading order. Records that leave the text carry page space: y grows upwards.

#include <algorithm>
#include <compare>
#include <cstdint>
#include <optional>
#include <span>

#include "base/geometry.h"
#include "pdf/font/fonts/font_types.h"

// A gap between words.
struct CJXQPVT_WordPlace {
  int section = -1;
  int line = -1;  // on which the gap shows: the end of one line is also the head of the next
  int word = -1;  // the word before the gap, counted in the section; -1 at the head of the line

  auto operator<=>(const CJXQPVT_WordPlace&) const = default;
  bool IsNone() const { return section < 0; }
};

struct CJXQPVT_WordRange {
  CJXQPVT_WordPlace begin, end;

  bool operator==(const CJXQPVT_WordRange&) const = default;
  bool IsEmpty() const { return begin == end; }

  void Set(const CJXQPVT_WordPlace& a, const CJXQPVT_WordPlace& b) { *this = a < b ? Of(a, b) : Of(b, a); }
  void Reset() { *this = {}; }
  void Normalize() { Set(begin, end); }
  // Returns what two ranges share; all -1 when they are apart.
  static CJXQPVT_WordRange Intersect(const CJXQPVT_WordRange& a, const CJXQPVT_WordRange& b) {
    if (a.end < b.begin || b.end < a.begin) return {};
    return {a.begin < b.begin ? b.begin : a.begin, a.end < b.end ? a.end : b.end};
  }

 private:
  static CJXQPVT_WordRange Of(const CJXQPVT_WordPlace& first, const CJXQPVT_WordPlace& last) {
    return {first, last};
  }
};

namespace pdf {

enum class TextAlignment : uint8_t { Left, Centre, Right, JustifySpaces, Distribute };
enum class VerticalAlignment : uint8_t { Top, Middle, Bottom };

enum class ScriptKind : uint8_t { Normal, Superscript, Subscript };

// Bits of CJXQPVT_WordProps::style_flags.
namespace word_style {
constexpr uint32_t kHighlight = 0x1;
constexpr uint32_t kUnderline = 0x2;
constexpr uint32_t kStrikeOut = 0x4;
constexpr uint32_t kSyntheticBold = 0x20;
constexpr uint32_t kSyntheticItalic = 0x40;
constexpr uint32_t kVertical = 0x80;
constexpr uint32_t kSubstitutedFont = 0x100;  // requested_font_index tells which font was asked for
constexpr uint32_t kComposition = 0x200;      // typed into an input method, not yet committed
constexpr uint32_t kNoOwnGlyph = 0x400;       // draws nothing: the glyph before does, or it yields at present
constexpr uint32_t kOtherText = 0x800;        // by its font, the glyph stands for another text than this word
constexpr uint32_t kLineEndHyphen = 0x1000;   // is only drawn where a line ends behind it
constexpr uint32_t kLeader = 0x2000;          // a dot or blank that is only drawn if there is room
constexpr uint32_t kYields = kLineEndHyphen | kLeader;
constexpr uint32_t kFixedWidth = 0x4000;  // a blank that no line stretches, as behind a number in a list
constexpr uint32_t kListLabel = 0x8000;   // of a bullet or number that was chosen for a paragraph, not typed
// These hold for one word, and are no part of its look.
constexpr uint32_t kOfOneWord = kComposition | kNoOwnGlyph | kOtherText | kYields | kFixedWidth | kListLabel;
}  // namespace word_style

constexpr float kSmallScript = 0.5f;  // the usual size of raised and lowered text

// Where a word stood on the page from which its text comes. Glyphs, lines and gaps stay as they were there
// for as long as they can. New words have none of this.
struct WordOnPage {
  uint32_t glyph = 0;  // of the page's text from which it was made, see editors::PageGlyphs; 0: none

  // Of a word that began a justified line:
  float line_width = 0;
  bool began_last_line = false;  // of its paragraph

  // Of a gap, the last blank before an amount or another column. The text behind it keeps its beginning or
  // its end, counted from where the line begins. Only one of the two is known, the other is 0.
  float next_begin = 0, next_end = 0;
  bool is_before_lone_text = false;  // which stands in line with no other rows
  // Of the blank between the number and the text of a row: further lines of the text begin behind it, too.
  bool is_behind_number = false;

  bool operator==(const WordOnPage&) const = default;
  bool IsGap() const { return next_begin > 0 || next_end > 0; }
};

}  // namespace pdf

// The properties of a word in rich text: its look, and what holds for this word alone. pdf::LookOf returns
// the look for new words.
struct CJXQPVT_WordProps {
  int font_index = -1;  // in the font map
  int requested_font_index = -1;
  float font_size = 0;
  float stroke_width = 0;  // for render mode 2, fill and stroke: synthetic bold
  int render_mode = 0;
  uint32_t fill_color = 0xFF000000;       // ARGB
  uint32_t highlight_color = 0xFFFFFF00;  // ARGB
  pdf::ScriptKind script_kind = pdf::ScriptKind::Normal;
  float script_scale = 1;  // of the font size, for raised and lowered words
  uint32_t style_flags = 0;
  float char_space = 0;     // before horizontal scaling
  float extra_space = 0;    // the same, beside what justification adds
  int horz_scale = 100;     // per cent
  float extra_advance = 0;  // after horizontal scaling
  uint32_t char_code =
      pdf::kNoCharCode;       // in the font, as the page shows it; none: look it up from the character
  float baseline_offset = 0;  // from the middle of the line, downwards; 0: on the line's baseline
  CJXQ_Matrix text_matrix{};
  CJXQ_Matrix style_matrix{};    // slants synthetic italics, and widens
  CJXQPVT_WordPlace laid_out{};  // section, line and word, when the text was last set
  pdf::WordOnPage on_page{};
  int source_style = -1;  // the style that gave it its look, by its owner's count; -1: none

  bool operator==(const CJXQPVT_WordProps&) const = default;

  // Returns the size with the scale of raised and lowered words.
  float EffectiveSize() const {
    return script_kind == pdf::ScriptKind::Normal ? font_size : font_size * script_scale;
  }
  bool HasStyle(uint32_t flags) const { return (style_flags & flags) != 0; }
  // Returns whether the word yields to others at present. Typesetting decides that.
  bool IsHidden() const {
    return HasStyle(pdf::word_style::kYields) && HasStyle(pdf::word_style::kNoOwnGlyph);
  }
};

// How a page had justified a paragraph. Lines stay as they were there until their words change.
struct CJXQPVT_Justification {
  float blank_width = 0;        // where nothing stretches it, in font sizes; 0: it was not justified
  float least_blank_width = 0;  // the same, where the line is full
  float right_indent = 0;       // of most lines; some reach beyond them, as with a hyphen
  // Its lines begin on the right, where the text is aligned: the last one, too. The indent is on the left.
  bool is_from_right = false;

  bool operator==(const CJXQPVT_Justification&) const = default;
};

// The properties of a paragraph.
struct CJXQPVT_SecProps {
  float line_spacing = 0;  // extra distance between lines, in line heights
  float indent = 0;        // taken from the width of its lines
  pdf::TextAlignment alignment = pdf::TextAlignment::Left;
  int list_kind = 0;                // of its bullet or number; 0: no list
  bool keeps_korean_words = false;  // whole, as Latin ones; else its lines end behind any syllable
  CJXQPVT_Justification on_page{};
  // The same as line_spacing, from the second line on, where the page had only one line.
  std::optional<float> inner_spacing = std::nullopt;
  // The same for a new paragraph below it, where the lines around stand evenly.
  std::optional<float> spacing_below = std::nullopt;

  bool operator==(const CJXQPVT_SecProps&) const = default;
};

namespace pdf {

// What lines leave free at their sides for a picture: those whose middle lies between its top and bottom.
// These count downwards from the top of the text.
struct RoomForPicture {
  float top = 0, bottom = 0;
  float left = 0, right = 0;  // so much of the text's width

  bool operator==(const RoomForPicture&) const = default;
};

// Returns what a line with that middle leaves free.
inline RoomForPicture RoomBeside(float middle, std::span<const RoomForPicture> pictures) {
  RoomForPicture beside;
  for (const RoomForPicture& room : pictures) {
    if (middle < room.top || middle > room.bottom) continue;
    beside.left = std::max(beside.left, room.left);
    beside.right = std::max(beside.right, room.right);
  }
  return beside;
}

}  // namespace pdf

// What a line was first set with, for texts whose lines keep their height.
struct CJXQPVT_LineHeight {
  float ascent = 0, descent = 0;              // both 0: not yet known
  float smallest_size = 0, largest_size = 0;  // of its words
  float overlap = -1;  // of its letters with those of the line above; -1: not yet known

  bool operator==(const CJXQPVT_LineHeight&) const = default;
  bool IsKnown() const { return ascent > descent; }
};

// The properties of one line of a paragraph.
struct CJXQPVT_LineProps {
  float indent = 0;
  float spacing = 0;  // extra distance, in line heights
  float offset = 0;
  // From where the places of a paragraph's gaps are counted; -1: from where it begins. It may have been a
  // part of a row, and begins farther to the right than that.
  float gaps_begin = -1;
  CJXQPVT_LineHeight height{};

  bool operator==(const CJXQPVT_LineProps&) const = default;
};

// One word as the iterator reads it, and as callers insert it or write it back.
struct CJXQPVT_Word {
  char16_t character = 0;
  // The whole character; 0 in the second half of a surrogate pair, which takes no room.
  char32_t code_point = 0;
  pdf::FontCharset charset = pdf::FontCharset::kAnsi;
  CJXQPVT_WordPlace place{};  // behind the word
  float x = 0, y = 0;         // on the baseline
  float ascent = 0, descent = 0, width = 0;
  int font_index = -1;
  float font_size = 0;  // as drawn
  CJXQPVT_WordProps props{};
  bool continues_cluster = false;  // belongs to the word before: no caret between them
  float glyph_offset_x = 0, glyph_offset_y = 0;
  bool shaped = false;  // glyph, offsets and cluster come from shaping
  bool shares_previous_metrics = false;
  bool right_to_left = false;
  int display_index = -1;  // counted in the section too, but from left to right on each line
};

struct CJXQPVT_Line {
  CJXQPVT_WordPlace line_place;  // the line's head
  CJXQPVT_WordPlace line_end;
  float x = 0, y = 0;  // the start of the baseline
  float width = 0;
  float ascent = 0, descent = 0;
};

struct CJXQPVT_Section {
  CJXQPVT_WordPlace place{};
  CJXQ_FloatRect rect;
  CJXQPVT_SecProps sec_props;
  CJXQPVT_WordProps word_props;  // for what is typed where the section has no words
};
