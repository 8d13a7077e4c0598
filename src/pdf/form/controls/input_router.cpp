/*
 * Drops a whole path, together with its focused or capturing control, as soon as the forgotten
 * control lies anywhere on it.
 */
#include "pdf/form/controls/input_router.h"

#include <algorithm>

bool CPWL_InputRouter::Contains(const Path& path, const CPWL_Wnd* control) {
  return control && std::ranges::find(path, control) != path.end();
}

void CPWL_InputRouter::Forget(const CPWL_Wnd& control) {
  if (Contains(keyboard, &control)) {
    keyboard.clear();
    focused = nullptr;
  }
  if (Contains(mouse, &control)) {
    mouse.clear();
    captured = nullptr;
  }
}
