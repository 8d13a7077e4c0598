#pragma once

#include "base/wide_string.h"

namespace pdf {

// Bits that come with every event of the mouse or the keyboard.
using EventFlags = unsigned;
inline constexpr EventFlags kShiftKey = 0x1;
inline constexpr EventFlags kAltKey = 0x2;
inline constexpr EventFlags kCtrlKey = 0x4;
// The page is closing: only page views that are there already may be used.
inline constexpr EventFlags kPageCloses = 0x200;

}  // namespace pdf

// An event of a field on its way to a script and back. The script may change the text that is being inserted
// and its place, and may refuse the change.
struct CPDFSDK_FieldActionData {
  bool modifier = false;
  bool shift = false;
  int commit_key = 0;
  CJXQ_WideString change;     // what is being inserted
  CJXQ_WideString change_ex;  // the export value of a chosen option
  bool key_down = false;
  int selection_end = 0;
  int selection_start = 0;
  CJXQ_WideString value;
  bool will_commit = false;
  bool field_full = false;
  bool result = true;  // false refuses the change
};
