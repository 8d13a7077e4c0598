#pragma once

namespace layout {

// Whether rules may ask a model: OCR, language, detection. None is part of this system, so every rule must
// end well without an answer.
inline bool IsModelAvailable() { return false; }

}  // namespace layout
