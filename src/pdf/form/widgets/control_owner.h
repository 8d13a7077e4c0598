#pragma once

// What the controls of a field ask of the form filler, which made them.

#include <optional>
#include <string>

#include "base/geometry.h"
#include "pdf/interaction/field_event.h"

namespace pdf {

struct AttachedWidget;

// Where the list of a combo box, or the calendar of a date, opens.
struct PopupPlace {
  bool opens_upward = false;
  float height = 0;
  std::optional<float> shift;  // to the left edge, to keep it on the page
};

// What a control does after its keystroke script has run.
struct KeyStrokeVerdict {
  bool apply = true;  // false: the change was refused, or has been made already
  bool refused = false;
  bool exit = false;  // the control may be gone: do not touch it any more
};

}  // namespace pdf

// The record is the one that the control was created with. It may be null.
class IPWL_Provider {
 public:
  virtual ~IPWL_Provider() = default;
  // The matrix leads from the control's space to the device on which its page was drawn.
  virtual CJXQ_Matrix GetWindowMatrix(const pdf::AttachedWidget* attached) = 0;
  virtual std::u16string LoadMenuString(int index) = 0;
};

class IPWL_Filler_Notify {
 public:
  virtual ~IPWL_Filler_Notify() = default;
  virtual pdf::PopupPlace PlacePopup(const pdf::AttachedWidget& attached, float min_height, float max_height,
                                     float width) = 0;
  // Called before a control applies what was typed or chosen. It fills in `change`, `change_ex`, `key_down`
  // and the selection.
  virtual pdf::KeyStrokeVerdict OnKeyStroke(const pdf::AttachedWidget* attached, CPDFSDK_FieldActionData data,
                                            pdf::EventFlags flags) = 0;
};
