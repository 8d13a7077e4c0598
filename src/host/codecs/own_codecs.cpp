/*
 * Gathers the seven separately defined codecs into one table, built on the first call.
 */
#include "host/codecs/own_codecs.h"

namespace host {

const IJXQ_HostCodecs& OwnCodecs() {
  static const IJXQ_HostCodecs codecs{kRunLengthCodec, kFaxCodec, kJpegCodec, kJpeg2000Codec,
                                      kJbig2Codec,     kIccCodec, kFlateCodec};
  return codecs;
}

}  // namespace host
