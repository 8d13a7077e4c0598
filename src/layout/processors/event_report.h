#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Bits of what is reported. They speak of detected content, but for the first two and the last.
namespace event_flag {
inline constexpr int kReadGlyphs = 0x1;    // text that is known only from the pictures of its glyphs
inline constexpr int kReadGraphics = 0x2;  // text that was recognised in graphics
inline constexpr int kCodeOrStamp = 0x4;
inline constexpr int kFormula = 0x8;
inline constexpr int kChart = 0x10;
inline constexpr int kHeading = 0x20;
inline constexpr int kBorderlessTable = 0x40;
inline constexpr int kNotes = 0x80;
inline constexpr int kContinuedTable = 0x100;  // from the page before
}  // namespace event_flag

struct CJXQDFLR_EventTrackingProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  int flags = 0;
};

// Tells the caller what kinds of content the page has.
class CJXQDFLR_EventTrackingProcessor final : public Step<CJXQDFLR_EventTrackingProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
