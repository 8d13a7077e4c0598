/*
 * Reads action dictionaries without carrying anything out. Most questions first map the "S" name
 * to an ActionType, then look up the keys that belong to that type and return an empty result for
 * other types. Destinations and file names are passed on to their own modules. Follow-up actions
 * are reached one at a time through a count and an index, so a caller that walks them has to guard
 * against circles itself.
 */
#include "pdf/core/navigation/actions.h"

#include <algorithm>

#include "pdf/core/navigation/destinations.h"
#include "pdf/core/navigation/file_specification.h"
#include "pdf/core/objects/document.h"

using pdf::ActionType;

namespace {

// In the order of the enumerations.
constexpr std::string_view kTypeNames[] = {
    "Unknown",    "GoTo",        "GoToR",     "GoToE", "Launch",     "Thread",          "URI",
    "Sound",      "Movie",       "Hide",      "Named", "SubmitForm", "ResetForm",       "ImportData",
    "JavaScript", "SetOCGState", "Rendition", "Trans", "GoTo3DView", "RichMediaExecute"};
// "C" stands for both ClosePage and Calculate. Which one is meant depends on whose dictionary is
// asked, so a trigger must suit the owner.
constexpr std::string_view kTriggerKeys[] = {"E", "X", "D", "U", "Fo", "Bl", "PO", "PC", "PV", "PI", "O",
                                             "C", "K", "F", "V", "C",  "WC", "WS", "DS", "WP", "DP"};
// These catch a missing or surplus name, but not two that are swapped: the position in the table
// is cast to the enumeration and back.
static_assert(std::size(kTypeNames) == static_cast<size_t>(ActionType::RichMediaExecute) + 1);
static_assert(std::size(kTriggerKeys) == static_cast<size_t>(pdf::Trigger::DocumentPrinted) + 1);

// Null counts as Unknown. After a match with another type, callers may therefore use the action
// without a check of their own.
bool IsOfType(const CJXQPDF_Dictionary* action, std::initializer_list<ActionType> types) {
  return std::ranges::find(types, ActionGetType(action)) != types.end();
}

}  // namespace

ActionType ActionGetType(const CJXQPDF_Dictionary* action) {
  const auto* name = std::ranges::find(kTypeNames, action ? action->GetConstStringFor("S") : "");
  return name == std::end(kTypeNames) ? ActionType::Unknown : static_cast<ActionType>(name - kTypeNames);
}

std::vector<CJXQPDF_Object*> ActionGetFieldList(const CJXQPDF_Dictionary* action) {
  if (!action) return {};
  // Only "Hide" keeps its fields under "T", where a single string or dictionary may stand without
  // an array.
  CJXQPDF_Object* list = ActionGetType(action) == ActionType::Hide ? action->GetDirectObjectFor("T")
                                                                   : action->GetArrayFor("Fields");
  if (list && (list->IsString() || list->IsDictionary())) return {list};

  std::vector<CJXQPDF_Object*> fields;
  if (const CJXQPDF_Array* array = ToArray(list)) {
    for (const pdf::ObjectPtr& element : *array) {
      // Elements that resolve to nothing are left out, so positions here can differ from those in
      // the array. The pointers do not own the fields.
      if (CJXQPDF_Object* field = element->GetDirect(); field && !field->IsNull()) fields.push_back(field);
    }
  }
  return fields;
}

CJXQPDF_Array* ActionGetDest(const CJXQPDF_Dictionary* action, const CJXQPDF_Document& document) {
  if (!IsOfType(action, {ActionType::GoTo, ActionType::GoToR})) return nullptr;
  return pdf::ResolveDestination(document, action->GetObjectFor("D"));
}

CJXQ_WideString ActionGetFilePath(const CJXQPDF_Dictionary* action) {
  if (!IsOfType(action,
                {ActionType::GoToR, ActionType::Launch, ActionType::SubmitForm, ActionType::ImportData})) {
    return {};
  }
  // An "F" entry decides the result even if it names no file; "Win" is consulted only without one,
  // and only for Launch.
  if (const CJXQPDF_Object* file = action->GetDirectObjectFor("F")) {
    return FileSpecGetFileName(file).value_or(CJXQ_WideString());
  }
  const CJXQPDF_Dictionary* windows =
      IsOfType(action, {ActionType::Launch}) ? action->GetDictFor("Win") : nullptr;
  return windows ? CJXQ_WideString::FromLocal(windows->GetStringFor("F")) : CJXQ_WideString();
}

// Does not look at the type; the overload for objects does so before it calls this one.
CJXQ_WideString ActionGetJavaScript(const CJXQPDF_Dictionary* action) {
  return action ? action->GetUnicodeTextFor("JS") : CJXQ_WideString();
}

CJXQ_ByteString ActionGetType(const CJXQPDF_Object& action) {
  const CJXQPDF_Object* direct = action.GetDirect();
  if (!direct) return {};
  // A bare destination may be an array or the name of one. A dictionary's type is returned as
  // written, even if ActionType has no such value.
  if (direct->IsString() || direct->IsName() || direct->IsArray()) return "GoTo";
  return direct->IsDictionary() ? direct->GetDict()->GetStringFor("S") : CJXQ_ByteString();
}

CJXQ_WideString ActionGetJavaScript(const CJXQPDF_Object& action) {
  return ActionGetType(action) == "JavaScript" ? ActionGetJavaScript(action.GetDict()) : CJXQ_WideString();
}

CJXQ_ByteString ActionGetURI(const CJXQPDF_Dictionary* action, const CJXQPDF_Document& document) {
  if (ActionGetType(action) != ActionType::URI) return {};
  CJXQ_ByteString uri = action->GetStringFor("URI");
  const size_t colon = uri.find(':');
  // "mailto:x" has its colon at 6 and stays as it is; "a/b.html" has none and gets the base. The
  // two are simply joined, with no slash added between them.
  const bool has_scheme = colon != 0 && colon != uri.npos;
  const CJXQPDF_Dictionary* settings = document.GetRoot() ? document.GetRoot()->GetDictFor("URI") : nullptr;
  if (settings && !has_scheme) uri.insert(0, settings->GetConstStringFor("Base"));
  return uri;
}

size_t ActionCountSubActions(const CJXQPDF_Dictionary* action) {
  if (!action) return 0;
  // Counts every element of the array, whatever its type. A single dictionary counts as one
  // action, and ActionGetSubAction gives it index 0.
  if (const CJXQPDF_Array* list = action->GetArrayFor("Next")) return list->size();
  return action->GetDictObjectFor("Next") ? 1 : 0;
}

CJXQPDF_Dictionary* ActionGetSubAction(const CJXQPDF_Dictionary* action, size_t index) {
  if (!action) return nullptr;
  if (const CJXQPDF_Array* list = action->GetArrayFor("Next")) return list->GetDictAt(index);
  return index == 0 ? action->GetDictObjectFor("Next") : nullptr;
}

bool CJXQPDF_AdditionalActions::HasAction(pdf::Trigger trigger) const {
  // Asks only whether the key is there, so GetAction can still return null if the value is no
  // dictionary.
  return dictionary_ && dictionary_->KeyExist(kTriggerKeys[static_cast<size_t>(trigger)]);
}

CJXQPDF_Dictionary* CJXQPDF_AdditionalActions::GetAction(pdf::Trigger trigger) const {
  return dictionary_ ? dictionary_->GetDictFor(kTriggerKeys[static_cast<size_t>(trigger)]) : nullptr;
}
