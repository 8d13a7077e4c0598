/*
 * Runs the built pdfhost program through a shell on small PDF forms built in memory, and checks
 * its messages, exit status and saved files. A test writes form.pdf and either a JSON object of
 * values for "fill" or one JSON event per line for "play" into a scratch folder, then reads the
 * result back with "fields", "text" or outside tools such as qpdf and pdftotext, which must be
 * installed. Form, OrderForm and XfaForm supply the shared documents. Points in events count from
 * the bottom left of the page, so a change to a form's sizes also moves the places that events
 * click.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <set>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

using testing::HasSubstr;

// A form of one page with a text field, a check box and two lists.
std::string Form() {
  // Field and widget are one dictionary here, so the same list of references serves as the page's
  // annotations and as the form's fields. The rectangles are part of the contract:
  // PlayWritesWhatFillWrites clicks at points inside the box and the list.
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string look = pdf.AddStream("/BBox[0 0 9 9]", "");
  // MaxLen 9 is what BadValuesLeaveNoFile runs into with "more than nine", a text of 14
  // characters. The value "old" has to be replaced, not extended, by tests that type.
  const std::string text =
      pdf.Add("<</T(name)/FT/Tx/MaxLen 9/V(old)/Subtype/Widget/Rect[10 10 90 30]/DA(/F 9 Tf)>>");
  // The key "on" below N is the name of the ticked state, and so the value that a fill has to
  // give; "yes" is refused. Both states share one empty look.
  const std::string box = pdf.Add("<</T(box)/FT/Btn/Subtype/Widget/Rect[10 40 20 50]/AP<</N<</on " + look +
                                  "/Off " + look + ">>>>>>");
  // The flag is 2^21, which lets a list hold several choices at once; filling it with ["a", "b"]
  // depends on that. Option b is a pair: "b" is stored, "Bee" is shown.
  const std::string list = pdf.Add(
      "<</T(list)/FT/Ch/Ff 2097152/Opt[(a)[(b)(Bee)](c)]/Subtype/Widget/Rect[10 60 90 99]/DA(/F 9 Tf)>>");
  // The flag 2^17 makes this choice field a combo box. It has the same pair of stored and shown
  // text as the list, which lets a test offer the shown one, "Bee", and expect a refusal.
  const std::string combo = pdf.Add(
      "<</T(combo)/FT/Ch/Ff 131072/Opt[(a)[(b)(Bee)]]/Subtype/Widget/Rect[30 40 90 55]/DA(/F 9 Tf)>>");
  const std::string fields = text + " " + box + " " + list + " " + combo;
  pdf.AddPage("", "/MediaBox[0 0 100 100]/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]/DR<</Font<</F " + font + ">>>>>>");
  return pdf.Build();
}

// Takes a text, a check box state and a list of two choices through one fill, and reads them back
// both as field values and as text on the page.
TEST(FormVerbs, FillWritesWhatFieldsReads) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  test::WriteFile(folder.Path("values"), R"({"name": "Łódź", "box": "on", "list": ["a", "b"]})");
  // The commands are chained with &&, so a status of 0 stands for all four of them, the structure
  // check by qpdf included. What fill writes to its error stream lands in the output too, and
  // shows up when an expectation fails.
  const test::CommandResult filled =
      test::RunCommand(run + "fill form.pdf values out.pdf 2>&1 && qpdf --check out.pdf && " +
                       test::BuiltFile("pdfhost") + " fields out.pdf && pdftotext out.pdf -");
  EXPECT_EQ(filled.status, 0);
  EXPECT_THAT(filled.output, HasSubstr(R"({"name": "name", "type": "text", "value": "Łódź", "options": [], )"
                                       R"("widgets": [{"page": 1, "box": [10, 10, 90, 30]}]})"));
  EXPECT_THAT(filled.output, HasSubstr(R"("type": "checkbox", "value": "on")"));
  // The value holds the stored names, while each option is listed as a pair of stored and shown
  // text. An option written without a pair, such as (a), repeats its text: ["a", "a"].
  EXPECT_THAT(filled.output,
              HasSubstr(R"("value": ["a", "b"], "options": [["a", "a"], ["b", "Bee"], ["c", "c"]])"));
  // This comes from pdftotext and not from the stored value: the letters must be on the page and
  // be readable there as Unicode.
  EXPECT_THAT(filled.output, HasSubstr("Łódź\n"));
}

// An office program has left the values to the readers of the file, which have no accents for them. One
// stands on a page that nobody opens.
TEST(FormVerbs, OtherProgramsShowAllValuesOfAFormThatLeavesThemToItsReaders) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  // The look that both fields share holds an empty marked section, so no value is visible until a
  // new look is made. The string also closes the field's dictionary, and therefore has to come
  // last.
  const std::string kind = "/FT/Tx/Subtype/Widget/DA(/F 9 Tf)/Rect[10 10 90 30]/AP<</N " +
                           pdf.AddStream("/Subtype/Form/BBox[0 0 80 20]", "/Tx BMC EMC") + ">>>>";
  // The field to be filled has no value yet. The other has one already, stands on the second page
  // and is not mentioned in the values, so it shows only if the fill renews the looks of fields
  // that it was not asked about.
  const std::string town = pdf.Add("<</T(town)" + kind), name = pdf.Add("<</T(name)/V(Alice)" + kind);
  pdf.AddPage("", "/Annots[" + town + "]");
  pdf.AddPage("", "/Annots[" + name + "]");
  pdf.AddToCatalog("/AcroForm<</NeedAppearances true/Fields[" + town + " " + name + "]/DR<</Font<</F " +
                   font + ">>>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  test::WriteFile(folder.Path("values"), R"({"town": "Łódź"})");
  const test::CommandResult read =
      test::RunCommand("cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") +
                       " fill form.pdf values out.pdf && pdftotext out.pdf -");
  // "Alice" is the harder half: it can only come from a look made for a field that was neither
  // filled nor on the first page.
  EXPECT_THAT(read.output, testing::AllOf(HasSubstr("Łódź"), HasSubstr("Alice")));
}

// Poppler draws no marks whose states are an object of their own, and none without a box.
TEST(FormVerbs, OtherProgramsShowTicksAndOptionsOfAFormThatLeavesThemToItsReaders) {
  // Each widget is a square of this side. The page is 80 by 20 points, and at 72 dots per inch a
  // point is one pixel, so the picture has 4 * 20 * 20 = 1600 pixels.
  constexpr int kSide = 20;
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string ink = "0 0 20 20 re f", box = "/Subtype/Form/BBox[0 0 20 20]";
  // Four looks that need work before another program shows them: states held in an object of their
  // own, a state without a BBox, a ticked state that draws nothing, and a list whose look is empty
  // although it has an option to show.
  const std::string looks[] = {
      "/FT/Btn/AP<</N " + pdf.Add("<</on " + pdf.AddStream(box, ink) + ">>") + ">>",
      "/FT/Btn/AP<</N<</on " + pdf.AddStream("/Subtype/Form", ink) + ">>>>",
      "/FT/Btn/AP<</N<</on " + pdf.AddStream(box, "") + ">>>>",
      "/FT/Ch/Opt[(Oak)]/AP<</N " + pdf.AddStream(box, "") + ">>",
  };
  // A field without a rectangle or look. Filling it first gives a run in which no mark changes, so
  // that the second run starts from a file which the program itself has written.
  std::string fields = pdf.Add("<</T(town)/FT/Tx>>");
  // Sets the widgets side by side: number 2 spans 40 to 60. The index is also the field's name,
  // which the second set of values uses. Flag 4 marks them for printing.
  for (size_t i = 0; i < std::size(looks); ++i) {
    fields += " " + pdf.Add("<</T(" + std::to_string(i) + ")/Subtype/Widget/F 4/DA(/F 9 Tf)/Rect[" +
                            std::to_string(i * kSide) + " 0 " + std::to_string((i + 1) * kSide) + " 20]" +
                            looks[i] + ">>");
  }
  pdf.AddPage("", "/MediaBox[0 0 80 20]/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</NeedAppearances true/Fields[" + fields + "]/DR<</Font<</F " + font +
                   ">>>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  test::WriteFile(folder.Path("first"), R"({"town": "Ulm"})");
  test::WriteFile(folder.Path("then"), R"({"0": "on", "1": "on", "2": "on"})");
  const std::string fill = test::BuiltFile("pdfhost") + " fill ";
  // Two fills in a row, then a grey picture of one byte per pixel on standard output. The tool is
  // given no output name, since the test reads the bytes directly.
  const std::string picture =
      test::RunCommand("cd " + folder.Path("") + " && " + fill + "form.pdf first a.pdf && " + fill +
                       "a.pdf then b.pdf && pdftoppm -r 72 -gray b.pdf")
          .output;
  // Stops here if a command failed and left little or no output; the subtraction below would
  // otherwise wrap around.
  ASSERT_GT(picture.size(), 4 * kSide * kSide);
  std::set<size_t> seen;
  // The picture starts with a text header whose length is not fixed, so the pixels are counted
  // back from the end.
  const size_t start = picture.size() - 4 * kSide * kSide;
  for (size_t i = start; i < picture.size(); ++i) {
    // The remainder by the row length of 80 gives the column, and the division by 20 the square:
    // offset 150 is column 70, in square 3. The cast is needed because char may be signed, and
    // white, 0xFF, would then be -1 and count as dark.
    if (static_cast<uint8_t>(picture[i]) < 0x80) seen.insert((i - start) % (4 * kSide) / kSide);
  }
  // The set is sorted and holds no duplicates, so this says that each square has at least one dark
  // pixel. Square 3 has no value; its ink is the text of the option.
  EXPECT_THAT(seen, testing::ElementsAre(0, 1, 2, 3));
}

// A refused value must end the run with status 1, one exact message and no output file, even if
// other values in the same object are good.
TEST(FormVerbs, BadValuesLeaveNoFile) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  // The first case pairs a good value with an unknown field, which shows that nothing is saved
  // halfway. The combo box gets the shown text "Bee" instead of the stored "b". The last one is
  // cut off in the middle of the JSON.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"name": "x", "nobody": "y"})", "form.pdf: has no field \"nobody\""},
      {R"({"name": 7})", "field \"name\": its value must be a text or a list of texts"},
      {R"({"name": "more than nine"})", "field \"name\": it takes at most 9 characters"},
      {R"({"box": "yes"})", "field \"box\": it has no such state"},
      {R"({"list": "z"})", "field \"list\": it has no such option"},
      {R"({"combo": "Bee"})", "field \"combo\": it has no such option"},
      {R"({"name": )", "values: not a JSON object of field names and values"},
  };
  for (const auto& [values, message] : cases) {
    test::WriteFile(folder.Path("values"), values);
    const test::CommandResult result = test::RunCommand(
        "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " fill form.pdf values out.pdf 2>&1");
    // The whole output is compared, so a second message or a warning would fail the test as well.
    EXPECT_EQ(result.output, "pdfhost: " + std::string(message) + "\n");
    EXPECT_EQ(result.status, 1);
    // The folder is shared by all cases, so a file left by one of them would also fail those after
    // it.
    EXPECT_FALSE(std::filesystem::exists(folder.Path("out.pdf")));
  }
}

// A value that breaks a field's own rules is accepted if it is the one that the field holds
// already; a different value that breaks them is not.
TEST(FormVerbs, FillTakesWhatTheFormHasAlready) {
  test::PdfBuilder pdf;
  const std::string widget = "<</Subtype/Widget/DA(/F 9 Tf)/Rect[10 10 90 30]";
  // Two values break the rules from the start: "Please choose" is not among the options ash and
  // elm, and "12345" has five characters where three are allowed. The third field is a push
  // button, flag 2^16, for which StoredValue gives no value.
  const std::string fields = pdf.Add(widget + "/T(tree)/FT/Ch/Ff 131072/Opt[(ash)(elm)]/V(Please choose)>>") +
                             " " + pdf.Add(widget + "/T(code)/FT/Tx/MaxLen 3/V(12345)>>") + " " +
                             pdf.Add(widget + "/T(print)/FT/Btn/Ff 65536>>");
  pdf.AddPage("", "/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  // The first case hands back what the form has, with an empty text for the button. "Choose" is
  // neither an option nor the present value, and "1234" is shorter than the present text but still
  // over the limit of three.
  const std::pair<const char*, int> cases[] = {
      {R"({"tree": "Please choose", "code": "12345", "print": ""})", 0},
      {R"({"tree": "Choose"})", 1},
      {R"({"code": "1234"})", 1}};
  for (const auto& [values, status] : cases) {
    test::WriteFile(folder.Path("values"), values);
    const test::CommandResult result = test::RunCommand(
        "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " fill form.pdf values out.pdf 2>&1");
    EXPECT_EQ(result.status, status) << values << result.output;
  }
}

// Checks that the permissions of an encrypted document hold for typing, for composing text, for
// notes and for filling, each with a message that says so.
TEST(FormVerbs, TellThatADocumentDoesNotPermitTyping) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  const std::string run = "cd " + folder.Path("") + " && ";
  // Every case below works on locked.pdf, so the test ends here if qpdf could not make it. The
  // option --modify=none withholds the permission to change the document.
  ASSERT_EQ(test::RunCommand(run + "qpdf --encrypt '' owner 256 --modify=none -- form.pdf locked.pdf").status,
            0);
  // Typing and composing are two events that enter text, so each is tried after "edit". The note
  // is refused as soon as its tool is picked, before a place on the page is given.
  const struct {
    const char *events, *message;
  } cases[] = {
      {"{\"do\": \"edit\"}\n{\"do\": \"type\", \"text\": \"a\"}", "does not permit changes"},
      {"{\"do\": \"edit\"}\n{\"do\": \"compose\", \"text\": \"a\"}", "does not permit changes"},
      {"{\"do\": \"tool\", \"name\": \"note\"}", "does not permit notes"},
  };
  for (const auto& c : cases) {
    test::WriteFile(folder.Path("events"), c.events);
    const test::CommandResult played =
        test::RunCommand(run + test::BuiltFile("pdfhost") + " play locked.pdf events played.pdf 2>&1");
    EXPECT_EQ(played.status, 1) << c.events;
    EXPECT_THAT(played.output, HasSubstr(c.message)) << c.events;
  }
  // The same rule by the other way in: a fill uses no events, and must respect the permission by
  // itself.
  test::WriteFile(folder.Path("values"), R"({"name": "Ada"})");
  EXPECT_THAT(
      test::RunCommand(run + test::BuiltFile("pdfhost") + " fill locked.pdf values filled.pdf 2>&1").output,
      HasSubstr("does not permit"));
}

// A warning, not a failure: the file is written with status 0, and the user is told that its
// signatures are void.
TEST(FormVerbs, WarnThatASignatureIsLost) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  // A signature field counts as signed here by having a value dictionary; it needs no real
  // signature bytes for the warning.
  pdf.AddToCatalog("/AcroForm<</Fields[" + pdf.Add("<</T(pen)/FT/Sig/V<</Type/Sig>>>>") + "]>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("signed.pdf"), pdf.Build());
  // An empty object changes no field, so the warning comes from writing the document anew and not
  // from a filled value.
  test::WriteFile(folder.Path("values"), "{}");
  const test::CommandResult filled = test::RunCommand(
      "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " fill signed.pdf values out.pdf 2>&1");
  EXPECT_EQ(filled.status, 0);
  EXPECT_THAT(filled.output, HasSubstr("signatures no longer hold"));
}

// Follows a form's data from a click on a submit button to what the program prints for its
// application, with a letter outside ASCII on the way.
TEST(FormVerbs, PlayPrintsSentDataWithAllItsLetters) {
  test::PdfBuilder pdf;
  // The byte FC is the letter ü in the text encoding of PDF strings. The escape ends by itself
  // before the r, which is not a hexadecimal digit. The name field has no widget, and its value is
  // sent all the same.
  const std::string fields = pdf.Add("<</T(name)/FT/Tx/V(J\xFCrgen)>>") + " " +
                             pdf.Add(
                                 "<</T(send)/FT/Btn/Ff 65536/Subtype/Widget/Rect[0 0 90 90]"
                                 "/A<</S/SubmitForm/F(http://a)>>>>");
  pdf.AddPage("", "/MediaBox[0 0 90 90]/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  // The target has to be permitted before the click; otherwise the form's data would not be sent
  // to it.
  test::WriteFile(folder.Path("events"), R"({"do": "permit", "target": "http://a"}
{"do": "click", "field": "send"}
)");
  // The data is printed as base64 inside JSON. The match starts with the ten characters of
  // base64": " and cut keeps what follows from the eleventh on, which leaves the bare code for
  // decoding.
  const test::CommandResult sent = test::RunCommand(
      "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") +
      R"( play form.pdf events out.pdf | grep -o 'base64": "[^"]*' | cut -c11- | base64 -d)");
  // The letter must come out as the single byte FC, not as the two bytes of UTF-8.
  EXPECT_THAT(sent.output, HasSubstr("J\xFCrgen"));
}

// Enters by mouse and keyboard what a fill gets as values, and expects both files to list the same
// fields.
TEST(FormVerbs, PlayWritesWhatFillWrites) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  test::WriteFile(folder.Path("values"), R"({"name": "Łódź", "box": "on", "list": ["a", "b"]})");
  // Ctrl+A selects "old", so the typed name replaces it. The point (15, 45) is the middle of the
  // check box, and (15, 94) lies 5 below the top of the list, on its first option; Down with Shift
  // extends the choice to the second. The blank line shows that empty lines are allowed.
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "name"}
{"do": "key", "name": "A", "ctrl": true}
{"do": "type", "text": "Łódź"}

{"do": "click", "page": 1, "at": [15, 45]}
{"do": "click", "page": 1, "at": [15, 94]}
{"do": "key", "name": "Down", "shift": true}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const test::CommandResult played = test::RunCommand(
      run + "play form.pdf events played.pdf && qpdf --check played.pdf && pdftotext played.pdf -");
  EXPECT_EQ(played.status, 0);
  // The focus is reported with the rectangle of the text field, which shows that the click by name
  // reached it.
  EXPECT_THAT(played.output, HasSubstr(R"({"host": "focus", "page": 1, "box": [10, 10, 90, 30]})"));
  EXPECT_THAT(played.output, HasSubstr("Łódź\n"));
  // Compares the complete listings, so a difference in any field's value, options or widgets fails
  // the test, not just in those that were changed.
  EXPECT_EQ(test::RunCommand(run + "fields played.pdf").output,
            test::RunCommand(run + "fill form.pdf values filled.pdf && " + run + "fields filled.pdf").output);
}

// A form that lays out its own pages: rows with a price and a mark that sets it, a total, and a button that
// adds rows and hides a remark.
std::string OrderForm() {
  // Wraps a script in the event that runs it. The text goes into XML as it is, so callers have to
  // escape characters such as the less-than sign.
  const auto javascript = [](const std::string& text, const std::string& event = "click") {
    return "<event activity='" + event + "'><script contentType='application/x-javascript'>" + text +
           "</script></event>";
  };
  // A numeric field with a decimal value, used for both the prices and the total, so that the sum
  // adds numbers.
  const std::string number = "<ui><numericEdit/></ui><value><decimal/></value>";
  // The page is 300 by 200 points and its content flows from top to bottom. Row may occur without
  // limit and starts once, "Add" makes another one, and a tick puts 10 or 0 into the price of its
  // own row. The script of Total names no content type and is FormCalc, the default of XFA, while
  // the others are JavaScript. The subform asks for its state to be restored, on which the second
  // opening depends.
  const std::string packets =
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb' restoreState='auto'>"
      "<pageSet><pageArea><contentArea w='300pt' h='200pt'/><medium short='200pt' long='300pt' "
      "orientation='landscape'/></pageArea></pageSet>"
      "<subform name='Row' layout='lr-tb' w='300pt'><occur max='-1'/><field name='Price' w='99pt' h='20pt'>" +
      number +
      "</field><field name='Tick' w='20pt' h='20pt'><ui><checkButton/></ui><items><integer>1</integer>"
      "<integer>0</integer></items>" +
      javascript("Price.rawValue = this.rawValue == 1 ? 10 : 0;", "mouseUp") +
      "</field></subform><field name='Total' w='99pt' h='20pt'>" + number +
      "<calculate><script>sum(Row[*].Price)</script></calculate></field>"
      "<field name='Add' w='99pt' h='20pt'><ui><button/></ui>" +
      javascript("_Row.addInstance(true); Note.presence = 'hidden';") +
      "</field><draw name='Note' w='99pt' h='20pt'><value><exData contentType='text/html'><body "
      "xmlns='http://www.w3.org/1999/xhtml'><p>Press <b>here</b></p></body></exData></value></draw>"
      "</subform></template></xdp:xdp>";
  test::PdfBuilder pdf;
  // The page is an empty placeholder: with NeedsRendering true, the pages that matter are laid out
  // from the XFA packets. The list of PDF fields is empty for the same reason.
  pdf.AddPage("");
  pdf.AddToCatalog("/NeedsRendering true/AcroForm<</Fields[]/XFA " + pdf.AddStream("", packets) + ">>");
  return pdf.Build();
}

// Plays with the order form, saves it, and opens the saved file again to see that added rows,
// hidden text and values are still there and still calculate.
TEST(FormVerbs, XfaFormsReactAndAreTheSameWhenOpenedAgain) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), OrderForm());
  // The first click adds a row and the second sets the first price to 10. The rows are 20 high on
  // a page of 200, so the second row spans 160 to 180 from the bottom, and (50, 170) hits its
  // price field. With 2.5 typed there, the total is 10 + 2.5 = 12.5.
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].Add[0]"}
{"do": "click", "field": "f[0].Row[0].Tick[0]"}
{"do": "click", "page": 1, "at": [50, 170]}
{"do": "type", "text": "2.5"}
{"do": "commit"}
)");
  // Names the second row, which exists only in the saved file; the fill can succeed only if the
  // added row was kept.
  test::WriteFile(folder.Path("values"), R"({"f[0].Row[1].Price[0]": "7"})");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  // Matches the total's entry in the listing, with the value in quotes, so that "17" does not also
  // match "17.5".
  const auto total = [](const char* value) {
    return HasSubstr(R"({"name": "f[0].Total[0]", "value": ")" + std::string(value) + "\"");
  };
  // The remark is visible at first, its bold word joined to the line, and a form feed ends the
  // page. Empty fields add no text.
  EXPECT_EQ(test::RunCommand(run + "text form.pdf").output, "Press here\n\f");
  const test::CommandResult played =
      test::RunCommand(run + "play form.pdf events played.pdf && qpdf --check played.pdf");
  EXPECT_EQ(played.status, 0) << played.output;
  const std::string fields = test::RunCommand(run + "fields played.pdf").output;
  EXPECT_THAT(fields, total("12.5"));
  EXPECT_THAT(fields, HasSubstr(R"("f[0].Row[1].Price[0]", "value": "2.5")"));
  // The two prices and the total, without "Press here": hiding the remark has survived the saving.
  EXPECT_EQ(test::RunCommand(run + "text played.pdf").output, "10\n2.5\n12.5\n\f");

  // The output includes the error stream, so an empty one means that the fill neither complained
  // nor warned.
  EXPECT_EQ(test::RunCommand(run + "fill played.pdf values filled.pdf 2>&1").output, "");
  // The total is calculated anew on filling: 10 from the ticked row and 7 from the filled one.
  EXPECT_THAT(test::RunCommand(run + "fields filled.pdf").output, total("17"));
}

// The pages of such a form are made from its template and have no content of their own, so each
// event that edits page content must be refused with the same reason.
TEST(FormVerbs, PagesOfXfaFormsHaveNoContentToBeEdited) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), OrderForm());
  // The tools for text and line are followed by a click on the page, while the note tool is
  // refused on being picked. Events on two lines are written with escapes, the others as raw
  // strings.
  for (const char* const event :
       {R"({"do": "rewrite", "page": 1})", R"({"do": "find", "page": 1, "text": "x"})",
        R"({"do": "change", "page": 1, "what": "path", "move": [1, 1]})",
        "{\"do\": \"tool\", \"name\": \"text\"}\n{\"do\": \"click\", \"page\": 1, \"at\": [9, 9]}",
        "{\"do\": \"tool\", \"name\": \"line\"}\n{\"do\": \"click\", \"page\": 1, \"at\": [9, 9]}",
        R"({"do": "tool", "name": "note"})", R"({"do": "stamp", "kind": "header", "text": "x"})"}) {
    test::WriteFile(folder.Path("events"), event);
    const test::CommandResult played = test::RunCommand(
        "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " play form.pdf events out.pdf 2>&1");
    // The refusal must end the run, not merely be printed; the event is added to the message
    // because the cases differ in nothing else.
    EXPECT_EQ(played.status, 1) << event;
    EXPECT_THAT(played.output, HasSubstr("an XFA form lays out the pages")) << event;
  }
}

// A form of one small page, with what stands on each page, and what flows.
std::string XfaForm(const std::string& on_page, const std::string& content) {
  // Puts the first text inside the page area, where it takes no room from the flow, and the second
  // into the body, stacked from the top. On the page of 99 points a first field of height 20
  // therefore spans 79 to 99 from the bottom, which is how the clicks in the tests are worked out.
  test::PdfBuilder pdf;
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb'><pageSet><pageArea>"
      "<contentArea w='99pt' h='99pt'/><medium short='99pt' long='99pt'/>" +
          on_page + "</pageArea></pageSet>" + content + "</subform></template></xdp:xdp>");
  pdf.AddPage("");
  pdf.AddToCatalog("/NeedsRendering true/AcroForm<</Fields[]/XFA " + packets + ">>");
  return pdf.Build();
}

// Covers a field that exists in the XFA form only, in a document that does not ask for the pages
// of that form. Both ways of entering a value must explain this instead of calling the field
// unknown.
TEST(FormVerbs, ItIsSaidWhyAnXfaFieldCannotBeFilled) {
  std::string form = XfaForm("", "<field name='a' w='99pt' h='20pt'/>");
  // Blanks out the entry with 20 spaces, exactly its length, so that the file offsets in the
  // cross-reference table stay right.
  form.replace(form.find("/NeedsRendering true"), 20, std::string(20, ' '));
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), form);
  test::WriteFile(folder.Path("values"), R"({"f[0].a[0]": "x"})");
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].a[0]"})");
  // Both verbs end in the longer message of FailForField, which is chosen because the XFA form
  // does find the name.
  for (const std::string verb : {"fill form.pdf values", "play form.pdf events"}) {
    const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
    EXPECT_THAT(test::RunCommand(run + verb + " out.pdf 2>&1").output, HasSubstr("no PDF field shows it"));
  }
}

// One form covers menus, lists, change scripts, layout scripts and the events around printing and
// saving.
TEST(FormVerbs, XfaFormsFollowWhatIsChosenAndTyped) {
  // Two parallel lists: the first is shown, and the one with save='1' holds what is stored, so
  // "Green" is saved as "g".
  const std::string items =
      "<items><text>Red</text><text>Green</text></items><items save='1'><text>r</text><text>g</text></items>";
  // Makes an event that appends its own name to the field. The final value is then a record of
  // which events ran and in what order.
  const auto remember = [](const std::string& event) {
    return "<event activity='" + event +
           "'><script contentType='application/x-javascript'>this.rawValue = (this.rawValue || '') + ' " +
           event + "';</script></event>";
  };
  const test::ScratchFolder folder;
  // The heights in the flow add up to 20 + 40 + 20 + 12 + 3 + 3 = 98 of 99 points, so it all stays
  // on one page, as the expected "1/1" requires. A higher or additional field would change that.
  const std::string form = XfaForm(
      "<field name='head' w='9pt' h='9pt'>"
      "<event activity='initialize'><script contentType='application/x-javascript'>this.rawValue = 'ready';"
      "</script></event></field>",
      "<field name='menu' w='99pt' h='20pt'><ui><choiceList/></ui>" + items +
          "</field><field name='list' w='99pt' h='40pt'><font size='10pt'/><ui><choiceList "
          "open='multiSelect'/>"
          "</ui>" +
          items +
          "</field><field name='text' w='99pt' h='20pt'><event activity='change'><script "
          "contentType='application/x-javascript'>echo.rawValue = (echo.rawValue || '') + ' ' + "
          "xfa.event.newText; if (xfa.event.change == 'c') xfa.event.change = 'CC';</script></event></field>"
          "<field name='echo' w='99pt' h='12pt'/><field name='page' w='99pt' h='3pt'><event activity='ready' "
          "ref='$layout'><script contentType='application/x-javascript'>this.rawValue = "
          "xfa.layout.page(this) + '/' + "
          "xfa.layout.pageCount();</script></event></field><field name='done' w='99pt' h='3pt'>" +
          remember("prePrint") + remember("postPrint") + remember("preSave") + "</field>");
  test::WriteFile(folder.Path("form.pdf"), form);
  // The answer to the menu comes before the click that opens it. The list spans 39 to 79, so with
  // its font of 10 points the heights 74 and 64 hit its first and second line. The second click on
  // the first line takes "Red" back and leaves "Green". Tab then leads on to the text field.
  test::WriteFile(folder.Path("events"), R"({"do": "menu", "choose": "Green"}
{"do": "click", "field": "f[0].menu[0]"}
{"do": "click", "page": 1, "at": [9, 74]}
{"do": "click", "page": 1, "at": [9, 64]}
{"do": "click", "page": 1, "at": [9, 74]}
{"do": "key", "name": "Tab"}
{"do": "type", "text": "abc"}
{"do": "print"}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string played = test::RunCommand(run + "play form.pdf events out.pdf").output;
  EXPECT_THAT(played, HasSubstr(R"({"host": "menu", "page": 1, "items": ["Red", "Green"]})"));
  // The menu field covers 0 to 99 and 79 to 99; the repainted box is that rectangle, larger by 1
  // on each side.
  EXPECT_THAT(played, HasSubstr(R"({"host": "repaint", "page": 1, "box": [-1, 78, 100, 100]})"));
  const std::string fields = test::RunCommand(run + "fields out.pdf").output;
  EXPECT_THAT(fields, HasSubstr(R"("name": "f[0].menu[0]", "value": "g", "shown": "Green")"));
  EXPECT_THAT(fields, HasSubstr(R"("name": "f[0].list[0]", "value": "g", "shown": "Green")"));
  // The script turns the typed "c" into "CC", and the changed text is what goes into the field.
  EXPECT_THAT(fields, HasSubstr(R"("name": "f[0].text[0]", "value": "abCC")"));
  // The change event ran once for each character, and saw the text that the character would give:
  // "a", "ab", "abc". The last is recorded before the script replaces the character.
  EXPECT_THAT(fields, HasSubstr(R"("name": "f[0].echo[0]", "value": " a ab abc")"));
  EXPECT_THAT(fields, HasSubstr(R"("name": "f[0].page[0]", "value": "1/1")"));
  EXPECT_THAT(fields, HasSubstr(R"(.head[0]", "value": "ready")"));
  // Nothing in the events asks for saving: preSave comes from play writing its output file at the
  // end.
  EXPECT_THAT(fields, HasSubstr(R"("name": "f[0].done[0]", "value": " prePrint postPrint preSave")"));
}

// Types good and bad entries into fields with different kinds of validation, and expects a message
// for the bad ones and silence for the good ones.
TEST(FormVerbs, XfaFormsRefuseWrongEntriesFromTheFirstOn) {
  // Makes a field whose check, set to 'error', answers with the field's own name and an
  // exclamation mark. That makes each message traceable to its field.
  const auto field = [](const std::string& name, const std::string& test, const std::string& rule,
                        const std::string& ui = "textEdit") {
    return "<field name='" + name + "' w='99pt' h='15pt'><ui><" + ui + "/></ui><validate " + test +
           "='error'><message><text name='" + test + "'>" + name + "!</text></message>" + rule +
           "</validate></field>";
  };
  const test::ScratchFolder folder;
  test::WriteFile(
      folder.Path("form.pdf"),
      XfaForm("", field("empty", "nullTest", "") +
                      field("format", "formatTest", "<picture>text{999}</picture>") +
                      field("formcalc", "scriptTest", "<script>$ &lt; 10</script>", "numericEdit") +
                      field("javascript", "scriptTest",
                            "<script contentType='application/x-javascript'>this.rawValue &lt; 10</script>",
                            "numericEdit")));
  // Each field gets an accepted and a refused entry. "empty" starts with the good one, since it is
  // the removal of "x" that makes it empty again; the others include a refused entry first. The
  // limits are fewer than 10 for the scripts and three digits for the picture.
  const struct {
    std::string field, text;
    bool is_refused;
  } cases[] = {{"empty", "x", false},      {"empty", "", true},       {"format", "abc", true},
               {"format", "123", false},   {"formcalc", "50", true},  {"formcalc", "5", false},
               {"javascript", "50", true}, {"javascript", "5", false}};
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  std::string events, messages;
  for (const auto& [name, text, is_refused] : cases) {
    // Selecting and deleting comes first, so that an entry does not join what is left of the one
    // before. For the empty text, the deletion alone is the change that the commit has to judge.
    events += R"({"do": "click", "field": "f[0].)" + name + "[0]\"}\n" +
              R"({"do": "key", "name": "A", "ctrl": true})"
              "\n"
              R"({"do": "key", "name": "Delete"})"
              "\n" +
              R"({"do": "type", "text": ")" + text + "\"}\n{\"do\": \"commit\"}\n";
    if (is_refused) messages += name + "!\n";
  }
  test::WriteFile(folder.Path("events"), events);
  // The filter keeps just the names with their exclamation mark, one per line. Equality covers the
  // order and the count too: a second message for one entry, or one for a good entry, would fail.
  EXPECT_EQ(test::RunCommand(run + "play form.pdf events out.pdf | grep -o '[a-z]*!'").output, messages);
}

// A script changes the order of two rows, and the saved file has to keep the new order together
// with the values.
TEST(FormVerbs, XfaFormsKeepTheRowsThatScriptsMove) {
  const test::ScratchFolder folder;
  // The form starts with two rows. The button moves the row at index 0 to index 1, which swaps
  // them.
  test::WriteFile(
      folder.Path("form.pdf"),
      XfaForm("",
              "<subform name='Row' w='99pt' h='15pt'><occur max='-1' initial='2'/><field name='v' w='50pt' "
              "h='15pt'/></subform><field name='swap' w='99pt' h='15pt'><ui><button/></ui><event "
              "activity='click'><script contentType='application/x-javascript'>_Row.moveInstance(0, 1);"
              "</script></event></field>"));
  // The values are filled in first, in a run of their own; the rows would otherwise be alike and a
  // swap could not be seen.
  test::WriteFile(folder.Path("values"), R"({"f[0].Row[0].v[0]": "one", "f[0].Row[1].v[0]": "two"})");
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].swap[0]"})"
                                         "\n");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  test::RunCommand(run + "fill form.pdf values filled.pdf && " + test::BuiltFile("pdfhost") +
                   " play filled.pdf events out.pdf");
  // The first row now holds what was given to the second. This is read from the file in a new run,
  // not from the memory of the one that moved it.
  EXPECT_THAT(test::RunCommand(run + "fields out.pdf").output,
              HasSubstr(R"("f[0].Row[0].v[0]", "value": "two")"));
}

// Covers the caret, the clipboard, the context menu, length limits and comb fields in one
// sequence. The order matters, since what is copied in one field is pasted in the next.
TEST(FormVerbs, XfaFieldsAreTypedIntoLikeOthers) {
  // The third parameter adds attributes to the text element, which is how a field gets its limit
  // of characters.
  const auto field = [](const std::string& name, const std::string& ui, const std::string& text = "") {
    return "<field name='" + name + "' w='99pt' h='20pt'><font size='10pt'/><ui>" + ui + "</ui><value><text" +
           text + "/></value></field>";
  };
  const test::ScratchFolder folder;
  // Four fields of height 20 from the top: the third, with nine cells, spans 39 to 59, so clicks
  // at height 49 are in its middle. Its cells are 99 / 9 = 11 wide.
  test::WriteFile(folder.Path("form.pdf"),
                  XfaForm("", field("a", "<textEdit/>") + field("b", "<textEdit/>", " maxChars='5'") +
                                  field("c", "<textEdit><comb numberOfCells='9'/></textEdit>") +
                                  field("d", "<textEdit/>")));
  // In the first field, "a" goes before "bcdef", and Ctrl+Alt+Q types a "q" behind it: "aqbcdef".
  // In the comb, a click at 98 puts the caret at the end of the empty text; after "123", a click
  // at 12 is next to the border at 11, and "0" lands behind the "1". In the last field, " it" is
  // cut from "cut it" and pasted in front.
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].a[0]"}
{"do": "key", "name": "Home"}
{"do": "draw", "page": 1, "scale": 1, "to": "empty.png"}
{"do": "type", "text": "bcdef"}
{"do": "key", "name": "Home"}
{"do": "type", "text": "a"}
{"do": "key", "name": "Q", "ctrl": true, "alt": true}
{"do": "draw", "page": 1, "scale": 1, "to": "typing.png"}
{"do": "key", "name": "A", "ctrl": true}
{"do": "key", "name": "C", "ctrl": true}
{"do": "click", "field": "f[0].b[0]"}
{"do": "menu", "choose": "Paste"}
{"do": "click", "field": "f[0].b[0]", "right": true}
{"do": "click", "page": 1, "at": [98, 49]}
{"do": "type", "text": "123"}
{"do": "click", "page": 1, "at": [12, 49]}
{"do": "type", "text": "0"}
{"do": "click", "field": "f[0].d[0]"}
{"do": "type", "text": "cut it"}
{"do": "key", "name": "Left", "shift": true, "times": 3}
{"do": "key", "name": "X", "ctrl": true}
{"do": "key", "name": "Home"}
{"do": "key", "name": "V", "ctrl": true}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string played = test::RunCommand(run + "play form.pdf events out.pdf").output;
  EXPECT_THAT(played, HasSubstr(R"({"host": "caret", "page": 1, "box": [0, )"));
  // The status 1 of cmp means that the pictures differ; 2 would mean that a file could not be
  // read. So typed text is visible before it is committed.
  EXPECT_EQ(test::RunCommand("cd " + folder.Path("") + " && cmp -s empty.png typing.png").status, 1);
  const std::string fields = test::RunCommand(run + "fields out.pdf").output;
  // The second value is the pasted first one, cut to the field's limit of five characters. One
  // search over the listing is enough, since the four values differ.
  for (const char* const value : {"aqbcdef", "aqbcd", "1023", " itcut"})
    EXPECT_THAT(fields, HasSubstr("\"value\": \"" + std::string(value) + "\"")) << played;
}

// Makes an event with a JavaScript for it. Nothing is escaped, so the text must already be valid
// inside XML and must not contain markup characters of its own.
std::string XfaScript(const std::string& activity, const std::string& text) {
  return "<event activity='" + activity + "'><script contentType='application/x-javascript'>" + text +
         "</script></event>";
}

// Collects entries that are not in the stored form but have a clear meaning, and one that has
// none. Each value is checked in the saved file.
TEST(FormVerbs, XfaFieldsTakeWhatPeopleMean) {
  // The amount is typed as it would be shown, with currency sign and comma, and stored as a plain
  // number. A script has begun the second entry, and typing continues it. A calculation without
  // content does not replace the typed number. A return inside the text is saved as a line feed,
  // printed as an escape. "1000-" is no number, so the 5 before it stays.
  const struct {
    std::string name, content, typed, value;
  } cases[] = {
      {"shownAmount",
       "<ui><numericEdit/></ui><value><decimal/></value><format><picture>num{$z,zz9.99}</picture></format>",
       "$1,000.50", "1000.5"},
      {"begunByTheForm", XfaScript("enter", "this.rawValue = '26-'"), "7", "26-7"},
      {"emptyCalculation",
       "<ui><numericEdit/></ui><calculate override='error'><script> </script></calculate>", "150", "150"},
      {"linesEndInReturns", "<ui><textEdit multiLine='1'/></ui><value><text>one&#13;two</text></value>", "!",
       "one\\u000Atwo!"},
      {"wrongAmount",
       "<ui><numericEdit/></ui><value><decimal>5</decimal></value>" +
           XfaScript("exit", "xfa.host.openList('f.locked')"),
       "1000-", "5"}};
  // An empty field to start from: the first Tab then enters the first case, and each later one
  // leaves a case and enters the next.
  std::string fields = "<field name='first' w='99pt' h='12pt'/>";
  // The answer "Green" is prepared for a menu that should not open. The exit script of the last
  // case asks for the list of a read-only field; if that list opened, the answer would change its
  // value.
  std::string events = R"({"do": "menu", "choose": "Green"})"
                       "\n"
                       R"({"do": "click", "field": "f[0].first[0]"})"
                       "\n";
  for (const auto& c : cases) {
    fields += "<field name='" + c.name + "' w='99pt' h='12pt'>" + c.content + "</field>";
    // Fields and events are added in the same loop, which keeps the order of the Tab key in step
    // with the order on the page.
    events += "{\"do\": \"key\", \"name\": \"Tab\"}\n{\"do\": \"type\", \"text\": \"" + c.typed + "\"}\n";
  }
  fields +=
      "<field name='locked' w='99pt' h='12pt' access='readOnly'><ui><choiceList/></ui><value><text>Red</text>"
      "</value><items><text>Red</text><text>Green</text></items></field>";
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), XfaForm("", fields));
  // The commit at the end closes the last case, which has no Tab after it. It is that one whose
  // message and exit script are expected.
  test::WriteFile(folder.Path("events"), events + "{\"do\": \"commit\"}\n");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string played = test::RunCommand(run + "play form.pdf events out.pdf").output;
  EXPECT_THAT(played, HasSubstr("The value you entered for wrongAmount is invalid."));
  const std::string saved = test::RunCommand(run + "fields out.pdf").output;
  for (const auto& c : cases)
    EXPECT_THAT(saved, HasSubstr("\"f[0]." + c.name + "[0]\", \"value\": \"" + c.value + "\""));
  // Still "Red": the waiting answer was not used on the read-only field.
  EXPECT_THAT(saved, HasSubstr(R"("f[0].locked[0]", "value": "Red")"));
}

// Typing has to go on unharmed when a script shows a message between two characters, and when an
// empty field displays something other than nothing.
TEST(FormVerbs, XfaFieldsLoseNothingThatIsTyped) {
  // In the first case the script shows an alert and drops the "-", and the "b" after it must still
  // arrive. In the second an empty field shows 00000; the typed digits must replace those zeros,
  // not join them or count against the five places.
  const struct {
    std::string what, field, typed, value;
  } cases[] = {
      {"a message in between",
       "<event activity='change'><script contentType='application/x-javascript'>if (xfa.event.change == '-') "
       "{ app.alert('no'); xfa.event.change = ''; }</script></event>",
       "a-b", "ab"},
      {"zeros while it is empty", "<ui><textEdit/><picture>null{'00000'}|text{99999}</picture></ui>", "12345",
       "12345"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const test::ScratchFolder folder;
    test::WriteFile(folder.Path("form.pdf"),
                    XfaForm("", "<field name='a' w='99pt' h='20pt'><value><text/></value>" + c.field +
                                    "</field><field name='b' w='99pt' h='20pt'/>"));
    // The Tab at the end leaves the field, so that its text becomes the value. The second field of
    // the form is there to receive it.
    test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].a[0]"}
{"do": "type", "text": ")" + c.typed + R"("}
{"do": "key", "name": "Tab"}
)");
    const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
    // What play prints goes into a log file, so the output searched is the listing of the saved
    // document alone.
    EXPECT_THAT(
        test::RunCommand(run + "play form.pdf events out.pdf > log && " + run + "fields out.pdf").output,
        HasSubstr(R"("f[0].a[0]", "value": ")" + c.value + "\""));
  }
}

// Distinguishes undoing inside a field that is being typed into, one character at a time, from
// undoing after it was left, where the whole entry is one step.
TEST(FormVerbs, XfaFieldsAreUndoneLikeOthers) {
  const std::string type = R"({"do": "click", "field": "f[0].a[0]"}
{"do": "type", "text": "xyz"}
)",
                    tick = R"({"do": "click", "field": "f[0].t[0]"}
)",
                    commit = R"({"do": "commit"}
)",
                    undo = R"({"do": "undo"}
)",
                    redo = R"({"do": "redo"}
)";
  // Left without its closing brace, so that the cases can add a repeat count or the Shift key
  // before they close it.
  const std::string key = R"({"do": "key", "name": "Z", "ctrl": true)";
  // While typing, two steps back and one forward lead from "xyz" over "x" to "xy". After leaving,
  // the first undo takes back the tick and the second the complete text; a redo then brings back
  // "xyz" but not the tick, so the mark stays "0".
  const struct {
    const char* what;
    std::string events, text, mark;
  } cases[] = {
      {"while typing, by the application", type + undo + undo + redo + commit, "xy", "0"},
      {"while typing, by the keyboard",
       type + key + ", \"times\": 2}\n" + key + ", \"shift\": true}\n" + commit, "xy", "0"},
      {"after the field was left", type + tick + commit + undo + undo, "", "0"},
      {"and done again", type + tick + commit + undo + undo + redo, "xyz", "0"},
  };
  const test::ScratchFolder folder;
  test::WriteFile(
      folder.Path("form.pdf"),
      XfaForm("",
              "<field name='a' w='99pt' h='20pt'><ui><textEdit/></ui></field><field name='t' w='20pt' "
              "h='20pt'><ui><checkButton/></ui><value><integer>0</integer></value><items><integer>1"
              "</integer><integer>0</integer></items></field>"));
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  // form.pdf is only read here, so each case starts from the same empty text and the mark 0, while
  // the output file is replaced.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::WriteFile(folder.Path("events"), c.events);
    const std::string fields =
        test::RunCommand(run + "play form.pdf events out.pdf > log && " + run + "fields out.pdf").output;
    EXPECT_THAT(fields, HasSubstr(R"("f[0].a[0]", "value": ")" + c.text + "\""));
    EXPECT_THAT(fields, HasSubstr(R"("f[0].t[0]", "value": ")" + c.mark + "\""));
  }
}

// An exit script may send the focus back, and then typing must go where the script has put it and
// not where the user clicked.
TEST(FormVerbs, XfaScriptsMayGoBackToTheFieldThatWasLeft) {
  // The script acts on one value, "bad". It takes the focus back before it empties the field, so
  // the value changes while the field is already chosen again.
  const std::string check =
      "<event activity='exit'><script contentType='application/x-javascript'>if (this.rawValue == 'bad') "
      "{ xfa.host.setFocus(this); this.rawValue = ''; }</script></event>";
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"),
                  XfaForm("", "<field name='a' w='50pt' h='20pt'>" + check +
                                  "</field><field name='b' w='50pt' h='20pt'/>"
                                  "<field name='locked' access='readOnly' w='50pt' h='20pt'/>"));
  // The click on the second field fails because of "bad", so "good" goes into the first. That
  // value passes, the same click now works, and "next" lands in the second. A click on the
  // read-only field then leaves it, so "lost" goes nowhere and is not added to "next".
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].a[0]"}
{"do": "type", "text": "bad"}
{"do": "click", "field": "f[0].b[0]"}
{"do": "type", "text": "good"}
{"do": "click", "field": "f[0].b[0]"}
{"do": "type", "text": "next"}
{"do": "click", "field": "f[0].locked[0]"}
{"do": "type", "text": "lost"}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string fields =
      test::RunCommand(run + "play form.pdf events out.pdf > log && " + run + "fields out.pdf").output;
  EXPECT_THAT(fields, HasSubstr(R"("f[0].a[0]", "value": "good")"));
  EXPECT_THAT(fields, HasSubstr(R"("f[0].b[0]", "value": "next")"));
}

// Follows the order that the template prescribes instead of the order of the fields on the page,
// forwards and backwards.
TEST(FormVerbs, XfaFormsLeadFromFieldToField) {
  // Makes a field that names its successor. The name may be that of a subform or a drawing, which
  // cannot take the focus and has to pass it on.
  const auto field = [](const std::string& name, const std::string& next) {
    return "<field name='" + name + "' w='99pt' h='20pt'><traversal><traverse ref='" + next +
           "'/></traversal></field>";
  };
  const test::ScratchFolder folder;
  // The route is a, over the subform s to its first stop d, over the drawing t to c, then b and
  // back to a. Scrolling is off in b, so it takes no more text than fits its width.
  const std::string form = XfaForm(
      "",
      field("a", "s") +
          "<field name='b' w='99pt' h='20pt'><ui><textEdit hScrollPolicy='off'/></ui><traversal><traverse "
          "ref='a'/></traversal></field>" +
          "<subform name='s' layout='tb'><traversal><traverse operation='first' ref='d'/></traversal>" +
          field("c", "b") + field("d", "t") +
          "<draw name='t'><traversal><traverse ref='c'/></traversal></draw></subform>");
  test::WriteFile(folder.Path("form.pdf"), form);
  // Three forward steps reach d, c and b. Three backward ones go over c and d to a again, where
  // "last" is typed; the stops in between that take no focus must be skipped in this direction
  // too.
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].a[0]"}
{"do": "key", "name": "Tab"}
{"do": "type", "text": "first"}
{"do": "key", "name": "Tab"}
{"do": "type", "text": "second"}
{"do": "key", "name": "Tab"}
{"do": "type", "text": "more than there is room for"}
{"do": "key", "name": "Tab", "shift": true}
{"do": "key", "name": "Tab", "shift": true}
{"do": "key", "name": "Tab", "shift": true}
{"do": "type", "text": "last"}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string fields = test::RunCommand(run + "play form.pdf events out.pdf > played && " +
                                              test::BuiltFile("pdfhost") + " fields out.pdf")
                                 .output;
  EXPECT_THAT(fields, HasSubstr(R"("f[0].s[0].d[0]", "value": "first")"));
  EXPECT_THAT(fields, HasSubstr(R"("f[0].s[0].c[0]", "value": "second")"));
  EXPECT_THAT(fields, HasSubstr(R"("f[0].a[0]", "value": "last")"));
  // The text ends where the field is full, here in the middle of the phrase and with the space
  // kept.
  EXPECT_THAT(fields, HasSubstr(R"("f[0].b[0]", "value": "more than there ")"));
  EXPECT_THAT(fields, testing::Not(HasSubstr("room for")));
}

// Other programs show what the packets say.
TEST(FormVerbs, PacketsBehindPdfFieldsGetTheirValues) {
  // Two listings are checked here. Entries with a "type" come from PDF fields, and those without
  // one from the XFA form. The field b has no PDF field and appears in the second kind only.
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  // The value of c is calculated from a with a 7 behind it. Its exit script sets a to null, which
  // the second fill below must not let through to the saved values.
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f'><pageSet><pageArea><contentArea "
      "w='99pt' h='99pt'/><medium short='99pt' long='99pt'/></pageArea></pageSet><field name='a'/><field "
      "name='b'><value><text>old</text></value></field><field name='c'><calculate><script>concat(a, 7)"
      "</script></calculate><event activity='exit'><script>a = null</script></event></field></subform>"
      "</template></xdp:xdp>");
  // The children are added before their parent, so its number is computed in advance: they take
  // the next two numbers after the packets, and the parent the third. An object added in between
  // would make the reference wrong.
  const std::string parent = std::to_string(std::stoi(packets) + 3) + " 0 R";
  const std::string widget = "/FT/Tx/Subtype/Widget/Rect[0 0 9 9]/Parent " + parent + ">>";
  const std::string kids = "[" + pdf.Add("<</T(a[0])" + widget) + " " + pdf.Add("<</T(c[0])" + widget) + "]";
  const std::string top = pdf.Add("<</T(f[0])/Kids" + kids + ">>");
  pdf.AddPage("", "/Annots" + kids);
  pdf.AddToCatalog("/AcroForm<</Fields[" + top + "]/XFA " + packets + ">>");
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  test::WriteFile(folder.Path("values"), R"({"f[0].a[0]": "new"})");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string fields = test::RunCommand(run + "fill form.pdf values out.pdf 2>&1 && " +
                                              test::BuiltFile("pdfhost") + " fields out.pdf")
                                 .output;
  EXPECT_THAT(fields, HasSubstr(R"({"name": "f[0].a[0]", "value": "new")"));
  EXPECT_THAT(fields, HasSubstr(R"({"name": "f[0].b[0]", "value": "old")"));
  // This one has a type: the calculated value went on from the XFA form into the PDF field,
  // although the fill gave only a.
  EXPECT_THAT(fields, HasSubstr(R"({"name": "f[0].c[0]", "type": "text", "value": "new7")"));

  // Also those that a script would take away again: the PDF field keeps them.
  test::WriteFile(folder.Path("values"), R"({"f[0].a[0]": "new", "f[0].c[0]": "own"})");
  EXPECT_THAT(test::RunCommand(run + "fill form.pdf values out.pdf && " + test::BuiltFile("pdfhost") +
                               " fields out.pdf")
                  .output,
              HasSubstr(R"({"name": "f[0].a[0]", "value": "new")"));

  // What they calculate shows at once.
  test::WriteFile(folder.Path("events"), R"({"do": "key", "name": "Tab"}
{"do": "type", "text": "typed"}
{"do": "key", "name": "Tab"}
{"do": "key", "name": "A", "ctrl": true}
{"do": "key", "name": "C", "ctrl": true}
)");
  // The keys copy the second field right after the first was left, and the clipboard content is
  // printed. So "typed7" shows that the calculation had reached the PDF field during the session,
  // not just on saving.
  EXPECT_THAT(test::RunCommand(run + "play form.pdf events played.pdf").output, HasSubstr("typed7"));
}

TEST(FormVerbs, PdfFieldsShowValuesAsTheirXfaFormFormatsThem) {
  test::PdfBuilder pdf;
  // The field is numeric, and its picture for display has a currency sign, a group separator and
  // two decimal places.
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f'><pageSet><pageArea><contentArea "
      "w='99pt' h='99pt'/><medium short='99pt' long='99pt'/></pageArea></pageSet><field name='a'><ui>"
      "<numericEdit/></ui><value><decimal/></value><format><picture>num{$z,zz9.99}</picture></format></field>"
      "</subform></template></xdp:xdp>");
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  // The PDF field itself has no format. Its full name equals the path of the XFA field, index
  // brackets included, which is how the two belong together.
  const std::string field = pdf.Add("<</T(f[0].a[0])/FT/Tx/Subtype/Widget/Rect[9 9 90 30]/DA(/F 9 Tf 0 g)>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]/DR<</Font<</F " + font + ">>>>/XFA " + packets + ">>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  // A number is shown by the picture: 1234.5 gets a comma and a second decimal place. A text that
  // is not a number cannot be formatted and is shown as it was given.
  const std::pair<std::string, std::string> cases[] = {
      {"1234.5", "$1,234.50"}, {"some ten", "some ten"}};  // the form has no use for it
  for (const auto& [value, shown] : cases) {
    test::WriteFile(folder.Path("values"), R"({"f[0].a[0]": ")" + value + "\"}");
    const std::string text = test::RunCommand("cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") +
                                              " fill form.pdf values out.pdf 2>&1 && pdftotext out.pdf -")
                                 .output;
    // The page text is compared from its start, so leftover characters in front of the value would
    // fail, while line ends after it do not matter.
    EXPECT_THAT(text, testing::StartsWith(shown));
  }
}

// Events in a form of PDF fields are those of the XFA fields below them.
TEST(FormVerbs, PdfFieldsRunTheScriptsOfTheirXfaForm) {
  // Differs from XfaScript only in its name; it is kept as a lambda beside note, which builds on
  // it.
  const auto on = [](const std::string& activity, const std::string& script) {
    return "<event activity='" + activity + "'><script contentType='application/x-javascript'>" + script +
           "</script></event>";
  };
  // Appends the name of an event to the log field. The full path to it is needed, because the
  // script runs from different fields. Its value becomes the order in which the events came.
  const auto note = [&](const std::string& activity) {
    return on(activity, "f.log.rawValue = (f.log.rawValue || '') + '" + activity + " ';");
  };
  test::PdfBuilder pdf;
  // The date has two pictures: it is typed as month, day and year, and shown as day, month and
  // year with dots. The log field stands last and has no events of its own.
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f'><pageSet><pageArea><contentArea "
      "w='99pt' h='99pt'/><medium short='99pt' long='99pt'/></pageArea></pageSet><field name='text'>" +
          note("mouseEnter") + note("enter") + note("exit") +
          on("change", "if (xfa.event.change == 'x') xfa.event.change = 'XX';") +
          "</field><field "
          "name='day'><ui><dateTimeEdit/><picture>date{MM/DD/YYYY}</picture></ui><value><date/>"
          "</value><format><picture>date{DD.MM.YYYY}</picture></format></field><field name='button'><ui>"
          "<button/></ui>" +
          note("click") +
          "</field><field name='mark'><ui><checkButton/></ui><items><text>Yes</text></items>" +
          note("change") + "</field><field name='log'/></subform></template></xdp:xdp>");
  const std::string look = pdf.AddStream("/BBox[0 0 9 9]", "");
  // The names must match those of the template, since they are the link to its fields. The mark
  // has looks for Yes and Off, the first being the text in the template's items.
  const std::pair<std::string, std::string> kinds[] = {
      {"text", "/FT/Tx"},
      {"day", "/FT/Tx"},
      {"button", "/FT/Btn/Ff 65536"},
      {"mark", "/FT/Btn/AS/Off/AP<</N<</Yes " + look + "/Off " + look + ">>>>"},
      {"log", "/FT/Tx"}};
  std::string fields, events;
  // Widgets of height 9 are stacked downwards in steps of 15 from 80, so the last one, the log, is
  // at 20 and they do not overlap.
  int y = 80;
  for (const auto& [name, kind] : kinds) {
    fields += pdf.Add("<</T(f[0]." + name + "[0])/Subtype/Widget/Rect[9 " + std::to_string(y) + " 90 " +
                      std::to_string(y + 9) + "]" + kind + ">>") +
              " ";
    // The log is not clicked, as the focus would serve no purpose there. Each click on the next
    // field is also what leaves the one before, and so triggers its exit event.
    if (name != "log") events += R"({"do": "click", "field": "f[0].)" + name + "[0]\"}\n";
    if (name == "text") events += "{\"do\": \"type\", \"text\": \"axb\"}\n";
    if (name == "day") events += "{\"do\": \"type\", \"text\": \"03/04/2021\"}\n";
    y -= 15;
  }
  pdf.AddPage("", "/MediaBox[0 0 99 99]/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]/XFA " + packets + ">>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  test::WriteFile(folder.Path("events"), events);
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost");
  const std::string saved = test::RunCommand(run + " play form.pdf events out.pdf 2>&1 && " +
                                             test::BuiltFile("pdfhost") + " fields out.pdf")
                                .output;
  // The "x" of "axb" was doubled by the change script of the XFA field, and the PDF field has
  // taken over the result.
  EXPECT_THAT(saved, HasSubstr(R"("f[0].text[0]", "type": "text", "value": "aXXb")"));
  // Typed as 03/04/2021, stored as 2021-03-04, shown as 04.03.2021. Day and month differ, so a
  // mix-up of the two pictures would be seen.
  EXPECT_THAT(saved, HasSubstr(R"("f[0].day[0]", "value": "2021-03-04", "shown": "04.03.2021")"));
  // The text field gives the first three names, the button "click" and the mark "change". The
  // script puts a space behind each name, hence the one at the end.
  EXPECT_THAT(saved,
              HasSubstr(R"("f[0].log[0]", "type": "text", "value": "mouseEnter enter exit click change )"));
}

// The tick opens and shows what stands around the number. Tab goes from the tick to the log and on to the
// number, though the page lists them the other way round.
TEST(FormVerbs, PdfFieldsOpenShowAndFollowOneAnotherAsTheirXfaFormSays) {
  // The target may be a path, as in "flat.number", for a field that is inside a subform.
  const auto leading_to = [](const std::string& next) {
    return "<traversal><traverse ref='" + next + "'/></traversal>";
  };
  test::PdfBuilder pdf;
  // The number has no restriction of its own; the subform around it is closed and hidden, and the
  // script of the tick lifts both from there.
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb'><pageSet><pageArea>"
      "<contentArea w='99pt' h='99pt'/><medium short='99pt' long='99pt'/></pageArea></pageSet><field "
      "name='tick' w='9pt' h='9pt'><ui><checkButton/></ui><items><text>Yes</text></items>" +
          XfaScript("change", "flat.access = 'open'; flat.presence = 'visible';") + leading_to("log") +
          "</field><subform name='flat' access='readOnly' presence='hidden'><field name='number' w='99pt' "
          "h='9pt'/></subform><field name='log' w='99pt' h='9pt'>" +
          XfaScript("enter", "this.rawValue = '26-';") + leading_to("flat.number") +
          "</field></subform></template></xdp:xdp>");
  const std::string look = pdf.AddStream("/BBox[0 0 9 9]", "");
  const std::string widget = "/Subtype/Widget/Rect[9 ";
  // The PDF side starts in the matching state: field flag 1 is read-only and annotation flag 2 is
  // hidden. Both have to be cleared for the typing and for the text on the page. Being first in
  // the list, it would also come first in a page's own Tab order.
  const std::string number = pdf.Add("<</T(f[0].flat[0].number[0])/FT/Tx/Ff 1/F 2" + widget + "9 90 20]>>");
  const std::string fields = number + " " + pdf.Add("<</T(f[0].log[0])/FT/Tx/F 4" + widget + "30 90 40]>>") +
                             " " +
                             pdf.Add("<</T(f[0].tick[0])/FT/Btn/F 4/AS/Off/AP<</N<</Yes " + look + "/Off " +
                                     look + ">>>>" + widget + "50 20 60]>>");
  pdf.AddPage("", "/MediaBox[0 0 99 99]/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]/XFA " + packets + ">>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].tick[0]"}
{"do": "key", "name": "Tab"}
{"do": "type", "text": "7"}
{"do": "key", "name": "Tab"}
{"do": "type", "text": "4B"}
{"do": "commit"}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost");
  const std::string saved =
      test::RunCommand(run + " play form.pdf events out.pdf 2>&1 && " + test::BuiltFile("pdfhost") +
                       " fields out.pdf && pdftotext out.pdf -")
          .output;
  // The enter script put "26-" into the field as the focus arrived, and the typed 7 was added
  // behind it.
  EXPECT_THAT(saved, HasSubstr(R"("f[0].log[0]", "type": "text", "value": "26-7")"));
  EXPECT_THAT(saved, HasSubstr(R"("f[0].flat[0].number[0]", "type": "text", "value": "4B")"));
  // Read from the page by another program, this shows that the widget is no longer hidden in the
  // saved file.
  EXPECT_THAT(saved, HasSubstr("4B\n"));
}

// Enters a number, leaves the field so that it is formatted, comes back and corrects it. The
// correction must work on an editable form of the number, not on the formatted text.
TEST(FormVerbs, NumbersInPdfFieldsOverAnXfaFormCanBeCorrected) {
  const std::string in_hundreds = "<format><picture>num{z,zzz,zz9.99}</picture></format>";
  const struct {
    // The key is a piece of JSON and not a bare name, so it can bring a modifier along, as in the
    // case that selects everything.
    std::string name, field, first, key, second, value;
  } cases[] = {
      {"plain", "", "1500", R"("End")", "0", "15000"},
      {"german", in_hundreds, "20000,5", R"("Home")", "1", "120000.5"},
      {"checked",
       in_hundreds +
           "<event activity='change'><script contentType='application/x-javascript'>if (!/^[0-9]*$/.test("
           "xfa.event.fullText)) xfa.event.change = '';</script></event>",
       "x1600", R"("A", "ctrl": true)", "4500", "4500"},
      {"zeros", "<format><picture>null{'0.00'}|num{z,zz9.99}</picture></format>", "12", R"("End")", "0",
       "120"},
      {"refused", "", "10-", R"("End")", "7", "7"},
  };
  test::PdfBuilder pdf;
  std::string xfa_fields, pdf_fields, events;
  int y = 80;
  for (const auto& c : cases) {
    // One case needs the locale with the decimal comma; the same picture is then read with other
    // separators.
    const std::string locale = c.name == "german" ? "de_DE" : "en_US";
    xfa_fields += "<field name='" + c.name + "' locale='" + locale +
                  "'><ui><numericEdit/></ui><value><decimal/></value>" + c.field + "</field>";
    pdf_fields += pdf.Add("<</T(f[0]." + c.name + "[0])/FT/Tx/Subtype/Widget/Rect[9 " + std::to_string(y) +
                          " 90 " + std::to_string(y + 9) + "]>>") +
                  " ";
    const std::string click = R"({"do": "click", "field": "f[0].)" + c.name + "[0]\"}\n";
    const auto type = [](const std::string& text) { return R"({"do": "type", "text": ")" + text + "\"}\n"; };
    const std::string leave = "{\"do\": \"key\", \"name\": \"Tab\"}\n";
    // The Tab after the first entry matters: it commits and formats the number. Without it the
    // second click would stay within the same editing.
    events += click + type(c.first) + leave + click + R"({"do": "key", "name": )" + c.key + "}\n" +
              type(c.second) + leave;
    y -= 15;
  }
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f'><pageSet><pageArea><contentArea "
      "w='99pt' h='99pt'/><medium short='99pt' long='99pt'/></pageArea></pageSet>" +
          xfa_fields + "</subform></template></xdp:xdp>");
  pdf.AddPage("", "/MediaBox[0 0 99 99]/Annots[" + pdf_fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + pdf_fields + "]/XFA " + packets + ">>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  test::WriteFile(folder.Path("events"), events);
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  const std::string fields =
      test::RunCommand(run + "play form.pdf events out.pdf > log && " + run + "fields out.pdf").output;
  for (const auto& c : cases)
    EXPECT_THAT(fields, HasSubstr("\"f[0]." + c.name + "[0]\", \"value\": \"" + c.value + "\""));
}

// A bad event ends the run with its line number, even after good ones, and the events before it do
// not lead to a saved file.
TEST(FormVerbs, BadEventsLeaveNoFile) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  // These cover JSON cut short, unknown events and fields, a page beyond the last, a point with
  // one coordinate, a value of the wrong type, and an entry that the event does not know. Unknown
  // entries are refused, not ignored.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"do": "click")", "not a JSON object"},
      {R"({"do": "jump"})", "there is no event \"jump\""},
      {R"({"do": "click", "field": "nobody"})", "there is no field \"nobody\""},
      {R"({"do": "click", "page": 2, "at": [1, 1]})", "there is no page 2"},
      {R"({"do": "click", "page": 1, "at": [1]})", "\"at\" must be a point, [x, y]"},
      {R"({"do": "type", "text": 7})", "\"text\" must be a text"},
      {R"({"do": "commit", "now": true})", "\"now\" has no meaning here"},
  };
  for (const auto& [line, message] : cases) {
    test::WriteFile(folder.Path("events"), "{\"do\": \"commit\"}\n" + std::string(line));
    const test::CommandResult result = test::RunCommand(
        "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " play form.pdf events out.pdf 2>&1");
    EXPECT_EQ(result.output, "pdfhost: events:2: " + std::string(message) + "\n");
    EXPECT_EQ(result.status, 1);
    EXPECT_FALSE(std::filesystem::exists(folder.Path("out.pdf")));
  }
}

// Four different reasons for a failed stamp must each have their own message, with the kind of
// stamp named in it.
TEST(FormVerbs, AStampThatCannotBeMadeSaysWhy) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  std::string nested;
  // Opens 99,999 graphics states without closing one, which makes the content too deep to be
  // worked on. Only the last case gets as far as this; the others fail for reasons of their own
  // first.
  for (int i = 0; i < 99'999; ++i) nested += "q ";
  pdf.AddPage(nested);
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  // Each text completes an event that is opened below, starting with the kind. The escapes in the
  // header are a surrogate pair for U+10FFFF, a code point that stands for no character. The
  // footer asks to start on page 2 of a document with one page.
  const std::pair<const char*, const char*> cases[] = {
      {R"("watermark", "text": "")", "no watermark can be made: the text is empty"},
      {R"("header", "text": "\udbff\udfff")",
       "no header can be made: no font has all characters of the text"},
      {R"("footer", "text": "x", "first": 2, "replace": true)",
       "no footer can be made: there are no such pages"},
      {R"("header", "text": "x")",
       "no header can be made: the content of a page is too large or nested too deeply"},
  };
  for (const auto& [stamp, message] : cases) {
    test::WriteFile(folder.Path("events"), "{\"do\": \"stamp\", \"kind\": " + std::string(stamp) + "}");
    const test::CommandResult played = test::RunCommand(
        "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " play in.pdf events out.pdf 2>&1");
    EXPECT_EQ(played.output, "pdfhost: " + std::string(message) + "\n");
  }
}

// Every event for which a document may hold an action, and every kind of action that an application carries
// out.
TEST(FormVerbs, DocumentsReachTheirApplication) {
  // The script is written into a PDF string, which is itself enclosed in parentheses; those of the
  // call are therefore escaped.
  const auto say = [](const std::string& what) {
    return "<</S/JavaScript/JS(app.alert\\('" + what + "'\\))>>";
  };
  test::PdfBuilder pdf;
  // Links are 9 wide and set 10 apart, so the link at 20 is hit by a click at 25. The clicks in
  // the events are worked out this way.
  const auto link = [&](int left, const std::string& entries) {
    return "<</Subtype/Link/Rect[" + std::to_string(left) + " 0 " + std::to_string(left + 9) + " 9]" +
           entries + ">>";
  };
  // The last link is not clicked. Its actions run because the page that holds it is opened, seen,
  // closed and taken away.
  pdf.AddPage("", "/MediaBox[0 0 99 99]/AA<</O" + say("page opens") + "/C" + say("page closes") +
                      ">>/Annots[" + link(0, "/A<</S/Named/N/NextPage>>") +
                      link(10, "/A<</S/URI/URI(http://a)>>") + link(20, "/A<</S/URI/URI(http://b)>>") +
                      link(30, "/A<</S/Named/N/Print>>") +
                      link(40, "/AA<</PO" + say("link opens") + "/PV" + say("link is seen") + "/PC" +
                                   say("link closes") + "/PI" + say("link goes") + ">>") +
                      "]");
  const std::string second = pdf.AddPage("");
  const std::string item = pdf.Add("<</Title(Two)/Dest[" + second + "/Fit]>>");
  // The interval fires at 400 and 800 milliseconds, and the timeout at 1000 stops it, which gives
  // two ticks. The same timeout asks a question and shows the answer in a message.
  pdf.AddToCatalog(
      "/Outlines<</First<</Title(One)/A" + say("bookmark") + "/Next " + item + ">>>>/OpenAction" +
      say("opens") + "/AA<</WC" + say("closes") + "/WS" + say("saves") + "/DS" + say("saved") + "/WP" +
      say("prints") + "/DP" + say("printed") +
      ">>/Names<</JavaScript<</Names[(s)<</S/JavaScript/JS("
      "var t = app.setInterval\\('app.alert\\(\"tick\"\\)', 400\\);"
      "app.setTimeOut\\('app.clearInterval\\(t\\); app.alert\\(app.response\\(\"who?\"\\)\\)', 1000\\);"
      ")>>]>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  // Permission is given for one of the two addresses, so the other is refused. The answer is laid
  // ready before the wait in which the question comes, and the 5000 milliseconds are longer than
  // the timers need.
  test::WriteFile(folder.Path("events"), R"({"do": "permit", "target": "http://a"}
{"do": "click", "page": 1, "at": [5, 5]}
{"do": "click", "page": 1, "at": [15, 5]}
{"do": "click", "page": 1, "at": [25, 5]}
{"do": "click", "page": 1, "at": [35, 5]}
{"do": "answer", "text": "Ada"}
{"do": "wait", "milliseconds": 5000}
{"do": "bookmark", "title": "One"}
{"do": "bookmark", "title": "Two"}
{"do": "print"}
{"do": "close", "page": 1}
)");
  // Repaint lines are dropped, since they are not what is tested, and the JSON marks and two
  // labels are stripped to leave a plain list.
  const test::CommandResult played = test::RunCommand(
      "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") +
      R"( play form.pdf events out.pdf | grep -v repaint | sed -E 's/[{}"]//g; s/host: |text: //g')");
  // The order is the point of the test. Clicking the Print link gives just a command to the
  // application, whereas the print event runs the scripts before and after printing. Closing the
  // page ends its link first and then the page, and the scripts around saving and closing come
  // last, from the end of the run.
  EXPECT_EQ(played.output, R"(message, opens
message, page opens
message, link opens
message, link is seen
page, page: 2
open, http://a
refused access, http://b
command, Print
refused access, )" + folder.Path("form.pdf") +
                               R"(
message, tick
message, tick
question, who?
message, Ada
message, bookmark
page, page: 2
message, prints
message, printed
message, link goes
message, link closes
message, page closes
message, saves
message, saved
message, closes
)");
}

TEST(FormVerbs, PlayDrawsOnThePage) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  test::WriteFile(folder.Path("events"), R"({"do": "tool", "name": "ellipse"}
{"do": "drag", "page": 1, "from": [20, 20], "to": [80, 60]}
)");
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  // The form has fields but no page content, so an object found later must come from the drawing.
  EXPECT_EQ(test::RunCommand(run + "objects form.pdf 1").output, "");
  test::RunCommand(run + "play form.pdf events out.pdf");
  // The ellipse has become content of the page, a path, and is still there when the file is read
  // again.
  EXPECT_THAT(test::RunCommand(run + "objects out.pdf 1").output, HasSubstr(R"("kind": "path")"));
}

// Builds a form with a script for the whole document, and a field whose own check throws as long
// as the value is "old". The given script is placed inside a PDF string, so its parentheses have
// to be escaped by the caller.
std::string FormWithDocumentScript(const std::string& script) {
  test::PdfBuilder pdf;
  const std::string field = pdf.Add(
      "<</T(name)/FT/Tx/V(old)/Subtype/Widget/Rect[10 10 90 30]/DA(/F 9 Tf)/AA<</V<</S/JavaScript/JS("
      "if \\(getField\\('name'\\).value == 'old'\\) throw 'x')>>>>>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>/Names<</JavaScript<</Names[(s)<</S/JavaScript/JS(" +
                   script + ")>>]>>>>");
  return pdf.Build();
}

// A library that is none stands in for one that is not there.
TEST(FormVerbs, ItIsSaidWhenTheScriptEngineIsMissing) {
  // The folder holds a file with the library's name and no content. With LD_LIBRARY_PATH set to
  // the current folder it is found before an installed one, and loading it fails.
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("libnode.so.108"), "");
  test::WriteFile(folder.Path("values"), R"({"name": "new"})");
  const std::string fill = "cd " + folder.Path("") + " && LD_LIBRARY_PATH=. " + test::BuiltFile("pdfhost") +
                           " fill form.pdf values out.pdf 2>&1";
  test::WriteFile(folder.Path("form.pdf"), FormWithDocumentScript("getField\\('name'\\).value = 'first'"));
  EXPECT_EQ(test::RunCommand(fill).output,
            "pdfhost: The document's scripts can't run: libnode.so.108 is not installed.\n");
  // A form without scripts is filled without a word in the same folder. The engine is therefore
  // loaded when a script needs it and not at the start of the program, and this has to stay so.
  test::WriteFile(folder.Path("form.pdf"), Form());
  EXPECT_EQ(test::RunCommand(fill).output, "");
}

// The events come through a pipe, so the document is open by the time that they can be written.
TEST(FormVerbs, WhatAnotherProgramHasSavedMeanwhileStays) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  test::WriteFile(folder.Path("new"), "saved by another program");
  // The output has the name of the input. Opening the pipe for writing waits until the program
  // reads from it, then the file is replaced, and closing descriptor 9 ends the events with none
  // given. The wait hands on the exit status of the program, which runs in the background.
  const test::CommandResult played = test::RunCommand(
      "cd " + folder.Path("") + " && mkfifo events && (" + test::BuiltFile("pdfhost") +
      " play form.pdf events form.pdf 2>&1 & exec 9>events; mv new form.pdf; exec 9>&-; wait $!)");
  EXPECT_EQ(played.output,
            "pdfhost: form.pdf: not written, since another program has replaced it meanwhile\n");
  EXPECT_EQ(played.status, 1);
  // The message alone would not do: the content shows that the other program's file was left as it
  // was.
  EXPECT_EQ(test::ReadFile(folder.Path("form.pdf")), "saved by another program");
}

// Whatever a document's script does, the fill has to end, succeed and write its file; the
// difference lies in what is said about the script.
TEST(FormVerbs, ScriptsRunAndEnd) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("values"), R"({"name": "new"})");
  // The old output is removed before each run. Otherwise the file of an earlier case would satisfy
  // the check at the end of the loop.
  const std::string run = "cd " + folder.Path("") + " && rm -f out.pdf; " + test::BuiltFile("pdfhost") + " ";
  constexpr char kSwitchedOff[] =
      "pdfhost: A script of the document took too long. Its scripts are switched off.\n";
  constexpr char kUndone[] =
      "pdfhost: A script of the document needs too much time or memory. It was undone, and the document's "
      "scripts are switched off.\n";
  // The plain endless loop can be interrupted, and is. The three after it spend their time or
  // memory inside single built-in calls, and get the message that the script was undone. A script
  // with an error, and the one that doubles a field's value over and over, end without a message.
  const struct {
    const char *script, *said;
  } cases[] = {
      {"getField\\('name'\\).value = 'first'", ""},
      {"nonsense", ""},
      {"for \\(;;\\);", kSwitchedOff},
      {"var a = []; a.length = 4e9; a.sort\\(\\)", kUndone},
      {"'x'.repeat\\(5e8\\).split\\(''\\)", kUndone},
      {"new Array\\(1e8\\).fill\\(1\\)", kUndone},
      {"var f = getField\\('name'\\); for \\(;;\\) f.value += f.value", ""},
  };
  for (const auto& [script, said] : cases) {
    SCOPED_TRACE(script);
    test::WriteFile(folder.Path("form.pdf"), FormWithDocumentScript(script));
    const test::CommandResult result = test::RunCommand(run + "fill form.pdf values out.pdf 2>&1");
    EXPECT_EQ(result.output, said);
    EXPECT_EQ(result.status, 0);
    EXPECT_TRUE(std::filesystem::exists(folder.Path("out.pdf")));
  }
}

// Runs the field's script once for each of 60 entries, one of which starts work that cannot be
// interrupted, and checks that the effects before it and the entries after it are kept.
TEST(FormVerbs, AScriptThatCannotBeStoppedCostsOnlyItself) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  // The script first shows the value and then, for 57 alone, sorts an array of four thousand
  // million places. Its alert is part of the script's effects, and is undone with it.
  const std::string field = pdf.Add(
      "<</T(name)/FT/Tx/Subtype/Widget/Rect[10 10 90 30]/DA(/F 9 Tf)/AA<</V<</S/JavaScript/JS("
      "app.alert\\(event.value\\); if \\(event.value == 57\\) { var a = []; a.length = 4e9; a.sort\\(\\) "
      "})>>>>>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
  test::WriteFile(folder.Path("form.pdf"), pdf.Build());
  std::string events, alerts;
  for (int i = 0; i < 60; ++i) {
    events += R"({"do": "click", "field": "name"}
{"do": "key", "name": "A", "ctrl": true}
{"do": "type", "text": ")" +
              std::to_string(i) + "\"}\n{\"do\": \"commit\"}\n";
    // Alerts are expected for 0 to 56. The one for 57 was undone, and for 58 and 59 the scripts
    // are switched off.
    if (i < 57) alerts += R"({"host": "message", "text": ")" + std::to_string(i) + "\"}\n";
  }
  test::WriteFile(folder.Path("events"), events);
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  EXPECT_EQ(test::RunCommand(run + "play form.pdf events out.pdf 2>/dev/null | grep message").output, alerts);
  // Typing still works after that: the last entry is stored, though no script has checked it.
  EXPECT_THAT(test::RunCommand(run + "fields out.pdf").output, HasSubstr(R"("value": "59")"));
}

}  // namespace
