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

}  // namespace
