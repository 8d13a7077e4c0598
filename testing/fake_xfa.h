/*
 * Plays an XFA engine whose answers come from settings. The engine copies its settings into each
 * form it creates, so a later change to them reaches only forms created afterwards. A form is both
 * document and layout view; laying it out adds or removes pages until the count fits and tells the
 * provider about each one.
 */
#pragma once

// An XFA engine whose form has as many pages as a test says, and an environment with scripts for it.

#include <memory>
#include <vector>

#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/xfa_providers.h"

namespace test {

struct FakeXfaSettings {
  pdf::ScriptEngineState scripts = pdf::ScriptEngineState::Ready;
  bool is_static = false;
  bool loads = true;
  bool lays_out = true;
  int page_count = 3;
};

struct FakeXfaPage : IXFA_PageView {
  explicit FakeXfaPage(int index) : index(index) {}
  pdf::XfaRect GetViewPageRect() const override { return {0, 0, 600, 800}; }
  int GetViewPageIndex() const override { return index; }
  void LoadViewPage() override {}

  int index;
};

struct FakeXfaForm : IXFA_Doc, IXFA_DocView {
  FakeXfaForm(IXFA_DocProvider& provider, const FakeXfaSettings& settings)
      : provider(provider), settings(settings) {}

  void SetPageCount(int count) {
    // Pages go from the end, and the provider hears of each while it still exists. From 3 to 1,
    // index 2 is removed, then index 1.
    while (CountViewPages() > count) {
      provider.OnPageViewEvent(*pages.back(), pdf::PageViewEvent::Removed);
      pages.pop_back();
    }
    while (CountViewPages() < count) {
      // The count before the page is added becomes its index, so index and place in the vector
      // agree. The page is stored before the event, so a provider that asks for it by index finds
      // it.
      pages.push_back(std::make_unique<FakeXfaPage>(CountViewPages()));
      provider.OnPageViewEvent(*pages.back(), pdf::PageViewEvent::Added);
    }
  }

  void BeginLoad() override {}
  bool ContinueLoad() override { return settings.loads; }
  void EndLoad() override {}
  bool IsStatic() const override { return settings.is_static; }
  void SetScriptEngine(pdf::ScriptRuntime&) override {}
  // The form is its own view, so the view lives no longer than the document.
  IXFA_DocView* CreateView() override { return this; }
  void CloseDocument() override {}
  std::optional<std::string> SavePacket(std::string_view name) const override {
    // The "form" packet is always missing; any other name gets the same data.
    return name == "form" ? std::nullopt : std::optional(data);
  }
  bool HasEmptyRequiredField() override { return lacks_value; }
  bool BeginLayout() override { return settings.lays_out; }
  // Laying out again with an unchanged count sends no events. After a test's own SetPageCount, it
  // brings back the count in the settings.
  void ContinueLayout() override { SetPageCount(settings.page_count); }
  void EndLayout() override {}
  int CountViewPages() const override { return static_cast<int>(pages.size()); }
  IXFA_PageView* GetViewPage(int index) const override {
    return index < CountViewPages() ? pages[index].get() : nullptr;
  }

  std::string data;
  bool lacks_value = false;
  IXFA_DocProvider& provider;
  FakeXfaSettings settings;
  std::vector<std::unique_ptr<FakeXfaPage>> pages;
};

struct FakeXfaEngine : IXFA_App {
  explicit FakeXfaEngine(const FakeXfaSettings& settings = {}) : settings(settings) {}
  pdf::ScriptEngineState InitJSEngine() override { return settings.scripts; }
  std::unique_ptr<IXFA_Doc> CreateDocument(IXFA_DocProvider& provider, CJXQPDF_Document&) override {
    auto form = std::make_unique<FakeXfaForm>(provider, settings);
    // Not owned: the caller gets the form, and this pointer is good only while the caller keeps
    // it.
    last_form = form.get();
    return form;
  }

  FakeXfaSettings settings;
  FakeXfaForm* last_form = nullptr;
};

struct ScriptedEnvironment : pdf::FormEnvironment, pdf::ScriptRuntime {
  using FormEnvironment::FormEnvironment;
  // The environment is its own script runtime, so the two share one lifetime.
  ScriptRuntime* GetJSRuntime() override { return this; }
};

}  // namespace test
