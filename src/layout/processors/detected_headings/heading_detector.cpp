#include "layout/processors/detected_headings/heading_detector.h"

#include <mutex>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/detected_headings/heading_blocks.h"
#include "layout/processors/detected_headings/heading_rules.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The value of the option `heading_model` that judges each page by itself. Any other compares the pages of a
// document, unless that has bookmarks, which are better.
constexpr int kSinglePage = 1;

bool IsGroupOfBlocks(const Element& element) {
  return element.Is(StructureType::kDocument) || element.Is(StructureType::kRoot) ||
         element.Is(StructureType::kGroup) || element.Is(StructureType::kColumnSet) ||
         element.Is(StructureType::kFrame);
}

void CollectHeadings(Element& element, StructureList& headings) {
  if (IsHeadingType(element.GetType())) {
    headings.push_back(&element);
  } else if (!element.IsLeaf() && (IsGroupOfBlocks(element) || element.Is(StructureType::kSection))) {
    for (Element* child : Children(element)) CollectHeadings(*child, headings);
  }
}

// The paragraph or heading that a candidate is; null when its line stands in something else.
Element* BlockOf(const HeadingCandidate& line) {
  if (!line.element->Is(StructureType::kLine)) return line.element;
  Element* block = line.element->GetOwner();
  const bool is_text =
      block && block->GetType() >= StructureType::kParagraph && block->GetType() <= StructureType::kHeading6;
  return is_text ? block : nullptr;
}

CJXQDFLR_OutlineData* OutlineOf(const CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  return memory ? memory->outline.get() : nullptr;
}

}  // namespace

void CollectTextSections(Element& element, StructureList& sections) {
  if (element.IsLeaf()) return;
  if (element.Is(StructureType::kSection)) {
    sections.push_back(&element);
  } else if (IsGroupOfBlocks(element)) {
    for (Element* child : Children(element)) CollectTextSections(*child, sections);
  }
}

Status CJXQDFLR_HeadingDetectionProcessor::Run(IJXQDFLR_CallBack* callback) {
  return RunStages(state_->cursor,
                   {[&] { return FindSections(); }, [&] { CollectCandidates(); },
                    [&] { CompleteByModels(context(), state_->candidates); },
                    [&] { state_->numbered_items = DecideHeadings(state_->candidates, *Model()); },
                    [&] { MakeHeadings(); }, [&] { AssignLevels(); }},
                   callback);
}

CJXQDF_MachineLearning_Module* CJXQDFLR_HeadingDetectionProcessor::Model() const {
  return ModelsOf(context()).machine_learning;
}

StageResult CJXQDFLR_HeadingDetectionProcessor::FindSections() {
  const int mode = context().options.heading_model;
  if (mode == 0 || !Model() || !context().result_root) return kSkipRest;
  if (mode != kSinglePage) {
    CJXQDFLR_OutlineData* outline = OutlineOf(context());
    if (!outline) return kSkipRest;
    const std::scoped_lock lock(outline->mutex);
    if (outline->HasOutlines()) return kSkipRest;
  }
  CollectTextSections(*context().result_root, state_->sections);
  return state_->sections.empty() ? kSkipRest : kDone;
}

void CJXQDFLR_HeadingDetectionProcessor::CollectCandidates() {
  state_->candidates = CollectHeadingCandidates(state_->sections);
  StructureList objects = CollectDescendants(*context().result_root, StructureType::kTable);
  const StructureList figures = CollectDescendants(*context().result_root, StructureType::kFigure);
  objects.insert(objects.end(), figures.begin(), figures.end());
  MarkCandidatesNearTablesAndFigures(state_->candidates, objects);
  MergeParagraphCandidates(state_->candidates);
}

void CJXQDFLR_HeadingDetectionProcessor::MakeHeadings() {
  for (const auto& line : state_->candidates) SeparateHeading(*line);
  for (const auto& line : state_->candidates) {
    Element* block = line->is_heading ? BlockOf(*line) : nullptr;
    if (!block || !block->Is(StructureType::kParagraph)) continue;
    block->SetType(StructureType::kHeading);
    MarkDetected(*block);
  }
}

void CJXQDFLR_HeadingDetectionProcessor::AssignLevels() {
  CJXQDFLR_OutlineData* outline = OutlineOf(context());
  if (!outline) return;
  StructureList blocks;
  CollectHeadings(*context().result_root, blocks);
  std::vector<HeadingCandidate*> headings;
  for (const Element* block : blocks) {
    if (HeadingCandidate* line = state_->candidates.FindInBlock(*block)) headings.push_back(line);
  }

  const std::scoped_lock lock(outline->mutex);
  AssignHeadingLevels(headings, *outline);
  for (const HeadingCandidate* line : headings) {
    Element* block = line->level > 0 ? BlockOf(*line) : nullptr;
    if (block) block->SetType(HeadingOfLevel(line->level));
  }
  if (context().options.record_headings) {
    AppendHeadingRecords(headings, state_->numbered_items, context().GetPageIndex(), *outline);
  }
}

}  // namespace layout
