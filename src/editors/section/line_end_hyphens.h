#pragma once

// Hyphens at the ends of lines: some belong to their word, others only part it where the line was full.

#include <string>
#include <string_view>
#include <vector>

#include "base/function_ref.h"
#include "pdf/edit/text/records.h"

class CJXQPDF_Page;

namespace editors {

// Returns whether the word before the hyphen that ends `line` goes on at the head of `next_line`, and is
// written without a hyphen. `text_around`, in small letters, is only asked for when the two lines leave that
// open.
bool PartsWordAtLineEnd(std::u16string_view line, std::u16string_view next_line,
                        base::FunctionRef<std::u16string_view()> text_around);

// Finds such hyphens in the lines of one block.
class LineEndHyphens {
 public:
  explicit LineEndHyphens(CJXQPDF_Page& page) : page_(page) {}

  // Marks the hyphen at the end of the line if it only parts a word: it will not show where its word comes to
  // stand in one line.
  void Mark(std::vector<CJXQPVT_Word>& line, const std::vector<CJXQPVT_Word>& next_line);

 private:
  std::u16string ReadTextAround() const;  // of the page and those beside it

  CJXQPDF_Page& page_;
  std::u16string text_;  // read when first needed
};

}  // namespace editors
