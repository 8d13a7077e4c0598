/*
 * Binds two shared libraries at run time instead of linking them. A LoadedModule takes its
 * manager, and the function that deletes it, from the one; ScanFile hands that manager to a
 * function of the other.
 */
#include "host/command_line/loaded_module.h"

#include <dlfcn.h>

#include <new>

#include "host/command_line/arguments.h"
#include "host/command_line/qt_bridge/qt_bridge.h"
#include "host/host_hooks.h"

namespace host {
namespace {

constexpr const char* kModule = "libpage_orientation.so";
constexpr const char* kQtBridge = "libpdfhost_qt_bridge.so";

// The library stays loaded. The program's run path leads to it.
template <class Function>
Function* LoadFunction(const char* library, const char* name) {
  // Opening a library that is loaded already gives the same handle, so repeated calls work on one
  // copy of the module.
  void* const handle = dlopen(library, RTLD_LAZY | RTLD_LOCAL);
  void* const function = handle ? dlsym(handle, name) : nullptr;
  if (!function) throw Failure(std::string("cannot load the module: ") + dlerror());
  return reinterpret_cast<Function*>(function);
}

}  // namespace

LoadedModule::LoadedModule(IHostDocument& document)
    : manager_(LoadFunction<decltype(GetAiRotateLiteMgr)>(kModule, "GetAiRotateLiteMgr")(),
               LoadFunction<decltype(DeleteAiRotateLiteMgr)>(kModule, "DeleteAiRotateLiteMgr")) {
  // The deleter is not run for a null pointer, so throwing here is enough.
  if (!manager_) throw std::bad_alloc();
  manager_->Init(0, &document, OwnHostHooks());
}

orientation::ScanResult LoadedModule::ScanFile(const std::function<void(const RotateItem&)>& on_item,
                                               const orientation::ProgressHandler& progress) const {
  // The bridge is looked up here and not in the constructor, so the other uses of the manager work
  // without it.
  return LoadFunction<decltype(ScanFileThroughQt)>(kQtBridge, "ScanFileThroughQt")(*manager_, on_item,
                                                                                   progress);
}

}  // namespace host
