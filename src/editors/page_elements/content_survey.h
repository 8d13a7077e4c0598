#pragma once

// Reads the content of a page without interpreting it: where the elements of one kind are, and what the
// content leaves open at its end.

#include <cstddef>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "editors/page_elements/element_kind.h"

namespace editors {

struct TextRange {
  size_t start = 0, end = 0;
};

struct ContentSurvey {
  // Returns whether content that follows starts out as if there had been none.
  bool IsSelfContained() const {
    return !changes_state && missing_saves == 0 && open_saves == 0 && open_marks == 0 && !in_text;
  }

  bool changes_state = false;  // outside all pairs of "q" and "Q"
  int missing_saves = 0;       // "Q" without a "q"
  int open_saves = 0;
  int open_marks = 0;
  bool in_text = false;
  bool is_too_deep =
      false;       // more is open at a time than is kept when the page is read; the rest was not surveyed
  size_t end = 0;  // of the last operator: what follows shows nothing, but may swallow what comes behind it

  // What to cut out to be rid of the elements: ascending, and apart. As much as shows nothing else.
  std::vector<TextRange> elements;
  std::set<std::string, std::less<>> element_names;  // of their forms among the "XObject" resources
  std::set<std::string, std::less<>> other_names;    // of what else is shown
};

// The resources may be null.
ContentSurvey SurveyContent(std::string_view content, const CJXQPDF_Dictionary* resources,
                            const ElementKind& kind);

}  // namespace editors
