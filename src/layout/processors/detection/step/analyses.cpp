#include "layout/processors/detection/step/analyses.h"

#include <algorithm>

#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "layout/processors/detection/notes/notes.h"

namespace layout {
namespace {

constexpr size_t kNoCap = SIZE_MAX, kNoAnalysis = 0;

struct Analysis {
  CandidateKind kind;
  ElementList (*collect)(AnalysedPage&);
  PerEdition<size_t> cap;  // with more, the page has none
  bool in_reduced_analysis;
  bool is_graphic;  // else mainly text
};

constexpr Analysis kAnalyses[] = {
    {CandidateKind::kStamps, CollectStampCandidates, {2300, 1350}, false, true},
    {CandidateKind::kFormulas, CollectFormulaCandidates, {8000, 3000}, true, true},
    {CandidateKind::kCharts, CollectChartCandidates, {1650, 1650}, true, true},
    {CandidateKind::kBarCodes, CollectBarCodeCandidates, {kNoCap, kNoAnalysis}, true, true},
    {CandidateKind::kFootnotes, CollectFootnoteCandidates, {2700, kNoAnalysis}, false, false},
    {CandidateKind::kTables, CollectTableCandidates, {3300, kNoAnalysis}, false, false},
    {CandidateKind::kReferences, CollectReferenceCandidates, {kNoCap, kNoAnalysis}, false, false},
    {CandidateKind::kFigures, CollectFigureCandidates, {8000, kNoAnalysis}, true, false},
    {CandidateKind::kRunningHeads, CollectRunningHeadCandidates, {2000, kNoAnalysis}, true, false},
};

// Pages with more elements are not filled up: the caps have emptied lists for a reason.
constexpr size_t kMaxToFillUp = 8000;

// ---- The detection level. Any other but 0 counts as the first in the lite edition, and finds nothing in the
// full one.

constexpr int kEverythingIsCandidate = 1, kAnalyse = 2;

}  // namespace

Analyses RunAnalyses(AnalysedPage& page) {
  Analyses result;
  DetectionCandidates& found = result.candidates;
  const Edition edition = page.context.edition();
  const int level = page.context.options.detection_model;
  const auto applies = [&](const Analysis& analysis) {
    return analysis.cap[edition] != kNoAnalysis &&
           (analysis.in_reduced_analysis || !page.context.options.reduced_analysis);
  };
  const bool takes_all = level == kEverythingIsCandidate || (edition == Edition::Lite && level != kAnalyse);

  DetectionCandidates::Set graphics, texts;
  for (const Analysis& analysis : kAnalyses) {
    if (!applies(analysis) || (!takes_all && level != kAnalyse)) continue;
    const ElementList candidates = takes_all ? page.elements : analysis.collect(page);
    if (!takes_all && candidates.size() > analysis.cap[edition]) continue;
    found.Add(analysis.kind, candidates);
    (analysis.is_graphic ? graphics : texts).insert(candidates.begin(), candidates.end());
  }

  constexpr PerEdition<float> kSideOfAnalysed{.full = 447.999f, .lite = 415.999f};
  float side = level == kAnalyse ? kSideOfAnalysed[edition] : 1535.999f;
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
  // Without an analysis of its own, a code may consist of all that was found.
  if (edition == Edition::Lite) found.Add(CandidateKind::kBarCodes, found.Pictured(page));
  result.picture = {.longest_side = side, .keeps_scale = page.has_small_signs, .closes_blanks = !takes_all};
  return result;
}

}  // namespace layout
