// Turns image files into icons for buttons.

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/page/images/bitmap_to_xobject.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/sdk/sdk_document.h"

CJXQPDF_Stream* CPDFSDK_InterForm::CreateIconFromImageFile(const std::string& path) {
  CJXQPDF_Document& document = document_.GetPDFDocument();
  const std::unique_ptr<CJXQ_DIBitmap> bitmap = LoadBitmapFromFile(path);
  CJXQPDF_Image image(document);
  if (!bitmap || !BuildImageXObject(image, *bitmap, {.compression = pdf::ImageCompression::Lossless}))
    return nullptr;
  const int width = bitmap->width(), height = bitmap->height();

  // A form whose origin is the picture's middle.
  auto form = NewPdfDictionary();
  form->SetNameFor("Type", "XObject");
  form->SetNameFor("Subtype", "Form");
  form->SetIntegerFor("FormType", 1);
  form->SetNameFor("Name", "IMG");
  form->SetMatrixFor("Matrix",
                     {1, 0, 0, 1, static_cast<float>(-(width / 2)), static_cast<float>(-(height / 2))});
  form->SetRectFor("BBox", {0, static_cast<float>(width), 0, static_cast<float>(height)});
  CJXQPDF_Dictionary* const resources = form->GetOrCreateDictFor("Resources");
  resources->GetOrCreateDictFor("XObject")->SetReferenceFor("Img", &document, image.object_number());
  const std::string content =
      "q\n" + std::to_string(width) + " 0 0 " + std::to_string(height) + " 0 0 cm\n/Img Do\nQ";
  return document.AddIndirectObject(NewPdfStream(base::ToBytes(base::AsBytes(content)), std::move(form)));
}
