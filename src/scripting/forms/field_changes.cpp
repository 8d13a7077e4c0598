/*
 * Writes what scripts set on form fields into the PDF: looks go into the widget dictionaries,
 * values into the form's fields. The Apply functions get a FieldPlace and look the fields up by
 * name when they run, so they need no field pointers from earlier and can run late. Most looks go
 * through ChangeControls, which counts only real changes and then has RefreshFieldWidgets repaint
 * the field. Values are set with Notify::Yes, which can run other scripts in between and so remove
 * fields; those loops therefore ask the form about each field again before they use it.
 */
#include "scripting/forms/field_changes.h"

#include <algorithm>
#include <iterator>

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/page/page.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/forms/form_access.h"

namespace scripting {
namespace {

// No still repaints the area of the widgets; Yes also builds their appearances anew, for changes
// that alter the picture itself.
enum class Redraw : bool { No, Yes };

// `change` gets a control's dictionary and tells whether it has changed it. Pages need not be open for it.
template <class Change>
void ChangeControls(CPDFSDK_FormFillDoc& document, const FieldPlace& place, Redraw redraw,
                    const Change& change) {
  for (CJXQPDF_FormField* const field : CollectFormFields(document, place.name)) {
    const std::vector<CJXQPDF_FormControl*>& controls = field->GetControls();
    // An index past the last control ends the whole walk, so fields after this one stay as they
    // are. std::ssize is signed, which keeps -1 below any count; against an unsigned size it would
    // turn into a huge number and end the walk at once.
    if (place.control >= std::ssize(controls)) return;
    bool is_changed = false;
    for (int i = 0; i < std::ssize(controls); ++i) {
      if (place.control >= 0 && i != place.control) continue;
      CJXQPDF_Dictionary& widget = controls[i]->GetWidget();
      if (!change(widget)) continue;
      widget.MarkChanged();
      is_changed = true;
    }
    // Comes once per field and after its last control, so the field is formatted and drawn with
    // all changes in place.
    if (is_changed) RefreshFieldWidgets(document, *field, redraw == Redraw::Yes);
  }
}

template <class Function>
void ChangeFlags(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const Function& new_flags) {
  // Flags do not alter the appearance, so a repaint is enough. Flags that come out the same are
  // not written and do not mark the document as changed.
  ChangeControls(document, place, Redraw::No, [&](CJXQPDF_Dictionary& widget) {
    const int old_flags = widget.GetIntegerFor("F"), flags = new_flags(old_flags);
    if (flags != old_flags) widget.SetIntegerFor("F", flags);
    return flags != old_flags;
  });
}

}  // namespace

// The fields stay the form's own, so the pointers are good only as long as it keeps them.
std::vector<CJXQPDF_FormField*> CollectFormFields(CPDFSDK_FormFillDoc& document, std::u16string_view name) {
  return document.FormFillGetOrCreateInterForm().GetInterForm().GetFieldsUnder(name);
}

// ---- Looks ----

void ApplyBorderStyle(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const CJXQ_WideString& name) {
  // The position in kBorderStyles becomes the enum value, so "beveled" gives 2. A name that is not
  // in the list changes nothing.
  const auto* const known = std::ranges::find(kBorderStyles, std::u16string_view(name));
  if (known == std::end(kBorderStyles)) return;
  const auto style = static_cast<CPWL_BorderStyle>(known - std::begin(kBorderStyles));
  ChangeControls(document, place, Redraw::Yes, [&](CJXQPDF_Dictionary& widget) {
    // Without this check, setting the same style again would mark the document as changed and
    // redraw the field.
    if (pdf::GetBorderStyle(widget) == style) return false;
    pdf::SetBorderStyle(widget, style);
    return true;
  });
}

void ApplyLineWidth(CPDFSDK_FormFillDoc& document, const FieldPlace& place, int width) {
  ChangeControls(document, place, Redraw::Yes, [&](CJXQPDF_Dictionary& widget) {
    if (pdf::GetBorderWidth(widget) == width) return false;
    pdf::SetBorderWidth(widget, width);
    return true;
  });
}

void ApplyDisplay(CPDFSDK_FormFillDoc& document, const FieldPlace& place, int display) {
  using namespace pdf;
  // Hiding a field without flags takes it from 0 to 6, which is Hidden 2 and Print 4; showing it
  // again takes it from 6 to 4. Case 3 leaves Invisible as it was. An unknown number gives back
  // the old flags, for which ChangeFlags writes nothing.
  ChangeFlags(document, place, [&](int flags) {
    switch (display) {
      case 0:
        return (flags & ~(kAnnotInvisible | kAnnotHidden | kAnnotNoView)) | kAnnotPrint;
      case 1:
        return (flags & ~(kAnnotInvisible | kAnnotNoView)) | kAnnotHidden | kAnnotPrint;
      case 2:
        return flags & ~(kAnnotInvisible | kAnnotHidden | kAnnotPrint | kAnnotNoView);
      case 3:
        return (flags & ~kAnnotHidden) | kAnnotPrint | kAnnotNoView;
      default:
        return flags;
    }
  });
}

void ApplyHidden(CPDFSDK_FormFillDoc& document, const FieldPlace& place, bool hidden) {
  // Goes by way of display, so showing a field again also turns Print on and clears NoView.
  ApplyDisplay(document, place, hidden ? 1 : 0);
}

// Touches the Print bit alone: a hidden field stays hidden.
void ApplyPrint(CPDFSDK_FormFillDoc& document, const FieldPlace& place, bool printed) {
  ChangeFlags(document, place,
              [&](int flags) { return printed ? flags | pdf::kAnnotPrint : flags & ~pdf::kAnnotPrint; });
}

void ApplyRect(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const CJXQ_FloatRect& rect) {
  // The old places have to be invalidated before the change, since ChangeControls invalidates a
  // field only when Rect already holds the new numbers.
  CJXQPDF_Document& pdf_document = document.GetPDFDocument();
  // Where the fields are now is painted anew as well.
  for (const CJXQPDF_FormField* const field : CollectFormFields(document, place.name))
    document.FormFillGetOrCreateInterForm().InvalidateField(*field);
  ChangeControls(document, place, Redraw::Yes, [&](CJXQPDF_Dictionary& widget) {
    const int index = FindPageOfWidget(pdf_document, widget);
    // A widget that no page shows has no page box to be clipped to, so it stays where it is.
    if (index < 0) return false;
    // The page is loaded just for its box, hence without a render cache.
    CJXQPDF_Page page;
    page.Load(&pdf_document, pdf_document.GetPage(index), /*create_render_cache=*/false);
    // On a page that is 600 wide, a rect from 550 to 650 is cut to 550 to 600. One from 700 to 750
    // has nothing left on the page and is refused.
    const CJXQ_FloatRect on_page = rect.Intersected(page.GetBBox());
    if (on_page.left >= on_page.right || on_page.bottom >= on_page.top ||
        on_page == widget.GetRectFor("Rect"))
      return false;
    widget.SetRectFor("Rect", on_page);
    return true;
  });
}

void ApplyTextColor(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const pdf::DeviceColor& color) {
  const std::vector<CJXQPDF_FormField*> fields = CollectFormFields(document, place.name);
  if (fields.empty() || fields[0]->GetControls().empty()) return;
  CJXQPDF_FormControl& control = *fields[0]->GetControls()[0];
  CJXQPDF_DAString appearance = control.FormControlGetDefaultAppearance();
  // No colour counts as black, because the call below needs three RGB components.
  const pdf::DeviceColor rgb =
      color.type == DAColorType::None ? pdf::RgbColor(0, 0, 0) : ConvertColorType(color, DAColorType::Rgb);
  appearance.DAStringSetColorRGB(rgb.components[0], rgb.components[1], rgb.components[2], pdf::DAPaint::Fill);
  // The colour was set in a local object, so it counts only once its text is written back.
  control.FormControlSetDefaultAppearance(appearance.DAStringGetText());
}

// ---- Values ----

void ApplyValue(CPDFSDK_FormFillDoc& document, const FieldPlace& place,
                const std::vector<CJXQ_WideString>& values) {
  // An empty array from a script changes nothing, and values[0] below needs an element.
  if (values.empty()) return;
  CJXQPDF_InterForm& form = document.FormFillGetOrCreateInterForm().GetInterForm();
  for (CJXQPDF_FormField* const field : CollectFormFields(document, place.name)) {
    // Setting an earlier field can run scripts that remove this one, so the form is asked by
    // pointer before anything is read from the field. The name must match in full: a value for
    // "price" leaves "price.net" alone.
    if (!form.InterFormContainsField(field) || field->FormFieldGetFullName() != place.name) continue;
    switch (field->FormFieldGetPublicType()) {
      case pdf::FieldType::CheckBox:
      case pdf::FieldType::RadioButton:
      case pdf::FieldType::ComboBox:
      case pdf::FieldType::Text:
        // The form draws the field anew, calculates and tells the host.
        if (field->FormFieldGetValue() != values[0]) field->FormFieldSetValue(values[0], pdf::Notify::Yes);
        break;
      case pdf::FieldType::ListBox: {
        // Values that match no option give -1 and are dropped. In a list of r, g and b, the values
        // g and z give 1 and -1, so 1 remains; the sizes then differ, 1 against 2, and the
        // selection is set even if g was selected already.
        std::vector<int> options = field->FindOptionValues(values);
        std::erase(options, -1);
        if (options.size() == values.size() && std::ranges::all_of(options, [&](int option) {
              return field->FormFieldIsOptionSelected(option);
            }))
          break;
        field->SetSelection(std::move(options), pdf::Notify::Yes);
        break;
      }
      default:
        break;
    }
  }
}

void ApplyCurrentValueIndices(CPDFSDK_FormFillDoc& document, const FieldPlace& place,
                              const std::vector<int>& options) {
  CJXQPDF_InterForm& form = document.FormFillGetOrCreateInterForm().GetInterForm();
  for (CJXQPDF_FormField* const field : CollectFormFields(document, place.name)) {
    if (!form.InterFormContainsField(field) || !field->IsChoice()) continue;
    const bool takes_many = field->HasFlag(pdf::field_flag::kMultiSelect);
    std::vector<int> chosen;
    // Without multiple selection only the first index is looked at. With three options, 2, 2, 9, 0
    // gives 2 and 0, as the second 2 is a duplicate and 9 is out of range; a single choice gives
    // 2.
    for (size_t i = 0; i < options.size() && (i == 0 || takes_many); ++i) {
      const bool is_new = std::ranges::find(chosen, options[i]) == chosen.end();
      if (options[i] >= 0 && options[i] < field->FormFieldCountOptions() && is_new)
        chosen.push_back(options[i]);
    }
    // The list may be empty here, for instance after -1, which leaves nothing selected.
    field->SetSelection(std::move(chosen), pdf::Notify::Yes);
  }
}

}  // namespace scripting
