#pragma once

// How well two texts go together, as far as a reading-order model can tell. Without one there is no answer.

#include <optional>
#include <string_view>

namespace layout {

class CJXQDF_ReadingOrderModel_Module;

// Asks for more than eight ASCII letters in both together, or more than three in ten. Returns false when
// either is empty.
bool MostlyLatinLetters(std::u16string_view a, std::u16string_view b);

// Returns -1 to 1. The model is not asked about Latin text.
std::optional<float> TextSimilarityByModel(std::u16string_view a, std::u16string_view b,
                                           CJXQDF_ReadingOrderModel_Module* model);

// The clauses that meet: from the last comma of the first text to the first of the second, but with at least
// two characters of each.
struct MeetingClauses {
  std::u16string_view tail, head;
};
MeetingClauses TrimForSimilarity(std::u16string_view first, std::u16string_view second);

// Returns how probable it is that `second` goes on from `first`, judged by those clauses.
std::optional<float> TextSimilarityByModelTrimmed(std::u16string_view first, std::u16string_view second,
                                                  CJXQDF_ReadingOrderModel_Module* model);

}  // namespace layout
