#pragma once

// A piece of rich text, taken out whole: what undo brings back, and what is pasted.
//
//   pdf::TextSlice piece = text.TakeText(range);
//   text.PutText(place, piece);

#include <string>
#include <vector>

#include "pdf/edit/text/section.h"

namespace pdf {

// What a paragraph has beside its words.
struct SectionLook {
  CJXQPVT_SectionInfo info;
  std::vector<CJXQPVT_LineProps> line_props;
};

struct TextSlice {
  struct Paragraph {
    std::vector<CJXQPVT_WordInfo> words;
    SectionLook look{};
  };

  // The first has only words, which continue the paragraph that the slice is put into. The last takes in what
  // stood behind the place.
  std::vector<Paragraph> paragraphs;

  bool IsEmpty() const {
    return paragraphs.empty() || (paragraphs.size() == 1 && paragraphs[0].words.empty());
  }
  int GetLength() const;  // a break between paragraphs counts as one
  // Returns where the slice ends when it begins at `begin`. The line is not known before the text is typeset.
  CJXQPVT_WordPlace EndFrom(const CJXQPVT_WordPlace& begin) const;
  bool HasSameText(const TextSlice& other) const;
};

// What typesetting adjusts step by step: how far words stand off the middle of their lines, the distances
// between lines, and the height of a lone blank, which is that of the text before it. It depends on all that
// was typeset before, so undoing puts it back.
struct TypesetState {
  bool operator==(const TypesetState&) const = default;

  struct Run {
    bool operator==(const Run&) const = default;
    float baseline_offset;
    int word_count;
  };
  struct Section {
    bool operator==(const Section&) const = default;
    std::vector<Run> runs;
    std::vector<CJXQPVT_LineProps> line_props;
    float blank_ascent = 0, blank_descent = 0;  // of the line, if it has only a blank
  };
  std::vector<Section> sections;
};

}  // namespace pdf
