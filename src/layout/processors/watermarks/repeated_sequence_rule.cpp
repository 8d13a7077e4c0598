// A logo or a word of a few mixed objects, painted again and again over the page.

#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {
namespace {

// The first objects of a page are often a background or a header.
constexpr size_t kFirstIndex = 5;
constexpr size_t kShortestPeriod = 2, kLongestPeriod = 5;
constexpr size_t kFewestRepeats = 5;

struct RepeatedRun {
  size_t start, period, count;
};

class SequenceFinder {
 public:
  explicit SequenceFinder(ElementSpan elements) : elements_(elements) {}

  std::optional<ElementSpan> Find() const {
    const std::optional<size_t> period = FindPeriod();
    if (!period || IsOfOneKind(*period)) return std::nullopt;
    const std::optional<size_t> repeats = CountRepeats(*period);
    if (!repeats || *repeats < kFewestRepeats) return std::nullopt;
    const std::optional<RepeatedRun> run = Align({kFirstIndex, *period, *repeats});
    if (!run || run->start + run->count * run->period > elements_.size() || !HasEvenCopies(*run))
      return std::nullopt;
    return elements_.subspan(run->start, run->count * run->period);
  }

 private:
  bool Repeats(size_t index, size_t period) const {
    return index + period < elements_.size() &&
           ElementsLookAlike(*elements_[index], *elements_[index + period]);
  }

  std::optional<size_t> FindPeriod() const {
    for (size_t i = kFirstIndex; i < elements_.size(); ++i) {
      const CJXQDFLR_Rect box = BoxOf(*elements_[i]);
      if (box.IsDotLike() || box.IsRuleLike()) return std::nullopt;
      for (size_t period = kShortestPeriod; period <= kLongestPeriod; ++period) {
        if (Repeats(i, period)) return period;
      }
    }
    return std::nullopt;
  }

  // Letters of a text repeat too.
  bool IsOfOneKind(size_t period) const {
    if (kFirstIndex + period > elements_.size()) return true;
    const ElementSpan copy = elements_.subspan(kFirstIndex, period);
    return std::ranges::all_of(
        copy, [&](const auto* element) { return element->GetKind() == copy.front()->GetKind(); });
  }

  // Nothing when the run does not end before the list does.
  std::optional<size_t> CountRepeats(size_t period) const {
    size_t index = kFirstIndex;
    while (Repeats(index, period)) ++index;
    return index + period < elements_.size() ? std::optional((index - kFirstIndex) / period) : std::nullopt;
  }

  bool HangsTogether(size_t start, size_t period) const {
    return MergeNearbyElements(elements_.subspan(start, period)).size() == 1;
  }
  bool CopyRepeats(size_t start, size_t period) const {
    for (size_t i = start; i < start + period; ++i) {
      if (!Repeats(i, period)) return false;
    }
    return true;
  }

  // Moves the start to where a copy hangs together, and takes in the copies before and behind the run.
  std::optional<RepeatedRun> Align(RepeatedRun run) const {
    const size_t period = run.period;
    const size_t end_of_attempts = run.start + period;
    while (run.start < end_of_attempts && run.start + period <= elements_.size() &&
           !HangsTogether(run.start, period))
      ++run.start;
    if (run.start == end_of_attempts || run.start + period > elements_.size()) return std::nullopt;

    while (run.start >= period && CopyRepeats(run.start - period, period) &&
           HangsTogether(run.start - period, period)) {
      run.start -= period;
      ++run.count;
    }
    const size_t next = run.start + run.count * period;
    if (next + period <= elements_.size() && CopyRepeats(next - period, period) &&
        HangsTogether(next, period))
      ++run.count;
    return run;
  }

  bool HasEvenCopies(const RepeatedRun& run) const {
    const auto is_even = [](float size, float reference) {
      return size >= 0.9f * reference && size <= 1.1f * reference;
    };
    const CJXQDFLR_Rect first = BoxOf(elements_.subspan(run.start, run.period));
    for (size_t copy = 1; copy < run.count; ++copy) {
      const CJXQDFLR_Rect box = BoxOf(elements_.subspan(run.start + copy * run.period, run.period));
      if (!is_even(box.Area(), first.Area()) || !is_even(box.Width(), first.Width()) ||
          !is_even(box.Height(), first.Height()))
        return false;
    }
    return true;
  }

  ElementSpan elements_;
};

}  // namespace

bool RecognizeRepeatedSequenceWatermark(ExaminedLeaf& leaf) {
  constexpr float kShareOfPage = 0.5f;
  const std::optional<ElementSpan> found = SequenceFinder(leaf.painted).Find();
  if (!found) return false;
  const CJXQDFLR_Rect box = BoxOf(*found);
  if (kShareOfPage * leaf.page.Area() > box.Area() || kShareOfPage * leaf.page.Width() > box.Width() ||
      kShareOfPage * leaf.page.Height() > box.Height())
    return false;
  MarkWatermark(leaf.element, {ElementList(found->begin(), found->end())});
  return true;
}

}  // namespace layout
