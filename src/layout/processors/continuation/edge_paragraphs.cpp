/*
 * Finds the paragraphs that may continue from the page before and the lines that may continue on
 * the next page. CollectSectPlacements gathers the text sections with their places among the
 * columns, leaving out those on figures, in frames and the like. HeadCandidates then walks them
 * forwards and TailCandidates backwards, taking at most one paragraph or line from a section.
 * CollectEdgeParagraphs puts the candidates to the line rules and stops at the first substantial
 * one, accepted or not. Heads are therefore listed from the top of the page and tails from its
 * end.
 */
#include "layout/processors/continuation/edge_paragraphs.h"

#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/continuation/edge_line_rules.h"
#include "layout/processors/continuation/page_furniture.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr int kNoColumn = -1;

// A text block and its place in a layout of columns.
struct SectPlacement {
  // A section outside columns is both first and last. With four or more columns neither holds, so
  // such a section gives no head and no tail.
  bool IsInFirstColumn() const { return !columns || (column_index == 0 && column_count < 4); }
  bool IsInLastColumn() const { return !columns || (column_index == column_count - 1 && column_count < 4); }

  Element* section;
  const Element* columns = nullptr;
  int column_count = kNoColumn, column_index = kNoColumn;
};

int ColumnIndexOf(const Element& element) {
  const CellSpan* span = element.FindAttr(attr::kRowColSpan);
  return span && span->columns.begin != kNoIndex ? span->columns.begin : kNoColumn;
}

// In a column set 500 points wide, a column below 100 is narrow.
bool IsNarrowIn(const Element& column, const Element& columns) {
  return BoxOf(column).Width() < 0.2f * BoxOf(columns).Width();
}

// Three columns of which two are the lines of a caption.
bool IsFollowedByCaption(StructureSpan columns) {
  CJXQ_WideString text;
  int count = 0;
  // Starts after the first column, so the span must not be empty. Exactly two columns of one line
  // each must follow, and only their joined text has to read as a caption.
  for (const Element* column : columns.subspan(1)) {
    const StructureList lines = CollectDescendants(*column, StructureType::kLine);
    if (lines.size() != 1) break;
    text += TextOfLine(*lines[0]);
    ++count;
  }
  return count == 2 && IsCaptionLabelText(text);
}

// Text, then two pictures close to each other that stand off from it.
bool IsFollowedByFigurePair(const Element& columns) {
  constexpr float kClose = 20;  // points
  const StructureSpan children = Children(columns);
  if (children.size() != 4 || !children[1]->Is(StructureType::kFigure) ||
      !children[2]->Is(StructureType::kFigure)) {
    return false;
  }
  const ReadingFrame frame(columns.GetOrientation());
  const CJXQDFLR_Rect text = BoxOf(*children[0]), first = BoxOf(*children[1]), second = BoxOf(*children[2]);
  if (text.IsInvalid() || first.IsInvalid() || second.IsInvalid()) return false;
  const float gap = frame.GapAlong(first, second);
  // Figures 5 points apart need more than 50 points between the text and the first of them.
  return gap < kClose && 10 * gap < frame.GapAlong(text, first);
}

void ResolveColumnPlacement(SectPlacement& placement) {
  const Element* branch = placement.section;
  // Climbs to the child of the nearest column set. At the root there is no owner left, and the
  // placement keeps its defaults, which mean text outside columns.
  while (branch->GetOwner() && !branch->GetOwner()->Is(StructureType::kColumnSet))
    branch = branch->GetOwner();
  const Element* columns = branch->GetOwner();
  if (!columns) return;
  const StructureSpan children = Children(*columns);
  // Only children with a span are columns; rules and other decorations between them do not have
  // one.
  const auto counted = static_cast<int>(std::ranges::count_if(
      children, [](const Element* child) { return child->HasAttr(attr::kRowColSpan); }));
  placement.columns = columns;
  placement.column_index = ColumnIndexOf(*branch);
  if (counted == 2 && (IsFigureCaptionBlock(*children[0]) || IsNarrowIn(*children[0], *columns) ||
                       (children.size() > 1 && IsNarrowIn(*children[1], *columns)))) {
    // A caption block or a side strip below a fifth of the width does not make a real second
    // column. Resetting the placement lets the section count as both first and last.
    placement = {placement.section};
    return;
  }
  // Places are counted by position here, passing over decorations shaped like rules. With text,
  // rule, text, text, the last child gets index 2 of 3, although it is the fourth.
  if (counted == 3 && children[0] != branch) {
    int count = 0;
    for (const Element* child : children) {
      if (child == branch) placement.column_index = count;
      count += !(child->Is(StructureType::kDecoration) && BoxOf(*child).IsRuleLike());
    }
    placement.column_count = count;
    return;
  }
  // Only the first child gets here with three columns. With the caption set aside it is the sole
  // column, so at index 0 it is first and last at once.
  if (counted == 3 && IsFollowedByCaption(children)) {
    placement.column_count = 1;
    return;
  }
  if (counted == 4 && children[0] == branch && IsFollowedByFigurePair(*columns)) {
    // The two figures count as columns of their own. A count of 3 stays below the limit of four,
    // so the text at index 0 can give a head, but no tail.
    placement.column_count = 3;
    return;
  }
  if (IsInTwoCellColumnTable(*placement.section)) {
    const Element* cell = placement.section->GetOwner();
    // The two cells act as columns of their own. In the second of two columns, the right cell gets
    // 1 + 1 = 2 of 3 and is the last. A cell without an index adds nothing.
    if (cell->Is(StructureType::kTableCell)) placement.column_index += std::max(ColumnIndexOf(*cell), 0);
    placement.column_count = counted + 1;
  } else if (counted > 1) {
    placement.column_count = counted;
  }
}

std::vector<SectPlacement> CollectSectPlacements(const Element& root) {
  StructureList sections;
  for (Element* child : Children(root)) {
    if (child->Is(StructureType::kArtifacts) || child->Is(StructureType::kTable) ||
        child->Is(StructureType::kFigure) || child->Is(StructureType::kDecoration)) {
      continue;
    }
    if (child->Is(StructureType::kSection)) {
      sections.push_back(child);
    } else {
      // Other containers are searched to their full depth, so sections inside column sets are
      // found here.
      const StructureList below = CollectDescendants(*child, StructureType::kSection);
      sections.insert(sections.end(), below.begin(), below.end());
    }
  }
  std::erase_if(sections, [](const Element* section) {
    // A table with two cells used for layout holds running text, so its sections stay.
    return FindAncestor(*section, StructureType::kFrame) ||
           (FindAncestor(*section, StructureType::kTable) && !IsInTwoCellColumnTable(*section));
  });
  // A page with one section of one or two lines has too little text to judge.
  if (sections.size() == 1 && CollectDescendants(*sections[0], StructureType::kLine).size() < 3) return {};

  constexpr size_t kManySections = 5;
  std::vector<SectPlacement> placements;
  for (Element* section : sections) {
    // The edges are those of the list before the filter below, so dropping the first section does
    // not make the second one an edge.
    const bool is_at_edge = section == sections.front() || section == sections.back();
    if ((sections.size() < kManySections && IsMidDivSect(*section)) || IsOverBackgroundFigure(*section) ||
        IsDecorationOnlySect(*section) || IsFigureCaptionBlock(*section) ||
        (section->GetOwner() && IsFigureCaptionBlock(*section->GetOwner())) ||
        (is_at_edge && IsSectBesideRule(*section))) {
      continue;
    }
    // The reference from emplace_back is used up before the next one can move the elements.
    ResolveColumnPlacement(placements.emplace_back(SectPlacement{section}));
  }
  return placements;
}

// Paragraphs, and the captions and items of lists.
StructureList CollectParagraphs(const Element& section) {
  StructureList paragraphs;
  for (Element* child : Children(section)) {
    const bool is_contents = child->Is(StructureType::kContents);
    if (!is_contents && !child->Is(StructureType::kList)) {
      paragraphs.push_back(child);
      continue;
    }
    const StructureType item = is_contents ? StructureType::kContentsItem : StructureType::kListItem;
    // Lists are opened by one level, in document order, so that a single item can be a head or a
    // tail.
    std::ranges::copy_if(Children(*child), std::back_inserter(paragraphs), [item](const Element* part) {
      return part->Is(StructureType::kCaption) || part->Is(item);
    });
  }
  return paragraphs;
}

const Element* LineAt(const Element& element, bool last) {
  const StructureList lines = CollectDescendants(element, StructureType::kLine);
  if (lines.empty()) return nullptr;
  return last ? lines.back() : lines.front();
}

// Captions and texts on a figure at the top are passed over. Further down, "Figure 2 shows" begins running
// text.
Element* PickFirstParagraph(const StructureList& paragraphs) {
  // At most two paragraphs are passed over, and only when there are more than two, so the index
  // stays within the list. The list itself must not be empty.
  const auto is_passed_over = [](const Element& paragraph) {
    const Element* line = LineAt(paragraph, /*last=*/false);
    return (line && IsCaptionLabelText(TextOfLine(*line))) || IsOverBackgroundFigure(paragraph);
  };
  size_t first = 0;
  while (first < 2 && paragraphs.size() > 2 && is_passed_over(*paragraphs[first])) ++first;
  return paragraphs[first];
}

// In smaller type, as notes are.
bool IsSmallerThan(const Element& note, const Element& line) {
  constexpr float kSmaller = 0.93f;
  const std::optional<float> size = MeanFontSize(note);
  // Notes of 9 points under text of 10 pass, as 9 is below 9.3. If either size is missing, the
  // answer is no.
  return size && *size < kSmaller * MeanFontSize(line).value_or(0);
}

// Below the line there is a short rule, under which notes begin. An underline stands closer.
bool EndsWithNoteRule(const Element& line, float least_gap) {
  CJXQDFLR_Rect text;
  for (const Element* child : Children(line)) {
    // The text is measured without decorations; otherwise the rule would lie within the box from
    // which its distance is taken.
    if (!child->Is(StructureType::kDecoration)) text.Union(BoxOf(*child));
  }
  const ReadingFrame frame(line.GetOrientation());
  return std::ranges::any_of(Children(line), [&](const Element* child) {
    const CJXQDFLR_Rect box = BoxOf(*child);
    // The rule carries the same code as an underline, so only its shape, its length of at most
    // half the line and its distance tell them apart.
    return child->Is(StructureType::kDecoration) &&
           HasCode(*child, attr::kDecoration, Decoration::kUnderline) && box.IsRuleLike() &&
           frame.Along(box).Length() <= frame.Along(BoxOf(line)).Length() / 2 &&
           frame.GapAcross(text, box) >= least_gap;
  });
}

// The last one above the notes.
const Element* PickLastParagraph(const StructureList& paragraphs) {
  constexpr float kFarGap = 5, kNearGap = 1.5f;  // points
  constexpr size_t kMostNotes = 8;
  const size_t count = paragraphs.size();
  if (count < 3) return paragraphs.back();
  const Element* line = LineAt(*paragraphs[count - 2], /*last=*/true);
  // Here the type size is not compared, so the rule must stand 5 points off. In the loop below 1.5
  // is enough, because smaller type after the rule supports it.
  if ((line && EndsWithNoteRule(*line, kFarGap)) || BoxOf(*paragraphs.back()).IsDotLike())
    return paragraphs[count - 2];
  // Goes upwards from the end, through at most eight notes: with 12 paragraphs, from 11 down to 4.
  for (size_t note = count - 1; note > 0 && count - note <= kMostNotes; --note) {
    line = LineAt(*paragraphs[note - 1], /*last=*/true);
    if (line && EndsWithNoteRule(*line, kNearGap) && IsSmallerThan(*paragraphs[note], *line))
      return paragraphs[note - 1];
  }
  return paragraphs.back();
}

// The columns below a block of text across the page do not begin the page.
bool IsWideFirstBlock(const SectPlacement& placement, const Element& root) {
  const Axis axis = root.GetOrientation().LineAxis();
  // Six lines over at least 80 percent of the width make the block the start of the page; a short
  // title above the columns does not.
  return !placement.columns &&
         Along(BoxOf(*placement.section), axis).Length() >= 0.8f * Along(BoxOf(root), axis).Length() &&
         CollectDescendants(*placement.section, StructureType::kLine).size() >= 6;
}

StructureList HeadCandidates(const std::vector<SectPlacement>& placements, const Element& root,
                             const CJXQDFLR_Rect& page) {
  StructureList heads;
  const bool is_first_wide = IsWideFirstBlock(placements.front(), root);
  for (const SectPlacement& placement : placements) {
    const StructureList paragraphs = CollectParagraphs(*placement.section);
    if (paragraphs.empty()) continue;
    Element* first = PickFirstParagraph(paragraphs);
    const ReadingFrame frame(first->GetOrientation());
    const float height = frame.Across(page).Length();
    const bool may_be_head = !placement.columns || (placement.IsInFirstColumn() && !is_first_wide);
    // On a page 800 points high, a head may begin at most 520 points below the top.
    if (may_be_head && height - frame.Inset(BoxOf(*first), page, kHead) >= 0.35f * height)
      heads.push_back(first);
    const bool fills_page =
        frame.Across(BoxOf(*placement.section)).Length() > 0.4f * frame.Across(page).Length();
    // If the first section opens with a heading or takes more than 40 percent of the page's
    // height, later sections are not looked at. Its own paragraph has been added by then.
    if (&placement == &placements.front() && (IsHeadingType(first->GetType()) || fills_page)) break;
  }
  return heads;
}

StructureList TailCandidates(const std::vector<SectPlacement>& placements, const CJXQDFLR_Rect& page) {
  constexpr float kShort = 50;  // points
  StructureList tails;
  for (size_t i = placements.size(); i-- > 0;) {
    const SectPlacement& placement = placements[i];
    if (IsOverBackgroundFigure(*placement.section)) break;
    const ReadingFrame frame(placement.section->GetOrientation());
    const StructureList paragraphs = CollectParagraphs(*placement.section);
    if (paragraphs.empty() || frame.Along(BoxOf(*placement.section)).Length() < kShort ||
        !placement.IsInLastColumn()) {
      continue;
    }
    const Element* last = PickLastParagraph(paragraphs);
    // A paragraph that ends more than three quarters of the page above the foot is no tail: 600
    // points on a page of 800.
    if (frame.Inset(BoxOf(*last), page, kFoot) > 0.75f * frame.Across(page).Length()) continue;
    // The candidate is the line, not its paragraph. A paragraph without lines gives none.
    if (const Element* line = LineAt(*last, /*last=*/true)) tails.push_back(const_cast<Element*>(line));
  }
  return tails;
}

}  // namespace

EdgeParagraphs CollectEdgeParagraphs(Element& root) {
  constexpr int kFullSection = 4;
  constexpr float kLargeText = 24;  // points
  EdgeParagraphs edges;
  const std::vector<SectPlacement> placements = CollectSectPlacements(root);
  const CJXQDFLR_Rect page = root.GetRecognizeContext().GetPageRect();
  // The candidate functions read the first placement without a check, so an empty list must end
  // here.
  if (placements.empty() || page.IsInvalid()) return edges;

  for (Element* element : HeadCandidates(placements, root, page)) {
    CJXQDFLR_ParaLineArray paragraph(*element);
    const CJXQDFLR_ParaLine* line = paragraph.First();
    // Worked out before the paragraph is moved, since `line` points into it. A section of four
    // lines, a line that is nearly all formula, or very large type ends the search.
    const bool is_last = CountSectLines(*element) >= kFullSection ||
                         (line && (FormulaCoverage(*line->element) > 0.8f || line->font_start > kLargeText));
    if (AcceptHeadParagraph(paragraph)) edges.heads.push_back(std::move(paragraph));
    if (is_last) break;
  }
  const StructureList tails = TailCandidates(placements, page);
  for (Element* element : tails) {
    CJXQDFLR_ParaLine line(*element);
    const bool is_last = CountSectLines(*element) >= kFullSection ||
                         (element == tails.back() && 8 * line.MeanSize() < line.end_indent) ||
                         line.MeanSize() > kLargeText;
    if (AcceptTailLine(line)) edges.tails.push_back(std::move(line));
    // Applies to refused lines as well: a full section that does not continue closes the page, and
    // text above it is not tried.
    if (is_last) break;
  }
  return edges;
}

}  // namespace layout
