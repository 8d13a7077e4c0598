#include "host/own_host.h"

#include <deque>
#include <vector>

#include "host/codecs/own_codecs.h"
#include "services/engine_context.h"
#include "services/host_module.h"

namespace host {
namespace {

struct HostObjects {
  HostObjects() { module.codecs = &OwnCodecs(); }

  CJXQ_EngineContext context;
  IJXQ_HostModule module;
};

// Documents point at stock colour spaces and font faces of the thread that opened them, and may outlive
// it. So host objects never go: an ending thread leaves them, caches warm, to the next one.
class Pool {
 public:
  static Pool& Instance() {
    static Pool& pool = *new Pool;
    return pool;
  }

  HostObjects& Take() {
    const std::lock_guard lock(mutex_);
    if (idle_.empty()) return all_.emplace_back();
    HostObjects& objects = *idle_.back();
    idle_.pop_back();
    objects.context.Options() = {};
    return objects;
  }

  void GiveBack(HostObjects& objects) {
    const std::lock_guard lock(mutex_);
    idle_.push_back(&objects);
  }

 private:
  std::mutex mutex_;
  std::deque<HostObjects> all_;
  std::vector<HostObjects*> idle_;
};

struct Loan {
  ~Loan() { Pool::Instance().GiveBack(objects); }
  HostObjects& objects = Pool::Instance().Take();
};

HostObjects& ThreadObjects() {
  // A plain pointer stays readable for destructors that run after the loan has ended.
  constinit thread_local HostObjects* objects = nullptr;
  if (!objects) {
    thread_local Loan loan;
    objects = &loan.objects;
  }
  return *objects;
}

}  // namespace

void InstallOwnHost() {
  SetEngineContextGetter([] { return &ThreadObjects().context; });
  SetThreadEngineContextBGetter([] { return &ThreadObjects().module; });
}

}  // namespace host
