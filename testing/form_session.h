/*
 * Holds a document with its form environment and plays the application around them. The
 * environment gets the session as its host, so what the form asks for arrives in the overrides
 * here: scripts are looked up in a map, requests are noted as text in calls, and submitted data is
 * kept. A test fills scripts, opens a page, acts on its view and then reads field values or those
 * records.
 */
#pragma once

// A document that somebody fills in, for tests. Its scripts are functions of the test: the text of a script
// is the name of one.
//
//   test::FormSession session(pdf_bytes);
//   session.scripts[u"double it"] = [](const pdf::ScriptEvent& event) { event.data->value +=
//   event.data->value; }; CPDFSDK_ViewPage& view = session.Open(0);

#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/test_document.h"

namespace test {

class FormSession : public pdf::FormHost {
 public:
  explicit FormSession(std::string_view pdf_bytes) : document_(pdf_bytes) {
    // Done in the body because environment is declared before document_, so its initializer would
    // run before the document exists. Virtual calls made from here reach this class, not one
    // derived from it.
    environment = CreateFormFillEnvironment(*document_, *this);
  }
  // Left to the order of the members, document_ and pages_ would go first. A test that keeps its
  // own copy of this shared pointer would keep the environment beyond them.
  ~FormSession() override { environment.reset(); }  // it needs the document

  CJXQPDF_Document& document() { return *document_; }
  CPDFSDK_FormFillDoc& sdk() { return environment->EnvGetSDKDocument(); }
  CPDFSDK_InterForm& form() { return sdk().FormFillGetOrCreateInterForm(); }
  CJXQPDF_FormField* Field(std::u16string_view name) { return form().GetInterForm().GetFieldByName(name); }
  // The field has to exist; Field() gives the pointer where that is in question.
  std::u16string Value(std::u16string_view name) { return Field(name)->FormFieldGetValue(); }
  // The first widget of that name, or null if there is none.
  CPDFSDK_Widget* Widget(std::u16string_view name) {
    const std::vector<CPDFSDK_Widget*> widgets = form().GetWidgetsByName(name);
    return widgets.empty() ? nullptr : widgets.front();
  }

  // Each call loads a page of its own, even for the same index. The pages are held by pointer, so
  // the address that the view was made for stays the same while the vector grows.
  CPDFSDK_ViewPage& Open(int index) {
    auto page = std::make_unique<CJXQPDF_Page>();
    page->Load(&*document_, document_->GetPage(index));
    pages_.push_back(std::move(page));
    return *sdk().FormFillEnvGetPageView(pages_.back().get(), /*create=*/true);
  }

  // As a script would.
  void RemoveField(std::u16string_view name) {
    CJXQPDF_Array& fields = *document_->GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields");
    const CJXQPDF_Dictionary& field = Field(name)->GetDict();
    // Goes from the last entry to the first, so that a removal does not shift those still to be
    // looked at. Entries are compared by address with the field's dictionary, and only the top
    // level of Fields is searched.
    for (size_t i = fields.size(); i-- > 0;) {
      if (fields.GetDirectObjectAt(i) == &field) fields.RemoveAt(i);
    }
    // Found by the field's name, so this comes before the form is reloaded without that field.
    if (CPDFSDK_Widget* const widget = Widget(name))
      widget->GetPageView().PageViewRemoveAnnotWrapper(*widget->GetPDFAnnot());
    form().GetInterForm().InterFormReload();
  }

  // std::less<> lets find() take the string view of a script without making a string.
  std::map<std::u16string, std::function<void(const pdf::ScriptEvent&)>, std::less<>> scripts;
  std::vector<std::string> calls;  // what was asked of the application

  std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment&) override {
    class Runtime : public pdf::ScriptRuntime {
     public:
      explicit Runtime(FormSession& session) : session_(session) {}
      pdf::ScriptResult Run(std::u16string_view script, const pdf::ScriptEvent& event) override {
        const auto function = session_.scripts.find(script);
        // The map is asked at each run, so a test can add or replace functions at any time. A
        // script without a function gets a default result and is not marked as run.
        if (function == session_.scripts.end()) return {};
        function->second(event);
        return {.ran = true, .message = {}};
      }

     private:
      FormSession& session_;
    };
    return std::make_unique<Runtime>(*this);
  }
  bool Permits(pdf::OutsideAccess, std::u16string_view target) override {
    // Each UTF-16 unit is cut to one char, so the record is readable for ASCII targets. It is made
    // whether or not access is then given.
    calls.push_back("permits " + std::string(target.begin(), target.end()));
    return permits;
  }
  void OpenUri(std::string_view uri) override { calls.push_back("open " + std::string(uri)); }
  void Print(const pdf::PrintJob&) override { calls.push_back("print"); }
  void GoToDestination(int page_index, pdf::ZoomMode mode, std::span<const float> parameters) override {
    std::string call =
        "go to " + std::to_string(page_index) + " mode " + std::to_string(static_cast<int>(mode));
    // Page 2, mode 1 and the parameters NaN and 700.5 give "go to 2 mode 1 same 700": fractions
    // are cut off.
    for (const float parameter : parameters)
      call += std::isnan(parameter) ? " same" : " " + std::to_string(static_cast<int>(parameter));
    calls.push_back(call);
  }
  // A copy, so it outlives the data handed in. A later submission replaces it, and calls gets no
  // entry.
  void SubmitForm(base::ByteSpan data, std::u16string_view) override { submitted = base::AsText(data); }
  std::u16string GetDocumentPath() override { return u"/home/somebody/letters/form.pdf"; }

  bool permits = true;
  std::string submitted;
  std::shared_ptr<CPDFDoc_Environment> environment;

 private:
  TestDocument document_;
  std::vector<std::unique_ptr<CJXQPDF_Page>> pages_;
};

}  // namespace test
