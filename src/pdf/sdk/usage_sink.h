#pragma once

#include "pdf/interaction/edit_events.h"
#include "services/host_module.h"

namespace pdf {

// An application that counts what its users open hangs one on its module object:
//
//   host::Module().private_data[pdf::kUsageSinkKey] = std::make_shared<MySink>();
inline constexpr int kUsageSinkKey = 100;

class UsageSink : public host::ModuleData {
 public:
  virtual void OnUsage(UsageEvent usage) = 0;
};

}  // namespace pdf
