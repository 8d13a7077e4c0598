#pragma once

// The codecs that our own host offers.

#include "host/host_codecs.h"

namespace host {

const IJXQ_HostCodecs& OwnCodecs();

const IJXQ_HostRunLengthCodec& RunLengthCodec();
const IJXQ_HostFaxCodec& FaxCodec();
const IJXQ_HostDctCodec& JpegCodec();
const IJXQ_HostJpxCodec& Jpeg2000Codec();
const IJXQ_HostJbig2Codec& Jbig2Codec();
const IJXQ_HostIccCodec& IccCodec();
const IJXQ_HostFlateCodec& FlateCodec();

}  // namespace host
