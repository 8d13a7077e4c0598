#pragma once

// The lines of a block as the edit engine will set them: each keeps its place on the page, and so do its
// words.

#include <string_view>
#include <vector>

#include "editors/section/text_converter.h"
#include "editors/section/word_order.h"
#include "pdf/edit/text/records.h"

namespace editors {

struct LineBox {
  float top = 0, ascent = 0, descent = 0;
  float Height() const { return ascent - descent; }
  float Bottom() const { return top - Height(); }
};

struct SetLine {
  std::vector<CJXQPVT_Word> words;
  LineBox box;
  LineExtent extent;
  size_t paragraph;
  int empty_before;  // paragraphs
  float middle = 0;  // below the top of the first line
  pdf::RoomForPicture beside = {};

  // With what the line leaves free for a picture.
  LineExtent Room() const { return {extent.start - beside.left, extent.end + beside.right}; }
};

LineBox MeasureLine(const CJXQPDF_PageSectionEdit& section, const std::vector<CJXQPVT_Word>& words);

// The words keep their places on the page by what they have beyond their natural advance, and by their height
// against the middle of the line. Returns where the line begins and ends.
LineExtent FixPlaces(const CJXQPDF_VariableText& text, const LineBox& box,
                     CJXQPDF_Text_Layout::Paragraph direction, std::vector<CJXQPVT_Word>& words);

// Ends a line or a paragraph. What is typed behind it looks like the text before, without its lines and
// marks.
void AppendBreakLike(std::vector<CJXQPVT_Word>& words, std::u16string_view end);

// Returns whether text of the paragraph begins at the left edge, and may be indented there.
inline bool StartsLeft(const CJXQPVT_SecProps& paragraph) {
  return paragraph.alignment == pdf::TextAlignment::Left ||
         paragraph.alignment == pdf::TextAlignment::JustifySpaces;
}

// Adds the words of the lines, with their indents and distances, to content that has its paragraphs already.
// `plate` is the room that all lines share.
void AppendLines(CJXQPDF_PageSectionEdit& section, const std::vector<SetLine>& lines, const LineExtent& plate,
                 SectionContent& content);

// Paragraphs of one line don't tell how close their lines would stand. Those of the whole text do, unless
// they stand for themselves.
void SetInnerSpacing(const std::vector<SetLine>& lines, const CJXQPDF_Page& page,
                     const CJXQ_Matrix& to_upright, SectionContent& content);

}  // namespace editors
