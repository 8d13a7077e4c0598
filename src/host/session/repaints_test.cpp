#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "testing/growing_text.h"
#include "testing/repainted_window.h"
#include "testing/test_document.h"

namespace {

using Host = host::ScriptedHost;

// Undoes and redoes each step of a user, with the tool still in hand.
void ExpectNothingStale(Host& host, test::RepaintedWindow& window, const std::function<void(Host&)>& act) {
  act(host);
  EXPECT_EQ(window.FindStale(), "") << "done";
  while (host.Undo()) EXPECT_EQ(window.FindStale(), "") << "undone";
  while (host.Redo()) EXPECT_EQ(window.FindStale(), "") << "redone";
}

TEST(Repaints, ShowWhatHasChanged) {
  const struct {
    const char* what;
    std::function<void(Host&)> prepare, act;
  } cases[] = {
      {"typed into a line",
       [](Host& host) {
         host::SetContentEditing(host, true), host.Click(0, {100, 503});
       },
       [](Host& host) { host.Type(u"Zebu "); }},
  };
  for (const auto& c : cases) {
    for (const float scale : {1.f, 2.5f}) {
      for (const int rotate : {0, 90}) {
        SCOPED_TRACE(std::string(c.what) + " at " + std::to_string(scale) + " turned by " +
                     std::to_string(rotate));
        const test::TestDocument document(test::PageOfText(test::kTwoLines, "", rotate).bytes);
        Host host(*document);
        c.prepare(host);
        test::RepaintedWindow window(host, scale);
        ExpectNothingStale(host, window, c.act);
      }
    }
  }
}

}  // namespace
