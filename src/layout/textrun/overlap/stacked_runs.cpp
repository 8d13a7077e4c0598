// Plans which pieces of text above each other make a run.

#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/overlap/overlap_group.h"

namespace layout {
namespace {

// Turns the items of one line into run plans. PlanRuns divides them into columns and each column
// into bands, and BuildRunsFromBands decides whether a column's bands nest as rows of one run or
// lie flat in it. A plan built here carries an element kept whole, a list of loose content, or
// nested rows. PlanRow sorts loose content from the line's start, which its overlap test depends
// on.
bool IsActualText(const RunPlan& plan) {
  const CJXQDFLR_StructureElement* whole = plan.whole ? plan.whole->AsStructureElement() : nullptr;
  return whole && whole->Is(StructureType::kActualText);
}

ElementList ContentOf(const RunPlan& plan) {
  if (!plan.whole) return plan.content;
  return GetContentElementsDeep(*plan.whole->AsStructureElement());
}

// Whether the elements, which stand in order, are largely printed over each other.
bool RunContentMostlyOverlaps(const ElementList& elements, const ReadingFrame& frame) {
  const float much = 0.5f * frame.Along(BoxOf(elements, frame)).Length();
  float overlap = 0;
  for (size_t i = 0; i < elements.size(); ++i) {
    const CJXQDFLR_FloatRange along = frame.Along(BoxOf(*elements[i], frame));
    for (size_t later = i + 1; later < elements.size(); ++later) {
      const CJXQDFLR_FloatRange common = along.Intersection(frame.Along(BoxOf(*elements[later], frame)));
      // The elements stand in line order, so once one has nothing in common with this one, the
      // search behind it can end. Elements at 0 to 10 and 2 to 12 share 8 of a length of 12, more
      // than half; at 0 to 10 and 6 to 16 they share only 4 of 16.
      if (!common.HasLength()) break;
      overlap += common.Length();
      if (overlap > much) return true;
    }
  }
  return false;
}

// One run for the loose content of a row, among what stays whole.
std::vector<RunPlan> BuildRunFromBand(const OverlapGroup& band, const ReadingFrame& frame) {
  std::vector<RunPlan> runs;
  ElementList loose;
  for (IJXQDFLR_Element* item : band.items) {
    if (CJXQDFLR_ContentElement* content = item->AsContentElement()) {
      loose.push_back(content);
    } else {
      runs.push_back({.whole = item});
    }
  }
  if (!loose.empty()) runs.push_back(PlanRow(std::move(loose), frame));
  return runs;
}

void SortRuns(std::vector<RunPlan>& runs, const ReadingFrame& frame, LogicalEdge edge) {
  std::ranges::stable_sort(runs, {}, [&](const RunPlan& run) {
    const CJXQDFLR_Rect box = run.whole ? BoxOf(*run.whole, frame) : BoxOf(run.content, frame);
    // The sign makes ascending order start at the given edge whichever way it faces. A plan
    // without a box goes last.
    return box.IsNull() ? std::numeric_limits<float>::infinity() : frame.Edge(box, edge) * frame.Sign(edge);
  });
}

// Two characters, as of a letter and its accent, stand above each other when half of the narrower one does.
bool AreCharactersApart(const ElementList& a, const ElementList& b, const ReadingFrame& frame) {
  constexpr float kLeastShare = 0.5f;
  const auto is_character = [](const ElementList& content) {
    return content.size() == 1 && content[0]->IsText() && content[0]->GetCharIntRange().Length() == 1;
  };
  if (!is_character(a) || !is_character(b)) return false;
  const CJXQDFLR_FloatRange extent = frame.Along(BoxOf(*a[0], frame)),
                            other = frame.Along(BoxOf(*b[0], frame));
  const CJXQDFLR_FloatRange common = extent.Intersection(other);
  return !common.HasLength() || common.Length() < kLeastShare * std::min(extent.Length(), other.Length());
}

// Whether two texts hardly stand above each other. Their words may take turns along the line.
bool TakeTurns(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  constexpr float kMuchLonger = 5, kLeastShare = 0.1f, kLeastShareOfShort = 0.3f;
  const float shorter = std::min(a.TotalLength(), b.TotalLength());
  const float longer = std::max(a.TotalLength(), b.TotalLength());
  if (!(shorter > 0)) return false;
  float common = 0;
  for (int i = 0, j = 0; i < a.Count() && j < b.Count();) {
    // The range that ends first cannot meet a later one of the other list, so only its index moves
    // on. Ranges that miss each other intersect with a negative length, which must not lessen the
    // sum.
    common += std::max(a.At(i).Intersection(b.At(j)).Length(), 0.0f);
    ++(a.At(i).hi < b.At(j).hi ? i : j);
  }
  // Lengths of 100 and 60 take turns with less than 6 in common. With 100 and 10 the longer is
  // over five times the shorter, and the limit is 3.
  return shorter * (longer > kMuchLonger * shorter ? kLeastShareOfShort : kLeastShare) > common;
}

bool StandAboveEachOther(const std::vector<RunPlan>& rows, const ReadingFrame& frame) {
  std::vector<ElementList> contents;
  std::vector<CJXQDFLR_RangeList> covered;
  for (const RunPlan& row : rows) {
    contents.push_back(ContentOf(row));
    CJXQDFLR_RangeList extents;
    for (const CJXQDFLR_ContentElement* element : contents.back()) {
      const CJXQDFLR_Rect box = BoxOf(*element, frame);
      if (box.HasArea()) extents.InsertRange(frame.Along(box));
    }
    if (!extents.IsEmpty()) covered.push_back(std::move(extents));
  }
  if (rows.size() == 2 && AreCharactersApart(contents[0], contents[1], frame)) return false;
  // Only two rows with a printed extent can take turns. Elements without area add nothing, and
  // three or more such rows stay stacked.
  return covered.size() != 2 || !TakeTurns(covered[0], covered[1]);
}

std::vector<RunPlan> BuildRunsFromBands(const std::vector<OverlapGroup>& bands, const ReadingFrame& frame) {
  std::vector<RunPlan> runs, actual_texts;
  for (const OverlapGroup& band : bands) {
    for (RunPlan& run : BuildRunFromBand(band, frame)) {
      (IsActualText(run) ? actual_texts : runs).push_back(std::move(run));
    }
  }
  if (runs.size() > 1) {
    RunPlan united;
    // The second sort leads: plans are ordered by their head, and as sorting is stable, those with
    // the same head keep the order along the line.
    SortRuns(runs, frame, kLineStart);
    SortRuns(runs, frame, kHead);
    if (StandAboveEachOther(runs, frame)) {
      united.rows = std::move(runs);
    } else {
      for (const RunPlan& run : runs) {
        // A whole element is dissolved here: its content mixes with that of the other runs.
        const ElementList content = ContentOf(run);
        united.content.insert(united.content.end(), content.begin(), content.end());
      }
      SortElementsByOrientation(united.content, frame, kLineStart);
    }
    runs.clear();
    runs.push_back(std::move(united));
  }
  // Actual texts take no part in stacking or flattening, and follow the column's other run
  // wherever they stand.
  std::ranges::move(actual_texts, std::back_inserter(runs));
  return runs;
}

}  // namespace

RunPlan PlanRow(ElementList content, const ReadingFrame& frame) {
  RunPlan run{.content = std::move(content)};
  SortElementsByOrientation(run.content, frame, kLineStart);
  if (RunContentMostlyOverlaps(run.content, frame)) run.kind = ContentsKind::kContent;
  return run;
}

std::vector<RunPlan> PlanRuns(ItemList items, const ReadingFrame& frame, LineTraits traits) {
  std::vector<RunPlan> runs;
  // Columns come first, so that stacked text does not draw in what stands beside it. A column
  // yields at most one run besides its actual texts.
  for (OverlapGroup& column : PartitionOverlapGroup(std::move(items), frame, DivideInto::kColumns, traits)) {
    const std::vector<OverlapGroup> bands =
        PartitionOverlapGroup(std::move(column.items), frame, DivideInto::kBands, traits);
    std::ranges::move(BuildRunsFromBands(bands, frame), std::back_inserter(runs));
  }
  return runs;
}

}  // namespace layout
