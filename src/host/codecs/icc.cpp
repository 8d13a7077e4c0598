// Colour conversion by ICC profiles.

#include <lcms2.h>

#include <algorithm>
#include <cstring>
#include <mutex>

#include "base/numbers.h"
#include "host/codecs/own_codecs.h"

namespace host {
namespace {

template <auto kRelease>
struct Releaser {
  void operator()(void* handle) const { kRelease(handle); }
};
using Profile = std::unique_ptr<void, Releaser<cmsCloseProfile>>;
using Transform = std::unique_ptr<void, Releaser<cmsDeleteTransform>>;

constexpr int kMaxComponents = 4;

// Converts from one profile to sRGB in two ways: exact_ takes 16-bit samples for single colours,
// fast_ takes 8-bit samples for runs of pixels.
class LcmsTransform final : public IccTransform {
 public:
  explicit LcmsTransform(Profile profile)
      : profile_(std::move(profile)),
        srgb_(cmsCreate_sRGBProfile()),
        components_(cmsChannelsOf(cmsGetColorSpace(profile_.get()))),
        is_lab_(cmsGetColorSpace(profile_.get()) == cmsSigLabData) {
    // With more components than kMaxComponents, exact_ stays null and IsUsable() says no, since
    // Translate hands lcms2 an array of just four.
    if (components_ <= kMaxComponents && srgb_) exact_ = Build(2, TYPE_RGB_16, cmsFLAGS_NOOPTIMIZE);
  }

  bool IsUsable() const { return exact_ != nullptr; }
  int CountComponents() const override { return components_; }
  bool IsLab() const override { return is_lab_; }

  std::array<float, 3> TranslateColor(std::span<const float> components) const override {
    std::array<uint16_t, kMaxComponents> input{};
    for (size_t i = 0; i < std::min(components.size(), input.size()); ++i) {
      // Lab comes as L from 0 to 100 and a and b from -128 to 127, so a = 0 gives 128 / 255 *
      // 65535 = 32896. Other spaces come as shares of 1; the clamp catches what lies outside.
      const float share = !is_lab_ ? components[i]
                          : i == 0 ? components[i] / 100
                                   : (components[i] + 128) / 255;
      input[i] = std::clamp(base::RoundToInt(share * 65535.0), 0, 65535);
    }
    const std::array<uint16_t, 3> rgb = Translate(input);
    return {rgb[0] / 65535.0f, rgb[1] / 65535.0f, rgb[2] / 65535.0f};
  }

  void TransformPixels(base::MutableByteSpan destination, base::ByteSpan source,
                       size_t pixels) const override {
    // Cuts the count to the whole pixels that both buffers can hold.
    pixels = std::min({pixels, destination.size() / 3, source.size() / components_});
    // The method is const and may run on several threads, so call_once lets one build while the
    // others wait. A failed build is not tried again, and the destination then stays as it was.
    std::call_once(fast_built_, [this] { fast_ = Build(1, TYPE_BGR_8, 0); });
    if (!fast_) return;

    // Pages are mostly plain paper: stretches that repeat the pixel before them are copied.
    size_t done = 0;
    for (size_t at = 1; at + kStretch <= pixels; at += kStretch) {
      const uint8_t* stretch = &source[at * components_];
      // Compares the stretch with itself one pixel earlier: if equal, all 16 pixels match the one
      // before them. With 40 equal pixels, pixel 0 is converted, 1 to 32 are copied, and the last
      // call converts 33 to 39.
      if (std::memcmp(stretch, stretch - components_, kStretch * components_) != 0) continue;
      // Brings the output up to pixel at - 1, whose converted bytes are read next.
      if (done < at)
        cmsDoTransform(fast_.get(), &source[done * components_], &destination[done * 3], at - done);
      const std::array last = {destination[at * 3 - 3], destination[at * 3 - 2], destination[at * 3 - 1]};
      for (done = at; done < at + kStretch; ++done) std::memcpy(&destination[done * 3], last.data(), 3);
    }
    // Pointers rather than indexing, as done may equal pixels and an index could then lie past the
    // end.
    cmsDoTransform(fast_.get(), source.data() + done * components_, destination.data() + done * 3,
                   pixels - done);
  }

 private:
  static constexpr size_t kStretch = 16;  // pixels

  Transform Build(int bytes_per_sample, cmsUInt32Number output_format, cmsUInt32Number flags) const {
    const cmsUInt32Number input_format =
        cmsFormatterForColorspaceOfProfile(profile_.get(), bytes_per_sample, false);
    return Transform(cmsCreateTransform(profile_.get(), input_format, srgb_.get(), output_format,
                                        INTENT_RELATIVE_COLORIMETRIC,
                                        flags | cmsFLAGS_BLACKPOINTCOMPENSATION));
  }

  std::array<uint16_t, 3> Translate(const std::array<uint16_t, kMaxComponents>& input) const {
    std::array<uint16_t, 3> rgb{};
    cmsDoTransform(exact_.get(), input.data(), rgb.data(), 1);
    return rgb;
  }

  // Declared before components_ and is_lab_, whose initialisers read it.
  Profile profile_;
  Profile srgb_;
  int components_;
  bool is_lab_;
  Transform exact_;
  // Its tables take milliseconds to build, which a few single colours would never earn back.
  mutable Transform fast_;
  mutable std::once_flag fast_built_;
};

class IccCodec final : public IJXQ_HostIccCodec {
 public:
  std::unique_ptr<IccTransform> CreateTransform(base::ByteSpan data) const override {
    // lcms2 takes the size as 32 bits, so a larger one would be cut short.
    if (data.empty() || data.size() > UINT32_MAX) return nullptr;
    Profile profile(cmsOpenProfileFromMem(data.data(), data.size()));
    if (!profile) return nullptr;
    auto transform = std::make_unique<LcmsTransform>(std::move(profile));
    return transform->IsUsable() ? std::move(transform) : nullptr;
  }
};

constexpr IccCodec kIcc;

}  // namespace

constinit const IJXQ_HostIccCodec& kIccCodec = kIcc;

}  // namespace host
