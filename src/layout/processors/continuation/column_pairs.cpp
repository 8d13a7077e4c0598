/*
 * Finds the paragraph that ends one column and the one that begins the next, as candidates for one
 * running text. FindParagraphsAtBreak first measures both blocks as ColumnFacts, and
 * DecideColumnPair turns down pairs whose lengths, line counts or edges do not fit. Only then does
 * EdgeSearch gather the text sections and their paragraphs, going backwards through the tail block
 * and forwards through the head block. FindTail has to run before FindHead, because it stores the
 * edge that head candidates are compared with. If either side has no suitable paragraph, there is
 * no result.
 */
#include "layout/processors/continuation/column_pairs.h"

#include <ranges>

#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/continuation/block_checks.h"
#include "layout/processors/continuation/para_line.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr float kUnknownSize = 10.5f;  // points

StructureList AllLines(const Element& element) { return CollectDescendants(element, StructureType::kLine); }

// ---- Are they columns of one text?

struct ColumnFacts {
  // The tail is measured at its last line and the head at its first, the two that meet at the
  // break. A block without lines still gets its box figures, but longest and size stay 0.
  ColumnFacts(const Element& block, bool is_tail) {
    const ReadingFrame frame(block.GetOrientation());
    const CJXQDFLR_Rect box = BoxOf(block);
    const StructureList lines = AllLines(block);
    width = frame.Along(box).Length();
    top = frame.Edge(box, kHead);
    bottom = frame.Edge(box, kFoot);
    line_count = lines.size();
    for (const Element* line : lines) longest = std::max(longest, frame.Along(BoxOf(*line)).Length());
    if (lines.empty()) return;
    const Element& edge = is_tail ? *lines.back() : *lines.front();
    size = GetLineMeanFontSize(edge, kUnknownSize);
    painted = GetLineCharIndexRange(edge);
  }

  float width, top, bottom;
  size_t line_count;
  float longest = 0;  // of its lines
  float size = 0;     // at the break
  CJXQDFLR_IntRange painted;
};

// The length that both columns have, by their widths or by their lines. Nothing when they differ.
std::optional<float> CommonLength(const ColumnFacts& tail, const ColumnFacts& head, bool tops_apart,
                                  bool bottoms_together, bool is_linked) {
  const float size = std::max(tail.size, head.size);
  const float by_width = std::fabs(tail.width - head.width),
              by_lines = std::fabs(tail.longest - head.longest);
  const float width = std::min(tail.width, head.width), longest = std::min(tail.longest, head.longest);
  const size_t lines = std::min(tail.line_count, head.line_count);
  // Box widths are tried first, and the longest lines count only when the boxes differ too much.
  // With a limit of 15, widths of 240 and 250 give 240, the smaller one.
  const auto within = [&](float limit) -> std::optional<float> {
    if (by_width < limit) return width;
    return by_lines < limit ? std::optional(longest) : std::nullopt;
  };
  // At size 10 the limit is 15 here, 25 for level columns of at least 6 lines, and 50 for columns
  // of at least 16: the more lines there are, the more difference is let through.
  if (const std::optional<float> length = within(1.5f * size)) return length;
  // Linked text outweighs unlike widths, so this comes before the tests that turn a pair down by
  // its edges or line counts.
  if (is_linked) return longest;
  if (tops_apart && !bottoms_together) return std::nullopt;
  if (!tops_apart && bottoms_together && lines > 5) {
    if (const std::optional<float> length = within(std::min(2.5f * size, 25.0f))) return length;
  }
  return lines < 16 ? std::nullopt : within(std::min(5.5f * size, 50.0f));
}

// At size 10 edges count as level within 2.5, and the common length must reach 84, because 8 times
// 10 falls below the lower bound. Size 12 needs 96, and size 20 needs 120, the upper bound.
bool DecideColumnPair(const ColumnFacts& tail, const ColumnFacts& head, const CJXQDFLR_IntRangeSet& texts) {
  const float size = std::max(tail.size, head.size), slack = std::max(0.25f * size, 2.5f);
  const bool tops_apart = !(std::fabs(tail.top - head.top) < slack);
  const bool bottoms_together = std::fabs(tail.bottom - head.bottom) < slack;
  const bool is_linked = AreIntRangesLinked(texts, tail.painted, head.painted);
  const std::optional<float> length = CommonLength(tail, head, tops_apart, bottoms_together, is_linked);
  if (!length || *length < std::clamp(8 * size, 84.0f, 120.0f)) return false;
  if (std::min(tail.line_count, head.line_count) <= 2 && tops_apart && !bottoms_together) return false;
  if (std::max(tail.line_count, head.line_count) > 2) return true;
  // Neither column has more than two lines here, so little evidence is left and every sign must
  // agree. At size 10 the widths must differ by less than 8 and the tail must be wider than 100.
  return tail.line_count == 2 && head.line_count == 2 && !tops_apart && bottoms_together && is_linked &&
         std::fabs(tail.width - head.width) < std::min(0.8f * size, 8.0f) &&
         tail.width > std::max(10 * size, 100.0f);
}

// ---- Their text

// Text blocks, but not those in grids, tables and drawings.
Taken TakeTextBlock(const Element& element) {
  if (element.IsLeaf()) return Taken::kNotButInside;
  switch (element.GetType()) {
    case StructureType::kGroup:
    case StructureType::kColumnSet:
      return ChildrenHaveNoSpan(element, SpanAxis::kColumns) ||
                     ChildrenHaveNoSpan(element, SpanAxis::kRows) || IsDominantSingleSect(element)
                 ? Taken::kNotButInside
                 : Taken::kNot;
    case StructureType::kTable:
    case StructureType::kFrame:
      return Taken::kNot;
    case StructureType::kSection:
      return Taken::kOnly;
    default:
      return element.Is(StructureType::kDecoration) && IsFigureLikeElement(element) ? Taken::kNot
                                                                                    : Taken::kNotButInside;
  }
}

StructureList TextBlocksOf(Element& block) {
  if (block.Is(StructureType::kSection)) return {&block};
  if (!block.Is(StructureType::kGroup) && !block.Is(StructureType::kColumnSet)) return {};
  return CollectStructureElementsDepthFirst(block, TakeTextBlock);
}

StructureList ParagraphsOf(Element& section) {
  // The first child alone decides: an element that begins with a line is a paragraph, whatever
  // follows that line.
  return CollectStructureElementsDepthFirst(section, [](const Element& element) {
    const StructureSpan children = Children(element);
    return !children.empty() && children[0]->Is(StructureType::kLine) ? Taken::kOnly : Taken::kNotButInside;
  });
}

// ---- The paragraphs at the break

// What a paragraph has on the side that meets the other column.
struct ParagraphEdge {
  static std::optional<ParagraphEdge> Of(const Element& paragraph, bool is_tail) {
    const StructureList lines = AllLines(paragraph);
    if (lines.empty()) return std::nullopt;
    const Element& line = is_tail ? *lines.back() : *lines.front();
    const ReadingFrame frame(paragraph.GetOrientation());
    const CJXQDFLR_Rect box = BoxOf(line);
    const CJXQDFLR_IntRange painted = GetLineCharIndexRange(line);
    // Without painted characters there is no range to link to the other column, so the line cannot
    // serve as an edge.
    if (!painted.HasLength()) return std::nullopt;
    return ParagraphEdge{.size = GetLineMeanFontSize(line, kUnknownSize),
                         .height = frame.Across(box).Length(),
                         .length = frame.Along(box).Length(),
                         .line_count = lines.size(),
                         .painted = painted,
                         .direction = paragraph.GetOrientation().GetWritingDirection()};
  }

  float size, height, length;  // of the line
  size_t line_count;           // of the paragraph
  CJXQDFLR_IntRange painted;
  WritingDirection direction;
};

class EdgeSearch {
 public:
  // The first paragraph of the head block is read ahead of both searches because tail candidates
  // are compared with it. It has passed no edge test, so FindHead may return a later one. Without
  // paragraphs the pointer is null and the list empty.
  EdgeSearch(const ColumnBlocks& blocks, const CJXQDFLR_IntRangeSet& texts) : blocks_(blocks), texts_(texts) {
    const StructureList sections = TextBlocksOf(*blocks.head);
    const StructureList paragraphs = sections.empty() ? StructureList() : ParagraphsOf(*sections[0]);
    if (!paragraphs.empty()) first_lines_ = AllLines(*paragraphs[0]);
    first_paragraph_ = paragraphs.empty() ? nullptr : paragraphs[0];
  }

  // Sections are passed over only in a block that can hold several; a block that is itself a
  // section is searched in any case. The edge is stored on success alone, so a null result leaves
  // tail_ empty.
  Element* FindTail() {
    StructureList sections = TextBlocksOf(*blocks_.tail);
    const bool is_several = !blocks_.tail->Is(StructureType::kSection);
    for (Element* section : sections | std::views::reverse) {
      if (is_several && (IsSectAfterFigureContinuing(*section) || IsFootnoteBlockApart(*section))) continue;
      const StructureList paragraphs = ParagraphsOf(*section);
      for (Element* paragraph : paragraphs | std::views::reverse) {
        const std::optional<ParagraphEdge> edge = ParagraphEdge::Of(*paragraph, /*is_tail=*/true);
        if (!edge || !MayBeEdge(*paragraph, *edge, /*is_tail=*/true) || !MayBeTail(*edge)) continue;
        tail_ = edge;
        return paragraph;
      }
    }
    return nullptr;
  }

  Element* FindHead() const {
    for (Element* section : TextBlocksOf(*blocks_.head)) {
      for (Element* paragraph : ParagraphsOf(*section)) {
        const std::optional<ParagraphEdge> edge = ParagraphEdge::Of(*paragraph, /*is_tail=*/false);
        if (edge && MayBeEdge(*paragraph, *edge, /*is_tail=*/false) && MayBeHead(*edge)) return paragraph;
      }
    }
    return nullptr;
  }

 private:
  bool AreLinked(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) const { return AreIntRangesLinked(texts_, a, b); }

  static bool MayBeEdge(const Element& paragraph, const ParagraphEdge& edge, bool is_tail) {
    // At size 10 the line must be at least 10 long, and a tail of one line at least 30. At size 6
    // these floors are 8 and 24.
    if (edge.length < std::max(edge.size, 8.0f) ||
        (is_tail && edge.line_count == 1 && edge.length < std::min(4 * edge.size, 30.0f))) {
      return false;
    }
    const bool is_graphic = std::ranges::all_of(Children(paragraph), [](const Element* child) {
      return child->Is(StructureType::kFigure) || child->Is(StructureType::kFormula);
    });
    return !is_graphic && !IsCaptionBesideFigure(paragraph, edge);
  }

  static bool IsCaptionBesideFigure(const Element& paragraph, const ParagraphEdge& edge) {
    const Element* section = paragraph.GetOwner();
    // A later paragraph has other text between itself and the figure, so only the first of a
    // section is tested as a caption.
    if (!section || !section->Is(StructureType::kSection) || Children(*section)[0] != &paragraph)
      return false;
    const std::optional<Neighbours> neighbours = GetNeighbourSiblings(*section, SpanAxis::kColumns);
    if (!neighbours || !neighbours->before || !IsFigureLikeElement(*neighbours->before)) return false;
    const StructureSpan siblings = Children(*section);
    if (edge.line_count < 3) {
      if (siblings.size() == 1 && neighbours->after && IsFigureLikeElement(*neighbours->after)) return true;
      const Element* next = siblings.size() > 1 ? siblings[1] : neighbours->after;
      if (next) {
        const ReadingFrame frame(paragraph.GetOrientation());
        const CJXQDFLR_Rect box = BoxOf(paragraph);
        const float above = std::fabs(frame.GapAcross(BoxOf(*neighbours->before), box));
        const float below = std::fabs(frame.GapAcross(box, BoxOf(*next)));
        // At size 10, gaps of 4 above and 12 below make a caption: 4 is under 10, and 12 is over
        // the larger of 8 and 10. With 9 below, the label decides.
        if (above < std::min(edge.size, 15.0f) && below > std::max(2 * above, edge.size)) return true;
      }
    }
    return !Children(paragraph).empty() && StartsWithCaptionLabel(TextOfLine(*Children(paragraph)[0]));
  }

  // A short last paragraph is part of the text if the other column begins in its font or right after it.
  bool MayBeTail(const ParagraphEdge& tail) const {
    // This also guards the pointer used below: three or more lines mean that first_paragraph_ was
    // found.
    if (tail.line_count > 2 || first_lines_.size() < 3) return true;
    const float size = GetLineMeanFontSize(*first_lines_[0], kUnknownSize);
    const CJXQDFLR_IntRange painted = GetLineCharIndexRange(*first_lines_[0]);
    return std::fabs(tail.size - size) < 0.1f || !painted.HasLength() || AreLinked(tail.painted, painted) ||
           !IsJustifiedBlock(*first_paragraph_, std::max(6.0f, 0.8f * size));
  }

  bool MayBeHead(const ParagraphEdge& head) const {
    if (!tail_) return true;
    const float difference = std::fabs(head.size - tail_->size);
    // With a tail of size 10, a head of 13.5 fails outright and one of 11.5 fails if it has a
    // single line. With more lines, 11.5 fails only if the line heights also differ by more than
    // 0.8 and the texts are not linked.
    if (difference > 3 || (difference > 1 && head.line_count == 1) ||
        (difference > 0.8f && std::fabs(head.height - tail_->height) > 0.8f &&
         !AreLinked(tail_->painted, head.painted))) {
      return false;
    }
    return head.direction == tail_->direction;
  }

  // Whether the last line of the section is set as the other column is; nothing to compare gives false.
  std::optional<bool> GoesOnFrom(const Element& section) const {
    constexpr float kLeastSize = 3, kSameSize = 0.25f;  // of type, in points
    const StructureList lines = AllLines(section);
    if (lines.empty() || first_lines_.empty()) return std::nullopt;
    const float size = GetLineMeanFontSize(*lines.back(), 0),
                other = GetLineMeanFontSize(*first_lines_[0], 0);
    // Two sizes of 0 would compare as equal, so the least size is tested first.
    return size >= kLeastSize && std::fabs(size - other) <= kSameSize &&
           AreLinked(GetLineCharIndexRange(*lines.back()), GetLineCharIndexRange(*first_lines_[0]));
  }

  bool IsFootnoteBlockApart(const Element& section) const {
    // An empty answer is not equal to false, so a footnote block with nothing to compare stays in
    // the search; a plain negation would treat it differently.
    return section.GetOwner() && IsDetected(*section.GetOwner(), Decoration::kFootNote) &&
           GoesOnFrom(section) == false;
  }

  // A figure and a text below it stand between the text that goes on and the end of its column.
  bool IsSectAfterFigureContinuing(const Element& section) const {
    // When this holds, FindTail passes over the section and goes on to the text above the figure.
    // The demand for three siblings also keeps both indexes below in range.
    const Element* parent = section.GetOwner();
    if (section.GetOrientation().GetWritingDirection() != WritingDirection::kLeftToRight || !parent ||
        !ChildrenHaveNoSpan(*parent, SpanAxis::kColumns) || first_lines_.size() < 3) {
      return false;
    }
    const StructureSpan siblings = Children(*parent);
    if (siblings.size() < 3 || siblings.back() != &section) return false;
    const Element &figure = *siblings[siblings.size() - 2], &text = *siblings[siblings.size() - 3];
    return (figure.Is(StructureType::kFigure) || figure.Is(StructureType::kDecoration)) &&
           text.Is(StructureType::kSection) && GoesOnFrom(text) == true;
  }

  const ColumnBlocks blocks_;
  // Held by reference, so the set has to outlive the search.
  const CJXQDFLR_IntRangeSet& texts_;
  Element* first_paragraph_;   // of the second column
  StructureList first_lines_;  // of that
  std::optional<ParagraphEdge> tail_;
};

}  // namespace

std::optional<ParagraphPair> FindParagraphsAtBreak(const ColumnBlocks& blocks,
                                                   const CJXQDFLR_IntRangeSet& texts) {
  const ColumnFacts tail(*blocks.tail, /*is_tail=*/true), head(*blocks.head, /*is_tail=*/false);
  if (!DecideColumnPair(tail, head, texts)) return std::nullopt;
  EdgeSearch search(blocks, texts);
  Element* last = search.FindTail();
  Element* first = last ? search.FindHead() : nullptr;
  if (!first) return std::nullopt;
  return ParagraphPair{last, first};
}

}  // namespace layout
