#include "layout/processors/detection/step/analyses.h"

#include <algorithm>

#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "layout/processors/detection/notes/notes.h"

namespace layout {
namespace {

constexpr size_t kNoCap = SIZE_MAX;

struct Analysis {
  CandidateKind kind;
  ElementList (*collect)(AnalysedPage&);
  size_t cap;  // with more, the page has none
  bool in_reduced_analysis;
  bool is_graphic;  // else mainly text
};

constexpr Analysis kAnalyses[] = {
    {CandidateKind::kStamps, CollectStampCandidates, 2300, false, true},
    {CandidateKind::kFormulas, CollectFormulaCandidates, 8000, true, true},
    {CandidateKind::kCharts, CollectChartCandidates, 1650, true, true},
    {CandidateKind::kBarCodes, CollectBarCodeCandidates, kNoCap, true, true},
    {CandidateKind::kFootnotes, CollectFootnoteCandidates, 2700, false, false},
    {CandidateKind::kTables, CollectTableCandidates, 3300, false, false},
    {CandidateKind::kReferences, CollectReferenceCandidates, kNoCap, false, false},
    {CandidateKind::kFigures, CollectFigureCandidates, 8000, true, false},
    {CandidateKind::kRunningHeads, CollectRunningHeadCandidates, 2000, true, false},
};

// Pages with more elements are not filled up: the caps have emptied lists for a reason.
constexpr size_t kMaxToFillUp = 8000;

// ---- The detection level

constexpr int kEverythingIsCandidate = 1, kAnalyse = 2;

}  // namespace

Analyses RunAnalyses(AnalysedPage& page) {
  Analyses result;
  DetectionCandidates& found = result.candidates;
  const int level = page.context.options.detection_model;
  const auto applies = [&](const Analysis& analysis) {
    return analysis.in_reduced_analysis || !page.context.options.reduced_analysis;
  };
  const bool takes_all = level == kEverythingIsCandidate;

  DetectionCandidates::Set graphics, texts;
  for (const Analysis& analysis : kAnalyses) {
    if (!applies(analysis) || (!takes_all && level != kAnalyse)) continue;
    const ElementList candidates = takes_all ? page.elements : analysis.collect(page);
    if (!takes_all && candidates.size() > analysis.cap) continue;
    found.Add(analysis.kind, candidates);
    (analysis.is_graphic ? graphics : texts).insert(candidates.begin(), candidates.end());
  }

  float side = level == kAnalyse ? 447.999f : 1535.999f;
  if (!texts.empty()) {
    side = 639.999f;
    if (!graphics.empty()) texts.insert(graphics.begin(), graphics.end());
  }
  const size_t count = page.elements.size();
  if (count <= kMaxToFillUp && (count == graphics.size() || count == texts.size())) {
    for (const Analysis& analysis : kAnalyses) {
      if (applies(analysis)) found.Add(analysis.kind, page.elements);
    }
  }
  result.picture = {.longest_side = side,
                    .keeps_scale = page.has_small_signs,
                    .closes_blanks = level != kEverythingIsCandidate};
  return result;
}

}  // namespace layout
