/*
 * Connects an XFA form to a PDF viewer: it loads and lays out the form, draws it, turns pointer
 * and focus events into form events and stored values, and records changes for undo. ContinueLoad
 * comes first and BeginLayout second, since methods such as BeginLayout and SavePacket use form_
 * without testing it. Whenever the form settles, ShowLayout rebuilds the pages and the widget list
 * order_ and tells the provider what came and went. Dynamic forms are shown through these widgets,
 * while static ones pass changes and script focus to PDF fields through counterparts_. Edits go
 * through ChangeValue, which compares the form before and after; focus_ and input_ hold the field
 * in use and its text being typed, and scripts may change both during nearly any event.
 */
#include "xfa/application/engine.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "base/scope_exit.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "graphics/device/render_device.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/controls/keys.h"
#include "pdf/interaction/change.h"
#include "pdf/render/page/render_context.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/application/form_events.h"
#include "xfa/application/input.h"
#include "xfa/application/render_context.h"
#include "xfa/application/text_input.h"
#include "xfa/application/traversal.h"
#include "xfa/data/form_export.h"
#include "xfa/drawing/page_drawing.h"
#include "xfa/fields/field_data.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"

using enum XfaElement;

namespace xfa {
namespace {

// The cast is unchecked, so the widget must be a FormWidget.
CXFA_Node& NodeOf(const IXFA_Widget& widget) { return static_cast<const FormWidget&>(widget).GetNode(); }

// The item whose label is the text, or begins with it.
std::optional<size_t> FindLabel(const std::vector<CJXQ_WideString>& labels, CJXQ_WideView text) {
  const auto find = [&](auto matches) {
    return std::ranges::find_if(labels,
                                [&](const CJXQ_WideString& label) { return matches(CJXQ_WideView(label)); });
  };
  // An exact match is sought through the whole list before any prefix counts. With labels
  // "Northern" and "North", the text "North" gives 1, although label 0 begins with it too.
  auto found = find([&](CJXQ_WideView label) { return label == text; });
  // Every label begins with the empty text, so without this test an empty input would choose the
  // first item. Empty text can still match an empty label exactly.
  if (found == labels.end() && !text.empty())
    found = find([&](CJXQ_WideView label) { return label.starts_with(text); });
  return found == labels.end() ? std::nullopt : std::optional<size_t>(found - labels.begin());
}

std::vector<CJXQ_WideString> InSmallLetters(std::vector<CJXQ_WideString> texts) {
  // Letters are replaced one by one and the list keeps its order, so an index found in the result
  // also fits the original labels.
  for (CJXQ_WideString& text : texts) std::ranges::transform(text, text.begin(), base::ToLowerCase);
  return texts;
}

// Declares the prefixes that the elements around this one declare: what is sent must be readable alone.
std::string SaveAlone(CFDE_XMLElement& element) {
  // Remembers what is put on the element only for saving, so that exactly these attributes are
  // taken off again and the live tree ends as it began.
  XmlAttributes added;
  for (CFDE_XMLNode* parent = element.GetParent(); parent; parent = parent->GetParent()) {
    const CFDE_XMLElement* const outer = parent->AsElement();
    for (const XmlAttribute& attribute : outer ? outer->GetAttributes() : std::vector<XmlAttribute>()) {
      // The walk goes outwards, so the nearest declaration of a prefix is met first and outer ones
      // with the same name are skipped, as XML scoping demands.
      if (!attribute.name.starts_with(u"xmlns:") || element.HasAttribute(attribute.name)) continue;
      element.SetString(attribute.name, attribute.value);
      added.SetString(attribute.name, attribute.value);
    }
  }
  std::string text(SaveXMLNode(element).UTF8Encode());
  for (const XmlAttribute& attribute : added.GetAttributes()) element.RemoveAttribute(attribute.name);
  return text;
}

// Names may lead to attributes, which only scripts know, and "Row.[Price > 3]" runs one.
bool MayNeedScripts(const CXFA_Node& node) {
  // These elements count by their mere presence; other nodes count only if a reference holds ".["
  // or ".(". A plain index such as "Row[2]" has no dot before the bracket and does not count.
  if (node.Is(kScript) || node.Is(kSetProperty) || node.Is(kBindItems)) return true;
  return std::ranges::any_of(std::array{XfaAttribute::kRef, XfaAttribute::kUsehref}, [&](XfaAttribute name) {
    const CJXQ_WideString reference = node.GetTextOrEmpty(name);
    return reference.find(u".[") != reference.npos || reference.find(u".(") != reference.npos;
  });
}

}  // namespace

// ---- Pages and widgets ----

pdf::XfaRect FormPage::GetViewPageRect() const {
  // The layout may have no page at this index; the rectangle is then empty.
  const IXFA_LayoutPage* const page = form_.GetForm().GetLayout().GetPageAt(index_);
  const CJXQ_PointF size = page ? page->GetPageDimensions() : CJXQ_PointF();
  return {.width = size.x, .height = size.y};
}

void FormPage::LoadViewPage() {
  // Iterates over a copy, because the provider's handler may lead to a new layout, and ShowLayout
  // replaces order_.
  for (FormWidget* const widget : std::vector(form_.order_)) {
    if (widget->GetWidgetPage() == this)
      form_.provider_.OnWidgetEvent(*widget, pdf::WidgetEvent::Added, nullptr);
  }
}

void FormPage::Draw(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, bool printing) {
  CJXQ_Graphics graphics;
  graphics.Create(device);
  CXFA_RenderContext context;
  const auto highlight = [&](const CXFA_ContentLayoutItem& field) {
    const FormWidget* const focus = form_.focus_;
    // Compares nodes, not widgets, so no piece of a field that is split over pages gets a
    // highlight while one of them has the focus.
    if (!focus || &focus->GetNode() != &field.GetFormNode()) form_.DrawHighlight(field, device, matrix);
  };
  if (printing) {
    context.StartRender(form_.GetForm(), index_, graphics, matrix, kInPrint);
  } else {
    context.StartRender(form_.GetForm(), index_, graphics, matrix, kOnScreen, highlight);
  }
  context.DoRender(nullptr);
}

int FormWidget::GetRotation() const { return CXFA_FieldData(node_).GetRotation(); }

unsigned FormWidget::GetMenuItems() const { return page_ ? page_->GetForm().GetMenuItems(*this) : 0; }

CXFA_ContentLayoutItem* FormWidget::FindItem() const {
  CXFA_LayoutItem* const first = node_.GetLayoutItem();
  CXFA_ContentLayoutItem* item = first ? first->AsContent() : nullptr;
  // piece_ counts layout pieces from 0. The result is null if the field now has fewer pieces than
  // when the widget was made.
  for (int i = 0; item && i < piece_; ++i) item = item->GetNextPiece();
  return item;
}

FormDocument::FormDocument(IXFA_DocProvider& provider, CJXQPDF_Document& pdf, ScriptMaker make_scripts)
    : provider_(provider), pdf_(pdf), make_scripts_(std::move(make_scripts)) {}
FormDocument::~FormDocument() = default;

FormWidget* FormDocument::FindFieldWidget(const CXFA_Node& field) const {
  // Looks for the first piece only. Widgets stay in widgets_ after they leave the layout, so a
  // missing page_ is what marks a field as not shown.
  const auto found = widgets_.find({&field, 0});
  return found == widgets_.end() || !found->second->page_ ? nullptr : found->second.get();
}

IXFA_PageView* FormDocument::GetViewPage(int index) const {
  return index >= 0 && index < CountViewPages() ? pages_[index].get() : nullptr;
}

// ---- Loading ----

bool FormDocument::ContinueLoad() {
  FormOptions options{.scripts = {}, .document = &provider_, .application = &GetXFAApp()};
  // Without a script runtime or a maker the form gets no script context. The lambda captures this,
  // so the form must not call it after the document is gone.
  options.scripts = [this](XfaDocument& form) -> std::unique_ptr<IXFA_ScriptContext> {
    return runtime_ && make_scripts_ ? make_scripts_(form, *runtime_) : nullptr;
  };
  form_ = ReadForm::Load(pdf_, std::move(options));
  return form_ != nullptr;
}

// Whatever is not a dynamic form counts as static, a document without an XFA form included.
bool FormDocument::IsStatic() const { return DocHasXFAForm(pdf_) != pdf::XfaFormType::Dynamic; }

bool FormDocument::HasScripts() const {
  for (const CJXQ_WideView packet : {u"template", u"form"}) {
    CXFA_Node* const root = form_->GetXfaDocument().GetPacket(packet);
    // Walks the packet's whole tree in document order; for an absent packet root is null and the
    // loop does not run.
    for (CXFA_Node* node = root; node; node = node->GetNextInOrder(*root)) {
      if (MayNeedScripts(*node)) return true;
    }
  }
  return false;
}

bool FormDocument::BeginLayout() {
  FormEvents& events = form_->GetEvents();
  // The handlers are set before LayOut so that events raised by the first layout already reach
  // them. counterparts_ does not exist yet at that time, which is why on_changed and on_settled
  // test for it.
  events.on_changed = [this](CXFA_Node& node) { OnNodeChanged(node); };
  events.on_settled = [this] {
    ShowLayout();
    if (counterparts_) counterparts_->OnSettled();
  };
  events.on_list_wanted = [this](CXFA_Node& field) {
    FormWidget* const widget = FindFieldWidget(field);
    if (widget && KindOf(field) == kChoiceList && MayEdit(field)) OpenList(*widget);
  };
  events.on_focus_wanted = [this](CXFA_Node* node) {
    FormWidget* const widget = node ? FindFieldWidget(*node) : nullptr;
    // A node of a static form is focused through its PDF field, by name. In other cases the widget
    // gets the focus, and a null node takes the focus away. False tells the caller that the node
    // has no widget on a page.
    if (node && counterparts_) {
      provider_.FocusPdfField(counterparts_->GetPdfFieldName(*node));
    } else if (!node || widget) {
      provider_.FocusWidget(widget);
    } else {
      return false;
    }
    return true;
  };
  form_->LayOut();
  // The rows as first laid out, against which ChangeValue later finds rows that came or went
  // outside a recorded change.
  rows_ = ReadRows(form_->GetXfaDocument());
  if (IsStatic()) {
    counterparts_ = std::make_unique<FieldCounterparts>(*form_, provider_);
    // Installed only once counterparts_ exists, because this handler uses it without a test.
    events.on_use_changed = [this](CXFA_Node& container) { counterparts_->OnUseChanged(container); };
  }
  return form_->GetLayout().GetPageCount() > 0;
}

void FormDocument::CloseDocument() {
  if (!form_) return;
  // Text still being typed is stored before the closing event, so scripts that run on docClose see
  // the final value.
  if (focus_) Commit(focus_->node_, TakeInput());
  focus_ = nullptr;
  if (CXFA_Node* const form = form_->GetXfaDocument().GetPacket(u"form"))
    form_->GetEvents().RunEvent(*form, EventType::kDocClose, true, nullptr);
}

std::optional<std::string> FormDocument::SavePacket(std::string_view name) const {
  XfaDocument& form = form_->GetXfaDocument();
  CXFA_Node* const node = form.GetPacket(CJXQ_WideString::FromUTF8(name));
  // Only these three packets are handed out; another name gives nothing, even if the form has such
  // a packet.
  if (!node || (name != "datasets" && name != "data" && name != "form")) return std::nullopt;
  if (name == "form") return SaveFormXml(*node).UTF8Encode();
  // Done for "datasets" as well as for "data", and before the XML is written, so that the marks
  // become part of the saved text.
  if (CXFA_Node* const data = form.GetPacket(u"data")) MarkDataGroups(*data);
  CFDE_XMLElement* const xml = node->GetXmlElement();
  return xml ? std::optional(SaveAlone(*xml)) : std::nullopt;
}

bool FormDocument::RunDocumentEvent(pdf::XfaDocumentEvent event) {
  using enum EventType;
  // Indexed by the number of the pdf::XfaDocumentEvent, so both lists must keep the same order.
  constexpr EventType kTypes[] = {kPreSubmit, kPostSubmit, kPreSave, kPostSave, kPrePrint, kPostPrint};
  CXFA_Node* const form = form_->GetXfaDocument().GetPacket(u"form");
  Event run{.type = kTypes[static_cast<size_t>(event)], .target = form};
  if (form) form_->GetEvents().RunEvent(*form, run, /*recursive=*/true);
  // A script can cancel the action through the event, which makes the result false. Without a form
  // packet nothing runs and the action may go on.
  return !run.is_cancelled;
}

bool FormDocument::HasEmptyRequiredField() {
  CXFA_FormDocView& view = form_->GetEvents().GetView();
  // Looks only at fields that have a widget in the current layout; hidden ones do not hold
  // anything up.
  for (const FormWidget* const widget : order_) {
    CXFA_Node& node = widget->GetNode();
    const CXFA_ValidateData rules(node.FindChildByElement(kValidate));
    if (rules.GetNullTest() == XfaEnum::kError && view.GetController(node).GetRawValue().empty()) return true;
  }
  return false;
}

void FormDocument::ShowLayout() {
  // The provider's handlers called below can settle the form again and come back here. An inner
  // call would swap order_ and the pages under the outer loops, so it returns at once.
  if (std::exchange(is_showing_layout_, true)) return;
  const IXFA_DocLayout& layout = form_->GetLayout();
  while (CountViewPages() > layout.GetPageCount()) {
    // Removed pages are kept, not destroyed: widgets still point to them, and the Added events
    // further down pass them on as the former page.
    former_pages_.push_back(std::move(pages_.back()));
    pages_.pop_back();
    provider_.OnPageViewEvent(*former_pages_.back(), pdf::PageViewEvent::Removed);
  }
  while (CountViewPages() < layout.GetPageCount()) {
    pages_.push_back(std::make_unique<FormPage>(*this, CountViewPages()));
    provider_.OnPageViewEvent(*pages_.back(), pdf::PageViewEvent::Added);
  }

  // Layout order is rebuilt from nothing; the old list serves to find the widgets that have gone.
  const std::vector<FormWidget*> before = std::exchange(order_, {});
  struct Arrival {
    FormWidget* widget;
    FormPage* former_page;
  };
  std::vector<Arrival> arrivals;
  std::map<const CXFA_Node*, int> pieces;
  std::vector<FormPage::ShownItem> shown;
  const auto visit = [&](auto& self, CXFA_LayoutItem& parent, FormPage& page) -> void {
    for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
      CXFA_ContentLayoutItem* const content = item->AsContent();
      CXFA_Node& node = item->GetFormNode();
      if (content && content->IsShown(kOnScreen))
        shown.push_back({&node, content->GetItemRect(/*relative=*/false)});
      if (content && node.Is(kField)) {
        // Hidden pieces are counted too, so that the number agrees with FormWidget::FindItem,
        // which steps through all pieces. If the second of three pieces is hidden, the widgets are
        // numbers 0 and 2.
        const int piece = pieces[&node]++;
        if (!content->IsShown(kOnScreen)) continue;
        // A field that returns after an absence gets the same widget object again, so pointers to
        // widgets stay valid from one layout to the next.
        std::unique_ptr<FormWidget>& widget = widgets_[{&node, piece}];
        if (!widget) widget = std::make_unique<FormWidget>(node, piece);
        widget->rect_ = content->GetItemRect(/*relative=*/false);
        // The widget arrives if its page differs, be it new, returning, or moved to another page;
        // in the first two cases former is null.
        FormPage* const former = std::exchange(widget->page_, &page);
        if (former != &page) arrivals.push_back({widget.get(), former});
        order_.push_back(widget.get());
      }
      self(self, *item, page);
    }
  };
  for (int i = 0; i < CountViewPages(); ++i) {
    IXFA_LayoutPage* const page = layout.GetPageAt(i);
    visit(visit, static_cast<CXFA_ContainerLayoutItem&>(*page), *pages_[i]);
    // Swapping also empties shown for the next page. Only a page that was recorded before and now
    // holds other nodes or rectangles is repainted here; a change of value alone goes through
    // OnNodeChanged.
    const auto former = std::exchange(pages_[i]->shown_, std::exchange(shown, {}));
    if (former && former != pages_[i]->shown_)
      provider_.RepaintViewRect(*pages_[i], pages_[i]->GetViewPageRect());
  }
  // A sorted copy for the binary search below; order_ itself must stay in layout order, since
  // tabbing follows it.
  std::vector<const FormWidget*> present(order_.begin(), order_.end());
  std::ranges::sort(present);
  for (FormWidget* const widget : before) {
    if (std::ranges::binary_search(present, widget)) continue;
    if (focus_ == widget) provider_.FocusWidget(nullptr);
    // The provider may already have moved the focus through SetFocus, so it is tested again before
    // being dropped here. focus_ must not stay on a widget without a page.
    if (focus_ == widget) {
      EndInput();
      focus_ = nullptr;
    }
    provider_.OnWidgetEvent(*widget, pdf::WidgetEvent::Removed, nullptr);
    // Cleared only after the event, so the handler can still ask the widget which page it is
    // leaving.
    widget->page_ = nullptr;
  }
  // Announced after all pages are filled and the lost widgets are gone, so handlers meet a
  // complete order_.
  for (const Arrival& arrival : arrivals)
    provider_.OnWidgetEvent(*arrival.widget, pdf::WidgetEvent::Added, arrival.former_page);
  if (input_) ShowInput();  // which may have moved
  is_showing_layout_ = false;
}

void FormDocument::OnNodeChanged(CXFA_Node& node) {
  if (IsStatic()) {  // the PDF fields show it, if it concerns them
    if (counterparts_) counterparts_->OnChanged(node);
    return;
  }
  provider_.MarkDocumentChanged();
  // If a script changes the field in use, the input starts anew with the new value, but only while
  // nothing has been typed; typed text is kept.
  if (focus_ && &focus_->node_ == &node && input_ && !input_->HasChanged()) StartInput();
  Repaint(node);
}

void FormDocument::Repaint(const CXFA_Node& node) {
  CXFA_LayoutItem* const first = node.GetLayoutItem();
  // A field split over several pages needs one repaint for each piece. Pieces without a page, or
  // on a page that has no view yet, are passed over.
  for (CXFA_ContentLayoutItem* item = first ? first->AsContent() : nullptr; item;
       item = item->GetNextPiece()) {
    const IXFA_LayoutPage* const page = item->GetPageOfItem();
    const IXFA_PageView* const view = page ? GetViewPage(page->IndexOfPage()) : nullptr;
    if (view) provider_.RepaintViewRect(*view, item->GetItemRect(/*relative=*/false));
  }
}

pdf::XfaWidget* FormDocument::FindWidget(std::u16string_view full_name, std::u16string_view mark) {
  return counterparts_ ? counterparts_->Find(full_name, mark) : nullptr;
}

// ---- Widgets as they are shown ----

CJXQ_FloatRect FormDocument::GetBox(IXFA_Widget& widget) {
  const pdf::XfaRect rect = widget.GetWidgetRect();
  // Both x edges come first, then both y edges, the same order that DrawHighlight uses.
  return {rect.x, rect.Right(), rect.y, rect.Bottom()};
}

bool FormDocument::IsSignature(IXFA_Widget& widget) { return KindOf(NodeOf(widget)) == kSignature; }

// Focus alone is not enough: a choice list, for instance, can have the focus without any text
// input.
bool FormDocument::IsEditing(IXFA_Widget& widget) { return &widget == focus_ && input_; }

bool FormDocument::HitTest(IXFA_Widget& widget, CJXQ_PointF point) {
  const pdf::XfaRect rect = widget.GetWidgetRect();
  // All four edges belong to the widget, so on a border shared by two widgets both report a hit.
  return point.x >= rect.x && point.x <= rect.Right() && point.y >= rect.y && point.y <= rect.Bottom();
}

void FormDocument::Draw(IXFA_Widget& widget, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                        bool highlighted) {
  CXFA_ContentLayoutItem* const item = static_cast<FormWidget&>(widget).FindItem();
  if (!item || !widget.GetWidgetPage()) return;
  form_->DrawItem(*item, device, matrix);
  if (highlighted) DrawHighlight(*item, device, matrix);
}

// Over the value, not its caption. Text that is there stays as dark as it is.
void FormDocument::DrawHighlight(const CXFA_ContentLayoutItem& field, CJXQ_RenderDevice& device,
                                 const CJXQ_Matrix& matrix) const {
  const pdf::Argb color = provider_.GetFieldHighlightColor();
  CXFA_Node& node = field.GetFormNode();
  const auto kind = KindOf(node);
  // The top byte of the color is its opacity: 0x00FFFF00 draws nothing, whatever its other bytes
  // say.
  if (color >> 24 == 0 || kind == kButton || kind == kSignature || !MayEdit(node)) return;
  // Counts the pieces before this one, as the index into the places of the field's value. A third
  // piece has two before it and takes places[2]; if there is no such place, nothing is drawn.
  size_t piece = 0;
  for (const CXFA_ContentLayoutItem* item = field.GetPreviousPiece(); item; item = item->GetPreviousPiece())
    ++piece;
  const std::vector<ReadForm::Widget> places = form_->GetWidgets(node);
  if (piece >= places.size()) return;
  const Box& box = places[piece].box;
  const CJXQ_FloatRect area = matrix.TransformRect({box.x, box.Right(), box.y, box.Bottom()});
  device.FillRect(area.GetOuterRect(), color, BlendType::Multiply);
}

// ---- Widgets as they are used ----

bool FormDocument::OnPointer(IXFA_Widget& widget, const pdf::PointerEvent& event) {
  using enum pdf::PointerKind;
  CXFA_Node& node = NodeOf(widget);
  // Runs before the test for editing, so read-only fields and buttons get these events too.
  if (event.kind == Enter || event.kind == Leave) {
    form_->GetEvents().RunEvent(node, event.kind == Enter ? EventType::kMouseEnter : EventType::kMouseExit,
                                false, nullptr);
    return true;
  }
  if (event.kind == Wheel) return false;
  if (!MayEdit(node)) {
    if (event.kind == LeftDown) provider_.FocusWidget(nullptr);  // as a click beside all fields
    return false;
  }
  if (event.kind == LeftDown) {
    if (focus_ != &widget) provider_.FocusWidget(&widget);
    // Tested again because scripts run by the change of focus may have sent it elsewhere; the
    // click must not then set a caret in another field.
    if (focus_ == &widget) PointAtText(event);
    return true;
  }
  if (event.kind == RightUp && TakesText(KindOf(node))) {
    if (focus_ != &widget) {
      provider_.FocusWidget(&widget);
      // Taking the focus selects a single line as a whole. This drops the selection but keeps the
      // caret, so the menu opens on a field with nothing selected.
      if (focus_ == &widget && input_) input_->MoveTo(input_->GetCaret(), /*selects=*/false);
      ShowInput();
    }
    return focus_ == &widget && RunCommand(provider_.ShowWidgetMenu(widget, event.point));
  }
  // Movement over the text ends here, but a release goes on, since it may complete a click.
  if (focus_ == &widget && PointAtText(event) && event.kind != LeftUp) return true;
  // Releasing the button outside the widget makes no click.
  if (event.kind != LeftUp || !HitTest(widget, event.point)) return false;
  // Whatever the click's scripts change becomes one undo step.
  ChangeValue([&] { form_->GetEvents().Click(node); });
  // The click may have removed the widget from its page, hence the test. A list box takes the row
  // under the pointer, measured from the widget's own edge: y 130 in a widget that starts at 100
  // is passed as 30. Other lists open.
  if (KindOf(node) == kChoiceList && widget.GetWidgetPage()) {
    const pdf::XfaRect rect = widget.GetWidgetRect();
    CXFA_FieldData(node).IsListBoxMode()
        ? ChooseInList(node, form_->FindListRow(node, {rect.width, rect.height}, event.point.y - rect.y))
        : OpenList(static_cast<FormWidget&>(widget));
  }
  return true;
}

void FormDocument::OpenList(FormWidget& widget) {
  CXFA_Node& node = widget.node_;
  CXFA_FieldData field(node);
  FormEvents& events = form_->GetEvents();
  events.RunEvent(node, EventType::kPreOpen, false, nullptr);  // which may fill the list
  // The choice is an index into the labels. Without one the value stays as it is, but postOpen
  // still runs, so the two events come in pairs.
  const std::optional<int> choice = provider_.ShowChoices(widget, field.GetListItems(false));
  if (choice) {
    EndInput();
    ChooseInList(node, *choice);
  }
  events.RunEvent(node, EventType::kPostOpen, false, nullptr);
}

// Where several may be chosen, a choice that is made again is taken back.
void FormDocument::ChooseInList(CXFA_Node& node, int index) {
  CXFA_FieldData field(node);
  const std::vector<CJXQ_WideString> values = field.GetListItems(true);
  // Accepts only an index that has a value, which also turns away a row that was not found and
  // given as negative.
  if (index < 0 || index >= std::ssize(values)) return;
  CJXQ_WideString value = values[index];
  if (IsMultiSelectChoiceList(node)) {
    std::vector<CJXQ_WideString> chosen = field.GetSelectedValues();
    // With "a" and "b" chosen, picking "b" again leaves "a", while picking "c" gives "a\nb\nc".
    // New choices go to the end, not to their place in the list.
    if (std::erase(chosen, value) == 0) chosen.push_back(value);
    value = {};
    for (const CJXQ_WideString& one : chosen) value.append(value.empty() ? u"" : u"\n").append(one);
  }
  EnterValue(node, value);
}

std::shared_ptr<TextInput> FormDocument::TakeInput() {
  // input_ is emptied before ShowInput and before any script runs, so a script that starts a new
  // input does not collide with the old one. The caller holds the text from here on.
  std::shared_ptr<TextInput> input = std::move(input_);
  ShowInput();
  return input;
}

void FormDocument::Commit(CXFA_Node& node, const std::shared_ptr<TextInput>& input) {
  // Text that was not touched is not stored, so merely visiting a field raises no change.
  if (!input || !input->HasChanged()) return;
  CXFA_FieldData field(node);
  if (KindOf(node) != kChoiceList) {
    ChangeValue(
        [&] { form_->GetEvents().EnterValue(node, input->GetText(), ValueKind::kEdit, /*was_typed=*/true); });
    return;
  }
  const std::vector<CJXQ_WideString> values = field.GetListItems(true);
  const std::vector<CJXQ_WideString> labels = field.GetListItems(false);
  const bool takes_other_text = field.GetUiNode()->ReadBooleanValue(XfaAttribute::kTextEntry).value_or(false);
  std::optional<size_t> choice = FindLabel(labels, input->GetText());
  // Ignoring case is a second try, for lists that take only their own items. With labels "Red" and
  // "Green" and values "1" and "2", typing "gr" fails the first search, matches "green" here, and
  // stores "2".
  if (!choice && !takes_other_text)
    choice = FindLabel(InSmallLetters(labels), InSmallLetters({input->GetText()})[0]);
  if (choice && *choice < values.size()) {
    // What is neither an item, nor empty, nor allowed as free text is dropped, and the field keeps
    // its old value.
    EnterValue(node, values[*choice]);
  } else if (input->GetText().empty() || takes_other_text) {
    EnterValue(node, input->GetText());
  }
}

void FormDocument::EnterValue(CXFA_Node& field, const CJXQ_WideString& value) {
  ChangeValue([&] { form_->GetEvents().EnterValue(field, value, ValueKind::kRaw); });
}

FormDocument::FieldValues FormDocument::ReadValues() const {
  FieldValues values;
  CXFA_Node* const form = form_->GetXfaDocument().GetPacket(u"form");
  for (CXFA_Node* node = form; node; node = node->GetNextInOrder(*form)) {
    // Members of an exclusion group are left out, since the group's own value stands for them;
    // recording both would restore the same choice twice.
    const bool is_member = node->GetParent() && node->GetParent()->Is(kExclGroup);
    if (node->Is(kExclGroup) || (node->Is(kField) && !is_member))
      values.emplace_back(node, CXFA_FieldData(*node).GetRawValue());
  }
  return values;
}

void FormDocument::ChangeValue(const std::function<void()>& change) {
  pdf::UndoRecorder* const recorder = provider_.GetUndoRecorder();
  // An inner call runs its change directly, so only the outermost one records. A commit and the
  // exit scripts that follow it are undone together.
  if (!recorder || is_changing_value_) return change();
  XfaDocument& form = form_->GetXfaDocument();
  const std::vector<FormRow> old_rows = ReadRows(form);
  const FieldValues old_values = ReadValues();
  {
    const base::ScopedValue changing(is_changing_value_, true);
    change();
  }
  const std::vector<FormRow> new_rows = ReadRows(form);
  CXFA_Node* const root = form.GetPacket(u"form");
  FormState before, after;  // of what has changed only, since undo keeps them
  std::tie(before.own_rows, after.own_rows) = CompareRows(old_rows, new_rows);
  // If the root's own rows differ, the old nodes no longer describe the form and cannot be put
  // back, so nothing is recorded.
  if (before.own_rows.contains(root)) return;  // it was merged anew
  for (const auto& [node, old_value] : old_values) {
    const CJXQ_WideString value = CXFA_FieldData(*node).GetRawValue();
    if (value == old_value) continue;
    before.values.emplace_back(node, old_value);
    after.values.emplace_back(node, value);
  }
  // Rows and values that come out as they were before leave no empty step in the undo list.
  if (before.own_rows.empty() && before.values.empty()) return;
  // Rows also come and go while somebody types, or enters a field.
  std::tie(before.rows, after.rows) = CompareRows(rows_, new_rows);
  // Against the older rows_ the root itself may differ even if this change did not touch it; then
  // only the rows of this change are kept.
  if (before.rows.contains(root)) before.rows = before.own_rows, after.rows = after.own_rows;
  // The undo record can outlive the document. A weak pointer lets it report failure then, instead
  // of calling into a destroyed object.
  const auto apply = [self = std::weak_ptr(self_)](const FormState& state) {
    const auto document = self.lock();  // which keeps all nodes that it ever had
    return document && (*document)->RestoreState(state);
  };
  recorder->Record(std::make_unique<pdf::Change<FormState>>(std::move(before), std::move(after), apply));
}

bool FormDocument::RestoreState(const FormState& state) {
  XfaDocument& document = form_->GetXfaDocument();
  const CXFA_Node* const form = document.GetPacket(u"form");
  // Nodes outside the current form tree no longer count. If none of the recorded ones is inside
  // it, the state cannot be applied and false is returned.
  const auto is_there = [&](const auto& entry) { return form && entry.first->IsAtOrBelow(*form); };
  if (std::ranges::none_of(state.rows, is_there) && std::ranges::none_of(state.values, is_there))
    return false;
  // Who has gone on to the next row of a list can type on there.
  const CXFA_Node* const lost = focus_ ? FindLostRow(state.rows, focus_->node_) : nullptr;
  // True if undo would remove the row in use while a recorded value belongs to the same kind of
  // row, judged by its template. Say a value was entered in row 1 and the focus went on to a new
  // row 2: undo takes back the value, but row 2 stays, because only own_rows are restored.
  const bool is_next = lost && std::ranges::any_of(state.values, [&](const auto& value) {
                         const CXFA_Node* const field = value.first->GetTemplateNode();
                         return field && field->IsAtOrBelow(*lost->GetTemplateNode());
                       });
  form_->GetEvents().RestoreState(is_next ? state.own_rows : state.rows, state.values);
  // The restored rows become the new base for comparison; otherwise the next change would record
  // this restoration as well.
  rows_ = ReadRows(document);
  for (const auto& [node, value] : state.values) {
    if (input_ && focus_ && &focus_->node_ == node) StartInput();  // it would store the other one again
  }
  return true;
}

bool FormDocument::SetFocus(IXFA_Widget* widget) {
  if (widget == focus_) return false;
  FormEvents& events = form_->GetEvents();
  if (focus_) {
    const std::shared_ptr<TextInput> input = TakeInput();
    // focus_ is empty while the former field is stored and left, so a focus set by a script in the
    // meantime can be recognised below.
    FormWidget& former = *std::exchange(focus_, nullptr);
    Repaint(former.node_);
    // Stores the text first and runs exit second, so exit scripts see the new value. One
    // ChangeValue around both makes them one undo step.
    ChangeValue([&] {
      Commit(former.node_, input);
      // A script that refuses the value may stay in the field.
      if (former.page_ && focus_ != &former) events.RunEvent(former.node_, EventType::kExit, false, nullptr);
    });
    if (focus_) return focus_ == widget;  // a script has chosen another field, or has gone back to this one
  }
  focus_ = static_cast<FormWidget*>(widget);
  if (focus_) Repaint(focus_->node_);  // fields in use are drawn without their highlight
  // focus_ is already set here, so scripts that ask or move the focus work from the new field.
  events.TakeFocus(focus_ ? &focus_->node_ : nullptr);
  const auto text = [&] { return CXFA_FieldData(focus_->node_).GetValue(ValueKind::kEdit); };
  // Read before the enter event, so that a script which fills in the field on entry can be
  // detected afterwards.
  const CJXQ_WideString text_before = focus_ ? text() : CJXQ_WideString();
  if (focus_) events.RunEvent(focus_->node_, EventType::kEnter, false, nullptr);
  // The enter event may have moved the focus or begun an input already, so each is tested again.
  // Choice lists do not start an input here.
  if (focus_ && focus_ == widget && !input_ && KindOf(focus_->node_) != kChoiceList) {
    StartInput();
    // What is typed next replaces a single line, unless the form has just begun it. A click then sets the
    // caret.
    if (input_ && !input_->HasLines() && text() == text_before) {
      input_->SelectAll();
      ShowInput();
    }
  }
  return true;
}

FormWidget* FormDocument::FollowForm(const FormWidget& widget) {
  CXFA_Node* node = &widget.node_;
  // Takes at most as many steps as there are widgets. A traversal that runs in a ring without
  // coming back to its start would otherwise never end.
  for (size_t i = 0; i < order_.size(); ++i) {
    node = FollowTraversal(*node);
    if (!node || node == &widget.node_) return nullptr;
    FormWidget* const next = FindFieldWidget(*node);
    // Fields that are not shown or cannot be edited are stepped over, and the search goes on from
    // them.
    if (next && MayEdit(*node)) return next;
  }
  return nullptr;
}

// As the form says; else in the order in which the fields stand.
IXFA_Widget* FormDocument::GetNextInTabOrder(IXFA_Widget& widget, bool forward) {
  if (forward) {
    if (FormWidget* const next = FollowForm(static_cast<FormWidget&>(widget))) return next;
  } else {
    // The traversal can only be followed forwards, so going back means finding the first editable
    // field that leads to this one.
    const auto former = std::ranges::find_if(order_, [&](const FormWidget* candidate) {
      return MayEdit(candidate->node_) && FollowForm(*candidate) == &widget;
    });
    if (former != order_.end()) return *former;
  }
  const auto place = std::ranges::find(order_, &widget);
  if (place == order_.end()) return nullptr;
  const ptrdiff_t count = std::ssize(order_);
  for (ptrdiff_t step = 1, index = place - order_.begin(); step < count; ++step) {
    // Adding count - 1 steps back without a negative remainder: with five widgets, index 0 goes to
    // (0 + 4) % 5 = 4. The loop tries each other place once and stops before it returns to the
    // start.
    index = (index + (forward ? 1 : count - 1)) % count;
    if (MayEdit(order_[index]->node_)) return order_[index];
  }
  return nullptr;
}

std::unique_ptr<IXFA_Doc> Engine::CreateDocument(IXFA_DocProvider& provider, CJXQPDF_Document& document) {
  // The document takes its own copy of the script maker, so the engine can create further
  // documents with it.
  return std::make_unique<FormDocument>(provider, document, make_scripts_);
}

}  // namespace xfa
