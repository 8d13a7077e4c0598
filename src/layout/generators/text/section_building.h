#pragma once

#include "layout/generators/text/relining.h"

namespace layout {

// The running text of a section on its way into lines.
struct SectionText {
  // `text` is what the thumbnail shows.
  SectionText(const TextThumbnail& thumbnail, ElementSpan text, GroupingFacts facts, Edition edition)
      : thumbnail(thumbnail), text(thumbnail, text), facts(std::move(facts)), edition(edition) {}

  const TextThumbnail& thumbnail;
  PendingText text;
  const GroupingFacts facts;
  const Edition edition;
  std::vector<CJXQDFLR_TextSection> sections;  // at most one of horizontal and one of vertical lines
  std::vector<SplitElement> splits;
};

// Returns false when the text gives no lines. Text that finds none stays pending.
bool BuildSections(SectionText& block);

}  // namespace layout
