/*
 * Turns CalGray, CalRGB and Lab colours into sRGB channels. CalRGB and Lab go through XYZ to
 * linear light and then through SrgbEncode, while grey is copied as it is. LoadFromArray has to
 * run before any conversion, as it fills the matrices, gamma and ranges that the const methods
 * read. Image lines of CalGray and CalRGB only copy or reorder bytes; Lab keeps the base class's
 * loop, which calls SampleToComponent and ComponentsToRGB.
 */
#include "pdf/page/color/calibrated_spaces.h"

#include <algorithm>
#include <cmath>

#include "pdf/core/objects/object.h"

namespace {

constexpr float kMaxLightness = 100;
constexpr int kLabSampleZero = 128;

// Columns: the chromaticities x, y, z of sRGB's red, green and blue.
constexpr CJXQ_Matrix3x3 kPrimaries{{0.64f, 0.30f, 0.15f, 0.33f, 0.60f, 0.06f, 0.03f, 0.10f, 0.79f}};

constexpr CJXQ_Vector3 kLabWhite{0.957f, 1, 1.0889f};
constexpr CJXQ_Matrix3x3 kDaylightXyzToLinearRgb{
    {3.241f, -1.5374f, -0.4986f, -0.9692f, 1.876f, 0.0416f, 0.0556f, -0.204f, 1.057f}};

CJXQ_Vector3 VectorAt(const CJXQPDF_Array& array, size_t start) {
  return {array.GetNumberAt(start), array.GetNumberAt(start + 1), array.GetNumberAt(start + 2)};
}

// Scales the primaries so that together they make `white`. Without a white point all is black.
CJXQ_Matrix3x3 XyzToLinearRgb(const CJXQ_Vector3& white) {
  const CJXQ_Vector3 scale = kPrimaries.Inverse().TransformVector(white);
  // A diagonal matrix on the right scales each column, that is, each primary. The inverse then
  // takes `white` to exactly 1, 1, 1.
  return kPrimaries.Multiply({{scale.x, 0, 0, 0, scale.y, 0, 0, 0, scale.z}}).Inverse();
}

pdf::Rgb Encode(const CJXQ_Vector3& linear) {
  return {SrgbEncode(linear.x), SrgbEncode(linear.y), SrgbEncode(linear.z)};
}

// Undoes the cube root of L*a*b*, which is a straight line near black.
float ExpandLab(float value) {
  // The two branches meet at 0.2069, where both give about 0.00886. L* of 0 arrives as 16 / 116 =
  // 0.1379 and so comes out as 0.
  return value < 0.2069f ? (value - 0.1379f) * 0.12842f : value * value * value;
}

}  // namespace

bool CJXQPDF_CalGray::LoadFromArray(CJXQPDF_Document&, const CJXQPDF_Array& array) {
  // The dictionary must be there, though none of its entries are used.
  return array.GetDictAt(1) != nullptr;
}

std::optional<pdf::Rgb> CJXQPDF_CalGray::ComponentsToRGB(std::span<const float> components) const {
  return pdf::Rgb{components[0], components[0], components[0]};
}

bool CJXQPDF_CalGray::RGBToComponents(const pdf::Rgb& color, std::span<float> components) const {
  // Only an exact grey has a counterpart here; for other colours `components` stays untouched.
  if (color.red != color.green || color.red != color.blue) return false;
  components[0] = color.red;
  return true;
}

void CJXQPDF_CalGray::ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples,
                                       pdf::LinePurpose) const {
  pdf::GreyToBgrLine(bgr, samples);
}

bool CJXQPDF_CalRGB::LoadFromArray(CJXQPDF_Document&, const CJXQPDF_Array& array) {
  const CJXQPDF_Dictionary* parameters = array.GetDictAt(1);
  if (!parameters) return false;
  if (const CJXQPDF_Array* white = parameters->GetArrayFor("WhitePoint")) {
    xyz_to_linear_rgb_ = XyzToLinearRgb(VectorAt(*white, 0));
  }
  if (const CJXQPDF_Array* gamma = parameters->GetArrayFor("Gamma")) gamma_ = VectorAt(*gamma, 0);
  // `m` is stored row by row, so m[1] takes number 3 of the file, the X of the second component.
  // Without a Matrix the identity stays.
  if (const CJXQPDF_Array* matrix = parameters->GetArrayFor("Matrix")) {
    // The file lists it column by column.
    for (size_t i = 0; i < to_xyz_.m.size(); ++i) to_xyz_.m[i] = matrix->GetNumberAt(i % 3 * 3 + i / 3);
  }
  return true;
}

std::optional<pdf::Rgb> CJXQPDF_CalRGB::ComponentsToRGB(std::span<const float> components) const {
  // For example, 0.5 with a gamma of 2.2 is 0.218 in linear light, and a neutral 0.218 is encoded
  // as level 128.
  const CJXQ_Vector3 linear{std::pow(components[0], gamma_.x), std::pow(components[1], gamma_.y),
                            std::pow(components[2], gamma_.z)};
  return Encode(xyz_to_linear_rgb_.TransformVector(to_xyz_.TransformVector(linear)));
}

bool CJXQPDF_CalRGB::RGBToComponents(const pdf::Rgb& color, std::span<float> components) const {
  std::ranges::copy(std::array{color.red, color.green, color.blue}, components.begin());
  return true;
}

void CJXQPDF_CalRGB::ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples,
                                      pdf::LinePurpose) const {
  ReverseRGBLine(bgr, samples);
}

bool CJXQPDF_LabCS::LoadFromArray(CJXQPDF_Document&, const CJXQPDF_Array& array) {
  const CJXQPDF_Dictionary* parameters = array.GetDictAt(1);
  if (!parameters) return false;
  if (const CJXQPDF_Array* range = parameters->GetArrayFor("Range")) {
    // The array has pairs for a* and b* only, so ranges_[0] keeps 0 to 100.
    ranges_[1] = pdf::IntervalAt(*range, 0);
    ranges_[2] = pdf::IntervalAt(*range, 1);
  }
  return true;
}

pdf::ComponentRange CJXQPDF_LabCS::DefaultComponent(int index) const {
  const pdf::Interval& range = ranges_[index];
  // Zero may lie outside the range, so the initial value is fitted into it.
  return {range.Clip(0), range.min, range.max};
}

std::optional<pdf::Rgb> CJXQPDF_LabCS::ComponentsToRGB(std::span<const float> components) const {
  // L* of 100 gives y = 1, and with a* and b* at 0 the result is the white itself. ranges_ plays
  // no part here.
  const float y = (components[0] + 16) / 116;
  const CJXQ_Vector3 xyz{ExpandLab(y + components[1] / 500) * kLabWhite.x, ExpandLab(y) * kLabWhite.y,
                         ExpandLab(y - components[2] / 200) * kLabWhite.z};
  return Encode(kDaylightXyzToLinearRgb.TransformVector(xyz));
}

uint8_t CJXQPDF_LabCS::ComponentToSample(int index, float value) const {
  return pdf::LabComponentToSample(index, value);
}

float CJXQPDF_LabCS::SampleToComponent(int index, uint8_t sample) const {
  return index == 0 ? sample * kMaxLightness / 255 : static_cast<float>(sample - kLabSampleZero);
}

uint8_t pdf::LabComponentToSample(int index, float value) {
  // ChannelToByte multiplies by 255 again, so a* of 0 becomes exactly 128 and L* of 50 rounds to
  // 128.
  return ChannelToByte(index == 0 ? value / kMaxLightness : (value + kLabSampleZero) / 255);
}
