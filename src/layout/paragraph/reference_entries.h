#pragma once

// The entries of a bibliography.

#include <string_view>

#include "layout/paragraph/text_block_state.h"

namespace layout {

// How one sees that an entry begins.
enum class ReferenceMark : uint8_t {
  kBracketedKey,      // "[12]", "[Knu97] Knuth, D."
  kNumberAndDot,      // "12."
  kNumberBeforeName,  // "12 Knuth, D."
  kAlphabetical,      // the initials ascend
  kWideGap,           // nothing but the space above it
};

// Finds the entries, if the block stands in a bibliography: `preset_list_ranges`. The starts of the lines
// must have been clustered. False, and nothing changes, when there is no list.
bool DetectReferenceEntries(CJXQDFLR_TextBlockProcessorState& block);

bool IsReferencesHeading(std::u16string_view text);
// Returns whether a line may begin an entry, as far as it tells by itself. Never true for kWideGap.
bool MatchesReferencePattern(std::u16string_view text, ReferenceMark mark);

}  // namespace layout
