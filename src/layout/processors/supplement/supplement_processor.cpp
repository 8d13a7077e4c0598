/*
 * Takes one section through the passes of kPasses, in the order of that table. Run first fills the
 * supplement that the passes share, then has VisitNextLine called repeatedly until it returns
 * kDone. Each such call does one small piece of work: it either visits a line, or opens the next
 * pass and collects the lines for it. The place reached is kept in the state, in pass, lines and
 * the cursor's item.
 */
#include "layout/processors/supplement/supplement_processor.h"

#include "layout/framework/observer.h"
#include "layout/processors/notes/citations.h"
#include "layout/processors/notes/footnotes.h"

namespace layout {
namespace {

bool IsContents(const CJXQDFLR_StructureElement& child) {
  return child.Is(StructureType::kContents) || child.Is(StructureType::kContentsItem);
}
bool IsNoContents(const CJXQDFLR_StructureElement& child) { return !IsContents(child); }
bool IsParagraphOrList(const CJXQDFLR_StructureElement& child) {
  return child.Is(StructureType::kParagraph) || child.Is(StructureType::kList);
}
bool IsAnything(const CJXQDFLR_StructureElement&) { return true; }
bool Always(Supplement&) { return true; }

bool HasFootnoteMarks(Supplement& supplement) { return HasFootnotes(supplement.section); }
void FindFootnoteMarks(Supplement&, CJXQDFLR_StructureElement& line) { LinkFootnotes(line); }
// ResolveCitationsFrom runs before the question is asked, so it happens even where the answer is
// no and no line gets visited.
bool PrepareCitations(Supplement& supplement) {
  ResolveCitationsFrom(supplement.section);
  return MayHoldCitations(supplement.section);
}
void FindCitations(Supplement&, CJXQDFLR_StructureElement& line) { LinkCitations(line); }

constexpr SupplementPass kPasses[] = {
    {IsNoContents, Always, ReorganizeLineDecorations},
    {IsContents, Always, MarkContentsLeaderDots},
    {IsAnything, FindWhitePaths, MarkCoveredDecorations},
    {IsParagraphOrList, [](Supplement& supplement) { return HasLegends(supplement); }, ApplyAltTextIndex},
    {IsAnything, Always, ClassifyLineScripts},
    {IsAnything, HasFootnoteMarks, FindFootnoteMarks, kFullOnly},
    {IsAnything, PrepareCitations, FindCitations, kFullOnly},
};

// Stops at the first line on each way down, so a line nested in another is not collected by
// itself.
void CollectLineBlocks(CJXQDFLR_StructureElement& element, StructureList& lines) {
  if (element.IsLeaf()) return;
  if (element.Is(StructureType::kLine)) {
    lines.push_back(&element);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) CollectLineBlocks(*child, lines);
}

}  // namespace

Status CJXQDFLR_SupplementProcessor::Run(IJXQDFLR_CallBack* callback) {
  return RunStages(state_->cursor,
                   {[&] {
                      CJXQDFLR_StructureElement& section = *state_->element;
                      state_->supplement.emplace(Supplement{section});
                      if (const int angle = section.GetAttr(attr::kRotation); angle > 0)
                        state_->supplement->rotation = {angle, BoxOf(section).Center()};
                    },
                    [&] { return VisitNextLine(); }},
                   callback);
}

StageResult CJXQDFLR_SupplementProcessor::VisitNextLine() {
  size_t& next = state_->cursor.item;
  if (next < state_->lines.size()) {
    CJXQDFLR_StructureElement& line = *state_->lines[next++];
    // pass was already advanced when these lines were collected, hence the - 1. The pointers date
    // from that moment, and a line retired since then is skipped.
    if (!line.IsRetired()) kPasses[state_->pass - 1].visit(*state_->supplement, line);
    return kMore;
  }
  if (state_->pass == std::size(kPasses)) return kDone;
  next = 0;
  state_->lines.clear();
  const SupplementPass& pass = kPasses[state_->pass++];
  // The edition is checked first, so prepare does not run for a pass that is left out. lines stays
  // empty then, and the next call moves on to the following pass.
  if (!pass.editions[context().edition()] || !pass.prepare(*state_->supplement)) return kMore;
  for (CJXQDFLR_StructureElement* child : Children(*state_->element)) {
    if (!pass.looks_below(*child)) continue;
    for (CJXQDFLR_StructureElement* grandchild : Children(*child))
      CollectLineBlocks(*grandchild, state_->lines);
  }
  return kMore;
}

}  // namespace layout
