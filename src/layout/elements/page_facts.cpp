/*
 * Finds the link annotations and counts the letters of a job's result, and keeps both so that many
 * rules can ask cheaply. The links are gathered from the tree once; which element holds them is
 * worked out from their owners, and again after an edit. The letter counts are kept as first
 * found, while the free function at the end counts its element anew at each call.
 */
#include "layout/elements/page_facts.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

base::LetterCounts CountLetters(const CJXQDFLR_StructureElement& element) {
  base::LetterCounts counts;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) {
    const CJXQDFLR_TextElement* text = AsTextElement(&content);
    if (!text) return;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) counts.Add(text->GetCharCodePoint(i));
  });
  return counts;
}

}  // namespace

ElementSpan PageFacts::LinkAnnotations(const CJXQDFLR_StructureElement& element) {
  if (!context_.result_root) return {};
  // Only the list of links is kept for good. Who holds them changes with the tree and is kept
  // apart.
  if (!links_) {
    links_.emplace();
    ForEachContentElement(*context_.result_root, [this](CJXQDFLR_ContentElement& content) {
      if (IsLinkAnnotElement(content)) links_->push_back(&content);
    });
  }
  const LinksByAncestor& sorted = links_below_.Get(context_, [this] { return SortLinks(); });
  const auto found = sorted.find(&element);
  // The span points into the kept map, so it must not be held across an edit. An element without
  // links has no entry.
  return found == sorted.end() ? ElementSpan() : ElementSpan(found->second);
}

const base::LetterCounts& PageFacts::Letters() {
  if (!letters_) letters_ = context_.result_root ? CountLetters(*context_.result_root) : base::LetterCounts();
  return *letters_;
}

bool PageFacts::ReadsFromRight() { return Letters().AreMostlyFromRight(); }
bool PageFacts::ReadsFromLeft() { return Letters().AreMostlyFromLeft(); }

// Needs links_ to be filled. A link is entered under each of its ancestors: one in a paragraph
// below the root is found under both.
PageFacts::LinksByAncestor PageFacts::SortLinks() const {
  LinksByAncestor sorted;
  for (CJXQDFLR_ContentElement* link : *links_) {
    // The list still holds links that have since been retired from the tree.
    if (link->IsRetired()) continue;
    for (const CJXQDFLR_StructureElement* above = link->GetOwner(); above; above = above->GetOwner()) {
      sorted[above].push_back(link);
    }
  }
  return sorted;
}

bool ReadsFromRight(const CJXQDFLR_StructureElement& element, int times) {
  const base::LetterCounts counts = CountLetters(element);
  // The comparison is strict: with `times` 3, 10 letters against 3 pass and 9 do not. Without
  // letters the answer is false.
  return counts.from_right > times * counts.from_left;
}

}  // namespace layout
