/*
 * Runs changes that write to local variables through the undo stack and compares the variables
 * afterwards. The first case makes a change fail by a flag, as if its target were gone. The second
 * has a change record another one from within Undo and Redo, which tests where the stack puts it.
 */
#include "host/session/undo_stack.h"

#include <gtest/gtest.h>

namespace {

// A page that is closed takes its changes along.
TEST(UndoStack, TakesBackNoOlderChangeInPlaceOfOneThatIsGone) {
  host::UndoStack stack;
  int name = 0, text = 0;
  bool is_text_gone = false;
  stack.Record(std::make_unique<pdf::Change<int>>(0, 1, [&](int value) { return name = value, true; }));
  stack.Record(std::make_unique<pdf::Change<int>>(0, 1, [&](int value) {
    if (!is_text_gone) text = value;
    return !is_text_gone;
  }));
  is_text_gone = true;
  EXPECT_FALSE(stack.Undo());
  EXPECT_EQ(name, 1);
  EXPECT_TRUE(stack.Undo());
  EXPECT_EQ(name, 0);
  EXPECT_FALSE(stack.Undo());
}

// A field that a step ends stores its value meanwhile.
TEST(UndoStack, TakesWhatChangesWhileAStepRuns) {
  host::UndoStack stack;
  std::string shape, field, typed;
  const auto set = [](std::string& target, std::string value) {
    return std::make_unique<pdf::Change<std::string>>(
        target, std::move(value), [&](const std::string& to) { return target = to, true; });
  };
  // It first runs inside the step with `typed` still empty and records nothing; later the exchange
  // empties `typed`, so each value is recorded once.
  const auto move = [&](const std::string& to) {
    if (!typed.empty()) stack.Record(set(field, std::exchange(typed, {})));
    return shape = to, true;
  };
  {
    const host::UndoStack::Step step(stack);
    stack.Record(set(shape, "drawn"));
    stack.Record(std::make_unique<pdf::Change<std::string>>("drawn", "moved", move));
  }
  const auto state = [&] { return shape + " " + field; };
  typed = "a";
  EXPECT_TRUE(stack.Undo());
  EXPECT_EQ(state(), " a");
  typed = "b";
  EXPECT_TRUE(stack.Redo());
  EXPECT_EQ(state(), "moved b");
  // The order is now a, b, then both shape changes, for b went in before the step being redone.
  for (const char* const before : {" b", " a", " "}) {
    EXPECT_TRUE(stack.Undo());
    EXPECT_EQ(state(), before);
  }
  EXPECT_FALSE(stack.Undo());
  while (stack.CanRedo()) stack.Redo();
  EXPECT_EQ(state(), "moved b");
}

}  // namespace
