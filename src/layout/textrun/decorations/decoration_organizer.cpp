/*
 * Sorts the children of a line into runs and candidates for decorations, judges each candidate
 * against the runs, and then cuts, restores and finishes them in three fixed series of steps. The
 * steps share one DecoratedLine and pass results on through its two lists and the attributes of
 * the blocks. What is left among the candidates at the end becomes the decorations of the line.
 * Lines without runs, or that fail the load check, skip all this and stay drawings.
 */
#include "layout/textrun/decorations/decoration_organizer.h"

#include <ranges>
#include <unordered_set>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"
#include "layout/textrun/decorations/lone_decoration.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Breaks the text where decorations begin and end. Each step relies on the cuts before it.
constexpr DecorationStep kCutText[] = {
    ResolveOverlappingRuns,  SplitRunsAtDecorations, SplitRunsAtLinks,
    MoveHiddenTextIntoFills, SplitRunsAroundBlocks,  SplitRunsAtActualText,
};

// Puts drawings together that were taken apart.
constexpr DecorationStep kRestoreDrawings[] = {
    MergeOverlinesWithArrowRuns, MergeBoxesWithEnclosedRuns,           MergeFramesFromStrokes,
    ReleaseStrayLineCandidates,  AbsorbSameColorBlocksIntoBackgrounds,
};

// Makes one decoration of what looks like one, and tells its kind and colour.
constexpr DecorationStep kFinish[] = {
    ShareColorOfOverlappingFills,  GroupFillsByColor,       MergeStackedUnderlines,     PromotePlainStrokes,
    SetDottedUnderlineValues,      SetWavyUnderlineValues,  AssignDecorationColors,     MergeNestedFills,
    DefaultImageCandidatesToPlain, DemoteDashedStrikeLines, DemoteInvisibleDecorations,
};

void Take(std::span<const DecorationStep> steps, DecoratedLine& line) {
  for (const DecorationStep step : steps) step(line);
}

struct SortedChildren {
  StructureList runs;
  StructureList typed_underlines;  // they stand among the candidates, too
};

SortedChildren FindCandidates(DecoratedLine& line) {
  SortedChildren sorted;
  const auto add = [&](const DecorationParts& parts) {
    Append(line.candidates, parts.decorations);
    Append(sorted.runs, parts.runs);
  };
  // A copy, as the loop replaces children of the line while it runs.
  const StructureList children = line.children;
  for (Element* child : children) {
    if (const auto parts = SeparateDecorationBlocks(*child)) {
      add(*parts);
      continue;
    }
    const auto parts = child->IsLeaf() ? std::nullopt : CutTextUnderlines(*child, line);
    if (!parts) {
      sorted.runs.push_back(child);
      continue;
    }
    add(*parts);
    // Noted a second time, so that ReturnCutCandidatesToRuns can find the typed ones among all
    // candidates.
    Append(sorted.typed_underlines, parts->decorations);
    // The cut child gives its place to its pieces, underlines first and then the text.
    StructureList pieces = parts->decorations;
    Append(pieces, parts->runs);
    line.line.Replace(*child, pieces);
  }
  return sorted;
}

// For lines that are hardly text: what has a code is a mark, and all else stays as it is.
void KeepAsDrawing(DecoratedLine& line, bool with_colors) {
  // Each child has one of three ends: an empty one is retired, a mark moves to the decorations of
  // the line, and the others stay where they are.
  std::erase_if(line.children, [&](Element* child) {
    const ElementList content = GetContentElementsDeep(*child);
    if (content.empty()) {
      Retire(*child);
      return true;
    }
    if (with_colors) {
      if (const auto color = GetElementsColor(content, /*test_edges=*/true))
        child->SetAttr(attr::kColor, *color);
    }
    const bool is_mark =
        child->Is(StructureType::kEmphasisMarks) ||
        (child->Is(StructureType::kDecoration) && !HasCode(*child, attr::kDecoration, Decoration::kNone));
    if (is_mark) line.line.decorations.push_back(child);
    return is_mark;
  });
}

void Classify(DecoratedLine& line, StructureList runs) {
  // Sorted before the context takes them over.
  line.Sort(runs);
  DecorationContext context(line, std::move(runs));
  // A later candidate may still look at those before it.
  const StructureList candidates = line.candidates;
  std::unordered_set<const Element*> dropped;
  // Goes from last to first: of A, B and C, C is judged while A and B have no code from this loop
  // yet. Dropped ones are only noted, so that the list stays whole until the loop is done.
  for (Element* element : candidates | std::views::reverse) {
    const Judgement judgement = JudgeCandidate(Candidate(*element, context));
    // Set before the test for kNone, so that a dot leader keeps this attribute even when it is
    // dropped as a decoration.
    if (judgement.is_dot_leader) element->SetAttr(attr::kAltDot, LeaderDots::kPlain);
    if (judgement.code == Decoration::kNone) {
      dropped.insert(element);
      continue;
    }
    if (judgement.color) element->SetAttr(attr::kColor, *judgement.color);
    element->SetAttr(attr::kDecoration, judgement.code);
  }
  std::erase_if(line.candidates, [&](const Element* element) { return dropped.contains(element); });
}

void RecognizeDecorations(LineEdit& edit) {
  edit.ReleaseDecorations();
  DecoratedLine line(edit);
  SortedChildren sorted = FindCandidates(line);
  if (sorted.runs.empty()) return KeepAsDrawing(line, /*with_colors=*/true);
  // Colours are not measured here, which spares rendering or reading all the content of such a
  // line.
  if (!CheckCandidateLoad(sorted.runs, line)) return KeepAsDrawing(line, /*with_colors=*/false);

  if (!line.candidates.empty()) {
    const StructureList marks_of_characters = CollectDecorationsForLines(sorted.runs, line);
    // Has to come before Classify, which takes the runs away from `sorted`.
    ReturnCutCandidatesToRuns(sorted.typed_underlines, sorted.runs, line);
    Classify(line, std::move(sorted.runs));
    // Set after Classify, so that no judgement there can replace this code.
    for (Element* mark : marks_of_characters) mark->SetAttr(attr::kDecoration, Decoration::kSolid);
    Append(line.candidates, marks_of_characters);
    PruneDetachedChildren(line.candidates, line.children);
    line.Sort(line.candidates);
  }
  // Runs without candidates, too; the two series below need some.
  Take(kCutText, line);
  // With no children left there is nothing to decorate. The candidates become plain children
  // without a code, and the swap leaves their list empty, so the steps below are skipped and the
  // line gets no decorations.
  if (line.children.empty()) {
    for (Element* candidate : line.candidates) candidate->RemoveAttr(attr::kDecoration);
    line.children.swap(line.candidates);
  }
  if (!line.candidates.empty()) {
    Take(kRestoreDrawings, line);
    Take(kFinish, line);
  }
  edit.decorations = std::move(line.candidates);
}

}  // namespace

void CJXQDFLR_TextRun_DecorationOrganizer::Process(LineEdit& line) {
  // The full search runs only if the line was not already settled as a lone decoration.
  if (!MarkSingleDecorationContainer(line)) RecognizeDecorations(line);
}

}  // namespace layout
