#include "pdf/sdk/form_host.h"

#include "pdf/sdk/usage_sink.h"

void pdf::FormHost::OnUsage(UsageEvent usage) {
  host::ModuleData* const data = GetModulePrivateData(GetThreadHostModule(), kUsageSinkKey);
  if (auto* const sink = dynamic_cast<UsageSink*>(data)) sink->OnUsage(usage);
}
