// Some producers shade an area with tens of thousands of copies of a dot. That is a drawing, not text.

#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/artifacts/artifact_rule.h"

namespace layout {
namespace {

// Compares the codes at equal indices, so the two character ranges have to be the same first.
bool HasSameCharacters(const CJXQDFLR_TextElement& a, const CJXQDFLR_TextElement& b) {
  if (a.GetCharIntRange() != b.GetCharIntRange() || a.GetFont() != b.GetFont()) return false;
  for (int index = a.GetCharIntRange().begin; index < a.GetCharIntRange().end; ++index) {
    if (a.GetCharCode(index) != b.GetCharCode(index)) return false;
  }
  return true;
}

bool IsTiny(const CJXQDFLR_TextElement& text) {
  constexpr float kTinySize = 3;  // points
  // An unknown size counts as 0 and so as tiny.
  return GetElementFontSize(text).value_or(0) <= kTinySize;
}

bool StartsNewRun(const CJXQDFLR_ContentElement* previous, const CJXQDFLR_ContentElement* next) {
  const CJXQDFLR_TextElement *const a = AsTextElement(previous), *const b = AsTextElement(next);
  // The same page object index or the next one continues a run; a gap, as from 5 to 7, ends it.
  return !a || !b || b->GetPageObjectIndex() - a->GetPageObjectIndex() > 1 || !HasSameCharacters(*a, *b) ||
         !IsTiny(*a) || !IsTiny(*b);
}

}  // namespace

void SeparateRepeatedTextBands(CJXQDFLR_StructureElement& block, Partition& partition) {
  constexpr size_t kMaxRepeats = 21'845;
  // A block this small cannot hold a run that is long enough.
  if (Content(block).size() <= kMaxRepeats) return;
  bool has_band = false;
  ElementList between;
  std::vector<ContentGroup> groups;
  for (ElementList& run : SplitWhere(Content(block), StartsNewRun)) {
    if (run.size() <= kMaxRepeats) {
      between.insert(between.end(), run.begin(), run.end());
      continue;
    }
    has_band = true;
    groups.push_back({GroupKind::kGraphic, std::move(run)});
    // What came before the band is added after it: text, band, text gives the groups band, first
    // text, second text. The exchange leaves `between` empty for what follows.
    groups.push_back({GroupKind::kContent, std::exchange(between, {})});
  }
  if (!has_band) return;
  partition.Add(std::move(groups));
  partition.Add(GroupKind::kContent, std::move(between));
  partition.Divide(block);
}

}  // namespace layout
