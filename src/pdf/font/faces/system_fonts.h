#pragma once

// The fonts installed on this machine.

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "pdf/font/fonts/font_face.h"

struct _FcCharSet;

namespace pdf {

struct InstalledFace {
  FaceLocation location;
  std::u16string family;
  std::vector<std::u16string> family_keys;  // in every language, as NormalizeFaceKey gives them
  std::vector<std::u16string> name_keys;    // full and PostScript names
  int weight = kNormalWeight;
  bool italic = false;
  bool normal_width = true;
  bool is_sfnt = false;
  std::shared_ptr<_FcCharSet> characters;

  bool Covers(char32_t character) const;
};

// Asks fontconfig on the first call, which takes milliseconds. The list is sorted by file and never
// changes afterwards.
std::span<const InstalledFace> InstalledFaces();

// Returns where distributions keep the usual stand-ins for a standard font, the best first; they need not
// exist. With `office_design`, look-alikes of Arial, Times New Roman and Courier New lead the list.
std::vector<std::string> UsualPathsOf(StandardFont font, bool office_design);

}  // namespace pdf
