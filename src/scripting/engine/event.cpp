/*
 * Keeps what a running script may ask about its event, and carries its result back to the caller.
 * The constructor copies the type and names but only points to the caller's data, which must
 * outlive the handler. Without such data it points to an empty record of its own, so the other
 * methods can use the pointer unchecked. Names are read from a table indexed by the event's
 * number.
 */
#include "scripting/engine/event.h"

#include "pdf/form/model/form_field.h"

using pdf::ScriptEventType;

namespace {

struct EventTexts {
  std::u16string_view name, type;
};

// By the number of the event.
constexpr EventTexts kEventTexts[] = {
    {u"", u""},
    {u"Init", u"App"},
    {u"Open", u"Doc"},
    {u"WillPrint", u"Doc"},
    {u"DidPrint", u"Doc"},
    {u"WillSave", u"Doc"},
    {u"DidSave", u"Doc"},
    {u"WillClose", u"Doc"},
    {u"Open", u"Page"},
    {u"Close", u"Page"},
    {u"InView", u"Page"},
    {u"OutView", u"Page"},
    {u"Mouse Down", u"Field"},
    {u"Mouse Up", u"Field"},
    {u"Mouse Enter", u"Field"},
    {u"Mouse Exit", u"Field"},
    {u"Focus", u"Field"},
    {u"Blur", u"Field"},
    {u"Keystroke", u"Field"},
    {u"Validate", u"Field"},
    {u"Calculate", u"Field"},
    {u"Format", u"Field"},
    {u"Focus", u"Screen"},
    {u"Blur", u"Screen"},
    {u"Open", u"Screen"},
    {u"Close", u"Screen"},
    {u"Mouse Down", u"Screen"},
    {u"Mouse Up", u"Screen"},
    {u"Mouse Enter", u"Screen"},
    {u"Mouse Exit", u"Screen"},
    {u"InView", u"Screen"},
    {u"OutView", u"Screen"},
    {u"Exec", u"Batch"},
    {u"Exec", u"Menu"},
    {u"Exec", u"Console"},
    {u"Exec", u"External"},
    {u"Mouse Up", u"BookMark"},
    {u"Mouse Up", u"Link"},
};

CJXQ_WideString NameOfField(const CJXQPDF_FormField* field) {
  return field ? field->FormFieldGetFullName() : CJXQ_WideString();
}

}  // namespace

// `data_` may point into the object itself, so a copied handler would refer to the record of
// another.
CJS_EventHandler::CJS_EventHandler(const pdf::ScriptEvent& event)
    : type_(event.type),
      target_name_(event.target ? NameOfField(event.target) : CJXQ_WideString(event.name)),
      source_name_(NameOfField(event.source)),
      data_(event.data ? event.data : &without_caller_),
      result_(event.data && event.data->result) {}

// The number isn't checked against the table, so each event type needs a row at its own position.
std::u16string_view CJS_EventHandler::Name() const { return kEventTexts[static_cast<int>(type_)].name; }
std::u16string_view CJS_EventHandler::Type() const { return kEventTexts[static_cast<int>(type_)].type; }

// Relies on the order of the event types: those from focus to format must stay together, with the
// mouse events outside.
bool CJS_EventHandler::HasValue() const {
  return data_ != &without_caller_ && type_ >= ScriptEventType::FieldFocus &&
         type_ <= ScriptEventType::FieldFormat;
}

int CJS_EventHandler::CommitKey() const {
  return IsKeystroke() || type_ == ScriptEventType::FieldFormat ? data_->commit_key : -1;
}

// The script reads back the number it set, while the caller only gets whether it was 0: after 5,
// `GetResult` returns 5 and the caller's data says true.
void CJS_EventHandler::SetResult(int result) {
  result_ = result;
  data_->result = result != 0;
}
