/*
 * Works out how the packed samples of an image turn into colour components, from its colour space,
 * its depth and the Decode and Mask entries of its dictionary.
 */
#include "pdf/page/images/sample_format.h"

#include <algorithm>

#include "base/sample_bits.h"
#include "pdf/core/functions/function.h"
#include "pdf/core/objects/object.h"

namespace pdf {
namespace {

// A stencil's component is how much it paints: by default, all at sample 0.
Interval StencilDecode(const CJXQPDF_Array* decode) {
  return decode && decode->GetIntegerAt(0) != 0 ? Interval{0, 1} : Interval{1, 0};
}

Interval DecodeRange(const SampleFormat& format, const CJXQPDF_Array* decode, int index) {
  if (format.is_stencil()) return StencilDecode(decode);
  // An array that is too short for the components is ignored as a whole.
  if (decode && decode->size() >= 2 * format.components.size()) return IntervalAt(*decode, index);
  // With 8 bits this is 0 to 255, a step of 1, so a sample is its own index.
  if (format.is_indexed()) return {0, static_cast<float>(MaxSample(format.bits))};
  const ComponentRange range = format.space->DefaultComponent(index);
  return {range.min, range.max};
}

}  // namespace

SampleFormat SampleFormat::Read(const CJXQPDF_Dictionary& image, ColorSpacePtr space, int bits) {
  SampleFormat format;
  // The count is read before the space is moved away, and is_stencil below needs the space in
  // place.
  format.components.resize(space ? space->component_count() : 1);
  format.space = std::move(space);
  format.bits = bits;

  const CJXQPDF_Array* decode = image.GetArrayFor("Decode");
  // A soft mask takes precedence over a colour key.
  const CJXQPDF_Array* key =
      format.is_stencil() || image.KeyExist("SMask") ? nullptr : image.GetArrayFor("Mask");
  format.has_color_key = key != nullptr;
  for (int i = 0; i < format.component_count(); ++i) {
    ComponentRecord& record = format.components[i];
    const Interval range = DecodeRange(format, decode, i);
    record.minimum = range.min;
    // With 2 bits and a range of 0 to 1 the step is 1/3, so sample 2 stands for 0.667.
    record.step = range.Width() / static_cast<float>(MaxSample(bits));
    if (key && key->size() >= 2 * format.components.size()) {
      record.key_min = key->GetIntegerAt(2 * i);
      record.key_max = key->GetIntegerAt(2 * i + 1);
    }
  }
  return format;
}

}  // namespace pdf
