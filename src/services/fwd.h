/*
 * Names service types for headers that need no more of them.
 */
#pragma once

class CJXQ_EngineContext;
class IJXQ_HostModule;
class IJXQ_HostScanlineDecoder;
struct IJXQ_HostCodecs;

namespace host {
class IccTransform;
class Jbig2Decoder;
class JpxImage;
}  // namespace host
