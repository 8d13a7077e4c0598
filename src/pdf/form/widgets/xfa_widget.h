#pragma once

// What forms ask of XFA. There is none of either until an XFA engine brings them.

#include <optional>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/model/fwd.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/sdk/fwd.h"

class CJXQ_RenderDevice;

namespace pdf {

// The XFA side of a PDF field, in a document that has both.
class XfaWidget {
 public:
  virtual ~XfaWidget() = default;
  // The value of the PDF field as the form shows it, or as its users edit it. Nothing while the two differ.
  virtual std::optional<CJXQ_WideString> GetValue(const CJXQPDF_FormField& field, bool as_shown) const = 0;
  // The text with which an edit of the PDF field begins. Nothing while the two differ.
  virtual std::optional<CJXQ_WideString> GetTextToEdit(const CJXQPDF_FormField& field) const = 0;
  virtual TextPlacement GetTextPlacement() const { return {}; }
  // The full name of the field that follows in the form's own order. Empty if the form has no opinion.
  virtual CJXQ_WideString GetNextField() const { return {}; }
  // The PDF field has been given another value.
  virtual void TakeValueOf(const CJXQPDF_FormField& field) = 0;
  // Undo has put back this value and all others that belong to it.
  virtual void OnAllRestored() {}
  // Tells the user that the form cannot hold what was typed.
  virtual void TellInvalid() {}
  // False leaves the event to the PDF field's own script.
  virtual bool HandleEvent(Trigger trigger, CPDFSDK_FieldActionData& data) = 0;
};

// The keys of XFA events have bits of their own.
unsigned XfaKeyFlags(EventFlags flags);

// The fields of a document's XFA form, as they are shown and used.
class XfaWidgetHandler {
 public:
  virtual ~XfaWidgetHandler() = default;
  // `mark` chooses one of a group, by what it stands for.
  virtual XfaWidget* FindWidget(std::u16string_view full_name, std::u16string_view mark) = 0;

  virtual CJXQ_FloatRect GetBox(IXFA_Widget& widget) = 0;
  virtual bool IsSignature(IXFA_Widget& widget) = 0;
  virtual bool IsEditing(IXFA_Widget& widget) = 0;
  virtual bool HitTest(IXFA_Widget& widget, CJXQ_PointF point) = 0;
  virtual void Draw(IXFA_Widget& widget, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                    bool highlighted) = 0;
  virtual bool OnPointer(IXFA_Widget& widget, const PointerEvent& event) = 0;  // with keys of XFA
  virtual bool OnChar(IXFA_Widget& widget, char32_t character, unsigned keys) = 0;
  virtual bool OnKey(IXFA_Widget& widget, int key, unsigned keys, bool down) = 0;
  // Null takes the focus away.
  virtual bool SetFocus(IXFA_Widget* widget) = 0;
  virtual IXFA_Widget* GetFocus() = 0;
  virtual IXFA_Widget* GetNextInTabOrder(IXFA_Widget& widget, bool forward) = 0;
};

// Returns null unless the document has an XFA form below its PDF fields.
XfaWidget* MixedXfaField(CPDFSDK_FormFillDoc& document, const CJXQPDF_FormField& field);
XfaWidget* MixedXfaWidget(const CPDFSDK_Widget& widget);
TextPlacement MixedXfaPlacement(CPDFSDK_FormFillDoc& document, const CJXQPDF_FormField& field);

}  // namespace pdf
