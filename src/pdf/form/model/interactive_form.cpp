#include "pdf/form/model/interactive_form.h"

#include <algorithm>
#include <atomic>

#include "base/limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/form_fonts.h"
#include "pdf/interaction/event_scope.h"

namespace {

constexpr int kMaxAncestors = 32;

std::atomic<bool> updates_appearances = true;

bool IsWidgetDict(const CJXQPDF_Dictionary& dictionary) {
  return dictionary.GetConstStringFor("Subtype") == "Widget";
}

bool IsNamedNode(const CJXQPDF_Dictionary* kid) {
  return kid && (kid->KeyExist("T") || kid->KeyExist("Kids"));
}

CJXQPDF_Dictionary* FormDictOf(const CJXQPDF_Document& document) {
  return document.GetRoot() ? document.GetRoot()->GetDictObjectFor("AcroForm") : nullptr;
}

// The dictionaries among an array's elements.
std::vector<CJXQPDF_Dictionary*> DictionariesIn(const CJXQPDF_Array* array) {
  std::vector<CJXQPDF_Dictionary*> dictionaries;
  for (size_t i = 0; array && i < array->size(); ++i) {
    if (CJXQPDF_Dictionary* const dictionary = array->GetDictObjectAt(i)) dictionaries.push_back(dictionary);
  }
  return dictionaries;
}

// Some producers write the type of a field only into its widgets.
void TakeOverType(CJXQPDF_Dictionary& field, const CJXQPDF_Dictionary& widget) {
  if (&field == &widget || GetFieldAttrInherited(&field, "FT")) return;
  for (const char* key : {"FT", "Ff"}) {
    const CJXQPDF_Object* const value = widget.GetDirectObjectFor(key);
    if (value) field.SetFor(key, value->Clone());
  }
}

// A widget without a name stands for its parent.
CJXQPDF_Dictionary& FieldDictFor(CJXQPDF_Dictionary& dictionary) {
  CJXQPDF_Dictionary* const parent = dictionary.GetDictObjectFor("Parent");
  return dictionary.KeyExist("T") || !IsWidgetDict(dictionary) || !parent ? dictionary : *parent;
}

}  // namespace

void SetFormAppearanceUpdateSwitch(bool on) { updates_appearances = on; }
bool GetFormAppearanceUpdateSwitch() { return updates_appearances; }

CJXQ_WideString FieldDictGetFullName(const CJXQPDF_Dictionary* field) {
  CJXQ_WideString name;
  for (int depth = 0; field && depth <= kMaxAncestors; ++depth, field = field->GetDictFor("Parent")) {
    const CJXQ_WideString part = field->GetUnicodeTextFor("T");
    if (part.empty()) continue;
    if (!name.empty()) name.insert(0, 1, u'.');
    name.insert(0, part);
  }
  return name;
}

// A partial name, with the field that ends there and the names below it.
struct CJXQPDF_InterForm::NameNode {
  CJXQPDF_FormField* field = nullptr;
  std::vector<std::unique_ptr<NameNode>> children;
  std::unordered_map<std::u16string, NameNode*, base::StringHash, std::equal_to<>> by_name;
};

CJXQPDF_InterForm::CJXQPDF_InterForm(CJXQPDF_Document& document, pdf::RenewAppearance renew_appearance)
    : document_(document),
      renew_appearance_(std::move(renew_appearance)),
      dictionary_(FormDictOf(document)),
      names_(std::make_unique<NameNode>()) {}

CJXQPDF_InterForm::~CJXQPDF_InterForm() = default;

// ---- Names ----

// An empty part that no field has ends the path, so "order." stands for "order".
CJXQPDF_InterForm::NameNode* CJXQPDF_InterForm::FindNode(std::u16string_view path, bool create) {
  NameNode* node = names_.get();
  while (true) {
    const size_t dot = path.find(u'.');
    const std::u16string_view part = path.substr(0, dot);
    const auto known = node->by_name.find(part);
    if (known != node->by_name.end()) {
      node = known->second;
    } else if (create) {
      NameNode* const child = node->children.emplace_back(std::make_unique<NameNode>()).get();
      node->by_name.emplace(part, child);
      node = child;
    } else {
      return part.empty() ? node : nullptr;
    }
    if (dot == path.npos) return node;
    path.remove_prefix(dot + 1);
  }
}

void CJXQPDF_InterForm::CollectFields(const NameNode& node, int depth,
                                      std::vector<CJXQPDF_FormField*>& fields) const {
  if (node.field) fields.push_back(node.field);
  if (depth > base::limits::kMaxFieldChainDepth) return;
  for (const auto& child : node.children) CollectFields(*child, depth + 1, fields);
}

std::vector<CJXQPDF_FormField*> CJXQPDF_InterForm::FieldsBelow(std::u16string_view prefix) {
  std::vector<CJXQPDF_FormField*> fields;
  const NameNode* const node = prefix.empty() ? names_.get() : FindNode(prefix, /*create=*/false);
  if (node) CollectFields(*node, 0, fields);
  return fields;
}

// ---- Loading ----

void CJXQPDF_InterForm::InterFormLoadFields() {
  const std::scoped_lock lock(mutex_);
  if (is_loaded_) return;
  is_loaded_ = true;
  if (!dictionary_) {
    for (int i = 0; i < document_.GetPageCount(); ++i) {
      if (const CJXQPDF_Dictionary* const page = document_.GetPage(i)) LoadWidgetsOf(*page);
    }
    return;
  }
  for (CJXQPDF_Dictionary* const field : DictionariesIn(dictionary_->GetArrayFor("Fields"))) {
    const CJXQPDF_Dictionary* const page = field->GetDictFor("P");
    const bool lost_its_page = page && document_.GetPageIndex(page->GetObjNum()) < 0;
    if (!lost_its_page) LoadFieldTree(field, 0);
  }
}

void CJXQPDF_InterForm::LoadWidgetsOf(const CJXQPDF_Dictionary& page) {
  for (CJXQPDF_Dictionary* const annotation : DictionariesIn(page.GetArrayFor("Annots"))) {
    if (IsWidgetDict(*annotation)) LoadFieldTree(annotation, 0);
  }
}

void CJXQPDF_InterForm::LoadFieldTree(CJXQPDF_Dictionary* dictionary, int depth) {
  if (!dictionary || depth > kMaxAncestors || !visited_.insert(dictionary).second) return;
  const std::vector<CJXQPDF_Dictionary*> kids = DictionariesIn(dictionary->GetArrayFor("Kids"));
  if (std::ranges::any_of(kids, IsNamedNode)) {
    for (CJXQPDF_Dictionary* const kid : kids) LoadFieldTree(kid, depth + 1);
  } else {
    InterFormRegisterFieldDict(*dictionary);
  }
}

void CJXQPDF_InterForm::InterFormLoadPageFields(const CJXQPDF_Dictionary& page) {
  const std::scoped_lock lock(mutex_);
  if (!dictionary_) dictionary_ = FormDictOf(document_);
  LoadWidgetsOf(page);
}

CJXQPDF_FormField* CJXQPDF_InterForm::InterFormRegisterFieldDict(CJXQPDF_Dictionary& dictionary) {
  const std::scoped_lock lock(mutex_);
  const CJXQ_WideString name = FieldDictGetFullName(&dictionary);
  if (name.empty()) return nullptr;

  std::vector<CJXQPDF_Dictionary*> widgets{&dictionary};
  if (dictionary.KeyExist("Kids")) widgets = DictionariesIn(dictionary.GetArrayFor("Kids"));
  std::erase_if(widgets, [](const CJXQPDF_Dictionary* widget) { return !IsWidgetDict(*widget); });

  NameNode& node = *FindNode(name, /*create=*/true);
  if (!node.field) {
    CJXQPDF_Dictionary& field = FieldDictFor(dictionary);
    for (const CJXQPDF_Dictionary* const widget : widgets) TakeOverType(field, *widget);
    fields_.push_back(std::make_unique<CJXQPDF_FormField>(*this, field));
    node.field = fields_.back().get();
    is_ordered_ = false;
  }
  for (CJXQPDF_Dictionary* const widget : widgets) InterFormAddControl(*node.field, *widget);
  return node.field;
}

CJXQPDF_FormControl* CJXQPDF_InterForm::InterFormAddControl(CJXQPDF_FormField& field,
                                                            CJXQPDF_Dictionary& widget) {
  const std::scoped_lock lock(mutex_);
  std::unique_ptr<CJXQPDF_FormControl>& control = controls_[&widget];
  if (!control) {
    control = std::make_unique<CJXQPDF_FormControl>(field, widget);
    field.controls_.push_back(control.get());
  }
  return control.get();
}

void CJXQPDF_InterForm::InterFormAddToFieldsArray(CJXQPDF_Dictionary& field) {
  const std::scoped_lock lock(mutex_);
  InterFormInitDictionary(document_);
  dictionary_ = FormDictOf(document_);
  CJXQPDF_Array* const fields =
      dictionary_ ? dictionary_->GetOrCreateArrayFor("Fields", &document_) : nullptr;
  if (!fields) return;
  fields->Add(field.ReferenceOrClone(&document_));
  fields->MarkChanged();
}

// What a script unloads may still be in use.
struct CJXQPDF_InterForm::LoadedFields {
  std::vector<std::unique_ptr<CJXQPDF_FormField>> fields;
  std::unordered_map<const CJXQPDF_Dictionary*, std::unique_ptr<CJXQPDF_FormControl>> controls;
};

void CJXQPDF_InterForm::InterFormUnload() {
  const std::scoped_lock lock(mutex_);
  pdf::EventScope::Release(
      std::make_unique<LoadedFields>(std::exchange(fields_, {}), std::exchange(controls_, {})));
  names_ = std::make_unique<NameNode>();
  visited_.clear();
  ordered_.clear();
  is_loaded_ = is_ordered_ = false;
}

void CJXQPDF_InterForm::InterFormReload() {
  InterFormUnload();
  dictionary_ = FormDictOf(document_);
  InterFormLoadFields();
}

// ---- Finding fields and controls ----

const std::vector<CJXQPDF_FormField*>& CJXQPDF_InterForm::GetFields() {
  const std::scoped_lock lock(mutex_);
  InterFormLoadFields();
  if (!is_ordered_) ordered_ = FieldsBelow({});
  is_ordered_ = true;
  return ordered_;
}

int CJXQPDF_InterForm::InterFormCountFields(std::u16string_view prefix) {
  const std::vector<CJXQPDF_FormField*>& all = GetFields();
  return static_cast<int>(prefix.empty() ? all.size() : FieldsBelow(prefix).size());
}

CJXQPDF_FormField* CJXQPDF_InterForm::InterFormGetField(int index, std::u16string_view prefix) {
  const std::vector<CJXQPDF_FormField*>& all = GetFields();
  const auto at = [index](const std::vector<CJXQPDF_FormField*>& fields) {
    return index >= 0 && index < std::ssize(fields) ? fields[index] : nullptr;
  };
  return prefix.empty() ? at(all) : at(FieldsBelow(prefix));
}

CJXQPDF_FormField* CJXQPDF_InterForm::GetFieldByName(std::u16string_view full_name) {
  const std::scoped_lock lock(mutex_);
  InterFormLoadFields();
  const NameNode* const node = full_name.empty() ? nullptr : FindNode(full_name, /*create=*/false);
  return node ? node->field : nullptr;
}

bool CJXQPDF_InterForm::InterFormContainsField(const CJXQPDF_FormField* field) {
  return std::ranges::find(GetFields(), field) != GetFields().end();
}

CJXQPDF_FormField* CJXQPDF_InterForm::InterFormGetFieldByDict(const CJXQPDF_Dictionary* field) {
  return field ? GetFieldByName(FieldDictGetFullName(field)) : nullptr;
}

CJXQPDF_FormControl* CJXQPDF_InterForm::InterFormGetControlByDict(const CJXQPDF_Dictionary* widget) const {
  const std::scoped_lock lock(mutex_);
  const auto control = controls_.find(widget);
  return control == controls_.end() ? nullptr : control->second.get();
}

// ---- Entries of the form ----

int CJXQPDF_InterForm::InterFormCountCalcOrderFields() const {
  const CJXQPDF_Array* const order = dictionary_ ? dictionary_->GetArrayFor("CO") : nullptr;
  return order ? static_cast<int>(order->size()) : 0;
}

CJXQPDF_FormField* CJXQPDF_InterForm::InterFormGetCalcOrderField(int index) {
  if (index < 0 || index >= InterFormCountCalcOrderFields()) return nullptr;
  return InterFormGetFieldByDict(dictionary_->GetArrayFor("CO")->GetDictObjectAt(index));
}

int CJXQPDF_InterForm::InterFormGetCalcOrderIndex(const CJXQPDF_FormField* field) const {
  for (int i = 0; field && i < InterFormCountCalcOrderFields(); ++i) {
    if (dictionary_->GetArrayFor("CO")->GetDictObjectAt(i) == &field->GetDict()) return i;
  }
  return -1;
}

bool CJXQPDF_InterForm::InterFormNeedsAppearances() const {
  return dictionary_ && dictionary_->GetBooleanForOr("NeedAppearances", false);
}

int CJXQPDF_InterForm::InterFormGetAlignment() const {
  return dictionary_ ? dictionary_->GetIntegerFor("Q") : 0;
}

CJXQ_ByteString CJXQPDF_InterForm::InterFormGetDefaultAppearance() const {
  return dictionary_ ? dictionary_->GetStringFor("DA") : CJXQ_ByteString();
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_InterForm::InterFormGetFontByKey(std::string_view key) const {
  return FormFontGetByKey(document_, dictionary_, key);
}

// ---- Actions ----

std::vector<CJXQPDF_FormField*> CJXQPDF_InterForm::Select(const pdf::FieldFilter& filter) {
  const std::unordered_set<const CJXQPDF_FormField*> listed(filter.fields.begin(), filter.fields.end());
  std::vector<CJXQPDF_FormField*> selected = GetFields();
  std::erase_if(selected, [&](const CJXQPDF_FormField* field) {
    return listed.contains(field) == filter.all_but_these;
  });
  return selected;
}

void CJXQPDF_InterForm::ReportChanging(const CJXQPDF_FormField& field) {
  if (notify_) notify_->OnValueChanging(field);
}

bool CJXQPDF_InterForm::InterFormResetFields(const pdf::FieldFilter& filter, pdf::Notify notify) {
  const pdf::EventScope scope;
  const bool reports = notify == pdf::Notify::Yes && notify_;
  if (reports && !notify_->BeforeFormReset(*this)) return false;
  const auto reset = [&] {
    for (CJXQPDF_FormField* const field : Select(filter)) field->FormFieldReset(notify);
    if (reports) notify_->AfterFormReset(*this);
  };
  reports ? notify_->ChangeTogether(reset) : reset();
  return true;
}

CJXQPDF_FormField* CJXQPDF_InterForm::InterFormFindMissingRequiredField(const pdf::FieldFilter& filter) {
  using enum pdf::FieldType;
  const std::vector<CJXQPDF_FormField*> fields = Select(filter);
  const auto is_empty = [](const CJXQPDF_FormField& field) {
    // A typed password is never written into the document.
    return field.IsPassword() ? field.FormFieldGetValue().IsEmpty()
                              : field.GetDict().GetStringFor("V").empty();
  };
  const auto missing = std::ranges::find_if(fields, [&](const CJXQPDF_FormField* field) {
    const pdf::FieldType type = field->FormFieldGetPublicType();
    return type != PushButton && type != CheckBox && type != ListBox &&
           !field->HasFlag(pdf::field_flag::kNoExport) && field->HasFlag(pdf::field_flag::kRequired) &&
           is_empty(*field);
  });
  return missing == fields.end() ? nullptr : *missing;
}
