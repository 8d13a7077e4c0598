#pragma once

// A widget of a form field, and the field behind it, as dialogs read and change them. It may be kept: what a
// script or an undo has removed meanwhile is null.

#include <memory>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/fwd.h"

class CPDFDoc_Environment;
class CPDFSDK_Widget;

namespace editors {

class FieldWidget {
 public:
  // The dictionary is a numbered object of the environment's document.
  FieldWidget(const std::shared_ptr<CPDFDoc_Environment>& environment, const CJXQPDF_Dictionary& widget,
              int page_turns = 0);

  std::shared_ptr<CPDFDoc_Environment> LockEnvironment() const { return environment_.lock(); }
  CJXQPDF_Document* GetDocument() const;
  CJXQPDF_InterForm* GetForm() const;
  CJXQPDF_Dictionary* GetWidget() const;
  CJXQPDF_FormControl* GetControl() const;
  CJXQPDF_FormField* GetField() const;
  // Returns null unless it says itself of which type it is.
  CJXQPDF_Dictionary* GetFieldDict() const;

  pdf::FieldType GetType() const { return FieldTypeOfDictionary(GetWidget()); }
  CJXQPDF_Object* GetInherited(std::string_view key) const { return GetFieldAttrInherited(GetWidget(), key); }
  int GetFieldFlags() const;                        // of the field, whatever its widgets say
  int GetPageTurns() const { return page_turns_; }  // quarter turns clockwise

  // For a part of the field or widget that was changed.
  void MarkChanged(CJXQPDF_Object& part) const;
  // Must be called after a change of how the field looks.
  void RenewAppearance() const;

 private:
  std::weak_ptr<CPDFDoc_Environment> environment_;
  uint32_t number_;
  int page_turns_;
};

// Returns a dictionary that the holder has under the key, new if there is none, and marks it for saving.
CJXQPDF_Dictionary& PartForChange(CJXQPDF_Dictionary& holder, std::string_view key);

}  // namespace editors
