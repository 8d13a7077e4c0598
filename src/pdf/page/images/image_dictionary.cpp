/*
 * Writes the dictionary entries that tell a reader how to interpret an image's samples: size,
 * colours, filters and mask. NewImageDictionary comes first, as CompressSamples reads Width and
 * BitsPerComponent back, and SetColorProfile needs a ColorSpace to refine. A function that encodes
 * notes its filter in the given dictionary, so the bytes it returns belong in the stream with that
 * dictionary. SetColorProfile and AttachSoftMask also add objects to the document.
 */
#include "pdf/page/images/image_dictionary.h"

#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/filters/predictor.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/color/icc_profile.h"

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
  // The entry is the highest index, not the number of colours: 1 for 1 bit, 255 for 8 bits.
  space->AddInteger((1 << bits) - 1);
  space->Add(std::move(table));
  return space;
}

void SetInvertedDecode(CJXQPDF_Dictionary& image, int components) {
  CJXQPDF_Array* decode = image.SetFor("Decode", NewPdfArray());
  // One pair for each component, so three components give [1 0 1 0 1 0].
  for (int i = 0; i < components; ++i) {
    decode->AddInteger(1);
    decode->AddInteger(0);
  }
}

base::Bytes CompressSamples(base::ByteSpan samples, int components, CJXQPDF_Dictionary& image) {
  constexpr int kPaethPredictor = 14;
  const int width = image.GetIntegerFor("Width"), bits = image.GetIntegerFor("BitsPerComponent");
  // Predictions look back by a whole pixel, so its size in bytes must be right: 3 components of 8
  // bits make 3, one of 16 bits makes 2.
  const size_t pixel_size = static_cast<size_t>(components) * bits / 8;
  AddImageFilter(image, "FlateDecode");
  // Compresses both ways and keeps the smaller result; at equal size the plain one wins, as it
  // needs no parameters.
  base::Bytes plain = FlateEncode(samples);
  base::Bytes predicted = FlateEncode(PredictPngRows(samples, width * pixel_size, pixel_size));
  // Drawings and screenshots are smaller without predictions.
  if (plain.size() <= predicted.size()) return plain;
  // The reader works out the row length from these entries, for example 3 * 8 * 100 / 8 = 300
  // bytes for 100 RGB pixels. If they differ from the rows that were predicted, the picture comes
  // out garbled.
  CJXQPDF_Dictionary* parameters = image.SetFor("DecodeParms", NewPdfDictionary());
  parameters->SetIntegerFor("Predictor", kPaethPredictor);
  parameters->SetIntegerFor("Colors", components);
  parameters->SetIntegerFor("Columns", width);
  parameters->SetIntegerFor("BitsPerComponent", bits);
  return predicted;
}

bool SetColorProfile(CJXQPDF_Document& document, CJXQPDF_Dictionary& image, base::Bytes profile) {
  // An array is taken for an Indexed space, whose base is its second element; otherwise the entry
  // is the device name itself.
  CJXQPDF_Array* const indexed = image.GetArrayFor("ColorSpace");
  const std::string device(indexed ? indexed->GetConstStringAt(1) : image.GetConstStringFor("ColorSpace"));
  const ColorSpacePtr space = ColorSpaceFromName(device);
  const CJXQPDF_IccProfile icc(std::move(profile));
  // All refusals happen before anything is added. A CMYK profile with 4 components, for instance,
  // is turned down for a DeviceRGB picture with 3.
  if (!space || icc.component_count() != space->component_count() || icc.is_lab() || !icc.GetTransform())
    return false;

  auto entries = NewPdfDictionary();
  entries->SetIntegerFor("N", icc.component_count());
  entries->SetNameFor("Alternate", device);
  entries->SetNameFor("Filter", "FlateDecode");
  const CJXQPDF_Stream* const stream =
      document.AddIndirectObject(NewPdfStream(FlateEncode(icc.data()), std::move(entries)));
  auto calibrated = NewPdfArray();
  calibrated->AddName("ICCBased");
  calibrated->Add(stream->ReferenceOrClone(&document));
  if (indexed) {
    // Only the base space is exchanged. Highest index and table stay, so the samples still point
    // to the same entries.
    indexed->SetAt(1, std::move(calibrated));
  } else {
    image.SetFor("ColorSpace", std::move(calibrated));
  }
  return true;
}

void AttachSoftMask(CJXQPDF_Document& document, CJXQPDF_Dictionary& image,
                    std::unique_ptr<CJXQPDF_Stream> mask) {
  // The dictionary can only refer to a stream by number, so the mask has to join the document
  // first.
  image.SetReferenceFor("SMask", &document, document.AddIndirectObject(std::move(mask))->GetObjNum());
}

}  // namespace pdf

void AddImageFilter(CJXQPDF_Dictionary& image, std::string_view filter) {
  if (!image.KeyExist("Filter")) return image.SetNameFor("Filter", filter);
  // A single name is first wrapped in an array, to make room for a second one.
  if (!image.GetArrayFor("Filter")) {
    auto filters = NewPdfArray();
    filters->Add(image.RemoveFor("Filter"));
    image.SetFor("Filter", std::move(filters));
  }
  // Readers undo the filters from first to last, so the latest encoding goes in front: JPEG data
  // that is then deflated gets [FlateDecode DCTDecode].
  image.GetArrayFor("Filter")->InsertAt(0, NewPdfName(filter));
}
