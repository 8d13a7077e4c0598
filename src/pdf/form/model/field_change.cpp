#include "pdf/form/model/field_change.h"

#include "pdf/core/objects/object.h"
#include "pdf/form/model/interactive_form.h"

using pdf::FieldType;

namespace pdf {

FieldChange::FieldChange(CJXQPDF_FormField& field, std::u16string_view new_value, Notify notify)
    : field_(field), notify_(notify == Notify::Yes ? field.GetForm().GetNotify() : nullptr) {
  field.GetForm().ReportChanging(field);
  if (!notify_) return;
  const bool is_list = field.FormFieldGetPublicType() == FieldType::ListBox;
  refused_ = !(is_list ? notify_->BeforeSelectionChange(field, new_value)
                       : notify_->BeforeValueChange(field, new_value));
}

bool FieldChange::Done(int cause) {
  field_.MarkValueChanged();
  if (GetFormAppearanceUpdateSwitch()) field_.FormFieldRefreshWidgetAppearances();
  if (notify_ && field_.FormFieldGetPublicType() == FieldType::ListBox) {
    notify_->AfterSelectionChange(field_);
  } else if (notify_) {
    notify_->AfterValueChange(field_, cause);
  }
  return true;
}

}  // namespace pdf
