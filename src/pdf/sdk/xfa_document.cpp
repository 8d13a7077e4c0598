#include "pdf/sdk/xfa_document.h"

#include <algorithm>

#include "pdf/core/objects/document.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_page.h"

using pdf::XfaFormType;
using pdf::XfaLoadResult;

XfaFormType DocHasXFAForm(const CJXQPDF_Document& document) {
  const CJXQPDF_Dictionary* root = document.GetRoot();
  const CJXQPDF_Dictionary* form = root ? root->GetDictFor("AcroForm") : nullptr;
  if (!form || !form->KeyExist("XFA")) return XfaFormType::None;
  return root->GetBooleanForOr("NeedsRendering", false) ? XfaFormType::Dynamic : XfaFormType::Static;
}

CPDFXFA_Document::~CPDFXFA_Document() {
  CloseXFA();
  for (const auto& page : LivingPages()) {
    page->SetPDFPage(nullptr);
    page->document_ = nullptr;
  }
}

void CPDFXFA_Document::AttachSDKDocument(const std::shared_ptr<pdf::FormEnvironment>& environment) {
  environment_ = environment;
  if (app_.AddEnvironment(environment) && form_ && form_->HasScripts())
    BindScriptRuntime(environment->GetJSRuntime());
}

void CPDFXFA_Document::BindScriptRuntime(pdf::ScriptRuntime* runtime) {
  if (form_ && runtime) form_->SetScriptEngine(*runtime);
}

XfaLoadResult CPDFXFA_Document::LoadXFA() {
  IXFA_App* engine = app_.GetXFAEngine();
  if (!engine) return XfaLoadResult::NoEngine;
  CloseXFA();
  UnlistAll();

  form_ = engine->CreateDocument(*this, document_);
  if (!form_) return XfaLoadResult::LoadFailed;
  form_->BeginLoad();
  if (!form_->ContinueLoad()) {
    CloseXFA();
    return XfaLoadResult::LoadFailed;
  }
  form_->EndLoad();
  type_ = form_->IsStatic() ? XfaFormType::Static : XfaFormType::Dynamic;

  const auto environment = environment_.lock();
  const bool has_scripts = form_->HasScripts();
  pdf::ScriptRuntime* runtime = has_scripts && environment ? environment->GetJSRuntime() : nullptr;
  BindScriptRuntime(runtime);  // a form without scripts can still be read

  view_ = form_->CreateView();
  if (!view_ || !view_->BeginLayout()) {
    CloseXFA();
    return XfaLoadResult::LayoutFailed;
  }
  if (environment) environment->SetXfaWidgetHandler(view_->GetWidgetHandler());
  view_->ContinueLayout();
  view_->EndLayout();
  return runtime || !has_scripts ? XfaLoadResult::Loaded : XfaLoadResult::NoScripts;
}

void CPDFXFA_Document::CloseXFA() {
  if (form_) form_->CloseDocument();
  const auto environment = environment_.lock();
  if (environment && view_) environment->SetXfaWidgetHandler(nullptr);
  for (const auto& page : LivingPages()) page->view_ = nullptr;
  laid_out_.clear();
  view_ = nullptr;
  form_.reset();
}

int CPDFXFA_Document::GetPageCount() const {
  if (!IsDynamic()) return document_.GetPageCount();
  return view_ ? std::max(view_->CountViewPages(), 0) : 0;
}

std::shared_ptr<CPDFXFA_Page> CPDFXFA_Document::GetPage(int index) {
  if (index < 0) return nullptr;
  if (index >= std::ssize(pages_) && index < GetPageCount()) pages_.resize(GetPageCount());
  const bool has_slot = index < std::ssize(pages_);
  std::shared_ptr<CPDFXFA_Page> page = has_slot ? pages_[index].lock() : nullptr;
  if (page) return page;

  page = std::make_shared<CPDFXFA_Page>(*this, index);
  std::weak_ptr<CPDFXFA_Page> watched = page;
  if (has_slot) {
    pages_[index] = watched;
  } else {
    Unlist(watched);
  }
  return page;
}

void CPDFXFA_Document::RearrangePages(const std::vector<std::shared_ptr<CPDFXFA_Page>>& pages) {
  UnlistAll();
  for (size_t index = 0; index < pages.size(); ++index) {
    if (pages[index]) pages[index]->index_ = static_cast<int>(index);
  }
  pages_.assign(pages.begin(), pages.end());
  std::erase_if(unlisted_, [this](const auto& watched) {
    const auto page = watched.lock();
    return !page || (page->index_ < std::ssize(pages_) && pages_[page->index_].lock() == page);
  });
}

void CPDFXFA_Document::RemovePage(const CPDFXFA_Page& page) {
  if (page.index_ < std::ssize(pages_) && pages_[page.index_].lock().get() == &page)
    Unlist(pages_[page.index_]);
}

bool CPDFXFA_Document::ContainsPage(const CPDFXFA_Page* page) const {
  return page && std::ranges::any_of(pages_, [page](const auto& slot) { return slot.lock().get() == page; });
}

std::shared_ptr<CPDFXFA_Page> CPDFXFA_Document::FindPageByView(const IXFA_PageView* view) const {
  if (!view || !IsDynamic()) return nullptr;
  const size_t index = static_cast<size_t>(std::max(view->GetViewPageIndex(), 0));
  if (auto page = index < pages_.size() ? pages_[index].lock() : nullptr; page && page->view_ == view)
    return page;
  for (const auto& slot : pages_) {
    if (auto page = slot.lock(); page && page->view_ == view) return page;
  }
  return nullptr;
}

void CPDFXFA_Document::OnPageViewEvent(IXFA_PageView& view, pdf::PageViewEvent event) {
  const auto tell_host = [&](const CPDFXFA_Page& page) {
    if (const auto environment = environment_.lock())
      environment->GetHost().OnPageViewEvent(page.index_, event);
  };
  if (event == pdf::PageViewEvent::Added) {
    const std::shared_ptr<CPDFXFA_Page> page = GetPage(view.GetViewPageIndex());
    if (!page) return;
    page->view_ = &view;
    laid_out_.insert(page);
    tell_host(*page);
    return;
  }
  for (const auto& page : LivingPages()) {
    if (page->view_ != &view) continue;
    RemovePage(*page);
    tell_host(*page);
    page->view_ = nullptr;
    laid_out_.erase(page);
  }
}

std::vector<std::shared_ptr<CPDFXFA_Page>> CPDFXFA_Document::LivingPages() const {
  std::vector<std::shared_ptr<CPDFXFA_Page>> living;
  for (const WatchedPages* pages : {&pages_, &unlisted_}) {
    for (const auto& watched : *pages) {
      if (auto page = watched.lock()) living.push_back(std::move(page));
    }
  }
  return living;
}

// The page is still watched, since it must learn when its view or its document goes.
void CPDFXFA_Document::Unlist(std::weak_ptr<CPDFXFA_Page>& slot) {
  if (slot.expired()) return;
  if (unlisted_.size() == unlisted_.capacity()) {
    std::erase_if(unlisted_, [](const auto& watched) { return watched.expired(); });
  }
  unlisted_.push_back(std::move(slot));
}

void CPDFXFA_Document::UnlistAll() {
  for (auto& slot : pages_) Unlist(slot);
  pages_.clear();
}
