// Properties of fields, as a dialog changes them.

#include <gmock/gmock.h>

#include <random>

#include "editors/form_fields/button_states.h"
#include "editors/form_fields/field_attributes.h"
#include "editors/form_fields/field_renaming.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

using editors::FieldWidget;

// Field texts, without brackets; "%A" stands for the appearance, empty if none is given. Widgets follow each
// other on one page.
class Dialog : public test::FormSession {
 public:
  explicit Dialog(const std::vector<std::string>& fields, const std::string& page = "",
                  const std::string& appearance = "")
      : FormSession(Build(fields, page, appearance)) {
    Open(0);
  }

  std::string Text(std::u16string_view field) { return Text(&Field(field)->GetDict()); }
  static std::string Text(const CJXQPDF_Object* object) {
    std::string text;
    WritePdfObject(text, object);
    return text;
  }
  FieldWidget At(std::u16string_view name, size_t nth = 0, int turns = 0) {
    return {environment, Field(name)->GetControls().at(nth)->GetWidget(), turns};
  }
  std::vector<std::u16string> Names() {
    std::vector<std::u16string> names;
    for (const CJXQPDF_FormField* field : form().GetInterForm().GetFields())
      names.push_back(field->FormFieldGetFullName());
    std::ranges::sort(names);
    return names;
  }
  bool Rename(std::u16string_view from, std::u16string_view to, size_t nth = 0) {
    bool conflict = false;
    return editors::MakeFieldAttribute(At(from, nth))->SetFieldName(to, conflict);
  }

 private:
  static std::string Build(const std::vector<std::string>& fields, const std::string& page,
                           const std::string& appearance) {
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    const std::string look = pdf.AddStream("/Subtype/Form/BBox[0 0 90 20]", appearance);
    std::string list;
    for (std::string field : fields) {
      for (size_t at; (at = field.find("%A")) != std::string::npos;) field.replace(at, 2, look);
      list += pdf.Add("<</Subtype/Widget/Rect[0 0 90 20]/F 4/DA(/F 12 Tf 0 g)" + field + ">>") + " ";
    }
    pdf.AddPage("", "/Annots[" + list + "]" + page);
    pdf.AddToCatalog("/AcroForm<</Fields[" + list + "]/DR<</Font<</F " + font + ">>>>>>");
    return pdf.Build();
  }
};

TEST(FieldAttributes, EverySetterWritesItsEntry) {
  using Text = CVQZ_PDFFormTextFieldAttribute;
  struct Case {
    const char* entry;
    std::function<bool(Text&)> set;
  };
  const Case cases[] = {
      {"/TU(Say it)", [](Text& a) { return a.SetToolTip(u"Say it"); }},
      {"/F 6", [](Text& a) { return a.SetDisplayMode(editors::DisplayMode::Hidden); }},
      {"/F 36", [](Text& a) { return a.SetDisplayMode(editors::DisplayMode::PrintedOnly); }},
      {"/Ff 2", [](Text& a) { return a.SetRequired(true); }},
      {"/Ff 4096", [](Text& a) { return a.SetMultiline(true); }},
      {"/W 2.5", [](Text& a) { return a.SetBorderWidth(2.5f); }},
      {"/S/I", [](Text& a) { return a.SetBorderStyle(editors::FieldBorder::Inset); }},
      {"/BC[0.2 0.4 0.6]", [](Text& a) { return a.SetBorderColor(0x336699); }},
      {"/BG[1 0 0]", [](Text& a) { return a.SetFillColor(0xFF0000); }},
      {"/DA(/F 12 Tf 1 0 0 rg)", [](Text& a) { return a.SetTextColor(0xFF0000); }},
      {"/DA(/F 9.5 Tf 0 0 0 rg)", [](Text& a) { return a.SetFontSize(9.5f); }},
      {"/Q 2", [](Text& a) { return a.SetAlignment(2); }},
      {"/R 180", [](Text& a) { return a.SetRotation(90) && a.GetRotation() == 90; }},
      {"/DV(new)", [](Text& a) { return a.SetDefaultValue(u"new"); }},
      {"/MaxLen 7", [](Text& a) { return a.SetMaxLength(7); }},
  };
  const auto without_blanks = [](std::string text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
      const bool is_needed = i > 0 && i + 1 < text.size() &&
                             std::isalnum(static_cast<unsigned char>(text[i - 1])) &&
                             (std::isalnum(static_cast<unsigned char>(text[i + 1])) || text[i + 1] == '.');
      if ((text[i] != ' ' && text[i] != '\n') || is_needed || text[i - 1] == 'f') result += text[i];
    }
    return result;
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.entry);
    Dialog dialog({"/T(a)/FT/Tx/V(old)/DV(old)"}, "/Rotate 90");
    Text attribute(dialog.At(u"a", 0, /*turns=*/1));
    ASSERT_TRUE(c.set(attribute));
    EXPECT_TRUE(dialog.sdk().IsDocumentChanged());
    EXPECT_THAT(without_blanks(dialog.Text(u"a")), testing::HasSubstr(without_blanks(c.entry)));
    const bool shows = c.entry[1] != 'T' && c.entry[1] != 'F' && c.entry[1] != 'M';
    EXPECT_TRUE(!shows || dialog.Field(u"a")->GetDict().KeyExist("AP"));
  }
}

// Other programs write no entries for the frame that they draw around a box.
TEST(FieldAttributes, ACheckBoxKeepsTheFrameThatItsAppearanceDraws) {
  const struct {
    const char *drawn, *looks;
  } kCases[] = {
      {"0 0 1 RG 2 w 1 1 88 18 re S", "/BC[ 0 0 1]"},
      {"0 0 1 rg 0 0 90 20 re f 1 g 2 2 86 16 re f", "/BC[ 0 0 1]/BG[ 1 1 1]"},
      {"0 0 1 RG 2 w 30 5 10 10 re S", ""},  // a mark, no frame
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.drawn);
    Dialog dialog({"/T(box)/FT/Btn/AP<</N<</Yes %A/Off %A>>>>"}, "", c.drawn);
    ASSERT_TRUE(editors::MakeFieldAttribute(dialog.At(u"box"))->SetTextColor(0xFF0000));
    const CJXQPDF_Dictionary& box = dialog.Field(u"box")->GetDict();
    const CJXQPDF_Dictionary* const looks = box.GetDictFor("MK");
    EXPECT_EQ(looks ? Dialog::Text(looks) : "", *c.looks ? std::string("<<") + c.looks + ">>" : "");
    EXPECT_EQ(box.GetDictFor("BS") ? box.GetDictFor("BS")->GetNumberFor("W") : 0, *c.looks ? 2 : 0);
  }
}

TEST(FieldAttributes, RichTextFollowsItsField) {
  Dialog dialog(
      {"/T(f)/FT/Tx/Ff 33554432/DS(font: 12pt Helvetica; color:#000000)/V(plain red)"
       "/RV(<body><p style='font-size:12pt;color:#000'>plain <span style='color:#f00'>red</span></p>"
       "</body>)"});
  CVQZ_PDFFormTextFieldAttribute attribute(dialog.At(u"f"));
  EXPECT_TRUE(attribute.SetFontSize(9));
  EXPECT_TRUE(attribute.SetTextColor(0x0000FF));
  EXPECT_TRUE(attribute.SetAlignment(2));
  const auto shown = [&] {
    return std::string(
        CJXQPDF_StreamReader(dialog.Field(u"f")->GetDict().GetDictFor("AP")->GetStreamFor("N")).GetText());
  };
  const std::string right = shown();
  EXPECT_THAT(right, testing::ContainsRegex("0 0 1 rg.* 9 Tf.*plain.*1 0 0 rg.*red"));
  EXPECT_TRUE(attribute.SetAlignment(0));
  EXPECT_NE(shown(), right);
  EXPECT_TRUE(attribute.SetFontName(u"Courier New"));
  EXPECT_THAT(shown(), testing::Not(testing::HasSubstr("/F ")));
}

TEST(FieldAttributes, SeparateFieldsOfOneNameAreJoinedOnlyWhenAsked) {
  for (const bool force : {false, true}) {
    Dialog dialog({"/T(a)/FT/Tx", "/T(a)/FT/Tx", "/T(b)/FT/Tx"});
    bool conflict = false;
    EXPECT_TRUE(editors::MakeFieldAttribute(dialog.At(u"a", 1))->SetFieldName(u"a", conflict, force));
    const CJXQPDF_Array& fields = *dialog.document().GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields");
    EXPECT_EQ(fields.size(), force ? 2u : 3u);
    EXPECT_EQ(dialog.Field(u"a")->GetControls().size(), 2u);
    EXPECT_EQ(dialog.Field(u"a")->GetDict().KeyExist("Kids"), force);
  }
}

TEST(FieldAttributes, RefuseWhatTheFieldCannotHave) {
  Dialog dialog({"/T(box)/FT/Btn/AP<</N<</Yes %A/Off %A>>>>", "/T(unseen)/FT/Tx/F 32", "/T(a.)/FT/Tx",
                 "/T(b)/FT/Tx", "/T(push)/FT/Btn/Ff 65536/MK<</TP 7>>"});
  const auto box = editors::MakeFieldAttribute(dialog.At(u"box"));
  EXPECT_TRUE(box->IsValid());
  EXPECT_FALSE(box->SetAlignment(1));
  EXPECT_FALSE(box->SetFontSize(3));
  EXPECT_FALSE(box->SetBorderWidth(-1));
  for (const char16_t* const name : {u"unseen", u"a.", u"push"})
    EXPECT_FALSE(editors::MakeFieldAttribute(dialog.At(name))->IsValid());
  const auto changed = editors::MakeFieldAttribute(dialog.At(u"b"));
  dialog.Field(u"b")->GetDict().SetIntegerFor("Ff", 1);
  EXPECT_FALSE(changed->SetRequired(true)) << "somebody else has changed the flags";
  EXPECT_EQ(dialog.Field(u"b")->GetDict().GetIntegerFor("Ff"), 1);
}

// The widgets (objects 6 and 7) have flags, too.
TEST(FieldAttributes, RadioButtonsStayWhatTheyAreWhenOneIsRequired) {
  const std::string button = "/Parent 5 0 R/Ff 0/AP<</N<</on %A/Off %A>>>>";
  Dialog dialog({"/T(size)/FT/Btn/Ff 49152/Kids[6 0 R 7 0 R]", button, button});
  EXPECT_TRUE(editors::MakeFieldAttribute(dialog.At(u"size"))->SetRequired(true));
  EXPECT_EQ(dialog.Field(u"size")->GetDict().GetIntegerFor("Ff"), 49152 | pdf::field_flag::kRequired);
}

TEST(FieldAttributes, ReadWhatOnlyOneTypeHas) {
  Dialog dialog({"/T(radio)/FT/Btn/Ff 49152/DV/on/MK<</CA(H)>>/AP<</N<</on %A/Off %A>>>>",
                 "/T(combo)/FT/Ch/Ff 393216/DV(b)/Opt[[(a)(Apple)][(b)(Banana)]]",
                 "/T(list)/FT/Ch/DV(y)/Opt[(x)(y)]",
                 "/T(push)/FT/Btn/Ff 65536/H/T/MK<</TP 2/CA(Go)/IF<</A[0 1]/S/A>>>>",
                 "/T(wide)/FT/Btn/Ff 65536/MK<</IF<</A[1.5 0]>>>>", "/T(bare)/FT/Btn/Ff 65536/MK<</I %A>>"});
  const CVQZ_PDFFormRadioButtonAttribute radio(dialog.At(u"radio"));
  EXPECT_EQ(radio.GetCheckStyle(), CheckStyle::Star);
  EXPECT_TRUE(radio.IsOnByDefault() && radio.CannotBeToggledOff() && !radio.IsInUnison());
  const CVQZ_PDFFormComboBoxAttribute combo(dialog.At(u"combo"));
  EXPECT_TRUE(combo.IsEditable());
  EXPECT_EQ(combo.GetDefaultIndex(), 1);
  EXPECT_EQ(combo.GetOptions()[1].label, u"Banana");
  const CVQZ_PDFFormListBoxAttribute list(dialog.At(u"list"));
  EXPECT_EQ(list.GetDefaultIndex(), 1);
  EXPECT_EQ(list.GetOptions()[1].export_value, u"");
  const CVQZ_PDFFormPushButtonAttribute push(dialog.At(u"push"));
  ASSERT_TRUE(push.IsValid());
  EXPECT_EQ(push.GetHighlightingMode(), HighlightingMode::Push);
  EXPECT_FALSE(push.GetIconFit().IconFitIsProportional());
  EXPECT_EQ(push.GetFaces()[0].caption, u"Go");
  EXPECT_FALSE(CVQZ_PDFFormPushButtonAttribute(dialog.At(u"wide")).IsValid());
  EXPECT_FALSE(CVQZ_PDFFormPushButtonAttribute(dialog.At(u"bare")).IsValid()) << "an icon without a picture";
}

TEST(FieldActions, FormatsReadBackTheSame) {
  Dialog dialog({"/T(a)/FT/Tx", "/T(lines)/FT/Tx/Ff 4096"});
  CVQZ_PDFFormTextFieldAttribute attribute(dialog.At(u"a"));
  using editors::CurrencyPlace;
  for (const editors::NumberFormat& format : {editors::NumberFormat{2, 0, 0, u"€", CurrencyPlace::Before},
                                              {0, 4, 3, u"kr", CurrencyPlace::BehindWithBlank},
                                              {10, 1, 2, u"\",)", CurrencyPlace::BeforeWithBlank},
                                              {2, 0, 0, u"S. F", CurrencyPlace::BehindWithBlank},
                                              {1, 1, 1, u"$", CurrencyPlace::Behind}}) {
    ASSERT_TRUE(attribute.actions.format.SetNumber(format));
    EXPECT_EQ(attribute.actions.format.GetNumber(), format);
    EXPECT_EQ(attribute.actions.format.GetCategory(), editors::FormatCategory::Number);
  }
  EXPECT_EQ(attribute.actions.format.GetScript(), uR"(AFNumber_Format(1, 1, 1, 0, "\u0024", false);)");
  for (const std::u16string picture : {u"h:MM:ss tt", u"HH \"o'clock\"); app.alert(1); //"}) {
    ASSERT_TRUE(attribute.actions.format.SetTime(picture));
    EXPECT_EQ(attribute.actions.format.GetTime(), picture);
    ASSERT_TRUE(attribute.actions.keystroke.SetTime(picture));
    EXPECT_EQ(attribute.actions.keystroke.GetTime(), picture);
  }
  ASSERT_TRUE(attribute.actions.keystroke.SetSpecial({4, u"(999)"}));
  EXPECT_EQ(attribute.actions.keystroke.GetSpecial()->mask, u"(999)");
  EXPECT_FALSE(attribute.actions.format.SetSpecial({4, u"(999)"}));
  EXPECT_FALSE(attribute.actions.format.SetNumber({.decimals = 11}));

  CVQZ_PDFFormTextFieldAttribute lines(dialog.At(u"lines"));
  EXPECT_FALSE(lines.actions.format.SetPercent({}));
  EXPECT_TRUE(lines.actions.format.SetScript(u"event.value = 1"));
}

TEST(FieldActions, OnlyAnotherFormatDropsTheRange) {
  const std::string range =
      "/T(a)/FT/Tx/AA<</K<</S/JavaScript/JS(AFNumber_Keystroke\\(2, 0, 0, 0, \"$\", true\\);)>>"
      "/V<</S/JavaScript/JS(AFRange_Validate\\(true, 1, true, 9\\);)>>>>";
  Dialog dialog({range});
  CVQZ_PDFFormTextFieldAttribute attribute(dialog.At(u"a"));
  EXPECT_EQ(attribute.actions.keystroke.GetNumber()->currency, u"$");
  EXPECT_FALSE(attribute.actions.format.SetDate(u""));
  ASSERT_TRUE(attribute.actions.format.SetPercent({1, 1}));
  EXPECT_EQ(attribute.actions.validate.ClassifyValidateScript(), editors::ValidateCategory::Range);
  ASSERT_TRUE(attribute.actions.format.SetDate(u"yyyy"));
  EXPECT_FALSE(attribute.actions.validate.HasAction());
}

TEST(FieldRenaming, MovesWithinTheTree) {
  Dialog dialog({"/T(a)/FT/Tx/V(one)/AA<</C<</S/JavaScript/JS(sum)>>>>", "/T(b)/FT/Tx/V(two)",
                 "/T(box)/FT/Btn/AP<</N<</Yes %A/Off %A>>>>"});
  using testing::ElementsAre;
  ASSERT_TRUE(dialog.Rename(u"a", u" x.y..z "));
  EXPECT_THAT(dialog.Names(), ElementsAre(u"b", u"box", u"x.y.z"));
  ASSERT_TRUE(dialog.Rename(u"x.y.z", u"x.y")) << "the group that it was in goes";
  EXPECT_THAT(dialog.Names(), ElementsAre(u"b", u"box", u"x.y"));
  EXPECT_EQ(dialog.Value(u"x.y"), u"one");
  EXPECT_TRUE(dialog.Field(u"x.y")->FormFieldGetAdditionalAction());

  ASSERT_FALSE(dialog.Rename(u"b", u"x")) << "the name of a group";
  ASSERT_FALSE(dialog.Rename(u"b", u"box")) << "a field of another type";
  ASSERT_FALSE(dialog.Rename(u"b", u"box.b")) << "below a field";
  EXPECT_THAT(dialog.Names(), ElementsAre(u"b", u"box", u"x.y"));

  ASSERT_TRUE(dialog.Rename(u"b", u"x.y")) << "joins it";
  EXPECT_THAT(dialog.Names(), ElementsAre(u"box", u"x.y"));
  EXPECT_EQ(dialog.Field(u"x.y")->GetControls().size(), 2u);
  EXPECT_EQ(dialog.Value(u"x.y"), u"one");
  ASSERT_TRUE(dialog.Rename(u"x.y", u"c")) << "leaves the other one behind";
  EXPECT_THAT(dialog.Names(), ElementsAre(u"box", u"c", u"x.y"));
  EXPECT_EQ(dialog.Value(u"c"), u"one");
  EXPECT_EQ(dialog.Value(u"x.y"), u"one");
  EXPECT_TRUE(dialog.Field(u"c")->FormFieldGetAdditionalAction());
}

TEST(FieldRenaming, ButtonsKeepWhatTheyStandFor) {
  const std::string radio = "/FT/Btn/Ff 49152/AP<</N<</%N %A/Off %A>>>>";
  const auto button = [&](const std::string& name, const std::string& state, const std::string& more) {
    std::string text = "/T(" + name + ")" + radio + more;
    return text.replace(text.find("%N"), 2, state);
  };
  Dialog dialog({button("a", "red", "/V/red/AS/red"), button("b", "red", "/V/red/AS/red"),
                 button("c", "0", "/AS/Off/Opt[<FEFF4E00>]")});
  ASSERT_TRUE(dialog.Rename(u"b", u"a"));
  ASSERT_TRUE(dialog.Rename(u"c", u"a"));
  const auto states = [&](std::u16string_view name) {
    std::u16string text;
    for (const CJXQPDF_FormControl* control : dialog.Field(name)->GetControls())
      text += std::u16string(control->FormControlGetExportValue()) +
              (control->FormControlIsChecked() ? u"+ " : u"- ");
    return text;
  };
  EXPECT_EQ(states(u"a"), u"red+ red- 一- ");
  ASSERT_TRUE(dialog.Rename(u"a", u"d", 2));
  EXPECT_EQ(states(u"a"), u"red+ red- ");
  EXPECT_EQ(states(u"d"), u"一- ");
  ASSERT_TRUE(dialog.Rename(u"a", u"e", 0));
  EXPECT_EQ(states(u"e"), u"red+ ");
  EXPECT_EQ(states(u"a"), u"red- ");
}

// Each widget stays in one field, with the value of its own or of the one that it has joined.
TEST(FieldRenaming, NoWidgetIsEverLost) {
  constexpr int kWidgets = 8;
  std::vector<std::string> fields;
  for (int i = 0; i < kWidgets; ++i) fields.push_back("/T(f" + std::to_string(i) + ")/FT/Tx/V(v)");
  Dialog dialog(fields);
  std::vector<CJXQPDF_Dictionary*> widgets;
  std::vector<std::u16string> names;
  for (int i = 0; i < kWidgets; ++i) {
    names.push_back(u"f" + std::u16string(1, static_cast<char16_t>(u'0' + i)));
    widgets.push_back(&dialog.Field(names[i])->GetDict());
  }
  std::mt19937 random(3);
  for (int step = 0; step < 500; ++step) {
    std::u16string name;
    for (unsigned depth = 0; depth <= random() % 3; ++depth)
      name += std::u16string(depth == 0 ? u"" : u".") + static_cast<char16_t>(u'a' + random() % 3);
    const size_t which = random() % kWidgets;
    bool conflict = false;
    const auto attribute = editors::MakeFieldAttribute(FieldWidget(dialog.environment, *widgets[which]));
    ASSERT_TRUE(attribute->IsValid());
    if (attribute->SetFieldName(name, conflict)) names[which] = name;
    for (int i = 0; i < kWidgets; ++i) {
      const FieldWidget widget(dialog.environment, *widgets[i]);
      ASSERT_TRUE(widget.GetField()) << step;
      ASSERT_EQ(widget.GetField()->FormFieldGetFullName(), names[i]) << step;
      ASSERT_EQ(widget.GetField()->FormFieldGetValue(), u"v") << step;
    }
    ASSERT_EQ(dialog.Names().size(), std::set<std::u16string>(names.begin(), names.end()).size()) << step;
  }
}

}  // namespace
