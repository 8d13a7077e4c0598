// Turns image files into icons for buttons.

#include "base/file_stream.h"
#include "base/limits.h"
#include "base/memory_stream.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "graphics/bitmap/jpeg_metadata.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/page/images/bitmap_to_xobject.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/content_text.h"

// A file that can't be read counts as empty, and null comes back before anything is added to the
// document if no bitmap can be decoded. The result is an indirect object of the document.
CJXQPDF_Stream* CPDFSDK_InterForm::CreateIconFromImageFile(const std::string& path) {
  CJXQPDF_Document& document = document_.GetPDFDocument();
  const base::Bytes file =
      base::ReadWholeFile(path, base::limits::kMaxPictureFileBytes).value_or(base::Bytes());
  const std::unique_ptr<CJXQ_DIBitmap> bitmap = DecodeImage(file);
  if (!bitmap) return nullptr;
  const int width = bitmap->width(), height = bitmap->height();
  // PDF draws an image into the unit square, so this matrix stretches it to one unit per pixel.
  CJXQ_Matrix place{static_cast<float>(width), 0, 0, static_cast<float>(height), 0, 0};
  CJXQPDF_Image image(document);
  // JPEG data goes in as it is, still compressed; the decoded bitmap then only gives the size.
  if (base::AsText(file).starts_with("\xFF\xD8")) {  // photos stay as small as they are
    if (!image.SetJpegFile(CJXQ_MemoryStream(file))) return nullptr;
    // The turn applies to the unit square first and the stretching second, so the order of the
    // factors matters.
    place = pdf::ReadJpegMetadata(file).ToUpright() * place;
  } else if (!BuildImageXObject(image, *bitmap)) {
    return nullptr;
  }

  // A form whose origin is the picture's middle.
  auto form = NewPdfDictionary();
  form->SetNameFor("Type", "XObject");
  form->SetNameFor("Subtype", "Form");
  form->SetIntegerFor("FormType", 1);
  form->SetNameFor("Name", "IMG");
  // The halves are whole numbers: a picture of 101 by 50 moves by -50 and -25.
  form->SetMatrixFor("Matrix",
                     {1, 0, 0, 1, static_cast<float>(-(width / 2)), static_cast<float>(-(height / 2))});
  form->SetRectFor("BBox", {0, static_cast<float>(width), 0, static_cast<float>(height)});
  CJXQPDF_Dictionary* const resources = form->GetOrCreateDictFor("Resources");
  // This key must be the name that the Do operator uses below.
  resources->GetOrCreateDictFor("XObject")->SetReferenceFor("Img", &document, image.object_number());
  pdf::ContentText content;
  content.Operator("q").WriteMatrix(place).Name("Img").Operator("Do").Operator("Q");
  return document.AddIndirectObject(
      NewPdfStream(base::ToBytes(base::AsBytes(content.text())), std::move(form)));
}
