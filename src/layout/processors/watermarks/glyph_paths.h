#pragma once

// Letters that are drawn as paths, one path for each.

#include <optional>
#include <string>

#include "layout/elements/layers/element_groups.h"
#include "layout/processors/watermarks/publisher_notice.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {

const PublisherNotice& PublisherNoticeOf(const CJXQDFLR_RecognizeContext& context);

// The characters recognised in the paths, in lower case, and a blank for a path without any. Empty if there
// is something else than paths.
std::string CollectPathGlyphText(ElementSpan elements);

// Returns how many of the words are in the text. Empty words are not.
int CountWordsIn(std::string_view text, std::span<const std::string_view> words);

void SortByCentreX(ElementList& elements);

// Returns for each run of painting order the groups that it falls into. Nothing when there is no such run,
// and when the paths turn out to be a publisher's banner: its letters are then kept in the leaf.
std::optional<std::vector<ElementGroups>> GroupGlyphPathCandidates(ExaminedLeaf& leaf,
                                                                   const ElementList& candidates);

// Returns those that are a slanted word, or one that is repeated over most of the page.
ElementGroups SelectGlyphPathGroups(const ExaminedLeaf& leaf, const std::vector<ElementGroups>& sets);

// Paths that have been set aside, by their place in painting order.
class SetAsidePaths {
 public:
  explicit SetAsidePaths(const CJXQDFLR_RecognizeContext& context);

  // Returns those painted between the first and the last element of the group. None if anything else was.
  ElementList Within(ElementSpan group) const;

 private:
  ElementList painted_;
};

}  // namespace layout
