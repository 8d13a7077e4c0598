#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Makes headings of short paragraphs that are emphasised and numbered, by the size of their text. A document
// that has bookmarks, or a printed table of contents that became some, needs no guessing.
//
// TextBlockProcessor finds nearly all of them before. Left for this step are those that stand alone in their
// part of the page, so that nothing around tells what they are: a small "3. Use" in the margin beside its
// text, or a page with one long title that ends with a full stop.
class CJXQDFLR_TitleProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
