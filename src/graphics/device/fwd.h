#pragma once

class CJXQ_BitmapDeviceDriver;
class CJXQ_GeDevice;
class CJXQ_RenderDevice;
