// The lines of a page that may be headings, and how each stands among the others.

#include <algorithm>
#include <cmath>
#include <map>

#include "layout/basics/range_checks.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout {
namespace {

using Section = CJXQDFLR_StructureElement;
using CandidateList = std::vector<HeadingCandidate*>;
using SizeStep = HeadingCandidate::SizeStep;

// The range test leans on the order of the enum: whatever stands between kParagraph and kListItem
// counts as text here, so a type inserted there becomes a source of candidates.
bool IsTextBlock(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kCaption) ||
         (element.GetType() >= StructureType::kParagraph && element.GetType() <= StructureType::kListItem);
}

// Tables, figures and the like are passed over.
void CollectLines(CJXQDFLR_StructureElement& element, StructureList& lines) {
  // The walk is depth first and stops at a line, so lines come out in tree order, which later
  // decides what counts as the line before and after.
  if (element.Is(StructureType::kLine)) {
    lines.push_back(&element);
  } else if (element.Is(StructureType::kSection) || IsTextBlock(element)) {
    for (CJXQDFLR_StructureElement* child : Children(element)) CollectLines(*child, lines);
  }
}

// A list counts as one block.
int CountLinesOfBlock(const CJXQDFLR_StructureElement& line) {
  // The line must have an owner, as it is dereferenced at once; CollectCandidatesOf tests for that
  // before it calls.
  const CJXQDFLR_StructureElement* block = line.GetOwner();
  if (!block->Is(StructureType::kListItem) && !block->Is(StructureType::kCaption)) {
    return static_cast<int>(Children(*block).size());
  }
  // Climbs out of nested lists to the outermost one. A list with two single-line items, one nested
  // in the other, and a third item of two lines gives 4 for each of its lines.
  for (const CJXQDFLR_StructureElement* owner = block->GetOwner();
       owner && (owner->Is(StructureType::kList) || owner->Is(StructureType::kListItem));
       owner = owner->GetOwner()) {
    block = owner;
  }
  return static_cast<int>(CollectDescendants(*block, StructureType::kLine).size());
}

// The drop must exceed a tenth of the reference. From 12 to 9 with reference 12, 3 is more than
// 1.2 and gives kSmallerBelow; from 9.5 to 9 with reference 9.5 it does not. A larger line below
// gives kNone.
SizeStep StepBetween(const HeadingCandidate& line, float next_size, float reference) {
  return line.size - next_size > 0.1f * reference ? SizeStep::kSmallerBelow : SizeStep::kNone;
}

// The number is passed by reference so that the sequence runs on through all sections. The
// returned list only borrows its pointers; the candidates belong to the collection.
CandidateList CollectCandidatesOf(Section& section, HeadingCandidates& candidates, int& number) {
  StructureList lines;
  CollectLines(section, lines);
  CandidateList found;
  HeadingCandidate* last = nullptr;  // of the line before
  for (CJXQDFLR_StructureElement* line : lines) {
    auto candidate = std::make_unique<HeadingCandidate>(*line);
    // A line without usable features gets no number and breaks the chain, so that its neighbours
    // are not linked across it here. LinkSections may still join them if they lie close together.
    if (!line->GetOwner() || !ComputeLineFeatures(*candidate)) {
      last = nullptr;
      continue;
    }
    candidate->sequence_number = number++;
    candidate->line_count = CountLinesOfBlock(*line);
    const StructureType type = line->GetOwner()->GetType();
    if (IsHeadingType(type)) {
      candidate->in_heading = true;
      candidate->level = static_cast<int>(type) - static_cast<int>(StructureType::kHeading);
    }
    // Within a section the order of the lines is enough to link them, with no look at their boxes.
    if (last) {
      last->next_line = line;
      last->size_step = StepBetween(*last, candidate->size, last->size);
    }
    last = &candidates.Add(std::move(candidate));
    found.push_back(last);
  }
  return found;
}

// ---- Alignment

// What a block is aligned in: a cell, a column, the page.
CJXQDFLR_StructureElement* FindContainer(const CJXQDFLR_StructureElement& block) {
  // Groups, column sets and sections serve as containers only where they carry a valid column
  // span; otherwise the search goes on upwards.
  return FindAncestorIf(block, [](const CJXQDFLR_StructureElement& element) {
    switch (element.GetType()) {
      case StructureType::kDocument:
      case StructureType::kRoot:
      case StructureType::kSlide:
      case StructureType::kTableCell:
      case StructureType::kFrame:
      case StructureType::kDecoration:
        return true;
      case StructureType::kGroup:
      case StructureType::kColumnSet:
      case StructureType::kSection:
        return element.GetAttr(attr::kRowColSpan).columns.IsValid();
      default:
        return false;
    }
  });
}

// Takes the insets of a line from both sides of its container. With height 10, insets of 3 and 4
// are kFlush, 100 and 105 are kCentred, and 150 and 20 are kEnd. A short line at the margin, with
// 0 and 200, is kIndented, since kFlush needs both insets to be small.
HeadingAlignment AlignmentOfLine(float at_start, float at_end, float height, float length) {
  const float larger = std::max(at_start, at_end), smaller = std::min(at_start, at_end);
  if (0.5f * height > larger) return HeadingAlignment::kFlush;
  if (5 * height > larger - smaller &&
      ((larger < 1.1f * smaller && smaller > 2 * height) ||
       (larger < 1.5f * smaller && smaller > 3 * height) || (smaller > 4 * height && larger < 2 * smaller))) {
    return HeadingAlignment::kCentred;
  }
  return at_start > at_end && (at_start > 10 * height || at_start > at_end + length)
             ? HeadingAlignment::kEnd
             : HeadingAlignment::kIndented;
}

void ClassifyParagraphAlignment(const CJXQDFLR_StructureElement& block, const HeadingCandidates& candidates) {
  const CJXQDFLR_StructureElement* container = FindContainer(block);
  if (!container || BoxOf(*container).IsInvalid() || BoxOf(block).IsInvalid()) return;
  const CJXQDFLR_Rect outer = BoxOf(*container);
  const ReadingFrame frame(block.GetOrientation());
  const StructureList lines = CollectDescendants(block, StructureType::kLine);
  const auto indent_at = [&](const CJXQDFLR_StructureElement& line, LogicalEdge edge) {
    return frame.Inset(BoxOf(line), outer, edge);
  };

  auto alignment = HeadingAlignment::kUnknown;
  bool are_all_centred = true;
  for (const CJXQDFLR_StructureElement* line : lines) {
    const CJXQDFLR_Rect box = BoxOf(*line);
    // One line without a valid box leaves the whole block unclassified, as nothing has been
    // written to the candidates yet.
    if (box.IsInvalid()) return;
    const HeadingAlignment own = AlignmentOfLine(indent_at(*line, kLineStart), indent_at(*line, kLineEnd),
                                                 frame.Across(box).Length(), frame.Along(box).Length());
    // Takes the highest value among the lines, so the order of the enum ranks the alignments and
    // must not be changed lightly.
    alignment = std::max(alignment, own);
    if (own != HeadingAlignment::kCentred) are_all_centred = false;
  }
  const LineAlignment known = block.GetAttr(attr::kLineAlignment);
  if (alignment == HeadingAlignment::kIndented && known == LineAlignment::kCentre) {
    alignment = HeadingAlignment::kCentred;
  } else if (alignment == HeadingAlignment::kEnd && known != LineAlignment::kEnd) {
    alignment = HeadingAlignment::kIndented;
  }
  if (alignment == HeadingAlignment::kCentred && !are_all_centred) alignment = HeadingAlignment::kIndented;

  // The lines share the alignment of their block, but each keeps its own indent and start. Lines
  // that were dropped for lack of features have no candidate and are passed over.
  for (const CJXQDFLR_StructureElement* line : lines) {
    HeadingCandidate* candidate = candidates.Find(line);
    if (!candidate) continue;
    candidate->alignment = alignment;
    candidate->indent = indent_at(*line, alignment == HeadingAlignment::kEnd ? kLineEnd : kLineStart);
    candidate->start = frame.Edge(BoxOf(*line), kLineStart);
  }
}

void ClassifyAlignments(const Section& section, const HeadingCandidates& candidates) {
  for (const CJXQDFLR_StructureElement* block : Children(section)) {
    if (!IsTextBlock(*block)) continue;
    if (!block->Is(StructureType::kList)) {
      ClassifyParagraphAlignment(*block, candidates);
      continue;
    }
    // Items and captions of a list are measured one by one, as their indents differ with their
    // depth.
    for (const StructureType type : {StructureType::kListItem, StructureType::kCaption}) {
      for (const auto* part : CollectDescendants(*block, type)) ClassifyParagraphAlignment(*part, candidates);
    }
  }
}

// ---- Sizes

struct BodySize {
  int size = 0;
  // Starts below zero so that the first size is taken even if its lines hold no characters.
  int characters = -1;  // that have it
  int largest = 0;      // that occurs

  // True when nothing is larger than the body, though smaller sizes may occur. It also holds when
  // there are no lines at all.
  bool IsOnlyOne() const { return size == largest; }
};

// Sizes are weighed by characters, not by lines, and rounded first, so 8.8 and 9.2 both count as
// 9. With 500 characters in 9 and 34 in 15 the body is 9 and the largest 15. On a tie the smaller
// size wins, because the map ascends and the comparison is strict.
BodySize FindBodySize(const HeadingCandidates& candidates) {
  std::map<int, int> characters;
  for (const auto& line : candidates) {
    characters[static_cast<int>(std::lround(line->size))] += line->text.GetLength();
  }
  BodySize body;
  for (const auto& [size, count] : characters) {
    if (count > body.characters) {
      body.size = size;
      body.characters = count;
    }
    body.largest = std::max(body.largest, size);
  }
  return body;
}

// ---- Lines that follow in another block

bool LinesAreAdjacent(const CJXQDFLR_StructureElement& a, const CJXQDFLR_StructureElement& b) {
  const CJXQDFLR_Rect box = BoxOf(a), other = BoxOf(b);
  if (a.GetOrientation().GetWritingDirection() != b.GetOrientation().GetWritingDirection() ||
      box.IsInvalid() || other.IsInvalid()) {
    return false;
  }
  const ReadingFrame frame(a.GetOrientation()), other_frame(b.GetOrientation());
  const CJXQDFLR_FloatRange across = frame.Across(box), other_across = other_frame.Across(other);
  // Lines that overlap across the reading direction stand side by side, not one below the other.
  if (RangesOverlap(across, other_across)) return false;
  const float gap = FloatRangeGapBetween(across, other_across).Length();
  const float shift = std::fabs(frame.Edge(box, kLineStart) - other_frame.Edge(other, kLineStart));
  // For two lines of height 10 and lengths 200 and 120, the starts may differ by 60 and the gap
  // may be 7.
  return shift <= 0.5f * std::min(frame.Along(box).Length(), other_frame.Along(other).Length()) &&
         gap <= 0.7f * std::min(across.Length(), other_across.Length());
}

// Both vectors run in parallel: the list at an index holds the candidates of the section at that
// index. Links made while collecting are kept; this fills in those still open.
void LinkSections(const StructureList& sections, const std::vector<CandidateList>& lists) {
  for (size_t i = 0; i < sections.size(); ++i) {
    const CandidateList& list = lists[i];
    for (size_t k = 0; k + 1 < list.size(); ++k) {
      HeadingCandidate &line = *list[k], &next = *list[k + 1];
      if (line.next_line || !LinesAreAdjacent(*line.element, *next.element)) continue;
      line.next_line = next.element;
      line.size_step = StepBetween(line, next.size, next.size);
    }
    if (list.empty() || list.back()->next_line) continue;
    HeadingCandidate& last = *list.back();
    if (i + 1 == sections.size()) {
      last.is_last_on_page = true;
      continue;
    }
    // A section of a single line is joined to the next without a test of distance.
    if (lists[i + 1].empty() || (list.size() > 1 && !LinesAreAdjacent(*sections[i], *sections[i + 1]))) {
      continue;
    }
    const HeadingCandidate& next = *lists[i + 1].front();
    // A line is not tied to a much larger one: 10 above 15 is left open, as 5 exceeds 4.5, while
    // 10 above 14 is linked.
    if (next.size - last.size > 0.3f * next.size) continue;
    last.next_line = next.element;
    last.size_step = StepBetween(last, next.size, next.size);
  }
}

// ---- Beside tables and figures

bool IsBeside(const CJXQDFLR_StructureElement& line, const CJXQDFLR_StructureElement& object) {
  const ReadingFrame frame(line.GetOrientation());
  const CJXQDFLR_Rect own = BoxOf(line), box = BoxOf(object);
  const bool is_figure = object.Is(StructureType::kFigure);
  if (own.IsInvalid() || box.IsInvalid() || (is_figure && box.ShortSide() < 10)) return false;
  const CJXQDFLR_FloatRange along = frame.Along(own), other = frame.Along(box);
  // Tested both ways, so that a short line over a wide table passes as well as a long line over a
  // narrow figure.
  if (!FloatRangesOverlapByRatio(other, along, 0.9f) && !FloatRangesOverlapByRatio(along, other, 0.9f)) {
    return false;
  }
  // A line that lies on the object says nothing of it.
  if (own.Intersection(box).Area() > 0.95f * std::min(own.Area(), box.Area())) return false;
  const float distance = std::min(std::fabs(frame.GapAcross(own, box)), std::fabs(frame.GapAcross(box, own)));
  const float height = frame.Across(own).Length(), other_height = frame.Across(box).Length();
  // Both limits must hold. For a line of height 10 near a table of height 100 they are 53.3 and
  // 30, so 30 decides; at height 300 the first one does.
  return distance <= (is_figure ? 5.65f : 5.33f) * std::min(height, other_height) &&
         distance <= 0.3f * std::max(height, other_height);
}

}  // namespace

HeadingCandidate* HeadingCandidates::FindInBlock(const CJXQDFLR_StructureElement& block) const {
  if (HeadingCandidate* own = Find(&block)) return own;
  for (const CJXQDFLR_StructureElement* child : Children(block)) {
    HeadingCandidate* line = child->Is(StructureType::kLine) ? Find(child) : nullptr;
    if (line) return line;
  }
  return nullptr;
}

// The order matters: the body size needs the lines of all sections, and the last loop needs to
// know which lines LinkSections left without a successor.
HeadingCandidates CollectHeadingCandidates(const StructureList& sections) {
  HeadingCandidates candidates;
  std::vector<CandidateList> lists;
  int number = 0;
  for (Section* section : sections) {
    lists.push_back(CollectCandidatesOf(*section, candidates, number));
    ClassifyAlignments(*section, candidates);
  }

  const BodySize body = FindBodySize(candidates);
  for (const auto& line : candidates) {
    // Where nothing exceeds the body size, all lines are large or none, depending on whether that
    // size has at most 100 characters. Otherwise a body of 9 makes 10 large but not 9.5.
    line->is_large =
        body.IsOnlyOne() ? body.characters <= 100 : line->size > static_cast<float>(body.size) + 0.6f;
  }
  LinkSections(sections, lists);
  if (body.IsOnlyOne()) return candidates;
  for (const auto& line : candidates) {
    // Lines of the largest size with nothing linked below are treated as if smaller text followed.
    // The largest size is a rounded one, so 14.9 matches 15, but 14.6 does not.
    if (line->next_line || !(std::fabs(line->size - static_cast<float>(body.largest)) < 0.2f)) continue;
    line->is_large = true;
    line->size_step = SizeStep::kSmallerBelow;
  }
  return candidates;
}

void MarkCandidatesNearTablesAndFigures(const HeadingCandidates& candidates, const StructureList& objects) {
  for (const auto& line : candidates) {
    for (const CJXQDFLR_StructureElement* object : objects) {
      Nearness& nearness = object->Is(StructureType::kFigure) ? line->near_figure : line->near_table;
      // Only kApart is overwritten, so a nearness found earlier stays, whichever objects follow.
      if (nearness == Nearness::kApart && IsBeside(*line->element, *object)) nearness = Nearness::kBeside;
    }
  }
}

}  // namespace layout
