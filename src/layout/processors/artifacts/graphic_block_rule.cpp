// Maps, charts and ornaments are often thousands of strokes. They become one drawing each, so that no later
// rule looks at every stroke; but a ruled table stays content.

#include "layout/elements/element_factory.h"
#include "layout/elements/path_element.h"
#include "layout/elements/scans/element_grids.h"
#include "layout/elements/text_element.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/graphic_groups.h"
#include "layout/processors/artifacts/rule_helpers.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// ---- Blocks with so much drawing that its order does not matter

// Lower for each part of a drawing that has been cut up.
int MostGraphics(const ArtifactFindings& findings) { return 131'072 / findings.tile_count; }

// Sorts the content into three lists by kind. Whatever is neither text nor annotation counts as
// graphics, images included.
struct KindsOfContent {
  explicit KindsOfContent(ElementSpan content) {
    for (CJXQDFLR_ContentElement* element : content) {
      (element->IsText() ? texts : element->IsAnnotation() ? annotations : graphics).push_back(element);
    }
  }

  // The fewer texts there are, the fewer graphics are enough. With one tile, 20,000 graphics and
  // 15 texts are huge, as 15 is below 20 and 20,000 above 16,384. With 100 texts they are not,
  // because the looser text share needs more than 39,321.6 graphics.
  bool IsHugeDrawing(const ArtifactFindings& findings) const {
    const double graphic_count = static_cast<double>(graphics.size());
    const double text_count = static_cast<double>(texts.size());
    return graphic_count > MostGraphics(findings) || (text_count == 0 && graphic_count > 7864.32) ||
           (text_count < 0.001 * graphic_count && graphic_count > 16'384) ||
           (text_count < 0.05 * graphic_count && graphic_count > 39'321.6);
  }

  // Letters that nobody can read are part of the drawing.
  ElementGroups Runs() && {
    const ElementList unreadable = TakeElementsIf(texts, [](const CJXQDFLR_ContentElement& element) {
      return element.GetFontUtils().LacksUnicodeMapping(AsTextElement(&element)->GetFont());
    });
    graphics.insert(graphics.end(), unreadable.begin(), unreadable.end());
    // Moves the lists out, so the object is spent afterwards. Each kind becomes one run whatever
    // its painting order. Empty runs are dropped because the caller reads the first element of
    // each.
    ElementGroups runs{std::move(graphics), std::move(texts), std::move(annotations)};
    std::erase_if(runs, [](const ElementList& run) { return run.empty(); });
    return runs;
  }

  ElementList texts, annotations, graphics;
};

// ---- Runs of drawing between other content

// Whether much of a block is drawings in which characters have been recognised. Those are text then.
bool HasManyRecognisedParts(ElementSpan content, const CJXQDFLR_Rect& page) {
  constexpr int kFirstObjects = 5;  // the ground of a page is among them
  constexpr size_t kMaxMeasured = 10'000;
  constexpr float kRuleThickness = kDefaultFontSize / 2;
  float all_area = 0, part_area = 0;
  int parts = 0, simple_shapes = 0;
  for (const CJXQDFLR_ContentElement* element : content) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    // An early object that covers the page would swamp the sum of areas, so it is left out of both
    // the areas and the parts.
    if (element->GetPageObjectIndex() < kFirstObjects && box.NearlyContains(page, 0.99f)) continue;
    all_area += box.Area();
    if (HasPathOrImageParts(*element)) {
      ++parts;
      // Simple shapes are told apart only in blocks under 10,000 elements. In larger ones all
      // elements count as others, which raises the number of parts needed.
      part_area += box.Area();
    } else if (content.size() < kMaxMeasured) {
      const CJXQDFLR_PathElement* path = AsPathElement(element);
      simple_shapes += box.IsRuleLike(kRuleThickness) || box.IsDotLike(kRuleThickness) ||
                       (path && path->GetPathObject().path.AsRect());
    }
  }
  // Of 100 elements with 40 simple shapes, 60 are others, and 0.33 of that is 19.8, so 20 parts
  // are enough. However few the others, at least 11 parts are needed, unless the parts hold more
  // than half of the area.
  const float others = static_cast<float>(static_cast<int>(content.size()) - simple_shapes);
  return part_area > 0.5f * all_area || parts > std::max(10.0f, 0.33f * others);
}

struct GraphicRuns {
  ElementGroups runs;
  bool all_graphic = true;
};

// A run ends where graphics and other content meet, or where the page object index jumps by two or
// more. Indexes 4, 5 and 7 give a cut before 7, even if all three are paths.
GraphicRuns GroupGraphicRuns(ElementSpan content, const CJXQDFLR_Rect& page) {
  const bool parts_are_text = HasManyRecognisedParts(content, page);
  const auto is_graphic = [&](const CJXQDFLR_ContentElement* element) {
    return (element->IsPath() || element->IsShading()) && !(parts_are_text && HasPathOrImageParts(*element));
  };
  return {SplitWhere(content,
                     [&](const auto* previous, const auto* next) {
                       return is_graphic(previous) != is_graphic(next) ||
                              next->GetPageObjectIndex() - previous->GetPageObjectIndex() >= 2;
                     }),
          std::ranges::all_of(content, is_graphic)};
}

// ---- Which runs are drawings?

bool IsNearlySquare(const CJXQDFLR_Rect& box) {
  // The sides may differ by a tenth of the shorter one: 100 by 108 passes, 100 by 112 does not.
  const float difference = std::abs(box.Width() - box.Height());
  return !(difference > 0.1f * box.ShortSide());
}

// The modules of a matrix code, which other rules know.
bool IsSquareTiledRun(ElementSpan run, const CJXQDFLR_Rect& box) {
  constexpr size_t kSamples = 100;
  // Leaving here for short runs also keeps the step of the loop at one or more. A run of 250
  // elements is sampled at every second one.
  if (run.size() < kSamples || !IsNearlySquare(box)) return false;
  for (size_t index = 0; index < run.size(); index += run.size() / kSamples) {
    if (!IsNearlySquare(BoxOf(*run[index]))) return false;
  }
  return true;
}

// Size decides first, since the pictures and table tests below cost more. Up to 300 elements are
// never a drawing, and up to 1500 only if their rules cover the region densely.
bool IsDrawing(ElementSpan content, ElementSpan run, size_t surely_drawing, float size) {
  constexpr Editions kSparesSquares = kFullOnly;
  constexpr float kDense = 0.67f, kSparse = 0.35f;
  constexpr size_t kFewIfDense = 300, kFew = 1500, kMany = 20'000;
  if (run.size() >= surely_drawing) return true;
  if (run.size() <= kFewIfDense) return false;
  const std::optional<float> share = MeasureInkShare(size, run);
  // An empty share compares as less than any number, so a run without rules skips this branch and
  // goes on to the tests below.
  if (share > kDense) {
    return !(kSparesSquares[run.front()->GetVersion()] && IsSquareTiledRun(run, BoxOf(run)));
  }
  if (run.size() <= kFew) return false;
  // A run that is nearly the whole block is taken as a drawing without the table tests.
  if (run.size() >= kMany && run.size() >= 0.999 * content.size()) return true;
  if (ElementsRenderAsTableBySize(content, run)) return false;
  // Thinly inked runs inside a ruled grid stay content. Without a measured share the grid is not
  // looked at, and the run is a drawing.
  return !(share && *share < kSparse && ElementsInsideRuledGrid(content, run));
}

// Looking at the first element is enough to tell the kind of a run, since the runs were formed by
// kind.
bool MayBeDrawing(const CJXQDFLR_ContentElement& first, bool is_huge) {
  return (is_huge ? !first.IsText() : first.IsPath() || first.IsShading()) && !HasPathOrImageParts(first);
}

// Above 1000 elements the answer is no without any rendering, so a larger block made up of
// graphics alone becomes one drawing.
bool DrawsTable(ElementSpan content) {
  constexpr size_t kMaxTested = 1000;
  const CJXQDFLR_Rect box = BoxOf(content);
  return content.size() <= kMaxTested &&
         ElementsRenderAsTable(content, std::min(kDefaultFontSize, 0.05f * box.LongSide()));
}

}  // namespace

// Huge blocks are grouped by kind and others by neighbourhood. A block of nothing but graphics
// that draws no table becomes a single drawing at once. In all other cases each run is judged
// alone, and the block is regrouped around those that pass.
void RecognizeGraphicBlocks(CJXQDFLR_StructureElement& block, const ArtifactFindings& findings,
                            Partition& partition) {
  constexpr int kSurelyDrawing = 65'535;
  const ElementSpan content = Content(block);
  if (content.empty()) return;
  KindsOfContent kinds(content);
  const bool is_huge = kinds.IsHugeDrawing(findings);
  ElementGroups runs;
  if (is_huge) {
    runs = std::move(kinds).Runs();
  } else {
    GraphicRuns found = GroupGraphicRuns(content, block.GetRecognizeContext().GetPageRect());
    if (found.all_graphic && !DrawsTable(content)) {
      // Without an area there is nothing to show as a drawing, and the block stays undivided.
      if (!BoxOf(content).HasArea()) return;
      partition.Add(GroupKind::kGraphic, {content.begin(), content.end()});
      partition.Divide(block);
      return;
    }
    runs = std::move(found.runs);
  }

  // For a huge drawing cut into 4 tiles the limit is 131,072 / 4 = 32,768. With 2 tiles it stays
  // at 65,535, which is just below 65,536.
  const int surely_drawing =
      is_huge && findings.tile_count > 1 ? std::min(kSurelyDrawing, MostGraphics(findings)) : kSurelyDrawing;
  const float size = TypicalElementSize(content);
  std::vector<MarkedRun> marked;
  // Indexes are noted in rising order, which RegroupAroundGraphics relies on. The cheap tests of
  // kind and area come before IsDrawing, which may render the run.
  for (size_t index = 0; index < runs.size(); ++index) {
    const ElementList& run = runs[index];
    if (MayBeDrawing(*run.front(), is_huge) && BoxOf(run).HasArea() &&
        IsDrawing(content, run, surely_drawing, size)) {
      marked.push_back({index});
    }
  }
  if (marked.empty()) return;
  partition.Add(RegroupAroundGraphics(runs, marked, size));
  partition.Divide(block);
}

}  // namespace layout
