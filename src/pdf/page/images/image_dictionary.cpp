#include "pdf/page/images/image_dictionary.h"

#include "pdf/core/objects/document.h"

namespace pdf {

std::unique_ptr<CJXQPDF_Dictionary> NewImageDictionary(int width, int height, int bits,
                                                       std::string_view space_name) {
  auto image = NewPdfDictionary();
  image->SetNameFor("Type", "XObject");
  image->SetNameFor("Subtype", "Image");
  image->SetIntegerFor("Width", width);
  image->SetIntegerFor("Height", height);
  image->SetIntegerFor("BitsPerComponent", bits);
  if (!space_name.empty()) image->SetNameFor("ColorSpace", space_name);
  return image;
}

std::unique_ptr<CJXQPDF_Array> NewIndexedRgbSpace(int bits, ObjectPtr table) {
  auto space = NewPdfArray();
  space->AddName("Indexed");
  space->AddName("DeviceRGB");
  space->AddInteger((1 << bits) - 1);
  space->Add(std::move(table));
  return space;
}

void SetInvertedDecode(CJXQPDF_Dictionary& image, int components) {
  CJXQPDF_Array* decode = image.SetFor("Decode", NewPdfArray());
  for (int i = 0; i < components; ++i) {
    decode->AddInteger(1);
    decode->AddInteger(0);
  }
}

void AttachSoftMask(CJXQPDF_Document& document, CJXQPDF_Dictionary& image,
                    std::unique_ptr<CJXQPDF_Stream> mask) {
  image.SetReferenceFor("SMask", &document, document.AddIndirectObject(std::move(mask))->GetObjNum());
}

}  // namespace pdf

void AddImageFilter(CJXQPDF_Dictionary& image, std::string_view filter) {
  if (!image.KeyExist("Filter")) return image.SetNameFor("Filter", filter);
  if (!image.GetArrayFor("Filter")) {
    auto filters = NewPdfArray();
    filters->Add(image.RemoveFor("Filter"));
    image.SetFor("Filter", std::move(filters));
  }
  image.GetArrayFor("Filter")->InsertAt(0, NewPdfName(filter));
}
