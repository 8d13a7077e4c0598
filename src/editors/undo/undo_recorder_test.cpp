/*
 * Checks, through the undo history of an edit session, that nested groups act as one step in the
 * order their flags ask for, and that the areas of all their items are repainted. The test items
 * write a letter or repaint an area, and do the same for Redo as for Undo.
 */
#include "editors/undo/undo_recorder.h"

#include <gmock/gmock.h>

#include "testing/edit_session.h"

namespace {

struct NotedItem final : CJXQPDF_EditUndoRedo {
  NotedItem(std::string& notes, char name) : notes(notes), name(name) {}
  bool Undo() override {
    notes += name;
    return true;
  }
  bool Redo() override { return Undo(); }
  std::string& notes;
  const char name;
};

TEST(UndoRecorder, GroupsAreOneStepInTheirOrder) {
  struct Case {
    bool reverse, last_item_last;
    const char* undone;
  };
  for (const Case& c : {Case{true, true, "bac"}, {true, false, "cba"}, {false, false, "abc"}}) {
    SCOPED_TRACE(c.undone);
    test::EditSession session("");
    EditUndoRecorder& recorder = session.manager().GetUndoRecorder();
    std::string notes;
    recorder.OpenGroup();
    recorder.Record(std::make_unique<NotedItem>(notes, 'b'));
    // Going in at the front makes the list a, b; the inner group then adds c as its third member.
    // Keeping the last item last therefore gives "bac", full reversal "cba".
    recorder.Record(std::make_unique<NotedItem>(notes, 'a'), /*at_front=*/true);
    recorder.OpenGroup();
    recorder.Record(std::make_unique<NotedItem>(notes, 'c'));
    recorder.CloseGroup(true, true);
    EXPECT_TRUE(recorder.IsGroupOpen());
    recorder.CloseGroup(c.reverse, c.last_item_last);
    // NotedItem would write its letter on any Redo, so empty notes show that the group held back
    // the host's first call.
    EXPECT_EQ(notes, "");  // the changes were made before
    EXPECT_TRUE(session.undo.Undo());
    EXPECT_EQ(std::exchange(notes, ""), c.undone);
    EXPECT_TRUE(session.undo.Redo());
    EXPECT_EQ(notes, "abc");
    // Each run of a group must resume the repainting that it suspended, the inner group's
    // included.
    EXPECT_TRUE(session.environment->GetSystemHandler().IsRepaintEnabled());
  }
}

TEST(UndoRecorder, WhatAnyItemOfAGroupChangesIsRepainted) {
  struct Session : test::EditSession {
    using EditSession::EditSession;
    void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { repainted.UnionNonEmpty(area); }
    CJXQ_FloatRect repainted;
  } session("");
  struct PaintingItem final : CJXQPDF_EditUndoRedo {
    PaintingItem(Session& session, const CJXQ_FloatRect& area) : session(session), area(area) {}
    bool Undo() override {
      session.environment->FormFillEnvRepaintRect(session.view.page, area);
      return true;
    }
    bool Redo() override { return Undo(); }
    Session& session;
    const CJXQ_FloatRect area;
  };
  EditUndoRecorder& recorder = session.manager().GetUndoRecorder();
  recorder.OpenGroup();
  recorder.Record(std::make_unique<PaintingItem>(session, CJXQ_FloatRect{10, 20, 10, 20}));
  recorder.Record(std::make_unique<PaintingItem>(session, CJXQ_FloatRect{30, 40, 30, 40}));
  // Reversal makes the first item run last on Undo, while on Redo the second does. So each
  // direction holds back a different area, which must still arrive.
  recorder.CloseGroup(/*reverse_undo=*/true, /*last_item_last=*/false);
  // The areas span 10 to 20 and 30 to 40 on both axes, so their union spans 10 to 40.
  const CJXQ_FloatRect both = {10, 40, 10, 40};
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_EQ(std::exchange(session.repainted, {}), both);
  ASSERT_TRUE(session.undo.Redo());
  EXPECT_EQ(session.repainted, both);
}

}  // namespace
