// Makes the filler that fits the type of a field.

#include "pdf/form/filler/check_fillers.h"
#include "pdf/form/filler/choice_fillers.h"

std::unique_ptr<CFFL_FormFiller> pdf::MakeFieldFiller(CPDFDoc_Environment& environment,
                                                      CPDFSDK_Widget& widget) {
  switch (widget.GetFieldType()) {
    case FieldType::PushButton:
      return std::make_unique<CFFL_PushButton>(environment, widget);
    case FieldType::CheckBox:
      return std::make_unique<CFFL_CheckBox>(environment, widget);
    case FieldType::RadioButton:
      return std::make_unique<CFFL_RadioButton>(environment, widget);
    case FieldType::ComboBox:
      return std::make_unique<CFFL_ComboBox>(environment, widget);
    case FieldType::ListBox:
      return std::make_unique<CFFL_ListBox>(environment, widget);
    case FieldType::Text:
      return std::make_unique<CFFL_TextField>(environment, widget);
    case FieldType::Signature:
    case FieldType::Unknown:
      break;
  }
  return nullptr;
}
