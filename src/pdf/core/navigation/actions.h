#pragma once

// What an action dictionary says. The action may be null everywhere; what its type does not have is empty.

#include <cstddef>
#include <vector>

#include "base/byte_string.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

enum class ActionType {
  Unknown,
  GoTo,
  GoToR,
  GoToE,
  Launch,
  Thread,
  URI,
  Sound,
  Movie,
  Hide,
  Named,
  SubmitForm,
  ResetForm,
  ImportData,
  JavaScript,
  SetOCGState,
  Rendition,
  Trans,
  GoTo3DView,
  RichMediaExecute,
};

enum class Trigger {
  // Annotations have these.
  CursorEnter,
  CursorExit,
  ButtonDown,
  ButtonUp,
  GetFocus,
  LoseFocus,
  PageOpen,
  PageClose,
  PageVisible,
  PageInvisible,
  // Pages have these.
  OpenPage,
  ClosePage,
  // Fields have these.
  KeyStroke,
  Format,
  Validate,
  Calculate,
  // The document has these.
  CloseDocument,
  SaveDocument,
  DocumentSaved,
  PrintDocument,
  DocumentPrinted,
};

}  // namespace pdf

pdf::ActionType ActionGetType(const CJXQPDF_Dictionary* action);
// Fields by name (strings) or as dictionaries.
std::vector<CJXQPDF_Object*> ActionGetFieldList(const CJXQPDF_Dictionary* action);
CJXQPDF_Array* ActionGetDest(const CJXQPDF_Dictionary* action, const CJXQPDF_Document& document);
CJXQ_WideString ActionGetFilePath(const CJXQPDF_Dictionary* action);
CJXQ_WideString ActionGetJavaScript(const CJXQPDF_Dictionary* action);
// A relative one gets the document's base in front.
CJXQ_ByteString ActionGetURI(const CJXQPDF_Dictionary* action, const CJXQPDF_Document& document);

// For whatever stands in the place of an action: a bare destination is a "GoTo". Returns the name of the
// type.
CJXQ_ByteString ActionGetType(const CJXQPDF_Object& action);
// Returns the script of a "JavaScript" action alone.
CJXQ_WideString ActionGetJavaScript(const CJXQPDF_Object& action);

// The actions that follow this one. They may lead back to it.
size_t ActionCountSubActions(const CJXQPDF_Dictionary* action);
CJXQPDF_Dictionary* ActionGetSubAction(const CJXQPDF_Dictionary* action, size_t index);

// The "AA" dictionary (or null) of an annotation, field, page or document: its actions by event.
class CJXQPDF_AdditionalActions {
 public:
  explicit CJXQPDF_AdditionalActions(const CJXQPDF_Dictionary* dictionary = nullptr)
      : dictionary_(dictionary) {}

  bool HasAction(pdf::Trigger trigger) const;
  CJXQPDF_Dictionary* GetAction(pdf::Trigger trigger) const;

 private:
  const CJXQPDF_Dictionary* dictionary_;
};
