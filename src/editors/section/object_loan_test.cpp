/*
 * Checks where objects lie on a page after loans take them off, give them back or put others in
 * their place. Letter makes an object for a character, LoanPage reads its own list back as a
 * string from bottom to top, and Lend starts a loan by letters. The cases about grounds use real
 * boxes instead and compare indices, with pointers fetched before Take, which shifts those
 * indices.
 */
#include "editors/section/object_loan.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace {

using editors::ObjectLoan;

// Objects are told apart by a letter.
std::unique_ptr<CJXQPDF_PageObject> Letter(char letter) {
  // The character's code becomes the left edge of the box, 97 for 'a', and Letters reads it from
  // there.
  auto path = std::make_unique<CJXQPDF_PathObject>();
  path->SetPaintedBox({.left = static_cast<float>(letter)});
  return path;
}

struct LoanPage : CJXQPDF_Page {
  explicit LoanPage(std::string_view letters) {
    for (const char letter : letters) AppendObject(Letter(letter));
  }
  std::string Letters() const {
    std::string letters;
    for (const auto& object : GetObjects()) letters += static_cast<char>(object->GetPaintedBox().left);
    return letters;
  }
  // Each letter has to be on the page at the time of the call, since its position in Letters
  // serves as the object's index.
  ObjectLoan Lend(std::string_view letters) {
    std::vector<CJXQPDF_PageObject*> objects;
    for (const char letter : letters) objects.push_back(GetObjectAtIndex(Letters().find(letter)));
    ObjectLoan loan;
    loan.Take(*this, objects);
    return loan;
  }
};

ObjectLoan::Objects LettersOff(std::string_view letters) {
  ObjectLoan::Objects objects;
  for (const char letter : letters) objects.push_back(Letter(letter));
  return objects;
}

// The two loans interleave: c and e return above b with d from the other loan between them, g
// follows f to its new place, and a, which had nothing below it, comes first. Both orders of
// return must end alike.
TEST(ObjectLoan, BringsObjectsBackToTheirPlacesInAnyOrder) {
  for (const bool first_returns_first : {true, false}) {
    LoanPage page("abcdefg");
    ObjectLoan first = page.Lend("ec"), second = page.Lend("dga");
    EXPECT_EQ(page.Letters(), "bf");
    page.InsertObject(2, Letter('X'));  // others draw on the page meanwhile
    page.InsertObject(0, page.RemoveObject(1));
    EXPECT_EQ(page.Letters(), "fbX");
    (first_returns_first ? first : second).GiveBack();
    (first_returns_first ? second : first).GiveBack();
    // What is lent keeps to the object below it.
    EXPECT_EQ(page.Letters(), "afgbcdeX");
  }
}

// With a and c lent, the page is empty when b comes back through a plain InsertObject, so only the
// remembered order tells that c belongs above it. `place` has to live until then.
TEST(ObjectLoan, ObjectsStayAboveWhatOthersTookOffAndPutBack) {
  LoanPage page("abc");
  ObjectLoan loan = page.Lend("c");
  const ObjectLoan::KeptPlace place = ObjectLoan::KeepPlace(page, *page.GetObjectAtIndex(1));
  auto ground = page.RemoveObject(1);
  const ObjectLoan other = page.Lend("a");
  page.InsertObject(0, std::move(ground));
  loan.GiveBack();
  EXPECT_EQ(page.Letters(), "bc");
}

TEST(ObjectLoan, ObjectsReturnBetweenNeighboursThatWereReplaced) {
  LoanPage page("abc");
  const ObjectLoan::KeptPlace place = ObjectLoan::KeepPlace(page, *page.GetObjectAtIndex(1));
  auto object = page.RemoveObject(1);
  for (const char* const neighbour : {"a", "c"}) {
    ObjectLoan loan = page.Lend(neighbour);
    loan.SetStandIns(LettersOff("1"));
    loan.Replace(page);
  }
  EXPECT_TRUE(ObjectLoan::PutBack(page, object));
  EXPECT_EQ(page.Letters(), "1b1");
}

TEST(ObjectLoan, NewContentStandsWhereTheOldStood) {
  LoanPage page("abcde");
  ObjectLoan loan = page.Lend("bd");
  loan.SetStandIns(LettersOff("12"));
  loan.ShowStandIns(page);
  EXPECT_EQ(page.Letters(), "ac12e");
  loan.HideStandIns();
  EXPECT_EQ(page.Letters(), "ace");
  loan.SetStandIns(LettersOff("3"));
  loan.Replace(page);
  EXPECT_EQ(page.Letters(), "ac3e");
  loan.GiveBack();
  EXPECT_EQ(page.Letters(), "ac3e");

  ObjectLoan nothing;
  nothing.SetStandIns(LettersOff("9"));
  nothing.Replace(page);
  EXPECT_EQ(page.Letters(), "ac3e9");
}

// Two rows, each a ground with its text: what moves on to the second ground is not to lie beneath it, not
// even with its descenders. If the second text is another one, that one's place is not taken, unless somebody
// has moved the text there.
TEST(ObjectLoan, NewContentIsNotHiddenByTheGroundOfAnotherRow) {
  // Texts are 8 high. The first ground covers 20 to 30 and the second 10 to 20, so a text at 17
  // reaches 3 into the second, while one at 20 only touches it.
  const auto text_at = [](float bottom) {
    auto text = std::make_unique<CJXQPDF_TextObject>();
    text->SetPaintedBox({0, 50, bottom, bottom + 8});
    return text;
  };
  // At 10 the new text lies on the second ground. It rises above that if the second text is lent
  // or the new one was moved, but not while another text holds the spot. The last case must rise
  // without a given place.
  const struct {
    float bottom;
    bool is_second_lent, is_above, was_moved = false, has_place = true;
  } cases[] = {{20, true, false},
               {17, true, true},
               {10, true, true},
               {20, false, false},
               {17, false, true},
               {10, false, false},
               {10, false, true, /*was_moved=*/true},
               {10, false, true, /*was_moved=*/true, /*has_place=*/false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.bottom << " " << c.is_second_lent);
    CJXQPDF_Page page;
    for (const float row : {20.0f, 10.0f}) {
      auto ground = std::make_unique<CJXQPDF_PathObject>();
      ground->fill_rule = pdf::FillRule::Winding;
      ground->SetPaintedBox({0, 50, row, row + 10});
      page.AppendObject(std::move(ground));
      page.AppendObject(text_at(row));
    }
    const CJXQPDF_PageObject* const second_ground = page.GetObjectAtIndex(2);
    const std::array texts{page.GetObjectAtIndex(1), page.GetObjectAtIndex(3)};
    ObjectLoan loan;
    loan.Take(page, std::span(texts).first(c.is_second_lent ? 2 : 1));
    ObjectLoan::Objects stand_ins;
    stand_ins.push_back(text_at(c.bottom));
    const CJXQPDF_PageObject* const text = stand_ins[0].get();
    loan.SetStandIns(std::move(stand_ins), ObjectLoan::Places(c.has_place ? 1 : 0, texts[0]));
    loan.ShowStandIns(page, c.was_moved);
    EXPECT_EQ(page.GetObjectIndex(text) > page.GetObjectIndex(second_ground), c.is_above);
  }
}

// Some producers put a white ground behind each paragraph. One that is coloured may be a rule or a cell, on
// which letters are not to lie.
TEST(ObjectLoan, NewLinesAreNotHiddenByAWhiteGroundWithoutText) {
  const auto text_at = [](float bottom) {
    auto text = std::make_unique<CJXQPDF_TextObject>();
    text->SetPaintedBox({0, 50, bottom, bottom + 8});
    return text;
  };
  // The new line, from 10 to 18, lies wholly on the next ground, while the place of the lent text
  // is beneath it. At 1 the line rises; at 0.9 it stays below.
  for (const float gray : {1.0f, 0.9f}) {
    SCOPED_TRACE(gray);
    CJXQPDF_Page page;
    page.AppendObject(text_at(20));
    auto next_ground = std::make_unique<CJXQPDF_PathObject>();
    next_ground->fill_rule = pdf::FillRule::Winding;
    next_ground->color_state.SetFillColor(nullptr, std::array{gray});
    next_ground->SetPaintedBox({0, 50, 10, 20});
    const CJXQPDF_PageObject* const ground = next_ground.get();
    page.AppendObject(std::move(next_ground));
    const std::array texts{page.GetObjectAtIndex(0)};
    ObjectLoan loan;
    loan.Take(page, texts);
    ObjectLoan::Objects new_line;
    new_line.push_back(text_at(10));
    loan.SetStandIns(std::move(new_line), {texts[0]});
    loan.ShowStandIns(page);
    EXPECT_EQ(page.GetObjectIndex(loan.GetStandIns()[0]) > page.GetObjectIndex(ground), gray == 1);
  }
}

// The first letter comes to lie on a ground, which the page may draw last. The second one stays on its own.
TEST(ObjectLoan, LettersOfATextThatWasMovedKeepTheirOrder) {
  const auto letter_at = [](float left, float bottom) {
    auto letter = std::make_unique<CJXQPDF_TextObject>();
    letter->SetPaintedBox({left, left + 10, bottom, bottom + 8});
    return letter;
  };
  for (const bool is_ground_last : {false, true}) {
    CJXQPDF_Page page;
    // The text goes down by 20: the first letter lands on the ground from 0 to 10, while the
    // second one's own ground, from 0 to 30, holds it before and after.
    const auto draw_ground = [&](const CJXQ_FloatRect& box) {
      auto ground = std::make_unique<CJXQPDF_PathObject>();
      ground->fill_rule = pdf::FillRule::Winding;
      ground->SetPaintedBox(box);
      page.AppendObject(std::move(ground));
    };
    page.AppendObject(letter_at(0, 20));
    if (!is_ground_last) draw_ground({0, 10, 0, 10});
    draw_ground({10, 20, 0, 30});
    const CJXQPDF_PageObject* const own_ground = page.GetObjectAtIndex(page.CountObjects() - 1);
    page.AppendObject(letter_at(10, 20));
    const std::array texts{page.GetObjectAtIndex(0), page.GetObjectAtIndex(page.CountObjects() - 1)};
    if (is_ground_last) draw_ground({0, 10, 0, 10});
    ObjectLoan loan;
    loan.Take(page, texts);
    ObjectLoan::Objects moved;
    moved.push_back(letter_at(0, 0));
    moved.push_back(letter_at(10, 0));
    loan.SetStandIns(std::move(moved), {texts[0], texts[1]});
    loan.ShowStandIns(page, /*was_moved=*/true);
    const auto place_of = [&](const CJXQPDF_PageObject* object) { return *page.GetObjectIndex(object); };
    // Where the first letter has to rise above a ground at the top, the second must rise with it,
    // though its own ground would not require that.
    EXPECT_LT(place_of(loan.GetStandIns()[0]), place_of(loan.GetStandIns()[1]));
    EXPECT_LT(place_of(own_ground), place_of(loan.GetStandIns()[1]));
  }
}

TEST(ObjectLoan, WhatGoesBelowNewContentStaysBelowTheNext) {
  LoanPage page("abc");
  ObjectLoan loan = page.Lend("b");
  loan.SetStandIns(LettersOff("1"));
  loan.ShowStandIns(page);
  const CJXQPDF_PageObject* const beside[] = {loan.GetStandIns()[0]};
  ObjectLoan::PutBeside(page, LettersOff("X"), beside, /*above=*/false);
  loan.SetStandIns(LettersOff("2"));
  loan.ShowStandIns(page);
  EXPECT_EQ(page.Letters(), "aX2c");
}

TEST(ObjectLoan, NewContentOfNeighboursKeepsTheirOrder) {
  LoanPage page("abc");
  ObjectLoan loans[] = {page.Lend("a"), page.Lend("b"), page.Lend("c")};
  for (int i = 0; i < 3; ++i) {
    loans[i].SetStandIns(LettersOff(std::string(1, static_cast<char>('1' + i))));
    loans[i].ShowStandIns(page);
  }
  EXPECT_EQ(page.Letters(), "123");
}

TEST(ObjectLoan, LosesNothingWhenItEndsAndOutlivesThePage) {
  auto page = std::make_unique<LoanPage>("abc");
  { const ObjectLoan forgotten = page->Lend("b"); }
  EXPECT_EQ(page->Letters(), "abc");

  ObjectLoan loan = page->Lend("b");
  loan.SetStandIns(LettersOff("1"));
  loan.ShowStandIns(*page);
  page.reset();
  EXPECT_FALSE(loan.GiveBack());
}

}  // namespace
