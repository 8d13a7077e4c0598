#include "layout/processors/detection/step/found_boxes.h"

#include <algorithm>

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

// One kind of thing, and from which score on it counts.
struct LabelRow {
  int label;
  float least_score;
  CandidateKind candidates;
  bool is_widened = false;  // the service's boxes are a little too small
};

constexpr LabelRow kLabels[] = {
    {Box::kRunningHead, 0, CandidateKind::kRunningHeads},
    {Box::kFigure, 0.51499f, CandidateKind::kFigures},
    {Box::kTable, 0, CandidateKind::kTables},
    {Box::kRuledTable, 0, CandidateKind::kTables},
    {Box::kFootnote, 0.42999f, CandidateKind::kFootnotes},
    {Box::kReferences, 0.66599f, CandidateKind::kReferences},
    {Box::kStamp, 0.7199f, CandidateKind::kStamps},
    {Box::kQrCode, 0.7499f, CandidateKind::kBarCodes},
    {Box::kFormula, 0.4599f, CandidateKind::kFormulas, true},
    {Box::kAxisChart, 0.4899f, CandidateKind::kCharts},
    {Box::kFlowChart, 0.4899f, CandidateKind::kCharts},
    {Box::kPieChart, 0.5399f, CandidateKind::kCharts},
    {Box::kChemicalFormula, 0.4999f, CandidateKind::kFormulas},
    {Box::kBarCode, 0.4949f, CandidateKind::kBarCodes, true},
};

bool IsSound(const ModelDetection& found) {
  const float numbers[] = {found.x0, found.y0, found.x1, found.y1, found.score};
  return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); }) &&
         found.x1 - found.x0 >= 1 && found.y1 - found.y0 >= 1;
}

}  // namespace

DetectedBoxes RunDetectionModel(CJXQDF_Detection_Module& service, const PagePicture& picture,
                                const DetectionCandidates& candidates) {
  constexpr size_t kMaxBoxes = 1000;
  constexpr float kWidening = 0.05f;
  DetectedBoxes boxes;
  for (const ModelDetection& found : service.Detect(picture).value_or(std::vector<ModelDetection>())) {
    const auto row = std::ranges::find(kLabels, found.label, &LabelRow::label);
    if (boxes.size() == kMaxBoxes) break;
    if (row == std::end(kLabels) || !IsSound(found) || candidates.Of(row->candidates).empty() ||
        found.score < row->least_score) {
      continue;
    }
    CJXQDFLR_Rect box = picture.ToPage(found);
    if (row->is_widened) box = box.Inflated(kWidening * box.Width(), kWidening * box.Height());
    boxes.push_back({box, found.score, row->label});
  }
  return boxes;
}

void AppendDetections(CJXQDFLR_RecognizeContext& context, const DetectedBoxes& found) {
  std::vector<CJXQDFLR_DetectedBox>& all = GetDetectionItems(context);
  all.insert(all.end(), found.begin(), found.end());
}

}  // namespace layout
