/*
 * Checks that threads get separate host objects, which are passed on when a thread ends.
 */
#include <gmock/gmock.h>

#include <thread>

#include "services/engine_context.h"
#include "services/host_module.h"

namespace {

TEST(OwnHost, ThreadsHaveObjectsOfTheirOwnThatOutliveThem) {
  CJXQ_EngineContext* const own = GetThreadEngineContext();
  CJXQ_EngineContext* other = nullptr;
  // Joining also waits for the thread's loan to end, so its objects are idle before the next
  // thread asks.
  std::jthread([&] {
    other = GetThreadEngineContext();
    other->Options().feature_switch = true;
  }).join();
  EXPECT_NE(other, own);
  EXPECT_FALSE(IsContextFeatureEnabled());

  std::jthread([&] {
    EXPECT_EQ(GetThreadEngineContext(), other) << "ended threads must not pile up their objects";
    // The pool resets the options when it lends objects again, so the switch set above is off.
    EXPECT_FALSE(IsContextFeatureEnabled());
  }).join();
}

TEST(OwnHost, StaysWhenHandedTheEnginesOwnGetters) {
  IJXQ_HostModule* const module = GetThreadHostModule();
  CJXQ_EngineContext* const context = GetThreadEngineContext();
  SetThreadEngineContextBGetter(&GetThreadHostModule);
  SetEngineContextGetter(&GetThreadEngineContext);
  EXPECT_EQ(GetThreadHostModule(), module);
  EXPECT_EQ(GetThreadEngineContext(), context);
}

}  // namespace
