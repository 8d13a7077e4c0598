/*
 * Draws the looks of form widgets and stores them as streams under their appearance dictionaries.
 * Regenerating picks a drawing function by field type, fills a canvas, and writes it with its
 * resources into a stream that this code owns. Which streams those are is remembered for each
 * document, and that memory decides both whether a stream is rewritten or replaced and whether an
 * original can still be reported. Building an appearance for reading uses the same drawing and
 * writing steps, but with read access to fonts and a stream that is not added to the document.
 */
#include "pdf/form/appearance/widget_appearance.h"

#include <unordered_map>
#include <unordered_set>

#include "base/bytes.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"

namespace pdf {
namespace {

// The appearance streams that were made here, and may therefore be rewritten: those of the file may belong to
// several widgets.
struct OwnAppearances {
  // Used for identity only: a stream is looked up by its address and not reached through this set.
  std::unordered_set<const CJXQPDF_Object*> streams;
};

// Loaded fonts are known by their dictionaries, so none may go with an appearance that is replaced. What is
// no numbered object of the document gets a numbered copy: there, or here for a document that must not
// change.
struct FontCopies {
  CJXQPDF_IndirectObjects unstored;
  // From the original dictionary to the number of its copy, so that a font used by many widgets is
  // copied once for each kind of access.
  std::unordered_map<const CJXQPDF_Object*, uint32_t> stored_numbers, unstored_numbers;
};

CJXQPDF_Stream& OwnStreamFor(CJXQPDF_Document& document, CJXQPDF_Dictionary& holder, std::string_view key) {
  std::unordered_set<const CJXQPDF_Object*>& own = document.GetService<OwnAppearances>().streams;
  CJXQPDF_Stream* stream = holder.GetStreamFor(key);
  // Rewriting in place keeps the object number, so repeated changes do not add a stream each time.
  if (stream && own.contains(stream)) return *stream;
  // A stream from the file stays untouched under its own number. Only the reference in the holder
  // changes, which is what lets RestoreOriginalAppearance bring it back.
  stream = document.AddIndirectObject(NewPdfStream());
  own.insert(stream);
  holder.SetReferenceFor(key, &document, stream->GetObjNum());
  return *stream;
}

std::unique_ptr<CJXQPDF_Dictionary> ResourcesOf(const ContentCanvas& canvas, CJXQPDF_Document& document,
                                                FontAccess access) {
  auto resources = NewPdfDictionary();
  // The names must be those of the canvas, since its content selects fonts by them. The Font entry
  // is only created once there is a font to put in it.
  for (const auto& [name, font] : canvas.fonts()) {
    resources->GetOrCreateDictFor("Font")->SetFor(name,
                                                  ReferenceToFont(document, *font->GetFontDict(), access));
  }
  for (const auto& [name, form] : canvas.forms()) {
    resources->GetOrCreateDictFor("XObject")->SetFor(name, form->ReferenceOrClone(&document));
  }
  return resources;
}

void WriteAppearance(CJXQPDF_Stream& stream, const WidgetLook& look, const ContentCanvas& canvas,
                     CJXQPDF_Document& document, FontAccess access) {
  auto dictionary = NewPdfDictionary();
  dictionary->SetNameFor("Type", "XObject");
  dictionary->SetNameFor("Subtype", "Form");
  dictionary->SetIntegerFor("FormType", 1);
  dictionary->SetRectFor("BBox", look.window);
  // Without this entry a form has the identity matrix, so it can be left out.
  if (!look.matrix.IsIdentity()) dictionary->SetMatrixFor("Matrix", look.matrix);
  dictionary->SetFor("Resources", ResourcesOf(canvas, document, access));
  stream.InitStream(base::ToBytes(base::AsBytes(canvas.content())), std::move(dictionary));
  stream.MarkChanged();
}

// `state` is empty for an appearance without states.
void Store(CJXQPDF_FormControl& control, const WidgetLook& look, const ContentCanvas& canvas,
           std::string_view mode, std::string_view state = {}) {
  CJXQPDF_Document& document = control.GetField().GetForm().GetDocument();
  CJXQPDF_Dictionary& appearances = OwnDictionary(control.GetWidget(), "AP");
  // Without a state the mode is itself the key of the stream, as in AP/N. With one, the mode names
  // a dictionary and the state is the key in it, as in AP/N/Off.
  CJXQPDF_Dictionary& holder = state.empty() ? appearances : OwnDictionary(appearances, mode);
  WriteAppearance(OwnStreamFor(document, holder, state.empty() ? mode : state), look, canvas, document,
                  FontAccess::MayAdd);
  control.GetWidget().MarkChanged();
}

void RegenerateCheckable(CJXQPDF_FormControl& control, const WidgetLook& look) {
  const CJXQ_ByteString on_state = control.FormControlGetOnStateName();
  // Makes four streams: on and off, each for the normal and the pressed look.
  for (const bool is_down : {false, true}) {
    for (const bool is_checked : {true, false}) {
      ContentCanvas canvas;
      DrawCheckable(canvas, control, is_checked, is_down);
      Store(control, look, canvas, is_down ? "D" : "N", is_checked ? on_state : CJXQ_ByteString("Off"));
    }
  }
  // AS names the state that is shown. One that is present is kept, so drawing anew does not change
  // which state the widget shows.
  if (!control.GetWidget().KeyExist("AS"))
    control.GetWidget().SetNameFor("AS", control.FormControlIsChecked() ? on_state : CJXQ_ByteString("Off"));
}

void RegeneratePushButton(CJXQPDF_FormControl& control, const WidgetLook& look, CBA_FontMap& fonts) {
  const HighlightingMode highlighting = control.FormControlGetHighlightingMode();
  const bool shows_states =
      highlighting == HighlightingMode::Push || highlighting == HighlightingMode::Toggle;
  constexpr std::pair<ButtonState, const char*> kStates[] = {
      {ButtonState::Up, "N"}, {ButtonState::Rollover, "R"}, {ButtonState::Down, "D"}};
  for (const auto& [state, mode] : kStates) {
    if (state != ButtonState::Up && !shows_states) {
      // Looks for rollover and pressing that were stored earlier would otherwise still be shown,
      // with the old caption or colours.
      OwnDictionary(control.GetWidget(), "AP").RemoveFor(mode);
      continue;
    }
    ContentCanvas canvas;
    DrawPushButton(canvas, control, fonts, state);
    Store(control, look, canvas, mode);
  }
}

}  // namespace

std::unique_ptr<CJXQPDF_Reference> ReferenceToFont(CJXQPDF_Document& document, const CJXQPDF_Dictionary& font,
                                                   FontAccess access) {
  if (const uint32_t own_number = font.GetObjNum(); own_number != 0) {
    // A numbered font may also live beside the document. With read access the number alone does
    // not tell, since both holders count for themselves, so the document's object must be this
    // very dictionary.
    const bool is_stored = access == FontAccess::MayAdd || document.GetIndirectObject(own_number) == &font;
    return NewPdfReference(is_stored ? &document : &AddedFonts::GetUnstored(document), own_number);
  }
  FontCopies& copies = document.GetService<FontCopies>();
  const bool may_add = access == FontAccess::MayAdd;
  CJXQPDF_IndirectObjects& holder = may_add ? document : copies.unstored;
  // A new entry starts at 0, which is no valid number for an object and so means that there is no
  // copy yet. As this is a reference into the map, the assignment below is remembered.
  uint32_t& number = (may_add ? copies.stored_numbers : copies.unstored_numbers)[&font];
  if (number == 0) number = holder.AddIndirectObject(font.CloneDict())->GetObjNum();
  return NewPdfReference(&holder, number);
}

void RegenerateAppearance(CJXQPDF_FormControl& control, ShownValue value, const TextPlacement& placement) {
  const FieldType type = control.GetField().FormFieldGetPublicType();
  // Signatures keep the appearance they have.
  if (type == FieldType::Unknown || type == FieldType::Signature) return;
  const WidgetLook look = ReadWidgetLook(control);
  // Check boxes and radio buttons are drawn without a font map, so they are done before one is
  // made.
  if (control.GetField().IsCheckable()) {
    RegenerateCheckable(control, look);
    return;
  }

  CBA_FontMap fonts(control.GetField().GetForm().GetDocument(), control.GetWidget());
  if (type == FieldType::PushButton) {
    RegeneratePushButton(control, look, fonts);
    return;
  }
  ContentCanvas canvas;
  if (type == FieldType::Text) {
    DrawTextField(canvas, control, fonts, value, placement);
  } else if (type == FieldType::ComboBox) {
    DrawComboBox(canvas, control, fonts, value);
  } else if (const int first = DrawListBox(canvas, control, fonts); first > 0) {
    control.GetWidget().SetIntegerFor("TI", first);  // other programs scroll there, too
  }
  // Text fields, combo boxes and list boxes only get the normal look; the others have stored
  // theirs and returned.
  Store(control, look, canvas, "N");
}

uint32_t GetOriginalAppearance(const CJXQPDF_FormControl& control) {
  const CJXQPDF_Dictionary* const appearances = control.GetWidget().GetDictFor("AP");
  const CJXQPDF_Stream* const stream = appearances ? appearances->GetStreamFor("N") : nullptr;
  CJXQPDF_Document& document = control.GetField().GetForm().GetDocument();
  // To be asked before RegenerateAppearance, which puts a stream of its own in place and so turns
  // the answer into 0. It is also 0 where N holds a dictionary of states, as for check boxes.
  return stream && !document.GetService<OwnAppearances>().streams.contains(stream) ? stream->GetObjNum() : 0;
}

void RestoreOriginalAppearance(CJXQPDF_FormControl& control, uint32_t number) {
  CJXQPDF_Document& document = control.GetField().GetForm().GetDocument();
  // Needs a number that GetOriginalAppearance returned, and not its 0. Only the normal look is set
  // back.
  OwnDictionary(control.GetWidget(), "AP").SetReferenceFor("N", &document, number);
  control.GetWidget().MarkChanged();
}

std::unique_ptr<CJXQPDF_Stream> BuildFieldAppearance(CJXQPDF_Document& document, CJXQPDF_Dictionary& widget) {
  if (widget.GetConstStringFor("Subtype") != "Widget") return nullptr;
  // The form and the field exist only for this call, as the drawing functions need a control and
  // just the dictionary is given.
  CJXQPDF_InterForm form(document);
  CJXQPDF_FormField field(form, widget);
  const CJXQPDF_FormControl control(field, widget);
  const FieldType type = field.FormFieldGetPublicType();
  if (type == FieldType::Unknown || type == FieldType::Signature) return nullptr;

  // Read access here and in WriteAppearance belong together: the first keeps new fonts out of the
  // document, the second keeps out numbered copies.
  CBA_FontMap fonts(document, widget, FontAccess::Read);
  ContentCanvas canvas;
  if (field.IsCheckable()) {
    // Every state but "Off" counts as checked, whatever its name; a widget without a state is
    // drawn unchecked.
    const std::string_view state = control.GetPresentState();
    DrawCheckable(canvas, control, !state.empty() && state != "Off", /*is_down=*/false);
  } else if (type == FieldType::PushButton) {
    DrawPushButton(canvas, control, fonts, ButtonState::Up);
  } else if (type == FieldType::Text) {
    DrawTextField(canvas, control, fonts);
  } else if (type == FieldType::ComboBox) {
    DrawComboBox(canvas, control, fonts);
  } else {
    DrawListBox(canvas, control, fonts);
  }
  auto stream = NewPdfStream();
  // The resources may refer to font copies that are held beside the document, so the stream should
  // not be used after the document is gone.
  WriteAppearance(*stream, ReadWidgetLook(control), canvas, document, FontAccess::Read);
  return stream;
}

}  // namespace pdf
