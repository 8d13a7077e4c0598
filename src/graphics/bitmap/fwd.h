#pragma once

#include <cstdint>

class CJXQ_BitmapStorer;
class CJXQ_DeviceClip;
class CJXQ_DIBDrawJob;
class CJXQ_DIBitmap;
class CJXQ_DIBScaler;
class CJXQ_DIBSource;
class CJXQ_DIBTransformer;
class CJXQ_FilteredDIB;
class IJXQ_ScanlineComposer;

enum class BlendType : uint8_t;
enum DIBFormat : uint16_t;

namespace pdf {

// Alpha in the top byte, blue in the lowest. Not premultiplied.
using Argb = uint32_t;

class ColorTransform;

}  // namespace pdf
