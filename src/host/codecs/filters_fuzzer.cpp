// The first bytes choose the parameters; the rest goes through every general filter.

#include "host/codecs/fuzzing.h"
#include "pdf/core/filters/decode_stream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t kParameterCount = 6;
  if (size < kParameterCount) return 0;
  const base::ByteSpan data(bytes + kParameterCount, size - kParameterCount);
  // One byte chooses 1 to 4 components and 1, 2, 4, 8 or 16 bits: 14 gives 1 + 2 = 3 components
  // and 1 << 3 = 8 bits.
  const host::SampleLayout layout{bytes[0], 50, 1 + bytes[1] % 4, 1 << bytes[1] / 4 % 5};
  const pdf::PredictorParameters predictor{bytes[2] % 16, bytes[3] % 6, bytes[3] / 6, bytes[4]};
  const uint8_t switches = bytes[5];
  // The remainder gives -1, 0 or 1, and the top three bits of the same byte set the flags.
  const pdf::FaxParameters fax{switches % 3 - 1, (switches & 32) != 0, (switches & 64) != 0,
                               (switches & 128) != 0, bytes[0] * bytes[4]};

  host::ExerciseRows(host::kFlateCodec.CreateDecoder(data, layout, predictor).get());
  host::ExerciseRows(host::kRunLengthCodec.CreateDecoder(data, layout).get());
  host::ExerciseRows(host::kFaxCodec.CreateDecoder(data, layout.width, layout.height, fax).get());
  for (const auto& decoded :
       {A85Decode(data), HexDecode(data), RunLengthDecode(data), FlateOrLzwDecode(nullptr, true, data),
        FlateOrLzwDecode(nullptr, false, data, bytes[0])}) {
    // A filter may fail, but one that claims more input than it was given stops the process, which
    // the fuzzer reports as a crash.
    if (decoded && decoded->consumed > data.size()) __builtin_trap();
  }
  return 0;
}
