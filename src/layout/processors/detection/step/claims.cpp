/*
 * Hands the boxes of a detection to the collectors that gather page content for them. The edition
 * picks a table of rules, and its rules run in table order over one leaf. Each rule picks the
 * boxes with its labels, merges nested ones unless it opts out, and calls its collector with the
 * candidates of its kind. All collectors draw on the same loose content, so the order of a table
 * decides who gets contested elements.
 */
#include "layout/processors/detection/step/claims.h"

#include <algorithm>

#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "layout/processors/detection/notes/notes.h"

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

struct ClaimRule {
  // A rule for a single label has 0 in the second slot.
  int labels[2];
  CandidateKind candidates;
  void (*collect)(Claim&);
  // Off for chemical formulas in both tables: their boxes reach the collector unmerged.
  bool unites_nested_boxes = true;
};

// What one rule takes the next ones do not see.
constexpr ClaimRule kFullRules[] = {
    {{Box::kStamp, 0}, CandidateKind::kStamps, CollectStampsAndCodes},
    {{Box::kQrCode, Box::kBarCode}, CandidateKind::kBarCodes, CollectStampsAndCodes},
    {{Box::kFlowChart, 0}, CandidateKind::kCharts, CollectFlowCharts},
    {{Box::kAxisChart, 0}, CandidateKind::kCharts, CollectAxisCharts},
    {{Box::kPieChart, 0}, CandidateKind::kCharts, CollectPieCharts},
    {{Box::kChemicalFormula, 0}, CandidateKind::kFormulas, CollectChemicalFormulas, false},
    {{Box::kFormula, 0}, CandidateKind::kFormulas, CollectFormulas},
    {{Box::kFootnote, 0}, CandidateKind::kFootnotes, CollectFootnotes},
    {{Box::kReferences, 0}, CandidateKind::kReferences, CollectReferences},
    {{Box::kFigure, 0}, CandidateKind::kFigures, CollectFigures},
};

// Here formulas come before charts, and plain formulas before chemical ones, the reverse of the
// full table. With no rule for figures, footnotes or references, boxes of those kinds are passed
// over.
constexpr ClaimRule kLiteRules[] = {
    {{Box::kStamp, 0}, CandidateKind::kStamps, CollectStampsAndCodes},
    {{Box::kQrCode, Box::kBarCode}, CandidateKind::kBarCodes, CollectStampsAndCodes},
    {{Box::kFormula, 0}, CandidateKind::kFormulas, CollectFormulas},
    {{Box::kChemicalFormula, 0}, CandidateKind::kFormulas, CollectChemicalFormulas, false},
    {{Box::kFlowChart, 0}, CandidateKind::kCharts, CollectFlowCharts},
    {{Box::kAxisChart, 0}, CandidateKind::kCharts, CollectAxisCharts},
    {{Box::kPieChart, 0}, CandidateKind::kCharts, CollectPieCharts},
};

constexpr PerEdition<std::span<const ClaimRule>> kRules{.full = kFullRules, .lite = kLiteRules};

bool OutranksFigures(int label) {
  constexpr int kLabels[] = {Box::kStamp,     Box::kQrCode,    Box::kBarCode,
                             Box::kAxisChart, Box::kFlowChart, Box::kPieChart};
  return std::ranges::find(kLabels, label) != std::end(kLabels);
}

// A figure that nearly holds one of those, or lies in it, is no figure of its own.
bool IsOutranked(const Box& figure, const DetectedBoxes& found) {
  // Goes by labels and rectangles alone, so a figure is dropped even if the other box then
  // collects nothing. Formulas do not count: a figure around one stays.
  return std::ranges::any_of(found, [&](const Box& other) {
    return OutranksFigures(other.label) && (figure.rect.NearlyContains(other.rect, kNearlyAll) ||
                                            other.rect.NearlyContains(figure.rect, kNearlyAll));
  });
}

}  // namespace

void CollectDetectedElements(DetectedLeaf& leaf, const DetectedBoxes& found,
                             const DetectionCandidates& candidates, const AnalysedPage& page) {
  for (const ClaimRule& rule : kRules[page.context.edition()]) {
    DetectedBoxes boxes;
    std::ranges::copy_if(found, std::back_inserter(boxes), [&](const Box& box) {
      return std::ranges::find(rule.labels, box.label) != std::end(rule.labels) &&
             !(box.label == Box::kFigure && IsOutranked(box, found));
    });
    // Asked anew for each rule, as earlier ones may have used up the leaf.
    if (boxes.empty() || leaf.loose.empty()) continue;
    if (rule.unites_nested_boxes) MergeNestedDetections(boxes);
    Claim claim{leaf, std::move(boxes), candidates.Of(rule.candidates), candidates, page};
    rule.collect(claim);
  }
}

}  // namespace layout
