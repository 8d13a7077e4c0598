/*
 * Decides whether a model is asked about two texts at all, cuts them down to the clauses that
 * meet, and passes on no answer outside its range. Whatever stands in the way of an answer ends in
 * an empty optional, so callers have one thing to check.
 */
#include "layout/input/text_similarity.h"

#include <algorithm>

#include "base/ascii.h"
#include "layout/framework/model_modules.h"

namespace layout {

bool MostlyLatinLetters(std::u16string_view a, std::u16string_view b) {
  constexpr size_t kFewLetters = 8;
  constexpr double kSmallShare = 0.3;
  if (a.empty() || b.empty()) return false;
  const size_t letters =
      std::ranges::count_if(a, base::IsAsciiLetter) + std::ranges::count_if(b, base::IsAsciiLetter);
  // Nine letters are enough at any length. Below that the share decides: 4 in 12 characters pass,
  // 3 in 10 do not.
  return letters > kFewLetters || static_cast<double>(letters) / (a.size() + b.size()) > kSmallShare;
}

std::optional<float> TextSimilarityByModel(std::u16string_view a, std::u16string_view b,
                                           CJXQDF_ReadingOrderModel_Module* model) {
  if (!model) return std::nullopt;
  if (a == b) return 1;
  if (MostlyLatinLetters(a, b)) return std::nullopt;
  const std::optional<float> similarity = model->Similarity(a, b);
  // An empty optional compares as less than -1, so it ends as nullopt here, and so does NaN.
  return similarity >= -1 && similarity <= 1 ? similarity : std::nullopt;
}

MeetingClauses TrimForSimilarity(std::u16string_view first, std::u16string_view second) {
  constexpr std::u16string_view kCommas = u",‚﹐，";
  constexpr size_t kShortestToTrim = 5, kShortestClause = 2;
  if (first.size() >= kShortestToTrim) {
    // The search starts at the last place that leaves two characters behind the comma: "ab,cd"
    // gives "cd". A comma at 0 cuts nothing.
    const size_t comma = first.find_last_of(kCommas, first.size() - kShortestClause - 1);
    if (comma != first.npos && comma > 0) first.remove_prefix(comma + 1);
  }
  if (second.size() >= kShortestToTrim)
    second = second.substr(0, second.find_first_of(kCommas, kShortestClause));
  return {first, second};
}

std::optional<float> TextSimilarityByModelTrimmed(std::u16string_view first, std::u16string_view second,
                                                  CJXQDF_ReadingOrderModel_Module* model) {
  if (!model || first.empty() || second.empty()) return std::nullopt;
  const auto [tail, head] = TrimForSimilarity(first, second);
  const std::optional<ModelVerdict> verdict = model->PairScore(tail, head);
  if (!verdict || !(verdict->probability >= 0 && verdict->probability <= 1)) return std::nullopt;
  // A probability of 0.8 for the other label counts as 0.2 for this one.
  return verdict->label == model->kFollows ? verdict->probability : 1 - verdict->probability;
}

}  // namespace layout
