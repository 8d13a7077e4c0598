/*
 * Marks the headings of a page by rules, without a model, and gives their blocks a heading type.
 * Run collects the candidate lines, and ListLines links each to its neighbours and asks the first
 * rules about it. Two marking rounds and a last pass from the top then decide. The PlainLine
 * entries refer to the candidates and do not copy them, so an is_heading set in one pass is seen
 * by the next.
 */
#include <map>
#include <mutex>
#include <ranges>

#include "layout/elements/document_outline.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/detected_headings/heading_detector.h"
#include "layout/processors/detected_headings/plain_line.h"

namespace layout {
namespace {

using plain_headings::PlainHeadingPage;
using plain_headings::PlainLine;

// The type size of the page's text: half of the characters are no larger.
float MedianSize(const HeadingCandidates& candidates) {
  // The map sorts by size, so sizes are taken from the smallest up until half of the characters
  // are used. With 30 characters of size 8, 100 of size 10 and 20 of size 14, rest goes 75, 45,
  // -55, and the result is 10.
  std::map<float, int> characters;
  int rest = 0;
  for (const auto& line : candidates) {
    characters[line->size] += line->text.GetLength();
    rest += line->text.GetLength();
  }
  rest /= 2;
  for (const auto& [size, count] : characters) {
    if ((rest -= count) <= 0) return size;
  }
  return 0;
}

std::vector<PlainLine> ListLines(PlainHeadingPage& page) {
  std::vector<PlainLine> lines;
  for (const auto& line : page.candidates) {
    // Points to the candidate, not into the vector, so it stays valid when the vector grows.
    const HeadingCandidate* above = lines.empty() ? nullptr : &lines.back().line;
    if (above) lines.back().next = line.get();
    lines.push_back({.line = *line, .above = above, .next = nullptr, .page = page});
  }
  // This needs a loop of its own: the rules get the whole place, and next is not known until the
  // following line is listed.
  for (PlainLine& place : lines) {
    NoteSubject(place.line.element->GetRecognizeContext(), *place.line.element);
    place.may_be_part_of_heading = MayBePartOfHeading(place);
    place.may_be_heading = MayBePlainHeading(place);
    if (IsLoneLine(place)) page.lone_lines.push_back(&place.line);
  }
  return lines;
}

// From the bottom, since a heading may open another one.
void MarkPlainHeadings(const std::vector<PlainLine>& lines) {
  for (const PlainLine& place : std::views::reverse(lines)) {
    HeadingCandidate& line = place.line;
    NoteSubject(line.element->GetRecognizeContext(), *line.element);
    // A line once marked stays marked, and its rule is not asked again in the second round.
    line.is_heading = line.is_heading || line.in_heading || IsPlainHeading(place);
  }
}

void MarkLikeHeadings(const std::vector<PlainLine>& lines) {
  for (const PlainLine& place : lines) {
    NoteSubject(place.line.element->GetRecognizeContext(), *place.line.element);
    place.line.is_heading = place.line.is_heading || IsLikePlainHeadings(place);
  }
}

bool HasBookmarks(const DocumentMemory* memory) {
  if (!memory || !memory->outline) return false;
  const std::scoped_lock lock(memory->outline->mutex);
  return memory->outline->HasOutlines();
}

}  // namespace

Status PlainHeadingProcessor::Run(IJXQDFLR_CallBack*) {
  const CJXQDFLR_RecognizeOptions& options = context().options;
  if (!context().result_root || options.heading_model == 0 || ModelsOf(context()).machine_learning ||
      HasBookmarks(options.memory)) {
    return kFinished;
  }
  StructureList sections;
  CollectTextSections(*context().result_root, sections);
  HeadingCandidates candidates = CollectHeadingCandidates(sections);
  MergeParagraphCandidates(candidates);
  PlainHeadingPage page{*context().result_root, candidates, MedianSize(candidates)};
  std::vector<PlainLine> lines = ListLines(page);
  for (int round = 0; round < 2; ++round) {  // the first finds examples for the second
    MarkPlainHeadings(lines);
    MarkLikeHeadings(lines);
  }
  // From the top, since a size gets its level from the first heading that has it.
  bool may_be_author = context().GetPageIndex() == 0;
  for (PlainLine& place : lines) {
    HeadingCandidate& line = place.line;
    // Once false, this stays false down the page. On later pages it is false from the start.
    may_be_author = may_be_author && (line.is_heading || !plain_headings::IsBodyText(line, candidates));
    place.may_be_author = may_be_author;
    NoteSubject(context(), *line.element);
    line.is_heading = line.is_heading || IsFurtherLineOfHeading(place);
    if (!line.is_heading) continue;
    CJXQDFLR_StructureElement& element = *line.element;
    CJXQDFLR_StructureElement& block = element.Is(StructureType::kParagraph) ? element : *element.GetOwner();
    line.is_heading = !IsOtherText(place);
    // The level is asked for after IsOtherText, so that a rejected line does not claim one for its
    // size. Lines already in a heading keep the type of their block, unless they are rejected:
    // then it becomes a paragraph again.
    if (line.is_heading && !line.in_heading) block.SetType(HeadingOfSize(options.memory, line.size));
    if (!line.is_heading && line.in_heading) block.SetType(StructureType::kParagraph);
  }
  return kFinished;
}

}  // namespace layout
