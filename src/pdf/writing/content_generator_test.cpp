/*
 * Checks content writing by round trips: a test builds a small PDF page, often edits its objects,
 * has the content written, and compares the text, the objects read back or the rendered pixels.
 * Regenerate ties writing and reading together, and where a test calls it twice and expects equal
 * text, it shows that a page's content stops changing after the first pass. RichPage supplies
 * pages that need many kinds of resources, while other tests build just the objects they need.
 * Pixels are judged with probes on our own rendering, and in one test by pdftoppm, which must be
 * installed. The last tests cover resource names, object factories, watermark forms and form
 * boxes.
 */
#include "pdf/writing/content_generator.h"

#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

#include "base/number_text.h"
#include "host/file_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/content_text.h"
#include "pdf/writing/page_object_factories.h"
#include "testing/files.h"
#include "testing/test_rendering.h"

namespace {

using Generator = CJXQPDF_ContentGenerator;
using test::Render;
using test::Shows;
using test::TestContent;
using testing::HasSubstr;

// Copies the text into a string, so that a test can keep it and compare it with what a later
// generation writes.
std::string DataOf(const CJXQPDF_Stream* stream) {
  return std::string(CJXQPDF_StreamReader(stream).GetText());
}

// Returns the text of the new "Contents" after the page has been read back from it. Passing the
// result through a second time should give the same text.
std::string Regenerate(CJXQPDF_Page& page) {
  EXPECT_TRUE(Generator(&page).GenerateContent());
  // Without this the page would still hold the edited objects, and probes would show the edits
  // even if they had not been written.
  page.ParseContent({}, /*reparse=*/true);
  return DataOf(page.GetDict()->GetStreamFor("Contents"));
}

// A page with one resource of every kind.
TestContent RichPage(std::string_view content) {
  // The functions, pattern, mask, form and palette come first, because the resource dictionary at
  // the end refers to them by the references that the builder returns.
  test::PdfBuilder pdf;
  const std::string ramp = pdf.Add(
      "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 90 0]/Function"
      "<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 1 1]>>>>");
  // PaintType 2 makes the tile colourless: it takes its colour from the operands of scn, which is
  // why the resources also need the colour space /U with DeviceRGB under /Pattern.
  const std::string tile = pdf.AddStream(
      "/PatternType 1/PaintType 2/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<>>", "0 0 4 6 re f");
  // A luminosity mask lets paint through where its group is light. Here that is only the white
  // rectangle from (10, 10) to (30, 40).
  const std::string mask = pdf.AddStream(
      "/Subtype/Form/BBox[0 0 50 50]/Group<</S/Transparency/CS/DeviceGray>>", "1 g 10 10 20 30 re f");
  // The form selects no font for its text and sets no colour, so both come from the page that
  // draws it. Its name in the resources holds characters that a PDF name can only carry as #
  // escapes, so it also tests that names are escaped again.
  const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 60 60]/Matrix[0 1.5 -1.5 0 90 0]",
                                         "5 5 30 30 re B BT 5 40 Td (in) Tj ET");
  const std::string palette = pdf.Add("[/Indexed/DeviceRGB 1<FF0000 0000FF>]");
  return TestContent(content,
                     "/Shading<</S " + ramp + ">>/Pattern<</T " + tile + "/P<</PatternType 2/Shading " +
                         ramp + ">>>>/XObject<</a#20#28b#29#2FQ#23 " + form + ">>/ColorSpace<</I#5B " +
                         palette +
                         "/U[/Pattern/DeviceRGB]>>/Properties<</L<</A 1>>>>/ExtGState<</Half<</ca .5/CA .5>>"
                         "/Wide<</LW 9/D[[4]0]>>/Mul<</BM/Multiply>>/Mask<</SMask<</S/Luminosity/G " +
                         mask + ">>>>>>",
                     pdf);
}

// Three decimals are the rule here, as in 0.500, but 0.00012345 keeps more because rounding would
// destroy it. What is too small to matter or not finite becomes 0, since PDF has no exponents,
// infinities or NaN.
TEST(ContentText, NumbersReadBackAsTheyWere) {
  const std::pair<float, const char*> cases[] = {
      {1, "1"},       {0.5f, "0.500"}, {-2.25f, "-2.250"}, {0.00012345f, "0.00012345"},
      {-1e-20f, "0"}, {NAN, "0"},      {INFINITY, "0"},    {3e9f, "3000000000.0"},
  };
  for (const auto& [value, text] : cases) EXPECT_EQ(pdf::ContentText().WriteNumber(value, 3).text(), text);
  // Steps of 1.73 percent cover thirteen powers of ten in about 1,750 values. The comparison is
  // exact: the text must lead back to the very same float.
  for (float value = 0.001f; value < 1e10f; value *= 1.0173f) {
    ASSERT_EQ(ParseNumber(pdf::ContentText().WriteNumber(value, 3).text()).real, value);
  }
}

TEST(ContentGenerator, WritesEachObjectAgainstTheInitialState) {
  // The b* operator closes the path first, so the expected text has the line back to 0 0 and h
  // before B*. Text mode 7 only adds to the clip, and as Q follows before anything is painted, the
  // text is written as invisible, with mode 3.
  const std::pair<const char*, const char*> cases[] = {
      {"0 0 100 50 re f", "q\n0 g\n0 G\n1 0 0 1 0 0 cm\n0 0 100 50 re\nf\nQ\n"},
      {"2 w 1 J [3 2] 1.5 d 0 0 m 10 20.5 l 1 2 3 4 0 0 c b*",
       "2 w\n1 J\n[3 2] 1.5 d\n1 0 0 1 0 0 cm\n0 0 m\n10 20.5000 l\n1 2 3 4 0 0 c\n0 0 l\nh\nB*\n"},
      {"BT /F 12 Tf 50 Tz 2 Ts 7 8 Td [(A) -250 (\\(\\r)] TJ ET",
       "BT\n/F 12.00 Tf\n50 Tz\n2 Ts\n1 0 0 1 7 8  Tm\n0 g\n0 G\n[(A)-250(\\(\\r)] TJ\nET\n"},
      {"q BT /F 12 Tf 7 Tr (clips nothing) Tj ET Q",
       "3 Tr\n1 0 0 1 0 0  Tm\n0 g\n0 G\n[(clips nothing)] TJ\n"},
      {"/a#20Q BMC 0 0 1 1 re f EMC", "/a#20Q BMC\nq\n"},
  };
  for (const auto& [content, written] : cases) {
    // Only a part is compared, as other operators may surround it. The temporary page lives until
    // the end of the whole statement, so the generator's pointer to it stays valid.
    EXPECT_THAT(Generator(&*TestContent(content)).GetContentText(), HasSubstr(written));
  }
}

TEST(ContentGenerator, PagesLookTheSameToPopplerAndSettleAtOnce) {
  // Each case holds state that is easily lost. Patterns ignore the later cm, a soft mask keeps the
  // matrix that was current at its gs, and 1 w after /Wide gs must win over the dictionary's LW 9.
  // Under a scale of 10000 a width of .0004 is 4 units on the page, so rounding it to three
  // decimals would erase it.
  std::vector<std::string> cases = {
      "/Pattern cs /P scn 2 0 0 2 5 5 cm 0 0 40 40 re f /U cs 0 1 0 /T scn 40 40 40 40 re f",
      "3 0 0 3 9 9 cm /Mask gs .7 .1 0 .7 3 3 cm /Half gs 0 0 90 90 re f",
      "/Half gs /Mul gs /Wide gs 1 w [] 0 d 1 0 0 rg 9 9 70 70 re B 0 1 0 rg 40 40 70 70 re B",
      "q 9 9 m 90 20 l 40 90 l W n 1 1 0 1 0 0 cm /S sh Q",
      "q 50 0 0 50 9 9 cm BI /W 2/H 1/BPC 8/CS/I#5B/F/AHx ID 0001> EI Q "
      "0 1 0 rg 50 0 0 50 90 9 cm BI /W 2/H 1/IM true/F/AHx ID 40> EI",
      "/Half gs 4 w /M 9 Tf 1 0 0 rg /a#20#28b#29#2FQ#23 Do 1 0 0 1 90 90 cm 0 0 1 rg /a#20#28b#29#2FQ#23 Do",
      "10000 0 0 10000 0 0 cm .0004 w [.001] 0 d .001 .001 m .019 .01 l S",
      "BT /F 1 Tf -.0004 Tc 30 0 0 30 9 9 Tm (a long line of it) Tj /M -1 Tf 6 4 Td (back) Tj ET",
  };
  for (int mode = 0; mode < 8; ++mode) {
    // Covers text modes 0 to 7. From 4 on, the letters of the whole text block become a clip at
    // ET, so the blue bar and the last text show only inside AB and CD, while in modes 0 to 3 they
    // show in full.
    cases.push_back("1.5 .3 -.3 1.5 0 0 cm 1 0 0 RG BT /F 40 Tf 80 Tz 5 Ts 2 Tc " + std::to_string(mode) +
                    " Tr 20 20 Td (AB) Tj 0 40 Td (CD) Tj ET 0 0 1 rg 0 30 99 9 re f "
                    "BT 0 Tr 0 Tc 0 Ts 100 Tz 22 66 Td (mm) Tj ET");
  }
  const test::ScratchFolder folder;
  // At 72 dpi one pixel is one page unit. Without an output name pdftoppm writes the picture to
  // standard output, and 2>&1 mixes its complaints in, so that they count as differences too. Each
  // call overwrites the same file.
  const auto picture = [&](const TestContent& page) {
    EXPECT_TRUE(host::SaveDocument(page.document(), folder.Path("a.pdf")));
    return test::RunCommand("pdftoppm -r 72 " + folder.Path("a.pdf") + " 2>&1").output;
  };
  // Guards against cases that draw nothing, which would look the same before and after without
  // proving anything.
  const std::string blank = picture(RichPage(""));
  for (const std::string& content : cases) {
    SCOPED_TRACE(content);
    const TestContent page = RichPage(content);
    const std::string before = picture(page);
    ASSERT_NE(before, blank);
    const std::string written = Regenerate(*page);
    const std::string after = picture(page);
    // Must hold before the loop below, which reads both pictures by the same index.
    ASSERT_EQ(after.size(), before.size()) << written;
    int differing = 0;
    for (size_t i = 0; i < before.size(); ++i) differing += before[i] != after[i];
    // Three bytes make a pixel, so fewer than ten pixels may change in all channels. That leaves
    // room for rounding at edges, but not for a lost object.
    EXPECT_LT(differing, 30) << written;
    EXPECT_EQ(Regenerate(*page), written);
  }
}

// Letters and rules on the edges of pixels jump for less than single precision tells.
TEST(ContentGenerator, NobodyMovesWhatWasOnlyWrittenAnew) {
  // In the first case the two T* go down by 14.1 each: 768 - 2 x 14.1 = 739.8.
  const std::pair<const char*, const char*> cases[] = {
      {"BT /F 8 Tf 14.1 TL 9 768 Td T* T* (A) Tj ET", "1 0 0 1 9 739.800000  Tm"},
      {"9 768 200 1 re f", "9 768 200 1 re"},
      {"BI /W 2/H 1/BPC 8/CS/I#5B/F/AHx ID 0001> EI", "Do"}};
  for (const auto& [content, written] : cases) {
    const TestContent page =
        RichPage(".23999999 0 0 .23999999 0 0 cm 4.166667 0 0 4.166667 0 0 cm " + std::string(content));
    // .23999999 x 4.166667 is 1.0000000383. Floats near 1 are about 0.00000012 apart, so single
    // precision would round this to 1; the expected digits show that the matrices are multiplied
    // and written in double precision.
    EXPECT_THAT(Regenerate(*page),
                testing::AllOf(HasSubstr("1.0000000383 0 0 1.0000000383 0 0 cm"), HasSubstr(written)));
  }
}

TEST(ContentGenerator, ObjectsShareAThousandClipsInEachOther) {
  // Each q adds one more clip inside the last. The slanted upper edge, from 190 to 200, keeps the
  // clip from being a plain rectangle. The red fill is also cut to a triangle, which the first Q
  // lifts again, and 500 clips still hold when the blue square is drawn.
  std::string content = "0 1 0 rg ";
  for (int i = 0; i < 1000; ++i) content += "q 0 0 m 200 0 l 200 200 l 0 190 l W n 1 1 9 9 re f ";
  content += "1 0 0 rg 0 0 m 200 0 l 0 200 l h W n 0 0 200 200 re f ";
  for (int i = 0; i < 500; ++i) content += "Q ";
  const TestContent page = RichPage(content + "0 0 1 rg 150 150 9 9 re f");
  // (50, 50) lies in the triangle and is red. (120, 120) lies beyond its slanted side, as 120 +
  // 120 is more than 200, and stays white. (155, 155) is blue only if the triangle no longer clips
  // there.
  const auto expect_picture = [&] {
    const CJXQ_DIBitmap picture = Render(*page);
    for (const test::Probe probe :
         {test::Probe{50, 50, 0xFF0000}, {120, 120, 0xFFFFFF}, {155, 155, 0x0000FF}})
      EXPECT_TRUE(Shows(picture, probe));
  };
  expect_picture();
  const std::string written = Regenerate(*page);
  // With clips nested 1 to 1000 deep, repeating them for each object would take about 500,000 clip
  // paths.
  EXPECT_LT(written.size(), 5'000'000);  // 25 million if each repeated them all
  expect_picture();
  EXPECT_EQ(Regenerate(*page), written);
}

TEST(ContentGenerator, MarkedSequencesAreNeitherSplitNorJoined) {
  const std::string box = " 0 0 1 1 re f ";
  // Used twice in a row below. Joined into one sequence, the two would read as a single ff when
  // the text is copied; split, one would read as several.
  const std::string ligature = "/Span<</ActualText(ff)>>BDC" + box + "EMC";
  const TestContent page = RichPage("/OC/L BDC/P<</MCID 0>>BDC/a#20#28b#29#2FQ#23 Do" + ligature + ligature +
                                    box + "EMC EMC" + box);
  std::string outline;
  std::istringstream lines(Regenerate(*page));
  for (std::string line; std::getline(lines, line);) {
    // Keeps only the starts of objects and the borders of sequences, so that the outline does not
    // depend on coordinates or colours.
    if (line == "q" || line.ends_with("BDC") || line == "EMC") outline += line + " ";
  }
  EXPECT_EQ(outline,
            "/OC /L BDC /P <</MCID 0>>BDC q /Span <</ActualText(ff)>>BDC q EMC "
            "/Span <</ActualText(ff)>>BDC q EMC q EMC EMC q ");
}

TEST(ContentGenerator, TheStructureFindsAllItsSequencesWhenObjectsHaveGone) {
  test::PdfBuilder pdf;
  // The array under key 4 of the parent tree is indexed by MCID: 0, 1 and 3 lead to an element, 2
  // to null. The page is tied to that key by its StructParents.
  const std::string element = pdf.Add("<</S/P>>");
  pdf.AddToCatalog("/StructTreeRoot<</ParentTree<</Nums[4[" + element + " " + element + " null " + element +
                   "]]>>>>");
  const TestContent page("/P<</MCID 0>>BDC 0 0 1 1 re f EMC /P<</MCID 1>>BDC 0 0 2 2 re f EMC", "", pdf);
  page->GetDict()->SetIntegerFor("StructParents", 4);
  page->RemoveObject(0);
  const std::string written = Regenerate(*page);
  std::vector<int> numbers;
  for (size_t at = 0; (at = written.find("MCID ", at)) != std::string::npos; ++at)
    numbers.push_back(written[at + 5] - '0');
  // MCID 0 lost its object and 3 never had one, yet both must appear, each once, because the
  // structure still counts on them. 2 has no element and must stay away.
  EXPECT_THAT(numbers, testing::UnorderedElementsAre(0, 1, 3)) << written;
  EXPECT_EQ(Regenerate(*page), written);
}

TEST(ContentGenerator, EditsOfTheStateWinOverItsDictionary) {
  const TestContent page = RichPage("0 0 9 9 re f /Half gs 10 0 9 9 re f 20 0 9 9 re f 30 0 9 9 re f");
  // Black at an alpha of 0.25 on white gives 255 x 0.75 = 191, or 0xBF. The next object gets 1
  // although /Half says .5, so it must turn out fully black. The last one is left alone and keeps
  // the .5 of the dictionary, which gives 0x80.
  page[0].general_state.GetModify().fill_alpha = 0.25f;
  page[1].general_state.GetModify().fill_alpha = 1;
  // The object at 20 is expected to be missing from the page afterwards: its probe is white.
  page->RegisterObject(&page[2]);
  Regenerate(*page);
  for (const test::Probe probe :
       {test::Probe{5, 5, 0xBFBFBF}, {15, 5, 0}, {25, 5, 0xFFFFFF}, {35, 5, 0x808080}}) {
    EXPECT_TRUE(Shows(Render(*page), probe));
  }
}

TEST(ContentGenerator, AFormIsWrittenOnlyForUsesWhoseObjectsHaveChanged) {
  test::PdfBuilder pdf;
  const std::string inner =
      pdf.AddStream("/Subtype/Form/BBox[0 0 50 50]/Matrix[2 0 0 2 0 0]", "0 0 5 5 re f");
  const std::string outer = pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]", "/Inner Do");
  // Neither form has resources of its own, so the outer one finds /Inner among those of the page.
  const TestContent page("/G gs /X Do 1 0 0 1 100 0 cm /X Do",
                         "/ExtGState<</G<</ca .5>>>>/XObject<</X " + outer + "/Inner " + inner + ">>", pdf);
  CJXQPDF_FormObject& form = *page.Form(0).form->GetObjectAtIndex(0)->AsForm();
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  EXPECT_EQ(DataOf(form.GetSourceStream()), "0 0 5 5 re f");

  // The shift is in page units. The inner form's matrix doubles everything, so its stream gets
  // half of it, 10 10 cm.
  form.form->GetObjectAtIndex(0)->Transform({1, 0, 0, 1, 20, 20});
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  EXPECT_EQ(DataOf(form.GetSourceStream()), "q\n0 g\n0 G\n1 0 0 1 10 10 cm\n0 0 5 5 re\nf\nQ\n");
  // The second use of the outer form was not edited, so it must still have the old data, although
  // both uses began with the same stream.
  EXPECT_EQ(DataOf(page.Form(1).GetSourceStream()), "/Inner Do");
  Regenerate(*page);
  // The square now covers 20 to 30 on the page in the first use, and still 100 to 110 in the
  // second. Both are half transparent black.
  EXPECT_TRUE(Shows(Render(*page), {25, 25, 0x808080}));
  EXPECT_TRUE(Shows(Render(*page), {105, 5, 0x808080}));
}

// The same stream is described otherwise where it inherits the state that it sets, and the clips of a form
// within it depend on what that shows.
TEST(ContentGenerator, AFormThatNobodyHasChangedStaysAsItIs) {
  test::PdfBuilder pdf;
  const std::string inner = pdf.AddStream("/Subtype/Form/BBox[0 0 50 50]", "10 10 5 5 re f");
  const std::string data = "/G gs 0 0 5 5 re f 5 5 60 60 re W n 8 8 50 50 re W n /Inner Do";
  const std::string outer = pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]", data);
  // The first use starts with the alpha of .5 that the form sets itself, the second with .9. So /G
  // gs changes nothing in one and something in the other, which must not be taken for an edit.
  const TestContent page(
      "/G gs /X Do /H gs /X Do",
      "/ExtGState<</G<</ca .5>>/H<</ca .9>>>>/XObject<</X " + outer + "/Inner " + inner + ">>", pdf);
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  EXPECT_EQ(DataOf(page.Form(0).GetSourceStream()), data);
  EXPECT_EQ(DataOf(page.Form(1).GetSourceStream()), data);
}

// As undo brings them back.
TEST(ContentGenerator, AFormIsWrittenAgainForObjectsThatReturn) {
  test::PdfBuilder pdf;
  const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]", "0 0 5 5 re f 9 9 5 5 re f");
  const TestContent page("/X Do", "/XObject<</X " + form + ">>", pdf);
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  // Taken while the form still has both squares. The next generation writes the form without the
  // first, so putting the clone back only works if its objects are compared with the stream again.
  std::unique_ptr<CJXQPDF_PageObject> old = page.Form(0).Clone();
  page.Form(0).form->RemoveObject(0);
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  EXPECT_FALSE(Shows(Render(*page), {2, 2, 0}));

  page->RemoveObject(0);
  page->AppendObject(std::move(old));
  Regenerate(*page);
  EXPECT_TRUE(Shows(Render(*page), {2, 2, 0}));
}

TEST(ContentGenerator, LongTextsKeepTheirEnd) {
  const std::string text(40'000, 'a');
  const TestContent page("BT /F 9 Tf (" + text + ") Tj [(" + text + ")] TJ ET");
  const std::string written = Generator(&*page).GetContentText();
  // Counting letters leaves the writer free to break the strings into pieces. It works because
  // nothing else written for this page contains an a.
  EXPECT_EQ(std::ranges::count(written, 'a'), 2 * std::ssize(text));
}

TEST(ContentGenerator, RefusesWhatItHasNotSeenWhole) {
  const TestContent page("0 0 9 9 re f", "", {}, {.text_only = true});
  EXPECT_FALSE(Generator(&*page).GenerateContent());
  CJXQPDF_Page unparsed;
  // Loaded but never parsed, so its list of objects is empty while the page is not. Writing that
  // list would wipe the content.
  unparsed.Load(&page.document(), page->GetDict());
  EXPECT_FALSE(Generator(&unparsed).GenerateContent());
  EXPECT_FALSE(Generator(nullptr).GenerateContent());

  test::PdfBuilder pdf;
  // The form has no resources, so its /X is the page's, which is the form itself. The page can be
  // written, but the form's stream must stay as it is.
  const std::string form = pdf.AddStream("/Subtype/Form", "0 0 9 9 re f /X Do");
  const TestContent looping("/X Do", "/XObject<</X " + form + ">>", pdf);
  Regenerate(*looping);
  EXPECT_EQ(DataOf(looping.Form(0).GetSourceStream()), "0 0 9 9 re f /X Do");
}

TEST(ContentGenerator, OldContentsAreDeletedOnlyIfNothingElseCanUseThem) {
  test::PdfBuilder pdf;
  const std::string form = pdf.AddStream("/Subtype/Form", "0 0 9 9 re f");
  const TestContent page("/X Do", "/XObject<</X " + form + ">>", pdf);
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  const uint32_t generated = page->GetDict()->GetStreamFor("Contents")->GetObjNum();
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  EXPECT_FALSE(page.document().GetLoadedObject(generated));

  // Object 3 is the form's stream, which now serves as "Contents" too. Old contents are deleted by
  // default, but this one must survive because the resources still refer to it.
  page->GetDict()->SetReferenceFor("Contents", &page.document(), 3);
  ASSERT_TRUE(Generator(&*page).GenerateContent());
  EXPECT_EQ(page.document().GetLoadedObject(3), page.Form(0).GetSourceStream());
}

TEST(ContentGenerator, ShiftedCharactersArePlacedOneByOne) {
  const TestContent page("BT /M 10 Tf 20 30 Td (abc) Tj ET");
  page.Text(0).SetItemAdjustments({{}, {.offset = {1, 2}}, {}});
  Regenerate(*page);
  // Each letter is 6 wide at this size, so b would start at 26 and gets 1 more, and 2 upwards. The
  // offset must not carry over to c, which stays at 20 + 2 x 6 = 32.
  EXPECT_EQ(page.Text(1).GetPosition(), (CJXQ_PointF{27, 32}));
  EXPECT_EQ(page.Text(2).GetPosition(), (CJXQ_PointF{32, 30}));
}

TEST(ResourceNames, AreFoundMadeAndRemoved) {
  test::PdfBuilder pdf;
  const std::string used = pdf.AddStream("", "");
  const TestContent page("", "/XObject<</JXQX1 " + used + "/JXQX3 " + used + ">>", pdf);
  const CJXQPDF_Object& object = *page.document().GetIndirectObject(3);
  Generator generator(&*page);
  EXPECT_FALSE(generator.EnsureResource(object, "XObject"));
  // Unlike EnsureResource, this enters the object although it has names already. 1 and 3 are
  // taken, so 2 is the first free number.
  EXPECT_EQ(generator.AddResourceFirstFreeName(*page->GetResources(), object, "XObject"), "JXQX2");
  EXPECT_TRUE(generator.RemoveResourceOf(object, "XObject"));
  // JXQX1 is gone. JXQX2 leads to the object as well, but it was entered last, so JXQX3 is met
  // first.
  EXPECT_EQ(Generator::FindResourceName(&*page, "XObject", object), "JXQX3");
  EXPECT_FALSE(generator.RemoveResourceOf(object, "Pattern"));
  EXPECT_TRUE(generator.EnsureResource(object, "Pattern"));
  const std::string name = Generator::FindResourceName(&*page, "Pattern", object);
  EXPECT_THAT(name, testing::StartsWith("JXQP"));
  EXPECT_NE(Generator::RealizeResource(*page, object, "Pattern"), name);
}

TEST(PageObjectFactories, NewObjectsSurviveOnAPageWithoutResources) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  const test::TestDocument document(pdf.Build());
  CJXQPDF_Page page;
  page.Load(document.get(), document->GetPage(0));
  page.ParseContent();

  CJXQ_PathData square;
  square.AppendRect(0, 0, 9, 9);
  page.AppendObject(CreatePathObject(square.points(), 1, {}, {}, 0xFF8000));
  CJXQ_DIBitmap bitmap;
  bitmap.Create(2, 2, DIB_Rgb32);
  bitmap.Clear(0xFF0000FF);
  // One odd pixel makes the turn by 90 degrees visible: the probes expect green in the lower left
  // corner of the box and blue in the upper right.
  bitmap.SetPixel(0, 0, 0xFF00FF00);
  page.AppendObject(CreateImageObjectFromBitmap(*document, bitmap, {10, 110, 20, 70}, 90));
  CJXQPDF_TextObjectSpec spec;
  spec.text = u"中";
  const auto font = GetStockStandardFont("Courier");
  // Courier has no glyph for this character, and a text with nothing left to show gives no object,
  // just as a missing font does. In the next text only that character is dropped, leaving ab.
  EXPECT_FALSE(CreateTextObject(spec, font) || CreateTextObject(spec, nullptr));
  spec.text = u"a中b";
  spec.origins = {{20, 100}};
  spec.font_size = 20;
  spec.color = 0x80FF0000;
  spec.horizontal_scale = 2;
  spec.superscript = true;
  page.AppendObject(CreateTextObject(spec, font));
  Regenerate(page);

  EXPECT_TRUE(Shows(Render(page), {5, 5, 0xFF8000}));
  EXPECT_TRUE(Shows(Render(page), {12, 22, 0x00FF00}));
  EXPECT_TRUE(Shows(Render(page), {108, 68, 0x0000FF}));
  const CJXQPDF_TextObject& text = *page.GetObjectAtIndex(2)->AsText();
  EXPECT_EQ(text.GetUnicodeText(), u"ab");
  EXPECT_EQ(text.GetFontSize(), 10);
  EXPECT_EQ(text.GetTextMatrix().a, 2);
  // A superscript has half the size, 10, and is raised by the font's height at that size. Ascent
  // and descent are in thousandths of the size, so times 10 / 1000 is the division by 100.
  EXPECT_NEAR(text.GetPosition().y, 100 + (font->GetAscent() - font->GetDescent()) / 100.0, 0.001);
  EXPECT_NEAR(text.general_state.GetFillAlpha(), 0.502, 0.001);
}

TEST(WatermarkForm, OnePageGetsItsOwnCopy) {
  // When shared, the page's XObject dictionary is an object of its own, which other pages might
  // use too. Then /W has to stay in it; a direct dictionary belongs to this page, and /W goes.
  for (const bool shared : {false, true}) {
    test::PdfBuilder pdf;
    const std::string image =
        pdf.AddStream("/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", "\x40");
    const std::string form = pdf.AddStream(
        "/Subtype/Form/BBox[0 0 99 99]/Matrix[2 0 0 2 0 0]/PieceInfo<<>>/Resources<</XObject<</I " + image +
            ">>>>",
        "20 0 0 10 0 0 cm /I Do");
    const std::string names = "<</W " + form + ">>";
    const std::string entry = "/XObject " + (shared ? pdf.Add(names) : names);
    const TestContent page("/W Do", entry, pdf);
    const CJXQPDF_Stream* original = page.Form(0).GetSourceStream();

    const auto replacement = Generator(&*page).ReplaceWithWatermarkForm(
        page.Form(0), *page.Form(0).form->GetObjectAtIndex(0)->AsImage());
    ASSERT_TRUE(replacement && replacement->replaced);
    EXPECT_EQ(DataOf(page.Form(0).GetSourceStream()), "q\n20 0 0 10 0 0 cm\n/JXQX1 Do Q\n");
    EXPECT_EQ(page->GetResources()->GetDictFor("XObject")->KeyExist("W"), shared);
    // The image covered 0 to 40 across the page and now covers 100 to 140, so (20, 10) turns white
    // and (120, 10) takes the image's grey, 0x40.
    replacement->image->Transform({1, 0, 0, 1, 100, 0});
    Generator::UpdateFormBBox(*replacement->form);

    Regenerate(*page);
    EXPECT_TRUE(page[0].IsWatermarkArtifact());
    EXPECT_TRUE(Shows(Render(*page), {120, 10, 0x404040}));
    EXPECT_TRUE(Shows(Render(*page), {20, 10, 0xFFFFFF}));
    // The shared stream must not change, or the edit would show on every page that uses the
    // watermark.
    EXPECT_EQ(DataOf(original), "20 0 0 10 0 0 cm /I Do");
  }
}

TEST(ContentGenerator, AFormsBoxFollowsItsObjects) {
  test::PdfBuilder pdf;
  const std::string form =
      pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]/Matrix[2 0 0 2 0 0]", "0 0 20 10 re f");
  const TestContent page("/W Do", "/XObject<</W " + form + ">>", pdf);
  page.Form(0).form->GetObjectAtIndex(0)->Transform({1, 0, 0, 1, 100, 0});
  Generator::UpdateFormBBox(page.Form(0));
  // 100 page units are 50 in the form, whose matrix doubles them, so 0 to 20 becomes 50 to 70. The
  // rectangle lists left, right, bottom and top.
  EXPECT_EQ(page.Form(0).form->GetDict()->GetRectFor("BBox"), (CJXQ_FloatRect{50, 70, 0, 10}));
  EXPECT_THAT(Generator::FormatModDate(), testing::MatchesRegex("D:[0-9]{14}[-+][0-9]{2}'[0-9]{2}'"));
}

}  // namespace
