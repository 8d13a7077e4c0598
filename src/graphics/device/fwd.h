/*
 * Lets headers name the device types without including their full definitions.
 */
#pragma once

class CJXQ_BitmapDeviceDriver;
class CJXQ_GeDevice;
class CJXQ_RenderDevice;
class IJXQ_RenderDeviceDriver;

namespace pdf {
enum class DeviceCap : int;
}
