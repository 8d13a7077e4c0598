/*
 * Finds paragraphs that are broken between neighbouring columns and gives both parts one key.
 * CollectPairs walks the groups and column sets of the page, sets aside those that look like rows
 * of a grid, and takes the paragraphs at the break between neighbouring children. GoesOn judges a
 * pair by fixed rules and asks the model where these leave it open, and ShareKey writes the key
 * into the tree. The indices of the text objects are gathered once and passed along, as the tests
 * of painting order need them.
 */
#include "layout/processors/continuation/cross_column_paragraphs.h"

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/model_modules.h"
#include "layout/processors/continuation/block_checks.h"
#include "layout/processors/continuation/break_rules.h"
#include "layout/processors/continuation/column_pairs.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

CJXQDFLR_IntRangeSet IndicesOfTexts(const Element& root) {
  CJXQDFLR_IntRangeSet indices;
  const auto add = [&](const CJXQDFLR_ContentElement& element) {
    if (element.IsText()) indices.Insert(CJXQDFLR_IntRange::At(element.GetPageObjectIndex()));
  };
  if (root.IsLeaf()) ForEachContentElement(root, add);
  for (const Element* child : Children(root)) {
    if (!child->Is(StructureType::kArtifacts)) ForEachContentElement(*child, add);
  }
  return indices;
}

// ---- Rows of a grid are no columns that are read one after the other

struct ColumnRow {
  CJXQDFLR_FloatRange extent;
  CJXQDFLR_IntRange first_painted, last_painted;  // of its first and its last line
};

class GridTest {
 public:
  explicit GridTest(const CJXQDFLR_IntRangeSet& texts) : texts_(texts) {}

  // A container of up to three columns counts as part of a grid if they go on in the container
  // before or after it. The upper container is the first argument in both calls. A neighbour with
  // row spans or another writing direction becomes an empty list, which none of the three matches
  // accepts.
  bool IsGridAlignedWithNeighbour(const Element& container) const {
    const std::optional<Neighbours> neighbours = GetNeighbourSiblings(container, SpanAxis::kColumns);
    const std::vector<ColumnRow> rows = BuildColumnRows(container, container.GetOrientation());
    if (!neighbours || rows.empty() || rows.size() > 3) return false;
    const auto rows_of = [&](const Element* neighbour) {
      const bool is_row = neighbour && ChildrenHaveNoSpan(*neighbour, SpanAxis::kRows) &&
                          neighbour->GetOrientation().GetWritingDirection() ==
                              container.GetOrientation().GetWritingDirection();
      return is_row ? BuildColumnRows(*neighbour, container.GetOrientation()) : std::vector<ColumnRow>();
    };
    return GoOnBelow(rows_of(neighbours->before), rows) || GoOnBelow(rows, rows_of(neighbours->after));
  }

 private:
  static std::vector<ColumnRow> BuildColumnRows(const Element& container, BlockOrientation orientation) {
    std::vector<ColumnRow> rows;
    for (const Element* child : Children(container)) {
      ColumnRow& row = rows.emplace_back();
      row.extent = orientation.SelectAxisPair(BoxOf(*child));
      const StructureList lines = CollectDescendants(*child, StructureType::kLine);
      // A column without lines keeps its entry, so that the number and order of the columns stay
      // right.
      if (lines.empty()) continue;
      row.first_painted = GetLineCharIndexRange(*lines.front());
      row.last_painted = GetLineCharIndexRange(*lines.back());
    }
    return rows;
  }

  bool FlowsInto(const ColumnRow& upper, const ColumnRow& lower) const {
    return AreIntRangesLinked(texts_, upper.last_painted, lower.first_painted);
  }

  bool GoOnBelow(const std::vector<ColumnRow>& upper, const std::vector<ColumnRow>& lower) const {
    return MatchAll(upper, lower) || MatchTwo(upper, lower) || MatchOuter(upper, lower);
  }

  bool MatchAll(const std::vector<ColumnRow>& upper, const std::vector<ColumnRow>& lower) const {
    return upper.size() > 1 &&
           std::ranges::equal(upper, lower, [this](const ColumnRow& a, const ColumnRow& b) {
             return a.extent.Intersects(b.extent) && FlowsInto(a, b);
           });
  }

  bool MatchTwo(const std::vector<ColumnRow>& upper, const std::vector<ColumnRow>& lower) const {
    // The link between the second upper column's first line and the first lower column's last line
    // fits painting column by column: upper first, lower first, upper second, lower second. After
    // that, one outer edge within 20 points together with one flow downwards is enough.
    if (upper.size() != 2 || lower.size() != 2 ||
        !AreIntRangesLinked(texts_, upper[1].first_painted, lower[0].last_painted)) {
      return false;
    }
    return (std::fabs(upper[0].extent.lo - lower[0].extent.lo) < kSameEdge &&
            FlowsInto(upper[0], lower[0])) ||
           (std::fabs(upper[1].extent.hi - lower[1].extent.hi) < kSameEdge && FlowsInto(upper[1], lower[1]));
  }

  bool MatchOuter(const std::vector<ColumnRow>& upper, const std::vector<ColumnRow>& lower) const {
    const auto is_few = [](size_t count) { return count == 2 || count == 3; };
    // Takes 2 over 3, 3 over 2 and 3 over 3 columns, while 2 over 2 is left to MatchTwo. A middle
    // column is not compared.
    return is_few(upper.size()) && is_few(lower.size()) && upper.size() + lower.size() > 4 &&
           std::fabs(upper.front().extent.lo - lower.front().extent.lo) <= kSameEdge &&
           FlowsInto(upper.front(), lower.front()) &&
           std::fabs(upper.back().extent.hi - lower.back().extent.hi) <= kSameEdge &&
           FlowsInto(upper.back(), lower.back());
  }

  static constexpr float kSameEdge = 20;  // points
  const CJXQDFLR_IntRangeSet& texts_;
};

// ---- Pairs of neighbouring columns

bool IsPassedOver(Element& previous, Element& child) {
  if (child.Is(StructureType::kFigure)) return true;
  if (child.Is(StructureType::kDecoration) && !IsDetected(child, Decoration::kFootNote) &&
      !IsDetected(child, Decoration::kBibliography)) {
    return true;
  }
  // A child that does not run from left to right is passed over behind one that does; the other
  // way round the two stay a pair.
  const Element *before = FindSingleSect(previous), *here = FindSingleSect(child);
  return before && here && before->GetOrientation().GetWritingDirection() == WritingDirection::kLeftToRight &&
         here->GetOrientation().GetWritingDirection() != WritingDirection::kLeftToRight;
}

std::optional<ParagraphPair> FindPair(Element& previous, Element& child, const CJXQDFLR_IntRangeSet& texts) {
  // The order counts, as the first way that leads to a pair wins. Blocks without a pair do not end
  // the search.
  for (ColumnLocator* locate : {LocateLColumns, LocateColumns, LocateCoverColumns}) {
    const std::optional<ColumnBlocks> blocks = locate(previous, child);
    if (!blocks) continue;
    if (const std::optional<ParagraphPair> pair = FindParagraphsAtBreak(*blocks, texts)) return pair;
  }
  return std::nullopt;
}

std::vector<ParagraphPair> CollectPairs(Element& root, const CJXQDFLR_IntRangeSet& texts) {
  const GridTest grids(texts);
  std::vector<ParagraphPair> pairs;
  // Containers that are taken are searched inside as well, so nested column sets are judged on
  // their own.
  const StructureList containers = CollectStructureElementsDepthFirst(root, [](const Element& element) {
    const bool is_container = element.Is(StructureType::kGroup) || element.Is(StructureType::kColumnSet);
    return is_container &&
                   (ChildrenHaveNoSpan(element, SpanAxis::kRows) || AreDisjointBibliographies(element))
               ? Taken::kAndInside
               : Taken::kNotButInside;
  });
  for (const Element* container : containers) {
    const StructureSpan children = Children(*container);
    if (children.size() < 2 || grids.IsGridAlignedWithNeighbour(*container)) continue;
    Element* previous = children[0];
    for (Element* child : children.subspan(1)) {
      // `previous` stays as it is here, so the columns on both sides of a picture are compared
      // with each other.
      if (IsPassedOver(*previous, *child)) continue;
      if (const std::optional<ParagraphPair> pair = FindPair(*previous, *child, texts))
        pairs.push_back(*pair);
      previous = child;
    }
  }
  return pairs;
}

// ---- Judging them

bool GoesOn(const ParagraphPair& pair, const CJXQDFLR_IntRangeSet& texts) {
  // A probability of exactly 0.5 does not join, and neither does a missing model or answer.
  constexpr float kSure = 0.500001f;
  const CJXQDFLR_ParaLineArray tail(*pair.tail), head(*pair.head);
  const std::optional<BreakFacts> facts = BreakFacts::Of(tail, head, texts);
  if (!facts) return false;
  if (const MergeVerdict verdict = DecideBreak(*facts); verdict != MergeVerdict::kNone)
    return verdict == MergeVerdict::kMerge;
  CJXQDF_MachineLearning_Module* model = ModelsOf(pair.tail->GetRecognizeContext()).machine_learning;
  const std::optional<ModelVerdict> answer = model ? model->Predict(facts->GetFeatureVector()) : std::nullopt;
  return answer && answer->probability >= kSure;
}

// Paragraphs that belong to different chains already stay in them.
void ShareKey(const ParagraphPair& pair) {
  const int tail = GetCrossKey(*pair.tail), head = GetCrossKey(*pair.head);
  if (tail > 0 && head > 0 && tail != head) return;
  // With keys 7 and 0 both get 7, with 0 and 9 both get 9, and two zeros get a new key. 7 and 9
  // have already been turned away above.
  const int key = tail > 0 ? tail : head > 0 ? head : NextCrossParagraphId();
  SetCrossKey(*pair.tail, key);
  SetCrossKey(*pair.head, key);
}

}  // namespace

Status CJXQDFLR_CrossParagraphProcessor::Run(IJXQDFLR_CallBack*) {
  // Without a model the step leaves the tree as it is, while a direct call of
  // JoinParagraphsAcrossColumns still joins what the fixed rules decide.
  if (context().result_root && IsModelAvailable(context()))
    JoinParagraphsAcrossColumns(*context().result_root);
  return kFinished;
}

void JoinParagraphsAcrossColumns(Element& root) {
  const CJXQDFLR_IntRangeSet texts = IndicesOfTexts(root);
  // Pairs of one container come in column order: if a single paragraph fills the middle one of
  // three columns, it gets its key from the first pair and hands it on in the second.
  for (const ParagraphPair& pair : CollectPairs(root, texts)) {
    if (GoesOn(pair, texts)) ShareKey(pair);
  }
}

}  // namespace layout
