#pragma once

namespace editors {

// Whether a change becomes a step that the user can undo. Undoing calls the same operations with `No`.
enum class Undoable : bool { No, Yes };

}  // namespace editors
