#pragma once

// The widgets of a check box or radio button as a value: what each stands for, and whether it is on. Widgets
// come and go in the list; writing it back gives their appearances the names that the field then needs.

#include <string>
#include <vector>

#include "pdf/core/objects/fwd.h"

namespace editors {

struct ButtonState {
  CJXQPDF_Dictionary* widget = nullptr;
  std::string on_state = {};  // the name of its checked appearance; empty without one
  std::u16string export_value = {};
  bool is_on = false, is_default = false;
};

// The widget itself for a field that is merged with its only one.
std::vector<CJXQPDF_Dictionary*> WidgetsOf(CJXQPDF_Dictionary& field);

std::vector<ButtonState> ReadButtonStates(CJXQPDF_Dictionary& field);
// All widgets of the field, in their order. Where their values cannot be names, or would switch others on
// with them, the names are numbers, and "Opt" has the values.
void StoreButtonStates(CJXQPDF_Dictionary& field, const std::vector<ButtonState>& states);

}  // namespace editors
