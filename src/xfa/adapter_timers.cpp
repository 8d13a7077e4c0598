/*
 * Keeps the running XFA timers of a thread in one list, which ties the host's ids to the engine's
 * handles. StartTimer adds a record, AdapterTimerProc finds it by id and calls its handler, and
 * StopTimer takes it out by handle.
 */
#include "xfa/adapter_timers.h"

#include <algorithm>
#include <vector>

namespace {

struct AdapterTimerRecord {
  xfa::TimerHandle handle;
  std::optional<int> host_id;
  AdapterTimerHandler* handler;
};

// The host calls back with an id and nothing else, so the list has to be found without an owner.
thread_local std::vector<AdapterTimerRecord> running_timers;
thread_local uint64_t timers_started = 0;

}  // namespace

std::optional<xfa::TimerHandle> CXFA_FWLAdapterTimerMgr::StartTimer(AdapterTimerHandler& handler,
                                                                    int period_in_milliseconds) {
  if (!host_) return std::nullopt;
  AdapterTimerRecord record{xfa::TimerHandle{++timers_started}, std::nullopt, &handler};
  // Without set_timer the id stays empty, which equals no id that AdapterTimerProc is given.
  if (host_->set_timer) record.host_id = host_->set_timer(period_in_milliseconds, AdapterTimerProc);
  return running_timers.emplace_back(record).handle;
}

bool CXFA_FWLAdapterTimerMgr::StopTimer(xfa::TimerHandle timer) {
  if (!host_) return false;
  const auto record = std::ranges::find(running_timers, timer, &AdapterTimerRecord::handle);
  if (record == running_timers.end()) return true;
  // Copied first, because erasing the record ends the reference to it.
  const std::optional<int> host_id = record->host_id;
  running_timers.erase(record);
  if (host_id && host_->kill_timer) host_->kill_timer(*host_id);
  return true;
}

void AdapterTimerProc(int id) {
  const auto record = std::ranges::find(running_timers, std::optional(id), &AdapterTimerRecord::host_id);
  // Nothing may touch `record` after this call, as the handler may stop the timer and so erase it.
  if (record != running_timers.end()) record->handler->OnTimer(record->handle);
}
