/*
 * Turns the pending text of a block into horizontal and vertical lines. The thumbnail is cut into
 * strips; each strip yields plain lines and complex cells, which become sections kept apart by
 * axis and are merged within the strip. The stages share `block.text`, so elements taken out of a
 * line have to be added to it again before another line can find them. At the end the strips'
 * sections are joined by axis, without merging rows across strips.
 */
#include "layout/generators/text/section_building.h"

#include "layout/generators/text/cell_regions.h"
#include "layout/generators/text/line_merging.h"
#include "layout/generators/text/text_checks.h"

namespace layout {
namespace {

using SectionList = std::vector<CJXQDFLR_TextSection>;

void RemoveEmptySections(SectionList& sections) {
  std::erase_if(sections, [](const CJXQDFLR_TextSection& section) { return section.lines.empty(); });
}

void AppendSectionIfNotEmpty(SectionList& sections, CJXQDFLR_TextSection section) {
  if (!section.lines.empty()) sections.push_back(std::move(section));
}

// A column of Chinese text, one character wide, is one line.
bool IsSingleColumn(const SectionText& block, std::span<const PixelRect> strips) {
  constexpr Editions kKnowsSingleColumns = kFullOnly;
  constexpr int kLeastCells = 4;
  // A strip of 1 by 4 cells passes, one of 1 by 3 does not. The shape alone is not enough: at
  // least one element must hold CJK text that runs down.
  return kKnowsSingleColumns[block.edition] && strips.size() == 1 && strips[0].width == 1 &&
         strips[0].height >= kLeastCells && HasVerticalUnityText(block.text.GetElements());
}

// Merges lines on one row, within the sections and between them.
void ConsolidateSections(SectionList& sections) {
  for (CJXQDFLR_TextSection& section : sections) {
    if (!section.is_relined) MergeLinesWithin(section.lines);
    MergeReadings(section.lines);
  }
  for (size_t i = 0; i < sections.size(); ++i) {
    for (size_t j = i + 1; j < sections.size(); ++j) {
      // A merge changes the lines, so the pairs are tried anew from the start: `++j` then makes 0
      // and 1 the next pair. The search ends after a full pass without a merge.
      if (!MergeLinesBetween(sections[i].lines, sections[j].lines)) continue;
      if (sections[j].lines.empty()) sections.erase(sections.begin() + j);
      i = j = 0;  // then with the next, as the first pair
    }
  }
}

// In a horizontal block, short items stacked one cell wide look like a vertical line. Each becomes a line of
// its own; its cells are all that it gets, and the text finds it later.
void DissolveVerticalLines(SectionText& block, SectionList& vertical, SectionList& horizontal) {
  constexpr size_t kFewTexts = 3;
  if (block.facts.block_axis == Axis::Y) return;
  const auto dissolve = [&](CJXQDFLR_TextLine& line) {
    block.text.AssignElementsToLine(line);
    // One element that may run vertically is enough to keep the whole line, with the elements just
    // assigned to it.
    if (!line.HasCells() || line.text().size() < kFewTexts ||
        std::ranges::any_of(line.text(), [](const auto* element) { return MayRunVertically(*element); })) {
      return false;
    }
    CJXQDFLR_TextSection items(block.facts.frames[Axis::X]);
    ElementList text = line.TakeElements();
    SortElementsByOrientation(text, line.frame(), kLineStart);
    for (const CJXQDFLR_ContentElement* element : text) {
      if (const std::optional<GridPlace> place = block.thumbnail.LocateElement(*element)) {
        items.AppendLine().AddCells(place->box);
      }
    }
    AppendSectionIfNotEmpty(horizontal, std::move(items));
    // Elements without a place on the thumbnail have got no line above, but they return to the
    // pending text with the others.
    block.text.Add(text);
    return true;
  };
  for (CJXQDFLR_TextSection& section : vertical) {
    SortSectionLines(section);
    std::erase_if(section.lines, dissolve);
  }
  RemoveEmptySections(vertical);
}

void BuildStrip(SectionText& block, const PixelRect& strip, PerAxis<SectionList>& sections) {
  StripCells cells = ExtractGroupSections(block.thumbnail, strip, block.edition);
  PerAxis<SectionList> found;

  CJXQDFLR_TextSection plain(block.thumbnail.frame());
  plain.lines = std::move(cells.lines);
  // The plain lines have their turn before the complex cells, since relining works on the same
  // pending text.
  block.text.FinishSection(plain);
  AppendSectionIfNotEmpty(found[block.facts.block_axis], std::move(plain));

  for (std::vector<CJXQDFLR_TextLine>& lines : cells.complex) {
    for (CJXQDFLR_TextSection& section :
         RelineComplexSection(lines, block.text, block.thumbnail, block.facts, block.splits)) {
      found[section.frame.LineAxis()].push_back(std::move(section));
    }
  }
  for (const Axis axis : base::kAxes) ConsolidateSections(found[axis]);
  // Runs after the merging, so the new lines of one item are not joined here with others on their
  // row.
  DissolveVerticalLines(block, found[Axis::Y], found[Axis::X]);
  for (const Axis axis : base::kAxes) std::ranges::move(found[axis], std::back_inserter(sections[axis]));
}

// All lines that run one way stand in one section.
void MergeSectionsByKind(SectionList& sections) {
  for (size_t i = 1; i < sections.size(); ++i) {
    std::ranges::move(sections[i].lines, std::back_inserter(sections[0].lines));
  }
  // The guard also covers an empty list, where `begin() + 1` would be out of range.
  if (sections.size() > 1) sections.erase(sections.begin() + 1, sections.end());
}

}  // namespace

bool BuildSections(SectionText& block) {
  const std::vector<PixelRect> strips = block.thumbnail.MakeLineStrips();
  if (IsSingleColumn(block, strips)) {
    // The whole pending text goes into this one line, so the strips need not be built.
    block.sections.emplace_back(block.facts.frames[Axis::Y]).AppendLine().AddElements(block.text.TakeAll());
    return true;
  }
  PerAxis<SectionList> sections;
  for (const PixelRect& strip : strips) BuildStrip(block, strip, sections);
  for (const Axis axis : base::kAxes) {
    MergeSectionsByKind(sections[axis]);
    std::ranges::move(sections[axis], std::back_inserter(block.sections));
  }
  return !block.sections.empty();
}

}  // namespace layout
