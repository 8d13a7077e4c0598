#include "scripting/engine/engine_loader.h"

#include <dlfcn.h>
#include <libplatform/libplatform.h>
#include <v8-initialization.h>
#include <v8-isolate.h>

#include <memory>

namespace scripting {
namespace {

std::unique_ptr<v8::Platform> platform;

bool StartEngine() {
  // Programs that load their libraries on first use have only promised that it is there.
  if (!dlopen("libnode.so.108", RTLD_LAZY | RTLD_LOCAL)) return false;

  // Nothing that a stranger's script says becomes machine code. With this platform the flags must come first.
  v8::V8::SetFlagsFromString("--predictable --no-expose-wasm --jitless");
  platform = v8::platform::NewSingleThreadedDefaultPlatform();
  v8::V8::InitializePlatform(platform.get());
  return v8::V8::Initialize();
}

}  // namespace

bool InitJSEngine() {
  static const bool is_started = StartEngine();
  return is_started;
}

void DisposeIsolate(v8::Isolate* isolate) {
  v8::platform::NotifyIsolateShutdown(platform.get(), isolate);
  isolate->Dispose();
}

}  // namespace scripting
