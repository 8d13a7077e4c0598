/*
 * Joins the tables, texts, figures and paths of a section by moving components from one list into
 * another. MergeComponents runs the passes in a fixed order; they hand on their results through
 * the lists in FigureParts and the has_merged_text flag, which earlier passes set and later ones
 * read. Three of them gather components in painting order, build an OverlapGraph over that array
 * and work with its indices, so the array must keep its order while the graph is in use.
 * SeparateLargeComponents comes last and weighs what the others left.
 */
#include "layout/generators/figures/merging.h"

#include "layout/elements/order/topological_order.h"

namespace layout {
namespace {

// Moves all components of the lists into one, in painting order.
ComponentList GatherSorted(std::initializer_list<ComponentList*> lists) {
  // JoinNeighbouringTexts, MergeContainedTexts and MergeFiguresIntoTexts push components back into
  // the lists that they pass in, so they count on finding them empty after this.
  ComponentList all;
  for (ComponentList* list : lists) AppendComponents(all, std::move(*list));
  SortComponentsByLayerOrder(all);
  return all;
}

// ---- Reading order

class CJXQDFLR_TopologicalOrderAgent final : public IJXQDFLR_TopologicalOrderAgent<const Component*> {
 public:
  using Item = const Component*;

  CJXQDFLR_Rect GetBBox(const Item& item) const override { return item->box; }
  int GetIndex(const Item& item) const override { return item->GetFirstIndex(); }
  // A pair has an order when three things hold: at least one is neither text nor line work, the
  // one with the higher index is not text, and the boxes overlap substantially. A text with index
  // 5 under a figure with index 9 is ordered; a figure with index 5 under a text with index 9 is
  // not.
  bool IsPairUnordered(const Item& a, const Item& b) const override {
    const auto is_line_work = [](Item item) { return item->IsPath() || item->kind == ComponentKind::kFrame; };
    const bool neither_is_figure = (a->IsText() || is_line_work(a)) && (b->IsText() || is_line_work(b));
    const Item later = GetIndex(b) > GetIndex(a) ? b : a;
    return neither_is_figure || later->IsText() || !OverlapSubstantially(a->box, b->box);
  }
  bool IsGapCovered(const Item& a, const Item& b) const override {
    return !a->index_ranges.IsEmpty() && !b->index_ranges.IsEmpty() &&
           RangeListsJoinWithoutNewGaps(a->index_ranges, b->index_ranges);
  }
};

// The table is given pointers to the components, so the lists must not change until it has
// answered. A component that can't be added counts like a cycle.
bool AreReadAsPainted(const FigureParts& parts) {
  const CJXQDFLR_TopologicalOrderAgent agent;
  const CJXQDFLR_TopologicalOrderContext<const Component*> context(agent, BlockOrientation());
  CJXQLR_AdjacencyTable<const Component*> table;
  for (const ComponentList* list : {&parts.texts, &parts.figures, &parts.paths, &parts.tables}) {
    for (const Component& component : *list) {
      if (!table.AddElement(&component, context)) return false;
    }
  }
  return table.IsAcyclic();
}

// Texts that were painted one after the other, with no other component in between.
void JoinNeighbouringTexts(FigureParts& parts) {
  bool follows_text = false;
  for (Component& component : GatherSorted({&parts.tables, &parts.texts, &parts.figures, &parts.paths})) {
    // std::exchange yields the flag of the component before, and the second operand then reads the
    // flag just stored, so both must be texts. The last of parts.texts is then the text directly
    // before this one. Text, text, path, text gives two texts.
    if (std::exchange(follows_text, component.IsText()) && follows_text) {
      parts.texts.back().Absorb(std::move(component));
      continue;
    }
    ComponentList& list = component.IsText()           ? parts.texts
                          : component.IsFigure()       ? parts.figures
                          : component.IsFrameOrTable() ? parts.tables
                                                       : parts.paths;
    list.push_back(std::move(component));
  }
}

// ---- Figures that belong to a text

// The texts that a figure may belong to, in the order in which they are tried.
std::vector<int> TextsBeside(const OverlapGraph& graph, size_t figure) {
  const std::vector<int>&before = graph.Before(figure), &after = graph.After(figure);
  // Texts under the figure win. Those over it are tried when there is none below, and then just
  // the first of them.
  if (before.empty()) return after.empty() ? after : std::vector{after.front()};
  // Between two texts that overlap each other, it is a thing of its own.
  for (const int text : before) {
    const std::vector<int>& later_texts = graph.After(text);
    for (const int later : after) {
      if (std::ranges::binary_search(later_texts, later)) return {};
    }
  }
  return before;
}

// ---- Large components

// `before` and `after` count what it was painted over, and what was painted over it.
bool StandsAlone(const Component& part, size_t before, size_t after, float share, Edition edition) {
  constexpr Editions kSeparatesPaths = kFullOnly;
  switch (part.kind) {
    case ComponentKind::kFigure:
    case ComponentKind::kBackground:
      // Over nothing, a figure is judged by its share of the section, even if things lie on it:
      // 0.85 stands alone, 0.7 does not. Over something, it must have nothing on top, and either
      // have taken texts or cover more than 0.3 of the section above at least two things.
      if (before == 0) return share > 0.8f;
      return after == 0 && (part.has_merged_text || (share > 0.3f && before >= 2));
    case ComponentKind::kPath:
      return kSeparatesPaths[edition] && before == 0 && share > 0.5f;
    case ComponentKind::kFrame:
      return share > 0.3f && after == 0;
    case ComponentKind::kTable:
      return part.has_merged_text && after == 0;
    case ComponentKind::kText:
      return false;
  }
  return false;
}

}  // namespace

void MergeComponents(FigureParts& parts) {
  // Taken before the passes run, as they may empty parts.texts by merging its texts into tables,
  // figures or paths.
  const bool had_texts = !parts.texts.empty();
  ComponentList &tables = parts.tables, &texts = parts.texts, &figures = parts.figures, &paths = parts.paths;
  SortComponentsByLayerOrder(tables);

  MergeWithinList(figures, CJXQDFLR_GMergeGViaBlendType);
  MergeWithinList(tables, HaveSideInCommon);
  MergeWithinList(tables, CJXQDFLR_ContainsWithIndexOrder);
  MergeAcrossLists(tables, paths, CJXQDFLR_CanMerge);
  MergeContainedTexts(parts);
  MergeAcrossLists(tables, texts, CJXQDFLR_CanMerge);
  MergeAcrossLists(tables, figures, CJXQDFLR_TableMergeFigure);
  MergeFiguresIntoTexts(parts);
  MergeWithinList(paths, CJXQDFLR_MergeIntersect);
  for (Component& path : paths) path.has_merged_text |= MergeIntoComponent(path, texts, CJXQDFLR_CanMerge);
  MergeAcrossLists(paths, figures, CJXQDFLR_PathMergeFigure);
  MergeAcrossLists(texts, paths, CJXQDFLR_CanMerge);
  MergeAcrossLists(figures, paths, CJXQDFLR_AbsoluteContains);
  MergeAcrossLists(figures, tables, CJXQDFLR_AbsoluteContains);
  MergeByTopologicalOrder(parts, had_texts);
  SeparateLargeComponents(parts);
}

// Works like a topological sort: `waits_for` counts the components still beneath, and releasing
// one lowers the count of those above it. A text whose count is down to 1 in the last loop lies on
// the current component alone, the earlier ones having been released.
void MergeContainedTexts(FigureParts& parts) {
  if ((parts.tables.empty() && parts.figures.empty()) || parts.texts.empty()) return;
  ComponentList all = GatherSorted({&parts.tables, &parts.figures, &parts.texts});
  ComponentOverlapRelation overlap;
  const OverlapGraph graph(all, [&](const Component& a, const Component& b) { return overlap(a, b); });

  std::vector<int> waits_for(all.size());  // how many components it was painted over
  std::vector<std::vector<int>> after(all.size());
  std::vector<bool> is_done(all.size());
  for (size_t i = 0; i < all.size(); ++i) {
    waits_for[i] = static_cast<int>(graph.Before(i).size());
    after[i] = graph.After(i);
  }
  const auto release = [&](size_t index) {
    for (const int later : std::exchange(after[index], {})) --waits_for[later];
  };
  const auto hand_back = [&](size_t index, ComponentList& to) {
    to.push_back(std::move(all[index]));
    is_done[index] = true;
  };
  const auto free_texts = [&] {
    // `all` is in painting order, so a text freed here can free a later one within the same pass.
    for (size_t i = 0; i < all.size(); ++i) {
      if (is_done[i] || !all[i].IsText() || waits_for[i] > 0) continue;
      hand_back(i, parts.texts);
      release(i);
    }
  };
  free_texts();

  // A drawing that lies on a single thing belongs to it.
  for (size_t i = 0; i < all.size(); ++i) {
    if (is_done[i] || all[i].IsText() || all[i].kind == ComponentKind::kBackground) continue;
    std::erase_if(after[i], [&](int later) {
      if (all[later].IsText() || all[later].IsFrameOrTable() || waits_for[later] > 1) return false;
      // The edge is erased below, so it has to be counted off here; release(i) will no longer see
      // it.
      --waits_for[later];
      if (!is_done[later] && CJXQDFLR_AlmostContainsWithIndexOrder(all[i], all[later])) {
        all[i].Absorb(std::move(all[later]));
        is_done[later] = true;
        // A text on both a figure and the drawing in it waits for two. This brings it down to one,
        // so that the figure, which now holds the drawing, can claim it in the last loop.
        release(later);
      }
      return true;
    });
  }
  free_texts();

  for (size_t i = 0; i < all.size(); ++i) {
    if (is_done[i] || all[i].IsText()) continue;
    ComponentList on_it;
    for (const int later : after[i]) {
      if (!is_done[later] && all[later].IsText() && waits_for[later] == 1) hand_back(later, on_it);
    }
    const bool is_frame = all[i].IsFrameOrTable();
    if (MergeIntoComponent(all[i], on_it, is_frame ? CJXQDFLR_TableMergeText : CJXQDFLR_FigureMergeText)) {
      all[i].has_merged_text = true;
    }
    hand_back(i, is_frame ? parts.tables : parts.figures);
    AppendComponents(parts.texts, std::move(on_it));
    release(i);
  }
}

void MergeFiguresIntoTexts(FigureParts& parts) {
  if (parts.texts.empty() || parts.figures.empty()) return;
  ComponentList all = GatherSorted({&parts.texts, &parts.figures});
  const OverlapGraph graph(all, [](const Component& a, const Component& b) {
    // Two figures are never neighbours, so what TextsBeside returns are indices of texts. A figure
    // that has taken texts gets no neighbours either, and stays a figure.
    if (!a.IsText() && !b.IsText()) return false;
    return !(a.IsText() && b.has_merged_text) && !(b.IsText() && a.has_merged_text) &&
           a.box.Intersects(b.box);
  });

  // Pairs are collected first and applied afterwards, so that a text grown by one mark doesn't
  // change the test for the next.
  std::vector<std::pair<size_t, size_t>> merges;  // the figure and its text
  for (size_t i = 0; i < all.size(); ++i) {
    if (all[i].IsText()) continue;
    for (const int text : TextsBeside(graph, i)) {
      if (!CJXQDFLR_RMergeG(all[text], all[i])) continue;
      merges.emplace_back(i, text);
      break;
    }
  }
  std::vector<bool> is_merged(all.size());
  for (const auto& [figure, text] : merges) {
    all[text].Absorb(std::move(all[figure]));
    is_merged[figure] = true;
  }
  for (size_t i = 0; i < all.size(); ++i) {
    if (!is_merged[i]) (all[i].IsText() ? parts.texts : parts.figures).push_back(std::move(all[i]));
  }
}

void MergeByTopologicalOrder(FigureParts& parts, bool had_texts) {
  if (AreReadAsPainted(parts)) {
    MergeAll(parts.texts);
    MergeAcrossLists(parts.texts, parts.figures, CJXQDFLR_NonRingText);
    MergeAcrossLists(parts.texts, parts.paths, CJXQDFLR_NonRingText);
    // Without texts at the start, the figures join the paths, and MergeAll below makes one drawing
    // of both. With texts, the figures left over stay separate.
    if (!had_texts) AppendComponents(parts.paths, std::move(parts.figures));
  } else {
    // A border around a filled panel is enough to come here, and the paragraphs beside it shall stay whole.
    JoinNeighbouringTexts(parts);
  }
  MergeAll(parts.paths);
}

void SeparateLargeComponents(FigureParts& parts) {
  const std::initializer_list<ComponentList*> lists = {&parts.tables, &parts.texts, &parts.figures,
                                                       &parts.paths};
  ComponentList all;
  // Copied, not moved, so that the early return below leaves the parts untouched.
  for (const ComponentList* list : lists) all.insert(all.end(), list->begin(), list->end());
  SortComponentsByLayerOrder(all);
  ComponentOverlapRelation overlap;
  const OverlapGraph graph(all, [&](const Component& a, const Component& b) {
    const bool are_bare_paths = a.IsPath() && b.IsPath() && !a.has_merged_text && !b.has_merged_text;
    return !are_bare_paths && overlap(a, b);
  });

  const float section_area = parts.grid().rect.Area();
  ComponentList large, rest;
  for (size_t i = 0; i < all.size(); ++i) {
    const bool is_large = StandsAlone(all[i], graph.Before(i).size(), graph.After(i).size(),
                                      all[i].box.Area() / section_area, parts.attempt.edition());
    (is_large ? large : rest).push_back(all[i]);
  }
  if (large.empty() || rest.empty()) return;
  for (ComponentList* list : lists) list->clear();
  MergeAll(rest);
  // Everything ends up in parts.figures: with one large part and four others it holds two
  // components, the large one first.
  AppendComponents(large, std::move(rest));
  parts.figures = std::move(large);
}

}  // namespace layout
