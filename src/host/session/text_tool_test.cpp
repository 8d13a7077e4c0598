/*
 * Drives the text tool through a scripted host and compares a page before and after. A typical
 * test builds a page from a content stream, clicks a little above a baseline, types, commits and
 * reads the page again as glyphs with letters and places, or as the raw stream. Many tests end the
 * host or close the page before they read the document again. Some run the same steps in content
 * editing, the second way to change text. For random edits, MakeRandomEdit draws the steps,
 * FaultOf plays them with undo and redo, and the test around them cuts a failing list down.
 */
#include "host/session/text_tool.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <random>
#include <sstream>

#include "base/utf8.h"
#include "editors/manager/edit_manager.h"
#include "editors/manager/format_state.h"
#include "editors/text/text_command.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/content_generator.h"
#include "testing/files.h"
#include "testing/growing_text.h"
#include "testing/pdf_builder.h"
#include "testing/random_seeds.h"
#include "testing/test_document.h"

namespace {

using test::ContentOf;
using test::GlyphsOf;
using test::kTwoLines;
using test::PageOfText;
using test::ReopenedPage;
using test::ShownGlyph;

// Clicks into a line, beside the text and twice on a word, then commits, but types nothing.
TEST(TextTool, TextThatWasOnlyLookedAtLeavesNoTrace) {
  test::TestDocument document(PageOfText(kTwoLines).bytes);
  const std::string before = ContentOf(*document);
  {
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {100, 503});
    host.Click(0, {300, 100});
    host.Click(0, {100, 503}, 0, /*times=*/2);
    host.Commit();
  }
  // Compares the stream itself and not the glyphs, so even a rewrite that looks the same would
  // fail.
  EXPECT_EQ(ContentOf(*document), before);
}

TEST(TextTool, ChangedTextIsSavedWhileItsPageStaysOpen) {
  const test::TestDocument document(PageOfText(kTwoLines).bytes);
  const test::ScratchFolder folder;
  const std::string file = folder.Path("saved.pdf");
  // Saves and reads the file back as a document of its own, so that the saved copy is checked and
  // not the one that the host holds open.
  const auto saved_text = [&](host::ScriptedHost& host) {
    EXPECT_TRUE(host.Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    return ReopenedPage(*saved).Text();
  };
  host::ScriptedHost host(*document);
  // The reference goes through the same saving, before the tool is chosen.
  const std::u16string first = saved_text(host);
  host.ChooseTextTool();
  host.Click(0, {100, 503});
  host.Type(u"Zebu ");
  const std::u16string typed = saved_text(host);
  EXPECT_NE(typed.find(u"Zebu"), typed.npos);
  // Five characters are typed but four are added, since the text of a reopened page leaves out
  // blanks.
  EXPECT_EQ(typed.size(), first.size() + 4);
  while (host.Undo()) continue;
  // The host was not closed in between, so saving the typed text must not have cut off the undo
  // steps.
  EXPECT_EQ(saved_text(host), first);
}

// Their addresses differ from run to run.
TEST(TextTool, TheSameChangesOfPagesAreSavedAsTheSameFile) {
  // The same four pages get the same edit in eight rounds, each in a new document and host.
  // Between the pages memory is taken and freed at random, so that objects lie at other addresses
  // in each round and an order that depends on addresses would show up in the file.
  constexpr int kPages = 4, kRounds = 8;
  test::PdfBuilder pdf;
  const std::string resources = "/MediaBox[0 0 400 600]/Resources<</Font<</F " +
                                pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>") + ">>>>";
  for (int page = 0; page < kPages; ++page) pdf.AddPage(kTwoLines, resources);
  const std::string bytes = pdf.Build();
  const test::ScratchFolder folder;
  const std::string file = folder.Path("saved.pdf");
  // One generator with a fixed seed serves all rounds: a run can be repeated, yet no round
  // continues with the numbers of the one before.
  std::mt19937 random(1);
  std::string first;
  for (int round = 0; round < kRounds; ++round) {
    const test::TestDocument document(bytes);
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    std::vector<std::string> memory;
    for (int page = 0; page < kPages; ++page) {
      // Leaves holes, into which some of the next page goes.
      for (int i = 0; i < 400; ++i) memory.emplace_back(random() % 2000, ' ');
      std::ranges::shuffle(memory, random);
      // Frees half of the strings, at random places between those that stay. After the pages 200,
      // 300, 350 and 375 are left, as 400 new ones join before each cut.
      memory.resize(memory.size() / 2);
      host.Click(page, {100, 503});
      host.Type(u"Zebu ");
    }
    ASSERT_TRUE(host.Save(file));
    const std::string saved(test::ReadFile(file));
    if (round == 0) first = saved;
    // Compares to a bool, so that a failure does not print two whole files.
    ASSERT_EQ(saved == first, true) << "in round " << round;
  }
}

TEST(TextTool, TypedWordsStandInTheirLineAndCanBeUndone) {
  const struct {
    const char* what;
    std::u16string typed;
    std::u16string text;
  } cases[] = {
      {"a word", u"Zebu ", u"OverthehillsZebuandfarawaythezebusgrazeinthesunallday."},
      {"letters that the font lacks", u"Жук ", u"OverthehillsЖукandfarawaythezebusgrazeinthesunallday."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument document(PageOfText(kTwoLines).bytes);
    const std::string before = ContentOf(*document);
    const std::vector<ShownGlyph> old_glyphs = ReopenedPage(*document).Glyphs();
    // "Over", "the" and "hills" have 12 letters, and blanks do not count here, so index 12 is the
    // first letter of "and".
    const CJXQ_PointF and_there = old_glyphs[12].at;
    {
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      // Slightly right of the letter's origin and above the baseline, which puts the caret in
      // front of the letter.
      host.Click(0, {and_there.x + 0.3f, and_there.y + 3});
      host.Type(c.typed);
      host.Commit();
      host.ClosePage(0);
      const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
      EXPECT_EQ(ReopenedPage(*document).Text(), c.text);
      // The first typed letter takes the place where "and" began, on the same baseline, while the
      // start of the line stays at 50.
      EXPECT_NEAR(glyphs[12].at.x, and_there.x, 0.05);
      EXPECT_NEAR(glyphs[12].at.y, 500, 0.05);
      EXPECT_NEAR(glyphs[0].at.x, 50, 0.05);
    }

    // The same edit in a fresh document, now with a deletion as well. Once all is undone, the
    // stream must be the old one and not just look like it.
    test::TestDocument undone(PageOfText(kTwoLines).bytes);
    {
      host::ScriptedHost host(*undone);
      host.ChooseTextTool();
      host.Click(0, {and_there.x + 0.3f, and_there.y + 3});
      host.Type(c.typed);
      // Takes away the blank that was typed last, so that typing and deleting both have to be
      // undone.
      host.Press(pdf::key::kBackSpace);
      host.Commit();
      while (host.Undo()) continue;
    }
    EXPECT_EQ(ContentOf(*undone), before);
  }
}

// Slides have such grounds for all their texts.
TEST(TextTool, ShapesWithoutColourAreNotInTheWay) {
  // The rectangle covers x 130 to 330 and y 490 to 515, so it stands around the baseline at 500 to
  // the right of the words. The two rounds differ in its opacity alone: 0 or 0.1.
  for (const bool is_shown : {false, true}) {
    SCOPED_TRACE(is_shown);
    test::TestDocument document(
        PageOfText("q /G gs 130 490 200 25 re f Q BT /F 12 Tf 50 500 Td (Over the hills) Tj ET",
                   is_shown ? "/ExtGState<</G<</ca .1>>>>" : "/ExtGState<</G<</ca 0>>>>")
            .bytes);
    host::ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {100, 503});
    host.Press(pdf::key::kEnd);
    host.Type(u" and far away Zebus");
    host.Commit();
    host.ClosePage(0);
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto typed = std::ranges::find(glyphs, u'Z', &ShownGlyph::letter);
    ASSERT_NE(typed, glyphs.end());
    // In front of a shape that is seen, the end of the typed text has to go to a lower line. With
    // opacity 0 the line may run on through the rectangle, and the Z stays at 500.
    EXPECT_EQ(typed->at.y > 499, !is_shown);
  }
}

// Returns entries for a font dictionary, not a whole one. Codes 32 to 126 are all 500 wide, so at
// size 10 each letter takes 5 units and places can be counted. The caller's `descriptor` adds
// flags, ascent and descent.
std::string FontWithLetters(const std::string& descriptor) {
  std::string widths;
  for (int code = 32; code < 127; ++code) widths += "500 ";
  return "/FirstChar 32/LastChar 126/Widths[" + widths +
         "]/FontDescriptor<</Type/FontDescriptor/FontName/Helvetica/FontBBox[-166 -376 1000 1056]" +
         descriptor + ">>";
}

// The box of its font is higher than the lines of the page are apart.
TEST(TextTool, TheSecondLineOfASingleOneIsAsCloseAsOthersOfItsPage) {
  // The last lines are 11.5 apart, at 410, 398.5, 387 and 375.5, while ascent and descent make a
  // box of (1056 + 376) / 100 = 14.32 at size 10. The bar at x 200, from y 450 to 540, is what the
  // first line runs into.
  const test::TestDocument document(
      PageOfText(
          "BT /F 10 Tf 50 500 Td (Name of it) Tj 0 -90 Td (over the hills and far away) Tj 11.5 TL T* "
          "(there graze the zebus in) Tj T* (the sun all day and some) Tj T* (more of them at night) Tj "
          "ET 200 450 2 90 re f",
          "", 0, FontWithLetters("/Flags 32/Ascent 1056/Descent -376"))
          .bytes);
  host::ScriptedHost host(*document);
  host.ChooseTextTool();
  host.Click(0, {60, 503});
  host.Press(pdf::key::kEnd);
  // At 5 units a letter, "Name of it" ends at 100 and the K would begin at 50 + 31 * 5 = 205,
  // behind the bar, so "Kids" has to wrap.
  host.Type(u" of the old Zebu and Kids");
  host.Commit();
  host.ClosePage(0);
  const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
  const auto kids = std::ranges::find(glyphs, u'K', &ShownGlyph::letter);
  ASSERT_NE(kids, glyphs.end());
  // 500 - 11.5, the distance of the other lines. The height of the font's box would give about
  // 485.7.
  EXPECT_NEAR(kids->at.y, 488.5, 0.2);
}

// The frames around such texts reach beyond the margin.
TEST(TextTool, ALineAtTheRightMarginGrowsToTheLeftAlsoAmongSymbolicLetters) {
  // The date has 10 letters and reaches from 180 to 230; the long line below has 36 and reaches
  // from 50 to 230 as well. Both thus end at the same margin. The flags value 4 marks the font as
  // symbolic.
  const test::TestDocument document(
      PageOfText("BT /F 10 Tf 180 540 Td (6 May 2031) Tj ET BT /F 10 Tf 50 500 Td (The zebus graze on the "
                 "hills all day) Tj 0 -12 Td (knows) Tj ET",
                 "", 0, FontWithLetters("/Flags 4/Ascent 800/Descent -200"))
          .bytes);
  host::ScriptedHost host(*document);
  host::SetContentEditing(host, true);
  host.Click(0, {200, 543});
  host.Press(pdf::key::kEnd);
  host.Type(u" X");
  host.Commit();
  host.ClosePage(0);
  // The two new characters take 10 units, and as the right end is held at 230, the start moves
  // from 180 to 170.
  EXPECT_NEAR(ReopenedPage(*document).Glyphs()[0].at.x, 170, 0.5);
}

// The host reports each missing letter through its callback as a call named "font", whose text
// begins with the letter.
TEST(TextTool, TellsWhichFontStandsIn) {
  test::TestDocument document(PageOfText(kTwoLines).bytes);
  std::vector<std::u16string> fonts;
  host::ScriptedHost host(*document, [&](const host::HostCall& call) {
    if (call.what == "font") fonts.push_back(*call.text);
  });
  host.ChooseTextTool();
  host.Click(0, {100, 503});
  host.Type(u"a");
  // The page's own font has this letter, so there is nothing to tell yet.
  EXPECT_TRUE(fonts.empty());
  host.Type(u"Жa");
  // One notice for the Cyrillic letter; the "a" after it adds none.
  ASSERT_EQ(fonts.size(), 1u);
  EXPECT_EQ(fonts[0].substr(0, 5), u"Ж in ");
}

// A page must look the same when its text has gone through the editor.
TEST(TextTool, RewrittenTextKeepsItsPlaces) {
  // Each case has something that a plain paragraph lacks and that is easily lost when lines are
  // set anew. The matrices turn or slant the line, Tc, Tw and Tz change its advances, and -400 in
  // a TJ array opens a gap of 4.8 at size 12. In the last case the page's scale makes size 24 into
  // 12 and puts the start at 0.5 * 90 + 10 = 55 and 0.5 * 800 + 10 = 410.
  const struct {
    const char* what;
    std::string content;
  } cases[] = {
      {"a paragraph", kTwoLines},
      {"turned by a quarter", "BT /F 12 Tf 0 1 -1 0 200 100 Tm (Uphill and) Tj 0 -14 Td (down again) Tj ET"},
      {"slanted by some degrees", "BT /F 12 Tf .98 .17 -.17 .98 60 300 Tm (Leaning) Tj ET"},
      {"spaced and narrowed", "BT /F 12 Tf 2 Tc 5 Tw 80 Tz 50 400 Td (Three small words) Tj ET"},
      {"gaps instead of blanks", "BT /F 12 Tf 50 400 Td [(No)-400(blanks)-400(here)] TJ ET"},
      {"raised", "BT /F 12 Tf 50 400 Td (E=mc) Tj /F 7 Tf 5 Ts (2) Tj 0 Ts /F 12 Tf ( holds) Tj ET"},
      {"a column of numbers that could share lines",
       "BT /F 12 Tf 50 400 Td (20-1) Tj 0 -14 Td (20-2) Tj 0 -14 Td (20-3) Tj 0 -14 Td (20-4) Tj ET"},
      {"scaled by the page", ".5 0 0 .5 10 10 cm BT /F 1 Tf 24 0 0 24 90 800 Tm (Half size) Tj ET"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument document(PageOfText(c.content).bytes);
    const std::string content = ContentOf(*document);
    const std::vector<ShownGlyph> before = ReopenedPage(*document).Glyphs();
    {
      host::ScriptedHost host(*document);
      host.RewriteText(0);
    }
    // The stream has to differ, or the text would not have gone through the editor and equal
    // places would prove nothing.
    EXPECT_NE(ContentOf(*document), content);
    const std::vector<ShownGlyph> after = ReopenedPage(*document).Glyphs();
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < before.size(); ++i) {
      SCOPED_TRACE(i);
      EXPECT_EQ(after[i].letter, before[i].letter);
      // Measures the straight distance, so that a shift counts the same in any direction, also for
      // turned text.
      EXPECT_LT(std::hypot(after[i].at.x - before[i].at.x, after[i].at.y - before[i].at.y), 0.05f);
    }
  }
}

// What no editor can know by the letters of a page: in which order marks and letters are drawn, what a group
// of glyphs means, inks beyond red, green and blue, blanks that no line needs.
TEST(TextTool, UntouchedTextIsWrittenAsThePageHadIt) {
  // The accent of the first case is drawn at 57, above a letter of the word that starts at 50, but
  // after the whole word. In the third the blank at 75 comes before "Some" at 50 and "ink" at 80,
  // and the colour has four components. The two bars of the last case meet at 70.
  const struct {
    const char* what;
    std::string content;
  } cases[] = {
      {"a mark that is drawn after its line", "BT /F 12 Tf 50 400 Td (Hotel) Tj 7 0 Td (^) Tj ET"},
      {"a text that is given for three glyphs",
       "BT /F 12 Tf 50 400 Td (The ) Tj /Span<</ActualText(office)>>BDC (o!ce) Tj EMC ( is shut) Tj ET"},
      {"spot colours, and a blank below the text",
       "BT 0 1 0 0 k /F 12 Tf 75 400 Td ( ) Tj -25 0 Td (Some) Tj 30 0 Td (ink) Tj ET"},
      {"an underline in two parts",
       "BT /F 12 Tf 50 400 Td (Marked words) Tj ET 50 398 20 .6 re f 70 398 30 .6 re f"},
  };
  // Puts down for each object its fill colour in its own components, its marks with their
  // replacement text, its letters, and its left and right edges. The list follows the drawing
  // order, so two objects that change places or are joined make it differ.
  const auto objects_of = [](CJXQPDF_Document& document) {
    std::ostringstream all;
    const ReopenedPage reopened(document);
    for (const auto& object : reopened.page.GetObjects()) {
      for (const float part : object->color_state->fill_color.components()) all << part << ' ';
      for (const CJXQPDF_MarkedContentItem& mark : object->content_marks.GetItems())
        all << mark.name << ' ' << mark.GetProperties()->GetConstStringFor("ActualText") << ' ';
      if (object->IsText()) all << Utf16ToUtf8String(object->AsText()->GetUnicodeText());
      all << " at " << object->GetPaintedBox().left << " to " << object->GetPaintedBox().right << '\n';
    }
    return all.str();
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(PageOfText(c.content).bytes);
    const std::string before = objects_of(*document);
    { ScriptedHost(*document).RewriteText(0); }
    EXPECT_EQ(objects_of(*document), before);
  }
}

TEST(TextTool, ThePageStaysWhiteBetweenCellsOfDifferentGrounds) {
  // The grounds reach from 10 to 110 and from 118 to 202, which leaves a white gap around x 114.
  // The numbers stand at 20, 45, 70 and 95 on the first and at 125, 150 and 175 on the second, all
  // on one baseline.
  std::string content =
      ".75 g 10 100 100 12.4 re f .6 g 118 100 84 12.4 re f 0 g BT /F 10 Tf 20 103 Td (12) Tj";
  for (const char* const step : {"25", "25", "25", "30", "25", "25"})
    content += std::string(" ") + step + " 0 Td (12) Tj";
  const test::TestDocument document(PageOfText(content + " ET").bytes);
  { ScriptedHost(*document).RewriteText(0); }
  const ReopenedPage reopened(*document);
  // Each object has to lie wholly on one side of 114. A ground or a text that was joined over both
  // cells would cross it.
  for (const auto& object : reopened.page.GetObjects())
    EXPECT_TRUE(object->GetPaintedBox().right < 114 || object->GetPaintedBox().left > 114);
}

// The glyphs around what is typed keep their meaning; a text that is given for all of them together does not
// hold once one has gone.
TEST(TextTool, TypingLeavesTheGlyphsAroundItAsTheyWere) {
  // The code "!" stands for three letters drawn as one glyph, which is why "office" is given as
  // the text of "o!ce".
  constexpr char kContent[] =
      "BT 0 1 0 0 k /F 12 Tf 50 400 Td (In the ) Tj /Span<</ActualText(office)>>BDC (o!ce) Tj EMC ( now) Tj "
      "ET";
  const struct {
    float click;
    bool is_given;
  } cases[] = {{51, true}, {98, false}};
  // The click at 51 is at the start of the line and leaves the group whole, so its text must stay.
  // The one at 98 goes into the group, whose text would then be wrong.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.click);
    const test::TestDocument document(PageOfText(kContent).bytes);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {c.click, 403});
      host.Type(u"Zebu");
      host.Commit();
    }
    EXPECT_EQ(ContentOf(*document).find("(office)") != std::string::npos, c.is_given);
    EXPECT_EQ(ContentOf(*document).find(" rg"), std::string::npos);  // the ink is still magenta
    // Size counts the closing null and the three blanks; without these four, 16 letters remain: 5
    // + 4 + 3 + 4.
    EXPECT_EQ(ReopenedPage(*document).Text().size(), std::size("Inthe o!ce now Zebu") - 4);
  }
}

// Each letter has its place, and the font's widths are no whole numbers.
TEST(TextTool, RecolouredLettersDoNotDriftAlongTheirLine) {
  std::string content = "BT /F 10 Tf 50 400 Td";
  constexpr int kLetters = 60;
  for (int i = 0; i < kLetters; ++i) content += " (A) Tj 5 0 Td";
  // The width of 400.75 makes an A 4.0075 wide at size 10, while the letters stand 5 apart. Each
  // gap thus needs a kerning of -99.25.
  const test::TestDocument document(PageOfText(content + " ET", "", 0, "/FirstChar 65/Widths[400.75]").bytes);
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {70, 403});
    host.Press('A', pdf::kCtrlKey);
    host.SetTextFormat({.mask = pdf::text_format::kColor, .color = 0xFF});
    host.Commit();
  }
  const std::string rewritten = ContentOf(*document);
  // Adds up the advances as a reader would: (400.75 + 99.25) / 100 = 5 for each letter. Rounded to
  // -99 they would be 0.0025 short each, about 0.15 over 59 gaps, and the check below would fail.
  float end = 50;  // as programs draw it that know the whole width
  for (size_t at = rewritten.find("(A)"); at != rewritten.npos; at = rewritten.find("(A)", at + 3)) {
    // The number after the string belongs to the gap behind it. The last letter is followed by the
    // end of the array and has none.
    const char* const kerning = rewritten.c_str() + at + 3;
    if (*kerning != ']') end += (400.75f - std::strtof(kerning, nullptr)) / 100;
  }
  EXPECT_NEAR(end, 50 + 5 * (kLetters - 1), 0.05);
}

TEST(TextTool, TypedWordsHaveThePatternOfTheirLine) {
  const test::TestDocument document(
      PageOfText(
          "/Pattern cs /P scn BT /F 12 Tf 50 500 Td (Over the hills) Tj ET",
          "/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[50 0 150 0]"
          "/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>>>>>>>")
          .bytes);
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    // The double-click selects the word "hills", which the typed one then replaces.
    host.Click(0, {110, 503}, 0, /*times=*/2);
    host.Type(u"sea");
    host.Commit();
  }
  const ReopenedPage reopened(*document);
  // Looks at all text objects afterwards: the kept words and the new one must both still be filled
  // with the shading.
  EXPECT_EQ(reopened.Text(), u"Overthesea");
  for (const auto& object : reopened.page.GetObjects())
    EXPECT_TRUE(object->color_state->fill_color.IsPattern());
}

// A later fill hides the end of the line, but not the words above it.
TEST(TextTool, RewrittenTextStaysCovered) {
  // The white area covers x 40 to 400 and y 390 to 420. Both words are on the baseline at 400, but
  // one is drawn before the area and the other after it.
  const test::TestDocument document(
      PageOfText("BT /F 12 Tf 50 400 Td (Hidden) Tj ET 1 g 40 390 360 30 re f 0 g "
                 "BT /F 12 Tf 95 400 Td (words) Tj ET")
          .bytes);
  {
    ScriptedHost host(*document);
    host.RewriteText(0);
  }
  const std::string rewritten = ContentOf(*document);
  // The words may not be joined into one object, though they share a line: before the area "words"
  // would vanish, and after it "Hidden" would be seen.
  EXPECT_LT(rewritten.find("(Hidden)"), rewritten.find(" re"));
  EXPECT_GT(rewritten.find("(words)"), rewritten.find(" re"));
}

// Only the first line is seen through something.
TEST(TextTool, TypedWordsComeWhereTheirNeighboursWereDrawn) {
  // The half-transparent area reaches from y 397 to 413 and so lies over the line at 400, not over
  // the one at 386. Both lines form one text, but they are drawn on different sides of the area.
  const PageOfText page(
      "BT /F 12 Tf 50 400 Td (The hills behind the mist are) Tj ET q /V gs 1 g 40 397 360 16 re f Q "
      "BT /F 12 Tf 50 386 Td (far away.) Tj ET",
      "/ExtGState<</V<</ca .5>>>>");
  for (const float line : {403, 389}) {
    SCOPED_TRACE(line);
    const test::TestDocument document(page.bytes);
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {60, line});
    host.Press(pdf::key::kHome);
    host.Type(u"Zebu");
    host.Commit();
    host.ClosePage(0);
    const std::string content = ContentOf(*document);
    // What is typed into the first line has to be drawn before the area, to be seen through it
    // like its neighbours; in the second line it has to come after it.
    EXPECT_EQ(content.find("Zebu") < content.find(" re"), line == 403) << content;
    // The second line keeps its place after the area, whichever line was typed into.
    EXPECT_GT(content.find("away."), content.find(" re"));
  }
}

TEST(TextTool, TypedBlanksThatAFontLacksAreAsWideAsTheGapsAround) {
  // Widths for codes 33 to 126: the font has no entry for a blank, so the editor has to find the
  // width of the typed one in the line.
  std::string widths;
  for (char letter = '!'; letter <= '~'; ++letter)
    widths += letter == 'l' || letter == 'i' ? "250 " : letter == '.' ? "450 " : "500 ";
  // At size 10 a kerning of -450 is a gap of 4.5. In the second case the width of 278 and the
  // kerning of -9 make 2.78 + 0.09 = 2.87. A gap of 1.8 is too thin to count and a quarter of the
  // size is taken, while 2 does count. In the last case the dot, 450 wide, is the blank.
  const struct {
    std::string text, missing_width, name_of_dot;
    float blank;
  } cases[] = {{"[(Over)-450(the)-450(hills)-450(and)-450(away)]", "0", "002E", 4.5f},
               // These blanks are drawn, though the font lists no width for them.
               {"[(Over )-9(the )-9(hills )-9(and )-9(away)]", "278", "002E", 2.87f},
               // Thin ones, as before a unit, are none between words.
               {"[(Over)-180(the)-180(hills)-180(and)-180(away)]", "0", "002E", 2.5f},
               {"[(Over)-200(the)-200(hills)-200(and)-200(away)]", "0", "002E", 2},
               // These have the name of a tab.
               {"[(Over.the.hills.and.away)]", "0", "0009", 4.5f}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const std::string font =
        "/FirstChar 33/LastChar 126/Widths[" + widths +
        "]/FontDescriptor<</Type/FontDescriptor/FontName/Helvetica/Flags 32/MissingWidth " + c.missing_width +
        ">>";
    const test::TestDocument document(
        PageOfText("BT /F 10 Tf 50 500 Td " + c.text + " TJ ET", "", 0, font, c.name_of_dot).bytes);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {50.5f, 503});
      host.Type(u"Up ");
      host.Commit();
    }
    const std::vector<test::ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto first = std::ranges::find(glyphs, u'O', &test::ShownGlyph::letter);
    ASSERT_TRUE(first != glyphs.end());
    // From the "p", which is 5 wide, to the first letter of the old text, so what is left over is
    // the typed blank.
    EXPECT_NEAR(first->at.x - glyphs[1].at.x, 5 + c.blank, 0.05);
  }
}

// TeX draws accents as glyphs of their own, before the letter.
// A table may have rules or grounds between its rows only. The second row has no text for the first column.
TEST(TextTool, AClickIntoAnEmptyFieldTypesIntoNoText) {
  // Four rules at y 20, 60, 100 and 140 make three rows. The upper and lower rows have text in
  // both columns, from x 14 and x 104; the middle one changes with the case.
  const std::string level =
      "10 20 m 190 20 l S 10 60 m 190 60 l S 10 100 m 190 100 l S 10 140 m 190 140 l S ";
  // Grounds for the upper and the lower row, in two columns that meet at x 100. The middle row has
  // none and shows its columns through its neighbours alone.
  const std::string grounds =
      "0.9 g 10 100 90 40 re f 100 100 90 40 re f 10 20 90 40 re f 100 20 90 40 re f 0 g ";
  const std::string row = "BT /F 10 Tf 104 75 Td (break) Tj ET ";
  const struct {
    const char* what;
    std::string content;
    CJXQ_PointF at;
    bool types;
  } cases[] = {
      {"the empty field", level + row, {20, 80}, false},
      {"the same between rows with grounds", grounds + level + row, {20, 80}, false},
      {"beside the text", level + row, {150, 80}, true},
      {"beside a title above both columns",
       level + "BT /F 10 Tf 40 75 Td (one day after another) Tj ET ",
       {16, 80},
       true},
      {"in a cell that was joined", level + "100 20 m 100 60 l S " + row, {20, 80}, true},
  };
  // A click in the middle row's empty first column must reach no text. It does reach one beside a
  // word in the same field, beside a title that runs over both columns, and where a rule splits
  // the lowest row alone, so that the middle row is one wide cell.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(
        PageOfText(c.content +
                   "BT /F 10 Tf 14 115 Td (eight) Tj 90 0 Td (coffee) Tj -90 -80 Td (ten) Tj 90 0 Td "
                   "(tea) Tj ET")
            .bytes);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, c.at);
      host.Type(u"!");
      host.Commit();
    }
    EXPECT_EQ(ReopenedPage(*document).Text().find(u'!') != std::u16string::npos, c.types);
  }
}

// As in "12月1日". The dots are ideographs.
TEST(TextTool, KeysPassOverTheThinGapsBesideIdeographs) {
  using Host = ScriptedHost;
  // The arrow key stops at the thin gaps too. Nine steps are four digits, gap, dot, gap, 1, gap,
  // so the caret is then in front of the last dot; six steps end right behind the first dot.
  const auto go_behind = [](Host& host, int letters) {
    host.Click(0, {50.5f, 503});
    for (; letters > 0; --letters) host.Press(pdf::key::kRight);
  };
  const auto back = [](Host& host, int times) {
    for (; times > 0; --times) host.Press(pdf::key::kBackSpace);
  };
  // Deleting passes over a gap and takes the letter behind it. A typed digit joins the number on
  // the far side of the gap, so a 5 makes 15, while the "a" stays where the caret is, next to the
  // dot.
  const struct {
    const char* what;
    std::function<void(Host&)> edit;
    std::u16string shown;  // with a blank for a gap
  } cases[] = {
      {"another number",
       [&](Host& host) {
         go_behind(host, 9);
         back(host, 1);
         host.Type(u"8");
       },
       u"2012 . 8 ."},
      {"a longer number",
       [&](Host& host) {
         go_behind(host, 9);
         host.Type(u"5");
       },
       u"2012 . 15 ."},
      {"a word",
       [&](Host& host) {
         go_behind(host, 9);
         host.Type(u"a");
       },
       u"2012 . 1 a."},
      {"deleted from the other side",
       [&](Host& host) {
         go_behind(host, 6);
         host.Press(pdf::key::kDelete);
         host.Type(u"8");
       },
       u"2012 . 8 ."},
      {"the ideograph before it, too",
       [&](Host& host) {
         go_behind(host, 9);
         back(host, 2);
         host.Type(u"7");
       },
       u"20127 ."},
      {"taken back in one step",
       [&](Host& host) {
         // Each of the two deletions took a letter together with its gap, so two undo steps must
         // bring back the whole line.
         go_behind(host, 9);
         back(host, 2);
         host.Undo();
         host.Undo();
       },
       u"2012 . 1 ."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::string widths =
        "/FirstChar 46/LastChar 57/Widths[500 500 500 500 500 500 500 500 500 500 500 500]";
    // Digits and dots are 5 wide and a kerning of -250 leaves 2.5 between them. The last argument
    // makes the dot mean the ideograph.
    const test::TestDocument document(
        PageOfText("BT /F 10 Tf 50 500 Td [(2012)-250(.)-250(1)-250(.)] TJ ET", "", 0, widths, "6708").bytes);
    {
      Host host(*document);
      host.ChooseTextTool();
      c.edit(host);
      host.Commit();
    }
    std::u16string shown;
    float end = 50;
    for (const ShownGlyph& glyph : ReopenedPage(*document).Glyphs()) {
      // The first four digits end at 70 and the dot begins at 72.5, more than 1 further on, so a
      // blank is noted there.
      if (glyph.at.x > end + 1) shown += u' ';
      shown += glyph.letter == u'月' ? u'.' : glyph.letter;
      end = glyph.at.x + 5;
    }
    EXPECT_EQ(Utf16ToUtf8String(shown), Utf16ToUtf8String(c.shown));
  }
}

TEST(TextTool, AccentsMoveWithTheirLetters) {
  // The accent is drawn at 63, a little raised, and the "a" under it at 62.7, as two strings of
  // their own.
  const test::TestDocument document(
      PageOfText("BT /F 12 Tf 50 400 Td (Jo) Tj 13 .1 Td (\\230) Tj -.3 -.1 Td (ao Leit) Tj ET").bytes);
  // Distance of the accent from the first "a" on the page; neither "Mr" nor "Jo" has one, so it is
  // the same letter before and after.
  const auto way_to_letter = [&] {
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto accent = std::ranges::find(glyphs, u'\u02DC', &ShownGlyph::letter);
    const auto letter = std::ranges::find(glyphs, u'a', &ShownGlyph::letter);
    EXPECT_TRUE(accent != glyphs.end() && letter != glyphs.end());
    return accent->at.x - letter->at.x;
  };
  const float before = way_to_letter();
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {50.5, 403});
    host.Type(u"Mr ");
    host.Commit();
    host.ClosePage(0);
  }
  // The typed word shifts the line, but accent and letter have to move by the same amount.
  EXPECT_NEAR(way_to_letter(), before, 0.05);
}

// Lines that are not justified, and those beside a drop cap, belong to one text.
TEST(TextTool, TypedWordsPushTheFollowingOnesToTheNextLines) {
  // The lines stand at 400, 388 and 376. In the centred case the steps of 5.56 and 1.13 are half
  // of what each line is shorter than the one above: with Helvetica's widths they are 61.16, 50.04
  // and 47.78 wide.
  const struct {
    const char* what;
    std::string content;
  } cases[] = {{"ragged lines", "(aaaa aaaa aa) Tj T* (bb bbbb bb) Tj T* (ccccc cccc) Tj"},
               {"centred lines", "(aaaa aaaa aa) Tj 5.56 -12 Td (bb bbbb bb) Tj 1.13 -12 Td (ccccc cccc) Tj"},
               {"beside a drop cap",
                "/F 28 Tf 0 -12 Td (O) Tj /F 10 Tf 25 12 Td (aaaa aaaa) Tj T* (bb bbbb bb) Tj -25 -12 Td "
                "(ccccc cccc cccc) Tj"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(PageOfText("BT /F 10 Tf 12 TL 50 400 Td " + c.content + " ET").bytes);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {ReopenedPage(*document).Glyphs()[0].at.x + 0.3f, 403});
      host.Type(u"Gnu ");
      host.Commit();
      host.ClosePage(0);
    }
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    // The last "a" of the page has been pushed from 400 down to 388, and the first "b" still
    // stands on 388, so the overflow shares a line with the old words and gets none of its own.
    const auto last_a = std::ranges::find(glyphs.rbegin(), glyphs.rend(), u'a', &ShownGlyph::letter);
    const auto first_b = std::ranges::find(glyphs, u'b', &ShownGlyph::letter);
    EXPECT_NEAR(last_a->at.y, 388, 0.05);
    EXPECT_NEAR(first_b->at.y, 388, 0.05) << "the line goes on with what stood there";
  }
}

// The letter hangs from the first line down to the second.
TEST(TextTool, TextTypedAtADropCapStandsOnTheLineBesideIt) {
  // The large O stands at 50 on the baseline 388. The lines beside it start at 79, at 400 and 388,
  // and the next goes back to 50, at 376.
  const std::string content =
      "BT /F 34 Tf 50 388 Td (O) Tj /F 10 Tf 12 TL 29 12 Td (aaaa aaaa aaaa) Tj T* (bb bbbb bb bbbb) Tj "
      "-29 -12 Td (ccccc cccc cccc ccccc) Tj ET";
  // One click is on the large letter itself, the other at the start of the line beside it. Both
  // have to lead to the same place.
  const struct { CJXQ_PointF click, typed; } cases[] = {{{51, 395}, {79, 400}}, {{79.3f, 403}, {79, 400}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.click.x << " " << c.click.y);
    const test::TestDocument document(PageOfText(content).bytes);
    {
      host::ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, c.click);
      host.Type(u"Z");
      host.Commit();
      host.ClosePage(0);
    }
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
    const auto typed = std::ranges::find(glyphs, u'Z', &ShownGlyph::letter);
    const auto cap = std::ranges::find(glyphs, u'O', &ShownGlyph::letter);
    ASSERT_TRUE(typed != glyphs.end() && cap != glyphs.end());
    EXPECT_NEAR(typed->at.x, c.typed.x, 1);
    EXPECT_NEAR(typed->at.y, c.typed.y, 0.1);
    // The large letter may neither move nor go down with the text that was pushed on.
    EXPECT_NEAR(cap->at.x, 50, 0.1);
    EXPECT_NEAR(cap->at.y, 388, 0.1);
  }
}

// Some fonts call the dots of their leaders blanks.
TEST(TextTool, DotsThatCountAsBlanksMoveWithTheirNumber) {
  // Searches by the code in the font and not by the letter, because the dot counts as a blank
  // here. Gives the x on the page of the first such glyph, or 0 if there is none.
  const auto place_of = [](const CJXQPDF_Page& page, uint32_t code) {
    for (const auto& object : page.GetObjects()) {
      const CJXQPDF_TextObject* const text = object->AsText();
      for (int i = 0; text && i < text->CountItems(); ++i) {
        const pdf::TextItemInfo item = text->GetItemInfo(i);
        if (item.code == code) return text->GetTextMatrix().Transform(item.origin).x;
      }
    }
    return 0.0f;
  };
  // The dot means a blank in the first round, and a blank followed by a dot in the second.
  for (const std::string name : {"0020", "0020002E"}) {
    SCOPED_TRACE(name);
    const test::TestDocument document(
        PageOfText("BT /F 12 Tf 50 400 Td (11) Tj (.) Tj (6) Tj ET", "", 0, "", name).bytes);
    ReopenedPage before(*document);
    const float distance = place_of(before.page, '6') - place_of(before.page, '.');
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {50.5, 403});
      host.Type(u"2");
      host.Commit();
      host.ClosePage(0);
    }
    ReopenedPage after(*document);
    // The typed digit pushes the 6 to the right by more than 5, and the dot has to come along at
    // its old distance.
    EXPECT_GT(place_of(after.page, '6'), place_of(before.page, '6') + 5);
    EXPECT_NEAR(place_of(after.page, '6') - place_of(after.page, '.'), distance, 0.05);
  }
}

TEST(TextTool, FindsText) {
  test::TestDocument document(
      PageOfText(std::string(kTwoLines) + " BT /F 12 Tf 0 1 -1 0 300 200 Tm (Uphill) Tj ET").bytes);
  const std::string before = ContentOf(*document);
  {
    host::ScriptedHost host(*document);
    const auto found = host.FindText(0, {.text = u"the zebus"});
    // One match but two boxes, as the words are parted by the end of the line; the second box
    // starts at the left margin.
    ASSERT_EQ(found.size(), 1u);
    ASSERT_EQ(found[0].size(), 2u) << "on two lines";
    EXPECT_NEAR(found[0][1].left, 50, 1);
    const auto turned = host.FindText(0, {.text = u"Uphill"});
    ASSERT_EQ(turned.size(), 1u);
    // This line runs upwards from y 200. A box that is higher than wide shows that places were
    // turned from the text's own directions into those of the page.
    EXPECT_NEAR(turned[0][0].bottom, 200, 1);
    EXPECT_GT(turned[0][0].Height(), 2 * turned[0][0].Width());
    EXPECT_TRUE(host.FindText(0, {.text = u"UPHILL", .match_case = true}).empty());
    // "hill" occurs on the page only inside longer words.
    EXPECT_TRUE(host.FindText(0, {.text = u"hill", .whole_words = true}).empty());
  }
  EXPECT_EQ(ContentOf(*document), before);
}

TEST(TextTool, ReplacesTextInOneStep) {
  const std::string content = std::string(kTwoLines) + " BT /F 12 Tf 50 100 Td (The end) Tj ET";
  test::TestDocument document(PageOfText(content).bytes);
  {
    host::ScriptedHost host(*document);
    EXPECT_EQ(host.FindText(0, {.text = u"far ", .replacement = u""}).size(), 1u);
    // Finds four, as case is ignored by default: three in the paragraph and the "The" of the line
    // at the bottom.
    EXPECT_EQ(host.FindText(0, {.text = u"the", .replacement = u"some"}).size(), 4u);
    EXPECT_EQ(host.FindText(0, {.text = u"some", .replacement = u"few"}).size(), 4u);
    // One step takes back the third replacement in both blocks, while the two replacements before
    // it remain.
    EXPECT_TRUE(host.Undo());
  }
  EXPECT_EQ(ReopenedPage(*document).Text(), u"Oversomehillsandawaysomezebusgrazeinsomesunallday.someend");
}

// The codes are UTF-16 in hexadecimal, four digits a letter, and the encoding that ends in V makes
// the line run downwards.
std::string PageOfVerticalText(const std::string& codes) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add(
      "<</Type/Font/Subtype/Type0/BaseFont/MS-Mincho/Encoding/UniJIS-UTF16-V/DescendantFonts[<</Type/Font"
      "/Subtype/CIDFontType0/BaseFont/MS-Mincho/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement "
      "6>>>>]>>");
  pdf.AddPage("BT /F 14 Tf 100 180 Td <" + codes + "> Tj ET", "/Resources<</Font<</F " + font + ">>>>");
  return pdf.Build();
}

TEST(TextTool, ReplacesWordsWithinAColumnOfVerticalText) {
  test::TestDocument document(PageOfVerticalText("55B6696D4F5085E469D8"));
  {
    host::ScriptedHost host(*document);
    EXPECT_EQ(host.FindText(0, {.text = u"佐藤", .replacement = u"鈴木"}).size(), 1u);
  }
  const ReopenedPage page(*document);
  EXPECT_EQ(page.Text(), u"営業鈴木様");
  const std::vector<ShownGlyph> glyphs = page.Glyphs();
  // The column has to stay one: the same x for all, and each letter 14 below the one before, which
  // is the font size.
  for (size_t i = 1; i < glyphs.size(); ++i) {
    EXPECT_NEAR(glyphs[i].at.x, glyphs[0].at.x, 0.1);
    EXPECT_NEAR(glyphs[i - 1].at.y - glyphs[i].at.y, 14, 0.1);
  }
}

TEST(TextTool, WideLatinLettersStayWithinAColumnOfVerticalText) {
  // The replaced word is ideographic in the first round and Latin in the second, so the new
  // letters come into both surroundings.
  for (const auto& [codes, text] :
       {std::pair("55B6696D4F5085E469D8", u"佐藤"), std::pair("55B6696D0057004D69D8", u"WM")}) {
    SCOPED_TRACE(codes);
    test::TestDocument document(PageOfVerticalText(codes));
    {
      host::ScriptedHost host(*document);
      EXPECT_EQ(host.FindText(0, {.text = text, .replacement = u"W%"}).size(), 1u);
    }
    const ReopenedPage page(*document);
    EXPECT_EQ(page.Text(), u"営業W%様");
    // Latin letters are narrower or wider than the ideographs, so their origins may differ, but by
    // no more than 7, half of the column's font size.
    for (const ShownGlyph& glyph : page.Glyphs()) EXPECT_NEAR(glyph.at.x, page.Glyphs()[0].at.x, 7);
  }
}

// Joins whatever can be streamed into one string.
template <class... Parts>
std::string Text(const Parts&... parts) {
  return (testing::Message() << ... << parts).GetString();
}

// A step that can be run again on other hosts: `run` holds its values as copies, and `name` tells
// them in the report of a failure.
struct RandomEdit {
  std::string name;
  std::function<void(ScriptedHost&)> run;
};

// Draws everything here and nothing when the step runs. A list of steps therefore stays the same
// when it is played again, or after some of its steps were left out.
RandomEdit MakeRandomEdit(std::mt19937& random) {
  const auto pick = [&](size_t count) { return random() % static_cast<unsigned>(count); };
  const auto place = [&] {
    // These lie at the texts of both kinds of pages, some on turned, leaning or small ones, and a
    // few where the page is empty.
    constexpr CJXQ_PointF kPlaces[] = {{60, 503},  {150, 503}, {230, 489}, {47, 495},  {55, 403},
                                       {118, 404}, {297, 205}, {312, 230}, {303, 197}, {60, 303},
                                       {70, 290},  {47, 285},  {200, 100}, {350, 550}};
    const CJXQ_PointF at = kPlaces[pick(std::size(kPlaces))];
    // Moves the place by up to 4 sideways and 2 up or down, so {60, 503} becomes something from 56
    // to 64 and 501 to 505.
    return CJXQ_PointF{at.x + static_cast<float>(pick(9)) - 4, at.y + static_cast<float>(pick(5)) - 2};
  };
  const auto name_of = [](CJXQ_PointF at) { return Text(" ", at.x, ",", at.y); };
  const auto in_content = [](const ScriptedHost& host) {
    return host.GetEnvironment().EnvGetSDKDocument().GetEditMode() == pdf::EditMode::Content;
  };
  // Cases 0 to 10 are listed, so the default stands for 11 alone. Dragging has two of the twelve
  // numbers and comes twice as often as the others.
  switch (pick(12)) {
    case 0: {
      const CJXQ_PointF at = place();
      const int times = 1 + static_cast<int>(pick(2));
      return {"click" + name_of(at) + (times > 1 ? " twice" : ""),
              [=](ScriptedHost& host) { host.Click(0, at, 0, times); }};
    }
    case 8: {
      const CJXQ_PointF at = place();
      return {"mark" + name_of(at), [=](ScriptedHost& host) { host.Click(0, at, pdf::kCtrlKey); }};
    }
    case 9:
      return {"replace", [=](ScriptedHost& host) {
                // The mode is asked for when the step runs. While content is edited this step does
                // nothing, as layers and alignment do nothing with the text tool.
                if (!in_content(host)) host.FindText(0, {.text = u"e", .replacement = u"en"});
              }};
    case 10: {
      const bool moves_layer = pick(2);
      const size_t kind = pick(moves_layer ? 4 : 6);
      return {Text(moves_layer ? "layer " : "align ", kind), [=](ScriptedHost& host) {
                if (!in_content(host)) return;
                if (moves_layer) {
                  FormFillEnvGetEditManager(host.GetEnvironment())
                      .GetFormatState()
                      .EditManagerRunCommand(TextCommand(static_cast<editors::LayerMove>(kind)),
                                             &host.OpenPage(0), editors::Kind::Text);
                } else {
                  host::AlignSelection(host, static_cast<editors::PageAlignment>(kind), /*on_page=*/false);
                }
              }};
    }
    case 1:
    case 2: {
      // The two declarations are worked out from left to right, so a seed always gives the same
      // start and end.
      const CJXQ_PointF from = place(), to = place();
      return {"drag" + name_of(from) + name_of(to), [=](ScriptedHost& host) { host.Drag(0, from, to); }};
    }
    case 3:
      return {"type", [](ScriptedHost& host) { host.Type(u"Zebu "); }};
    case 4: {
      constexpr int kKeys[] = {pdf::key::kBackSpace, pdf::key::kDelete, pdf::key::kLeft, pdf::key::kRight,
                               pdf::key::kUp,        pdf::key::kDown,   pdf::key::kHome, pdf::key::kEnd,
                               pdf::key::kEnter,     pdf::key::kEscape};
      const int key = kKeys[pick(std::size(kKeys))];
      const pdf::EventFlags flags = pick(3) == 0 ? pdf::kShiftKey : 0;
      return {Text("key ", flags ? "shift " : "", key), [=](ScriptedHost& host) { host.Press(key, flags); }};
    }
    case 5: {
      // Select all, copy, cut and paste.
      const char key = "ACXV"[pick(4)];
      return {Text("key ctrl ", key), [=](ScriptedHost& host) { host.Press(key, pdf::kCtrlKey); }};
    }
    case 6: {
      const bool on = pick(3) > 0;
      // The mask is shifted by 0 to 13 places to choose what is set, while the values are all
      // filled in whatever it is. Values within braces are worked out in their order, unlike the
      // arguments of a function, so a seed gives the same format with every compiler.
      const CJXQPDF_SectionTextFormat format{.mask = pdf::text_format::kFontSize << pick(14),
                                             .font_size = 8.0f + pick(9),
                                             .char_space = 0.5f * pick(3),
                                             .line_spacing = 1 + 0.5f * pick(3),
                                             .horz_scale = 80.0f + 10 * pick(4),
                                             .color = 0xFF,
                                             .script_kind = static_cast<int>(pick(3)),
                                             .bold = on,
                                             .italic = on,
                                             .underline = on,
                                             .strike_out = on,
                                             .indent_mode = static_cast<int>(pick(6)),
                                             .left_indent = 12.0f * pick(3),
                                             .first_line_indent = 1.0f * pick(3),
                                             .alignment = static_cast<int>(pick(4)),
                                             .highlight_color = 0xFFFF00,
                                             .highlighted = on};
      return {Text("format ", format.mask, " size ", format.font_size, " alignment ", format.alignment),
              [=](ScriptedHost& host) { host.SetTextFormat(format); }};
    }
    case 7:
      if (pick(2)) return {"undo", [](ScriptedHost& host) { host.Undo(); }};
      return {"redo", [](ScriptedHost& host) { host.Redo(); }};
    default:
      return {"commit", [](ScriptedHost& host) { host.Commit(); }};
  }
}

// Takes the kind of page from the digits of the seed, so that 16 seeds in a row go through all
// combinations. Seed 13 is odd and means the text tool; 13 / 2 = 6 is even and means the plain
// text; 13 / 4 = 3 means a turn of 270 degrees.
struct RandomPage {
  explicit RandomPage(unsigned seed)
      : in_content(seed % 2 == 0), has_stretched_text(seed / 2 % 2 == 1), rotate(seed / 4 % 4 * 90) {}
  bool in_content;  // edited with which of the two tools
  bool has_stretched_text;
  int rotate;
};

// Begins with a blank, as it is put right behind the two lines. It has a ground under words, a
// raised digit, two lines that run upwards and gaps without blanks.
constexpr char kPlainText[] =
    " 1 1 0 rg 50 396 60 12 re f 0 g BT /F 12 Tf 50 400 Td (Marked words) Tj /F 7 Tf 5 Ts (2) Tj ET"
    " BT /F 14 Tf 0 1 -1 0 300 200 Tm (Uphill) Tj 0 -16 Td (and down) Tj ET"
    " BT /F 9 Tf 50 300 Td [(No)-400(blanks)] TJ 0 -11 Td (but lines) Tj ET";
// The half-size text has its real start at 0.5 * 560 = 280 and 0.5 * 400 = 200, so it lies on the
// red square. The single "i" stands close below a leaning line.
constexpr char kStretchedText[] =
    "BT /F 12 Tf 1 Tc 3 Tw 80 Tz 50 500 Td (Over the hills and far away the) Tj 0 -14 Td 4.1 Tw "
    "(zebus graze in the sun al-) Tj 0 -14 Td 4 Tw (ways, and go home at night.) Tj ET "
    "0 0 1 rg BT 100 Tz 0 Tc 0 Tw /F 12 Tf 50 400 Td (1. First item) Tj 0 -14 Td (2. Second item) Tj ET "
    "1 0 0 rg 280 190 50 50 re f 0 g q .5 0 0 .5 0 0 cm BT /F 1 Tf 24 0 0 24 560 400 Tm (Half size) Tj ET Q "
    "BT /F 12 Tf .98 .17 -.17 .98 50 300 Tm (Leaning words) Tj ET BT /F 12 Tf 50 285 Td (i) Tj ET";

// Does them all, takes them back, does them again and takes them back. Returns what differs, if anything
// does.
std::string FaultOf(const std::vector<RandomEdit>& edits, const RandomPage& kind) {
  const bool in_content = kind.in_content;
  const std::string content = kind.has_stretched_text ? kStretchedText : std::string(kTwoLines) + kPlainText;
  const test::TestDocument document(PageOfText(content, "", kind.rotate).bytes);
  const std::string before = ContentOf(*document);
  {
    ScriptedHost host(*document);
    CPDFSDK_ViewPage& view = host.OpenPage(0);
    CJXQPDF_Page& page = *view.PageViewGetPDFPage();
    // The content is parsed before the first stream is taken from the page's objects, which would
    // otherwise not be there yet.
    page.ParseContent();
    if (in_content) {
      host::SetContentEditing(host, true);
      FormFillEnvGetEditManager(host.GetEnvironment()).OpenPage(view);
    } else {
      host.ChooseTextTool();
    }
    // Ends the open editing, so that what was typed last counts as a step too. In content editing
    // the focus has to be dropped as well.
    const auto leave = [&] {
      host.Commit();
      if (in_content) FormFillEnvGetEditManager(host.GetEnvironment()).DropFocus(&view, /*keep_hover=*/false);
    };
    // Makes the stream from the objects in memory, without writing it into the document.
    const auto content_now = [&] { return CJXQPDF_ContentGenerator(&page).GetContentText(); };
    const std::string first = content_now();
    // The steps may include undoing, so the loop after them does again whatever is left. `edited`
    // is then the state with nothing more to redo.
    for (const RandomEdit& edit : edits) edit.run(host);
    while (host.Redo()) continue;
    leave();
    const std::vector<ShownGlyph> edited = GlyphsOf(page);
    while (host.Undo()) continue;
    while (host.Redo()) continue;
    leave();
    std::vector<ShownGlyph> again = GlyphsOf(page);
    // With equal counts, finding a partner for each glyph of one list is enough to show that the
    // lists match.
    if (again.size() != edited.size())
      return Text(again.size(), " letters instead of ", edited.size(), " when done again");
    for (const ShownGlyph& glyph : edited) {
      // Looks for the same letter within 0.1 of its place, in any order, since redoing may draw
      // the objects in another one.
      const auto found = std::ranges::find_if(again, [&](const ShownGlyph& other) {
        return other.letter == glyph.letter &&
               std::hypot(other.at.x - glyph.at.x, other.at.y - glyph.at.y) < 0.1f;
      });
      if (found == again.end())
        return Text("no ", char(glyph.letter), " at ", glyph.at.x, " ", glyph.at.y, " when done again");
      // A glyph serves as partner once only, so two equal letters at one spot need two partners.
      again.erase(found);
    }
    while (host.Undo()) continue;
    leave();
    if (content_now() != first) return "not taken back: " + content_now() + "\ninstead of\n" + first;
  }
  // Looked at after the host has gone, when the document has what was written on leaving. For
  // content editing the stream in the document is not compared, only the one made from the objects
  // above.
  return in_content || ContentOf(*document) == before ? "" : "written although all was taken back";
}

TEST(TextTool, TextsThatWerePastedTogetherComeBack) {
  const auto mark = [](CJXQ_PointF at) {
    return RandomEdit{"mark", [=](ScriptedHost& host) { host.Click(0, at, pdf::kCtrlKey); }};
  };
  const auto press = [](char key) {
    return RandomEdit{"key", [=](ScriptedHost& host) { host.Press(key, pdf::kCtrlKey); }};
  };
  // Marks a word of the first line and the second of the lines that run upwards, cuts and pastes
  // both, then copies and pastes the result. Seed 0 means content editing on the plain page, not
  // turned.
  EXPECT_EQ(FaultOf({mark({60, 502}), mark({314, 229}), press('X'), press('V'), press('C'), press('V')},
                    RandomPage(/*seed=*/0)),
            "");
}

TEST(TextTool, AnyEditsCanBeTakenBackAndDoneAgain) {
  for (const unsigned seed : test::RandomSeeds("RANDOM_TEXTS", 20)) {
    const RandomPage page(seed);
    std::mt19937 random(seed);
    std::vector<RandomEdit> edits;
    // Drawn in one go from the seed of the page, so the seed alone is enough to get the same page
    // and steps.
    for (int i = 0; i < 40; ++i) edits.push_back(MakeRandomEdit(random));
    if (FaultOf(edits, page).empty()) continue;
    // Only those that the fault needs are of interest.
    for (size_t i = edits.size(); i-- > 0;) {
      // Tries the list without one step and keeps the shorter one if it still fails. Going from
      // the end keeps the indexes of the steps that are yet to be tried valid.
      std::vector<RandomEdit> fewer = edits;
      fewer.erase(fewer.begin() + static_cast<ptrdiff_t>(i));
      if (!FaultOf(fewer, page).empty()) edits = std::move(fewer);
    }
    std::string list;
    for (const RandomEdit& edit : edits) list += edit.name + "; ";
    // Plays the shortened list once more, as its fault may read differently from the first one.
    ADD_FAILURE() << "seed " << seed << ": " << list << FaultOf(edits, page);
  }
}

TEST(TextTool, RewrittenTextKeepsItsLayerAndItsGround) {
  // Both rows are in one layer, each with a ground of its own that is drawn right before its text.
  // The grounds meet at y 490, with the texts at 495 and 475.
  const PageOfText page(
      "/OC /L BDC 1 0 0 rg 40 490 200 20 re f 0 g BT /F 12 Tf 50 495 Td (First row) Tj ET "
      "1 1 0 rg 40 470 200 20 re f 0 g BT /F 12 Tf 50 475 Td (Second row) Tj ET EMC",
      "/Properties<</L<</Type/OCG/Name(L)>>>>");
  test::TestDocument document(page.bytes);
  { host::ScriptedHost(*document).RewriteText(0); }
  const ReopenedPage after(*document);
  const auto& objects = after.page.GetObjects();
  for (size_t i = 0; i < objects.size(); ++i) {
    EXPECT_TRUE(objects[i]->content_marks.HasMark("OC"));
    // No path that is drawn after a text may overlap it. If both rows became one text in front of
    // the second ground, that ground would hide the second row.
    for (size_t above = i + 1; objects[i]->IsText() && above < objects.size(); ++above)
      EXPECT_FALSE(objects[above]->IsPath() &&
                   objects[above]->GetPaintedBox().Overlaps(objects[i]->GetPaintedBox()));
  }
  EXPECT_EQ(after.Text(), u"FirstrowSecondrow");
}

// Capitals are Latin letters, small ones Hebrew. `brackets` says what "(" and ")" are called.
std::string PageOfBothDirections(const std::string& content, const std::string& brackets) {
  // `brackets` has to give exactly two entries, since with the blank they make up the three that
  // the table announces. The small letters from "a" on are mapped to the Hebrew ones from U+05D0
  // on.
  test::PdfBuilder pdf;
  const std::string meaning = pdf.AddStream(
      "",
      "1 begincodespacerange<00><FF>endcodespacerange 2 beginbfrange<41><5A><0041><61><7A><05D0>"
      "endbfrange 3 beginbfchar<20><0020>" +
          brackets + "endbfchar");
  const std::string font = pdf.Add(
      "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode " + meaning + ">>");
  pdf.AddPage("BT /F 12 Tf 50 500 Td (" + content + ") Tj ET", "/Resources<</Font<</F " + font + ">>>>");
  return pdf.Build();
}

// Documents with right-to-left text may call the glyph of "(" the other bracket.
TEST(TextTool, TypedBracketsAreReadAsTheyLookWhateverTheirFontCallsThem) {
  // Here the font's table names each bracket as the other one.
  const test::TestDocument document(PageOfBothDirections("ZEBU", "<28><0029><29><0028>"));
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    // With Helvetica's widths the word ends at about 82, so this click puts the caret behind it.
    host.Click(0, {84, 503});
    host.Type(u" (RHO)");
    host.Commit();
  }
  // Collects the codes, which decide what is drawn; the letters would come from the swapped table.
  std::string codes;
  const ReopenedPage reopened(*document);
  for (const auto& object : reopened.page.GetObjects())
    for (const pdf::TextItem& item : object->AsText()->GetItems())
      if (!item.IsKerning()) codes += static_cast<char>(item.code);
  EXPECT_EQ(codes, "ZEBU (RHO)");
  // Searching also has to take the brackets as they look.
  EXPECT_EQ(ScriptedHost(*document).FindText(0, {.text = u"ZEBU (RHO)"}).size(), 1u);
}

// The Latin word in brackets then belongs to the new one, and runs to the right with it.
TEST(TextTool, BracketsTurnRoundWhenTheWordBesideThemRunsTheOtherWay) {
  const test::TestDocument document(PageOfBothDirections("cde \\(API\\) fghi jklm", "<28><0028><29><0029>"));
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    // By Helvetica's widths "fghi" reaches from about 103 to 123, so the double-click selects this
    // Hebrew word next to the brackets.
    host.Click(0, {118, 503}, 0, 2);
    host.Type(u"ZEBU");
    host.Commit();
  }
  std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
  // The order in the stream need not be the one on the page, so the glyphs are sorted from left to
  // right first.
  std::ranges::sort(glyphs, {}, [](const ShownGlyph& glyph) { return glyph.at.x; });
  // Takes the Latin letters and brackets alone; Hebrew ones and blanks are left out.
  std::u16string shown;
  for (const ShownGlyph& glyph : glyphs)
    if (glyph.letter < 0x80 && glyph.letter != u' ') shown += static_cast<char16_t>(glyph.letter);
  EXPECT_EQ(shown, u"ZEBU(API)");
}

TEST(TextTool, RewrittenMarksStayWithTheirLetters) {
  // Code 1 is a letter, 2 a mark without width. Marks that are raised or coloured are text objects of their
  // own; one of them stands for another mark than its font says.
  test::PdfBuilder pdf;
  const std::string meaning = pdf.AddStream(
      "",
      "1 begincodespacerange<00><FF>endcodespacerange 3 beginbfchar<01><0915><02><0947><03><0020>endbfchar");
  const std::string font = pdf.Add(
      "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 1/LastChar 3/Widths[600 0 300]/ToUnicode " +
      meaning + "/Encoding<</Differences[1/a/acute/space]>>>>");
  pdf.AddPage(
      "BT /F 12 Tf 50 500 Td <0101> Tj 3 Ts [-40<02>] TJ 0 Ts <0301> Tj 1 0 0 rg <02> Tj 0 g <01> Tj "
      "/Span<</ActualText<FEFF0948>>>BDC <02> Tj EMC <01> Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  const test::TestDocument document(pdf.Build());
  {
    ScriptedHost host(*document);
    host.RewriteText(0);
    host.Commit();
    host.ClosePage(0);
  }
  // The codes 1 to 3 stand in the stream as single bytes, so the glyphs can be read off in drawing
  // order.
  std::string codes;
  const std::string content = ContentOf(*document);
  for (const char c : content) {
    if (c == '\1' || c == '\2' || c == '\3') codes += static_cast<char>('0' + c);
  }
  // The order in which the page shows them: 1 1, the raised 2, 3 1, the red 2, 1, the 2 with its
  // own text, and 1.
  EXPECT_EQ(codes, "112312121") << content;
  // The first and the last place are the same, so the replacement text was not written for several
  // pieces.
  EXPECT_EQ(content.find("ActualText"), content.rfind("ActualText"));
  EXPECT_LT(content.find("BT", content.find("rg\n")), content.find("ActualText"));
}

// Some producers widen the letter spacing of "ac" instead of writing "a c".
TEST(TextTool, SpacesBetweenWordsAreCopiedAsBlanks) {
  // At size 12 the 333 takes back 4 units, which is what 4 Tc adds after a letter. So "a" and "c"
  // are 4 apart while the next string joins the "c". In the spaced-out words all gaps are 3.6, and
  // only the one of 10.8 is a blank.
  const std::pair<std::string, std::u16string_view> cases[] = {
      {"(Tones of ) Tj 4 Tc [(ac)333] TJ 0 Tc (larinet) Tj", u"Tones of a clarinet"},
      {"(Tone) Tj 4 Tc [(so)333(fac)333] TJ 0 Tc (larinet) Tj", u"Tones of a clarinet"},
      {"[(T)-300(o)-300(n)-300(e)-300(s)-900(o)-300(f)]TJ", u"Tones of"},
      {"[(T)-300(o)-300(n)-300(e)-300(s)]TJ", u"Tones"},
      // An accent is narrower than its letter, and is drawn before or behind it.
      {"(Ru) Tj 18.34 0 Td (\\230) Tj -3 0 Td (me) Tj", u"Ru\u02DCme"},
      {"(Rum) Tj 18.34 0 Td (\\230) Tj 7 0 Td (e) Tj", u"Rum\u02DCe"},
  };
  for (const auto& [text, copied] : cases) {
    SCOPED_TRACE(text);
    const test::TestDocument document(PageOfText("BT /F 12 Tf 50 500 Td " + text + " ET").bytes);
    ScriptedHost host(*document);
    host.ChooseTextTool();
    // Puts the caret into the text first, so that selecting all has a text to work on.
    host.Click(0, {54, 503});
    host.Press('A', pdf::kCtrlKey);
    host.Press('C', pdf::kCtrlKey);
    EXPECT_EQ(host.clipboard, copied);
  }
}

TEST(TextTool, WhatIsTypedOverAListDoesNotTakeTheColourOfItsNumbers) {
  // Each row has a blue square with a white number on it and a black word beside it, with rows at
  // 500, 480 and 460.
  std::string rows;
  for (int i = 0; i < 3; ++i) {
    const std::string y = std::to_string(500 - 20 * i);
    rows += "0 0 1 rg 47 " + y + " 12 12 re f BT /F 10 Tf 1 g 50 " + y + " Td (" + std::to_string(i + 1) +
            ") Tj 0 g 16 0 Td (Memory) Tj ET ";
  }
  const test::TestDocument document(PageOfText(rows).bytes);
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {80, 503});
    // Selects the numbers together with the words, so the first selected letter is a white one.
    host.Press('A', pdf::kCtrlKey);
    host.Type(u"Ideas");
    host.Commit();
    host.ClosePage(0);
  }
  const ReopenedPage reopened(*document);
  for (const auto& object : reopened.page.GetObjects()) {
    if (object->IsText() && object->AsText()->GetUnicodeText() == u"Ideas") {
      // Black like the words; in the white of the numbers it would not be seen on the page.
      EXPECT_EQ(object->color_state->fill_color.GetRGB()->AsRgbWord(), 0u);
    }
  }
  // Just the letters of "Ideas" are left: the numbers and the other rows were part of the
  // selection.
  EXPECT_EQ(reopened.Glyphs().size(), 5u);
}

TEST(TextTool, ColumnsAreCopiedOneAfterTheOtherAndTablesByRows) {
  // The letters in the second member are the first ones of the boxes in the expected order. In the
  // first page the right column starts at 432 + 88 = 520, level with the left one, yet "a" and "b"
  // come before "c" and "d". In the second, four short texts in two rows and two columns are read
  // across.
  const std::pair<std::string, std::u16string_view> cases[] = {
      {"50 550 Td (Title over both of the columns) Tj 0 -30 Td (an old farmer had a dog and a) Tj 0 -12 Td "
       "(cat, and both of them slept all) Tj 0 -12 Td (day in the warm hay.) Tj 0 -40 Td "
       "(but in the night they went to the) Tj 0 -12 Td (river, where the mice always had) Tj 0 -12 Td "
       "(a feast.) Tj 170 88 Td (cows do not mind the rain, as) Tj 0 -12 Td (long as there is grass enough) "
       "Tj "
       "0 -12 Td (for all of them.) Tj 0 -40 Td (drivers should wait at the gate) Tj 0 -12 Td "
       "(until the last of them has gone) Tj 0 -12 Td (by.) Tj",
       u"Tabcd"},
      {"50 550 Td (aaaa aaa) Tj 0 -24 Td (bbbb bbb) Tj 100 24 Td (cccc ccc) Tj 0 -24 Td (dddd ddd) Tj",
       u"acbd"},
  };
  for (const auto& [content, order] : cases) {
    const test::TestDocument document(PageOfText("BT /F 10 Tf " + content + " ET").bytes);
    ScriptedHost host(*document);
    host.ChooseTextTool();
    // An empty place, so no single text has the caret and selecting all takes those of the whole
    // page.
    host.Click(0, {300, 100});
    host.Press('A', pdf::kCtrlKey);
    host.Press('C', pdf::kCtrlKey);
    std::u16string firsts;  // of each box
    // Goes from one line break to the next and steps over its two characters. The check of the
    // size inside is for a break at the very end.
    for (size_t at = 0; at < host.clipboard.size(); at = host.clipboard.find(u"\r\n", at)) {
      if (at > 0) at += 2;
      if (at < host.clipboard.size()) firsts += host.clipboard[at];
    }
    EXPECT_EQ(firsts, order) << Utf16ToUtf8String(host.clipboard);
  }
}

TEST(TextTool, CopiedBlocksKeepTheirLines) {
  // Two list items with bullets at 50 and lines from 68 on, all on baselines from 500 down to 436.
  const test::TestDocument document(PageOfText("BT /F 12 Tf 50 500 Td (\\225) Tj 18 0 Td (Over the hills and "
                                               "far away the) Tj 0 -14 Td (zebus graze "
                                               "in the sun all) Tj 0 -14 Td (day.) Tj -18 -22 Td (\\225) Tj "
                                               "18 0 Td (The gnus come from behind the) "
                                               "Tj 0 -14 Td (hills at night.) Tj ET")
                                        .bytes);
  {
    ScriptedHost host(*document);
    host::SetContentEditing(host, true);
    host.Click(0, {100, 503});
    host.Press('A', pdf::kCtrlKey);
    host.Press('C', pdf::kCtrlKey);
    // Lets go of the copied texts before the click at the empty place where they are to be pasted.
    host.Press(pdf::key::kEscape);
    host.Click(0, {70, 300});
    host.Press('V', pdf::kCtrlKey);
    host.Commit();
    host.ClosePage(0);
  }
  std::vector<ShownGlyph> glyphs = ReopenedPage(*document).Glyphs();
  // The originals lie above 400 and the copies below. The stable partition keeps the drawing order
  // within both, so equal indexes mean the same letter.
  const auto copies =
      std::ranges::stable_partition(glyphs, [](const ShownGlyph& glyph) { return glyph.at.y > 400; });
  // Holds if there are as many copies as originals.
  ASSERT_EQ(std::ssize(glyphs), 2 * std::ssize(copies));
  // The offset of the first letter has to be that of all others, so the lines keep their ends and
  // distances.
  const CJXQ_PointF way = copies[0].at - glyphs[0].at;
  for (std::ptrdiff_t i = 0; i < std::ssize(copies); ++i) {
    EXPECT_EQ(copies[i].letter, glyphs[i].letter);
    EXPECT_NEAR(copies[i].at.x - glyphs[i].at.x, way.x, 0.1) << i;
    EXPECT_NEAR(copies[i].at.y - glyphs[i].at.y, way.y, 0.1) << i;
  }
}

TEST(TextTool, TextIsPastedOnThePageThatWasClicked) {
  test::PdfBuilder pdf;
  // The note is on the first page and takes the focus there, while the paste is meant for the
  // second.
  pdf.AddPage("", "/Annots[<</Subtype/FreeText/Rect[50 100 150 140]/Contents(Gnu)>>]");
  pdf.AddPage("");
  for (const bool edits_content : {false, true}) {
    const test::TestDocument document(pdf.Build());
    ScriptedHost host(*document);
    host.Click(0, {60, 132});  // the note keeps the focus
    edits_content ? host::SetContentEditing(host, true) : host.ChooseTextTool();
    host.Click(1, {50, 100});
    host.clipboard = u"Zebu";
    host.Press('V', pdf::kCtrlKey);
    host.Commit();
    for (const int page : {0, 1}) host.ClosePage(page);
    // Loads the second page anew from the document, which gives what was written and not what an
    // editor holds.
    CJXQPDF_Page page;
    page.Load(&*document, document->GetPage(1));
    page.ParseContent();
    // All four letters of the pasted word have come onto the page that was clicked last.
    EXPECT_EQ(GlyphsOf(page).size(), 4) << edits_content;
  }
}

TEST(TextTool, TellsThatTheWordsOfAScanCannotBeEdited) {
  // Text mode 3 draws nothing; scans use it to lay the recognised words over the picture.
  const test::TestDocument document(PageOfText("BT /F 12 Tf 3 Tr 50 500 Td (Zebu) Tj ET").bytes);
  int refusals = 0;
  ScriptedHost host(*document, [&](const host::HostCall& call) { refusals += call.what == "edit refused"; });
  host.ChooseTextTool();
  // Far from the words, so there is nothing to refuse yet.
  host.Click(0, {60, 300});
  EXPECT_EQ(refusals, 0);
  host.Click(0, {60, 503});
  EXPECT_EQ(refusals, 1);
}

TEST(TextTool, NothingIsTypedIntoHiddenLayers) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string layer = pdf.Add("<</Type/OCG/Name(L)>>");
  // The first text belongs to a layer that the catalog switches off, the second to none.
  pdf.AddPage("/OC /L BDC BT /F 12 Tf 50 150 Td (Hidden words) Tj ET EMC BT /F 12 Tf 50 50 Td (Shown) Tj ET",
              "/Resources<</Font<</F " + font + ">>/Properties<</L " + layer + ">>>>");
  pdf.AddToCatalog("/OCProperties<</OCGs[" + layer + "]/D<</OFF[" + layer + "]>>>>");
  for (const bool edits_content : {false, true}) {
    const test::TestDocument document(pdf.Build());
    {
      ScriptedHost host(*document);
      edits_content ? host::SetContentEditing(host, true) : host.ChooseTextTool();
      // Right on the hidden words. The check at the end covers the whole stream, so the typed word
      // may not land in the shown text either.
      host.Click(0, {80, 153});
      host.Type(u"Zebu");
      host.Commit();
      host.ClosePage(0);
    }
    EXPECT_EQ(ContentOf(*document).find("Zebu"), std::string::npos) << edits_content;
  }
}

TEST(TextTool, RewritingShowsNothingThatWasCutOff) {
  // The clip ends at y 400 and the words stand at 500, so nothing of them is seen.
  const test::TestDocument document(
      PageOfText("q 0 0 400 400 re W n BT /F 12 Tf 50 500 Td (hidden words) Tj ET Q").bytes);
  {
    ScriptedHost host(*document);
    host.RewriteText(0);
    host.Commit();
    host.ClosePage(0);
  }
  const ReopenedPage page(*document);
  // The words must still be there, and each object has to keep a clip that does not reach it.
  ASSERT_EQ(page.Text(), u"hiddenwords");
  for (const auto& object : page.page.GetObjects()) {
    ASSERT_FALSE(object->clip_path.IsNull());
    EXPECT_FALSE(object->clip_path.GetClipBox().Overlaps(object->GetPaintedBox()));
  }
}

}  // namespace
