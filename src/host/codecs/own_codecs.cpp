#include "host/codecs/own_codecs.h"

namespace host {

const IJXQ_HostCodecs& OwnCodecs() {
  static const IJXQ_HostCodecs codecs{RunLengthCodec(), FaxCodec(), JpegCodec(), Jpeg2000Codec(),
                                      Jbig2Codec(),     IccCodec(), FlateCodec()};
  return codecs;
}

}  // namespace host
