/*
 * Turns the bytes of a network's two files into layer descriptions and lists of floats. The
 * description is consumed front to back through one shrinking span: three header words, then the
 * layers, each with its blob numbers and settings. It is accepted only if no bytes are left over
 * and the blobs are written and read in a sound order. Weights come on demand from the position
 * that WeightReader keeps, so callers must ask for them in the order of the file. Input that runs
 * short gives an empty optional, not a read past the end.
 */
#include "orientation/classifier/network_format.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/limits.h"
#include "base/numbers.h"

namespace orientation {

namespace {

// Words are copied straight from the file without swapping bytes, which is right only on a
// little-endian machine.
static_assert(std::endian::native == std::endian::little);

constexpr int32_t kMagic = 7767517;
constexpr int32_t kEndOfSettings = -233;
constexpr int32_t kFirstArrayId = -23300;  // the array with id n is announced as this less n
constexpr int32_t kSinglePrecisionTag = 0;
constexpr int32_t kHalfPrecisionTag = 0x01306B47;

template <class Word>
std::optional<std::vector<Word>> TakeWords(base::ByteSpan& bytes, int64_t count) {
  // Comparing against the size divided by the word size avoids a product that could overflow for a
  // huge count. On refusal the span is left as it was.
  if (count < 0 || static_cast<uint64_t>(count) > bytes.size() / sizeof(Word)) return std::nullopt;
  std::vector<Word> words(count);
  // An empty vector may have a null data pointer, which memcpy must not be given even for zero
  // bytes. Copying also makes the alignment of the file's bytes irrelevant.
  if (count > 0) std::memcpy(words.data(), bytes.data(), count * sizeof(Word));
  bytes = bytes.subspan(count * sizeof(Word));
  return words;
}

std::optional<int32_t> TakeWord(base::ByteSpan& bytes) {
  const auto words = TakeWords<int32_t>(bytes, 1);
  return words ? std::optional(words->front()) : std::nullopt;
}

// Weights are finite, so the largest exponent needs no special meaning.
float HalfToFloat(uint16_t half) {
  constexpr int kExponentShift = 127 - 15;
  const uint32_t bits = half & 0x7FFF;
  // Below 0x400 the half is subnormal, a multiple of 2^-24. Otherwise the fraction moves from 10
  // to 23 bits and the exponent gains 112: 0x3C00 becomes 0x07800000 + 0x38000000 = 0x3F800000,
  // which is 1.
  const float magnitude = bits < 0x400 ? static_cast<float>(bits) * 0x1p-24f
                                       : std::bit_cast<float>((bits << 13) + (kExponentShift << 23));
  return std::bit_cast<float>(std::bit_cast<uint32_t>(magnitude) | (half & 0x8000u) << 16);
}

// Succeeds only on meeting the end marker; running out of bytes first is a failure.
bool ReadSettings(base::ByteSpan& bytes, LayerDescription& layer) {
  while (const std::optional<int32_t> id = TakeWord(bytes)) {
    if (*id == kEndOfSettings) return true;
    const bool is_array = *id <= kFirstArrayId;
    // An array has its length in front: id -23303 announces array 3, then come its length and its
    // words. A missing length becomes -1, which TakeWords refuses.
    auto words = TakeWords<int32_t>(bytes, is_array ? TakeWord(bytes).value_or(-1) : 1);
    // Refusing empty arrays is what lets LayerDescription::Int call front() without a check.
    if (!words || words->empty()) return false;
    layer.settings[is_array ? kFirstArrayId - *id : *id] = std::move(*words);
  }
  return false;
}

std::optional<LayerDescription> ReadLayer(base::ByteSpan& bytes) {
  const auto head = TakeWords<int32_t>(bytes, 3);
  if (!head) return std::nullopt;
  auto inputs = TakeWords<int32_t>(bytes, (*head)[1]);
  auto outputs = TakeWords<int32_t>(bytes, (*head)[2]);
  if (!inputs || !outputs) return std::nullopt;

  // A type outside the enumeration passes here; LoadLayer returns null for it later.
  LayerDescription layer{static_cast<LayerType>((*head)[0]), std::move(*inputs), std::move(*outputs), {}};
  if (!ReadSettings(bytes, layer)) return std::nullopt;
  return layer;
}

bool FlowsForward(const NetworkDescription& network) {
  std::vector<bool> written(network.blob_count);
  const auto exists = [&](int blob) { return blob >= 0 && blob < network.blob_count; };
  for (const LayerDescription& layer : network.layers) {
    for (const int blob : layer.inputs) {
      // Outputs are marked after the inputs are checked, so a layer cannot read its own output.
      if (!exists(blob) || !written[blob]) return false;
    }
    for (const int blob : layer.outputs) {
      if (!exists(blob) || written[blob]) return false;
      written[blob] = true;
    }
  }
  return std::ranges::count(written, false) == 0;
}

}  // namespace

int LayerDescription::Int(int id, int fallback) const {
  const auto setting = settings.find(id);
  return setting == settings.end() ? fallback : setting->second.front();
}

float LayerDescription::Float(int id, float fallback) const {
  // The file keeps floats as the bits of a setting's word. The fallback travels through Int as
  // bits too and comes back unchanged.
  return std::bit_cast<float>(Int(id, std::bit_cast<int>(fallback)));
}

bool LayerDescription::HasOnlySettings(std::initializer_list<int> known_ids) const {
  return std::ranges::all_of(
      settings, [&](const auto& setting) { return std::ranges::count(known_ids, setting.first) > 0; });
}

std::optional<NetworkDescription> ReadNetworkDescription(base::ByteSpan bytes) {
  if (TakeWord(bytes) != kMagic) return std::nullopt;
  const int layer_count = TakeWord(bytes).value_or(0);
  NetworkDescription network{.blob_count = TakeWord(bytes).value_or(0), .layers = {}};
  // The limit also bounds the table that FlowsForward allocates.
  if (network.blob_count <= 0 || network.blob_count > base::limits::kMaxNetworkBlobs) return std::nullopt;

  // The count needs no limit of its own: a layer takes at least four words, so an exaggerated
  // count soon runs out of bytes.
  for (int i = 0; i < layer_count; ++i) {
    std::optional<LayerDescription> layer = ReadLayer(bytes);
    if (!layer) return std::nullopt;
    network.layers.push_back(std::move(*layer));
  }
  if (!bytes.empty() || !FlowsForward(network)) return std::nullopt;
  return network;
}

std::optional<std::vector<float>> WeightReader::ReadFloats(int64_t count) {
  return count > 0 ? TakeWords<float>(rest_, count) : std::nullopt;
}

std::optional<std::vector<float>> WeightReader::ReadTagged(int64_t count) {
  const std::optional<int32_t> tag = TakeWord(rest_);
  if (tag == kSinglePrecisionTag) return ReadFloats(count);
  if (tag != kHalfPrecisionTag || count <= 0) return std::nullopt;

  // Five halves take the room of six, 12 bytes; the sixth is consumed here but not converted
  // below.
  const auto halves =
      TakeWords<uint16_t>(rest_, base::DivideRoundingUp(count, 2) * 2);  // padded to whole words
  if (!halves) return std::nullopt;
  std::vector<float> values(count);
  std::transform(halves->begin(), halves->begin() + count, values.begin(), HalfToFloat);
  return values;
}

}  // namespace orientation
