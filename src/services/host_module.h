#pragma once

// The module object: codecs and the data that all documents of one thread share. It belongs to the
// host; the engine reaches it through the getter that the host installs.

#include <map>

#include "services/host_codecs.h"
#include "services/lazy.h"

class CJXQPDF_CMapData;

namespace host {

struct RenderSettings {
  int objects_between_pauses = 100;
};

// Something of the host's own that it hangs on the module object.
class ModuleData {
 public:
  virtual ~ModuleData() = default;
};

}  // namespace host

class IJXQ_HostPageServices {
 public:
  // These are used like pointers: `services.GetCMapData()->...`.
  host::Lazy<CJXQPDF_CMapData>& GetCMapData() { return cmap_data_; }

 private:
  host::Lazy<CJXQPDF_CMapData> cmap_data_;  // with the stock fonts
};

class IJXQ_HostRenderModule {
 public:
  host::RenderSettings& GetRenderSettings() { return settings_; }

 private:
  host::RenderSettings settings_;
};

class IJXQ_HostModule {
 public:
  const IJXQ_HostCodecs* codecs = nullptr;
  IJXQ_HostRenderModule render_module;
  IJXQ_HostPageServices page_services;
  std::map<int, std::shared_ptr<host::ModuleData>> private_data;
};

using CJXQ_HostModule = IJXQ_HostModule;
using HostModuleGetter = IJXQ_HostModule* (*)();

// Holds for the whole process. Null takes the getter away.
void SetThreadEngineContextBGetter(HostModuleGetter getter);

// The calling thread's module object; null without a host.
IJXQ_HostModule* GetThreadHostModule();

// Each is null if there is no module object, or it has no codecs.
const IJXQ_HostFaxCodec* GetFaxModule(const IJXQ_HostModule* module);
const IJXQ_HostDctCodec* GetJpegModule(const IJXQ_HostModule* module);
const IJXQ_HostJpxCodec* GetJpxModule(const IJXQ_HostModule* module);
const IJXQ_HostJbig2Codec* GetJbig2Module(const IJXQ_HostModule* module);
const IJXQ_HostIccCodec* GetIccModule(const IJXQ_HostModule* module);
const IJXQ_HostFlateCodec* GetFlateModule(const IJXQ_HostModule* module);

host::ModuleData* GetModulePrivateData(const IJXQ_HostModule* module, int key);

namespace host {

// Code that cannot run without a host calls this.
inline IJXQ_HostModule& Module() { return *GetThreadHostModule(); }
inline const IJXQ_HostCodecs& Codecs() { return *Module().codecs; }

}  // namespace host
