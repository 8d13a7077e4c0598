#include "layout/elements/page_facts.h"

#include "base/text/unicode_records.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

ElementSpan PageFacts::LinkAnnotations(const CJXQDFLR_StructureElement& element) {
  if (!context_.result_root) return {};
  if (!links_) {
    links_.emplace();
    ForEachContentElement(*context_.result_root, [this](CJXQDFLR_ContentElement& content) {
      if (IsLinkAnnotElement(content)) links_->push_back(&content);
    });
  }
  const LinksByAncestor& sorted = links_below_.Get(context_, [this] { return SortLinks(); });
  const auto found = sorted.find(&element);
  return found == sorted.end() ? ElementSpan() : ElementSpan(found->second);
}

bool PageFacts::ReadsFromRight() {
  if (!reads_from_right_)
    reads_from_right_ = context_.result_root && layout::ReadsFromRight(*context_.result_root, 1);
  return *reads_from_right_;
}

bool PageFacts::ReadsFromLeft() {
  constexpr int kFew = 3;
  if (!reads_from_left_)
    reads_from_left_ = context_.result_root && layout::ReadsFromLeft(*context_.result_root, kFew);
  return *reads_from_left_;
}

PageFacts::LinksByAncestor PageFacts::SortLinks() const {
  LinksByAncestor sorted;
  for (CJXQDFLR_ContentElement* link : *links_) {
    if (link->IsRetired()) continue;
    for (const CJXQDFLR_StructureElement* above = link->GetOwner(); above; above = above->GetOwner()) {
      sorted[above].push_back(link);
    }
  }
  return sorted;
}

namespace {

struct LetterCounts {
  int from_left = 0, from_right = 0;
};

LetterCounts CountLetters(const CJXQDFLR_StructureElement& element) {
  LetterCounts counts;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) {
    const CJXQDFLR_TextElement* text = AsTextElement(&content);
    if (!text) return;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const base::BidiClass direction = GetUnicodeBidiClass(text->GetCharCodePoint(i));
      counts.from_left += direction == base::BidiClass::L;
      counts.from_right += direction == base::BidiClass::R || direction == base::BidiClass::AL;
    }
  });
  return counts;
}

}  // namespace

bool ReadsFromRight(const CJXQDFLR_StructureElement& element, int times) {
  const LetterCounts counts = CountLetters(element);
  return counts.from_right > times * counts.from_left;
}

bool ReadsFromLeft(const CJXQDFLR_StructureElement& element, int times) {
  const LetterCounts counts = CountLetters(element);
  return counts.from_left > times * counts.from_right;
}

}  // namespace layout
