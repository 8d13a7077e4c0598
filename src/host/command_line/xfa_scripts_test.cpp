/*
 * Checks how scripts in XFA forms act together with typing, undo, redo, reset and saving.
 * ScriptedForm wraps a piece of template in a one-page PDF, with or without PDF fields beside it.
 * The tests write events as lines of JSON, let "pdfhost play" carry them out on the form and save
 * the result, and then mostly read the saved file with "pdfhost fields". Values are therefore
 * judged by what is left in the file; only the test of a repeated question reads the output of
 * play itself.
 */
#include <gmock/gmock.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

// The content type marks the script as JavaScript; a bare script element is FormCalc, as in the
// case that uses Sum. The text goes into the XML unescaped, so a script here must do without "<"
// and "&".
std::string Script(const std::string& text) {
  return "<script contentType='application/x-javascript'>" + text + "</script>";
}

// Without PDF fields, the form lays out its own pages.
std::string ScriptedForm(const std::string& content, const std::vector<std::string>& pdf_fields) {
  test::PdfBuilder pdf;
  // The content is put inside the subform f, which is why the field names in the tests start with
  // "f[0].". The page area is as large as the MediaBox below, 99 by 200 points.
  const std::string packets = pdf.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb'><pageSet><pageArea>"
      "<contentArea w='99pt' h='200pt'/><medium short='99pt' long='200pt'/></pageArea></pageSet>" +
          content + "</subform></template></xdp:xdp>");
  // One empty appearance is enough for all widgets and states, as the tests look at values and not
  // at pixels.
  const std::string look = pdf.AddStream("/BBox[0 0 9 9]", "");
  std::string fields;
  int y = 180;
  for (const std::string& field : pdf_fields) {
    // Each widget gets the states 1, 2 and Off, so that the same code serves text fields and check
    // boxes with either value. What sets a field apart, its name, type and flags, comes from the
    // caller.
    fields += pdf.Add("<</Subtype/Widget/F 4/Rect[0 " + std::to_string(y) + " 90 " + std::to_string(y + 15) +
                      "]/AP<</N<</1 " + look + "/2 " + look + "/Off " + look + ">>>>" + field + ">>") +
              " ";
    // Boxes 15 points high at steps of 20 leave gaps of 5. The first starts at 180 and the tenth
    // at 0; more would leave the page.
    y -= 20;
  }
  pdf.AddPage("", "/MediaBox[0 0 99 200]/Annots[" + fields + "]");
  // NeedsRendering tells a viewer to lay the pages out from the template. It is set only if there
  // are no widgets, so an empty pdf_fields selects the other way of showing the same form.
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]/XFA " + packets + ">>" +
                   (fields.empty() ? "/NeedsRendering true" : ""));
  return pdf.Build();
}

TEST(XfaScripts, LeaveFieldsAsPeopleExpect) {
  // The text ends with ">", so it closes the start tag of the field that it is put into.
  const std::string size = " w='90pt' h='15pt'>", text = "<ui><textEdit/></ui>",
                    button = "<ui><button/></ui><event activity='click'>";
  // The last expression is the verdict: false refuses "bad". Before that the script takes the
  // focus back to the field.
  const std::string checked =
      "<field name='a'" + size + text + "<validate scriptTest='error'>" +
      Script("if (this.rawValue == 'bad') { xfa.host.setFocus(this); false; } else true;") +
      "</validate></field><field name='b'" + size + text + "</field>";
  const std::string click_a = R"({"do": "click", "field": "f[0].a[0]"})"
                              "\n",
                    tab = R"({"do": "key", "name": "Tab"})"
                          "\n";
  const auto type = [](const std::string& letters) {
    return R"({"do": "type", "text": ")" + letters + "\"}\n";
  };
  // The first Tab tries to leave with "bad". As the focus goes back to a, "good" has to replace
  // the refused text there; without that it would land in b. Only the second Tab reaches b, for
  // "next".
  const std::string corrected = click_a + type("bad") + tab + type("good") + tab + type("next");
  // T holds the whole path as one name, which is what ties the PDF field to the template's field.
  const std::string pdf_a = "/T(f[0].a[0])/FT/Tx", pdf_b = "/T(f[0].b[0])/FT/Tx";
  const std::string copied = "<field name='a'" + size + text + "<event activity='exit'>" +
                             Script("b.rawValue = this.rawValue;") + "</event></field><field name='b'" +
                             size + text + "</field>";
  // Undoing all must also take back what the exit script wrote into b, not just the typed "x" in
  // a.
  const std::string copied_and_undone = click_a + type("x") + tab + "{\"do\": \"undo\", \"all\": true}\n";
  // A check box that is off at "0" and has the given value when on. The element is left open so
  // that a case can add an event, and each case has to close it. The global binding lets boxes of
  // one name share a value: with box("1") and box("2") both are called t and act as one group.
  const auto box = [&](const std::string& value) {
    return "<field name='t'" + size + "<ui><checkButton/></ui><items><text>" + value +
           "</text><text>0</text></items><bind match='global'/><value><text>0</text></value>";
  };
  // A row that may repeat without limit, as max is -1. The first argument adds attributes to
  // occur, such as "min='0' initial='0'" for a form that starts without rows.
  const auto rows_of = [&](const std::string& occurs, const std::string& event) {
    return "<subform name='r' layout='tb'><occur max='-1' " + occurs + "/><field name='x'" + size + text +
           event + "</field></subform>";
  };
  // Only the last row adds another. With one row the index 0 equals 1 - 1, so the first letter of
  // "Rope" brings row 1; at the second letter 0 is no longer 2 - 1, and nothing is added.
  const std::string growing =
      rows_of("", "<event activity='change'>" +
                      Script("if (this.parent.index == _r.count - 1) _r.addInstance(1);") + "</event>");
  const std::string click_x = R"({"do": "click", "field": "f[0].r[0].x[0]"})"
                              "\n",
                    select_all = R"({"do": "key", "name": "A", "ctrl": true})"
                                 "\n",
                    undo = "{\"do\": \"undo\"}\n";
  // Some expected values show which steps must have run. For the total, two rows of 2 give 4,
  // deleting one gives 2, and the undo has to calculate again before d copies b, or c would hold
  // 2. For the number typed in place of 2, the "1" of "10" already cuts the rows to one and loses
  // Ben; a single undo has to bring back the 2 and both names.
  const struct {
    const char* what;
    std::string content;
    // Several cases come twice, with and without PDF fields, because the same scripts must lead to
    // the same values in both.
    std::vector<std::string> pdf_fields;
    // Typing goes to the field with the focus, so a case may click once and then rely on Tab or on
    // a script's setFocus. An event "menu" stands before the click whose menu it answers, as in
    // the case of the label.
    std::string events;
    // Names are given without the leading "f[0].". An empty string asks for an empty value, not
    // for a missing field. In the case typed over, 7 is added behind the calculated 5, so a is
    // "57" and b, calculated from it, "57!". In that of the label, the script joins the shown
    // "Red" and the saved "r" to "Redr".
    std::vector<std::pair<std::string, std::string>> values;
  } cases[] = {
      {"a refused value", checked, {}, corrected, {{"a[0]", "good"}, {"b[0]", "next"}}},
      {"a refused value of a PDF field",
       checked,
       {pdf_a, pdf_b},
       corrected,
       {{"a[0]", "good"}, {"b[0]", "next"}}},
      {"an undone value that a script had copied",
       copied,
       {},
       copied_and_undone,
       {{"a[0]", ""}, {"b[0]", ""}}},
      {"an undone value of a PDF field that a script had copied",
       copied,
       {pdf_a, pdf_b},
       copied_and_undone,
       {{"a[0]", ""}, {"b[0]", ""}}},
      {"a new row",
       "<subform name='r' layout='tb'><occur max='-1'/><field name='x'" + size + text +
           "</field></subform><field name='a'" + size + button +
           Script("xfa.host.setFocus(_r.addInstance(1).x);") + "</event></field>",
       {},
       click_a + type("new"),
       {{"r[0].x[0]", ""}, {"r[1].x[0]", "new"}}},
      {"the total when a deleted row is back",
       "<field name='a'" + size + button + Script("_r.removeInstance(1);") +
           "</event></field><field name='d'" + size + button + Script("c.rawValue = b.rawValue;") +
           "</event></field><subform name='r' layout='tb'><occur initial='2' max='-1'/><field name='x'" +
           size + "<value><float>2</float></value></field></subform><field name='b'" + size +
           "<calculate><script>Sum(r[*].x)</script></calculate></field><field name='c'" + size + text +
           "</field>",
       {},
       click_a + "{\"do\": \"undo\"}\n" + R"({"do": "click", "field": "f[0].d[0]"})" + "\n",
       {{"c[0]", "4"}}},
      {"rows of which a tick takes one away, when its reset is undone",
       box("1") + "<event activity='change'>" + Script("if (this.rawValue == 1) _r.removeInstance(0);") +
           "</event></field><field name='a'" + size + button + Script("xfa.host.resetData();") +
           "</event></field><subform name='r' layout='tb'><occur initial='3' max='-1'/><field name='x'" +
           size + "<value><text>here</text></value></field></subform>",
       {},
       R"({"do": "click", "field": "f[0].t[0]"}
)" + click_a +
           "{\"do\": \"undo\"}\n",
       {{"t[0]", "1"}, {"r[0].x[0]", "here"}, {"r[1].x[0]", "here"}}},
      {"names that a number has taken away while it was typed, when it is undone in a new row",
       "<field name='a'" + size + text + "<event activity='change'>" +
           Script("_r.setInstances(Number(xfa.event.newText));") + "</event></field>" +
           rows_of("min='0' initial='0'", ""),
       {},
       click_a + type("2") + tab + type("Ada") + tab + type("Ben") + click_a + select_all + type("10") + tab +
           tab + undo,
       {{"a[0]", "2"}, {"r[0].x[0]", "Ada"}, {"r[1].x[0]", "Ben"}}},
      {"rows that have come while others were typed, when all is redone",
       "<field name='a'" + size + button + Script("_r.removeInstance(0);") + "</event></field>" + growing,
       {},
       click_x + type("Rope") + tab + type("Cup") + click_a + click_x + tab + type("Map") + tab +
           type("Tent") + tab + "{\"do\": \"undo\", \"all\": true}\n{\"do\": \"redo\", \"all\": true}\n",
       {{"r[0].x[0]", "Cup"}, {"r[1].x[0]", "Map"}, {"r[2].x[0]", "Tent"}}},
      {"the next row, in which somebody goes on after an undo",
       growing,
       {},
       click_x + type("Rope") + tab + undo + type("Cup"),
       {{"r[0].x[0]", ""}, {"r[1].x[0]", "Cup"}}},
      {"a tick that leads to a PDF field",
       checked + box("1") + "<event activity='click'>" + Script("xfa.host.setFocus('b');") +
           "</event></field>",
       {"/T(f[0].t[0])/FT/Btn/AS/Off", pdf_a, pdf_b},
       R"({"do": "click", "field": "f[0].t[0]"})"
       "\n" +
           type("why"),
       {{"t[0]", "1"}, {"a[0]", ""}, {"b[0]", "why"}}},
      {"a list of names",
       "<field name='a'" + size +
           "<ui><choiceList/></ui><items><text>Maine</text><text>Nevada</text></items>" +
           "</field><field name='b'" + size +
           "<ui><choiceList textEntry='1'/></ui><items><text>Maine</text>" + "</items></field>",
       {},
       click_a + type("nev") + tab + type("ma") + tab,
       {{"a[0]", "Nevada"}, {"b[0]", "ma"}}},
      {"calculations after a reset",
       "<field name='a'" + size + button + Script("xfa.host.resetData();") +
           "</event></field><field name='b'" + size + text + "<calculate>" + Script("'today'") +
           "</calculate></field><field name='c'" + size + text + "</field><field name='d'" + size + button +
           Script("c.rawValue = b.rawValue;") + "</event></field>",
       {},
       click_a + R"({"do": "click", "field": "f[0].d[0]"})" + "\n",
       {{"c[0]", "today"}}},
      {"a reset of radio buttons",
       "<exclGroup name='g'><field name='a'" + size + "<ui><checkButton/></ui><items><text>1</text></items>" +
           "</field></exclGroup><field name='b'" + size + button + Script("xfa.host.resetData();") +
           "</event></field>",
       {},
       R"({"do": "click", "field": "f[0].g[0].a[0]"}
{"do": "click", "field": "f[0].b[0]"}
)",
       {{"g[0]", ""}}},
      {"results without a value",
       "<field name='a'" + size + text + "</field><field name='b'" + size + text + "<calculate>" +
           Script("a.rawValue") + "</calculate></field><field name='c'" + size + text + "<calculate>" +
           Script("this.rawValue = 'seen ' + a.isNull; d.rawValue = null;") +
           "</calculate></field><field name='d'" + size + text + "</field>",
       {},
       click_a + type("x") + tab + click_a + R"({"do": "key", "name": "A", "ctrl": true}
{"do": "key", "name": "Delete"}
)" + tab,
       {{"b[0]", ""}, {"c[0]", "seen true"}}},
      {"a result that was typed over",
       "<field name='a'" + size + text + "<calculate override='ignore'>" + Script("'5'") +
           "</calculate></field><field name='b'" + size + text + "<calculate>" + Script("a.rawValue + '!'") +
           "</calculate></field>",
       {},
       click_a + type("7") + tab,
       {{"a[0]", "57"}, {"b[0]", "57!"}}},
      {"a result over which PDF fields may not be typed, also after an undo",
       "<field name='b'" + size + text + "</field><field name='a'" + size + text + "<calculate>" +
           Script("b.rawValue + '!'") + "</calculate></field>",
       {pdf_a, pdf_b},
       R"({"do": "click", "field": "f[0].b[0]"}
{"do": "type", "text": "x"}
{"do": "commit"}
{"do": "undo"}
)" + click_a +
           type("7") + tab + R"({"do": "click", "field": "f[0].b[0]"})" + "\n" + type("y"),
       {{"a[0]", "y!"}}},
      {"a deleted result of what another program has filled in",
       "<field name='b'" + size + text + "</field><field name='a'" + size + text + "<calculate>" +
           Script("b.rawValue + '!'") + "</calculate></field>",
       {pdf_a + "/V(x!)", pdf_b + "/V(x)"},
       click_a + R"({"do": "key", "name": "A", "ctrl": true}
{"do": "key", "name": "Delete"}
)" + tab,
       {{"a[0]", "x!"}}},
      {"a choice whose label a script asks for",
       "<field name='a'" + size + "<ui><choiceList/></ui><items><text>Red</text></items><items save='1'>" +
           "<text>r</text></items><event activity='change'>" +
           Script("b.rawValue = xfa.event.newText + this.boundItem(xfa.event.newText);") +
           "</event></field><field name='b'" + size + text + "</field>",
       {},
       R"({"do": "menu", "choose": "Red"})"
       "\n" +
           click_a,
       {{"a[0]", "r"}, {"b[0]", "Redr"}}},
      {"a reset of another PDF field",
       checked + box("1") + "</field>" + box("2") + "</field>",
       {pdf_a, "/T(f[0].t[0])/FT/Btn/AS/Off", "/T(f[0].t[1])/FT/Btn/AS/Off",
        "/T(f[0].b[0])/FT/Btn/Ff 65536/A<</S/ResetForm/Fields[(f[0].a[0])]>>"},
       click_a + type("x") + R"({"do": "click", "field": "f[0].t[0]"}
{"do": "click", "field": "f[0].b[0]"}
)",
       {{"a[0]", ""}, {"t[0]", "1"}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A new folder for each case, so that no out.pdf of an earlier one can be read by mistake.
    const test::ScratchFolder folder;
    test::WriteFile(folder.Path("form.pdf"), ScriptedForm(c.content, c.pdf_fields));
    // Many cases end while a field is still being edited. The added commit finishes that entry, so
    // that its value is in the saved file.
    test::WriteFile(folder.Path("events"), c.events + "{\"do\": \"commit\"}\n");
    const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
    // What play prints goes to the log, so the string holds only the output of fields. If play
    // fails, fields does not run, and the search below finds nothing.
    const std::string fields =
        test::RunCommand(run + "play form.pdf events out.pdf > log && " + run + "fields out.pdf").output;
    for (const auto& [name, value] : c.values) {
      // The quotes on both sides make this the full name: "f[0].a[0]" is not found within
      // "f[0].g[0].a[0]".
      const size_t place = fields.find("\"f[0]." + name + "\"");
      // This has to end the test, because substr would throw for a place of npos.
      ASSERT_NE(place, fields.npos) << fields;
      // Cuts out the rest of the field's line, so that the value of another field cannot satisfy
      // the check. The closing quote is part of what is sought; otherwise an expected "5" would
      // also accept "57".
      EXPECT_THAT(fields.substr(place, fields.find("\n", place) - place),
                  testing::HasSubstr("\"value\": \"" + value + "\""));
    }
  }
}

TEST(XfaScripts, WhoKeepsAnInvalidValueIsNotAskedAgainByRedo) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("form.pdf"),
                  ScriptedForm("<field name='a' w='90pt' h='15pt'><ui><textEdit/></ui><validate "
                               "scriptTest='warning'>" +
                                   Script("this.rawValue != 'bad'") + "</validate></field>",
                               {"/T(f[0].a[0])/FT/Tx"}));
  // The commit raises the question about "bad". Undo and redo then bring the same value back,
  // which must not raise it again.
  test::WriteFile(folder.Path("events"), R"({"do": "click", "field": "f[0].a[0]"}
{"do": "type", "text": "bad"}
{"do": "commit"}
{"do": "undo"}
{"do": "redo"}
)");
  const std::string log = test::RunCommand("cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") +
                                           " play form.pdf events out.pdf")
                              .output;
  const size_t question = log.find("\"message\"");
  // Needed beside the next check: without any message both searches would give npos, and the two
  // would be equal. Together they ask for exactly one.
  EXPECT_NE(question, log.npos) << log;
  EXPECT_EQ(log.rfind("\"message\""), question) << log;
}

// Field b depends on a, and c on nothing but the clock. Both allow their results to be typed over,
// but only b is.
TEST(XfaScripts, AResultThatWasTypedOverLastsUntilItsInputChanges) {
  // Starts with the quote that ends the name, so it follows directly on "<field name='a".
  const std::string field = "' w='90pt' h='15pt'><ui><textEdit/></ui>";
  const test::ScratchFolder folder;
  test::WriteFile(
      folder.Path("form.pdf"),
      ScriptedForm("<field name='a" + field + "</field><field name='b" + field +
                       "<calculate override='ignore'>" + Script("'of ' + a.rawValue") +
                       "</calculate></field><field name='c" + field + "<calculate override='ignore'>" +
                       Script("'' + new Date().getTime()") + "</calculate></field>",
                   {}));
  // Selecting all first makes the text replace what is there. When b is reached it already shows
  // "of x", and "mine" has to stand alone.
  const auto type = [](const std::string& name, const std::string& text) {
    return R"({"do": "click", "field": "f[0].)" + name + R"([0]"}
{"do": "key", "name": "A", "ctrl": true}
{"do": "type", "text": ")" +
           text + "\"}\n{\"do\": \"commit\"}\n";
  };
  // The order matters: a is filled in before b is typed over. A change of a afterwards would
  // calculate b again.
  test::WriteFile(folder.Path("first"), type("a", "x") + type("b", "mine"));
  test::WriteFile(folder.Path("second"), type("a", "y"));
  const std::string run = "cd " + folder.Path("") + " && " + test::BuiltFile("pdfhost") + " ";
  // Gives all that fields prints for the saved file, not a single value. The file stays in the
  // folder, so the next call can go on from it.
  const auto value_after = [&](const std::string& events, const std::string& from, const std::string& to) {
    return test::RunCommand(run + "play " + from + " " + events + " " + to + " > log && " + run + "fields " +
                            to)
        .output;
  };
  EXPECT_THAT(value_after("first", "form.pdf", "1.pdf"), testing::HasSubstr("\"value\": \"mine\""));
  // Starts from the file saved by the step before, so these two checks cannot change places. The
  // new "y" in a ends the typed "mine", and b is calculated again.
  EXPECT_THAT(value_after("second", "1.pdf", "2.pdf"), testing::HasSubstr("\"value\": \"of y\""));
  const auto read_again = [&] { return test::RunCommand(run + "fields 2.pdf").output; };
  // Field c gives the time in milliseconds, so two readings of one file differ only if c is
  // calculated at each opening. Were it taken for a result typed over, the stored number would be
  // printed twice.
  EXPECT_NE(read_again(), read_again());  // nobody has typed over the last one
}

}  // namespace
