#pragma once

// Brings the fields of a document to life: passes events on to the controls of the widget that they hit, and
// runs the actions and scripts that go with them.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/form/model/fwd.h"
#include "pdf/form/widgets/control_owner.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/sdk/fwd.h"

class CFFL_FormFiller;
class CJXQ_RenderDevice;
class CPWL_Wnd;

namespace pdf {

struct FieldValue {
  CJXQ_WideString text;
  std::vector<int> chosen;            // options, or buttons that are on
  std::optional<RichText> rich = {};  // the text with its looks, if it has any
  std::vector<uint32_t> looks;        // of each widget, as GetOriginalAppearance tells

  bool operator==(const FieldValue& other) const { return text == other.text && chosen == other.chosen; }
};
FieldValue ReadFieldValue(const CJXQPDF_FormField& field);

}  // namespace pdf

// Points and rectangles are in page space. Where a widget has no filler, queries return nothing.
class CFFL_IFormFiller final : public IPWL_Filler_Notify {
 public:
  explicit CFFL_IFormFiller(CPDFDoc_Environment& environment);
  CFFL_IFormFiller(const CFFL_IFormFiller&) = delete;
  CFFL_IFormFiller& operator=(const CFFL_IFormFiller&) = delete;
  ~CFFL_IFormFiller() override;

  CPDFDoc_Environment& GetEnvironment() const { return environment_; }

  // Returns null for signatures.
  CFFL_FormFiller* GetFormFiller(CPDFSDK_Widget& widget, bool create);
  CFFL_FormFiller* FindFiller(const CPDFSDK_Widget& widget) const;
  void ForgetWidget(const CPDFSDK_Widget& widget);

  // ---- For the controls ----
  pdf::PopupPlace PlacePopup(const pdf::AttachedWidget& attached, float min_height, float max_height,
                             float width) override;
  pdf::KeyStrokeVerdict OnKeyStroke(const pdf::AttachedWidget* attached, CPDFSDK_FieldActionData data,
                                    pdf::EventFlags flags) override;
  void MoveWindowTo(const pdf::AttachedWidget& attached, const CJXQ_FloatRect& rect);

  // ---- Looks ----
  bool HitTest(const CPDFSDK_Widget& widget, CJXQ_PointF point) const;
  CJXQ_IntRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget);
  void OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_RenderDevice& device,
              const CJXQ_Matrix& matrix, bool printing = false);

  // ---- Events ----
  bool OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, const pdf::PointerEvent& event);
  bool OnKeyDown(CPDFSDK_Widget& widget, int key, pdf::EventFlags flags);
  bool OnChar(CPDFSDK_Widget& widget, char32_t character, pdf::EventFlags flags);
  bool OnInsertText(CPDFSDK_Widget& widget, std::u16string_view text, int caret);
  bool OnSetFocus(CPDFSDK_Widget& widget, pdf::EventFlags flags);
  bool OnKillFocus(CPDFSDK_Widget& widget, pdf::EventFlags flags);
  void StoreChoice(CPDFSDK_Widget& widget);  // of a list or combo box, which stays in use

  // ---- The end of an edit; called by the widget's filler ----
  struct Verdict {
    bool accepted = true;
    bool exit = false;  // the widget is gone
  };
  Verdict OnKeyStrokeCommit(CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view, pdf::EventFlags flags);
  Verdict OnValidate(CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view, pdf::EventFlags flags);
  void OnCalculate(CPDFSDK_Widget& widget);
  void OnFormat(CPDFSDK_Widget& widget);
  // Lets the user undo, in one step, what fields have changed while it lives: what was typed or ticked, and
  // what scripts or a reset then did. Inside another one it does nothing.
  class ChangeStep {
   public:
    explicit ChangeStep(CFFL_IFormFiller& filler) : filler_(filler) { ++filler_.open_steps_; }
    ChangeStep(const ChangeStep&) = delete;
    ChangeStep& operator=(const ChangeStep&) = delete;
    ~ChangeStep() {
      if (--filler_.open_steps_ == 0) filler_.RecordChanges();
    }

   private:
    CFFL_IFormFiller& filler_;
  };
  void RememberValue(const CJXQPDF_FormField& field);  // before it changes
  // For check boxes and radio buttons that the keyboard presses.
  struct ButtonVerdict {
    bool reset = false;  // the control was made anew
    bool exit = false;
  };
  ButtonVerdict OnButtonUp(CPDFSDK_Widget& widget, CPDFSDK_ViewPage* view, pdf::EventFlags flags);

  // ---- The control that is being used ----
  bool IsOverScrollBar(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_PointF point);
  CPWL_Wnd* GetWindowAtPoint(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_PointF point);
  bool GetScrollThumbRect(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_FloatRect& rect);
  bool GetCaretRect(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_FloatRect& rect);
  bool GetCaretLine(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, std::vector<CJXQ_PointF>& points);
  bool GetEditCaretRect(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CJXQ_FloatRect& rect);
  bool GetWindowState(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget);
  bool ComboBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget);
  bool TextFieldQuery(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget);
  bool ListBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget);

  // Further queries and changes are those of FindFiller(widget).

 private:
  using FieldValues = std::map<std::u16string, pdf::FieldValue>;  // by the fields' full names

  bool HasOpenChoice() const;  // one that the list or combo box in use has not stored yet
  void RecordChanges();
  bool RestoreValues(const FieldValues& values);
  // Returns whether the widget is still there. A control whose widget has changed is made anew.
  bool RunAction(pdf::Trigger trigger, CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view, pdf::EventFlags flags);
  // Runs for typed values; CPDFSDK_InterForm::RunCommitScript does it for those that scripts and imports set.
  Verdict RunCommitAction(pdf::Trigger trigger, CPDFSDK_Widget& widget, CPDFSDK_ViewPage& view,
                          pdf::EventFlags flags);
  bool OnLeftUp(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, const pdf::PointerEvent& event);
  CFFL_FormFiller* FocusedFiller(const CPDFSDK_Widget& widget) const;
  void DrawFocus(CPDFSDK_ViewPage& view, CPDFSDK_Widget& widget, CFFL_FormFiller& filler,
                 CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);

  CPDFDoc_Environment& environment_;
  const std::shared_ptr<CFFL_IFormFiller*> self_ = std::make_shared<CFFL_IFormFiller*>(this);  // for undo
  std::unordered_map<const CPDFSDK_Widget*, std::unique_ptr<CFFL_FormFiller>> fillers_;
  bool is_notifying_ = false;  // while an action runs, it starts no others
  int open_steps_ = 0;
  FieldValues old_values_;  // of what has changed in the present step
};
