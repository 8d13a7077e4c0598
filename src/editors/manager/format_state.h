#pragma once

// Serves the application's controls for text formats: tells the characters and lines of the text that was
// edited last, and runs the commands of those controls.

#include <array>
#include <cstdint>
#include <vector>

#include "base/geometry.h"
#include "editors/fwd.h"
#include "editors/manager/editor_base.h"
#include "pdf/edit/text/records.h"
#include "pdf/font/fonts/fwd.h"

class CJXQPDF_EditFormatState {
 public:
  struct Character {
    char32_t code_point = 0;
    CJXQ_FloatRect box;
    CJXQPVT_WordProps style;
  };
  struct Line {
    size_t first = 0, count = 0;  // of the characters
    int font_index = -1;          // of the first
    float ascent = 0, descent = 0, width = 0;
  };

  explicit CJXQPDF_EditFormatState(CJXQPDF_EditManager& manager) : manager_(manager) {}

  // Both tell of the text that EditFormatRebuild has read last.
  const std::vector<Character>& GetCharacters() const { return characters_; }
  const std::vector<Line>& GetLines() const { return lines_; }

  // Counts edits for the application's statistics. `index` is the kind of edit; those above 5 are ignored.
  void EditFormatCount(int index, int amount);
  int GetCount(int index) const { return counts_.at(static_cast<size_t>(index)); }
  // Reads the characters and lines of a text. There are none for null, and for a text that was never edited.
  void EditFormatRebuild(const CJXQPDF_EditHandle* handle);

  // Runs a command on what is selected, or on the page if nothing is. `kind` is the kind of object it is
  // meant for.
  bool EditManagerRunCommand(const editors::EditCommand& command, CPDFSDK_ViewPage* page, editors::Kind kind);
  // Returns whether a command for this kind of object may run on the handle, which may be null.
  static bool EditHandleFitsKind(const CJXQPDF_EditHandle* handle, editors::Kind kind);

 private:
  CJXQPDF_EditManager& manager_;
  std::array<int, 6> counts_{};
  std::vector<Character> characters_;
  std::vector<Line> lines_;
};
