/*
 * Corrects the indents of a block's lines beside figures and brackets, and measures further ones
 * from the table cell and the page. CollectObstacleRects picks boxes from a list of figures kept
 * per page and puts them into the block's region_boxes. AdjustIndentsBesideObstacles reads these,
 * so it must run later. For each box, one FlowAround first measures all lines and then adjusts
 * them one by one. Corrections overwrite start_indent and end_indent, while cell and page indents
 * go to fields of their own.
 */
#include "layout/paragraph/line_indents.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

// ---- Figures

bool IsDetectedFigure(const CJXQDFLR_StructureElement& element) {
  using enum Decoration;
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return kind == kAxisChart || kind == kFigure || kind == kFlowChart || kind == kPieChart;
}

// The search goes down through nested elements, so a picture deep inside a group or frame is found
// as well.
bool HoldsPicture(const CJXQDFLR_StructureElement& element) {
  return std::ranges::any_of(GetContentElementsDeep(element), [](const auto* content) {
    return content->GetKind() == ElementKind::kImage || content->GetKind() == ElementKind::kShading;
  });
}

bool CanBeFlownAround(const CJXQDFLR_StructureElement& figure, Edition edition) {
  constexpr size_t kLargestDrawing = 3000;
  // The test of size comes first, so the deep search for pictures never runs on a figure with more
  // than 3000 contents.
  if (Content(figure).size() > kLargestDrawing || !FirstPainted(figure)) return false;
  const bool is_named = edition == Edition::Full && figure.HasAttr(attr::kDecoration);
  return is_named || figure.Is(StructureType::kFrame) || HoldsPicture(figure);
}

// Text flows around a picture and the caption below it, as wide as the picture or narrower.
CJXQDFLR_Rect BoxWithCaption(const CJXQDFLR_StructureElement& figure) {
  constexpr float kFurther = 5;  // points
  CJXQDFLR_Rect box = BoxOf(figure);
  const CJXQDFLR_StructureElement* group = figure.GetOwner();
  // Without a group around it, the figure has no neighbours among which a caption could be found.
  if (!group || !group->Is(StructureType::kGroup)) return box;
  for (const CJXQDFLR_StructureElement* child : Children(*group)) {
    const CJXQDFLR_Rect text = BoxOf(*child);
    // Coordinates grow upwards here, so a section whose top lies under the middle of the box is
    // below it. The box grows with each section taken in, and later children are measured against
    // the larger one.
    if (child->Is(StructureType::kSection) && text.top < box.Center().y &&
        box.Horizontal().Inflated(kFurther, kFurther).Contains(text.Horizontal())) {
      box.Union(text);
    }
  }
  return box;
}

// Found once a page: while its text blocks are made into paragraphs, nothing else on it changes.
struct FiguresBesideText {
  explicit FiguresBesideText(CJXQDFLR_RecognizeContext& context) {
    // Without a result tree the list stays empty, and no block on the page finds a figure.
    if (!context.result_root) return;
    StructureList figures;
    CollectFigureLikeElements(*context.result_root, figures);
    for (const CJXQDFLR_StructureElement* figure : figures) {
      if (CanBeFlownAround(*figure, context.edition())) boxes.push_back(BoxWithCaption(*figure));
    }
  }

  std::vector<CJXQDFLR_Rect> boxes;
};

// ---- One figure and the lines beside it, turned so that text runs right

class FlowAround {
 public:
  // All boxes are turned first, so Horizontal() runs along the text in vertical writing, too. The
  // figure's height grows by the mean line gap at both ends, which lets a line that just misses it
  // still count. distance_ starts at the length of the block, and nearer lines lower it.
  FlowAround(const Block& block, const CJXQDFLR_Rect& figure)
      : block_(block),
        box_(block.frame.Turn(block.block_rect)),
        along_(block.frame.Turn(figure).Horizontal()),
        across_(block.frame.Turn(figure).Vertical().Inflated(block.block_mean_line_gap,
                                                             block.block_mean_line_gap)),
        covered_(along_.Intersection(box_.Horizontal())),
        distance_(block.LengthOfBlock()) {}

  // False when the figure does not stand beside the text, but in it or far away.
  bool Measure() {
    constexpr float kFurthest = 4;  // in line heights
    // Beside a figure from 200 to 300, lines that end at 190, 195 and 205 give a distance_ of 5,
    // from the second line, and an overlap_ of 5, from the third.
    for (const auto& line : block_.lines) {
      const CJXQDFLR_Rect box = block_.frame.Turn(line->bbox);
      const CJXQDFLR_FloatRange text = box.Horizontal();
      if (!box.Vertical().Intersects(across_)) continue;
      const bool is_full = block_.edition() == Edition::Full;
      // One line that lies wholly within the figure's height and shares width with its part inside
      // the block is enough to rule the figure out.
      if (is_full && across_.Contains(box.Vertical()) && text.Intersects(covered_)) return false;
      if (const float common = text.Intersection(along_).Length(); common > 0) {
        overlap_ = std::max(overlap_, common);
      } else {
        distance_ = std::min(distance_, text.lo > along_.hi ? text.lo - along_.hi : along_.lo - text.hi);
      }
    }
    // If no line stood clear of the figure, distance_ is still the length of the block, so this
    // holds only for a very narrow one.
    return distance_ <= kFurthest * block_.block_mean_line_height;
  }

  // Needs the results of Measure. Takes the figure's width and the gap beside it off the indent on
  // the figure's side: a line that starts 120 from the block's edge, behind a figure 100 wide with
  // a distance_ of 15, keeps an indent of 5.
  void Adjust(CJXQDFLR_StatisticLine& line) const {
    const CJXQDFLR_Rect box = block_.frame.Turn(line.bbox);
    const CJXQDFLR_FloatRange text = box.Horizontal();
    if (!IsBeside(box.Vertical())) return;

    // From the edges of the block, whatever has been made of the indents since.
    const float sign = block_.frame.Sign(kLineStart);
    // The sign makes both indents count inwards as positive, also where coordinates fall along the
    // line.
    const float start = (line.line_start - block_.frame.Edge(block_.block_rect, kLineStart)) * sign;
    const float end = (block_.frame.Edge(block_.block_rect, kLineEnd) - line.line_end) * sign;

    // The line reaches into the figure without spanning it. If the figure takes 200 to 300 at the
    // end of the block and a line ends at 205, its end indent is 95; with an overlap_ of 5 it
    // becomes 95 - 100 + 5 = 0.
    if (overlap_ > 0 && text.Intersects(along_) && !text.Contains(along_)) {
      if (text.hi > along_.hi) {
        Store(line.start_indent, start - along_.Length() + overlap_);
      } else {
        Store(line.end_indent, end - along_.Length() + overlap_);
      }
    } else if (along_.hi < text.lo) {
      // When the figure sticks out before the block, only its part inside is taken off, since the
      // indent counts from the block's edge. With a block from 100, a figure from 60 to 160 and a
      // line at 170, the indent of 70 loses 10 and 60 and becomes 0.
      Store(line.start_indent, along_.lo < box_.left ? line.start_indent - distance_ - covered_.Length()
                                                     : start - along_.Length() - distance_);
    } else if (along_.lo > text.hi) {
      Store(line.end_indent, along_.hi > box_.right ? line.end_indent - distance_ - covered_.Length()
                                                    : end - along_.Length() - distance_);
    }
  }

 private:
  // The lite edition wants a true overlap in height. The full edition lets a line miss the figure
  // by a twentieth of the line's height, or by 2.5 points if that is more. Ranges that lie apart
  // have an intersection of negative length, which is the gap between them.
  bool IsBeside(const CJXQDFLR_FloatRange& line) const {
    constexpr float kShareOfLine = 0.05f, kLeastMargin = 2.5f;
    const CJXQDFLR_FloatRange common = line.Intersection(across_);
    if (block_.edition() == Edition::Lite) return line.Intersects(across_);
    return common.HasLength() || common.Length() >= -std::max(kShareOfLine * line.Length(), kLeastMargin);
  }

  // A line that reaches further out than the figure lets it keeps its indent.
  void Store(float& indent, float adjusted) const {
    // In the full edition, -0.4 is stored as 0, while -3 leaves the old indent in place.
    constexpr PerEdition<float> kMostNegative{.full = -1, .lite = -0.0001f};
    if (adjusted > kMostNegative[block_.edition()]) indent = std::max(adjusted, 0.0f);
  }

  const Block& block_;
  // The constructor builds covered_ from box_ and along_. Members are initialised in the order of
  // their declaration, so both must stay above it.
  const CJXQDFLR_Rect box_;
  const CJXQDFLR_FloatRange along_, across_;  // of the figure
  const CJXQDFLR_FloatRange covered_;         // the part of the block's width that it takes
  float distance_;                            // from the nearest line that ends before it, or starts after it
  float overlap_ = -1;                        // the most that a line reaches into it
};

}  // namespace

bool LineStartsAtGapOf(const CJXQDFLR_StatisticLine& line, const CJXQDFLR_StatisticLine& other) {
  constexpr float kLeastGap = 0.5f, kFurthest = 0.2f;  // in line heights
  if (line.part_ranges.IsEmpty()) return false;
  const float start = line.part_ranges.LeadingEdgeAt(0);
  for (int i = 0; i < other.part_ranges.GapCount(); ++i) {
    if (other.part_ranges.GapAt(i).Length() >= kLeastGap * line.line_height &&
        std::fabs(start - other.part_ranges.LeadingEdgeAt(i + 1)) <= kFurthest * line.line_height) {
      return true;
    }
  }
  return false;
}

void CollectFigureLikeElements(CJXQDFLR_StructureElement& element, StructureList& figures) {
  // A frame may be that of the whole page, with text and pictures in it.
  if (element.Is(StructureType::kFigure) || element.Is(StructureType::kFrame)) figures.push_back(&element);
  // A figure is taken whole, so nothing inside it is listed again. A frame is listed and then
  // searched further, so it can appear together with figures that it contains.
  if (element.Is(StructureType::kFigure)) return;
  if (element.Is(StructureType::kDecoration)) {
    // The lite edition ends its search at a decoration, with whatever is below it.
    if (element.GetRecognizeContext().edition() == Edition::Lite) return;
    if (IsDetectedFigure(element)) figures.push_back(&element);
    // Detected figures and these four kinds end the search. Decorations of other kinds may still
    // have figures below them.
    const Decoration kind = element.GetAttr(attr::kDecoration);
    if (IsDetectedFigure(element) || kind == Decoration::kNone || kind == Decoration::kHeader ||
        kind == Decoration::kFooter || kind == Decoration::kWatermark) {
      return;
    }
  }
  if (element.Is(StructureType::kSection)) return;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (!child->Is(StructureType::kArtifacts)) CollectFigureLikeElements(*child, figures);
  }
}

bool CollectObstacleRects(Block& block) {
  constexpr float kNarrowest = 0.1f, kWidest = 0.9f;  // of the block
  constexpr float kFewestLines = 3, kFewestGaps = 2;  // to which it is as high
  const CJXQDFLR_FloatRange along = block.frame.Along(block.block_rect);
  const float least_height =
      kFewestLines * block.block_mean_line_height + kFewestGaps * block.block_mean_line_gap;
  // Boxes are added to what region_boxes already holds, so a second call for the same block would
  // list each figure twice.
  for (const CJXQDFLR_Rect& figure : block.context->PerJob<FiguresBesideText>().boxes) {
    const float common = block.frame.Along(figure).Intersection(along).Length();
    if (block.frame.Across(figure).Length() >= least_height && common >= kNarrowest * along.Length() &&
        common <= kWidest * along.Length()) {
      block.region_boxes.push_back(figure);
    }
  }
  return !block.region_boxes.empty();
}

void AdjustIndentsBesideObstacles(Block& block) {
  for (const CJXQDFLR_Rect& figure : block.region_boxes) {
    // Each figure starts with fresh measures. Measure reads the boxes of the lines, which Adjust
    // leaves alone, so an earlier figure does not change what is measured for a later one.
    FlowAround flow(block, figure);
    if (!flow.Measure()) continue;
    for (const auto& line : block.lines) flow.Adjust(*line);
  }
}

void TrimBracketIndents(Block& block) {
  constexpr CharSet kWideOpeners = U"（［｛〘〚〝「", kOpeners = U"([{〈《〔｟";
  // The full-width comma and full stop are in this set as well, as they too leave blank behind
  // them.
  constexpr CharSet kWideClosers = U"），．］｝〙〛〞", kClosers = U")]}〉》〕｠";
  for (const auto& line : block.lines) {
    if (line->run_text.empty()) continue;
    const char16_t first = line->run_text.front(), last = line->run_text.back();
    const float before = kWideOpeners(first) ? 0.3f : kOpeners(first) ? 0.2f : 0;
    const float after = kWideClosers(last) ? 0.5f : kClosers(last) ? 0.2f : 0;
    if (before > 0) line->start_indent = std::max(line->start_indent - before * line->line_height, 0.0f);
    if (after > 0) line->end_indent = std::max(line->end_indent - after * line->line_height, 0.0f);
  }
}

void SetCellIndents(Block& block) {
  constexpr float kWidestCell = 600, kHighestCellOfLiteEdition = 100;  // points
  constexpr int kMaxItems = 2;
  const ReadingFrame& frame = block.frame;
  // Walks up from the block's own element to the nearest table cell. Groups on the way must keep
  // the same limits as the cell: one that is too wide or holds more than two items ends the walk,
  // and no indent is set.
  for (const CJXQDFLR_StructureElement* cell = block.element; cell; cell = cell->GetOwner()) {
    if (!cell->Is(StructureType::kTableCell) && !cell->Is(StructureType::kGroup)) continue;
    const CJXQDFLR_Rect box = BoxOf(*cell);
    if (frame.Along(box).Length() > kWidestCell || cell->GetContents().Count() > kMaxItems ||
        (block.edition() == Edition::Lite && frame.Across(box).Length() > kHighestCellOfLiteEdition)) {
      return;
    }
    if (!cell->Is(StructureType::kTableCell)) continue;
    for (const auto& line : block.lines) {
      // Not cut off at 0: a line that sticks out of its cell gets a negative value.
      line->cell_start_indent = (line->line_start - frame.Edge(box, kLineStart)) * frame.Sign(kLineStart);
      line->cell_end_indent = (frame.Edge(box, kLineEnd) - line->line_end) * frame.Sign(kLineStart);
    }
    return;
  }
}

void SetPageIndents(Block& block) {
  constexpr float kNarrowBlock = 0.5f;  // of the page
  const ReadingFrame& frame = block.frame;
  const CJXQDFLR_Rect page = block.context->GetPageRect();
  // On a page 600 wide, a block 280 wide gets no page indents. In a column set the page's edges
  // say little about where a column's lines begin.
  if (kNarrowBlock * frame.Along(page).Length() > block.LengthOfBlock() ||
      HasAncestorOfType(*block.element, StructureType::kColumnSet)) {
    return;
  }
  for (const auto& line : block.lines) {
    line->article_start_indent = (line->line_start - frame.Edge(page, kLineStart)) * frame.Sign(kLineStart);
    line->article_end_indent = (frame.Edge(page, kLineEnd) - line->line_end) * frame.Sign(kLineStart);
  }
}

}  // namespace layout
