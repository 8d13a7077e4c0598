#pragma once

// What many rules ask about the page, found once and kept with the job.

#include <unordered_map>

#include "base/text/line_direction.h"
#include "layout/elements/content_element.h"
#include "layout/framework/recognize_context.h"

namespace layout {

class PageFacts {
 public:
  explicit PageFacts(CJXQDFLR_RecognizeContext& context) : context_(context) {}

  int Index() const { return context_.GetPageIndex(); }
  CJXQDFLR_Rect Box() const { return context_.GetPageRect(); }

  // The link annotations, and what their appearances show, at any depth below an element of the result. Good
  // until the tree changes.
  ElementSpan LinkAnnotations(const CJXQDFLR_StructureElement& element);

  // Whether most of the page's letters are Hebrew, Arabic and the like.
  bool ReadsFromRight();
  // Whether there are few such letters, if any.
  bool ReadsFromLeft();

 private:
  using LinksByAncestor = std::unordered_map<const CJXQDFLR_StructureElement*, ElementList>;

  LinksByAncestor SortLinks() const;
  const base::LetterCounts& Letters();

  CJXQDFLR_RecognizeContext& context_;
  std::optional<ElementList> links_;  // of the page: no step makes new ones
  UntilEdited<LinksByAncestor> links_below_;
  std::optional<base::LetterCounts> letters_;
};

// Whether the text below the element has more than `times` as many letters that run to the left as others.
bool ReadsFromRight(const CJXQDFLR_StructureElement& element, int times);

inline PageFacts& FactsOf(CJXQDFLR_RecognizeContext& context) { return context.PerJob<PageFacts>(); }

}  // namespace layout
