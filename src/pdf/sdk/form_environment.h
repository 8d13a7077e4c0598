#pragma once

// The form-fill environment of one document, as far as XFA and the annotation handles need it: its page
// views, its interactive form and its scripts. This class itself has none of them.

#include <cstdint>
#include <memory>
#include <string_view>

#include "pdf/annot/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/interaction/script_host.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/fwd.h"

class IJXQ_Page;

namespace pdf {

// What an XFA form's scripts can switch, and the colour of its fields.
struct XfaFormSettings {
  bool calculates = true;
  bool validates = true;
  uint32_t highlight_argb = 0;
};

// What people can do with a field.
struct FieldUse {
  bool is_open = true;  // it can be filled in
  bool is_on_screen = true, is_in_print = true;
};

class FormEnvironment {
 public:
  explicit FormEnvironment(FormHost& host) : host_(host) {}
  virtual ~FormEnvironment() = default;

  FormHost& GetHost() const { return host_; }
  bool IsChanged() const { return changed_; }
  void SetChanged(bool changed) { changed_ = changed; }

  virtual ScriptRuntime* GetJSRuntime() { return nullptr; }
  virtual XfaFormSettings* GetXfaFormSettings() { return nullptr; }  // null without an interactive form
  // The document is about to close.
  virtual void DetachDocument() {}

  // Keep the page view of `page`, if there is one, in step with its annotations.
  virtual void OnAnnotInserted(IJXQ_Page&, CJXQPDF_Annot&, int /*position*/) {}
  virtual void OnAnnotRemoved(IJXQ_Page&, CJXQPDF_Annot&) {}
  virtual void AddField(CJXQPDF_Dictionary& /*widget*/) {}
  virtual void ReloadFields() {}  // after some have left the document
  // Shows the field's present value if `shows_value`. False if the form does not know the widget.
  virtual bool RegenerateWidgetAppearance(CJXQPDF_Dictionary& /*widget*/, bool /*shows_value*/) {
    return false;
  }

  // Marks and choices take the value, others the text that shows.
  virtual void SetFieldValue(std::u16string_view /*full_name*/, std::u16string_view /*value*/,
                             std::u16string_view /*shown*/) {}

  virtual void SetFieldUse(std::u16string_view /*full_name*/, std::u16string_view /*mark*/, FieldUse) {}

  // Only a field on a page in use can get it.
  virtual bool FocusField(std::u16string_view /*full_name*/) { return false; }

  virtual void SetXfaWidgetHandler(XfaWidgetHandler* /*null when the form closes*/) {}
  virtual void AddXfaWidget(CPDFXFA_Page&, IXFA_Widget&) {}
  virtual void RemoveXfaWidget(CPDFXFA_Page&, IXFA_Widget&) {}
  virtual bool FocusXfaWidget(IXFA_Widget* /*widget, or null for none*/) { return false; }

 private:
  FormHost& host_;
  bool changed_ = false;
};

}  // namespace pdf
