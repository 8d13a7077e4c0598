#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "pdf/form/model/fwd.h"

// Hears of changes of a form, and may refuse them. This class itself refuses nothing.
class CJXQPDF_FormNotify {
 public:
  virtual ~CJXQPDF_FormNotify() = default;

  // Comes before all others, and also when nobody is asked.
  virtual void OnValueChanging(const CJXQPDF_FormField& /*field*/) {}

  // False refuses the change.
  virtual bool BeforeValueChange(CJXQPDF_FormField& /*field*/, std::u16string_view /*value*/) { return true; }
  virtual bool BeforeSelectionChange(CJXQPDF_FormField& /*list*/, std::u16string_view /*value*/) {
    return true;
  }
  virtual bool BeforeFormReset(CJXQPDF_InterForm& /*form*/) { return true; }
  // To be called by whoever imports data into the fields, before and after.
  virtual bool BeforeFormImportData(CJXQPDF_InterForm& /*form*/) { return true; }
  virtual void AfterFormImportData(CJXQPDF_InterForm& /*form*/) {}

  // `change` changes several fields in one go.
  virtual void ChangeTogether(const std::function<void()>& change) { change(); }

  // `cause` is what the caller of the change passed.
  virtual void AfterValueChange(CJXQPDF_FormField& /*field*/, int /*cause*/) {}
  virtual void AfterSelectionChange(CJXQPDF_FormField& /*list*/) {}
  // `before` tells for each control whether it was checked.
  virtual void AfterCheckedStatusChange(CJXQPDF_FormField& /*buttons*/, const std::vector<bool>& /*before*/) {
  }
  virtual void AfterFormReset(CJXQPDF_InterForm& /*form*/) {}
};
