/*
 * Chooses from the boxes of a detection service those that a region may use as tables. The page's
 * boxes are filtered by label and confidence and kept with the job. A region then turns them into
 * its reading frame, takes those whose centre lies within its reach and drops those that its own
 * text shows to be something else. Refusals are marked in the page's list, which the regions
 * share, while the accepted boxes are kept with the region, so the order in which regions ask can
 * matter.
 */
#include "layout/columnsplit/tables/detected/candidate_boxes.h"

#include <algorithm>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/tables/detected/box_checks.h"
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/framework/detected_box.h"

namespace layout::ColumnSplit {
namespace {

using DetectedBox = CJXQDFLR_DetectedBox;

// A table that only its text shows is often mistaken; one with rules or shading hardly ever.
constexpr float kLeastConfidence = 0.56f;

struct DetectedTableBox {
  DetectedBox found;
  bool is_rejected = false;
};

// Of the whole page.
struct DetectedTableBoxes {
  std::vector<DetectedTableBox> boxes;
};

std::vector<DetectedTableBox>& GetDetectedTableBoxes(CJXQDFLR_RecognizeContext& job) {
  std::vector<DetectedTableBox>& boxes = job.PerJob<DetectedTableBoxes>().boxes;
  // Once it has entries the list is not built again: the marks of refusal live in it, and
  // GetAcceptedTableBoxes holds a reference to it while nested calls may come in.
  if (!boxes.empty()) return boxes;
  for (const DetectedBox& found : GetDetectionItems(job)) {
    if (found.label == DetectedBox::kRuledTable ||
        (found.label == DetectedBox::kTable && found.confidence > kLeastConfidence)) {
      boxes.push_back({found});
    }
  }
  return boxes;
}

struct AcceptedTableBoxes {
  bool are_known = false;  // while they are looked for there are none: rules ask for them in circles
  std::vector<TableBox> boxes;
};

// A box may reach over the foot of a group on the page, since what ends there was cut off before.
CJXQDFLR_Rect ReachOf(const ColumnContext& region) {
  CJXQDFLR_Rect reach = region.box;
  const CJXQDFLR_StructureElement* owner = region.region.GetOwner();
  if (region.region.Is(StructureType::kGroup) && owner && owner->Is(StructureType::kRoot)) {
    // With a unit of 6 the foot moves down by 12; from a unit of 8 on it stays at 16.
    reach.bottom -= std::min(2 * GetContextMinUnit(region), 16.0f);
  }
  return reach;
}

bool HoldsSomethingElse(const ColumnContext& region, const TableBox& found) {
  // A box that fails here, or from which no table can be built, is not refused: it stays among the
  // accepted ones.
  if (!IsBLTBRectAccepted(region, found.box)) return false;
  std::optional<TextTable> table = BuildBorderlessTable(region, Along(found.box, Axis::Y));
  if (!table) return false;
  table->kind = found.kind;
  return RejectBox(region, *table);
}

}  // namespace

std::span<const TableBox> GetAcceptedTableBoxes(const ColumnContext& context) {
  std::vector<DetectedTableBox>& candidates = GetDetectedTableBoxes(context.job());
  if (candidates.empty()) return {};
  const ColumnContext* region = LookupColumnContext(&GetRegionAnchor(context));
  // The boxes are returned in the frame of this region, so it must read in the same direction as
  // the caller's.
  if (!region || IsContextHorizontal(*region) != IsContextHorizontal(context)) return {};
  auto& accepted = region->Keep<AcceptedTableBoxes>();
  if (accepted.are_known) return accepted.boxes;

  accepted.are_known = true;
  std::vector<TableBox> boxes;
  const CJXQDFLR_Rect reach = ReachOf(*region);
  for (DetectedTableBox& candidate : candidates) {
    if (candidate.is_rejected || candidate.found.rect.IsInvalid()) continue;
    const TableBox box{region->frame.Turn(candidate.found.rect), candidate.found.label == DetectedBox::kTable
                                                                     ? TextTable::Kind::kDetectedUnsure
                                                                     : TextTable::Kind::kDetected};
    if (!reach.ContainsPoint(box.box.Center())) continue;
    candidate.is_rejected = HoldsSomethingElse(*region, box);
    if (!candidate.is_rejected) boxes.push_back(box);
  }
  // Stored after the last candidate is judged, so a nested call during the loop gets an empty list
  // and not half of one.
  accepted.boxes = std::move(boxes);
  return accepted.boxes;
}

}  // namespace layout::ColumnSplit
