/*
 * Turns a detection service's raw answers into boxes on the page, and adds such boxes to the list
 * kept with the context. The number in an answer leads to a row of kLabels, which holds the score
 * to reach in either edition and the kind of candidate to look for. Answers without a row, with
 * unsound numbers or with too low a score are dropped; the rest is mapped to page space.
 */
#include "layout/processors/detection/step/found_boxes.h"

#include <algorithm>

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

// One kind of thing, and from which score on it counts.
struct LabelRow {
  int label;
  PerEdition<float> least_score;
  CandidateKind candidates;
  bool is_widened = false;  // the service's boxes are a little too small
};

// No finite score reaches this, and IsSound lets no other through, so a kind with this limit is
// off in that edition.
constexpr float kNever = HUGE_VALF;

constexpr LabelRow kLabels[] = {
    {Box::kRunningHead, {0, kNever}, CandidateKind::kRunningHeads},
    {Box::kFigure, {0.51499f, kNever}, CandidateKind::kFigures},
    {Box::kTable, {0, kNever}, CandidateKind::kTables},
    {Box::kRuledTable, {0, kNever}, CandidateKind::kTables},
    {Box::kFootnote, {0.42999f, kNever}, CandidateKind::kFootnotes},
    {Box::kReferences, {0.66599f, kNever}, CandidateKind::kReferences},
    {Box::kStamp, {0.7199f, 0.7999f}, CandidateKind::kStamps},
    {Box::kQrCode, {0.7499f, 0.7499f}, CandidateKind::kBarCodes},
    {Box::kFormula, {0.4599f, 0.4599f}, CandidateKind::kFormulas, true},
    {Box::kAxisChart, {0.4899f, 0.4899f}, CandidateKind::kCharts},
    {Box::kFlowChart, {0.4899f, 0.4899f}, CandidateKind::kCharts},
    {Box::kPieChart, {0.5399f, 0.6999f}, CandidateKind::kCharts},
    {Box::kChemicalFormula, {0.4999f, 0.4999f}, CandidateKind::kFormulas},
    {Box::kBarCode, {0.4949f, 0.4999f}, CandidateKind::kBarCodes, true},
};

// Services for the lite edition number what they know from 0 on, in this order.
constexpr int kLiteLabels[] = {Box::kStamp,     Box::kQrCode,   Box::kFormula,         Box::kAxisChart,
                               Box::kFlowChart, Box::kPieChart, Box::kChemicalFormula, Box::kBarCode};

// In the lite edition the number is a position in kLiteLabels, so 2 becomes Box::kFormula before
// the rows are searched. Null stands for a number without a row.
const LabelRow* FindLabel(int number, Edition edition) {
  if (edition == Edition::Lite) {
    if (number < 0 || number >= static_cast<int>(std::size(kLiteLabels))) return nullptr;
    number = kLiteLabels[number];
  }
  const auto row = std::ranges::find(kLabels, number, &LabelRow::label);
  return row == std::end(kLabels) ? nullptr : row;
}

bool IsSound(const ModelDetection& found) {
  const float numbers[] = {found.x0, found.y0, found.x1, found.y1, found.score};
  // Measured before the box goes to the page, so 1 is in the service's units. A box with swapped
  // corners has a negative size and fails too.
  return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); }) &&
         found.x1 - found.x0 >= 1 && found.y1 - found.y0 >= 1;
}

}  // namespace

DetectedBoxes RunDetectionModel(CJXQDF_Detection_Module& service, const PagePicture& picture,
                                const DetectionCandidates& candidates, Edition edition) {
  constexpr Editions kNeedsCandidates = kFullOnly;
  constexpr size_t kMaxBoxes = 1000;
  constexpr float kWidening = 0.05f;
  DetectedBoxes boxes;
  for (const ModelDetection& found : service.Detect(picture).value_or(std::vector<ModelDetection>())) {
    const LabelRow* row = FindLabel(found.label, edition);
    // The limit counts what was kept, and it favours the first in the service's order, not the
    // best.
    if (boxes.size() == kMaxBoxes) break;
    if (!row || !IsSound(found) || found.score < row->least_score[edition] ||
        (kNeedsCandidates[edition] && candidates.Of(row->candidates).empty())) {
      continue;
    }
    CJXQDFLR_Rect box = picture.ToPage(found);
    // A formula 200 wide and 40 high on the page is inflated by 10 and 2.
    if (row->is_widened) box = box.Inflated(kWidening * box.Width(), kWidening * box.Height());
    // The row's label, since found.label is just a position in the lite edition.
    boxes.push_back({box, found.score, row->label});
  }
  return boxes;
}

void AppendDetections(CJXQDFLR_RecognizeContext& context, const DetectedBoxes& found) {
  std::vector<CJXQDFLR_DetectedBox>& all = GetDetectionItems(context);
  all.insert(all.end(), found.begin(), found.end());
}

}  // namespace layout
