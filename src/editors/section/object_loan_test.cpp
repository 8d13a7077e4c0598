#include "editors/section/object_loan.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "pdf/page/path_object.h"

namespace {

using editors::ObjectLoan;

// Objects are told apart by a letter.
std::unique_ptr<CJXQPDF_PageObject> Letter(char letter) {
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

// Two rows, each a ground with its text: what moves on to the second ground is not to lie beneath it.
TEST(ObjectLoan, NewContentIsNotHiddenByTheGroundOfAnotherRow) {
  const auto object_at = [](float bottom, bool is_ground) {
    auto path = std::make_unique<CJXQPDF_PathObject>();
    if (is_ground) path->fill_rule = pdf::FillRule::Winding;
    path->SetPaintedBox({0, 50, bottom, bottom + 10});
    return path;
  };
  for (const float bottom : {20.0f, 10.0f}) {
    SCOPED_TRACE(bottom);
    CJXQPDF_Page page;
    for (const float row : {20.0f, 10.0f})
      for (const bool is_ground : {true, false}) page.AppendObject(object_at(row, is_ground));
    const CJXQPDF_PageObject* const second_ground = page.GetObjectAtIndex(2);
    const std::array texts{page.GetObjectAtIndex(1), page.GetObjectAtIndex(3)};
    ObjectLoan loan;
    loan.Take(page, texts);
    ObjectLoan::Objects stand_ins;
    stand_ins.push_back(object_at(bottom, false));
    const CJXQPDF_PageObject* const text = stand_ins[0].get();
    loan.SetStandIns(std::move(stand_ins), {texts[0]});
    loan.ShowStandIns(page);
    EXPECT_EQ(page.GetObjectIndex(text) > page.GetObjectIndex(second_ground), bottom == 10);
  }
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
