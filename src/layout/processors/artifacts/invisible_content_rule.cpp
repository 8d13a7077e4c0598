/*
 * Sorts the content of a block into what can be seen and what cannot, in steps. A finder first
 * splits the elements into a visible and an aside list; the visible ones then go through the ink
 * tests, which drop more of them by colour and painting order. The state lives in `search_`
 * between calls, so the call has to be repeated with the same block until it returns `kDone`. Only
 * then does the partition receive the lists.
 */
#include "layout/processors/artifacts/invisible_content_rule.h"

#include <unordered_map>

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/path_element.h"
#include "layout/processors/artifacts/ink_coverage.h"
#include "layout/processors/artifacts/visible_parts.h"

namespace layout {
namespace {

// Makes a list of stages end after each.
struct AfterEachStage final : IJXQ_Pause {
  bool NeedToPauseNow() override { return true; }
};

// Pieces of a path of which others can be seen are part of the same drawing.
void TakeBackPaths(ElementList& visible, ElementList& aside, const CJXQDFLR_Rect& page) {
  // Where several visible pieces share a page object index, the last one stands for them.
  std::unordered_map<int, const CJXQDFLR_PathElement*> seen;
  for (const CJXQDFLR_ContentElement* element : visible) {
    if (const auto* path = AsPathElement(element)) seen[path->GetPageObjectIndex()] = path;
  }
  const ElementList back = TakeElementsIf(aside, [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_PathElement* path = AsPathElement(&element);
    if (!path || !path->IsStrokedPath()) return false;
    const CJXQDFLR_Rect box = BoxOf(*path);
    const auto other = seen.find(path->GetPageObjectIndex());
    // The segments of the visible piece must span those of the one set aside: 0 to 10 brings back
    // 3 to 5, but not 8 to 12.
    return box.HasArea() && TouchesPage(page, box) && other != seen.end() &&
           other->second->GetSegmentRange().Contains(path->GetCharIntRange());
  });
  visible.insert(visible.end(), back.begin(), back.end());
}

}  // namespace

struct InvisibleContentSearch::BlockSearch {
  BlockSearch(CJXQDFLR_StructureElement& block, bool splits_paths)
      : content(Content(block).begin(), Content(block).end()),
        finder(block.GetRecognizeContext(), content, splits_paths) {}

  // Declared before `finder`, whose constructor takes it: members are initialised in the order of
  // their declaration.
  const ElementList content;
  VisiblePartFinder finder;
  SeenAndUnseen found;
  std::optional<InkCoverage> ink;
  CJXQDFLR_ItemCursor cursor;
};

InvisibleContentSearch::InvisibleContentSearch() = default;
InvisibleContentSearch::~InvisibleContentSearch() = default;

StageResult InvisibleContentSearch::SetAsideInvisibleContent(CJXQDFLR_StructureElement& block,
                                                             const ArtifactFindings& findings,
                                                             Partition& partition) {
  if (Content(block).empty()) return kDone;
  CJXQDFLR_RecognizeContext& context = block.GetRecognizeContext();
  // Kept for later blocks too, whereas `search_` is made anew for each.
  if (!children_) children_ = BuildChildRecords(*context.result_root);
  if (!search_) search_ = std::make_unique<BlockSearch>(block, findings.has_too_many_paths);

  const bool is_full = context.edition() == Edition::Full;
  const bool keeps_faint = !is_full && context.options.lite_mode == LiteMode::kTextOnly;
  BlockSearch& search = *search_;
  std::optional<InkCoverage>& ink = search.ink;
  AfterEachStage pause;
  const Status status = RunStages(
      search.cursor,
      {[&] {
         return ForEachItem(search.cursor, search.content,
                            [&](CJXQDFLR_ContentElement* element) { search.finder.Add(*element); });
       },
       [&] {
         search.found = search.finder.Take();
         ink.emplace(context, *children_, std::move(search.found.visible));
       },
       // Without colours the tests find nothing.
       [&] { return search.finder.is_crowded() ? kDone : ink->MeasureNext(); },
       [&] { keeps_faint ? void() : ink->DropTransparent(); },
       [&] { is_full ? ink->DropUnderImages() : void(); }, [&] { ink->DropUnderShapes(); },
       [&] { ink->DropWhiteShapes(); }, [&] { ink->DropNearWhite(); }, [&] { ink->DropWhiteRules(); }},
      &pause);
  // The cursor and the half-tested lists stay in `search_`, from which the next call goes on.
  if (status != kFinished) return kMore;

  ElementList visible = ink->TakeVisible(), aside = std::move(search.found.aside);
  const ElementList dropped = ink->TakeDropped();
  aside.insert(aside.end(), dropped.begin(), dropped.end());
  // The lists have been moved out by now. `search` and `ink` refer into the object freed here and
  // must not be used below.
  search_.reset();
  // Appends what it takes back at the end of `visible`, so the sorting has to follow.
  TakeBackPaths(visible, aside, context.GetPageRect());
  SortInPaintingOrder(visible);
  SortInPaintingOrder(aside);
  // With nothing set aside, the visible elements stay in the block as its rest and no group is
  // made.
  if (aside.empty()) {
    partition.Divide(block, std::move(visible));
  } else {
    partition.Add(GroupKind::kContent, std::move(visible));
    partition.Add(GroupKind::kSetAside, std::move(aside));
    partition.Divide(block);
  }
  return kDone;
}

}  // namespace layout
