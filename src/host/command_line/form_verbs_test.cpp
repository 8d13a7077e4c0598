#include <gmock/gmock.h>

#include <filesystem>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

using testing::HasSubstr;

// A form of one page with a text field, a check box and a list.
std::string Form() {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string look = pdf.AddStream("/BBox[0 0 9 9]", "");
  const std::string text =
      pdf.Add("<</T(name)/FT/Tx/MaxLen 9/V(old)/Subtype/Widget/Rect[10 10 90 30]/DA(/F 9 Tf)>>");
  const std::string box = pdf.Add("<</T(box)/FT/Btn/Subtype/Widget/Rect[10 40 20 50]/AP<</N<</on " + look +
                                  "/Off " + look + ">>>>>>");
  const std::string list = pdf.Add(
      "<</T(list)/FT/Ch/Ff 2097152/Opt[(a)[(b)(Bee)](c)]/Subtype/Widget/Rect[10 60 90 99]/DA(/F 9 Tf)>>");
  pdf.AddPage("", "/MediaBox[0 0 100 100]/Annots[" + text + " " + box + " " + list + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + text + " " + box + " " + list + "]/DR<</Font<</F " + font +
                   ">>>>>>");
  return pdf.Build();
}

TEST(FormVerbs, FillWritesWhatFieldsReads) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  test::WriteFile(folder.Path("values"), R"({"name": "Łódź", "box": "on", "list": ["a", "b"]})");
  const test::CommandResult filled =
      test::RunCommand(run + "fill form.pdf values out.pdf 2>&1 && qpdf --check out.pdf && " +
                       test::BuiltFile("pdfhost") + " fields out.pdf && pdftotext out.pdf -");
  EXPECT_EQ(filled.status, 0);
  EXPECT_THAT(filled.output, HasSubstr(R"({"name": "name", "type": "text", "value": "Łódź", "options": [], )"
                                       R"("widgets": [{"page": 1, "box": [10, 10, 90, 30]}]})"));
  EXPECT_THAT(filled.output, HasSubstr(R"("type": "checkbox", "value": "on")"));
  EXPECT_THAT(filled.output,
              HasSubstr(R"("value": ["a", "b"], "options": [["a", "a"], ["b", "Bee"], ["c", "c"]])"));
  EXPECT_THAT(filled.output, HasSubstr("Łódź\n"));
}

TEST(FormVerbs, BadValuesLeaveNoFile) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  const std::pair<const char*, const char*> cases[] = {
      {R"({"name": "x", "nobody": "y"})", "form.pdf: has no field \"nobody\""},
      {R"({"name": 7})", "field \"name\": its value must be a text or a list of texts"},
      {R"({"name": "more than nine"})", "field \"name\": it takes at most 9 characters"},
      {R"({"box": "yes"})", "field \"box\": it has no such state"},
      {R"({"list": "z"})", "field \"list\": it has no such option"},
      {R"({"name": )", "values: not a JSON object of field names and values"},
  };
  for (const auto& [values, message] : cases) {
    test::WriteFile(folder.Path("values"), values);
    const test::CommandResult result = test::RunCommand(
        "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " fill form.pdf values out.pdf 2>&1");
    EXPECT_EQ(result.output, "pdfhost: " + std::string(message) + "\n");
    EXPECT_EQ(result.status, 1);
    EXPECT_FALSE(std::filesystem::exists(folder.Path("out.pdf")));
  }
}

TEST(FormVerbs, PlayWritesWhatFillWrites) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
  test::WriteFile(folder.Path("values"), R"({"name": "Łódź", "box": "on", "list": ["a", "b"]})");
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
  EXPECT_THAT(played.output, HasSubstr(R"({"host": "focus", "page": 1, "box": [10, 10, 90, 30]})"));
  EXPECT_THAT(played.output, HasSubstr("Łódź\n"));
  EXPECT_EQ(test::RunCommand(run + "fields played.pdf").output,
            test::RunCommand(run + "fill form.pdf values filled.pdf && " + run + "fields filled.pdf").output);
}

TEST(FormVerbs, BadEventsLeaveNoFile) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"), Form());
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

TEST(FormVerbs, ScriptsRunAndEnd) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("values"), R"({"name": "new"})");
  const std::string run = "cd " + folder.Path("") + " && rm -f out.pdf; " + test::BuiltFile("pdfhost") + " ";
  constexpr char kSwitchedOff[] =
      "pdfhost: A script of the document took too long. Its scripts are switched off.\n";
  constexpr char kEnded[] =
      "pdfhost: A script of the document needs too much time or memory and can't be stopped.\n";
  const struct {
    const char *script, *said;
    int status;
  } cases[] = {
      {"getField\\('name'\\).value = 'first'", "", 0},
      {"nonsense", "", 0},
      {"for \\(;;\\);", kSwitchedOff, 0},
      {"var a = []; a.length = 4e9; a.sort\\(\\)", kEnded, 1},
      {"'x'.repeat\\(5e8\\).split\\(''\\)", kEnded, 1},
  };
  for (const auto& [script, said, status] : cases) {
    SCOPED_TRACE(script);
    test::WriteFile(folder.Path("form.pdf"), FormWithDocumentScript(script));
    const test::CommandResult result = test::RunCommand(run + "fill form.pdf values out.pdf 2>&1");
    EXPECT_EQ(result.output, said);
    EXPECT_EQ(result.status, status);
    EXPECT_EQ(std::filesystem::exists(folder.Path("out.pdf")), status == 0);
  }
}

}  // namespace
