/*
 * Chooses the glyphs by which a font or a page is judged, and has them read while choosing. Take
 * walks a list from the front and keeps what has font text and a usable reading; the sorting or
 * shuffling before it decides which glyphs it meets first. Both reorder the list in place, so each
 * step goes on with what the last one left over.
 */
#include "layout/input/glyph_ocr/ocr_samples.h"

#include <algorithm>

namespace layout {
namespace {

using Candidate = CJXQDFLR_OcrCandidate;
using Rest = std::span<Candidate*>;

void SortByFrequency(Rest candidates) {
  std::ranges::stable_sort(candidates, std::greater(), &Candidate::occurrences);
}

Rest Shuffled(Rest candidates) {
  size_t step = 271828;
  while (step < candidates.size()) step *= 2;
  // The swaps depend on the size alone, so equal lists are shuffled alike. For three entries
  // 271828 leaves remainders of 1, 0 and 0, which turns a, b, c into b, a, c.
  for (size_t i = 0; i < candidates.size(); ++i) {
    std::swap(candidates[i], candidates[i + step % (candidates.size() - i)]);
  }
  return candidates;
}

// Fills the sample up to `size` from the front, and returns those that were not looked at.
Rest Take(Rest candidates, size_t size, CandidateList& sample, CJXQDFLR_FontUtils& fonts) {
  // `size` is the length to reach, not a number to add. A glyph that fails is passed over, but
  // counts as looked at.
  for (; sample.size() < size && !candidates.empty(); candidates = candidates.subspan(1)) {
    Candidate* const next = candidates.front();
    if (!next->font_text.empty() && next->EnsureOcr(fonts)) sample.push_back(next);
  }
  return candidates;
}

Rest TakeFrequentThenAny(Rest candidates, size_t size, CandidateList& sample, CJXQDFLR_FontUtils& fonts) {
  SortByFrequency(candidates);
  return Take(Shuffled(Take(candidates, size / 2, sample, fonts)), size, sample, fonts);
}

int64_t Weight(CandidateSpan candidates) {
  int64_t weight = 0;
  for (const Candidate* candidate : candidates) weight += candidate->occurrences;
  return weight;
}

}  // namespace

CandidateList SampleCandidates(CandidateList candidates, CJXQDFLR_FontUtils& fonts) {
  constexpr size_t kTooLarge = 50;
  CandidateList sample;
  const Rest rest = TakeFrequentThenAny(candidates, std::min(kFullSample, candidates.size()), sample, fonts);

  // Where the model could read none, its failures are the sample.
  const bool all_failed = sample.empty();
  const size_t taken = sample.size();
  for (Candidate* candidate : all_failed ? Rest(candidates) : rest) {
    if (!candidate->font_text.empty() && !candidate->ocr_text.empty()) sample.push_back(candidate);
  }
  // Ten taken and 39 read before stay as 49; with 40 of those the sample is cut back to the ten.
  if (!all_failed && sample.size() >= kTooLarge) sample.resize(taken);
  return sample;
}

CandidateList SamplePageCandidates(CandidateList all, CJXQDFLR_FontUtils& fonts) {
  constexpr size_t kQuota = 15, kFrequentInMixedSample = 10;
  constexpr int kMaxOccurrencesOfRare = 5;
  constexpr double kMostOfPage = 0.7, kMuchOfPage = 0.4;

  CandidateList frequent = all;
  std::erase_if(frequent, [](const Candidate* c) { return c->occurrences <= kMaxOccurrencesOfRare; });
  const auto frequent_make_up = [&](double share) {
    return Weight(frequent) >= static_cast<int64_t>(share * Weight(all));
  };

  CandidateList sample;
  size_t size = std::min(kQuota, all.size());
  if (frequent_make_up(kMostOfPage)) {
    size = std::min(kQuota, frequent.size());
    TakeFrequentThenAny(frequent, size, sample, fonts);
  } else if (frequent_make_up(kMuchOfPage)) {
    const size_t first = std::min(kFrequentInMixedSample, frequent.size());
    const size_t second = std::min(kQuota - kFrequentInMixedSample, all.size() - frequent.size());
    size = first + second;
    SortByFrequency(frequent);
    Take(Shuffled(frequent), first, sample, fonts);
    // Counts on from what the first part really gave, so its shortfall is not made up here.
    Take(Shuffled(Rest(all).subspan(frequent.size())), sample.size() + second, sample, fonts);
  } else {
    Take(Shuffled(all), size, sample, fonts);
  }
  if (!sample.empty()) return sample;

  // No glyph that was tried gave a reading, so now those without font text get a turn too, up to
  // the first failure.
  for (Candidate* candidate : all) {
    if (sample.size() == size || !candidate->EnsureOcr(fonts)) break;
    sample.push_back(candidate);
  }
  return sample;
}

}  // namespace layout
