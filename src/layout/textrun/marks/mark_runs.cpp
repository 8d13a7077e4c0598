/*
 * Turns groups of marks into single marks for the passes that regroup a line. ClusterMarkRuns
 * first parts each group into runs by distance and kind, then MergeRunsIntoGroups replaces each
 * run of several with one new leaf and fills in missing colours. Process, which works on the whole
 * line, starts two of those passes in a fixed order.
 */
#include "layout/textrun/marks/mark_runs.h"

#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/marks/artifact_organizer.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

Element& MergeRun(const LineEdit& line, const StructureList& run) {
  ElementList content;
  for (Element* mark : run) {
    const ElementList part = TakeContentElements(*mark);
    content.insert(content.end(), part.begin(), part.end());
    Retire(*mark);
  }
  SortElementsByOrientation(content, line.frame, kLineStart);
  // The result is a decoration even if the run held figures. Its kind of contents and its
  // attributes come from the first mark, which is still read here after it was retired.
  Element& merged = NewLeaf(line.context(), StructureType::kDecoration, std::move(content),
                            run.front()->GetContentsKind(), line.element.GetOrientation());
  merged.CopyAttrsFrom(*run.front());
  return merged;
}

}  // namespace

MarkGroups ClusterMarkRuns(const LineEdit& line, const MarkGroups& groups, float distance) {
  MarkGroups runs;
  for (const StructureList& group : groups) {
    CJXQDFLR_RangeList clusters;
    for (const Element* mark : group) clusters.InsertRange(TurnedBox(line, *mark).Horizontal());
    clusters.MergeCloserThan(distance);
    // A mark without extent stands by itself.
    MarkGroups in_cluster(clusters.Count());
    for (Element* mark : group) {
      const int cluster = clusters.FindContainingRange(TurnedBox(line, *mark).Horizontal());
      if (cluster < 0) {
        runs.push_back({mark});
      } else {
        in_cluster[cluster].push_back(mark);
      }
    }
    for (const StructureList& marks : in_cluster) {
      for (size_t i = 0; i < marks.size(); ++i) {
        // Only neighbours in the list are compared, so leader, rule, leader in one cluster gives
        // three runs.
        if (i == 0 || IsDottedLeader(*marks[i]) != IsDottedLeader(*marks[i - 1])) runs.emplace_back();
        runs.back().push_back(marks[i]);
      }
    }
  }
  return runs;
}

StructureList MergeRunsIntoGroups(const LineEdit& line, const MarkGroups& runs) {
  // This comes before any mark is touched, so a caller can go on with its own list.
  if (std::ranges::none_of(runs, [](const StructureList& run) { return run.size() > 1; })) return {};
  StructureList merged;
  for (const StructureList& run : runs) {
    if (run.empty()) continue;
    Element& mark = run.size() > 1 ? MergeRun(line, run) : *run.front();
    const ElementList content = GetContentElementsDeep(mark);
    if (content.empty()) {
      Retire(mark);
      continue;
    }
    merged.push_back(&mark);
    // A merged mark has the attributes of its first one, so that colour wins over the colour of
    // the elements.
    if (mark.HasAttr(attr::kColor)) continue;
    if (const auto color = GetElementsColor(content, /*test_edges=*/false))
      mark.SetAttr(attr::kColor, *color);
  }
  return merged;
}

// Callers use this as the distance at which marks part, so it grows with the text: at a height of
// 12, strokes less than 6 apart can join.
float HalfOfTallest(const LineEdit& line, const StructureList& children) {
  CJXQDFLR_RangeList bands;
  for (const Element* child : children) bands.InsertRange(TurnedBox(line, *child).Vertical());
  return 0.5f * bands.ExtremeLength(Extreme::kLargest);
}

void CJXQDFLR_TextRun_ArtifactOrganizer::Process(LineEdit& line) {
  // Pieces of one object must come together first. In the other order this step would pull them
  // out of the underlines just merged.
  RegroupSharedPageObjects(line);
  RegroupOverUnderMarks(line);
}

}  // namespace layout
