/*
 * Takes a page's tree through three stages: it joins the watermarks that are already marked, lists
 * the leaves that hold content, and asks a table of rules about each leaf in turn. The leaf under
 * examination is measured once and shared by its rules, so an early rule can leave findings in it
 * for a later one. The cursor's item and the index of the next rule, both kept in the state, say
 * where to go on after a pause.
 */
#include "layout/processors/watermarks/watermark_processor.h"

#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"

namespace layout {
namespace {

// The first that finds a watermark in a leaf is the last to look at it.
constexpr Rule<bool(ExaminedLeaf&)> kWatermarkRules[] = {
    {"RecognizeTiltedTextWatermark", RecognizeTiltedTextWatermark},
    {"RecognizeJournalGlyphWatermark", RecognizeJournalGlyphWatermark},
    {"RecognizeTiledImageWatermark", RecognizeTiledImageWatermark},
    {"RecognizeRepeatedSequenceWatermark", RecognizeRepeatedSequenceWatermark},
    {"RecognizeCopyrightOverlay", RecognizeCopyrightOverlay},
    {"RecognizePathTextWatermark", RecognizePathTextWatermark},
    {"RecognizeLargeContentWatermark", RecognizeLargeContentWatermark},
    {"RecognizeImageWatermark", RecognizeImageWatermark},
    {"RecognizeBackgroundImageWatermark", RecognizeBackgroundImageWatermark},
    {"RecognizeFaintLargeGraphics", RecognizeFaintLargeGraphics},
    {"RecognizePaginationArtifactWatermark", RecognizePaginationArtifactWatermark, kFullOnly},
};

bool IsMarkedWatermark(const CJXQDFLR_StructureElement* element) {
  return HasCode(*element, attr::kDecoration, Decoration::kWatermark);
}

// Earlier steps may have found several; they become one, the page's last child.
void MergeMarkedWatermarks(CJXQDFLR_StructureElement& root) {
  // A single marked watermark is left where it stands, even if it is not the last child.
  if (root.IsLeaf() || std::ranges::count_if(MainChildren(root), IsMarkedWatermark) < 2) return;
  StructureList children(MainChildren(root).begin(), MainChildren(root).end()), marked;
  std::ranges::copy_if(children, std::back_inserter(marked), IsMarkedWatermark);
  std::erase_if(children, IsMarkedWatermark);

  ElementList content;
  for (CJXQDFLR_StructureElement* watermark : marked) {
    // The content has to be out before the old element is retired, since the new leaf takes it
    // over.
    const ElementList own = DetachContentElementsDeep(*watermark);
    content.insert(content.end(), own.begin(), own.end());
    Retire(*watermark);
  }
  // If the marked ones were all empty they simply vanish, and no empty decoration takes their
  // place.
  if (!content.empty()) {
    children.push_back(&NewLeaf(root.GetRecognizeContext(), StructureType::kDecoration, std::move(content),
                                ContentsKind::kTextRun));
    children.back()->SetAttr(attr::kDecoration, Decoration::kWatermark);
  }
  StoreChildren(root, std::move(children));
}

void CollectLeafStructureElements(CJXQDFLR_StructureElement& element, StructureList& leaves) {
  if (element.IsLeaf()) {
    if (!Content(element).empty()) leaves.push_back(&element);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    // Skipped with all that lies below them. This also keeps the watermark just merged from being
    // examined.
    if (!child->Is(StructureType::kArtifacts) && !child->Is(StructureType::kFigure) &&
        !child->Is(StructureType::kDecoration))
      CollectLeafStructureElements(*child, leaves);
  }
}

}  // namespace

CJXQDFLR_PixelGrid MeasureElement(const CJXQDFLR_StructureElement& element, ElementSpan content) {
  constexpr double kMostCells = 40000, kCellsAlongSide = 200;
  constexpr float kPadding = 0.01f;  // of a cell, where there is no extent
  CJXQDFLR_PixelGrid grid{BoxOf(element), MeanFontSize(content).value_or(kNaN)};
  // Written as a negation so that NaN, which stands for no font size, gets the default as well as
  // zero.
  if (!(grid.cell > 0)) grid.cell = kDefaultFontSize;
  const float width = grid.rect.Width(), height = grid.rect.Height();
  const double columns = std::trunc(double{width} / grid.cell), rows = std::trunc(double{height} / grid.cell);
  if (columns * rows > kMostCells) {
    // Example: 595 by 842 with a cell of 2 gives 297 * 421 cells, too many. The factor is
    // sqrt(1.485 * 2.105), about 1.77, and the new cell of 3.54 leaves 168 * 238 = 39,984.
    grid.cell *= static_cast<float>(std::sqrt(columns / kCellsAlongSide * (rows / kCellsAlongSide)));
  }
  grid.rect = grid.rect.Inflated(width < kEpsilon ? kPadding * grid.cell : 0,
                                 height < kEpsilon ? kPadding * grid.cell : 0);
  return grid;
}

// Members are initialised in the order of their declaration, so `content` must stay declared
// before `painted` and `grid`, which read it.
ExaminedLeaf::ExaminedLeaf(CJXQDFLR_StructureElement& element)
    : element(element),
      content(Content(element).begin(), Content(element).end()),
      painted(content),
      page(element.GetRecognizeContext().GetPageRect()),
      grid(MeasureElement(element, content)) {
  SortInPaintingOrder(painted);
}

StageResult CJXQDFLR_WatermarkProcessor::RunNextRule() {
  size_t& item = state_->cursor.item;
  if (item >= state_->leaves.size()) return kDone;
  if (!state_->leaf) {
    state_->leaf.emplace(*state_->leaves[item]);
    NoteSubject(context(), *state_->leaves[item]);
  }

  // The index moves on before the rule is asked; a rule that the edition leaves out uses up its
  // turn too.
  const auto& rule = kWatermarkRules[state_->next_rule++];
  const bool has_found = rule.editions[context().edition()] && rule.ask(*state_->leaf);
  if (has_found) NoteDecision(context(), rule.name);
  // The rule may have emptied and retired the leaf, so no later rule may see it.
  if (has_found || state_->next_rule == std::size(kWatermarkRules)) {
    state_->leaf.reset();
    state_->next_rule = 0;
    ++item;
  }
  return kMore;
}

Status CJXQDFLR_WatermarkProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (!context().result_root) return kFailure;
  CJXQDFLR_StructureElement& root = *context().result_root;
  // The list of leaves is complete before a rule changes the tree, so watermarks that the rules
  // add are not examined themselves.
  return RunStages(
      state_->cursor,
      {[&] { MergeMarkedWatermarks(root); }, [&] { CollectLeafStructureElements(root, state_->leaves); },
       [&] { return RunNextRule(); }},
      callback);
}

}  // namespace layout
