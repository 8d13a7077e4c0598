/*
 * Declares the links between a dot and its stressed character, each end given by a text element
 * and a character index in it.
 */
#pragma once

// Which dots stress which characters.

#include <vector>

#include "layout/elements/text_element.h"
#include "layout/textrun/line_edit.h"

namespace layout {

struct EmphasisPlace {
  CJXQDFLR_TextElement* text;
  int index;

  bool operator==(const EmphasisPlace&) const = default;
};

struct EmphasisLink {
  EmphasisPlace mark, base;
};

std::vector<EmphasisLink> FindEmphasisLinks(const LineEdit& line);

}  // namespace layout
