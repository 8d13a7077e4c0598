#pragma once

// Which elements an object of a kind may own, as the analyses of the page find out before a detection service
// is asked. Each analysis is a function
//
//   ElementList CollectStampCandidates(AnalysedPage& page);
//
// with a row in step/analyses.cpp. None may change the elements.

#include <array>
#include <unordered_set>

#include "layout/elements/element_access.h"

namespace layout {

enum class CandidateKind : uint8_t {
  kStamps,
  kFormulas,
  kCharts,
  kBarCodes,
  kFootnotes,
  kTables,
  kReferences,
  kFigures,
  kRunningHeads,
};
inline constexpr size_t kCandidateKinds = 9;

// What the analyses look at, and what some of them note for later.
struct AnalysedPage {
  explicit AnalysedPage(CJXQDFLR_RecognizeContext& context) : context(context), box(context.GetPageRect()) {}

  // Finds them among all elements, once.
  std::span<const CJXQDFLR_Rect> RuledFrames();

  CJXQDFLR_RecognizeContext& context;
  const CJXQDFLR_Rect box;
  ElementList elements;  // with text cut into characters
  bool has_small_signs = false;
  CJXQDFLR_Rect reference_heading;  // null without one

 private:
  std::optional<std::vector<CJXQDFLR_Rect>> ruled_frames_;
};

class DetectionCandidates {
 public:
  using Set = std::unordered_set<const CJXQDFLR_ContentElement*>;

  const Set& Of(CandidateKind kind) const { return sets_[static_cast<size_t>(kind)]; }
  bool IsEmpty() const;
  // Returns elements of any kind, in the order of the page.
  ElementList Pictured(const AnalysedPage& page) const;

  void Add(CandidateKind kind, ElementSpan elements) {
    sets_[static_cast<size_t>(kind)].insert(elements.begin(), elements.end());
  }

 private:
  std::array<Set, kCandidateKinds> sets_;
};

}  // namespace layout
