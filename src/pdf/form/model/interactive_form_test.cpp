/*
 * Builds small forms from PDF source text, works on them through the form model, and compares the
 * model's answers with the dictionaries it leaves behind. FormDocument adds the objects, hangs an
 * AcroForm on the root and then builds the form; a test looks up a field by its full name, changes
 * or queries it, and reads entries such as /V, /I, /AS or /RV back. Changes are mostly made with
 * Notify::No, and Notify::Yes appears just where a listener is tested. The last two tests turn to
 * the fonts of a new form and to the choice of free resource names.
 */
#include "pdf/form/model/interactive_form.h"

#include <gmock/gmock.h>

#include "pdf/core/objects/fdf_document.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/form_fonts.h"
#include "testing/test_document.h"

namespace {

using pdf::Notify;
using testing::ElementsAre;
using testing::HasSubstr;

// A document whose form has these fields. Objects that they refer to are numbered from 3.
class FormDocument {
 public:
  // `fields` is the source of the /Fields array, brackets included. `more_entries` is pasted in
  // behind it, inside the same dictionary, so it has to consist of whole pairs such as /CO[5 0 R 4
  // 0 R].
  explicit FormDocument(std::initializer_list<const char*> objects, const char* fields,
                        const char* more_entries = "") {
    for (const char* const object : objects) document_.Add(object);
    // The form is given nothing but the document, so the AcroForm has to hang on the root before
    // the form is built.
    document_->GetRoot()->SetFor(
        "AcroForm",
        test::ParseObject("<</Fields" + std::string(fields) + more_entries + ">>", document_.get()));
    form_ = std::make_unique<CJXQPDF_InterForm>(*document_);
  }

  CJXQPDF_InterForm& form() { return *form_; }
  CJXQPDF_InterForm* operator->() { return form_.get(); }
  // The name must be the full name of a field that exists, such as order.total, since the result
  // of the lookup is dereferenced at once.
  CJXQPDF_FormField& Field(std::u16string_view name) { return *form_->GetFieldByName(name); }
  CJXQPDF_Document& document() { return *document_; }

  std::string Text(int number) { return TextOf(document_->GetIndirectObject(number)); }

  // Blanks just inside brackets are dropped, so that [ 2 3 ] compares equal to [2 3]. The
  // replacement runs over the whole text, strings included, so test values should not contain such
  // pairs.
  static CJXQ_ByteString TextOf(const CJXQPDF_Object* object) {
    CJXQ_ByteString text;
    WritePdfObject(text, object);
    text.Replace("[ ", "[");
    text.Replace(" ]", "]");
    return text;
  }

 private:
  // Declared before the form so that it is destroyed after it: the form was built on this
  // document.
  test::TestDocument document_;
  std::unique_ptr<CJXQPDF_InterForm> form_;
};

TEST(InteractiveForm, FieldsHangByTheirNames) {
  // The objects mix the shapes that a field tree can take. Object 5 names its own parent as a kid,
  // so the walk has to notice the circle to come to an end.
  FormDocument form(
      {"<</T(order)/FT/Tx/Kids[4 0 R 5 0 R 6 0 R]>>",         // 3
       "<</T(date)/Parent 3 0 R/Subtype/Widget>>",            // 4
       "<</T(total)/Parent 3 0 R/Kids[7 0 R 8 0 R 3 0 R]>>",  // 5: also its own ancestor
       "<</T(total)/Parent 3 0 R/Subtype/Widget>>",           // 6: the same field once more
       "<</Parent 5 0 R/Subtype/Widget>>",                    // 7
       "<</Parent 5 0 R/Subtype/Widget>>",                    // 8
       "<</Subtype/Widget/FT/Tx>>",                           // 9: without a name
       "<</T(typed)/Kids[11 0 R]>>",                          // 10
       "<</Parent 10 0 R/Subtype/Widget/FT/Btn/Ff 65536>>"},  // 11: only the widget tells the type
      "[3 0 R 9 0 R 10 0 R<</T(direct)/Kids[<</T(a)/FT/Sig>><</T(b)/FT/Sig>>]>>]", "/CO[5 0 R 4 0 R]");
  std::vector<std::pair<CJXQ_WideString, size_t>> found;
  // order.total has three controls: widgets 7 and 8 below object 5, and object 6, which repeats
  // the name. The nameless object 9 gives no field. a and b come without the prefix "direct", as
  // their dictionaries have no /Parent, and without controls, as they are no widgets.
  for (const CJXQPDF_FormField* const field : form->GetFields())
    found.emplace_back(field->FormFieldGetFullName(), field->GetControls().size());
  EXPECT_THAT(found, ElementsAre(std::pair(u"order.date", 1), std::pair(u"order.total", 3),
                                 std::pair(u"typed", 1), std::pair(u"a", 0), std::pair(u"b", 0)));

  // A name that is no field itself counts the fields below it, here date and total. A dot at its
  // end makes no difference.
  EXPECT_EQ(form->InterFormCountFields(u"order"), 2);
  EXPECT_EQ(form->InterFormCountFields(u"order."), 2);
  EXPECT_EQ(form->InterFormCountFields(u"none"), 0);
  // The index counts from 0 among the fields below the name, so 0 would be order.date.
  EXPECT_EQ(form->InterFormGetField(1, u"order"), &form.Field(u"order.total"));
  // The calculation order is that of /CO, which lists object 5 before object 4. Total is therefore
  // 0 and date is 1, the reverse of their order in the tree.
  EXPECT_EQ(form->InterFormGetCalcOrderField(0), &form.Field(u"order.total"));
  EXPECT_EQ(form->InterFormGetCalcOrderIndex(&form.Field(u"order.date")), 1);
  EXPECT_EQ(form.Field(u"typed").FormFieldGetPublicType(), pdf::FieldType::PushButton);
  // Object 10 was written with a name and kids only. /FT and /Ff have been copied up from its
  // widget, object 11.
  EXPECT_EQ(form.Text(10), "<</T(typed)/Kids[11 0 R]/FT/Btn/Ff 65536>>");
  // Object 8 has no name of its own, so its control must lead to the field of its parent, object
  // 5.
  const CJXQPDF_Dictionary* const widget = form.document().GetIndirectObject(8)->GetDict();
  EXPECT_EQ(&form->InterFormGetControlByDict(widget)->GetField(), &form.Field(u"order.total"));
}

// Each case builds a form with one field, changes it and compares what is left of /V and /I. An
// empty expectation means that neither entry remains: a password is not stored, and a reset
// without /DV removes the value. U+0142 is expected as the byte 9B, its code in PDFDocEncoding.
TEST(InteractiveForm, ValuesAndChoicesGoIntoTheDictionaries) {
  // A list that allows several choices. The options count from 0: a, b (shown as Bee), b once
  // more, and d. Setting the value "Bee" is refused, since a list goes by the export value and not
  // by the label. Selecting option 2 while d, option 3, is chosen gives both, in the order of the
  // options.
  constexpr char kList[] = "<</T(f)/FT/Ch/Ff 2097152/Opt[(a)[(b)(Bee)](b)(d)]/V(d)/TI 2>>";
  // 393216 is 131072 + 262144, a combo box whose text can be edited. So "typed", which is no
  // option, is accepted, and /I goes because no index fits it.
  constexpr char kCombo[] = "<</T(f)/FT/Ch/Ff 393216/Opt[(a)[(b)(Bee)]]/V(a)/I[0]>>";
  using Change = bool (*)(CJXQPDF_FormField&);
  const struct {
    const char* before;
    Change change;
    const char* after;  // of "V" and "I"
  } cases[] = {
      {"<</T(f)/FT/Tx/V(old)>>", [](auto& f) { return f.FormFieldSetValue(u"ne\u0142", Notify::No); },
       "/V(ne\x9B)"},
      {"<</T(f)/FT/Tx/Ff 8192/V(old)>>", [](auto& f) { return f.FormFieldSetValue(u"secret", Notify::No); },
       ""},
      {"<</T(f)/FT/Tx/V(old)/DV(d)>>", [](auto& f) { return f.FormFieldReset(Notify::No); }, "/V(d)"},
      {"<</T(f)/FT/Tx/V(old)>>", [](auto& f) { return f.FormFieldReset(Notify::No); }, ""},
      {kCombo, [](auto& f) { return f.FormFieldSetValue(u"b", Notify::No); }, "/V(b)/I[1]"},
      {kCombo, [](auto& f) { return f.FormFieldSetValue(u"typed", Notify::No); }, "/V(typed)"},
      {kList, [](auto& f) { return f.FormFieldSetValue(u"Bee", Notify::No); }, "no"},
      {kList, [](auto& f) { return f.FormFieldSetValue(u"a", Notify::No); }, "/V(a)/I[0]"},
      {kList, [](auto& f) { return f.FormFieldSetOptionSelected(2, true, Notify::No); }, "/V[(b)(d)]/I[2 3]"},
      {kList, [](auto& f) { return f.FormFieldSetOptionSelected(3, false, Notify::No); }, ""},
      {kList,
       [](auto& f) {
         // The options end at 3. One index out of range refuses the whole selection, so option 1
         // is not chosen either.
         return f.SetSelection({1, 9}, Notify::No);
       },
       "no"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.before) + " -> " + c.after);
    FormDocument form({c.before}, "[3 0 R]");
    CJXQPDF_FormField& field = form.Field(u"f");
    // "no" stands for a change that returns false. The dictionary must then be just as it was,
    // which is why each source is spelled the way TextOf writes it.
    if (!c.change(field)) {
      EXPECT_STREQ(c.after, "no");
      EXPECT_EQ(form.Text(3), c.before);
      continue;
    }
    std::string entries;
    // The keys are read in this fixed order and a missing one adds nothing, so the expected
    // strings name /V before /I.
    for (const char* key : {"V", "I"}) {
      const CJXQPDF_Object* const value = field.GetDict().GetObjectFor(key);
      if (!value) continue;
      entries.append("/").append(key).append(FormDocument::TextOf(value));
    }
    EXPECT_EQ(entries, c.after);
    // This holds for the password as well: the form counts as changed although /V has gone from
    // the dictionary.
    EXPECT_TRUE(form->IsChanged());
  }
}

TEST(InteractiveForm, APasswordIsKnownButNotSaved) {
  // 8194 is 8192 + 2: a password field that is also required.
  FormDocument form({"<</T(f)/FT/Tx/Ff 8194>>"}, "[3 0 R]");
  EXPECT_EQ(form->InterFormFindMissingRequiredField(), &form.Field(u"f"));
  form.Field(u"f").FormFieldSetValue(u"secret", Notify::No);
  // The check for missing values goes by what the field knows, not by its dictionary. Otherwise a
  // password that has been entered would still be asked for.
  EXPECT_EQ(form->InterFormFindMissingRequiredField(), nullptr);
  EXPECT_FALSE(form.Field(u"f").GetDict().KeyExist("V"));
  EXPECT_EQ(form.Field(u"f").FormFieldGetValue(), u"secret");
  std::string exported;
  form->InterFormExportFieldsToFdf(u"")->WriteFDF(exported);
  // An export does carry the password, in contrast to the field's own dictionary.
  EXPECT_THAT(exported, HasSubstr("/V(secret)"));
}

TEST(InteractiveForm, RichTextFollowsTheValue) {
  FormDocument form({"<</T(f)/FT/Tx/V(old)/DV(first)/RV(<body><p>old</p></body>)>>"}, "[3 0 R]");
  // Reads /RV anew on each call and cuts off what precedes the first paragraph. Without a
  // paragraph, find() returns npos, and substr() would throw for that; the min() turns it into an
  // empty text.
  const auto paragraphs = [&] {
    const std::u16string text = form.Field(u"f").GetDict().GetUnicodeTextFor("RV");
    return text.substr(std::min(text.find(u"<p>"), text.size()));
  };
  // \r\n is one line break and the \r after it another, which makes three paragraphs with an empty
  // one between them. The < has to be escaped, because the value becomes markup.
  form.Field(u"f").FormFieldSetValue(u"a < b\r\n\rc", Notify::No);
  EXPECT_EQ(paragraphs(), u"<p>a &lt; b</p><p></p><p>c</p></body>");
  // A reset puts /DV into the value, and the rich text follows it in the same way.
  form.Field(u"f").FormFieldReset(Notify::No);
  EXPECT_EQ(paragraphs(), u"<p>first</p></body>");
}

// Words that stay keep their looks, and new text takes on those of its surroundings. In "very red,
// plain and bold" all that comes before "plain" is red, "and" is as plain as the word before it,
// and "bold" stays bold. With "reddish" the blank behind the word turns red too. An empty value
// still leaves one paragraph.
TEST(InteractiveForm, RichTextKeepsItsLooksWhileItIsEdited) {
  const struct {
    const char16_t *value, *rich;
  } cases[] = {
      {u"red plain bold",
       u"<p><span style=\"color:#f00;\">red</span> plain <span style=\"font-weight:bold;\">bold</span></p>"},
      {u"reddish plain bold",
       u"<p><span style=\"color:#f00;\">reddish </span>plain <span "
       u"style=\"font-weight:bold;\">bold</span></p>"},
      {u"red plain\rbolder",
       u"<p><span style=\"color:#f00;\">red</span> plain</p><p><span "
       u"style=\"font-weight:bold;\">bolder</span></p>"},
      {u"very red, plain and bold",
       u"<p><span style=\"color:#f00;\">very red, </span>plain and <span "
       u"style=\"font-weight:bold;\">bold</span></p>"},
      {u"yes", u"<p><span style=\"color:#f00;\">yes</span></p>"},
      {u"bold", u"<p><span style=\"font-weight:bold;\">bold</span></p>"},
      {u"", u"<p></p>"},
  };
  for (const auto& c : cases) {
    // A fresh form for each case, so that every edit starts from the same three runs: red, plain
    // and bold.
    FormDocument form(
        {"<</T(f)/FT/Tx/V(red plain bold)/RV(<body><p><span style=\"color:#f00\">red</span> plain "
         "<b>bold</b></p></body>)>>"},
        "[3 0 R]");
    form.Field(u"f").FormFieldSetValue(c.value, Notify::No);
    const std::u16string text = form.Field(u"f").GetDict().GetUnicodeTextFor("RV");
    EXPECT_EQ(text.substr(std::min(text.find(u"<p>"), text.size())), std::u16string(c.rich) + u"</body>");
  }
}

TEST(InteractiveForm, AStateThatStandsInTheFieldIsTheWidgets) {
  // /AS stands in object 3, the field, and its widget, object 4, has none of its own.
  FormDocument form({"<</T(f)/FT/Btn/AS/on/Kids[4 0 R]>>",
                     "<</Subtype/Widget/Parent 3 0 R/AP<</N<</on null/Off null>>>>>>"},
                    "[3 0 R]");
  CJXQPDF_FormControl& control = *form.Field(u"f").GetControls()[0];
  EXPECT_TRUE(control.FormControlIsChecked());
  EXPECT_TRUE(control.FormControlSetChecked(false));
  // The state that is set must win over the "on" in the field, or the box would look checked again
  // at once.
  EXPECT_FALSE(control.FormControlIsChecked());
}

TEST(InteractiveForm, ABoxWithoutAppearancesIsTickedByTheNameOfItsState) {
  // With no /AP there are no appearance names that could tell the "on" state, so /AS has to do: Ja
  // is checked, Off is not.
  for (const bool checked : {true, false}) {
    FormDocument form({checked ? "<</T(f)/FT/Btn/Subtype/Widget/V/Ja/AS/Ja>>"
                               : "<</T(f)/FT/Btn/Subtype/Widget/V/Off/AS/Off>>"},
                      "[3 0 R]");
    EXPECT_EQ(form.Field(u"f").GetControls()[0]->FormControlIsChecked(), checked);
    EXPECT_EQ(form.Field(u"f").FormFieldGetValue(), checked ? u"Ja" : u"Off");
  }
}

// /V decides, and /I only picks among options of equal value. Options 1 and 2 are both b: /I[2]
// agrees with /V(b) and gives 2, while /I[0] means a and is passed over, which gives 1, the first
// b. Several values keep the order of /V, and one that is no option becomes -1. Without /V, /I
// counts alone.
TEST(InteractiveForm, TheValueSaysWhichOptionsAreChosen) {
  const std::pair<const char*, std::vector<int>> cases[] = {{"/V(b)", {1}},
                                                            {"/V(b)/I[2]", {2}},
                                                            {"/V(b)/I[0]", {1}},
                                                            {"/V[(d)(b)]", {3, 1}},
                                                            {"/V[(d)(x)]", {3, -1}},
                                                            {"/I[3]", {3}},
                                                            {"", {}}};
  for (const auto& [entries, selection] : cases) {
    FormDocument form({("<</T(f)/FT/Ch/Opt[(a)(b)(b)(d)]" + std::string(entries) + ">>").c_str()}, "[3 0 R]");
    EXPECT_EQ(form.Field(u"f").GetSelection(), selection) << entries;
  }
  FormDocument form({"<</T(f)/FT/Ch/Opt[(a)(b)]/V(b)/I[0 7]>>"}, "[3 0 R]");
  // Here /I is read as it is stored: position 1 gives 7 although there are only two options. A
  // position before or behind the array gives -1.
  const std::pair<int, int> stored[] = {{-1, -1}, {0, 0}, {1, 7}, {2, -1}};
  for (const auto& [index, option] : stored)
    EXPECT_EQ(form.Field(u"f").FormFieldGetSelectionIndexEntry(index), option);
}

// Three radio buttons; the first and the last stand for the same answer.
constexpr char kFirst[] = "<</Parent 3 0 R/Subtype/Widget/AS/yes/AP<</N<</Off null/yes null>>>>>>";
// Has no /AS, and its only state is "no". It counts as unchecked until it is chosen.
constexpr char kSecond[] = "<</Parent 3 0 R/Subtype/Widget/AP<</N<</no null>>>>>>";

// Buttons 0 and 2 share the state "yes". In a plain radio group, checking button 2 clears button 0
// all the same; in unison, and with check boxes, both go on and off together, so unchecking button
// 0 leaves /V at Off. With /Opt, /V still gets the name of the state and not the text of the
// option.
TEST(InteractiveForm, CheckingAButtonClearsTheOthers) {
  const struct {
    const char* group;
    int index;
    bool checked;
    std::vector<bool> states;
    const char* value;
  } cases[] = {
      {"/Ff 32768", 1, true, {false, true, false}, "no"},
      {"/Ff 32768", 2, true, {false, false, true}, "yes"},
      {"/Ff 33587200", 2, true, {true, false, true}, "yes"},  // in unison
      {"", 2, true, {true, false, true}, "yes"},              // so are check boxes
      {"", 0, false, {false, false, false}, "Off"},
      {"/Ff 32768/Opt[(\xC4)(\xD6)(\xDC)]", 1, true, {false, true, false}, "no"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.group);
    FormDocument form({("<</T(f)/FT/Btn/V/yes/Kids[4 0 R 5 0 R 6 0 R]" + std::string(c.group) + ">>").c_str(),
                       kFirst, kSecond, kFirst},
                      "[3 0 R]");
    CJXQPDF_FormField& field = form.Field(u"f");
    // Buttons 0 and 2 both start with /AS yes, which a plain radio group does not allow, so the
    // last one is switched off first. The check boxes and the group in unison, whose flags begin
    // with 335, keep both.
    if (c.group[0] != '\0' && !std::string_view(c.group).starts_with("/Ff 335"))
      field.GetControls()[2]->GetWidget().SetNameFor("AS", "Off");
    EXPECT_TRUE(field.FormFieldCheckControl(c.index, c.checked, Notify::No));
    std::vector<bool> states;
    for (const CJXQPDF_FormControl* const control : field.GetControls())
      states.push_back(control->FormControlIsChecked());
    EXPECT_EQ(states, c.states);
    EXPECT_EQ(field.GetDict().GetStringFor("V"), c.value);
  }
}

// As where a form was joined with a copy of itself.
TEST(InteractiveForm, AFieldThatIsDescribedTwiceHasOneValue) {
  // Objects 3 and 4 both describe a. Objects 5 and 7 both describe b, with 6 and 8 as their
  // buttons.
  const std::string text = "<</T(a)/FT/Tx/V(old)/Subtype/Widget>>", group = "<</T(b)/FT/Btn/Ff 32768/Kids[",
                    button = " 0 R/Subtype/Widget/AS/Off/AP<</N<</yes null>>>>>>";
  FormDocument form(
      {text.c_str(), text.c_str(), (group + "6 0 R]>>").c_str(), ("<</Parent 5" + button).c_str(),
       (group + "8 0 R]>>").c_str(), ("<</Parent 7" + button).c_str()},
      "[3 0 R 4 0 R 5 0 R 7 0 R]");
  form.Field(u"a").FormFieldSetValue(u"new", Notify::No);
  form.Field(u"b").FormFieldCheckControl(0, true, Notify::No);
  EXPECT_THAT(form.Text(3), HasSubstr("(new)"));
  // The whole texts are compared, so the two dictionaries must agree in every entry and not only
  // in /V.
  EXPECT_EQ(form.Text(4), form.Text(3));
  EXPECT_THAT(form.Text(7), HasSubstr("/V/yes"));
  // One control was checked by its index, yet the button of the second description has to follow.
  EXPECT_THAT(form.Text(8), HasSubstr("/AS/yes"));
}

TEST(InteractiveForm, AListenerMayRefuse) {
  struct Listener : CJXQPDF_FormNotify {
    bool BeforeValueChange(CJXQPDF_FormField&, std::u16string_view value) override { return value != u"bad"; }
    void AfterValueChange(CJXQPDF_FormField&, int cause) override { causes.push_back(cause); }
    std::vector<int> causes;
  } listener;
  FormDocument form({"<</T(f)/FT/Tx/V(old)/Subtype/Widget>>"}, "[3 0 R]");
  int renewed = 0;
  // A second form on the same document, this time with a callback that counts how often an
  // appearance is to be renewed.
  CJXQPDF_InterForm listened(form.document(), [&](CJXQPDF_FormControl&) { ++renewed; });
  listened.InterFormSetNotify(&listener);
  CJXQPDF_FormField& field = *listened.GetFieldByName(u"f");
  // The listener refuses "bad", so nothing is stored, no cause is recorded and nothing is renewed.
  EXPECT_FALSE(field.FormFieldSetValue(u"bad", Notify::Yes));
  EXPECT_TRUE(field.FormFieldSetValue(u"good", Notify::Yes, 7));
  // With Notify::No the listener is neither asked nor told, so "bad" goes in and 7 stays the only
  // cause. The appearance is renewed nevertheless, which makes two renewals with the one for
  // "good".
  EXPECT_TRUE(field.FormFieldSetValue(u"bad", Notify::No));
  EXPECT_THAT(listener.causes, ElementsAre(7));
  EXPECT_EQ(renewed, 2);
  EXPECT_EQ(field.FormFieldGetValue(), u"bad");

  // The switch belongs to no single form, so it has to be turned on again before the test goes on.
  // The value set meanwhile is stored without a renewal, and the refresh below makes up for it.
  SetFormAppearanceUpdateSwitch(false);
  EXPECT_TRUE(field.FormFieldSetValue(u"unseen", Notify::No));
  SetFormAppearanceUpdateSwitch(true);
  EXPECT_EQ(renewed, 2);
  field.FormFieldRefreshWidgetAppearances();
  EXPECT_EQ(renewed, 3);
}

TEST(InteractiveForm, ExportsWhatMayBeExported) {
  // b has the flag 4, which forbids its export, and c has no value, so neither appears below. d
  // has no /V; its exported value is the state of its widget.
  FormDocument form({"<</T(a)/FT/Tx/V(1)>>", "<</T(b)/FT/Tx/V(2)/Ff 4>>", "<</T(c)/FT/Tx/Ff 2>>",
                     "<</T(d)/FT/Btn/Subtype/Widget/AS/on/AP<</N<</on null>>>>>>"},
                    "[3 0 R 4 0 R 5 0 R 6 0 R]");
  CJXQPDF_FormField* const left_out[] = {&form.Field(u"a")};
  // By default the filter names the fields to leave out. With all_but_these set to false it names
  // the only ones to export.
  const std::pair<pdf::FieldFilter, const char*> cases[] = {
      {{}, "/Fields[<</T(a)/V(1)>><</T(d)/V/on>>]"},
      {{.fields = left_out}, "/Fields[<</T(d)/V/on>>]"},
      {{.fields = left_out, .all_but_these = false}, "/Fields[<</T(a)/V(1)>>]"}};
  for (const auto& [filter, fields] : cases) {
    std::string text;
    form->InterFormExportFieldsToFdf(u"dir/f.pdf", filter)->WriteFDF(text);
    EXPECT_THAT(text, HasSubstr(fields));
    EXPECT_THAT(text, HasSubstr("/F(dir/f.pdf)"));
  }
  EXPECT_EQ(form->InterFormFindMissingRequiredField(), &form.Field(u"c"));
}

TEST(FormFonts, ANewFormGetsFontsForTheSystemsCharacters) {
  const std::pair<int, std::vector<std::string>> cases[] = {{1252, {"Helv"}}, {1251, {"Helv", "Libe"}}};
  for (const auto& [code_page, keys] : cases) {
    test::TestDocument document;
    const CJXQPDF_Dictionary* const form = InterFormInitDictionary(*document, code_page);
    std::vector<std::string> found;
    for (const auto& [key, font] : *form->GetDictFor("DR")->GetDictFor("Font")) found.push_back(key);
    ASSERT_EQ(found.size(), keys.size());
    EXPECT_EQ(found[0], keys[0]);
    // The default appearance uses the last font, which for code page 1251 is the added one and not
    // Helv. Size 0 leaves the size to whoever draws the text.
    EXPECT_EQ(form->GetStringFor("DA"), "/" + found.back() + " 0 Tf 0 g");
    const pdf::KeyedFont font = FormFontGetForSystemCodePage(*document, code_page);
    EXPECT_EQ(font.key, found.back());
    // The font is in the resources already, so adding it must return its present key instead of
    // making a second entry.
    EXPECT_EQ(FormFontAddToResources(*document, *font.font), found.back());
  }
}

// A key starts with the first four letters. While it is taken, every other letter after them is
// added: Helv, Helve, Helvei, Helveia. When the letters run out, a number follows, from 0. A name
// that is too short is filled up with digits that count positions, so F becomes F123. An empty
// name starts from ZiTi for fonts and GS for graphics states, and without resources every key is
// free.
TEST(FormFonts, KeysGrowUntilTheyAreFree) {
  const auto resources = test::ParseDictionary("<</Font<</Helv 1/Helve 1/Helvei 1/Helveia 1/ZiTi 1>>>>");
  EXPECT_EQ(FormFontMakeResourceName(resources.get(), "Font", 4, "Helvetica"), "Helveia0");
  EXPECT_EQ(FormFontMakeResourceName(resources.get(), "Font", 4, ""), "ZiTi0");
  EXPECT_EQ(FormFontMakeResourceName(resources.get(), "Font", 4, "F"), "F123");
  EXPECT_EQ(FormFontMakeResourceName(nullptr, "ExtGState", 0, ""), "GS");
}

}  // namespace
