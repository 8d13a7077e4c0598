/*
 * Reads enough of an ICC profile to learn its component count and whether it is sRGB, and leaves
 * real conversion to the host's codec. The constructor settles both facts once. GetTransform then
 * makes the transform when it is first asked for, and gives null for sRGB and for profiles without
 * a known count. Header fields and tags are read through Slice, which yields an empty span for
 * ranges outside the data.
 */
#include "pdf/page/color/icc_profile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "services/host_module.h"

namespace {

constexpr size_t kSpaceOffset = 16;
constexpr size_t kSignatureOffset = 36;
constexpr size_t kTagCountOffset = 128;
constexpr size_t kTagEntrySize = 12;  // name, offset, size
constexpr size_t kTagBodyOffset = 8;  // behind the tag's type and a reserved word

// Empty unless all of it is there.
base::ByteSpan Slice(base::ByteSpan data, size_t offset, size_t size) {
  // The offset is tested first, so the subtraction cannot wrap. Adding offset and size from the
  // file could, where size_t has 32 bits.
  return offset <= data.size() && size <= data.size() - offset ? data.subspan(offset, size)
                                                               : base::ByteSpan();
}

std::string_view NameAt(base::ByteSpan data, size_t offset) { return base::AsText(Slice(data, offset, 4)); }
size_t NumberAt(base::ByteSpan data, size_t offset, size_t size = 4) {
  return base::BigEndian(Slice(data, offset, size));
}
double FixedAt(base::ByteSpan data, size_t offset) {
  // Signed numbers with 16 bits of fraction: 0x00010000 is 1 and 0xFFFF8000 is -0.5, which is why
  // the cast to int32_t comes before the division.
  return static_cast<int32_t>(NumberAt(data, offset)) / 65536.0;
}

// Zero marks a profile that cannot be used. Shorter names are filled up with spaces to four
// letters.
int CountComponents(base::ByteSpan profile) {
  if (NameAt(profile, kSignatureOffset) != "acsp") return 0;
  const std::string_view space = NameAt(profile, kSpaceOffset);
  if (space == "GRAY") return 1;
  if (space == "RGB " || space == "Lab ") return 3;
  return space == "CMYK" ? 4 : 0;
}

base::ByteSpan FindTag(base::ByteSpan profile, std::string_view name) {
  // The count comes from the file, so it is limited to the entries that the data could hold at
  // all.
  const size_t count = std::min(NumberAt(profile, kTagCountOffset), profile.size() / kTagEntrySize);
  for (size_t i = 0; i < count; ++i) {
    const size_t entry = kTagCountOffset + 4 + i * kTagEntrySize;
    if (NameAt(profile, entry) != name) continue;
    // The first entry of that name decides, even if its range is bad and gives an empty span.
    return Slice(profile, NumberAt(profile, entry + 4), NumberAt(profile, entry + 8));
  }
  return {};
}

struct Channel {
  std::string_view primary_tag;
  std::string_view curve_tag;
  std::array<double, 3> xyz;
};

// Profiles state primaries relative to D50 white, so these differ from the usual D65 figures of
// sRGB.
constexpr Channel kSrgbChannels[] = {
    {"rXYZ", "rTRC", {0.4361, 0.2225, 0.0139}},
    {"gXYZ", "gTRC", {0.3851, 0.7169, 0.0971}},
    {"bXYZ", "bTRC", {0.1431, 0.0606, 0.7141}},
};

// Close enough that no colour moves by more than about one level.
bool IsNear(double value, double wanted) { return std::abs(value - wanted) < 0.001; }

double SrgbToLinear(double value) {
  return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
}

bool IsSrgbCurve(base::ByteSpan tag) {
  // Fits both kinds of tag: four bytes follow the head in each, a function type with padding in
  // "para" and the number of points in "curv".
  constexpr size_t kValuesOffset = kTagBodyOffset + 4;
  constexpr size_t kPowerWithLinearToe = 3;
  constexpr size_t kProbes = 16;
  if (NameAt(tag, 0) == "para") {
    return NumberAt(tag, kTagBodyOffset, 2) == kPowerWithLinearToe &&
           IsNear(FixedAt(tag, kValuesOffset), 2.4) && IsNear(FixedAt(tag, kValuesOffset + 4), 1 / 1.055);
  }
  const size_t points = NumberAt(tag, kTagBodyOffset);
  // Short curves are refused, among them those with one point, which hold a plain exponent. This
  // also keeps points - 1 from being zero below.
  if (NameAt(tag, 0) != "curv" || points < kProbes) return false;
  for (size_t probe = 0; probe <= kProbes; ++probe) {
    // With 1,024 points, probe 8 lands on point 511. The wanted value is worked out for that very
    // point, so rounding down costs no accuracy.
    const size_t point = (points - 1) * probe / kProbes;
    const double value = static_cast<double>(NumberAt(tag, kValuesOffset + 2 * point, 2)) / 0xFFFF;
    if (!IsNear(value, SrgbToLinear(static_cast<double>(point) / static_cast<double>(points - 1))))
      return false;
  }
  return true;
}

bool HasSrgbChannel(base::ByteSpan profile, const Channel& channel) {
  const base::ByteSpan primary = FindTag(profile, channel.primary_tag);
  for (size_t i = 0; i < channel.xyz.size(); ++i) {
    if (!IsNear(FixedAt(primary, kTagBodyOffset + 4 * i), channel.xyz[i])) return false;
  }
  return IsSrgbCurve(FindTag(profile, channel.curve_tag));
}

// The profile that nearly all files embed is known by its size and description, others by their numbers.
bool IsSrgb(base::ByteSpan profile) {
  constexpr size_t kCommonSize = 3144;
  constexpr size_t kDescriptionOffset = 400;
  // The size test also guards substr, which throws when the offset is beyond the end.
  if (profile.size() == kCommonSize &&
      base::AsText(profile).substr(kDescriptionOffset).starts_with("sRGB IEC61966-2.1")) {
    return true;
  }
  // A profile with an A2B0 table can convert by that table, so its primaries and curves would not
  // settle the matter.
  return NameAt(profile, kSpaceOffset) == "RGB " && FindTag(profile, "A2B0").empty() &&
         std::ranges::all_of(kSrgbChannels, [&](const Channel& c) { return HasSrgbChannel(profile, c); });
}

}  // namespace

CJXQPDF_IccProfile::CJXQPDF_IccProfile(base::Bytes data) : data_(std::move(data)) {
  is_srgb_ = IsSrgb(data_);
  // The description alone can mark a profile as sRGB, so its count is set to 3 without looking at
  // the header.
  component_count_ = is_srgb_ ? 3 : CountComponents(data_);
}

CJXQPDF_IccProfile::~CJXQPDF_IccProfile() = default;

// Lab and RGB profiles both have three components, so the count does not tell them apart.
bool CJXQPDF_IccProfile::is_lab() const { return NameAt(data_, kSpaceOffset) == "Lab "; }

const host::IccTransform* CJXQPDF_IccProfile::GetTransform() const {
  if (is_srgb_ || component_count_ == 0) return nullptr;
  // call_once lets several threads ask at the same time. A transform that could not be made is not
  // tried again, and later calls return null.
  std::call_once(transform_made_, [this] {
    transform_ = host::Codecs().icc.CreateTransform(data_);
    // Callers supply component_count_ values per colour, so a transform that expects another
    // number is dropped.
    if (transform_ && transform_->CountComponents() != component_count_) transform_.reset();
  });
  return transform_.get();
}
