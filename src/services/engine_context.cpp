#include "services/engine_context.h"

namespace {

constinit std::atomic<EngineContextGetter> context_getter = nullptr;

}  // namespace

void SetEngineContextGetter(EngineContextGetter getter) {
  // A host that is linked with this very engine hands us our own function: its getter is in place.
  if (getter != &GetThreadEngineContext) context_getter = getter;
}

CJXQ_EngineContext* GetThreadEngineContext() {
  const EngineContextGetter getter = context_getter;
  return getter ? getter() : nullptr;
}

bool IsContextFeatureEnabled() {
  const CJXQ_EngineContext* context = GetThreadEngineContext();
  return context && context->IsFeatureSwitchOn();
}
