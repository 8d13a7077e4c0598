/*
 * Finds the title of a document on its first page and gives it a heading type, adjusting the
 * headings around it. The stages measure the page, pick likely blocks, choose one candidate by
 * bookmark or by score, verify it and apply it; each may end the work early, and then no type is
 * changed. They pass their results on through the state: the measured page, the indices of the
 * likely blocks and the candidate, where a negative index means none. Bookmarks matter twice, as
 * they can name the title and also make existing headings count as reliable.
 */
#include "layout/processors/headings/document_heading_processor.h"

#include <algorithm>

#include "base/ascii.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/headings/heading_score.h"

namespace layout {
namespace {

using enum StructureType;

bool IsHeading(const CJXQDFLR_StructureElement& element) { return IsHeadingType(element.GetType()); }

// "1. Introduction" is a heading of the first level, but not the title of the document.
bool IsNumbered(const CJXQDFLR_StructureElement& heading) {
  // Only the first child is asked, and a heading without children counts as not numbered.
  const StructureSpan lines = Children(heading);
  return !lines.empty() && lines.front()->GetAttr(attr::kTitleFlag)[1];
}

// Text that runs upright or nearly so, outside figures and decorations.
void CollectSections(const CJXQDFLR_StructureElement& element, StructureList& sections) {
  constexpr int kMaxSlanted = 15;  // degrees
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->IsLeaf() || child->Is(kArtifacts) || child->Is(kFigure) || child->Is(kDecoration)) continue;
    if (!child->Is(kSection)) {
      // Other containers are searched through, but a section is taken whole or dropped whole:
      // sections inside it are not listed by themselves.
      CollectSections(*child, sections);
    } else if (child->GetAttr(attr::kRotation) <= kMaxSlanted) {
      sections.push_back(child);
    }
  }
}

// The title of the first bookmark that leads to the first page; empty when there is none.
CJXQ_WideString FirstOutlineTitle(const CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !memory->outline) return {};
  // The lock is held until the title has been copied into the result, so the caller needs none.
  const std::scoped_lock lock(memory->outline->mutex);
  const auto entry = std::ranges::find_if(memory->outline->entries, [](const CJXQDFLR_OutlineEntry& entry) {
    return entry.destination.page_index <= 0;
  });
  return entry == memory->outline->entries.end() ? CJXQ_WideString() : entry->title;
}

}  // namespace

Status CJXQDFLR_DocHeadingProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (context().options.reduced_analysis) return kFinished;
  return RunStages(
      state_->cursor,
      {[&] { return MeasurePage(); }, [&] { return SelectLikelyBlocks(); }, [&] { SelectHeadingCandidate(); },
       [&] {
         const HeadingPage& page = *state_->page;
         // The choice before this stage may leave no candidate, so the index is checked before it
         // is used. The only block of a page is verified like any other.
         const bool is_title =
             state_->candidate >= 0 && VerifyHeadingCandidate(page, state_->candidate, MeanLineSize(page));
         return is_title ? kDone : kSkipRest;
       },
       [&] { ApplyDocumentHeading(); }},
      callback);
}

StageResult CJXQDFLR_DocHeadingProcessor::MeasurePage() {
  StructureList sections;
  if (context().GetPageIndex() != 0 || !context().result_root) return kSkipRest;
  CollectSections(*context().result_root, sections);
  // Later stages use `page` without a check; skipping them here is what allows that.
  if (sections.empty()) return kSkipRest;
  state_->page.emplace(context(), std::move(sections));
  return kDone;
}

StageResult CJXQDFLR_DocHeadingProcessor::SelectLikelyBlocks() {
  const HeadingPage& page = *state_->page;
  // A single block needs no comparison: SelectHeadingCandidate sees the candidate and returns at
  // once.
  if (page.blocks.size() == 1) {
    state_->candidate = 0;
    return kDone;
  }
  const CJXQDFLR_Rect band = page.HeadingBand();
  const auto has_title = [](const HeadingBlock& block) {
    return block.element->Is(kHeading1) && !IsNumbered(*block.element);
  };
  // A first-level heading without a number is taken as a title that is already there.
  if (!band.HasArea() || std::ranges::any_of(page.blocks, has_title)) return kSkipRest;

  // Of what stands together, all up to the first text.
  const CJXQDFLR_StructureElement* parent = nullptr;
  bool has_text = false;
  for (int i = 0; i < std::ssize(page.blocks); ++i) {
    const HeadingBlock& block = page.blocks[i];
    if (block.element->GetOwner() != parent) has_text = false;
    parent = block.element->GetOwner();
    // This test comes before `has_text` is set, so the first text block is still considered and
    // only those behind it under the same parent are passed over.
    if (has_text) continue;
    has_text = block.IsTextBlock();
    if (block.box.Intersects(band) && !block.box.Intersects(page.head_exclusion_region)) {
      // Indices are added in rising order, which the binary searches in FindBestBlock need.
      state_->likely_blocks.push_back(i);
    }
  }
  return state_->likely_blocks.empty() ? kSkipRest : kDone;
}

void CJXQDFLR_DocHeadingProcessor::SelectHeadingCandidate() {
  if (state_->candidate >= 0) return;
  const std::optional<int> named = FindBlockOfOutline();
  const int index = named ? *named : FindBestBlock();
  if (index < 0 || PrefixHasHeading(index)) return;
  // Bold text as large as the headings of the chapters, such as a caption, is no title above them.
  const float size = state_->page->blocks[index].text.largest_size;
  const bool has_rival = std::ranges::any_of(state_->page->blocks, [size](const HeadingBlock& block) {
    constexpr float kClearlyLarger = 0.5f;
    // With a chapter heading of size 14, a candidate of 14.5 passes and one of 14.4 does not. A
    // candidate that is itself of type kHeading1 is its own rival and is dropped.
    return block.element->Is(kHeading1) && block.text.largest_size + kClearlyLarger > size;
  });
  if (!has_rival) state_->candidate = index;
}

// Nothing when there is no bookmark or no likely block has its title.
std::optional<int> CJXQDFLR_DocHeadingProcessor::FindBlockOfOutline() const {
  CJXQ_WideString title = FirstOutlineTitle(context());
  LowerCaseWithoutSpaces(title);
  // Without letters to compare, the choice falls to the score.
  if (title.empty()) return std::nullopt;
  for (const int index : state_->likely_blocks) {
    CJXQ_WideString text = TextOfLines(*state_->page->blocks[index].element);
    LowerCaseWithoutSpaces(text);
    // The block may hold more than the title: "Annual Report" is found in "ANNUAL REPORT 2nd
    // part".
    if (base::Contains(text, title)) return index;
  }
  return std::nullopt;
}

// -1 when the best one is not good enough, or does not stand where titles stand.
int CJXQDFLR_DocHeadingProcessor::FindBestBlock() const {
  constexpr float kLead = 0.5f;  // by which a later block must be better
  constexpr float kGoodEnough = 8.5f;
  const std::vector<int>& likely = state_->likely_blocks;
  int best = -1;
  float best_score = 0;
  for (int i = 0; i < std::ssize(state_->page->blocks); ++i) {
    // All blocks are scored, not just the likely ones, so an unlikely block can win and thereby
    // leave the page without a candidate.
    const float score = ScoreHeadingCandidate(*state_->page, i, std::ranges::binary_search(likely, i));
    // With scores of 9.0, 9.4 and 9.6 the first leads, the second fails to pass 9.5 and the third
    // takes over. Near ties thus go to the earlier block.
    if (score <= best_score + kLead) continue;
    best_score = score;
    best = i;
  }
  return best_score >= kGoodEnough && std::ranges::binary_search(likely, best) ? best : -1;
}

// With bookmarks, headings are trusted: the title is none that comes after one, or is one itself.
bool CJXQDFLR_DocHeadingProcessor::PrefixHasHeading(int index) const {
  // Without bookmarks, headings before the title do not stop it; ApplyDocumentHeading deals with
  // them.
  if (FirstOutlineTitle(context()).empty()) return false;
  const std::vector<HeadingBlock>& blocks = state_->page->blocks;
  return std::any_of(blocks.begin(), blocks.begin() + index + 1, [](const HeadingBlock& block) {
    const auto is_heading = [](const CJXQDFLR_StructureElement* element) { return IsHeading(*element); };
    return IsHeading(*block.element) ||
           (block.element->Is(kSection) && std::ranges::any_of(Children(*block.element), is_heading));
  });
}

void CJXQDFLR_DocHeadingProcessor::ApplyDocumentHeading() {
  const bool has_outline = !FirstOutlineTitle(context()).empty();
  const std::vector<HeadingBlock>& blocks = state_->page->blocks;
  StructureList kept;
  // Runs up to and including the title, whose own type may change here; that does no harm, as it
  // is set again at the end.
  for (int i = 0; i <= state_->candidate; ++i) {
    CJXQDFLR_StructureElement& element = *blocks[i].element;
    if (element.IsLeaf() || !(element.Is(kHeading) || element.Is(kHeading1))) continue;
    if (has_outline || HasCode(element, attr::kLRMode, LRMode::kDetected)) {
      kept.push_back(&element);
    } else {
      element.SetType(kParagraph);
    }
  }
  // A lone kept heading gives way to the title too, while two or more stay as they are.
  if (kept.size() == 1) kept[0]->SetType(kParagraph);
  // Its type size is remembered, so that smaller headings come below it.
  const HeadingBlock& title = blocks[state_->candidate];
  const float title_size = title.text.largest_size;
  const auto is_chapter = [&](const HeadingBlock& block) {
    constexpr float kClearlySmaller = 0.5f;
    // For a title of size 18, a first-level heading of up to 17.5 counts as a chapter. Headings
    // turned into paragraphs above no longer do.
    return &block != &title && block.element->Is(kHeading1) &&
           block.text.largest_size + kClearlySmaller <= title_size;
  };
  if (!has_outline && std::ranges::any_of(blocks, is_chapter)) {
    LowerHeadingsBelowTitle(context().options.memory, title_size);
    for (const HeadingBlock& block : blocks) {
      // Relies on the numbered heading types following kHeading in order, so that kHeading1 gives
      // 1. Plain kHeading gives 0 and is left alone.
      const int level = static_cast<int>(block.element->GetType()) - static_cast<int>(kHeading);
      if (&block != &title && IsHeading(*block.element) && level > 0 && block.text.largest_size < title_size)
        block.element->SetType(HeadingOfLevel(level + 1));
    }
  }
  // Comes last so that nothing above can overwrite the type of the title.
  title.element->SetType(HeadingOfOutline(context().options.memory, title_size, /*level=*/1));
}

}  // namespace layout
