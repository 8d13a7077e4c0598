#pragma once

// The codecs that our own host offers.

#include "services/host_codecs.h"

namespace host {

const IJXQ_HostCodecs& OwnCodecs();

extern const IJXQ_HostRunLengthCodec& kRunLengthCodec;
extern const IJXQ_HostFaxCodec& kFaxCodec;
extern const IJXQ_HostDctCodec& kJpegCodec;
extern const IJXQ_HostJpxCodec& kJpeg2000Codec;
extern const IJXQ_HostJbig2Codec& kJbig2Codec;
extern const IJXQ_HostIccCodec& kIccCodec;
extern const IJXQ_HostFlateCodec& kFlateCodec;

}  // namespace host
