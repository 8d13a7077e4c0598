#pragma once

// A colour space turns the components of a PDF colour into red, green and blue, and lines of image
// samples into pixels. Get spaces from CJXQPDF_DocPageData::GetColorSpace or GetStockColorSpace.

#include <optional>
#include <span>
#include <string_view>

#include "base/bytes.h"
#include "pdf/core/functions/component_scratch.h"
#include "pdf/page/color/fwd.h"

class CJXQPDF_Array;
class CJXQPDF_Document;
class CJXQPDF_Object;

namespace pdf {

struct ComponentRange {
  float initial = 0;
  float min = 0;
  float max = 1;
};

// What converted image lines are for. The brightness of a luminosity mask that is drawn in CMYK comes
// from the ink amounts alone, not from how the inks look on paper.
enum class LinePurpose : uint8_t { Display, LuminosityMask };

}  // namespace pdf

class CJXQPDF_ColorSpace {
 public:
  // Builds a space from a name, an array or a profile stream; null when it is malformed. This is the
  // factory behind the resource cache, which also guards against spaces that contain themselves.
  static pdf::ColorSpacePtr Load(CJXQPDF_Document& document, const CJXQPDF_Object* object);

  virtual ~CJXQPDF_ColorSpace() = default;

  ColorSpaceFamily family() const { return family_; }
  int component_count() const { return component_count_; }
  // Returns what the space was built from; null for the stock spaces.
  const CJXQPDF_Array* array() const { return array_; }

  virtual pdf::ComponentRange DefaultComponent(int index) const;

  // Needs at least component_count() components (a Pattern space: those of its base). Nothing when the
  // colour leaves no mark or does not exist, as the colorant "None" or an index beyond the table.
  virtual std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const = 0;

  // Converts the other way, where the space can.
  virtual bool RGBToComponents(const pdf::Rgb& color, std::span<float> components) const;

  // The inks of a colour, where its space is made of these four.
  virtual std::optional<std::array<float, 4>> ComponentsToCMYK(std::span<const float> components) const;

  // Fills `bgr` with pixels of three bytes, blue first, from `samples`: one byte per component.
  virtual void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples,
                                pdf::LinePurpose purpose) const;

  // The byte that stands for this value of a component in such a line.
  virtual uint8_t ComponentToSample(int index, float value) const;

  // Indexed spaces have one, and Pattern spaces for uncoloured tiles.
  virtual const CJXQPDF_ColorSpace* GetBaseSpace() const { return nullptr; }

 protected:
  CJXQPDF_ColorSpace(ColorSpaceFamily family, int component_count)
      : component_count_(component_count), family_(family) {}

  virtual bool LoadFromArray(CJXQPDF_Document& document, const CJXQPDF_Array& array);

  // The way back from ComponentToSample.
  virtual float SampleToComponent(int index, uint8_t sample) const;

  // The base or alternate space of the one being loaded. Null also for a Pattern space.
  static pdf::ColorSpacePtr LoadUnderlying(CJXQPDF_Document& document, const CJXQPDF_Object* object);

  int component_count_;

 private:
  ColorSpaceFamily family_;
  const CJXQPDF_Array* array_ = nullptr;
};

// Returns DeviceGray, DeviceRGB, DeviceCMYK or the Pattern space without a base; null for other families.
pdf::ColorSpacePtr GetStockColorSpace(ColorSpaceFamily family);

// The stock space of that name or of its abbreviation in inline images, else null.
pdf::ColorSpacePtr ColorSpaceFromName(std::string_view name);

// The sRGB encoding of a linear value; both from 0 to 1.
float SrgbEncode(float linear);

// Exchanges the first and third byte of each pixel of `destination`. The two may be the same line.
void ReverseRGBLine(base::MutableByteSpan destination, base::ByteSpan source);

namespace pdf {

// Returns DeviceGray, DeviceRGB or DeviceCMYK for 1, 3 or 4 components, else null.
ColorSpacePtr DeviceSpaceWithComponents(int count);

// Writes each grey level three times.
void GreyToBgrLine(base::MutableByteSpan bgr, base::ByteSpan grey);

}  // namespace pdf
