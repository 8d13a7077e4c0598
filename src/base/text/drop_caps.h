#pragma once

// What tells a drop cap: a large first letter that hangs down beside the first lines of its paragraph.

namespace base::drop_cap {

inline constexpr int kMostLetters = 2;  // with a quotation mark
// In font sizes of the text beside it. Lines lie further apart than the base of a formula and its
// superscript.
inline constexpr float kLeastSize = 1.5f;
inline constexpr float kLeastDrop = 0.95f;

}  // namespace base::drop_cap
