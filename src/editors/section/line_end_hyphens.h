#pragma once

// Hyphens at the ends of lines: some belong to their word, others only part it where the line was full.

#include <string_view>
#include <vector>

#include "base/function_ref.h"
#include "pdf/edit/text/records.h"
#include "pdf/text/hyphenated_words.h"

class CJXQPDF_Page;

namespace editors {

// Returns whether the word before the hyphen that ends `line` goes on at the head of `next_line`, and is
// written without a hyphen. The words around are only asked for when the two lines leave that open.
bool PartsWordAtLineEnd(std::u16string_view line, std::u16string_view next_line,
                        base::FunctionRef<const pdf::HyphenatedWords&()> words_around);

// Some producers write a blank behind every line. Behind a hyphen or dash that ends one, it would part the
// word where lines break anew; but "pre- and post-war" keeps it.
void RemoveBlankBehindHyphen(std::vector<CJXQPVT_Word>& line, const std::vector<CJXQPVT_Word>& next_line);

// Finds such hyphens in the texts of one document.
class LineEndHyphens {
 public:
  // Marks the hyphen at the end of a line of the page if it only parts a word: it will not show where its
  // word comes to stand in one line.
  void Mark(CJXQPDF_Page& page, std::vector<CJXQPVT_Word>& line, const std::vector<CJXQPVT_Word>& next_line);

 private:
  pdf::WordsOfPages words_;
};

}  // namespace editors
