#pragma once

#include "layout/generators/covers/bands.h"

namespace layout::covers {

// Covers of one kind that were drawn one after the other, near each other.
struct CoverGroup {
  CoverItem whole;  // around them all, with the first one's element
  CoverItems members;
};

std::vector<CoverGroup> GroupCovers(CoverContext& context);
// Its members are content after all.
void DissolveGroup(CoverContext& context, const CoverGroup& group);

// Keeps a group only if it really lies across a gap, frames no text and interrupts no column. `changed` is
// set when one was given up. False when no cover or no column is left.
bool VerifyCoverGroups(CoverContext& context, bool& changed);

}  // namespace layout::covers
