/*
 * Leads the engine to the host's module object, and from there to its codecs and private data. One
 * getter serves the whole process, and which object a thread gets is the getter's affair. The
 * codec functions all ask HasCodecs first, so callers have a single null to test for.
 */
#include "services/host_module.h"

namespace {

constinit std::atomic<HostModuleGetter> module_getter = nullptr;

bool HasCodecs(const IJXQ_HostModule* module) { return module && module->codecs; }

}  // namespace

void SetThreadEngineContextBGetter(HostModuleGetter getter) {
  // A host that is linked with this very engine hands us our own function: its getter is in place.
  if (getter != &GetThreadHostModule) module_getter = getter;
}

IJXQ_HostModule* GetThreadHostModule() {
  // Read once: another thread may take the getter away between the test and the call.
  const HostModuleGetter getter = module_getter;
  return getter ? getter() : nullptr;
}

const IJXQ_HostFaxCodec* GetFaxModule(const IJXQ_HostModule* module) {
  return HasCodecs(module) ? &module->codecs->fax : nullptr;
}

const IJXQ_HostDctCodec* GetJpegModule(const IJXQ_HostModule* module) {
  return HasCodecs(module) ? &module->codecs->dct : nullptr;
}

const IJXQ_HostJpxCodec* GetJpxModule(const IJXQ_HostModule* module) {
  return HasCodecs(module) ? &module->codecs->jpx : nullptr;
}

const IJXQ_HostJbig2Codec* GetJbig2Module(const IJXQ_HostModule* module) {
  return HasCodecs(module) ? &module->codecs->jbig2 : nullptr;
}

const IJXQ_HostIccCodec* GetIccModule(const IJXQ_HostModule* module) {
  return HasCodecs(module) ? &module->codecs->icc : nullptr;
}

const IJXQ_HostFlateCodec* GetFlateModule(const IJXQ_HostModule* module) {
  return HasCodecs(module) ? &module->codecs->flate : nullptr;
}

host::ModuleData* GetModulePrivateData(const IJXQ_HostModule* module, int key) {
  if (!module) return nullptr;
  const auto found = module->private_data.find(key);
  // Looks without adding an entry for an unknown key. The module keeps its share, so callers must
  // not delete the result.
  return found == module->private_data.end() ? nullptr : found->second.get();
}
