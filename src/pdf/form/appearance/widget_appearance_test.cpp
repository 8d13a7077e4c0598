/*
 * Builds small documents with a single form field, has the appearance of that field generated, and
 * looks at the result in two ways. Some tests read the content stream or the objects parsed from
 * it, others save the document and let qpdf and pdftotext judge it, so that what is checked is
 * what another reader would see. OneField carries the document, the widget and the form model
 * through these tests, and PlainText goes one level lower, to the laid out text and its glyph
 * runs. The last test, on colours, needs neither of them.
 */
#include "pdf/form/appearance/widget_appearance.h"

#include <gmock/gmock.h>

#include <set>

#include "host/file_writer.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/page/form.h"
#include "pdf/page/text_object.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace pdf {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// A page with one field, which other programs then read.
class OneField {
 public:
  // The extra entries come after the standard ones, so that a test can give a Rect of its own.
  // This relies on the parser taking the later of two equal keys.
  explicit OneField(const std::string& entries) : document_(Page()) {
    // A size of 0 in the default appearance asks for an automatic size, so a test that needs a
    // fixed one must bring its own DA.
    document_->GetRoot()->SetFor(
        "AcroForm", test::ParseDictionary("<</DA(/Helv 0 Tf 0 g)/DR<</Font<</Helv<</Type/Font/Subtype/Type1"
                                          "/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>>>>>>>"));
    widget_ = document_.Add("<</T(f)/Subtype/Widget/F 4/Rect[20 20 120 50]" + entries + ">>")->GetDict();
    // One dictionary serves as both field and widget, so it has to be listed twice: in the page's
    // annotations, and in the form's fields, through which the form model finds it.
    for (const auto& [holder, key] : {std::pair(document_->GetPage(0), "Annots"),
                                      std::pair(document_->GetRoot()->GetDictFor("AcroForm"), "Fields")})
      holder->GetOrCreateArrayFor(key)->AddReference(document_.get(), widget_->GetObjNum());
    // The form model comes last, when the field is already in place under its name "f".
    form_ = std::make_unique<CJXQPDF_InterForm>(*document_);
  }

  CJXQPDF_Document& document() { return *document_; }
  CJXQPDF_Dictionary& widget() { return *widget_; }
  CJXQPDF_FormField& field() { return *form_->GetFieldByName(u"f"); }
  CJXQPDF_FormControl& control() { return *field().GetControls()[0]; }

  // Regenerates on each call, so a test can change the widget and call again to see the effect.
  // Without a state, the stream is looked up as AP/mode; with one, as AP/mode/state, the way
  // buttons store theirs.
  std::string Content(std::string_view mode = "N", std::string_view state = {}) {
    RegenerateAppearance(control());
    const CJXQPDF_Dictionary* holder = widget_->GetDictFor("AP");
    if (!state.empty()) holder = holder->GetDictFor(mode);
    const CJXQPDF_Stream* const stream =
        holder ? holder->GetStreamFor(state.empty() ? mode : state) : nullptr;
    // A stream that is absent gives "none", which lets a test check that an entry was removed.
    return stream ? std::string(CJXQPDF_StreamReader(stream).GetText()) : "none";
  }

  // Makes the appearance, and finds the text in it.
  const auto& ShownText() {
    Content();
    // Kept in a member because the returned text object belongs to it. The reference is good until
    // the next call of this method.
    shown_ = std::make_unique<CJXQPDF_Form>(&*document_, widget_->GetDictFor("AP")->GetStreamFor("N"));
    shown_->ParseContent();
    const auto text =
        std::ranges::find_if(shown_->GetObjects(), [](const auto& object) { return object->IsText(); });
    // There is nothing to return a reference to, so the test ends here with an error.
    if (text == shown_->GetObjects().end()) throw std::runtime_error("no text");
    return **text;
  }

  // `command` names the saved file as $f.
  std::string Read(const std::string& command) {
    AddedFonts::Of(*document_).Refresh();
    EXPECT_TRUE(host::SaveDocument(*document_, folder_.Path("f.pdf")));
    // The command runs only if qpdf finds the file sound; otherwise the status is not 0 and the
    // check below reports it. Error output of the last program in the command is mixed into the
    // result, so a warning from it also upsets an exact comparison.
    const test::CommandResult result = test::RunCommand(
        "f=" + folder_.Path("f.pdf") + "; qpdf --check $f >/dev/null && " + command + " 2>&1");
    EXPECT_EQ(result.status, 0) << result.output;
    return result.output;
  }

 private:
  // Static, because it runs while the first member is still being initialised. The page is 140 by
  // 70, which leaves 20 points on each side of the standard rectangle.
  static std::string Page() {
    test::PdfBuilder builder;
    builder.AddPage("", "/MediaBox[0 0 140 70]");
    return builder.Build();
  }

  // Declared first and therefore destroyed last: the widget pointer leads into this document, and
  // the form and the parsed appearance were made from it.
  test::TestDocument document_;
  test::ScratchFolder folder_;
  CJXQPDF_Dictionary* widget_;
  std::unique_ptr<CJXQPDF_InterForm> form_;
  std::unique_ptr<CJXQPDF_Form> shown_;
};

// Each row sets a value through the field and expects to read it back from the saved file. The
// rows cover characters that must be escaped in a PDF string, turned widgets, letters and a font
// name that the form's fonts lack, and the flags for passwords (8192), combs (16777216), several
// lines (4096) and combo boxes (131072).
TEST(FieldAppearance, OtherProgramsReadTheValueInsideTheBox) {
  const struct {
    const char* entries;
    std::u16string_view value;
    const char* read;
  } cases[] = {
      {"/FT/Tx", u"Zoë (7)\\", "Zoë (7)\\"},
      {"/FT/Tx/MK<</R 90>>", u"up", "up"},
      {"/FT/Tx/MK<</R -90>>", u"down", "down"},
      {"/FT/Tx", u"Łódź 東京", "Łódź 東京"},  // Helvetica has neither
      {"/FT/Tx", u"😀", "😀"},
      {"/FT/Tx/DA(/Gone 12 Tf)", u"lost", "lost"},
      {"/FT/Tx/Ff 8192", u"secret", "******"},
      {"/FT/Tx/Ff 16777216/MaxLen 6", u"A1b", "A 1 b"},
      {"/FT/Tx/Ff 4096", u"one\ntwo three", "one\ntwo three"},
      {"/FT/Ch/Ff 131072/Opt[[(x)(Shown)]]", u"x", "Shown"},
      {"/FT/Ch/Opt[(first)(second)]", u"second", "first\nsecond"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.read);
    OneField f(c.entries);
    // Sets the value without notifying, so the appearance has to be regenerated by hand before the
    // file is saved.
    EXPECT_TRUE(f.field().FormFieldSetValue(c.value, Notify::No));
    RegenerateAppearance(f.control());
    // The crop is the widget's rectangle, so text outside it would be missing. pdftotext counts
    // from the top: the page is 70 high and the rectangle ends at 50, which gives y = 20, with a
    // size of 100 by 30. sed drops the indentation and empty lines, which depend on alignment and
    // not on the value.
    std::string read =
        f.Read("pdftotext -layout -nopgbrk -x 20 -y 20 -W 100 -H 30 $f - | sed 's/^ *//;/^$/d'");
    EXPECT_EQ(read, std::string(c.read) + "\n");
  }
}

// The comb has nine cells. "123-45-6789" has eleven characters, so the plain value is shown in its
// place; "123456-89" has exactly nine and is shown as formatted.
TEST(FieldAppearance, ACombLeavesOutAFormatThatHasNoRoom) {
  for (const auto& [formatted, shown] :
       {std::pair(u"123-45-6789", "123456789"), std::pair(u"123456-89", "123456-89")}) {
    OneField f("/FT/Tx/Ff 16777216/MaxLen 9/V(123456789)");
    RegenerateAppearance(f.control(), formatted);
    // The gaps between cells may be read as blanks, so they are removed before comparing.
    EXPECT_EQ(f.Read("pdftotext $f - | tr -d ' \\n\\f'"), shown);
  }
}

// Letters of 10 points in the fonts of a field.
struct PlainText {
  // The provider is built from the fonts and the text keeps a pointer to the provider, so the
  // order of the members matters, and an object of this type must stay where it was made. The
  // provider is set before the letters, and the layout is computed last, when everything it
  // depends on is known.
  PlainText(OneField& field, std::u16string_view letters)
      : fonts(field.document(), field.widget()), provider(fonts) {
    text.SetProvider(&provider);
    text.SetFontSize(10);
    text.Initialize();
    text.SetText(letters);
    text.RearrangeAll();
  }

  CBA_FontMap fonts;
  CJXQ_Edit_Provider provider;
  CJXQPDF_VariableText text;
};

// The line begins with an Arabic letter and so runs from right to left: the Arabic run, typed
// first, stands to the right of the Latin one and is second in the list.
TEST(FieldAppearance, JoinsArabicLetters) {
  OneField f("/FT/Tx");
  PlainText plain(f, u"ببب a");
  const std::vector<TextRun> runs = GetTextRuns(plain.text, plain.fonts);
  ASSERT_EQ(runs.size(), 2u);
  const std::set<uint32_t> glyphs(runs[1].codes.begin(), runs[1].codes.end());
  EXPECT_EQ(glyphs.size(), 3u);  // of one letter: at the beginning, in the middle and at the end
  EXPECT_GT(runs[1].origin.x, runs[0].origin.x);
  // Joined letters are narrower, and take no more room than that.
  float width = 0;
  // Advances are in thousandths of the font size. At 10 points, an advance of 500 is 5 points,
  // hence the factor 0.01.
  for (const uint32_t code : runs[1].codes)
    width += static_cast<float>(plain.fonts.GetFontByIndex(runs[1].font_index)->GetCharAdvance(code)) * 0.01f;
  EXPECT_NEAR(plain.text.GetContentRect().right, runs[1].origin.x + width, 0.01);

  // The file contains joined glyphs, but a reader must still get the letters as they were typed,
  // in their order.
  f.field().FormFieldSetValue(u"مرحبا", Notify::No);
  // Called only to regenerate the appearance; the returned text is not needed.
  f.Content();
  EXPECT_THAT(f.Read("pdftotext -nopgbrk $f -"), HasSubstr("مرحبا"));
}

// Seven characters in three groups, each of which ends with the same tone mark.
TEST(FieldAppearance, ThaiMarksStandOnTheirLetters) {
  OneField f("/FT/Tx");
  PlainText plain(f, u"ที้ค้ป้");  // above a vowel, on a letter and beside a tall one
  const std::vector<TextRun> runs = GetTextRuns(plain.text, plain.fonts);
  std::vector<uint32_t> codes;
  // Collected from all runs, since a mark that is moved may stand in a run of its own.
  for (const TextRun& run : runs) codes.insert(codes.end(), run.codes.begin(), run.codes.end());
  ASSERT_EQ(codes.size(), 7u);
  // The same mark has two glyphs here: a higher one above the vowel (index 2) and a lower one
  // directly on a letter (index 4).
  EXPECT_NE(codes[2], codes[4]);
  // A mark without width that merely followed its letter would begin at the right edge of the
  // text. The last run must begin clearly before that.
  EXPECT_LT(runs.back().origin.x, plain.text.GetContentRect().right - 0.1f);

  f.field().FormFieldSetValue(u"ลูกค้า", Notify::No);
  f.Content();
  EXPECT_THAT(f.Read("pdftotext -nopgbrk $f -"), HasSubstr("ลูกค้า"));
}

// A capital with dots is about the tallest thing a line holds. At 12 points it has to fit boxes as
// low as 14.5 points, with one line and with several.
TEST(FieldAppearance, AccentsOfCapitalsStayInTheBox) {
  for (const char* const entries :
       {"/FT/Tx/Ff 4096/DA(/Helv 12 Tf)", "/FT/Tx/Ff 4096/DA(/Helv 12 Tf)/Rect[20 20 120 34.5]",
        "/FT/Tx/DA(/Helv 12 Tf)/Rect[20 20 120 36]", "/FT/Tx/DA(/Helv 12 Tf)/Rect[20 20 120 34.5]"}) {
    SCOPED_TRACE(entries);
    OneField f(entries);
    f.field().FormFieldSetValue(u"\u00C4", Notify::No);
    const auto& text = f.ShownText();
    CJXQ_FloatRect shown = f.widget().GetRectFor("Rect");
    // The appearance has its own coordinates with the origin at the lower left corner, so only the
    // size of the rectangle counts: 20 to 34.5 becomes 0 to 14.5.
    shown = {0, shown.Width(), 0, shown.Height()};
    // If the text is clipped, the accent must lie inside the clip as well, or it would be cut off
    // though it is inside the box.
    if (!text.clip_path.IsNull()) shown.Intersect(text.clip_path.GetClipBox());
    EXPECT_LE(text.GetPaintedBox().top, shown.top + 0.1f);
    EXPECT_GE(text.GetPaintedBox().bottom, 0);
  }
}

// Whatever ascent their font states.
TEST(FieldAppearance, CapitalsStandInTheMiddleOfAField) {
  // The two ascents belong to the same letters. Placing the line by the stated ascent alone would
  // move the letter by a third of the font size, about 6 points at 18.
  for (const char* const ascent : {"750", "1100"}) {
    for (const auto& [kind, height] :
         {std::pair("", 14.0f), std::pair("", 30.0f), std::pair("/Ff 4096", 14.0f)}) {
      OneField f("/FT/Tx/DA(/F 18 Tf)" + std::string(kind) + "/Rect[0 0 100 " + std::to_string(height) +
                 "]/DR<</Font<</F<</Type/Font/Subtype/TrueType/BaseFont/Helvetica/Encoding/WinAnsiEncoding"
                 "/FontDescriptor<</Type/FontDescriptor/FontName/Helvetica/Flags 32/Descent -250/Ascent " +
                 ascent + ">>>>>>>>");
      f.field().FormFieldSetValue(u"H", Notify::No);
      // The box of the painted H, which has nothing below the baseline, so its middle is the
      // middle of a capital. In a field 14 high it must lie between 6 and 8.
      const CJXQ_FloatRect letter = f.ShownText().GetPaintedBox();
      EXPECT_NEAR((letter.top + letter.bottom) / 2, height / 2, 1) << ascent;
    }
  }
}

// With a border of 3, the text starts at 6: the border itself and as much again as padding.
TEST(FieldAppearance, TextKeepsOffItsBorder) {
  for (const char* const kind : {"/FT/Tx", "/FT/Tx/Ff 4096", "/FT/Ch/Ff 131072"}) {
    SCOPED_TRACE(kind);
    OneField f(std::string(kind) + "/DA(/Helv 9 Tf)/MK<</BC[0]>>/BS<</W 3>>");
    f.field().FormFieldSetValue(u"H", Notify::No);
    // The first character class keeps numbers that merely end in 6, such as 16 or 0.6, from
    // matching.
    EXPECT_THAT(f.Content(), ContainsRegex("[^0-9.]6 [0-9.]+ Td"));
  }
}

// Without a stored first row, the list scrolls until the chosen 8 is in view and stores 7. A
// stored one is respected: 2 stays although the choice is then out of sight, and 9 stays although
// the list can only scroll to its end, where 7 to 9 are visible.
TEST(FieldAppearance, AListShowsWhatIsChosen) {
  const struct {
    const char *entries, *shown;
    int top;
  } cases[] = {{"", "7\n8\n", 7}, {"/TI 2", "2\n3\n", 2}, {"/TI 9", "7\n8\n9\n", 9}};
  for (const auto& [entries, shown, top] : cases) {
    OneField f("/FT/Ch/V(8)/DA(/Helv 12 Tf)/Opt[(0)(1)(2)(3)(4)(5)(6)(7)(8)(9)]" + std::string(entries));
    f.Content();
    // Only the beginning is compared, so further rows at the lower edge do not matter.
    EXPECT_THAT(f.Read("pdftotext -nopgbrk $f - | sed '/^$/d'"), testing::StartsWith(shown));
    EXPECT_EQ(f.widget().GetIntegerFor("TI"), top);
  }
}

// A check box needs streams for its two states, in normal and pressed mode, and regenerating them
// must not change which state is current.
TEST(FieldAppearance, ButtonsHaveAStreamForEachState) {
  OneField box("/FT/Btn/MK<</CA(8)/BC[1 0 0]>>/AS/on/AP<</N<</on 3 0 R/Off 3 0 R>>>>");
  // The cross is drawn as stroked lines, so a line followed by S distinguishes the ticked box from
  // the empty one. The border, present in both, must not be drawn that way.
  EXPECT_THAT(box.Content("N", "on"), HasSubstr(" l\nS\n"));
  EXPECT_THAT(box.Content("N", "Off"), Not(HasSubstr(" l\nS\n")));
  EXPECT_THAT(box.Content("D", "Off"), HasSubstr("0.75 0.75 0.75 rg"));
  EXPECT_EQ(box.widget().GetStringFor("AS"), "on");

  // This radio button comes without any appearance, so the name of its checked state, "Yes", is
  // supplied, and it starts as "Off".
  OneField round("/FT/Btn/Ff 32768/MK<</BC[1 0 0]/BG[1]>>");
  EXPECT_THAT(round.Content("N", "Yes"), HasSubstr(" c\n"));
  EXPECT_EQ(round.widget().GetStringFor("AS"), "Off");

  // The highlight mode P gives a push button three looks. The pressed one takes its caption from
  // AC, the other two from CA.
  OneField push("/FT/Btn/Ff 65536/H/P/MK<</CA(Go)/AC(Gone)>>");
  EXPECT_THAT(push.Content("N"), HasSubstr("(Go) Tj"));
  EXPECT_THAT(push.Content("R"), HasSubstr("(Go) Tj"));
  EXPECT_THAT(push.Content("D"), HasSubstr("(Gone) Tj"));
  push.widget().RemoveFor("H");
  // The pressed look made by the calls above must disappear again once the highlight mode no
  // longer asks for it.
  EXPECT_EQ(push.Content("D"), "none");
  push.widget().SetStringFor("DA", "0 g");
  // This default appearance names no font and no size, so 12 is used.
  EXPECT_THAT(push.Content("N"), HasSubstr(" 12 Tf"));
}

// Another widget may refer to the same stream, so the first regeneration must leave it alone and
// give the widget one of its own.
TEST(FieldAppearance, SharedStreamsStayAsTheyAre) {
  OneField f("/FT/Tx/V(new)/AP<</N 9 0 R>>");
  CJXQPDF_Stream* const shared = f.document().AddIndirectObject(test::ParseStream("<<>>", "old"));
  // The number in the entries above is only a placeholder, as the real one is known once the
  // stream has been added.
  f.widget().GetDictFor("AP")->SetReferenceFor("N", &f.document(), shared->GetObjNum());
  EXPECT_THAT(f.Content(), HasSubstr("(new) Tj"));
  EXPECT_EQ(CJXQPDF_StreamReader(shared).GetText(), "old");
  const uint32_t own = f.widget().GetDictFor("AP")->GetStreamFor("N")->GetObjNum();
  f.Content();
  // The second time, the widget's own stream is reused. With a new object each time, the document
  // would grow with every change of the value.
  EXPECT_EQ(f.widget().GetDictFor("AP")->GetStreamFor("N")->GetObjNum(), own);
}

// An appearance can be built for display alone. The widget is compared in its written form, and
// the highest object number shows that nothing was added to the document.
TEST(FieldAppearance, LookingAtAFieldChangesNothing) {
  OneField f("/FT/Tx/V(seen)");
  const uint32_t last_object = f.document().GetLastObjNum();
  std::string before, after;
  WritePdfObject(before, &f.widget());
  const std::unique_ptr<CJXQPDF_Stream> look = BuildFieldAppearance(f.document(), f.widget());
  CJXQPDF_Form shown(&f.document(), look.get());
  shown.ParseContent();
  ASSERT_EQ(shown.CountObjects(), 1u);
  EXPECT_EQ(shown.GetObjects().front()->AsText()->GetFont()->GetBaseFont(), "Helvetica");
  WritePdfObject(after, &f.widget());
  EXPECT_EQ(before, after);
  EXPECT_EQ(f.document().GetLastObjNum(), last_object);
}

// Some writers put the state into the field.
TEST(FieldAppearance, ATickThatOnlyTheFieldKnowsIsDrawn) {
  // Returns a copy of the text, since the stream lives only until the end of that statement.
  const auto look_of = [](const std::string& entries) {
    OneField f("/MK<</CA(4)>>" + entries);
    return std::string(CJXQPDF_StreamReader(BuildFieldAppearance(f.document(), f.widget()).get()).GetText());
  };
  const std::string ticked = look_of("/FT/Btn/AS/Yes"), empty = look_of("/FT/Btn/AS/Off");
  EXPECT_NE(ticked, empty);
  // The state may be inherited from the parent field, but one on the widget itself takes
  // precedence, as the next line checks.
  EXPECT_EQ(look_of("/Parent<</FT/Btn/AS/Yes>>"), ticked);
  EXPECT_EQ(look_of("/AS/Off/Parent<</FT/Btn/AS/Yes>>"), empty);
}

// Every text object is written out as text, font, size and colour. In the second row the plain
// value no longer agrees with the rich one, so the plain value wins and takes its look from the
// default style.
TEST(FieldAppearance, RichTextShowsItsLooks) {
  const struct {
    const char *entries, *shown;  // each piece with its font, size and colour
  } cases[] = {
      {"/Ff 33554432/DA(/Helv 10 Tf 0 g)/V(a b c2)/RV(<body><p>a <b>b</b> <i "
       "style='color:#00f'>c</i><sup>2</sup></p></body>)",
       "a |Helvetica 10 000000;b|Helvetica-Bold 10 000000; |Helvetica 10 000000;c|Helvetica-Oblique 10 "
       "0000ff;"
       "2|Helvetica 5 000000;"},
      {"/Ff 33554432/DA(/Helv 10 Tf 0 g)/DS(font: bold 8pt Times; "
       "color:red)/V(new)/RV(<body><p><i>old</i></p></body>)",
       "new|Times-Bold 8 ff0000;"},
      // Justified lines have wide blanks.
      {"/Ff 33558528/DA(/Helv 10 Tf 0 g)/V(a b Wideword Incomprehensibilities x)/RV(<body><p "
       "style='text-align:justify'>"
       "a b Wideword Incomprehensibilities x</p></body>)",
       "a |Helvetica 10 000000;b |Helvetica 10 000000;Wideword |Helvetica 10 000000;"
       "Incomprehensibilities |Helvetica 10 000000;x|Helvetica 10 000000;"},
      // A widget of several that a field has.
      {"/Parent<</Ff 33554432/DA(/Helv 10 Tf 0 g)/V(a b)/RV(<body><p>a <b>b</b></p></body>)>>",
       "a |Helvetica 10 000000;b|Helvetica-Bold 10 000000;"},
      // As large as it fits, the second word twice as large as the first.
      {"/Ff 33554432/V(Wideword Word)/RV(<body style='font-size:20pt'><p>Wideword <span "
       "style='font-size:40pt'>Word</span></p>"
       "</body>)",
       "Wideword |Helvetica 10 000000;Word|Helvetica 19 000000;"},
  };
  for (const auto& c : cases) {
    OneField f("/FT/Tx" + std::string(c.entries));
    // These fields have neither background nor border, so text is all that the stream is expected
    // to draw.
    const std::unique_ptr<CJXQPDF_Stream> look = BuildFieldAppearance(f.document(), f.widget());
    CJXQPDF_Form form(&f.document(), look.get());
    form.ParseContent();
    std::string shown;
    for (const auto& object : form.GetObjects()) {
      const CJXQPDF_TextObject& text = *object->AsText();
      // Sizes are rounded to whole points. In the last row 10 and 19 still stand for one to two:
      // 9.7 and 19.4, for example, would print like that.
      shown += CJXQ_ByteString::Format("%s|%s %.0f %06x;", text.GetUnicodeText().UTF8Encode().c_str(),
                                       text.GetFont()->GetBaseFont().c_str(), text.GetFontSize(),
                                       text.color_state->fill_color.GetRGB()->AsRgbWord());
    }
    EXPECT_EQ(shown, c.shown);
  }
}

// Only the first two words fit on the first line, and stretching the blank between them must bring
// the second one to the right edge.
TEST(FieldAppearance, JustifiedRichTextFillsItsField) {
  OneField f(
      "/FT/Tx/Ff 33558528/DA(/Helv 10 Tf 0 g)/V(two short incomprehensible words)"
      "/RV(<body><p style='text-align:justify'>two short incomprehensible words</p></body>)");
  const std::unique_ptr<CJXQPDF_Stream> look = BuildFieldAppearance(f.document(), f.widget());
  CJXQPDF_Form form(&f.document(), look.get());
  form.ParseContent();
  ASSERT_GT(form.CountObjects(), 2u);
  // Justified words are separate objects, so the second object is the last word of the first line.
  const CJXQ_FloatRect second_word = form.GetObjects()[1]->GetPaintedBox();
  EXPECT_GT(second_word.right, 95);  // of a hundred
}

// As in other programs.
TEST(FieldAppearance, LinesBeginAtTheLeftBelowANumber) {
  // The line starts like an item of a numbered list, but what wraps must return to the left edge
  // and not be indented below the text after the number.
  const std::string text = "/V(1. Incomprehensible 1 bed)";
  for (const std::string& entries :
       {"/Ff 4096" + text,
        "/Ff 33558528" + text + "/RV(<body><p>1. Incomprehensible 1 <b>bed</b></p></body>)"}) {
    SCOPED_TRACE(entries);
    OneField f("/FT/Tx/DA(/Helv 10 Tf 0 g)" + entries);
    const std::unique_ptr<CJXQPDF_Stream> look = BuildFieldAppearance(f.document(), f.widget());
    CJXQPDF_Form form(&f.document(), look.get());
    form.ParseContent();
    ASSERT_GT(form.CountObjects(), 1u);
    const CJXQ_FloatRect first = form.GetObjects()[0]->GetPaintedBox(),
                         second = form.GetObjects()[1]->GetPaintedBox();
    // Shows that the second object is on another line. On the same line, the tops of both would be
    // almost level, well above this limit.
    EXPECT_LT(second.top, first.bottom + 5);
    EXPECT_NEAR(second.left, first.left, 0.1);
  }
}

// As scripts do it, which show a debt in red.
TEST(FieldAppearance, RichTextFollowsAColourThatIsNotStored) {
  // The paragraph states the same black as the field's default, and the span has a blue of its
  // own. When the default turns red, the first follows and the second keeps its colour.
  OneField f(
      "/FT/Tx/Ff 33554432/DA(/Helv 10 Tf 0 g)/DS(font: 10pt Helvetica; color:#000000)/V(-5 due)"
      "/RV(<body><p style='color:#000'>-5 <span style='color:#00f'>due</span></p></body>)");
  f.control().FormControlSetDefaultAppearance("/Helv 10 Tf 1 0 0 rg");
  EXPECT_THAT(f.Content(), ContainsRegex("1 0 0 rg.*\\(-5 \\) Tj.*0 0 1 rg.*\\(due\\) Tj"));
  // An empty appearance removes the override, and the stored colours apply again.
  f.control().FormControlSetDefaultAppearance({});
  EXPECT_THAT(f.Content(), Not(HasSubstr("1 0 0 rg")));
}

// Huge or empty measures must not lead to huge output. A comb of two thousand million cells with a
// border, for example, would otherwise ask for a line between every two of them.
TEST(FieldAppearance, SenselessNumbersEndSoon) {
  for (const char* const entries :
       {"/Ff 16777216/MaxLen 2147483647/BS<</W 1>>/MK<</BC[0]>>", "/BS<</W 1e30>>", "/Rect[0 0 1e30 1e30]",
        "/DA(/Helv 1e9 Tf)", "/Rect[5 5 5 5]/Ff 4096",
        "/Ff 33558528/RV(<body style='font-size:1e30pt'><p>some<b> text</b></p></body>)"}) {
    OneField f("/FT/Tx/V(some text)" + std::string(entries));
    EXPECT_LT(f.Content().size(), 2000u) << entries;
  }
}

TEST(WidgetColor, ConvertsBetweenKinds) {
  using enum DAColorType;
  // Results are truncated to bytes: 0.5 * 255 = 127.5 gives 7F. For the fourth row, 0.3 * 0.2 +
  // 0.59 * 0.4 + 0.11 * 0.6 = 0.362, and 0.362 * 255 = 92.3 gives 5C.
  const struct {
    DeviceColor from;
    DAColorType to;
    uint32_t argb;
  } cases[] = {{GrayColor(0.5f), Rgb, 0xFF7F7F7F},
               {RgbColor(1, 0.5f, 0), Cmyk, 0xFFFF7F00},
               {{Cmyk, {0, 0, 0, 1}}, Gray, 0xFF000000},
               {RgbColor(0.2f, 0.4f, 0.6f), Gray, 0xFF5C5C5C},
               {{}, None, 0}};
  for (const auto& c : cases) EXPECT_EQ(ColorToArgb(ConvertColorType(c.from, c.to)), c.argb);
  // Transparent counts as white here: 1 - 0.25 = 0.75, and 0.75 * 255 = 191.25 gives BF.
  EXPECT_EQ(ColorToArgb(ColorSubtract({}, 0.25f)), 0xFFBFBFBF);
}

}  // namespace
}  // namespace pdf
