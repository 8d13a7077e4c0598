#pragma once

#include <vector>

#include "layout/basics/geometry.h"
#include "layout/framework/fwd.h"

namespace layout {

// A region of the page that a detection service names.
struct CJXQDFLR_DetectedBox {
  // Its labels, as services for the full edition number them. Those for the lite edition count from 0 on:
  // stamp, QR code, formula, axis chart, flow chart, pie chart, chemical formula, bar code.
  enum Label : int {
    kRunningHead = 2,
    kFigure = 3,
    kTable = 5,
    kRuledTable = 6,
    kFootnote = 9,
    kReferences = 10,
    kStamp = 11,
    kQrCode = 12,
    kFormula = 13,
    kAxisChart = 14,
    kFlowChart = 15,
    kPieChart = 16,
    kChemicalFormula = 17,
    kBarCode = 18,
  };

  CJXQDFLR_Rect rect;
  float confidence = 0;
  int label = 0;
};

// Returns what the service has found on the page; empty without one.
std::vector<CJXQDFLR_DetectedBox>& GetDetectionItems(CJXQDFLR_RecognizeContext& context);

// A detected box for which several rules compete. A shared claim can still be turned into an exclusive one.
class CJXQDFLR_ClaimableBox : public CJXQDFLR_DetectedBox {
 public:
  explicit CJXQDFLR_ClaimableBox(const CJXQDFLR_DetectedBox& box) : CJXQDFLR_DetectedBox(box) {}

  bool IsClaimed() const { return claim_ != Ownership::kUnclaimed; }
  bool IsSharedClaim() const { return claim_ == Ownership::kShared; }
  // Returns false when a claim at least as strong has been made.
  bool Claim(bool shared) {
    const Ownership wanted = shared ? Ownership::kShared : Ownership::kExclusive;
    if (wanted <= claim_) return false;
    claim_ = wanted;
    return true;
  }

 private:
  enum class Ownership : uint8_t { kUnclaimed, kShared, kExclusive };
  Ownership claim_ = Ownership::kUnclaimed;
};

}  // namespace layout
