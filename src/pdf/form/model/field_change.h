#pragma once

#include "pdf/form/model/form_field.h"
#include "pdf/interaction/event_scope.h"

namespace pdf {

// One change of a field's value, from the question whether it is allowed to the report that it is done:
//
//   FieldChange change(field, new_value, notify);
//   if (change.Refused()) return false;
//   field.GetDict().SetUnicodeTextFor("V", new_value);
//   return change.Done();
class FieldChange {
 public:
  FieldChange(CJXQPDF_FormField& field, std::u16string_view new_value, Notify notify);

  bool Refused() const { return refused_; }
  // Marks what has changed, makes the appearances new and reports. Always true.
  bool Done(int cause = 0);

 private:
  const EventScope scope_;  // a script may remove the field
  CJXQPDF_FormField& field_;
  CJXQPDF_FormNotify* const notify_;  // null if nobody is to be asked
  bool refused_ = false;
};

}  // namespace pdf
