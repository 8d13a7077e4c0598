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
// written without a hyphen. `page_text` is only asked for when the two lines leave that open.
bool PartsWordAtLineEnd(std::u16string_view line, std::u16string_view next_line,
                        base::FunctionRef<std::u16string()> page_text);

// Marks such a hyphen at the end of the line: it will not show where its word comes to stand in one line.
void MarkLineEndHyphen(std::vector<CJXQPVT_Word>& line, const std::vector<CJXQPVT_Word>& next_line,
                       CJXQPDF_Page& page);

}  // namespace editors
