#pragma once

// The way to a document's scripts. Only the script engine knows what runs them.

#include <memory>
#include <string>
#include <string_view>

#include "pdf/interaction/field_event.h"

class CJXQPDF_Dictionary;
class CJXQPDF_FormField;
class CPDFSDK_Annot;

namespace pdf {

// Global names of their own, for the scripts of an XFA form. Only the script engine knows more.
class ScriptContext {
 public:
  virtual ~ScriptContext() = default;
};

// What only the script engine can look into: scripting/engine/xfa_context.h.
class ScriptValue {
 public:
  virtual ~ScriptValue() = default;
};

// What a script can learn of its reason to run.
enum class ScriptEventType {
  None = 0,
  AppInit = 1,
  DocOpen = 2,
  DocWillPrint = 3,
  DocDidPrint = 4,
  DocWillSave = 5,
  DocDidSave = 6,
  DocWillClose = 7,
  PageOpen = 8,
  PageClose = 9,
  PageInView = 10,
  PageOutView = 11,
  FieldMouseDown = 12,
  FieldMouseUp = 13,
  FieldMouseEnter = 14,
  FieldMouseExit = 15,
  FieldFocus = 16,
  FieldBlur = 17,
  FieldKeystroke = 18,
  FieldValidate = 19,
  FieldCalculate = 20,
  FieldFormat = 21,
  ScreenFocus = 22,
  ScreenBlur = 23,
  ScreenOpen = 24,
  ScreenClose = 25,
  ScreenMouseDown = 26,
  ScreenMouseUp = 27,
  ScreenMouseEnter = 28,
  ScreenMouseExit = 29,
  ScreenInView = 30,
  ScreenOutView = 31,
  BatchExec = 32,
  MenuExec = 33,
  ConsoleExec = 34,
  ExternalExec = 35,
  BookmarkMouseUp = 36,
  LinkMouseUp = 37,
};

struct ScriptEvent {
  ScriptEventType type = ScriptEventType::None;
  // Lasts for the run. The script writes its results here: value, change, selection and result.
  CPDFSDK_FieldActionData* data = nullptr;
  CJXQPDF_FormField* target = nullptr;
  CJXQPDF_FormField* source = nullptr;  // whose change has started a calculation
  std::u16string_view name = {};        // of a document's script, or of a menu item
  const CJXQPDF_Dictionary* bookmark = nullptr;
  CPDFSDK_Annot* screen = nullptr;
};

struct ScriptResult {
  bool ran = false;
  std::u16string message;  // for a person
};

// Runs the scripts of one document.
class ScriptRuntime {
 public:
  virtual ~ScriptRuntime() = default;

  // May remove fields, pages and whatever else the document has: see event_scope.h.
  virtual ScriptResult Run(std::u16string_view /*script*/, const ScriptEvent&) { return {}; }
  // Whether users are told why a value is refused, as they are at first. Applications that fill in many
  // values may not want it. Messages that a script writes itself are shown all the same.
  virtual void EnableMessageBox(bool /*enabled*/) {}

  // ---- For XFA ----

  // May outlive the runtime, and then runs nothing.
  virtual std::shared_ptr<ScriptContext> CreateContext() { return nullptr; }
  // The global names of the document's own scripts, such as "app". Reading returns whether there is such a
  // name.
  virtual bool AccessGlobalValue(std::string_view /*name*/, ScriptValue& /*value*/) { return false; }
  virtual bool SetGlobalValue(std::string_view /*name*/, const ScriptValue& /*value*/) { return false; }
};

}  // namespace pdf
