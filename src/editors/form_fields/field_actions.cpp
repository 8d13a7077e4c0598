#include "editors/form_fields/field_actions.h"

#include <algorithm>

#include "editors/form_fields/script_call.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/form/model/form_field.h"
#include "pdf/sdk/environment.h"

using editors::FormatCategory;
using editors::ScriptCall;

namespace {

constexpr std::string_view kUsualTimes[] = {"HH:MM", "h:MM tt", "HH:MM:ss", "h:MM:ss tt"};
constexpr int kMaxDecimals = 10, kLastSeparator = 4, kLastNegative = 3, kLastSpecial = 3, kMask = 4;
constexpr size_t kLongestCurrency = 5;

std::string_view KeyOf(pdf::Trigger trigger) {
  return trigger == pdf::Trigger::KeyStroke ? "K" : trigger == pdf::Trigger::Format ? "F" : "V";
}

bool IsWithin(int value, int most) { return value >= 0 && value <= most; }

bool IsCallOf(std::u16string_view called, std::string_view function) {
  return !function.empty() && std::ranges::equal(called, function);
}

}  // namespace

// ---- Any action ----

CJXQPDF_Dictionary* CVQZ_PDFFormFieldActionBaseAttribute::GetAction() const {
  const CJXQPDF_FormField* const field = widget_.GetField();
  const CJXQPDF_Dictionary* const widget = widget_.GetWidget();
  if (!field || !widget) return nullptr;
  if (const CJXQPDF_Dictionary* const actions = field->GetDict().GetDictFor("AA"))
    return actions->GetDictFor(KeyOf(trigger_));
  const CJXQPDF_Dictionary* const actions = widget->GetDictFor("AA");
  return actions ? actions->GetDictFor(KeyOf(trigger_)) : nullptr;
}

bool CVQZ_PDFFormFieldActionBaseAttribute::RemoveAction() {
  CJXQPDF_FormField* const field = widget_.GetField();
  if (!field) return false;
  CJXQPDF_Dictionary& dictionary = field->GetDict();
  if (CJXQPDF_Dictionary* const actions = dictionary.GetDictFor("AA")) {
    pdf::MarkPartChanged(*actions, dictionary);
    actions->RemoveFor(KeyOf(trigger_));
  }
  return true;
}

std::optional<std::u16string> CVQZ_PDFFormFieldActionBaseAttribute::GetScript() const {
  const CJXQPDF_Dictionary* const action = GetAction();
  if (!action || action->GetConstStringFor("S") != "JavaScript") return std::nullopt;
  std::u16string script = ActionGetJavaScript(action);
  return script.empty() ? std::nullopt : std::optional(std::move(script));
}

bool CVQZ_PDFFormFieldActionBaseAttribute::SetActionScript(std::u16string_view script) {
  CJXQPDF_Document* const document = widget_.GetDocument();
  CJXQPDF_FormField* const field = widget_.GetField();
  if (!document || !field || script.empty()) return false;
  CJXQPDF_Dictionary& dictionary = field->GetDict();
  const CJXQPDF_Dictionary* const present = dictionary.GetDictFor("AA");
  CJXQPDF_Dictionary* action = present ? present->GetDictFor(KeyOf(trigger_)) : nullptr;
  if (action && action->GetConstStringFor("S") != "JavaScript") return false;
  CJXQPDF_Dictionary& actions = editors::PartForChange(dictionary, "AA");
  if (!action) {
    action = document->AddIndirectObject(NewPdfDictionary());
    action->SetNameFor("S", "JavaScript");
    actions.SetReferenceFor(KeyOf(trigger_), document, action->GetObjNum());
  }
  action->SetUnicodeTextFor("JS", script);
  widget_.MarkChanged(*action);
  return true;
}

// ---- Validation ----

std::optional<editors::ValidateCategory> CVQZ_PDFFormFieldActionValidateAttribute::ClassifyValidateScript()
    const {
  using enum editors::ValidateCategory;
  if (!HasAction()) return None;
  const std::optional<std::u16string> script = GetScript();
  if (!script) return std::nullopt;
  if (!IsCallOf(ScriptCall::FirstFunction(*script), "AFRange_Validate")) return Script;
  const auto keystroke = CVQZ_PDFFormFieldActionKeyStrokeAttribute(GetFieldWidget()).GetCategory();
  return keystroke == FormatCategory::Number || keystroke == FormatCategory::Percent ? Range : Script;
}

// ---- Formats ----

CVQZ_PDFFormFieldActionFormatAttribute::CVQZ_PDFFormFieldActionFormatAttribute(editors::FieldWidget widget)
    : CVQZ_PDFFormFieldActionKFAttribute(std::move(widget), pdf::Trigger::Format, []() -> const Functions& {
        static constexpr Functions kFunctions{.number = "AFNumber_Format",
                                              .percent = "AFPercent_Format",
                                              .date = "AFDate_FormatEx",
                                              .time = "AFTime_Format",
                                              .picture_time = "AFTime_FormatEx",
                                              .special = "AFSpecial_Format",
                                              .mask = "",
                                              .has_numbered_times = true};
        return kFunctions;
      }()) {}

CVQZ_PDFFormFieldActionKeyStrokeAttribute::CVQZ_PDFFormFieldActionKeyStrokeAttribute(
    editors::FieldWidget widget)
    : CVQZ_PDFFormFieldActionKFAttribute(
          std::move(widget), pdf::Trigger::KeyStroke, []() -> const Functions& {
            static constexpr Functions kFunctions{.number = "AFNumber_Keystroke",
                                                  .percent = "AFPercent_Keystroke",
                                                  .date = "AFDate_KeystrokeEx",
                                                  .time = "",
                                                  .picture_time = "AFTime_Keystroke",
                                                  .special = "AFSpecial_Keystroke",
                                                  .mask = "AFSpecial_KeystrokeEx"};
            return kFunctions;
          }()) {}

// Text of many lines, or with styles of its own, has no format.
bool CVQZ_PDFFormFieldActionKFAttribute::AcceptsFormats() const {
  constexpr int kUnformatted = pdf::field_flag::kMultiLine | pdf::field_flag::kRichText;
  const editors::FieldWidget& widget = GetFieldWidget();
  return widget.GetField() &&
         (widget.GetType() != pdf::FieldType::Text || (widget.GetFieldFlags() & kUnformatted) == 0);
}

// A range holds for numbers only.
bool CVQZ_PDFFormFieldActionKFAttribute::DropRangeValidation() {
  CVQZ_PDFFormFieldActionValidateAttribute validation(GetFieldWidget());
  const auto category = validation.ClassifyValidateScript();
  if (!category) return false;
  return *category != editors::ValidateCategory::Range || validation.RemoveAction();
}

bool CVQZ_PDFFormFieldActionKFAttribute::RemoveAction() {
  return DropRangeValidation() && CVQZ_PDFFormFieldActionBaseAttribute::RemoveAction();
}

bool CVQZ_PDFFormFieldActionKFAttribute::StoreFormat(std::u16string_view script, bool keeps_range) {
  if (HasAction() && GetAction()->GetConstStringFor("S") != "JavaScript") return false;
  return (keeps_range || DropRangeValidation()) && SetActionScript(script);
}

std::optional<FormatCategory> CVQZ_PDFFormFieldActionKFAttribute::GetCategory() const {
  if (!HasAction()) return FormatCategory::None;
  const std::optional<std::u16string> script = GetScript();
  if (!script) return std::nullopt;
  const std::u16string_view called = ScriptCall::FirstFunction(*script);
  const std::pair<std::string_view, FormatCategory> known[] = {
      {functions_.number, FormatCategory::Number},     {functions_.percent, FormatCategory::Percent},
      {functions_.date, FormatCategory::Date},         {functions_.time, FormatCategory::Time},
      {functions_.picture_time, FormatCategory::Time}, {functions_.special, FormatCategory::Special},
      {functions_.mask, FormatCategory::Special}};
  for (const auto& [function, category] : known) {
    if (IsCallOf(called, function)) return category;
  }
  return FormatCategory::Script;
}

bool CVQZ_PDFFormFieldActionKFAttribute::SetNumber(const editors::NumberFormat& format) {
  const auto place = static_cast<int>(format.place);
  if (!AcceptsFormats() || format.currency.size() > kLongestCurrency ||
      !IsWithin(format.decimals, kMaxDecimals) || !IsWithin(format.separator_style, kLastSeparator) ||
      !IsWithin(format.negative_style, kLastNegative) || !IsWithin(place, 3)) {
    return false;
  }
  // Some readers know only a currency that is escaped as a whole. The blank beside it is not.
  std::u16string currency = editors::EscapeUnicodeText(format.currency);
  if (!currency.empty() && format.place == editors::CurrencyPlace::BeforeWithBlank) currency += u' ';
  if (!currency.empty() && format.place == editors::CurrencyPlace::BehindWithBlank)
    currency = u' ' + currency;
  ScriptCall call(functions_.number);
  call.Add(format.decimals).Add(format.separator_style).Add(format.negative_style).Add(0);
  call.QuoteEscaped(currency).Add(place < 2);
  return StoreFormat(call.GetText(), /*keeps_range=*/true);
}

std::optional<editors::NumberFormat> CVQZ_PDFFormFieldActionKFAttribute::GetNumber() const {
  const auto call = ScriptCall::Find(GetScript().value_or(u""), functions_.number);
  if (!call || call->size() != 6 || !call->GetNumber(3, 0)) return std::nullopt;
  const auto decimals = call->GetNumber(0, kMaxDecimals), separator = call->GetNumber(1, kLastSeparator),
             negative = call->GetNumber(2, kLastNegative);
  std::optional<std::u16string> currency = call->GetText(4);
  const std::optional<bool> is_before = call->GetFlag(5);
  if (!decimals || !separator || !negative || !currency || !is_before) return std::nullopt;
  // A blank may only part it from the number.
  if (*is_before ? currency->starts_with(u' ') : currency->ends_with(u' ')) return std::nullopt;
  const size_t size = currency->size();
  currency->erase(currency->find_last_not_of(u' ') + 1);
  currency->erase(0, currency->find_first_not_of(u' '));
  if (currency->size() > kLongestCurrency) return std::nullopt;
  const bool is_apart = currency->size() < size || currency->empty();
  const int place = (*is_before ? 0 : 2) + (is_apart ? 0 : 1);
  return editors::NumberFormat{*decimals, *separator, *negative, *currency,
                               static_cast<editors::CurrencyPlace>(place)};
}

bool CVQZ_PDFFormFieldActionKFAttribute::SetPercent(const editors::PercentFormat& format) {
  if (!AcceptsFormats() || !IsWithin(format.decimals, kMaxDecimals) ||
      !IsWithin(format.separator_style, kLastSeparator)) {
    return false;
  }
  return StoreFormat(
      ScriptCall(functions_.percent).Add(format.decimals).Add(format.separator_style).GetText(),
      /*keeps_range=*/true);
}

std::optional<editors::PercentFormat> CVQZ_PDFFormFieldActionKFAttribute::GetPercent() const {
  const auto call = ScriptCall::Find(GetScript().value_or(u""), functions_.percent);
  if (!call || call->size() != 2) return std::nullopt;
  const auto decimals = call->GetNumber(0, kMaxDecimals), separator = call->GetNumber(1, kLastSeparator);
  if (!decimals || !separator) return std::nullopt;
  return editors::PercentFormat{*decimals, *separator};
}

bool CVQZ_PDFFormFieldActionKFAttribute::SetDate(std::u16string_view picture) {
  if (!AcceptsFormats() || picture.empty()) return false;
  return StoreFormat(ScriptCall(functions_.date).Quote(picture).GetText(), /*keeps_range=*/false);
}

std::optional<std::u16string> CVQZ_PDFFormFieldActionKFAttribute::GetDate() const {
  const auto call = ScriptCall::Find(GetScript().value_or(u""), functions_.date);
  const auto picture = call ? call->GetText(0) : std::nullopt;
  return picture && !picture->empty() ? picture : std::nullopt;
}

bool CVQZ_PDFFormFieldActionKFAttribute::SetTime(std::u16string_view picture) {
  if (!AcceptsFormats() || picture.empty()) return false;
  ScriptCall call(functions_.picture_time);
  call.Quote(picture);
  for (int i = 0; functions_.has_numbered_times && i < std::ssize(kUsualTimes); ++i) {
    if (std::ranges::equal(picture, kUsualTimes[i])) call = ScriptCall(functions_.time).Add(i);
  }
  return StoreFormat(call.GetText(), /*keeps_range=*/false);
}

std::optional<std::u16string> CVQZ_PDFFormFieldActionKFAttribute::GetTime() const {
  const std::u16string script = GetScript().value_or(u"");
  if (const auto call = ScriptCall::Find(script, functions_.picture_time)) {
    const auto picture = call->GetText(0);
    return picture && !picture->empty() ? picture : std::nullopt;
  }
  const auto call = functions_.has_numbered_times ? ScriptCall::Find(script, functions_.time) : std::nullopt;
  const auto number = call ? call->GetNumber(0, std::ssize(kUsualTimes) - 1) : std::nullopt;
  if (!number || call->size() != 1) return std::nullopt;
  return std::u16string(kUsualTimes[*number].begin(), kUsualTimes[*number].end());
}

bool CVQZ_PDFFormFieldActionKFAttribute::SetSpecial(const editors::SpecialFormat& format) {
  if (!AcceptsFormats()) return false;
  if (format.kind == kMask && !functions_.mask.empty() && !format.mask.empty())
    return StoreFormat(ScriptCall(functions_.mask).Quote(format.mask).GetText(), /*keeps_range=*/false);
  if (!IsWithin(format.kind, kLastSpecial)) return false;
  return StoreFormat(ScriptCall(functions_.special).Add(format.kind).GetText(), /*keeps_range=*/false);
}

std::optional<editors::SpecialFormat> CVQZ_PDFFormFieldActionKFAttribute::GetSpecial() const {
  const std::u16string script = GetScript().value_or(u"");
  if (const auto call = functions_.mask.empty() ? std::nullopt : ScriptCall::Find(script, functions_.mask)) {
    const auto mask = call->GetText(0);
    if (!mask || mask->empty()) return std::nullopt;
    return editors::SpecialFormat{kMask, *mask};
  }
  const auto call = ScriptCall::Find(script, functions_.special);
  const auto kind = call && call->size() == 1 ? call->GetNumber(0, kLastSpecial) : std::nullopt;
  return kind ? std::optional(editors::SpecialFormat{*kind, {}}) : std::nullopt;
}

bool CVQZ_PDFFormFieldActionKFAttribute::SetScript(std::u16string_view script) {
  return !script.empty() && StoreFormat(script, /*keeps_range=*/false);
}
