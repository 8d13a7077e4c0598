/*
 * Tests the XFA timers with a host made of lambdas; AdapterTimerProc is called by hand, as a host
 * would when time is up.
 */
#include "xfa/adapter_timers.h"

#include <gtest/gtest.h>

#include <vector>

namespace xfa {
namespace {

struct Recorder final : AdapterTimerHandler {
  void OnTimer(TimerHandle timer) override { fired.push_back(timer); }
  std::vector<TimerHandle> fired;
};

TEST(AdapterTimers, FireUntilAnyManagerStopsThem) {
  std::vector<int> killed;
  // The period serves as the id, so the timers below have the ids 10 and 20.
  const HostTimers host{[](int period, auto) { return period; }, [&](int id) { killed.push_back(id); }};
  Recorder handler;
  const TimerHandle first = CXFA_FWLAdapterTimerMgr(&host).StartTimer(handler, 10).value();
  CXFA_FWLAdapterTimerMgr manager(&host);
  const TimerHandle second = manager.StartTimer(handler, 20).value();

  AdapterTimerProc(10);
  // A manager without a host stops nothing: the second timer still fires below.
  EXPECT_FALSE(CXFA_FWLAdapterTimerMgr(nullptr).StopTimer(second));
  EXPECT_TRUE(manager.StopTimer(first) && manager.StopTimer(first));
  // 10 has been stopped and 30 was never given out, so this adds one call, for 20.
  for (const int id : {10, 20, 30}) AdapterTimerProc(id);
  manager.StopTimer(second);
  EXPECT_EQ(handler.fired, (std::vector{first, second}));
  EXPECT_EQ(killed, (std::vector{10, 20}));
}

TEST(AdapterTimers, NeverFireForAHostWithoutTimers) {
  Recorder handler;
  EXPECT_FALSE(CXFA_FWLAdapterTimerMgr(nullptr).StartTimer(handler, 10));
  const HostTimers none;
  CXFA_FWLAdapterTimerMgr manager(&none);
  const TimerHandle timer = manager.StartTimer(handler, 10).value();
  // Must not be taken for the id of a timer that has none.
  AdapterTimerProc(-1);
  EXPECT_TRUE(manager.StopTimer(timer));
  EXPECT_TRUE(handler.fired.empty());
}

}  // namespace
}  // namespace xfa
