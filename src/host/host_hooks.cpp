/*
 * Installs this program's host, then returns getters for its thread's objects, cast to one pointer
 * type.
 */
#include "host/host_hooks.h"

#include "host/own_host.h"
#include "services/engine_context.h"
#include "services/host_module.h"

orientation::HostHooks host::OwnHostHooks() {
  InstallOwnHost();
  return {nullptr, reinterpret_cast<orientation::HostHook>(&GetThreadEngineContext),
          reinterpret_cast<orientation::HostHook>(&GetThreadHostModule)};
}
