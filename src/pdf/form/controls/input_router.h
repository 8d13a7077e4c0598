#pragma once

#include <vector>

class CPWL_Wnd;

// Which controls of a tree get the keys, and which the mouse while one of its buttons is down. A path leads
// from a control to the root.
struct CPWL_InputRouter {
  using Path = std::vector<CPWL_Wnd*>;

  static bool Contains(const Path& path, const CPWL_Wnd* control);
  void Forget(const CPWL_Wnd& control);  // with all that lies below it

  Path keyboard, mouse;
  CPWL_Wnd* focused = nullptr;
  CPWL_Wnd* captured = nullptr;
};
