// Boxes and line drawings, found among the paths of a section.

#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "layout/elements/path_element.h"
#include "layout/generators/figures/box_drawings.h"
#include "layout/generators/figures/classification.h"
#include "layout/generators/figures/figure_picture.h"
#include "layout/generators/figures/painted_runs.h"
#include "layout/generators/figures/rectangle_tracing.h"

namespace layout {
namespace {

// ---- Boxes of several paths

bool IsFrameOfManyPieces(const FigureParts& parts, const ElementList& run) {
  constexpr size_t kLeastPieces = 8;
  constexpr float kLeastSide = 1.6f;  // in cells
  const float cell = parts.grid().cell;
  const CJXQDFLR_Rect box = BoxOf(run);
  // Count and size are checked before a picture is painted. With a cell of 10 the shorter side
  // must reach about 16, so eight paths 20 high go on, while seven paths, or eight only 12 high,
  // are turned down here.
  if (run.size() < kLeastPieces || box.ShortSide() < kLeastSide * (cell > 0 ? cell : kDefaultFontSize))
    return false;
  const FigurePicture picture(parts.grid(), run, FigureLook::kForBorders);
  return picture && IsFramed(picture.picture());
}

// Finds frames by any of their elements, or as pieces of the same page objects.
class FrameIndex {
 public:
  // Keeps positions in `frames`, not copies, so the list must not be reordered or shortened while
  // the index is in use. Frames are also filed under their first page object, in a multimap
  // because several may start at the same one.
  explicit FrameIndex(const ElementGroups& frames) {
    for (size_t i = 0; i < frames.size(); ++i) {
      for (const CJXQDFLR_ContentElement* element : frames[i]) by_element_[element] = i;
      const CJXQDFLR_IntRangeSet ranges = CollectElementIndexRanges(frames[i]);
      if (!ranges.IsEmpty()) by_start_.emplace(ranges.Front().begin, std::pair(ranges, i));
    }
  }

  // In ascending order.
  std::set<size_t> Find(ElementSpan elements) const {
    std::set<size_t> found;
    for (const CJXQDFLR_ContentElement* element : elements) {
      const auto frame = by_element_.find(element);
      if (frame != by_element_.end()) found.insert(frame->second);
    }
    const CJXQDFLR_IntRangeSet ranges = CollectElementIndexRanges(elements);
    // Needs at least one element, since the ranges are asked for their front. The shared start
    // only narrows the search: objects 3 to 7 match a frame made of exactly 3 to 7, not one of 3
    // to 5.
    const auto [first, last] = by_start_.equal_range(ranges.Front().begin);
    for (auto at = first; at != last; ++at) {
      if (at->second.first.Equals(ranges)) found.insert(at->second.second);
    }
    return found;
  }

 private:
  std::unordered_map<const CJXQDFLR_ContentElement*, size_t> by_element_;
  std::multimap<int, std::pair<CJXQDFLR_IntRangeSet, size_t>> by_start_;
};

// A box that was drawn in pieces, with other content in between: what hangs together in the picture and is
// framed becomes one frame, with all that belongs to it.
void MergeFramesByLineRegions(const FigureParts& parts, ElementGroups& frames) {
  if (frames.size() == 1) return;
  const FigurePicture drawn(FinerFigureGrid(parts.grid()), parts.working);
  if (!drawn) return;
  const KeyBitmap picture = drawn.picture();
  const std::vector<PixelRegion> regions = picture.Regions<IsRulePixel>();
  // Fewer regions than frames is taken as the sign that frames hang together: four frames in three
  // regions go on, three in three stay as they were found.
  if (regions.size() >= frames.size()) return;

  std::vector<ElementList> members(regions.size());
  // The picture was made from `working`, so both share their indices. An element with ink outside
  // the rule channel, or in two regions, gets -1 and joins no region by itself.
  const std::vector<int> region_of = drawn.FindRegionOfEach(regions, kRuleChannel);
  for (size_t i = 0; i < region_of.size(); ++i) {
    if (region_of[i] >= 0) members[region_of[i]].push_back(parts.working[i]);
  }

  const FrameIndex index(frames);
  std::unordered_set<CJXQDFLR_ContentElement*> taken;
  ElementGroups merged;
  for (size_t i = 0; i < regions.size(); ++i) {
    // An earlier region may have pulled these in through a frame it absorbed; an element must not
    // end up in two frames.
    std::erase_if(members[i], [&](auto* element) { return taken.contains(element); });
    if (members[i].empty()) continue;
    // Other channels are masked out, so that only the rules decide whether the region is framed.
    // Without a bitmap the region is skipped and its frames stay unmerged.
    const LayerBitmap region = CutOutRegion(picture, regions[i], kKeyBlank | kRuleChannel);
    if (!region || !(IsFramed(*region) || TraceRectangles(*region).size() == 1)) continue;

    ElementList whole;
    const auto add = [&](const ElementList& elements) {
      for (CJXQDFLR_ContentElement* element : elements) {
        if (taken.insert(element).second) whole.push_back(element);
      }
    };
    add(members[i]);
    // Each frame touched is absorbed whole, even pieces that lie outside the region. It is emptied
    // in place rather than erased, which keeps the positions in `index` valid for the regions
    // still to come.
    for (const size_t frame : index.Find(members[i])) add(std::exchange(frames[frame], {}));
    merged.push_back(std::move(whole));
  }
  // If a region joined A and B out of A, B and C, the list is now C followed by the joined frame.
  std::erase_if(frames, [](const ElementList& frame) { return frame.empty(); });
  frames.insert(frames.end(), merged.begin(), merged.end());
}

// ---- What a single path draws

using PathsByObject = std::map<int, ElementList>;

// The path elements of each page object. Takes them out of `elements`.
PathsByObject TakePathsByObject(ElementList& elements) {
  // Callers have to put back the paths they don't use. The map is ordered, so objects are visited
  // by ascending index, and each entry has at least one element.
  PathsByObject objects;
  for (CJXQDFLR_ContentElement* element :
       TakeElementsIf(elements, [](const auto& candidate) { return candidate.IsPath(); })) {
    objects[element->GetPageObjectIndex()].push_back(element);
  }
  return objects;
}

// Many straight segments, each an element of its own.
bool IsLineDrawing(ElementSpan elements) {
  constexpr int kLeastSegments = 20;
  // The counts of the first element are held against the size of the whole list: 24 elements with
  // 24 straight parts pass, 24 elements with 30 don't.
  const CJXQDFLR_PathElement::PartCounts& counts = AsPathElement(elements.front())->GetPartCounts();
  return std::ssize(elements) >= kLeastSegments && counts.curved == 0 && counts.shapes == 0 &&
         counts.straight == std::ssize(elements);
}

void TakeAsFrame(FigureParts& parts, ElementList elements) {
  // Copied before the list is moved into the component; the other way round, nothing would be left
  // to record.
  AppendElements(parts.frame_elements, elements);
  parts.AddComponent(parts.tables, ComponentKind::kFrame, std::move(elements));
}

}  // namespace

void ExtractPathRunFrames(FigureParts& parts) {
  SortInPaintingOrder(parts.working);
  ElementList others;
  ElementGroups frames;
  for (ElementList& run : CollectPaintedRuns(
           parts.working, [](const auto& element) { return element.IsPath(); }, others)) {
    if (IsBoxOfFourLines(run) || IsFrameOfManyPieces(parts, run)) {
      frames.push_back(std::move(run));
    } else {
      AppendElements(others, run);
    }
  }
  // Until here `working` has only been sorted, so leaving early loses nothing.
  if (frames.empty()) return;

  MergeFramesByLineRegions(parts, frames);
  std::unordered_set<const CJXQDFLR_ContentElement*> taken;
  for (ElementList& frame : frames) {
    taken.insert(frame.begin(), frame.end());
    TakeAsFrame(parts, std::move(frame));
  }
  // Merging looks at all of `working` and may have taken elements that belonged to no frame run.
  // Left in `others`, they would be unsorted and part of a frame at once.
  std::erase_if(others, [&](const auto* element) { return taken.contains(element); });
  parts.working = std::move(others);
}

void ExtractSinglePathFrames(FigureParts& parts) {
  ElementList rest = parts.working;
  bool found = false;
  for (auto& [index, elements] : TakePathsByObject(rest)) {
    if (IsSinglePathFrame(elements)) {
      found = true;
      TakeAsFrame(parts, std::move(elements));
    } else {
      AppendElements(rest, elements);
    }
  }
  // Taking the paths out and appending them again moves them behind everything else in `rest`.
  // When no frame was found, `working` therefore keeps its own order.
  if (found) parts.working = std::move(rest);
}

void ExtractPageObjectDrawings(FigureParts& parts) {
  ElementList rest = parts.working;
  bool found = false;
  for (auto& [index, elements] : TakePathsByObject(rest)) {
    // Asked first, so an object of 20 or more separate straight segments becomes a figure even if
    // it could also pass as a box.
    if (IsLineDrawing(elements)) {
      found = true;
      AppendElements(parts.background_elements, elements);
      parts.AddComponent(parts.figures, ComponentKind::kFigure, std::move(elements));
    } else if (IsLineBoxDrawing(parts.grid(), elements)) {
      found = true;
      TakeAsFrame(parts, std::move(elements));
    } else {
      AppendElements(rest, elements);
    }
  }
  if (found) parts.working = std::move(rest);
}

}  // namespace layout
