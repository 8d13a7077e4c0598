/*
 * Sorts the elements of a section into tables, texts, figures and paths by drawing them into a
 * bitmap and looking at its connected regions. BuildColorRegionComponents empties `working` and
 * fills the element lists and the first paths and figures, on which the other three functions
 * build. ConvertPathsToTables has to run before BuildTextComponents, which looks at parts.tables
 * to set framed texts apart. RegroupFigureComponents replaces the figures with new ones made from
 * their elements. Figures and texts share SplitSparseRun, with different grids and ink limits.
 */
#include "layout/generators/figures/regrouping.h"

#include <map>
#include <numeric>
#include <tuple>

#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/generators/figures/figure_picture.h"
#include "layout/generators/figures/painted_runs.h"
#include "layout/generators/figures/rectangle_tracing.h"

namespace layout {
namespace {

constexpr bool PaintsRule(Argb pixel) { return pixel & kRuleChannel; }
constexpr bool PaintsGraphic(Argb pixel) { return pixel & kGraphicChannel; }
constexpr bool PaintsText(Argb pixel) { return pixel & kTextChannel; }

// Takes those that `group_of` puts into a group out of `elements`. Groups keep their order.
ElementGroups TakeGroups(ElementList& elements, std::span<const int> group_of, size_t group_count) {
  // `group_of` runs parallel to `elements`, with numbers below `group_count`; a negative one
  // leaves the element where it is. Groups that nothing falls into stay empty, and the callers
  // drop them.
  ElementGroups groups(group_count);
  ElementList rest;
  for (size_t i = 0; i < elements.size(); ++i) {
    (group_of[i] < 0 ? rest : groups[group_of[i]]).push_back(elements[i]);
  }
  elements = std::move(rest);
  return groups;
}

// ---- Runs that are cut where their picture has gaps

// What lies apart in a sparse picture becomes a group each. An element that paints nothing, or in several
// places, stays with the one painted before it.
ElementGroups SplitSparseRun(const FigureParts& parts, const CJXQDFLR_PixelGrid& grid, const ElementList& run,
                             float most_ink) {
  constexpr Editions kNeedsAnElementEach = kFullOnly;
  const FigurePicture drawn(grid, run);
  if (!drawn) return {run};
  const std::vector<PixelRegion> regions = drawn.picture().Regions<IsPaintedPixel>();
  const int inked = std::transform_reduce(regions.begin(), regions.end(), 0, std::plus(),
                                          [](const PixelRegion& region) { return region.count; });
  // With 300 of 1000 pixels painted in two regions, the ink is 0.3. BuildTextComponents, with its
  // limit of 0.2, keeps such a run whole, while RegroupFigureComponents, with 0.8, may cut it.
  if (regions.size() < 2 || static_cast<float>(inked) / drawn.picture().Bounds().Area() > most_ink ||
      (kNeedsAnElementEach[parts.attempt.edition()] && regions.size() > run.size())) {
    return {run};
  }

  std::vector<int> region_of = drawn.FindRegionOfEach(regions);
  const auto first = std::ranges::find_if(region_of, [](int region) { return region >= 0; });
  if (first == region_of.end()) return {run};
  // Elements before the first placed one have none to follow and take its region; later ones
  // without a region copy their predecessor. Regions -1, 2, -1, 0 become 2, 2, 2, 0.
  std::fill(region_of.begin(), first, *first);
  for (size_t i = 1; i < region_of.size(); ++i) {
    if (region_of[i] < 0) region_of[i] = region_of[i - 1];
  }
  ElementList elements = run;
  ElementGroups groups = TakeGroups(elements, region_of, regions.size());
  std::erase_if(groups, [](const ElementList& group) { return group.empty(); });
  return groups;
}

// ---- Texts printed several times on one spot

using TextAndBox = std::tuple<CJXQ_WideString, float, float, float, float>;

// Takes the repeats out of `elements`, and lists them by the element that they repeat.
std::map<const CJXQDFLR_ContentElement*, ElementList> FindDuplicateTexts(ElementList& elements) {
  std::map<TextAndBox, const CJXQDFLR_ContentElement*> originals;
  std::map<const CJXQDFLR_ContentElement*, ElementList> duplicates;
  std::erase_if(elements, [&](CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!element->IsText() || box.IsInvalid()) return false;
    // emplace keeps an entry that it finds, so the first in the order of `elements` is the
    // original. Text and box must match exactly; a copy that is shifted by the slightest amount
    // counts as a text of its own.
    const auto [original, is_new] =
        originals.emplace(TextAndBox(element->GetText(), box.left, box.right, box.bottom, box.top), element);
    if (!is_new) duplicates[original->second].push_back(element);
    return !is_new;
  });
  return duplicates;
}

ElementGroups GroupRunsWithDuplicates(ElementList elements) {
  // The repeats go out before the runs are built, so that contiguity is judged on the originals.
  // They rejoin the run of their original at its end, so a run may come out with elements out of
  // painting order.
  const std::map<const CJXQDFLR_ContentElement*, ElementList> duplicates = FindDuplicateTexts(elements);
  SortInPaintingOrder(elements);
  ElementList none;
  ElementGroups runs = CollectPaintedRuns(
      elements, [](const auto&) { return true; }, none);
  if (duplicates.empty()) return runs;
  for (ElementList& run : runs) {
    // A copy, as appending to `run` while walking through it could invalidate the iterators.
    const ElementList originals = run;
    for (const CJXQDFLR_ContentElement* element : originals) {
      const auto repeated = duplicates.find(element);
      if (repeated != duplicates.end()) AppendElements(run, repeated->second);
    }
  }
  return runs;
}

// ---- Text in frames and tables

bool LiesInside(const CJXQDFLR_Rect& box, const Component& frame) {
  return !box.IsEmpty() && frame.box.Intersects(box) && frame.box.NearlyContains(box, 0.9f);
}

// A form field or a stamp, drawn as a box.
bool IsBoxOfAnnotation(const Component& frame) {
  return frame.elements.size() == 5 && std::ranges::all_of(frame.elements, [](const auto* element) {
           return element->GetAnnot() != nullptr;
         });
}

// Takes what lies in each frame or table out of the text.
ElementGroups TakeFramedParts(ElementList& elements, const CJXQDFLR_Rect& box, const ComponentList& frames) {
  ElementGroups parts;
  for (const Component& frame : frames) {
    if (!frame.box.Intersects(box) || IsBoxOfAnnotation(frame)) continue;
    // An element inside two nested frames goes to the one listed first, as it is gone when the
    // next is tried.
    ElementList inside =
        TakeElementsIf(elements, [&](const auto& element) { return LiesInside(BoxOf(element), frame); });
    if (!inside.empty()) parts.push_back(std::move(inside));
  }
  return parts;
}

// What lies inside a frame or a table comes after all other text. A run of text may begin in the last row of
// a table and go on under it.
void SetFramedTextsApart(FigureParts& parts) {
  ComponentList free, framed;
  for (Component& text : parts.texts) {
    const auto holds_text = [&](const Component& frame) { return LiesInside(text.box, frame); };
    if (!text.box.HasArea()) {
      free.push_back(std::move(text));
    } else if (std::ranges::any_of(parts.tables, holds_text)) {
      framed.push_back(std::move(text));
    } else {
      // TakeFramedParts leaves in text.elements just what it found in no table, which is why the
      // free part is made after this loop.
      for (ElementList& part : TakeFramedParts(text.elements, text.box, parts.tables)) {
        parts.AddComponent(framed, ComponentKind::kText, std::move(part));
      }
      parts.AddComponent(free, ComponentKind::kText, std::move(text.elements));
    }
  }
  parts.texts = std::move(free);
  AppendComponents(parts.texts, std::move(framed));
}

// ---- Boxes in a drawing

// Takes what lies in each box that the rules of the drawing trace.
ElementGroups TakeTracedBoxes(const FigurePicture& drawn, ElementList& elements) {
  const std::vector<PixelRect> boxes = TraceRectangles(drawn.picture());
  // One box around the whole picture would take everything and divide nothing. `elements` is
  // untouched then, and the empty result tells ConvertPathsToTables that nothing was cut.
  if (boxes.empty() || (boxes.size() == 1 && boxes.front() == drawn.picture().Bounds())) return {};
  std::vector<int> box_of(elements.size(), -1);
  for (size_t i = 0; i < elements.size(); ++i) {
    // `i` also numbers the elements in `drawn`, so `elements` must still be the list that the
    // picture was drawn from. An element that fits into no box keeps -1 and stays in `elements`.
    const auto box = std::ranges::find_if(
        boxes, [&](const PixelRect& candidate) { return drawn.PaintsOnlyWithin(i, candidate); });
    if (box != boxes.end()) box_of[i] = static_cast<int>(box - boxes.begin());
  }
  ElementGroups groups = TakeGroups(elements, box_of, boxes.size());
  std::erase_if(groups, [](const ElementList& group) { return group.empty(); });
  return groups;
}

// Keeps the picture that was drawn for sorting the paths, so that TakeTracedBoxes needn't draw it
// again.
struct DrawnPath {
  Component component;
  FigurePicture picture;
};

}  // namespace

// Returns false if the elements can't be drawn, with `working` left as it was. Otherwise each
// element of it goes to one of the three element lists, and `working` ends up empty.
bool BuildColorRegionComponents(FigureParts& parts) {
  if (parts.working.empty()) return true;
  struct Channel {
    std::vector<PixelRegion> (*find)(const KeyBitmap&);
    Argb bits;
    ElementList& elements;
    ComponentList* components;
    ComponentKind kind;
    Editions editions;
  };
  // The order decides where an element goes that fits several channels: rules come before
  // graphics, and graphics before text. Text has no component list here, since BuildTextComponents
  // forms the texts from text_elements.
  const Channel channels[] = {
      {[](const KeyBitmap& picture) { return picture.Regions<PaintsRule>(); }, kRuleChannel,
       parts.frame_elements, &parts.paths, ComponentKind::kPath, kBothEditions},
      {[](const KeyBitmap& picture) { return picture.Regions<PaintsGraphic>(); }, kGraphicChannel,
       parts.background_elements, &parts.figures, ComponentKind::kFigure, kBothEditions},
      {[](const KeyBitmap& picture) { return picture.Regions<PaintsText>(); }, kTextChannel,
       parts.text_elements, nullptr, ComponentKind::kText, kFullOnly},
  };
  const Edition edition = parts.attempt.edition();
  const FigurePicture drawn(FinerFigureGrid(parts.grid()), parts.working);
  if (!drawn) return false;

  ElementList rest = parts.working;
  std::vector<bool> taken(rest.size());
  for (const Channel& channel : channels) {
    if (!channel.editions[edition]) continue;
    const std::vector<PixelRegion> regions = channel.find(drawn.picture());
    const std::vector<int> region_of = drawn.FindRegionOfEach(regions, channel.bits);
    ElementGroups groups(regions.size());
    for (size_t i = 0; i < taken.size(); ++i) {
      // A negative region leaves the element to the next channel, or in the end to the rest.
      if (taken[i] || region_of[i] < 0) continue;
      taken[i] = true;
      groups[region_of[i]].push_back(parts.working[i]);
    }
    for (ElementList& group : groups) {
      AppendElements(channel.elements, group);
      if (channel.components) parts.AddComponent(*channel.components, channel.kind, std::move(group));
    }
  }

  rest.clear();
  for (size_t i = 0; i < taken.size(); ++i) {
    if (!taken[i]) rest.push_back(parts.working[i]);
  }
  parts.working.clear();
  constexpr Editions kRestIsFigure = kFullOnly;
  if (kRestIsFigure[edition]) {
    AppendElements(parts.background_elements, rest);
    parts.AddComponent(parts.figures, ComponentKind::kFigure, std::move(rest));
  } else {
    AppendElements(parts.text_elements, rest);
  }
  return true;
}

// Sorts the paths first and cuts them afterwards. Fewer than four elements stay a path, and a
// border that is mostly ruled makes a table at once. The others wait, together with their
// pictures, until it is known how many there are.
void ConvertPathsToTables(FigureParts& parts) {
  constexpr size_t kFewElements = 4;
  const CJXQDFLR_PixelGrid grid = FinerFigureGrid(parts.grid());
  const auto make_table = [&](Component& component) {
    component.kind = ComponentKind::kTable;
    parts.tables.push_back(std::move(component));
  };

  ComponentList kept;
  std::vector<DrawnPath> ruled, others;
  for (Component& path : parts.paths) {
    if (path.elements.size() < kFewElements) {
      kept.push_back(std::move(path));
      continue;
    }
    FigurePicture drawn(grid, path.elements);
    if (!drawn) {
      kept.push_back(std::move(path));
    } else if (IsBorderMostlyRuled(drawn.picture(), /*skip_dark_border=*/false)) {
      make_table(path);
    } else {
      const bool is_ruled = BitmapShowsGrid(drawn.picture(), /*lenient=*/false, parts.attempt.edition());
      (is_ruled ? ruled : others).push_back({std::move(path), std::move(drawn)});
    }
  }
  // Must come before keep_rest is used, as its additions to parts.paths would otherwise be
  // overwritten.
  parts.paths = std::move(kept);
  // A lone grid is a table as a whole. With another drawing beside it, boxes are looked for in
  // both, and those found become tables of their own.
  if (others.empty() && ruled.size() == 1) {
    make_table(ruled.front().component);
    return;
  }

  ElementGroups boxes;
  const auto keep_rest = [&](ElementList rest) {
    parts.AddComponent(parts.paths, ComponentKind::kPath, std::move(rest));
  };
  for (DrawnPath& path : others) {
    ElementList& elements = path.component.elements;
    // A drawing of exactly four elements is not traced here and stays a path, while one of five is
    // traced.
    if (elements.size() > kFewElements) {
      for (ElementList& box : TakeTracedBoxes(path.picture, elements)) boxes.push_back(std::move(box));
    }
    keep_rest(std::move(elements));
  }
  for (DrawnPath& path : ruled) {
    ElementGroups found = TakeTracedBoxes(path.picture, path.component.elements);
    if (found.empty()) {
      make_table(path.component);
      continue;
    }
    keep_rest(std::move(path.component.elements));
    boxes.insert(boxes.end(), found.begin(), found.end());
  }
  for (ElementList& box : boxes) parts.AddComponent(parts.tables, ComponentKind::kTable, std::move(box));
}

void RegroupFigureComponents(FigureParts& parts) {
  constexpr float kMostInkOfSeveral = 0.8f;
  ElementList pool;
  for (const Component& figure : parts.figures) AppendElements(pool, figure.elements);
  parts.figures.clear();
  SortInPaintingOrder(pool);

  ElementGroups runs;
  bool is_normal = true;
  for (size_t i = 0; i < pool.size(); ++i) {
    const bool element_is_normal = pool[i]->IsNormalBlend();
    // A change of blend ends a run too, which CollectPaintedRuns can't tell, as its test sees one
    // element at a time. `i == 0` comes first to keep pool[i - 1] in range.
    if (i == 0 || element_is_normal != is_normal || !AreIndicesContiguousInContent(*pool[i - 1], *pool[i])) {
      runs.emplace_back();
      is_normal = element_is_normal;
    }
    runs.back().push_back(pool[i]);
  }
  for (const ElementList& run : runs) {
    for (ElementList& group : SplitSparseRun(parts, parts.grid(), run, kMostInkOfSeveral)) {
      parts.AddComponent(parts.figures, ComponentKind::kFigure, std::move(group));
    }
  }
}

void BuildTextComponents(FigureParts& parts) {
  constexpr float kMostInkOfSeveral = 0.2f, kCoarser = 1.3f;  // so that neighbouring glyphs touch
  CJXQDFLR_PixelGrid grid = parts.grid();
  grid.cell *= kCoarser;
  for (const ElementList& run : GroupRunsWithDuplicates(parts.text_elements)) {
    for (ElementList& group : SplitSparseRun(parts, grid, run, kMostInkOfSeveral)) {
      parts.AddComponent(parts.texts, ComponentKind::kText, std::move(group));
    }
  }
  if (!parts.tables.empty()) SetFramedTextsApart(parts);
}

}  // namespace layout
