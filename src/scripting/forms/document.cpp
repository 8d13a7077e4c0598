#include "scripting/forms/document.h"

#include "pdf/core/objects/document.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/form_access.h"
#include "scripting/forms/host_paths.h"

using scripting::ScriptError;

CJS_Document& CJS_Document::Of(const CJS_Runtime& runtime) {
  return *runtime.GetGlobalThis().ToNativeObject<CJS_Document>();
}

void CJS_Document::RequirePermission(unsigned any_of) {
  if (!scripting::DocumentOf(GetRuntime()).CheckPermission(any_of)) throw ScriptError();
}

// ---- Delayed changes of fields ----

void CJS_Document::ApplyQueuedFieldChanges(const scripting::FieldPlace& place) {
  // A change runs scripts, which may queue others.
  std::vector<scripting::DelayedFieldChange> due;
  std::erase_if(delayed_changes_, [&](scripting::DelayedFieldChange& change) {
    if (!(change.place == place)) return false;
    due.push_back(std::move(change));
    return true;
  });
  for (const scripting::DelayedFieldChange& change : due) {
    change.apply(scripting::DocumentOf(GetRuntime()), change.place);
  }
}

void CJS_Document::SetDelay(const CJS_ScriptValue& value) {
  RequirePermission(scripting::kMayModify);
  delays_ = value.ToBool();
  const std::vector<scripting::DelayedFieldChange> changes = std::exchange(delayed_changes_, {});
  if (delays_) return;
  for (const scripting::DelayedFieldChange& change : changes) {
    change.apply(scripting::DocumentOf(GetRuntime()), change.place);
  }
}

// ---- What the document says of itself ----

CJXQPDF_Dictionary& CJS_Document::InfoDictionary() {
  CJXQPDF_Dictionary* const info = scripting::DocumentOf(GetRuntime()).GetPDFDocument().GetInfo();
  if (!info) throw ScriptError();
  return *info;
}

template <const char* key>
CJXQ_WideString CJS_Document::GetInfoText() {
  return InfoDictionary().GetUnicodeTextFor(key);
}

template <const char* key>
void CJS_Document::SetInfoText(const CJS_ScriptValue& value) {
  CJXQPDF_Dictionary& info = InfoDictionary();
  RequirePermission(scripting::kMayModify);
  info.SetUnicodeTextFor(key, value.ToWideString());
  info.MarkChanged();
  scripting::DocumentOf(GetRuntime()).SetChanged();
}

CJS_ScriptValue CJS_Document::GetInfoObject() {
  const CJXQPDF_Dictionary& info = InfoDictionary();
  const CJS_ScriptValue result = CJS_ScriptValue::NewObject();
  for (const char* const key : {"Author", "Title", "Subject", "Keywords", "Creator", "Producer",
                                "CreationDate", "ModDate", "Trapped"}) {
    result.PutValue(CJXQ_WideString::FromUTF8(key), info.GetUnicodeTextFor(key));
  }
  for (const auto& [key, entry] : info) {
    const CJXQPDF_Object* const value = entry->GetDirect();
    if (!value) continue;
    const CJXQ_WideString name = CJXQ_WideString::FromUTF8(key);
    if (value->IsString() || value->IsName()) result.PutValue(name, value->GetUnicodeText());
    if (value->IsNumber()) result.PutValue(name, static_cast<double>(value->GetNumber()));
    if (value->IsBoolean()) result.PutValue(name, value->GetInteger() > 0);
  }
  return result;
}

void CJS_Document::SetInfoObject(const CJS_ScriptValue&) { InfoDictionary(); }

bool CJS_Document::GetCalculate() { return scripting::FormOf(GetRuntime()).IsCalculateEnabled(); }
void CJS_Document::SetCalculate(const CJS_ScriptValue& value) {
  scripting::FormOf(GetRuntime()).SetCalculateEnabled(value.ToBool());
}

bool CJS_Document::GetDirty() { return scripting::DocumentOf(GetRuntime()).IsDocumentChanged(); }
void CJS_Document::SetDirty(const CJS_ScriptValue& value) {
  scripting::EnvironmentOf(GetRuntime()).SetChanged(value.ToBool());
}

int CJS_Document::GetNumFields() {
  return scripting::FormOf(GetRuntime()).GetInterForm().InterFormCountFields();
}
int CJS_Document::GetNumPages() { return scripting::DocumentOf(GetRuntime()).GetPageCount(); }

// ---- Its file ----

CJXQ_WideString CJS_Document::GetDocumentFileName() {
  const std::u16string path = GetRuntime().GetEnvironment().GetHost().GetDocumentPath();
  const size_t slash = path.find_last_of(u"/\\");
  return slash == path.npos ? CJXQ_WideString() : CJXQ_WideString(path.substr(slash + 1));
}

CJXQ_WideString CJS_Document::GetPath() {
  return scripting::ToPdfPath(GetRuntime().GetEnvironment().GetHost().GetDocumentPath());
}

double CJS_Document::GetFileSize() {
  if (GetRuntime().GetEnvironment().GetHost().GetDocumentPath().empty()) return 0;
  return static_cast<double>(scripting::DocumentOf(GetRuntime()).GetPDFDocument().GetFileSize());
}

// ---- The class ----

namespace {

using scripting::IdleMethod;
using scripting::IdleProperty;
using scripting::Method;
using scripting::Property;
using scripting::ReadOnly;

template <const char* key>
constexpr scripting::ClassMember InfoProperty(const char* name) {
  return Property<&CJS_Document::GetInfoText<key>, &CJS_Document::SetInfoText<key>>(name);
}
constexpr char kAuthor[] = "Author", kCreationDate[] = "CreationDate", kCreator[] = "Creator",
               kKeywords[] = "Keywords", kModDate[] = "ModDate", kProducer[] = "Producer",
               kSubject[] = "Subject", kTitle[] = "Title";

int CountAnnots3D(CJS_Runtime&, const scripting::Arguments&) { return 8; }
void Fail(CJS_Runtime&, const scripting::Arguments&) { throw ScriptError(); }

constexpr scripting::ClassMember kDocumentMembers[] = {
    IdleProperty("ADBE"),
    InfoProperty<kAuthor>("author"),
    Property<&CJS_Document::GetBaseUrl, &CJS_Document::SetBaseUrl>("baseURL"),
    IdleProperty("bookmarkRoot"),
    Property<&CJS_Document::GetCalculate, &CJS_Document::SetCalculate>("calculate"),
    IdleProperty("Collab"),
    InfoProperty<kCreationDate>("creationDate"),
    InfoProperty<kCreator>("creator"),
    Property<&CJS_Document::GetDelay, &CJS_Document::SetDelay>("delay"),
    Property<&CJS_Document::GetDirty, &CJS_Document::SetDirty>("dirty"),
    ReadOnly<&CJS_Document::GetDocumentFileName>("documentFileName"),
    Property<&CJS_Document::GetExternal, &scripting::IgnoreValue>("external"),
    ReadOnly<&CJS_Document::GetFileSize>("filesize"),
    ReadOnly<&CJS_Document::GetIcons>("icons"),
    Property<&CJS_Document::GetInfoObject, &CJS_Document::SetInfoObject>("info"),
    InfoProperty<kKeywords>("keywords"),
    IdleProperty("layout"),
    IdleProperty("media"),
    InfoProperty<kModDate>("modDate"),
    IdleProperty("mouseX"),
    IdleProperty("mouseY"),
    ReadOnly<&CJS_Document::GetNumFields>("numFields"),
    ReadOnly<&CJS_Document::GetNumPages>("numPages"),
    Property<&CJS_Document::GetPageNum, &CJS_Document::SetPageNum>("pageNum"),
    IdleProperty("pageWindowRect"),
    ReadOnly<&CJS_Document::GetPath>("path"),
    InfoProperty<kProducer>("producer"),
    InfoProperty<kSubject>("subject"),
    InfoProperty<kTitle>("title"),
    IdleProperty("zoom"),
    IdleProperty("zoomType"),

    IdleMethod("addAnnot"),
    IdleMethod("addField"),
    Method<&CJS_Document::AddIcon>("addIcon"),
    IdleMethod("addLink"),
    Method<&CJS_Document::CalculateNow>("calculateNow"),
    IdleMethod("closeDoc"),
    IdleMethod("createDataObject"),
    IdleMethod("deletePages"),
    IdleMethod("exportAsText"),
    IdleMethod("exportAsFDF"),
    IdleMethod("exportAsXFDF"),
    IdleMethod("extractPages"),
    IdleMethod("getAnnot"),
    IdleMethod("getAnnots"),
    IdleMethod("getAnnot3D"),
    Method<&CountAnnots3D>("getAnnots3D"),
    Method<&CJS_Document::GetField>("getField"),
    Method<&CJS_Document::GetIcon>("getIcon"),
    IdleMethod("getLinks"),
    Method<&CJS_Document::GetNthFieldName>("getNthFieldName"),
    IdleMethod("getOCGs"),
    IdleMethod("getPageBox"),
    Method<&CJS_Document::GetPageNthWord>("getPageNthWord"),
    Method<&Fail>("getPageNthWordQuads"),
    Method<&CJS_Document::GetPageNumWords>("getPageNumWords"),
    Method<&CJS_Document::GetPrintParams>("getPrintParams"),
    IdleMethod("getURL"),
    IdleMethod("importAnFDF"),
    IdleMethod("importAnXFDF"),
    IdleMethod("importTextData"),
    IdleMethod("insertPages"),
    Method<&CJS_Document::MailDoc>("mailDoc"),
    Method<&CJS_Document::MailForm>("mailForm"),
    Method<&CJS_Document::Print>("print"),
    Method<&CJS_Document::RemoveField>("removeField"),
    Method<&CJS_Document::RemoveIcon>("removeIcon"),
    IdleMethod("replacePages"),
    Method<&CJS_Document::ResetForm>("resetForm"),
    IdleMethod("saveAs"),
    Method<&CJS_Document::SubmitForm>("submitForm"),
};

}  // namespace

const scripting::NativeClass scripting::kDocumentClass = {.name = "Document",
                                                          .kind = ObjectKind::Global,
                                                          .members = kDocumentMembers,
                                                          .create = scripting::Create<CJS_Document>};
