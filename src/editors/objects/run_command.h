#pragma once

// Runs the steps of an application's command in the order of a table:
//
//   constexpr CommandStep<CJXQPDF_PathEditor, PathCommandRecord> kSteps[] = {
//       {0x1, [](auto& editor, auto* handle, const auto& record) { return editor.SetLineWidth(handle,
//       record.width, Undoable::Yes); }},
//       ...
//   };
//   return RunCommand(*this, handle, command, kSteps);

#include <cstdint>
#include <span>

#include "editors/manager/editor_base.h"

namespace editors {

template <class Editor, class Record>
struct CommandStep {
  uint32_t bit;
  bool (*run)(Editor& editor, CJXQPDF_EditHandle* handle, const Record& record);
};

// Returns whether all steps that the mask names have succeeded; false for a record of another editor.
template <class Editor, class Record, size_t count>
bool RunCommand(Editor& editor, CJXQPDF_EditHandle* handle, const EditCommand& command,
                const CommandStep<Editor, Record> (&steps)[count]) {
  const auto* const record = dynamic_cast<const Record*>(&command);
  if (!record) return false;
  bool succeeded = true;
  for (const CommandStep<Editor, Record>& step : steps) {
    if (record->mask & step.bit) succeeded = step.run(editor, handle, *record) && succeeded;
  }
  return succeeded;
}

}  // namespace editors
