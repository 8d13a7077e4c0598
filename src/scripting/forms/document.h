#pragma once

// The document as scripts see it. Its members are global names of every script.

#include <string_view>
#include <vector>

#include "pdf/core/objects/fwd.h"
#include "scripting/engine/native_classes.h"
#include "scripting/forms/field_changes.h"

class CJS_Document final : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;

  // There is one for each runtime.
  static CJS_Document& Of(const CJS_Runtime& runtime);

  // Changes of fields that asked for a delay, until they end it.
  void QueueFieldChange(scripting::DelayedFieldChange change) {
    delayed_changes_.push_back(std::move(change));
  }
  void ApplyQueuedFieldChanges(const scripting::FieldPlace& place);

  // ---- Members, in document.cpp ----
  template <const char* key>
  CJXQ_WideString GetInfoText();
  template <const char* key>
  void SetInfoText(const CJS_ScriptValue& value);
  CJS_ScriptValue GetInfoObject();
  void SetInfoObject(const CJS_ScriptValue& value);
  CJXQ_WideString GetBaseUrl() { return base_url_; }
  void SetBaseUrl(const CJS_ScriptValue& value) { base_url_ = value.ToWideString(); }
  bool GetCalculate();
  void SetCalculate(const CJS_ScriptValue& value);
  int GetDelay() { return delays_; }
  void SetDelay(const CJS_ScriptValue& value);
  bool GetDirty();
  void SetDirty(const CJS_ScriptValue& value);
  CJXQ_WideString GetDocumentFileName();
  CJXQ_WideString GetPath();
  double GetFileSize();
  int GetExternal() { return 1; }
  int GetNumFields();
  int GetNumPages();

  // ---- In document_form.cpp ----
  void CalculateNow(const scripting::Arguments& arguments);
  CJS_ScriptValue GetField(const scripting::Arguments& arguments);
  CJXQ_WideString GetNthFieldName(const scripting::Arguments& arguments);
  void RemoveField(const scripting::Arguments& arguments);
  void ResetForm(const scripting::Arguments& arguments);
  void SubmitForm(const scripting::Arguments& arguments);

  // ---- In page_words.cpp ----
  CJXQ_WideString GetPageNthWord(const scripting::Arguments& arguments);
  int GetPageNumWords(const scripting::Arguments& arguments);

  // ---- In host_requests.cpp ----
  void MailDoc(const scripting::Arguments& arguments);
  void MailForm(const scripting::Arguments& arguments);
  void Print(const scripting::Arguments& arguments);
  CJS_ScriptValue GetPrintParams(const scripting::Arguments& arguments);
  CJS_ScriptValue GetPageNum();
  void SetPageNum(const CJS_ScriptValue& value);

  // ---- In document_icons.cpp ----
  void AddIcon(const scripting::Arguments& arguments);
  CJS_ScriptValue GetIcon(const scripting::Arguments& arguments);
  void RemoveIcon(const scripting::Arguments& arguments);
  CJS_ScriptValue GetIcons();

 private:
  struct NamedIcon {
    CJXQ_WideString name;
    unsigned stream = 0;  // its object number
  };
  // The words of the page that was asked for last, while one script runs.
  struct PageWords {
    int run = -1, page = -1;
    std::vector<CJXQ_WideString> words;
  };

  CJXQPDF_Dictionary& InfoDictionary();
  void RequirePermission(unsigned any_of);
  const std::vector<CJXQ_WideString>& WordsOf(int page);

  CJXQ_WideString base_url_;
  bool delays_ = false;
  std::vector<scripting::DelayedFieldChange> delayed_changes_;
  std::vector<NamedIcon> icons_;
  bool has_had_icons_ = false;
  PageWords words_;
};
