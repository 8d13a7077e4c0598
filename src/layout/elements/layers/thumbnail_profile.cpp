/*
 * Turns the ink of a painted piece into colour flags, which stay set.
 */
#include "layout/elements/layers/thumbnail_profile.h"

namespace layout {

void CJXQDFLR_ThumbnailColourProfile::SetColorSeen(InkClass ink) {
  red_seen |= ink == InkClass::kText;
  green_seen |= ink == InkClass::kGraphic;
  blue_seen |= ink == InkClass::kRule;
}

}  // namespace layout
