#pragma once

// Does a Chinese sentence run on from one line of text into the next?

#include <optional>
#include <string_view>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

class CJXQDFLR_BorderInfoData;

// Returns whether the first text stops within a sentence, and the second one ends it.
bool IsSentenceContinued(std::u16string_view first, std::u16string_view second);
inline bool AreTextsContinuous(std::u16string_view first, std::u16string_view second) {
  return IsSentenceContinued(first, second);
}
// The same for two lines, or parts of them. A line that stops short of the next one has ended its sentence.
bool AreBandsTextContinuous(const CJXQDFLR_BorderInfoData& lines, const TableGridBand& first,
                            const TableGridBand& second,
                            std::optional<CJXQDFLR_FloatRange> first_part = std::nullopt,
                            std::optional<CJXQDFLR_FloatRange> second_part = std::nullopt);

}  // namespace layout
