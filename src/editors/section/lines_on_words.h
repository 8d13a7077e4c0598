#pragma once

// Lines that a page draws under or through some words go with these, and so do the bars of fractions. The
// text itself has those of its own colour (pdf/text/merge/decorations.h), but web pages mark their links with
// grey ones.

#include <cstdint>
#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "base/geometry.h"
#include "editors/section/drawn_table.h"
#include "editors/section/page_content.h"
#include "editors/section/turned_box.h"
#include "editors/section/word_marks.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/page/page_objects.h"

namespace editors {

class LinesOnWords {
 public:
  // Remembers on which words they lie. One that others have changed since is looked at anew. `owned` are
  // the objects of texts and tables; `box` is that of the text at present, here and below.
  void Find(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_PageObjects& page,
            const std::unordered_set<const CJXQPDF_PageObject*>& owned, WordMarks& marks);
  bool Has(const void* object) const;

  // Brings them to where their words stand now, in a piece for each line of text. What was typed in place of
  // the words is marked as they were. Returns whether any has changed.
  bool Follow(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_PageObjects& page);
  // Somebody has moved the text, and what lies on it, by a way on the page.
  void OnMoved(CJXQ_PointF by);

 private:
  using Word = PlacedWord;
  struct Line {
    CJXQPDF_PageObject* object;  // a path; gone where the page no longer has it
    FormsAround forms;

    // Marks of words; 0 where the text begins or ends.
    std::unordered_set<uint32_t> words;
    uint32_t first, last, before, behind;
    bool goes_on;  // under what is typed at the end of the text, as that of a title

    // What it was at first.
    ClippedPath shape;
    CJXQ_Matrix matrix;
    CJXQ_PointF begin, end;  // of its words, on the page
    CJXQ_Matrix to_text;     // from the points of the path to the axes of the text
    CJXQ_FloatRect upright;  // in these
    CJXQ_FloatRect covered;  // its words there, from baseline to baseline

    CJXQ_FloatRect last_box = {};
  };

  static CJXQ_FloatRect BoxOf(std::span<const Word> words);
  // `upright` is the box of a path in the axes of the text. Returns nothing if it is no line on words.
  static std::optional<Line> Match(const PlacedObject& placed, const CJXQ_FloatRect& upright,
                                   std::span<const Word> words, const TurnedBox& box);
  static std::span<const Word> CoveredBy(const Line& line, std::span<const Word> words);
  static bool IsAsAtFirst(const Line& line, std::span<const Word> words, const TurnedBox& box);
  static void Cover(const Line& line, std::span<const Word> words, const TurnedBox& box,
                    CJXQPDF_PathObject& path);

  std::vector<Line> lines_;
};

}  // namespace editors
