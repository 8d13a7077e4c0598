// The document's answers to the XFA engine. Without an environment it does nothing and knows nothing.

#include <algorithm>

#include "base/numbers.h"
#include "pdf/core/objects/document.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_page.h"

using pdf::XfaRect;

namespace {

// How far a popup can reach on either side of its anchor as the widget is turned, and how far it must shift
// to stay in view.
struct PopupRoom {
  float below, above, shift;
};

PopupRoom MeasureRoom(const XfaRect& anchor, const CJXQ_FloatRect& view, int rotation) {
  const float left = anchor.x - view.left;
  const float right = view.right - anchor.Right();
  const float before = anchor.y - view.bottom;
  const float behind = view.top - anchor.Bottom();
  switch (rotation) {
    case 90:
      return {right, left, std::min(before, 0.0f)};
    case 180:
      return {before, behind, std::min(left, 0.0f)};
    case 270:
      return {left, right, std::min(behind, 0.0f)};
    default:
      return {behind, before, std::min(right, 0.0f)};
  }
}

pdf::XfaFormSettings* SettingsOf(const std::weak_ptr<pdf::FormEnvironment>& watched) {
  const auto environment = watched.lock();
  return environment ? environment->GetXfaFormSettings() : nullptr;
}

}  // namespace

std::shared_ptr<pdf::FormEnvironment> CPDFXFA_Document::DynamicEnvironment() const {
  return IsDynamic() ? environment_.lock() : nullptr;
}

CPDFXFA_Document::ShownPage CPDFXFA_Document::FindShownPage(const IXFA_PageView* view) const {
  const ShownPage shown{environment_.lock(), FindPageByView(view)};
  return shown.environment && shown.page ? shown : ShownPage();
}

std::shared_ptr<void> CPDFXFA_Document::TakeTurn() { return app_.TakeTurn(environment_); }

void CPDFXFA_Document::MarkDocumentChanged() {
  if (const auto environment = environment_.lock()) environment->SetChanged(true);
}

bool CPDFXFA_Document::IsDocumentChanged() const {
  const auto environment = environment_.lock();
  return environment && environment->IsChanged();
}

void CPDFXFA_Document::RepaintViewRect(const IXFA_PageView& view, const XfaRect& rect) {
  const auto [environment, page] = FindShownPage(&view);
  if (!page) return;
  constexpr float kFrame = 1;  // which may reach out of its box
  environment->GetHost().Repaint(*page, {.left = rect.x - kFrame,
                                         .right = rect.Right() + kFrame,
                                         .bottom = rect.Bottom() + kFrame,
                                         .top = rect.y - kFrame});
}

void CPDFXFA_Document::RepaintWidget(const IXFA_Widget& widget) {
  if (const IXFA_PageView* view = widget.GetWidgetPage()) RepaintViewRect(*view, widget.GetWidgetRect());
}

void CPDFXFA_Document::ShowCaret(const IXFA_Widget& widget, bool visible, const XfaRect& anchor) {
  const auto [environment, page] = FindShownPage(widget.GetWidgetPage());
  if (!page) return;
  environment->GetHost().ShowCaret(
      *page, visible,
      {.left = anchor.x, .right = anchor.Right(), .bottom = anchor.y, .top = anchor.Bottom()});
}

std::optional<XfaRect> CPDFXFA_Document::PlacePopup(const IXFA_Widget& widget,
                                                    const pdf::PopupRequest& request) {
  const auto [environment, page] = FindShownPage(widget.GetWidgetPage());
  if (!page) return std::nullopt;
  const int rotation = widget.GetRotation();
  const PopupRoom room = MeasureRoom(request.anchor, environment->GetHost().GetPageViewRect(*page), rotation);
  const int below = base::ToIntClamped(room.below);
  const int above = base::ToIntClamped(room.above);
  if (below <= 0 && above <= 0) return std::nullopt;

  XfaRect popup = request.popup;
  popup.x += room.shift;
  const bool is_sideways = rotation == 90 || rotation == 270;
  if (!is_sideways && rotation != 0 && rotation != 180) return popup;
  popup.height = std::min(std::max<float>(std::max(below, above), request.min_height), request.max_height);
  popup.y = below <= above ? -popup.height : is_sideways ? request.anchor.width : request.anchor.height;
  return popup;
}

// Applications without a menu of their own for such forms show the one of other fields.
unsigned CPDFXFA_Document::ShowWidgetMenu(IXFA_Widget& widget, CJXQ_PointF point) {
  const auto [environment, page] = FindShownPage(widget.GetWidgetPage());
  if (!page) return 0;
  const unsigned offered = widget.GetMenuItems();
  if (environment->GetHost().ShowMenu(*page, widget, offered, point)) return 0;
  constexpr struct {
    unsigned item;
    int label_index;
    const char16_t* label;
  } kItems[] = {{pdf::kMenuUndo, 0, u"&Undo"},   {pdf::kMenuRedo, 1, u"&Redo"},
                {pdf::kMenuCut, 2, u"Cu&t"},     {pdf::kMenuCopy, 3, u"&Copy"},
                {pdf::kMenuPaste, 4, u"&Paste"}, {pdf::kMenuSelectAll, 6, u"&Select All"}};
  std::vector<pdf::MenuItem> items;
  for (const auto& [item, label_index, label] : kItems) {
    std::u16string own_label = environment->GetHost().GetMenuLabel(label_index);
    items.push_back({.command = static_cast<int>(item),
                     .label = own_label.empty() ? label : std::move(own_label),
                     .enabled = (offered & item) != 0});
  }
  return static_cast<unsigned>(environment->GetHost().ShowPopupMenu(items, *page, point));
}

pdf::UndoRecorder* CPDFXFA_Document::GetUndoRecorder() const {
  const auto environment = environment_.lock();
  return environment ? environment->GetHost().GetUndoRecorder() : nullptr;
}

std::u16string CPDFXFA_Document::GetClipboardText() const {
  const auto environment = environment_.lock();
  return environment ? environment->GetHost().GetClipboardText() : std::u16string();
}

bool CPDFXFA_Document::SetClipboardText(std::u16string_view text) {
  const auto environment = environment_.lock();
  return environment && environment->GetHost().SetClipboardText(text);
}

std::optional<int> CPDFXFA_Document::ShowChoices(const IXFA_Widget& widget,
                                                 std::span<const CJXQ_WideString> labels) {
  const auto [environment, page] = FindShownPage(widget.GetWidgetPage());
  if (!page) return std::nullopt;
  std::vector<pdf::MenuItem> items;
  for (const CJXQ_WideString& label : labels) {
    pdf::MenuItem& item = items.emplace_back();
    item.label = label;
    item.command = static_cast<int>(items.size());  // 0 is no choice
  }
  const XfaRect rect = widget.GetWidgetRect();
  const int choice = environment->GetHost().ShowPopupMenu(items, *page, {rect.x, rect.Bottom()});
  return choice > 0 && choice <= std::ssize(labels) ? std::optional(choice - 1) : std::nullopt;
}

bool CPDFXFA_Document::FocusWidget(IXFA_Widget* widget) {
  const auto environment = environment_.lock();
  return environment && environment->FocusXfaWidget(widget);
}

bool CPDFXFA_Document::FocusPdfField(std::u16string_view full_name) {
  const auto environment = environment_.lock();
  return environment && environment->FocusField(full_name);
}

void CPDFXFA_Document::OnWidgetEvent(IXFA_Widget& widget, pdf::WidgetEvent event,
                                     const IXFA_PageView* former_view) {
  const auto [environment, page] = FindShownPage(widget.GetWidgetPage());
  if (!page) return;
  if (event == pdf::WidgetEvent::Removed) {
    environment->RemoveXfaWidget(*page, widget);
    return;
  }
  environment->AddXfaWidget(*page, widget);
  const auto former_page = FindPageByView(former_view);
  if (former_page && former_page != page) environment->RemoveXfaWidget(*former_page, widget);
}

int CPDFXFA_Document::GetProviderPageCount() const { return environment_.expired() ? 0 : GetPageCount(); }

int CPDFXFA_Document::GetCurrentPageIndex() const {
  const auto environment = DynamicEnvironment();
  return environment ? environment->GetHost().GetCurrentPageIndex() : -1;
}

void CPDFXFA_Document::GoToPage(int index) {
  const auto environment = DynamicEnvironment();
  if (!environment || index < 0 || index >= GetPageCount()) return;
  environment->GetHost().GoToPage(index);
  environment->GetHost().SetCurrentPageIndex(index);
}

int CPDFXFA_Document::ClampPageIndex(int index) {
  const auto environment = environment_.lock();
  if (!environment || GetPageCount() == 0) return 0;
  index = std::clamp(index, 0, GetPageCount() - 1);
  environment->GetHost().SetCurrentPageIndex(index);
  return index;
}

bool CPDFXFA_Document::AreCalculationsOn() const {
  const pdf::XfaFormSettings* settings = SettingsOf(environment_);
  return settings && settings->calculates;
}

void CPDFXFA_Document::SetCalculationsOn(bool calculates) {
  if (pdf::XfaFormSettings* settings = SettingsOf(environment_)) settings->calculates = calculates;
}

void CPDFXFA_Document::SetPdfField(std::u16string_view full_name, std::u16string_view value,
                                   std::u16string_view shown) {
  if (const auto environment = environment_.lock()) environment->SetFieldValue(full_name, value, shown);
}

void CPDFXFA_Document::SetPdfFieldUse(std::u16string_view full_name, std::u16string_view mark,
                                      pdf::FieldUse use) {
  if (const auto environment = environment_.lock()) environment->SetFieldUse(full_name, mark, use);
}

bool CPDFXFA_Document::AreValidationsOn() const {
  const pdf::XfaFormSettings* settings = SettingsOf(environment_);
  return !settings || settings->validates;
}

void CPDFXFA_Document::SetValidationsOn(bool validates) {
  if (pdf::XfaFormSettings* settings = SettingsOf(environment_)) settings->validates = validates;
}

uint32_t CPDFXFA_Document::GetFieldHighlightColor() const {
  const pdf::XfaFormSettings* settings = SettingsOf(environment_);
  return settings ? settings->highlight_argb : 0;
}

std::u16string CPDFXFA_Document::GetDocumentTitle() const {
  return document_.GetInfo() ? std::u16string(document_.GetInfo()->GetUnicodeTextFor("Title"))
                             : unsaved_title_;
}

void CPDFXFA_Document::SetDocumentTitle(std::u16string_view title) {
  if (CJXQPDF_Dictionary* const info = document_.GetInfo()) {
    info->SetUnicodeTextFor("Title", title);
    info->MarkChanged();
  } else {
    unsaved_title_ = title;
  }
}

std::u16string CPDFXFA_Document::GetDocumentURL() const {
  const auto environment = environment_.lock();
  return environment ? environment->GetHost().GetDocumentUrl() : std::u16string();
}

void CPDFXFA_Document::OpenURL(std::u16string_view url, bool append) {
  const auto environment = DynamicEnvironment();
  if (environment && environment->GetHost().Permits(pdf::OutsideAccess::OpenUrl, url)) {
    environment->GetHost().OpenUrl(url, append);
  }
}

std::shared_ptr<IJXQ_FileRead> CPDFXFA_Document::OpenReadStream(std::u16string_view path) {
  const auto environment = environment_.lock();
  if (!environment || !environment->GetHost().Permits(pdf::OutsideAccess::ReadFile, path)) return nullptr;
  std::optional<HostFileHandler> file = environment->GetHost().OpenFile(path);
  return file ? std::make_shared<CPDFSDK_FileStream>(std::move(*file)) : nullptr;
}

void CPDFXFA_Document::PrintPages(const pdf::PrintJob& job) {
  if (const auto environment = environment_.lock()) environment->GetHost().Print(job);
}

bool CPDFXFA_Document::AccessGlobalProperty(std::string_view name, pdf::ScriptValue& value) {
  const auto environment = environment_.lock();
  pdf::ScriptRuntime* runtime = environment ? environment->GetJSRuntime() : nullptr;
  return runtime && runtime->AccessGlobalValue(name, value);
}

bool CPDFXFA_Document::SetGlobalProperty(std::string_view name, const pdf::ScriptValue& value) {
  const auto environment = environment_.lock();
  pdf::ScriptRuntime* runtime = environment ? environment->GetJSRuntime() : nullptr;
  return runtime && runtime->SetGlobalValue(name, value);
}
