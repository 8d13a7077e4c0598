#pragma once

#include <vector>

#include "pdf/sdk/fwd.h"

namespace pdf {

struct AnnotIteration {
  bool backward = false;
  bool focus_in_place = false;  // else what has the focus comes first
  bool wrap = false;
};

}  // namespace pdf

// The annotations of a page view as they are at present, the topmost first.
class CPDFSDK_AnnotIterator {
 public:
  explicit CPDFSDK_AnnotIterator(const CPDFSDK_ViewPage& view, const pdf::AnnotIteration& options = {})
      : options_(options) {
    Rebuild(view);
  }

  const std::vector<CPDFSDK_Annot*>& GetAnnots() const { return annots_; }
  int Count() const { return static_cast<int>(annots_.size()); }
  void Rebuild(const CPDFSDK_ViewPage& view);

  // A position below 0 starts anew; past the end it becomes -1, with a null annotation.
  CPDFSDK_Annot* Next(int& position) const { return Step(position, !options_.backward); }
  CPDFSDK_Annot* Previous(int& position) const { return Step(position, options_.backward); }
  CPDFSDK_Annot* NextAfter(const CPDFSDK_Annot* annot) const { return StepFrom(annot, !options_.backward); }
  CPDFSDK_Annot* PreviousBefore(const CPDFSDK_Annot* annot) const {
    return StepFrom(annot, options_.backward);
  }

 private:
  CPDFSDK_Annot* Step(int& position, bool forward) const;
  CPDFSDK_Annot* StepFrom(const CPDFSDK_Annot* annot, bool forward) const;

  const pdf::AnnotIteration options_;
  std::vector<CPDFSDK_Annot*> annots_;
};
