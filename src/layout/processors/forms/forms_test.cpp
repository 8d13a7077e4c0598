/*
 * Draws small pages, runs the whole recognition on them and compares the fields found, written as
 * one string by FieldsOf. The cases cover blanks and boxes in running lines, typed or drawn blanks
 * and squares beside labels, and cells of ruled tables. Places are compared only where the drawing
 * fixes them well enough; elsewhere the kinds and their order must do.
 */
#include <gmock/gmock.h>

#include <functional>

#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/forms/form_field.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// Such as "text 100 200 50 60, tick": in the order of the tree, with left, right, bottom and top.
std::string FieldsOf(TestPage& page, bool with_places = true) {
  page.options.find_form_fields = true;
  std::string fields;
  // The lambda takes itself as `self` because it cannot call itself by name. A parent is written
  // before its children, which gives the order of the tree.
  const auto add = [&](auto& self, const CJXQDFLR_StructureElement& element) -> void {
    if (element.HasAttr(attr::kFormType)) {
      fields += fields.empty() ? "" : ", ";
      fields += IsField(element, FormType::kCheckBox) ? "tick" : "text";
      // A field without a place, or any field when places are not wanted, is written as its kind
      // alone.
      if (const PerSide<float>* box = with_places ? element.FindAttr(attr::kFormBBox) : nullptr) {
        for (const float edge : {box->left, box->right, box->bottom, box->top})
          fields += ' ' + std::to_string(std::lround(edge));
      }
    }
    for (const CJXQDFLR_StructureElement* child : Children(element)) self(self, *child);
  };
  add(add, *page.Recognize().root);
  return fields;
}

// In the second case the colon takes 100 to 110 and eight wide spaces follow up to 190; the field,
// 103 to 191, reaches a little into the characters on both sides. Brackets that already hold text
// give no field.
TEST(FormFields, InLines) {
  const struct {
    std::u16string_view text;  // each character is 10 wide, from 50 on
    std::string_view fields;
  } cases[] = {
      {u"申请人电话号码甲乙丙丁", ""},
      {u"甲　乙　丙：　　　　　　　　丁", "text 103 191 499 509"},
      {u"甲乙（　　　　　）丙丁", "text 82 128 499 509"},
      {u"甲乙（丙丁　　）丙丁", ""},
      {u"甲乙　　　年　　　月　　　日", "text 70 100 499 509, text 110 140 499 509, text 150 182 499 509"},
      {u"□甲乙丙□丁", "tick 51 60 499 509, tick 91 100 499 509"},
  };
  for (const auto& each : cases) {
    TestPage page(595, 842);
    page.Ideographs(each.text, {.x = 50, .y = 500});
    SCOPED_TRACE(std::string(CJXQ_WideString(each.text).UTF8Encode()));
    EXPECT_EQ(FieldsOf(page), each.fields);
  }
}

TEST(FormFields, BlanksAndSquaresBehindLabels) {
  const struct {
    const char* what;
    std::function<void(TestPage&)> draw;
    std::string_view fields;
  } cases[] = {
      {"typed lines",
       [](TestPage& page) { page.Typewriter({"Name  ________  Town  __________"}, {.x = 50, .y = 500}); },
       "text, text"},
      {"dots in small type",
       [](TestPage& page) {
         page.Text("Name:", {.x = 50, .y = 500, .font = "Helvetica"});
         page.Text("..............................", {.x = 90, .y = 500, .font = "Helvetica"});
       },
       "text"},
      {"squares to tick",
       [](TestPage& page) {
         for (const float x : {50.f, 150.f}) {
           // The square ends at x + 9 and its label starts at x + 14, which leaves a gap of 5.
           page.Box({x, x + 9, 499, 508}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.7f});
           page.Text(x < 100 ? "yes" : "no", {.x = x + 14, .y = 500});
         }
       },
       "tick, tick"},
      {"squares that are filled",
       [](TestPage& page) {
         // The even-odd rule leaves a frame 0.7 thick, as (9 - 7.6) / 2 = 0.7, without any stroke.
         page.Draw("50 499 9 9 re 50.7 499.7 7.6 7.6 re f*");
         page.Text("yes", {.x = 64, .y = 500});
         // The same look by other means: a full square with a white one painted over its middle.
         page.Draw("150 499 9 9 re f 1 g 150.7 499.7 7.6 7.6 re f");
         page.Text("no", {.x = 164, .y = 500});
       },
       "tick, tick"},
      {"a bullet and a cross",
       [](TestPage& page) {
         // Unlike the squares to tick, this one keeps the default paint of Box; it must not become
         // a field, nor must the two crossing lines below.
         page.Box({50, 57, 499, 506});
         page.Text("first", {.x = 64, .y = 500});
         page.Line({150, 503}, {159, 503});
         page.Line({154, 499}, {154, 508});
         page.Text("next", {.x = 164, .y = 500});
       },
       ""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    TestPage page(595, 842);
    each.draw(page);
    EXPECT_EQ(FieldsOf(page, /*with_places=*/false), each.fields);
  }
}

TEST(FormFields, InTables) {
  TestPage page(595, 842);
  for (const float y : {500, 530, 560}) page.Line({50, y}, {450, y});
  for (const float x : {50, 250, 450}) page.Line({x, 500}, {x, 560});
  page.Text("Name", {.x = 60, .y = 540});
  page.Text("Town", {.x = 60, .y = 510});
  page.Text("London", {.x = 260, .y = 510});
  // Only the upper right cell is empty, 250 to 450 by 530 to 560. Its left and bottom come out 1
  // further in than the lines drawn there.
  EXPECT_EQ(FieldsOf(page), "text 251 450 531 560");
}

TEST(FormFields, AreBoxesToTickInTables) {
  TestPage page(595, 842);
  for (const float y : {500, 530, 560}) page.Line({50, y}, {450, y});
  for (const float x : {50, 250, 450}) page.Line({x, 500}, {x, 560});
  page.Text("Name", {.x = 60, .y = 540});
  page.Text("Town", {.x = 60, .y = 510});
  // The squares are all that the right-hand cells hold; each must give a tick and no text field
  // for its cell besides.
  for (const float y : {508, 538}) page.Box({300, 314, y, y + 14}, {.fill = std::nullopt, .stroke = 0});
  EXPECT_EQ(FieldsOf(page, /*with_places=*/false), "tick, tick");
}

// A side of each box stands as close to a line of the table as another part of that line would.
TEST(FormFields, AreBoxesToTickCloseToTheLinesOfTables) {
  TestPage page(595, 842);
  for (int row = 0; row <= 4; ++row) page.Line({72, 760.0f - 22 * row}, {462, 760.0f - 22 * row}, 0.5f);
  for (const float x : {72, 182, 272, 462}) page.Line({x, 672}, {x, 760}, 0.5f);
  for (int row = 0; row < 4; ++row) {
    const float y = 745.3f - 22 * row;
    page.Text("Harbour", {.x = 77, .y = y});
    // In the first row the box runs from 743.8 to 753.8, between lines at 738 and 760, and its
    // left side is 5 away from the line at 182.
    page.Box({187, 197, y - 1.5f, y + 8.5f}, {.fill = std::nullopt, .stroke = 0});
    page.Text("Open", {.x = 201, .y = y});
    page.Text("Mill", {.x = 277, .y = y});
  }
  EXPECT_EQ(FieldsOf(page, /*with_places=*/false), "tick, tick, tick, tick");
}

}  // namespace
}  // namespace layout
