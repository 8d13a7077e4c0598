#pragma once

// The XFA engine behind the form-fill environment: a form is loaded, shown and filled through the same pages,
// widgets and events as any other.

#include <deque>
#include <functional>
#include <map>
#include <memory>

#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/interaction/script_host.h"
#include "pdf/sdk/xfa_engine.h"
#include "xfa/application/field_counterpart.h"
#include "xfa/application/form_rows.h"
#include "xfa/application/read_form.h"

namespace xfa {

class FormDocument;
class TextInput;
class TypedTextBox;

// Runs a form's scripts in the engine of its document's own.
using ScriptMaker = std::function<std::unique_ptr<IXFA_ScriptContext>(XfaDocument&, pdf::ScriptRuntime&)>;

class FormPage final : public IXFA_PageView {
 public:
  FormPage(FormDocument& form, int index) : form_(form), index_(index) {}

  FormDocument& GetForm() const { return form_; }

  pdf::XfaRect GetViewPageRect() const override;
  int GetViewPageIndex() const override { return index_; }
  // Tells the document of the widgets on the page.
  void LoadViewPage() override;
  void Draw(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, bool printing) override;

 private:
  friend class FormDocument;

  struct ShownItem {
    const CXFA_Node* node;
    Box box;
    bool operator==(const ShownItem&) const = default;
  };

  FormDocument& form_;
  const int index_;
  std::optional<std::vector<ShownItem>> shown_;  // as last told
};

// A field on a page, or the part of it that fits there.
class FormWidget final : public IXFA_Widget {
 public:
  FormWidget(CXFA_Node& node, int piece) : node_(node), piece_(piece) {}

  IXFA_PageView* GetWidgetPage() const override { return page_; }
  pdf::XfaRect GetWidgetRect() const override { return rect_; }
  int GetRotation() const override;
  unsigned GetMenuItems() const override;  // those that would do something now

  CXFA_Node& GetNode() const { return node_; }
  CXFA_ContentLayoutItem* FindItem() const;  // null while it is not laid out

 private:
  friend class FormDocument;

  CXFA_Node& node_;
  const int piece_;
  FormPage* page_ = nullptr;
  pdf::XfaRect rect_;
};

// A form, its only view, and its widgets as they are used. Points are those of the page, y grows downwards.
class FormDocument final : public IXFA_Doc, public IXFA_DocView, public pdf::XfaWidgetHandler {
 public:
  FormDocument(IXFA_DocProvider& provider, CJXQPDF_Document& pdf, ScriptMaker make_scripts);
  ~FormDocument() override;

  ReadForm& GetForm() const { return *form_; }
  // Returns whether the form has followed PDF fields that lie over it, or they the form, since it was opened.
  bool HasFollowedFields() const { return counterparts_ && counterparts_->HaveChanged(); }
  // See FieldCounterparts.
  void FillField(std::u16string_view full_name, const std::function<void()>& fill) {
    counterparts_ ? counterparts_->Fill(full_name, fill) : fill();
  }
  FormWidget* FindFieldWidget(const CXFA_Node& field) const;  // its first; null if it is on no page

  // ---- Loading ----
  void BeginLoad() override {}
  bool ContinueLoad() override;
  void EndLoad() override {}
  bool IsStatic() const override;
  bool HasScripts() const override;
  void SetScriptEngine(pdf::ScriptRuntime& runtime) override { runtime_ = &runtime; }
  IXFA_DocView* CreateView() override { return this; }
  void CloseDocument() override;
  std::optional<std::string> SavePacket(std::string_view name) const override;

  // ---- The view ----
  bool BeginLayout() override;
  void ContinueLayout() override {}
  void EndLayout() override { ShowLayout(); }
  int CountViewPages() const override { return static_cast<int>(pages_.size()); }
  IXFA_PageView* GetViewPage(int index) const override;
  bool RunDocumentEvent(pdf::XfaDocumentEvent event) override;
  bool HasEmptyRequiredField() override;
  pdf::XfaWidgetHandler* GetWidgetHandler() override { return this; }

  // ---- Widgets ----
  pdf::XfaWidget* FindWidget(std::u16string_view full_name, std::u16string_view mark) override;
  CJXQ_FloatRect GetBox(IXFA_Widget& widget) override;
  bool IsSignature(IXFA_Widget& widget) override;
  bool IsEditing(IXFA_Widget& widget) override;
  bool HitTest(IXFA_Widget& widget, CJXQ_PointF point) override;
  void Draw(IXFA_Widget& widget, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
            bool highlighted) override;
  bool OnPointer(IXFA_Widget& widget, const pdf::PointerEvent& event) override;
  bool OnChar(IXFA_Widget& widget, char32_t character, unsigned keys) override;
  bool OnKey(IXFA_Widget& widget, int key, unsigned keys, bool down) override;
  bool SetFocus(IXFA_Widget* widget) override;
  IXFA_Widget* GetFocus() override { return focus_; }
  IXFA_Widget* GetNextInTabOrder(IXFA_Widget& widget, bool forward) override;

 private:
  friend class FormPage;
  friend class FormWidget;

  void ShowLayout();  // tells the document what has come, gone and moved since the last time
  void Repaint(const CXFA_Node& node);
  void OnNodeChanged(CXFA_Node& node);
  void DrawHighlight(const CXFA_ContentLayoutItem& field, CJXQ_RenderDevice& device,
                     const CJXQ_Matrix& matrix) const;
  FormWidget* FollowForm(const FormWidget& widget);  // to the next field; null if the form has no opinion
  void OpenList(FormWidget& widget);
  void ChooseInList(CXFA_Node& node, int index);
  std::shared_ptr<TextInput> TakeInput();  // what is being typed; it is no longer shown
  void Commit(CXFA_Node& node, const std::shared_ptr<TextInput>& input);
  // What the user does with a field, so that its former value can be brought back.
  void EnterValue(CXFA_Node& field, const CJXQ_WideString& value);
  void ChangeValue(const std::function<void()>& change);
  using FieldValues = std::vector<std::pair<CXFA_Node*, CJXQ_WideString>>;  // raw; groups count as fields
  struct FormState {
    FormRows rows;
    FormRows own_rows;  // without those that had come and gone since the last change
    FieldValues values;
  };
  FieldValues ReadValues() const;
  bool RestoreState(const FormState& state);

  // ---- What is being typed, in input.cpp ----
  struct ShownInput;
  class TypedChange;
  void StartInput();  // of the focused field, with its value
  void ShowInput();   // after each change; also ends what was shown
  void EndInput();
  // Whether what the field shows, such as "000", stands for no value. The first key replaces it.
  bool ShowsPlaceholder() const;
  std::optional<ShownInput> LayOutInput() const;
  int CountRoom(CXFA_Node& field) const;  // for more characters
  // Scripts see a change first. What is done here can be undone.
  bool ChangeInput(const TextInput& changed, const CJXQ_WideString& change);
  bool OfferChange(const TextInput& changed, const CJXQ_WideString& change);
  bool UndoInput();
  bool RedoInput();
  bool RunCommand(unsigned menu_item);
  unsigned GetMenuItems(const FormWidget& widget) const;
  bool PointAtText(const pdf::PointerEvent& event);

  IXFA_DocProvider& provider_;
  CJXQPDF_Document& pdf_;
  const ScriptMaker make_scripts_;
  pdf::ScriptRuntime* runtime_ = nullptr;
  std::unique_ptr<ReadForm> form_;
  std::vector<std::unique_ptr<FormPage>> pages_;
  std::vector<std::unique_ptr<FormPage>> former_pages_;  // widgets may still refer to them
  std::map<std::pair<const CXFA_Node*, int>, std::unique_ptr<FormWidget>> widgets_;  // they last
  std::unique_ptr<FieldCounterparts> counterparts_;  // of PDF fields; null if the form has its own pages
  std::vector<FormWidget*> order_;                   // those on pages, in tab order
  FormWidget* focus_ = nullptr;
  std::shared_ptr<TextInput> input_;    // of the focused field; of a list, once something has been typed
  std::optional<CJXQ_PointF> pressed_;  // where the mouse selects from
  std::optional<pdf::XfaRect> caret_;   // as last told
  bool is_showing_layout_ = false;
  bool is_changing_value_ = false;
  std::vector<FormRow> rows_;  // as the last change that can be undone has left them
  const std::shared_ptr<FormDocument*> self_ = std::make_shared<FormDocument*>(this);  // for undo
};

class Engine final : public IXFA_App {
 public:
  // Without a maker no script runs.
  explicit Engine(ScriptMaker make_scripts = {}) : make_scripts_(std::move(make_scripts)) {}

  // The engine itself only starts for the first script.
  pdf::ScriptEngineState InitJSEngine() override { return pdf::ScriptEngineState::Ready; }
  std::unique_ptr<IXFA_Doc> CreateDocument(IXFA_DocProvider& provider, CJXQPDF_Document& document) override;

 private:
  const ScriptMaker make_scripts_;
};

}  // namespace xfa
