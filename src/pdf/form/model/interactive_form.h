#pragma once

// A document's form: its fields, each with the controls (widgets) that show it on pages.
//
//   CJXQPDF_InterForm form(document);
//   for (CJXQPDF_FormField* field : form.GetFields()) Use(field->FormFieldGetFullName());
//
// Fields are loaded when they are first asked for. They live until the form is unloaded or reloaded, and
// until the event that does so has ended (pdf/interaction/event_scope.h).

#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/private_data.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/form/model/fwd.h"

class CJXQPDF_FDFDocument;
class CJXQPDF_Font;
class IJXQ_Pause;

namespace pdf {

// Makes a widget's appearance new after its field has changed.
using RenewAppearance = std::function<void(CJXQPDF_FormControl& control)>;

// The fields that an operation works on.
struct FieldFilter {
  std::span<CJXQPDF_FormField* const> fields;
  bool all_but_these = true;  // so by default all fields
};

}  // namespace pdf

class CJXQPDF_InterForm : public CJXQ_PrivateData {
 public:
  // Without `renew_appearance` the stored appearances stay as they are.
  explicit CJXQPDF_InterForm(CJXQPDF_Document& document, pdf::RenewAppearance renew_appearance = {});
  ~CJXQPDF_InterForm();

  CJXQPDF_Document& GetDocument() const { return document_; }
  // "AcroForm"; null if the document has none.
  CJXQPDF_Dictionary* GetFormDict() const { return dictionary_; }

  void InterFormSetNotify(CJXQPDF_FormNotify* notify) { notify_ = notify; }
  CJXQPDF_FormNotify* GetNotify() const { return notify_; }
  const pdf::RenewAppearance& GetRenewAppearance() const { return renew_appearance_; }

  void MarkChanged() { changed_ = true; }
  void ReportChanging(const CJXQPDF_FormField& field);  // before each change of its value
  bool IsChanged() const { return changed_; }

  // ---- Loading ----
  void InterFormLoadFields();
  void InterFormReload();  // after the document's fields were changed behind the form's back
  void InterFormUnload();
  // Fields of which the form does not know, but which a page shows.
  void InterFormLoadPageFields(const CJXQPDF_Dictionary& page);
  // Both return null for a dictionary without a name.
  CJXQPDF_FormField* InterFormRegisterFieldDict(CJXQPDF_Dictionary& dictionary);
  CJXQPDF_FormControl* InterFormAddControl(CJXQPDF_FormField& field, CJXQPDF_Dictionary& widget);
  // Makes "AcroForm" if need be.
  void InterFormAddToFieldsArray(CJXQPDF_Dictionary& field);

  // ---- Fields; a prefix such as "order" stands for "order.date" and "order.total" ----
  const std::vector<CJXQPDF_FormField*>& GetFields();
  int InterFormCountFields(std::u16string_view prefix = {});
  CJXQPDF_FormField* InterFormGetField(int index, std::u16string_view prefix = {});
  std::vector<CJXQPDF_FormField*> GetFieldsUnder(std::u16string_view prefix) {
    GetFields();
    return FieldsBelow(prefix);
  }
  CJXQPDF_FormField* GetFieldByName(std::u16string_view full_name);
  bool InterFormContainsField(const CJXQPDF_FormField* field);
  CJXQPDF_FormField* InterFormGetFieldByDict(const CJXQPDF_Dictionary* field);
  CJXQPDF_FormControl* InterFormGetControlByDict(const CJXQPDF_Dictionary* widget) const;

  // ---- The order in which fields are calculated ----
  int InterFormCountCalcOrderFields() const;
  CJXQPDF_FormField* InterFormGetCalcOrderField(int index);
  int InterFormGetCalcOrderIndex(const CJXQPDF_FormField* field) const;  // -1: not calculated

  // ---- Entries that hold for all fields ----
  bool InterFormNeedsAppearances() const;
  int InterFormGetAlignment() const;
  CJXQ_ByteString InterFormGetDefaultAppearance() const;
  std::shared_ptr<CJXQPDF_Font> InterFormGetFontByKey(std::string_view key) const;

  // ---- Actions ----
  // False if it was refused.
  bool InterFormResetFields(const pdf::FieldFilter& filter, pdf::Notify notify);
  // Returns null if none is missing.
  CJXQPDF_FormField* InterFormFindMissingRequiredField(const pdf::FieldFilter& filter = {});
  // `document_path` may be empty; a simple reference is a string instead of a dictionary. Null when paused.
  std::unique_ptr<CJXQPDF_FDFDocument> InterFormExportFieldsToFdf(std::u16string_view document_path,
                                                                  const pdf::FieldFilter& filter = {},
                                                                  bool simple_reference = true,
                                                                  IJXQ_Pause* pause = nullptr);

 private:
  struct NameNode;
  struct LoadedFields;

  void LoadFieldTree(CJXQPDF_Dictionary* dictionary, int depth);
  void LoadWidgetsOf(const CJXQPDF_Dictionary& page);
  NameNode* FindNode(std::u16string_view path, bool create);
  void CollectFields(const NameNode& node, int depth, std::vector<CJXQPDF_FormField*>& fields) const;
  std::vector<CJXQPDF_FormField*> FieldsBelow(std::u16string_view prefix);
  std::vector<CJXQPDF_FormField*> Select(const pdf::FieldFilter& filter);

  CJXQPDF_Document& document_;
  const pdf::RenewAppearance renew_appearance_;
  CJXQPDF_Dictionary* dictionary_;
  CJXQPDF_FormNotify* notify_ = nullptr;
  bool changed_ = false;
  bool is_loaded_ = false;

  mutable std::recursive_mutex mutex_;
  std::unique_ptr<NameNode> names_;
  std::vector<std::unique_ptr<CJXQPDF_FormField>> fields_;
  std::unordered_map<const CJXQPDF_Dictionary*, std::unique_ptr<CJXQPDF_FormControl>> controls_;
  std::unordered_set<const CJXQPDF_Dictionary*> visited_;  // nodes of the field tree
  std::vector<CJXQPDF_FormField*> ordered_;                // as the names hang together
  bool is_ordered_ = false;
};

// Whether fields that change get new appearances; holds for all forms. Whoever fills many fields can switch
// it off, and then call FormFieldRefreshWidgetAppearances once for each.
void SetFormAppearanceUpdateSwitch(bool on);
bool GetFormAppearanceUpdateSwitch();

// The names of the field and its ancestors, joined by dots.
CJXQ_WideString FieldDictGetFullName(const CJXQPDF_Dictionary* field);
