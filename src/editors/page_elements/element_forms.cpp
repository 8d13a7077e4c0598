/*
 * Builds the form XObjects that elements show. MakePictureForm stores an image and wraps it in
 * content for MakeForm, which adds the opacity, the layer and the note with the settings. The
 * layer and the settings stream are created when the first form needs them, and later forms from
 * the same ElementForms refer to the same objects.
 */
#include "editors/page_elements/element_forms.h"

#include "graphics/bitmap/bitmap.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/content_text.h"

namespace editors {
namespace {

std::unique_ptr<CJXQPDF_Dictionary> Usage(std::string_view key, bool on) {
  std::unique_ptr<CJXQPDF_Dictionary> usage = NewPdfDictionary();
  usage->SetNameFor(key, on ? "ON" : "OFF");
  return usage;
}

}  // namespace

// Only the first call creates the layer. Later calls reuse it whatever `layer` they pass, so one
// ElementForms can serve a single layer.
void ElementForms::PutOnLayer(CJXQPDF_Dictionary& dictionary, const Layer& layer) {
  if (!membership_) {
    CJXQPDF_Dictionary& group = *document_.AddIndirectObject(NewPdfDictionary());
    group.SetUnicodeTextFor("Name", CJXQ_WideString::FromUTF8(layer.name));
    group.SetNameFor("Type", "OCG");
    CJXQPDF_Dictionary& usage = *group.GetOrCreateDictFor("Usage");
    usage.GetOrCreateDictFor("PageElement")->SetNameFor("Subtype", layer.element);
    // One setting covers printing and export. If it is not set, neither entry is written.
    if (layer.on_print) {
      usage.SetFor("Export", Usage("ExportState", *layer.on_print));
      usage.SetFor("Print", Usage("PrintState", *layer.on_print));
    }
    if (layer.on_screen) usage.SetFor("View", Usage("ViewState", *layer.on_screen));
    // A setting left open counts as on. With printing off and the screen on, the group has to be
    // listed; with both on or open, the number stays 0.
    const bool shows_always = layer.on_print.value_or(true) && layer.on_screen.value_or(true);
    if (!shows_always) registered_group_ = group.GetObjNum();

    CJXQPDF_Dictionary& membership = *document_.AddIndirectObject(NewPdfDictionary());
    membership.SetNameFor("Type", "OCMD");
    membership.SetReferenceFor("OCGs", &document_, group.GetObjNum());
    // The document owns the dictionary; this pointer only remembers it for the next form.
    membership_ = &membership;
  }
  dictionary.SetReferenceFor("OC", &document_, membership_->GetObjNum());
}

void ElementForms::AddPieceInfo(CJXQPDF_Dictionary& form) {
  // One stream holds the settings for all forms, and each note refers to it.
  if (!settings_)
    settings_ =
        document_.AddIndirectObject(NewPdfStream(base::ToBytes(base::AsBytes(options_.settings_xml))));
  const std::string now = CJXQPDF_ContentGenerator::FormatModDate();
  form.SetStringFor("LastModified", now);  // which "PieceInfo" needs beside it (ISO 32000-1, 14.5)
  CJXQPDF_Dictionary& note = *form.GetOrCreateDictFor("PieceInfo")->GetOrCreateDictFor("ADBE_CompoundType");
  note.SetStringFor("LastModified", now);
  // ElementKind::IsOwnerOf compares this name, so without it a form outside an artifact would not
  // be known as an element again.
  note.SetNameFor("Private", kind_.owner);
  note.SetReferenceFor("DocSettings", &document_, settings_->GetObjNum());
}

// `resources` must not be null if the opacity is below 1. The form takes them over. What lies
// outside `box` is clipped when the form is shown.
const CJXQPDF_Stream* ElementForms::MakeForm(std::string_view content, const CJXQ_FloatRect& box,
                                             std::unique_ptr<CJXQPDF_Dictionary> resources) {
  std::string text(content);
  // The state is set ahead of the content, so it applies to all of it: "CA" to strokes, "ca" to
  // fills and images. At full opacity the content stays as it is.
  if (options_.opacity < 1) {
    constexpr std::string_view kState = "JXQE1";
    CJXQPDF_Dictionary& state = *resources->GetOrCreateDictFor("ExtGState")->GetOrCreateDictFor(kState);
    state.SetNameFor("Type", "ExtGState");
    state.SetNumberFor("CA", options_.opacity);
    state.SetNumberFor("ca", options_.opacity);
    text = "/" + std::string(kState) + " gs\n" + text;
  }
  CJXQPDF_Stream& stream = *document_.AddIndirectObject(NewPdfStream(base::ToBytes(base::AsBytes(text))));
  CJXQPDF_Dictionary& form = *stream.GetDict();
  form.SetNameFor("Type", "XObject");
  form.SetNameFor("Subtype", "Form");
  form.SetRectFor("BBox", box);
  // The form keeps its own coordinates; where it goes is up to the matrix it is shown with.
  form.SetMatrixFor("Matrix", {});
  if (options_.layer) PutOnLayer(form, *options_.layer);
  AddPieceInfo(form);
  form.SetFor("Resources", std::move(resources));
  stream.MarkChanged();
  return &stream;
}

const CJXQPDF_Stream* ElementForms::MakePictureForm(const CJXQ_DIBSource& picture,
                                                    const pdf::ImageWriteOptions& options) {
  CJXQPDF_Image image(document_);
  // Nothing but the image has been tried by then, so a failure leaves neither a form nor a layer
  // behind.
  if (!BuildImageXObject(image, picture, options)) return nullptr;
  const auto width = static_cast<float>(picture.width()), height = static_cast<float>(picture.height());
  std::unique_ptr<CJXQPDF_Dictionary> resources = NewPdfDictionary();
  CJXQPDF_Array& procedures = *resources->GetOrCreateArrayFor("ProcSet");
  procedures.AddName("PDF");
  procedures.AddName("ImageC");
  // Used for the resource and in the content, which must agree or the picture is not found.
  constexpr std::string_view kPicture = "JXQX1";
  resources->GetOrCreateDictFor("XObject")->SetReferenceFor(kPicture, &document_, image.object_number());
  pdf::ContentText content;
  // An image fills the unit square, so the matrix stretches it to its size in pixels: 640 by 480
  // gives 640 0 0 480 0 0, which fills the box exactly.
  content.Operator("q").WriteMatrix({width, 0, 0, height, 0, 0}).Name(kPicture).Operator("Do").Operator("Q");
  return MakeForm(content.text(), {0, width, 0, height}, std::move(resources));
}

}  // namespace editors
