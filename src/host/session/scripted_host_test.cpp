/*
 * Plays users who fill in a PDF form without a window, and checks the values, pictures and calls
 * that remain. EveryField builds a one-page form, UserAtAForm opens it in a ScriptedHost and logs
 * the host's calls, and the tests click, type and undo through that host before they read the
 * stored value back from the form's model. What is typed may reach the model only when its field
 * is left, so tests commit before they compare values. Each test or table row makes its own
 * document and host, so nothing carries over from one to the next.
 */
#include "host/session/scripted_host.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

#include "host/session/object_edits.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using host::ScriptedHost;
namespace key = pdf::key;

// Fields of every type, each in a row of its own from the top down, 20 high.
std::string EveryField() {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  const std::string date = pdf.Add(R"(<</S/JavaScript/JS(AFDate_FormatEx\("yyyy.mm.dd"\))>>)");
  // The fourth option is a pair: "o" is the value that is stored, "oak" the label that is shown. A
  // test that picks it must therefore expect "o".
  const std::string options = "/Opt[(ash)(beech)(birch)[(o)(oak)](pine)]";
  std::string fields;
  int top = 580;
  const auto add = [&](const std::string& entries) {
    fields += pdf.Add("<</Subtype/Widget/F 4/DA(/F 12 Tf)/Rect[20 " + std::to_string(top - 20) + " 180 " +
                      std::to_string(top) + "]" + entries + ">>") +
              " ";
    top -= 30;
  };
  add("/T(name)/FT/Tx/V(Ada)");
  // MaxLen allows four characters. Both the case that types five digits and the random test rely
  // on that limit.
  add("/T(comb)/FT/Tx/Ff 16777216/MaxLen 4");
  add("/T(lines)/FT/Tx/Ff 4096");
  add("/T(secret)/FT/Tx/Ff 8192");
  add("/T(date)/FT/Tx/AA<</F " + date + ">>");
  add("/T(tree)/FT/Ch/Ff 131072/V(beech)" + options);
  // Has one flag bit more than tree, 262144. With it the text need not be one of the options,
  // which the "moss" cases depend on.
  add("/T(plant)/FT/Ch/Ff 393216/V(ash)" + options);
  add("/T(trees)/FT/Ch/Ff 2097152" + options);
  // Has no appearance of its own, so whatever a picture shows of it must be drawn from its value.
  add("/T(box)/FT/Btn");
  add("/T(reset)/FT/Btn/Ff 65536/A<</S/ResetForm>>");
  const std::string look = pdf.AddStream("/BBox[0 0 9 9]", "");
  std::string kids;
  // The buttons name their parent before it exists. Three of them are added first, so its
  // reference is the one that comes after three more objects; the check on Add below fails if the
  // number of buttons and this argument drift apart.
  const std::string group = pdf.NextReference(3);
  for (const char* const state : {"red", "green", "blue"}) {
    kids +=
        pdf.Add("<</Subtype/Widget/F 4/Parent " + group + "/Rect[20 " + std::to_string(top - 20) + " 40 " +
                std::to_string(top) + "]/AS/Off/AP<</N<</Off " + look + "/" + state + " " + look + ">>>>>>") +
        " ";
    top -= 30;
  }
  EXPECT_EQ(pdf.Add("<</T(colour)/FT/Btn/Ff 49152/Kids[" + kids + "]>>"), group);
  // The filled square and the word "Pier" lie to the right of the fields, for the tests that edit
  // the page itself. The page lists the three buttons one by one, as each is a widget.
  pdf.AddPage("300 300 40 40 re f BT /F 12 Tf 300 250 Td (Pier) Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>/Annots[" + fields + kids + "]");
  // The form lists the parent of the buttons instead, since that holds their common value. The
  // other fields are field and widget in one dictionary and so stand in both lists.
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + group + "]/DR<</Font<</F " + font + ">>>>>>");
  return pdf.Build();
}

// Holds the document, the log and the host for one scenario. Members are destroyed in reverse
// order, so the host goes first, while the document it refers to and the string its listener
// writes to still exist. Keep host as the last member.
class UserAtAForm {
 public:
  UserAtAForm()
      : document_(EveryField()),
        host(*document_, [this](const host::HostCall& call) { calls += std::string(call.what) + "\n"; }) {
    struct NoScripts : pdf::ScriptRuntime {
      // Answers each script with an empty result, so the form has a script runtime but no script
      // has an effect. The date that the calendar stores in the pattern yyyy.mm.dd hence does not
      // come from running the field's script.
      pdf::ScriptResult Run(std::u16string_view, const pdf::ScriptEvent&) override { return {}; }
    };
    // Set in the constructor because the host needs it before anything happens to the document.
    host.make_scripts = [](pdf::FormEnvironment&) { return std::make_unique<NoScripts>(); };
  }

  // Clicks the centre of a widget, counted from 0: for colour, 1 is the green button. A failed
  // ASSERT returns from this method only, so the calling test goes on without the click.
  void Click(std::u16string_view field, int widget = 0) {
    const auto place = host.FindField(field, widget);
    ASSERT_TRUE(place);
    host.Click(place->page, place->centre);
  }
  // Asks the form's model and not the screen, so letters still being typed may be missing from its
  // value. Value dereferences the result unchecked; the name must be one that EveryField made.
  CJXQPDF_FormField* Field(std::u16string_view name) {
    return host.GetEnvironment()
        .EnvGetSDKDocument()
        .FormFillGetOrCreateInterForm()
        .GetInterForm()
        .GetFieldByName(name);
  }
  // Gives a widget an empty appearance and returns its stream. It is stored by reference, so a
  // later lookup leads to this very object and a test can compare pointers.
  const CJXQPDF_Stream* AddLook(CJXQPDF_Dictionary& widget) {
    const CJXQPDF_Object* const look = document_.Add("<</Subtype/Form/BBox[0 0 9 9]>>stream\nendstream");
    widget.GetOrCreateDictFor("AP")->SetReferenceFor("N", document_.get(), look->GetObjNum());
    return look->AsStream();
  }
  std::u16string Value(std::u16string_view field) { return Field(field)->FormFieldGetValue(); }

  std::string calls;

 private:
  test::TestDocument document_;

 public:
  ScriptedHost host;
};

TEST(FillingIn, SendsTheWholeFileUnlessItIsSigned) {
  for (const bool is_signed : {false, true}) {
    SCOPED_TRACE(is_signed);
    test::PdfBuilder pdf;
    const std::string fields =
        pdf.Add("<</Subtype/Widget/T(name)/FT/Tx/DA(/F 12 Tf)/Rect[20 560 180 580]>>") + " " +
        pdf.Add(
            "<</Subtype/Widget/T(send)/FT/Btn/Ff 65536/Rect[20 500 180 520]"
            "/A<</S/SubmitForm/F(http://a.b)/Flags 256>>>>") +
        " " + pdf.Add(std::string("<</T(pen)/FT/Sig") + (is_signed ? "/V<</Type/Sig>>>>" : ">>"));
    pdf.AddPage("", "/MediaBox[0 0 400 600]/Annots[" + fields + "]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]>>");
    const test::TestDocument document(pdf.Build());
    std::string calls, file;
    ScriptedHost host(*document, [&](const host::HostCall& call) {
      // Keeps only the outcomes of the button. Repaints and other calls would make the comparison
      // with a single word fail.
      if (call.what == "submit" || call.what == "message") calls += call.what;
      if (call.file) file = *call.file;
    });
    // Allowed in both rounds, so that a refusal in the signed one is not due to the address.
    host.permitted.insert(u"http://a.b");
    host.Click(0, {100, 570});
    host.Type(u"Zebu");
    // Pressing the button also takes the focus from the name, whose text must be stored before the
    // file is written. The file that was sent is checked for "Zebu" below.
    host.Click(0, {100, 510});
    EXPECT_EQ(calls, is_signed ? "message" : "submit");
    // Nothing was sent, so there is no file to parse.
    if (is_signed) continue;
    const test::TestDocument sent(file);
    const CJXQPDF_Array& sent_fields = *sent->GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields");
    EXPECT_EQ(sent_fields.GetDictAt(0)->GetUnicodeTextFor("V"), u"Zebu");
  }
}

// Runs each row on a fresh form, commits, and compares the value of one field. The commit stores
// what a row leaves in the making; rows that commit themselves must come through a second one
// unchanged.
TEST(FillingIn, LeavesWhatAUserExpects) {
  const struct {
    const char* what;
    std::function<void(UserAtAForm&)> act;
    const char16_t* field;
    const char16_t* value;
  } cases[] = {
      {"typed over a selection",
       [](UserAtAForm& user) {
         // The font's WinAnsi encoding has "ó" but neither "Ł" nor "ź". The value must keep them
         // all the same.
         user.Click(u"name"), user.host.Press('A', pdf::kCtrlKey), user.host.Type(u"Łódź");
       },
       u"name", u"Łódź"},
      {"pasted once, erased once",
       [](UserAtAForm& user) {
         user.Click(u"name");
         user.host.Press('A', pdf::kCtrlKey), user.host.Press('C', pdf::kCtrlKey);
         // End drops the selection, so the paste appends: "Ada" becomes "AdaAda", and one
         // BackSpace leaves "AdaAd". As a key sends its character too, a shortcut handled twice
         // would show here as a longer or shorter text.
         user.host.Press(key::kEnd), user.host.Press('V', pdf::kCtrlKey), user.host.Press(key::kBackSpace);
       },
       u"name", u"AdaAd"},
      {"typed and pasted after Enter",
       [](UserAtAForm& user) {
         user.host.clipboard = u" herd";
         // The field has a single line, so Enter adds nothing to the text, but typing and pasting
         // must still work after it: "Zebu", then "s", then " herd".
         user.Click(u"name"), user.host.Press('A', pdf::kCtrlKey), user.host.Type(u"Zebu\ns\n");
         user.host.Press('V', pdf::kCtrlKey);
       },
       u"name", u"Zebus herd"},
      {"pasted by the menu of a field that was not in use",
       [](UserAtAForm& user) {
         user.host.clipboard = u" Zebu", user.host.menu_choices = {u"Paste"};
         // The point lies to the right of "Ada", so the caret lands at the end and the paste is
         // appended. The right click alone has to bring the field into use.
         user.host.Click(0, {100, 570}, 0, 1, ScriptedHost::Button::Right);
       },
       u"name", u"Ada Zebu"},
      {"undone and done again",
       [](UserAtAForm& user) {
         user.Click(u"name"), user.host.Press(key::kEnd), user.host.Type(u"xyz");
         // Each letter is a step while the field is in use: three steps back turn "Adaxyz" into
         // "Ada", and one forward gives "Adax".
         for (int i = 0; i < 3; ++i) user.host.Press('Z', pdf::kCtrlKey);
         user.host.Press('Z', pdf::kCtrlKey | pdf::kShiftKey);
       },
       u"name", u"Adax"},
      {"undone by the application",
       [](UserAtAForm& user) {
         user.Click(u"name"), user.host.Press(key::kEnd), user.host.Type(u"xyz");
         // Goes from "Adaxyz" over "Adaxy" to "Adax" and forward again to "Adaxy".
         EXPECT_TRUE(user.host.Undo() && user.host.Undo() && user.host.Redo());
       },
       u"name", u"Adaxy"},
      {"undone after the field was left",
       [](UserAtAForm& user) {
         user.Click(u"name"), user.host.Type(u"x"), user.host.Commit();
         EXPECT_TRUE(user.host.Undo());
       },
       u"name", u"Ada"},
      {"ticked, undone and left",
       [](UserAtAForm& user) {
         user.Click(u"colour", 1);
         EXPECT_EQ(user.Value(u"colour"), u"green");
         EXPECT_TRUE(user.host.Undo());
         // Leaving the group must not store the button again that was just undone.
         user.host.Commit();
       },
       u"colour", u"Off"},
      {"chosen, undone and done again",
       [](UserAtAForm& user) {
         user.Click(u"tree"), user.host.Press(key::kDown), user.host.Press(key::kEnter), user.host.Commit();
         EXPECT_TRUE(user.host.Undo());
         EXPECT_EQ(user.Value(u"tree"), u"beech");
         EXPECT_TRUE(user.host.Redo());
       },
       u"tree", u"birch"},
      {"typed on after a name was undone",
       [](UserAtAForm& user) {
         user.Click(u"plant"), user.host.Press('A', pdf::kCtrlKey), user.host.Type(u"moss");
         // One step takes back the whole of "moss", unlike the letters of a text field. The caret
         // must then stand after "ash" with nothing selected, or "es" would not make "ashes".
         EXPECT_TRUE(user.host.Undo());
         user.host.Type(u"es");
       },
       u"plant", u"ashes"},
      {"reset and undone",
       [](UserAtAForm& user) {
         user.Click(u"colour", 1), user.Click(u"reset");
         // Joins both values into one check: the name must be empty and the group "Off". The
         // single Undo that follows has to bring back both fields, and the group as the user left
         // it, not as the file had it.
         EXPECT_EQ(user.Value(u"name") + user.Value(u"colour"), u"Off");
         EXPECT_TRUE(user.host.Undo());
         EXPECT_EQ(user.Value(u"colour"), u"green");
       },
       u"name", u"Ada"},
      {"an option by the arrows, and on",
       [](UserAtAForm& user) {
         user.Click(u"tree"), user.host.Press(key::kDown), user.host.Press(key::kTab);
       },
       u"tree", u"birch"},
      {"given up",
       [](UserAtAForm& user) { user.Click(u"name"), user.host.Type(u"x"), user.host.Press(key::kEscape); },
       u"name", u"Ada"},
      {"an input method at work",
       [](UserAtAForm& user) {
         user.Click(u"name"), user.host.Press(key::kHome);
         // Each composition replaces the one before, and the typed character replaces the last. If
         // a composition stayed in the text, "zhong" or a second "中" would be stored.
         user.host.Compose(u"zhong", 5), user.host.Compose(u"中", 1), user.host.Type(u"中");
       },
       u"name", u"中Ada"},
      {"no more cells", [](UserAtAForm& user) { user.Click(u"comb"), user.host.Type(u"12345"); }, u"comb",
       u"1234"},
      {"lines beyond the field", [](UserAtAForm& user) { user.Click(u"lines"), user.host.Type(u"a\nb\nc"); },
       u"lines", u"a\r\nb\r\nc"},
      {"clicks between two lines, of a hand that trembles",
       [](UserAtAForm& user) {
         user.Click(u"lines"), user.host.Type(u"aaaa\nbbbb\ncccc");
         // Steps down across the border of two lines, dragging two points each time. If so short a
         // drag selected anything, the "x" would replace it and BackSpace could not bring it back,
         // so the final text would be shorter.
         for (float y = 518; y > 504; --y) {
           user.host.Drag(0, {35, y}, {35, y - 2});
           user.host.Type(u"x"), user.host.Press(key::kBackSpace);
         }
       },
       u"lines", u"aaaa\r\nbbbb\r\ncccc"},
      {"Tab leads on",
       [](UserAtAForm& user) { user.Click(u"name"), user.host.Press(key::kTab), user.host.Type(u"7"); },
       u"comb", u"7"},
      {"a day of the calendar",
       [](UserAtAForm& user) {
         // 1 March 2015 was a Sunday. With weeks that start on Monday it stands alone in the first
         // row, and the 2nd opens the second row, at the left edge where the click goes.
         user.host.now = {.year = 2015, .month = 3, .day = 7};
         user.Click(u"date");
         user.host.Click(0, {175, 450});  // its button
         user.host.Click(0, {45, 335});   // Monday of the second week
       },
       u"date", u"2015.03.02"},
      {"an option from the open list",
       [](UserAtAForm& user) {
         // The first click hits the button at the right end of the field, the second a point 6
         // below its lower edge at 410, in the first row of the open list.
         user.host.Click(0, {175, 420}), user.host.Click(0, {60, 404});
       },
       u"tree", u"ash"},
      {"an option by its letter", [](UserAtAForm& user) { user.Click(u"tree"), user.host.Type(u"o"); },
       u"tree", u"o"},
      {"what no option says",
       [](UserAtAForm& user) {
         user.Click(u"plant"), user.host.Press('A', pdf::kCtrlKey), user.host.Type(u"moss");
         user.host.Press(key::kEnter);
       },
       u"plant", u"moss"},
      {"a box pressed by mouse and key",
       [](UserAtAForm& user) {
         // The click ticks the box, the first Space clears it and the second ticks it again. A key
         // that counted twice would leave it off.
         user.Click(u"box"), user.host.Press(key::kSpace), user.host.Press(key::kSpace);
       },
       u"box", u"Yes"},
      {"arrows in a group", [](UserAtAForm& user) { user.Click(u"colour"), user.host.Press(key::kUp); },
       u"colour", u"blue"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    UserAtAForm user;
    c.act(user);
    user.host.Commit();
    EXPECT_EQ(user.Value(c.field), c.value);
  }
}

// The field grows to the page's edge, and then scrolls.
TEST(FillingIn, TakesMoreLinesThanThePageHasRoomFor) {
  UserAtAForm user;
  user.Click(u"lines");
  std::u16string stored;
  // At 12 points a line, sixty lines need about 720, more than the 520 between the field's top and
  // the foot of the page. Breaks are typed as "\n" but stored as "\r\n".
  for (int i = 0; i < 60; ++i) {
    user.host.Type(i == 0 ? u"x" : u"\nx");
    stored += i == 0 ? u"x" : u"\r\nx";
  }
  user.host.Commit();
  EXPECT_EQ(user.Value(u"lines"), stored);
}

TEST(FillingIn, LookingAtFieldsChangesNone) {
  UserAtAForm user;
  // Each click also leaves the field before it, so every one of them is entered and left. A field
  // that wrote back its text on leaving, even the same text, would be reported or mark the
  // document as changed.
  for (const char16_t* const field : {u"name", u"tree", u"plant", u"lines", u"date"}) user.Click(field);
  user.host.Commit();
  EXPECT_THAT(user.calls, testing::Not(testing::HasSubstr("value changed")));
  EXPECT_FALSE(user.host.GetEnvironment().EnvGetSDKDocument().IsDocumentChanged());
}

TEST(FillingIn, WhatIsBeingTypedIsToBeSaved) {
  UserAtAForm user;
  const CPDFSDK_FormFillDoc& document = user.host.GetEnvironment().EnvGetSDKDocument();
  user.Click(u"name");
  user.host.Type(u"x");
  // No commit has happened yet: text in the making already counts as a change, so that an
  // application knows there is something to save. Escape discards it and the mark with it.
  EXPECT_TRUE(document.IsDocumentChanged());
  user.host.Press(key::kEscape);
  EXPECT_FALSE(document.IsDocumentChanged());
}

TEST(FillingIn, AFieldThatIsEnteredAgainLooksAsBefore) {
  for (const char16_t* const field : {u"name", u"lines", u"tree", u"plant", u"trees"}) {
    SCOPED_TRACE(CJXQ_WideString(field).UTF8Encode());
    UserAtAForm user;
    std::vector<CJXQ_DIBitmap> pictures;
    for (int i = 0; i < 2; ++i) {
      user.Click(field);
      pictures.push_back(user.host.Draw(0, 1));
      user.host.Commit();
    }
    // Counts differing pixels and checks the sum, so a failure gives one message instead of up to
    // 240,000.
    int changed = 0;
    for (int y = 0; y < 600; ++y) {
      for (int x = 0; x < 400; ++x) changed += pictures[0].GetPixel(x, y) != pictures[1].GetPixel(x, y);
    }
    EXPECT_EQ(changed, 0);
  }
}

TEST(FillingIn, AFieldThatIsUndoneLooksAsItsMakerDrewIt) {
  UserAtAForm user;
  CJXQPDF_Dictionary& field = user.Field(u"name")->GetDict();
  const CJXQPDF_Stream* const look = user.AddLook(field);
  // Looks the stream up anew each time, because storing a value puts another one in its place.
  const auto shown = [&] { return field.GetDictFor("AP")->GetStreamFor("N"); };
  user.Click(u"name"), user.host.Type(u"x"), user.host.Commit();
  // The second round shows that Redo keeps the maker's stream for a later Undo. The pointers must
  // be equal; a copy that looks the same is not enough.
  for (int i = 0; i < 2; ++i) {
    EXPECT_NE(shown(), look);
    EXPECT_TRUE(user.host.Undo());
    EXPECT_EQ(shown(), look);
    EXPECT_TRUE(user.host.Redo());
  }
}

TEST(FillingIn, TickBoxesWithoutAStoredLookShowWhatAScriptGivesThem) {
  UserAtAForm user;
  // Counts dark pixels in a square of 17 by 17 around the centre, small enough to miss the edges
  // of a field 20 high. Pictures count rows from the top and pages from the bottom, so the centre
  // at 330 is row 270.
  const auto count_dark = [&] {
    const CJXQ_DIBitmap picture = user.host.Draw(0, 1);
    const auto place = user.host.FindField(u"box", 0);
    int dark = 0;
    for (int y = -8; y <= 8; ++y) {
      for (int x = -8; x <= 8; ++x)
        dark += (picture.GetPixel(int(place->centre.x) + x, 600 - int(place->centre.y) + y) & 0xFF) < 0x80;
    }
    return dark;
  };
  EXPECT_EQ(count_dark(), 0);
  // Sets the value through the model, as a script would, without any event of a user.
  user.Field(u"box")->FormFieldSetValue(u"Yes", pdf::Notify::Yes);
  EXPECT_GT(count_dark(), 0);
}

TEST(FillingIn, UnknownWordsAreMarkedAndCorrected) {
  struct : pdf::SpellChecker {
    bool IsCorrect(std::u16string_view word) override { return word != u"teh"; }
    std::vector<std::u16string> GetSuggestions(std::u16string_view) override { return {u"tea", u"the"}; }
  } words;
  // Declared after the spell checker and so destroyed before it, since the host keeps only a plain
  // pointer.
  UserAtAForm user;
  user.host.spell_checker = &words;
  user.Click(u"name");
  user.host.Press('A', pdf::kCtrlKey);
  user.host.Type(u"a teh cat");

  const CJXQ_DIBitmap window = user.host.Draw(0, 1);
  std::set<int> red;
  for (int x = 20; x < 180; ++x) {
    // Rows 20 to 40 of the picture are the name's 580 down to 560 on the page.
    for (int y = 20; y < 40; ++y) {
      const uint32_t pixel = window.GetPixel(x, y);
      // Black, white and the greys of smoothed letters have equal red and blue, so only the mark
      // passes.
      if ((pixel >> 16 & 0xFF) > (pixel & 0xFF) + 100) red.insert(x);
    }
  }
  ASSERT_FALSE(red.empty());
  // In Helvetica at 12 points "a " is 10 wide and "teh" 16.7. With the text starting about 2
  // inside the field's edge at 20, the word runs from 32 to nearly 49.
  EXPECT_NEAR(*red.begin(), 32, 2);
  EXPECT_NEAR(*red.rbegin(), 48, 2);

  // Picks the second suggestion, so that a menu which always took the first would fail. The click
  // at 40 falls between the two ends of the marked word.
  user.host.menu_choices = {u"the"};
  user.host.Click(0, {40, 570}, 0, 1, ScriptedHost::Button::Right);
  user.host.Commit();
  EXPECT_EQ(user.Value(u"name"), u"a the cat");
}

TEST(FillingIn, LettersOfAFieldThatWasLeftAreUndoneWithItsValue) {
  UserAtAForm user;
  const auto values = [&] { return std::pair(user.Value(u"name"), user.Value(u"lines")); };
  // Holds the values at the start, after the name and after the lines. Undo and Redo must pass
  // through exactly these states.
  std::vector states = {values()};
  for (const char16_t* const field : {u"name", u"lines"}) {
    user.Click(field), user.host.Type(u"Oak"), user.host.Commit();
    states.push_back(values());
  }
  EXPECT_TRUE(user.host.Undo() && values() == states[1]);
  EXPECT_TRUE(user.host.Undo() && values() == states[0]);
  // Both fields took three letters, yet two steps emptied the history: the steps of single letters
  // must be gone once their field is left.
  EXPECT_FALSE(user.host.Undo());
  EXPECT_TRUE(user.host.Redo() && values() == states[1]);
  EXPECT_TRUE(user.host.Redo() && values() == states[2]);
}

// A list stores its choice when it is left, and letters can be done again as long as their field is in use.
TEST(FillingIn, IsUndoneAndDoneAgainAmongChangesOfThePage) {
  const struct {
    const char* what;
    std::function<void(ScriptedHost&)> change;
  } changes[] = {
      {"a moved shape",
       [](ScriptedHost& host) {
         host::EditObjects(host, 0, "path", {.move_by = CJXQ_PointF{5, 5}});
       }},
      {"a word on the page",
       [](ScriptedHost& host) {
         host.ChooseTextTool(), host.Click(0, {310, 254}), host.Type(u"x");
         // Ends the editing of the page; until then clicks go to its text and would not reach the
         // fields.
         host::SetContentEditing(host, false);
       }},
      {"a note",
       [](ScriptedHost& host) {
         host.ChooseNoteTool(1), host.Click(0, {300, 150}), host.Type(u"Zebu"), host.Commit();
         host::SetContentEditing(host, false);
       }},
  };
  const struct {
    const char16_t *field, *before, *after;
  } fields[] = {{u"name", u"Ada", u"Adax"}, {u"tree", u"beech", u"birch"}, {u"trees", u"", u"beech"}};
  for (const auto& [what, change] : changes) {
    for (const auto& [field, before, after] : fields) {
      SCOPED_TRACE(std::string(what) + ", " + CJXQ_WideString(field).UTF8Encode());
      UserAtAForm user;
      const auto fill_in = [&] {
        user.Click(field);
        // Compares pointers, not text, which works because both come from the same table. The name
        // is typed into, while the two lists move on by one option.
        field == fields[0].field ? user.host.Type(u"x") : user.host.Press(key::kDown);
      };
      change(user.host);
      fill_in();
      // Undone while the field is still in use, so the commit that follows must store the old
      // value. The change of the page made earlier has to stay out of this one step.
      EXPECT_TRUE(user.host.Undo());
      user.host.Commit();
      EXPECT_EQ(user.Value(field), before);
      fill_in();
      while (user.host.CanUndo()) user.host.Undo();
      while (user.host.CanRedo()) user.host.Redo();
      // By now all steps, the page's included, were undone and done again. A list stores its
      // choice only here, so the redone choice must have reached the control itself.
      user.host.Commit();
      EXPECT_EQ(user.Value(field), after);
    }
  }
}

TEST(FillingIn, TheMenusUndoIsTheApplications) {
  UserAtAForm user;
  user.Click(u"name");
  user.host.Press('A', pdf::kCtrlKey);
  user.host.Type(u"ab");
  user.host.menu_choices = {u"Undo"};
  user.host.Click(0, {40, 570}, 0, 1, ScriptedHost::Button::Right);
  // Succeeds only if the menu's Undo went through the host's own history; a separate one in the
  // field would leave nothing to redo here.
  EXPECT_TRUE(user.host.Redo());
  user.host.Commit();
  EXPECT_EQ(user.Value(u"name"), u"ab");
}

TEST(FillingIn, PasswordsAreNotCopied) {
  UserAtAForm user;
  user.Click(u"secret");
  user.host.Type(u"hidden");
  user.host.Press('A', pdf::kCtrlKey);
  user.host.menu_choices = {u"Copy"};
  user.host.Click(0, {30, 480}, 0, 1, ScriptedHost::Button::Right);
  // The clipboard starts empty, so the one check at the end covers the menu and both shortcuts.
  user.host.Press('C', pdf::kCtrlKey);
  user.host.Press('X', pdf::kCtrlKey);
  EXPECT_EQ(user.host.clipboard, u"");
}

TEST(FillingIn, SeveralLinesGoIntoOneWithBlanksBetween) {
  UserAtAForm user;
  user.Click(u"name");
  user.host.Press('A', pdf::kCtrlKey);
  // A run of breaks becomes one blank, the blank before a break gets no second one, and the break
  // at the end leaves nothing.
  user.host.clipboard = u"one\r\n\r\ntwo \nthree\r\n";
  user.host.Press('V', pdf::kCtrlKey);
  user.host.Commit();
  EXPECT_EQ(user.Value(u"name"), u"one two three");
}

// Events in any order, with pictures in between. Controls that were left must not be spoken to.
TEST(FillingIn, SurvivesAnyUser) {
  // A fixed seed gives the same events on each run, so a failure can be repeated. The remainder is
  // taken by hand because the library's distributions may give other numbers elsewhere.
  std::mt19937 random(5);
  const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
  UserAtAForm user;
  for (int i = 0; i < 3000; ++i) {
    const CJXQ_PointF at{static_cast<float>(below(400)), static_cast<float>(below(600))};
    const auto flags = static_cast<pdf::EventFlags>(below(8));
    switch (below(12)) {
      case 0:
        // Mixes characters of one to four bytes in UTF-8, a line break, and an emoji that takes
        // two units in UTF-16.
        user.host.Type(u"aé東ไ\nب😀");
        break;
      case 1:
        // Swaps and halves the coordinates so that the end stays on the page: at most 299.5 across
        // and 399 up.
        user.host.Drag(0, at, {at.y / 2, at.x}, flags);
        break;
      case 2:
        user.host.TurnWheel(0, at, below(2) * 2 - 1);
        break;
      case 3:
        // Replaces the queue instead of adding to it, as a choice stays behind when a click opened
        // no menu.
        user.host.menu_choices = {below(2) ? u"Paste" : u"Select All"};
        user.host.Click(0, at, flags, 1, ScriptedHost::Button::Right);
        break;
      case 4:
        below(2) ? user.host.Undo() : user.host.Redo();
        break;
      case 5:
        user.host.Compose(u"ab", 1);
        break;
      case 6:
        // Happens about 25 times in 3000 events. The events after it use the page again, with
        // whatever control was in use now gone.
        if (below(10) == 0) user.host.ClosePage(0);
        if (below(10) == 0) user.host.Draw(0, 0.5f);
        break;
      case 7:
      case 8:
        user.host.Press(key::kEnd + below(12), flags);
        break;
      case 9:
        user.host.Press(
            std::array{key::kTab, key::kEnter, key::kEscape, key::kSpace, key::kBackSpace}[below(5)], flags);
        break;
      default:
        // Squeezes x into 20 to 180, the column of the fields, so that most clicks can meet a
        // control. Two of the twelve numbers lead here.
        user.host.Click(0, {20 + at.x * 0.4f, at.y}, flags, 1 + below(2));
        break;
    }
  }
  user.host.Commit();
  // Whatever was typed, pasted, composed or undone, the limit of four characters must hold.
  EXPECT_THAT(user.Value(u"comb").size(), testing::Le(4u));
}

}  // namespace
