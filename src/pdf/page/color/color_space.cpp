/*
 * Builds colour spaces from PDF objects and holds the defaults and pixel helpers that they share.
 * Load sends names to the stock spaces; for longer arrays MakeSpace picks the class and
 * LoadFromArray reads the parameters. Spaces nested in others come back through LoadUnderlying and
 * the document's cache. Once loaded, a space converts single colours in ComponentsToRGB, and the
 * default ConvertImageLine calls that for image samples.
 */
#include "pdf/page/color/color_space.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/color/calibrated_spaces.h"
#include "pdf/page/color/icc_space.h"
#include "pdf/page/color/special_spaces.h"
#include "pdf/page/color/stock_color_spaces.h"

namespace {

// Four letters tell the families apart, and files that misspell the rest still work.
std::shared_ptr<CJXQPDF_ColorSpace> MakeSpace(std::string_view family_name) {
  // substr accepts names shorter than four letters, so "Lab" and "I" match only as whole names:
  // "Label" becomes "Labe" and finds nothing.
  const std::string_view start = family_name.substr(0, 4);
  if (start == "CalG") return std::make_shared<CJXQPDF_CalGray>();
  if (start == "CalR") return std::make_shared<CJXQPDF_CalRGB>();
  if (start == "Lab") return std::make_shared<CJXQPDF_LabCS>();
  if (start == "ICCB") return std::make_shared<CJXQPDF_ICCBasedCS>();
  if (start == "Inde" || start == "I") return std::make_shared<CJXQPDF_IndexedCS>();
  if (start == "Sepa") return std::make_shared<CJXQPDF_SeparationCS>();
  // Device names in longer arrays end up here too: [/DeviceRGB /X] is tried as DeviceN, whose
  // loading has to refuse it.
  if (start == "Devi") return std::make_shared<CJXQPDF_DeviceNCS>();
  if (start == "Patt") return std::make_shared<CJXQPDF_PatternCS>();
  return nullptr;
}

// A bare profile stream stands for the device space that it names as its alternate.
pdf::ColorSpacePtr FirstNamedStockSpace(const CJXQPDF_Dictionary& dictionary) {
  // Keys are not looked at. Names that are no stock space, such as a filter's, are passed over,
  // and the first match wins.
  for (const auto& [key, value] : dictionary) {
    if (!value->IsName()) continue;
    if (pdf::ColorSpacePtr space = ColorSpaceFromName(value->GetConstString())) return space;
  }
  return nullptr;
}

// The sRGB curve over 1,024 linear steps: step by step in the dark, where it is steep, then in fours.
constexpr int kLinearSteps = 1024;
constexpr int kDarkSteps = 192;
// Each entry below serves four steps: 192 to 195 share the first, 1020 to 1023 the last.
constexpr int kStepsPerBrightLevel = 4;
constexpr uint8_t kBrightLevels[] = {
    120, 121, 122, 124, 125, 126, 127, 128, 129, 130, 131, 132, 133, 134, 135, 136, 137, 138, 139, 140, 141,
    142, 143, 144, 145, 146, 147, 148, 148, 149, 150, 151, 152, 153, 154, 155, 155, 156, 157, 158, 159, 159,
    160, 161, 162, 163, 163, 164, 165, 166, 167, 167, 168, 169, 170, 170, 171, 172, 173, 173, 174, 175, 175,
    176, 177, 178, 178, 179, 180, 180, 181, 182, 182, 183, 184, 185, 185, 186, 187, 187, 188, 189, 189, 190,
    190, 191, 192, 192, 193, 194, 194, 195, 196, 196, 197, 197, 198, 199, 199, 200, 200, 201, 202, 202, 203,
    203, 204, 205, 205, 206, 206, 207, 208, 208, 209, 209, 210, 210, 211, 212, 212, 213, 213, 214, 214, 215,
    215, 216, 216, 217, 218, 218, 219, 219, 220, 220, 221, 221, 222, 222, 223, 223, 224, 224, 225, 226, 226,
    227, 227, 228, 228, 229, 229, 230, 230, 231, 231, 232, 232, 233, 233, 234, 234, 235, 235, 236, 236, 237,
    237, 238, 238, 238, 239, 239, 240, 240, 241, 241, 242, 242, 243, 243, 244, 244, 245, 245, 246, 246, 246,
    247, 247, 248, 248, 249, 249, 250, 250, 251, 251, 251, 252, 252, 253, 253, 254, 254, 255, 255,
};
// 832 steps in fours make 208 entries, so the highest index that SrgbEncode can form, (1023 - 192)
// / 4 = 207, is still in the table.
static_assert(std::size(kBrightLevels) == (kLinearSteps - kDarkSteps) / kStepsPerBrightLevel);

std::array<uint8_t, kDarkSteps> MakeDarkLevels() {
  std::array<uint8_t, kDarkSteps> levels;
  for (int step = 0; step < kDarkSteps; ++step) {
    // Dividing by 1023 puts the last step at exactly 1. Steps 1, 2 and 3 give levels 3, 6 and 10,
    // which is why the dark part cannot share entries. Step 191 gives 120, where the bright table
    // goes on.
    const double linear = step / (kLinearSteps - 1.0);
    const double encoded = linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
    levels[step] = pdf::ChannelToByte(static_cast<float>(encoded));
  }
  return levels;
}

}  // namespace

pdf::ColorSpacePtr CJXQPDF_ColorSpace::Load(CJXQPDF_Document& document, const CJXQPDF_Object* object) {
  // A reference may lead to nothing, hence the null check after it and not before.
  if (object) object = object->GetDirect();
  if (!object) return nullptr;
  if (object->IsName()) return ColorSpaceFromName(object->GetConstString());
  if (object->IsStream()) return FirstNamedStockSpace(*object->GetDict());

  const CJXQPDF_Array* array = object->AsArray();
  if (!array) return nullptr;
  // With one entry there are no parameters, so [/G] is as good as /G, while [/CalRGB] gives null.
  if (array->size() == 1) return ColorSpaceFromName(array->GetConstStringAt(0));

  std::shared_ptr<CJXQPDF_ColorSpace> space = MakeSpace(array->GetConstStringAt(0));
  if (!space || !space->LoadFromArray(document, *array)) return nullptr;
  // Set only once loading has succeeded. It is a plain pointer, so the array has to outlive its
  // use through the space.
  space->array_ = array;
  return space;
}

pdf::ColorSpacePtr CJXQPDF_ColorSpace::LoadUnderlying(CJXQPDF_Document& document,
                                                      const CJXQPDF_Object* object) {
  // Everything but a stream takes the way through the cache, whose guard stops a space that
  // contains itself; calling Load here would recurse without end. A stream can only yield a stock
  // space, so it needs no guard.
  pdf::ColorSpacePtr space =
      object && object->IsStream() ? Load(document, object) : document.GetDocPageData().GetColorSpace(object);
  return space && space->family() != ColorSpaceFamily::Pattern ? space : nullptr;
}

bool CJXQPDF_ColorSpace::LoadFromArray(CJXQPDF_Document&, const CJXQPDF_Array&) { return true; }

pdf::ComponentRange CJXQPDF_ColorSpace::DefaultComponent(int) const { return {}; }

bool CJXQPDF_ColorSpace::RGBToComponents(const pdf::Rgb&, std::span<float>) const { return false; }

std::optional<std::array<float, 4>> CJXQPDF_ColorSpace::ComponentsToCMYK(std::span<const float>) const {
  return std::nullopt;
}

uint8_t CJXQPDF_ColorSpace::ComponentToSample(int, float value) const { return pdf::ChannelToByte(value); }

float CJXQPDF_ColorSpace::SampleToComponent(int, uint8_t sample) const { return sample / 255.0f; }

void CJXQPDF_ColorSpace::ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples,
                                          pdf::LinePurpose) const {
  const size_t count = component_count_;
  ComponentScratch components(count);
  // A view of the last pixel converted, not a copy, so `bgr` must not overlap `samples`. It starts
  // empty and thus differs from the first pixel, which is always converted if the space has
  // components.
  base::ByteSpan converted;
  pdf::Rgb8 color;
  for (size_t x = 0; x < bgr.size() / 3; ++x) {
    // `samples` must hold `count` bytes for every pixel of `bgr`. With four components, pixel 2
    // reads bytes 8 to 11 and writes bytes 6 to 8.
    const base::ByteSpan pixel = samples.subspan(x * count, count);
    if (!std::ranges::equal(pixel, converted)) {  // tint transforms are slow, and flat areas common
      for (int i = 0; i < component_count_; ++i) components[i] = SampleToComponent(i, pixel[i]);
      // A colour that does not exist is painted black.
      color = pdf::ToRgb8(ComponentsToRGB(components).value_or(pdf::Rgb{}));
      converted = pixel;
    }
    bgr[3 * x] = color.blue;
    bgr[3 * x + 1] = color.green;
    bgr[3 * x + 2] = color.red;
  }
}

pdf::ColorSpacePtr GetStockColorSpace(ColorSpaceFamily family) {
  // An empty owner with a plain pointer: nothing is counted or deleted, and the result is null
  // when no space is found.
  return {pdf::ColorSpacePtr(), host::FindStockColorSpace(family)};
}

pdf::ColorSpacePtr ColorSpaceFromName(std::string_view name) {
  if (name == "DeviceRGB" || name == "RGB") return GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
  if (name == "DeviceGray" || name == "G") return GetStockColorSpace(ColorSpaceFamily::DeviceGray);
  if (name == "DeviceCMYK" || name == "CMYK") return GetStockColorSpace(ColorSpaceFamily::DeviceCMYK);
  if (name == "Pattern") return GetStockColorSpace(ColorSpaceFamily::Pattern);
  return nullptr;
}

float SrgbEncode(float linear) {
  static const std::array<uint8_t, kDarkSteps> kDarkLevels = MakeDarkLevels();
  // Matrices can give values below 0 or above 1, and the clamp keeps them inside the tables. For
  // example, 0.218 is step 223, entry 7 of the bright table, level 128.
  const int step = std::clamp(base::ToIntClamped(linear * (kLinearSteps - 1)), 0, kLinearSteps - 1);
  const uint8_t level =
      step < kDarkSteps ? kDarkLevels[step] : kBrightLevels[(step - kDarkSteps) / kStepsPerBrightLevel];
  // Results are whole levels divided by 255, so ChannelToByte gets the same byte back.
  return level / 255.0f;
}

void ReverseRGBLine(base::MutableByteSpan destination, base::ByteSpan source) {
  uint8_t* out = destination.data();
  const uint8_t* in = source.data();
  for (size_t left = std::min(destination.size(), source.size()) / 3; left > 0; --left, in += 3, out += 3) {
    // The first two bytes are read before any is written, which lets both spans be the same line.
    const uint8_t first = in[0];
    const uint8_t second = in[1];
    out[0] = in[2];
    out[1] = second;
    out[2] = first;
  }
}

namespace pdf {

ColorSpacePtr DeviceSpaceWithComponents(int count) {
  switch (count) {
    case 1:
      return GetStockColorSpace(ColorSpaceFamily::DeviceGray);
    case 3:
      return GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
    case 4:
      return GetStockColorSpace(ColorSpaceFamily::DeviceCMYK);
    default:
      return nullptr;
  }
}

void GreyToBgrLine(base::MutableByteSpan bgr, base::ByteSpan grey) {
  // `grey` needs one byte per pixel and must not share memory with `bgr`: the first pixel would
  // already overwrite the next two levels.
  for (size_t x = 0; x < bgr.size() / 3; ++x) std::fill_n(&bgr[3 * x], 3, grey[x]);
}

}  // namespace pdf
