#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Makes headings of short paragraphs that are emphasised and numbered, by the size of their text. A document
// that has bookmarks, or a printed table of contents that became some, needs no guessing.
class CJXQDFLR_TitleProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
