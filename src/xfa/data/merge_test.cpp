/*
 * Merges small templates with small data and compares the form that results, written out as one
 * line of text, with the expected text. MergedForm builds the document and merges in its
 * constructor, so a test starts from a filled form; Outline then turns the form into text, and
 * Markup does so for the XML of the data. Cases that differ only in their input stand in tables,
 * while tests that change data or merge again work on one MergedForm from step to step, where the
 * order of the steps matters.
 */
#include "xfa/data/merge.h"

#include <gtest/gtest.h>

#include "testing/test_form.h"
#include "xfa/fields/field_data.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/som/plain_names.h"

namespace {

// Merging needs more than the merge itself: references such as "$.Item[*]" are resolved through
// the document's script context, and pictures such as num{z,zz9.99} are read by the rules of a
// locale.
xfa::DocumentParts MergeParts() {
  return {.scripts = xfa::MakeNamesOnlyContext, .merge = MakeDataMerge, .locales = MakeLocaleMgr};
}

// "form1(Row(Price=3) Row(Price=))": containers with what they hold.
std::string Outline(CXFA_Node& node) {
  std::string text(node.GetName().UTF8Encode());
  // A field ends the descent, so what it holds besides its content is not shown. Without content
  // it reads "P=".
  if (node.Is(XfaElement::kField)) return text + "=" + std::string(node.GetContentText().UTF8Encode());
  std::string children;
  // Properties such as occur and bind are no containers and stay out of the text. A container
  // without a name still gets its brackets, which is why a subformSet shows as the inner pair in
  // "f((b() a()))".
  for (CXFA_Node& child : node.Children()) {
    if (child.IsContainer() && !child.Is(XfaElement::kVariables))
      children += (children.empty() ? "" : " ") + Outline(child);
  }
  return text + "(" + children + ")";
}

std::string Markup(const CFDE_XMLNode& xml) {
  std::string text(SaveXMLNode(xml).UTF8Encode());
  // Keeps expectations independent of where the writer breaks lines. A line feed inside a value is
  // lost too.
  std::erase(text, '\n');
  return text;
}

struct MergedForm : test::TestForm {
  MergedForm(std::string_view template_xml, std::string_view data_xml)
      : test::TestForm(template_xml, data_xml, MergeParts()) {
    // The base class is constructed before this body runs, so the document and its parts are
    // ready.
    document.GetMerge()->MergeFormData();
  }
  std::string Form() {
    return Outline(*document.GetPacket(u"form")->FindChildByElement(XfaElement::kSubform));
  }
};

// Both arguments are whole elements, put into Row ahead of its field; an empty one leaves that
// rule at its default.
std::string RowTemplate(const std::string& occur, const std::string& bind = "") {
  return "<subform name='f'><subform name='Row'>" + occur + bind + "<field name='P'/></subform></subform>";
}

TEST(DataMerge, DataAndLimitsDecideHowManyInstancesThereAre) {
  const std::string five =
      "<f><Row><P>1</P></Row><Row><P>2</P></Row><Row><P>3</P></Row><Row><P>4</P></Row><Row><P>5</P></Row></"
      "f>";
  struct Case {
    const char* what;
    std::string form, data, expected;
  };
  // Given five rows, max='3' keeps the first three and max='-1' takes all. Where data run out, the
  // occur decides: initial='2' gives two empty rows, min='0' none, and min='2' adds an empty row
  // to the one with data. P and Gap beside the data's Row go to their namesakes outside it and
  // make no second Row. With match='none' the row takes no data itself, though its field still
  // finds 7, and an unlimited max ends at one instance.
  const Case cases[] = {
      {"at most three", RowTemplate("<occur max='3'/>"), five, "f(Row(P=1) Row(P=2) Row(P=3))"},
      {"any number", RowTemplate("<occur max='-1'/>"), five,
       "f(Row(P=1) Row(P=2) Row(P=3) Row(P=4) Row(P=5))"},
      {"what belongs to others makes no more of them",
       "<subform name='f'><subform name='Row'><occur max='-1'/><subform name='Gap'/><field "
       "name='P'/></subform>"
       "<field name='P'/><subform name='Gap'/></subform>",
       "<f><Row><Gap/><P>1</P></Row><P>2</P><Gap/></f>", "f(Row(Gap() P=1) P=2 Gap())"},
      {"two to begin with", RowTemplate("<occur max='-1' initial='2'/>"), "<f/>", "f(Row(P=) Row(P=))"},
      {"none needed", RowTemplate("<occur min='0' max='-1'/>"), "<f/>", "f()"},
      {"fewer than needed", RowTemplate("<occur min='2' max='-1'/>"), "<f><Row><P>1</P></Row></f>",
       "f(Row(P=1) Row(P=))"},
      {"by reference", RowTemplate("<occur max='-1'/>", "<bind match='dataRef' ref='$.Item[*]'/>"),
       "<f><Item><P>1</P></Item><Item><P>2</P></Item></f>", "f(Row(P=1) Row(P=2))"},
      {"without data, without end", RowTemplate("<occur max='-1'/>", "<bind match='none'/>"),
       "<f><P>7</P></f>", "f(Row(P=7))"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(MergedForm(c.form, c.data).Form(), c.expected);
  }
}

TEST(DataMerge, FieldsFindTheirDataByTheirRules) {
  struct Case {
    const char* what;
    std::string fields, data, expected;
  };
  // Matching once uses data up, so two fields named a get 1 and 2, while match='global' shows one
  // node in both. Values arrive in canonical form: 29/02/2024 becomes 2024-02-29, and 0012.500
  // becomes 12.5. In the group, data 2 switches b on and gives a its second item, "no". An
  // unordered set holds both subforms in the order of the data; a choice holds one, so three data
  // nodes make three sets.
  const Case cases[] = {
      {"same names in turn", "<field name='a'/><field name='a'/>", "<a>1</a><a>2</a>", "f(a=1 a=2)"},
      {"further out", "<subform name='s'><field name='a'/></subform>", "<a>1</a>", "f(s(a=1))"},
      {"shared",
       "<subform name='s'><field name='a'><bind match='global'/></field></subform><field name='a'><bind "
       "match='global'/></field>",
       "<a>1</a>", "f(s(a=1) a=1)"},
      {"not at all", "<field name='a'><bind match='none'/></field>", "<a>1</a>", "f(a=)"},
      {"by reference", "<field name='a'><bind match='dataRef' ref='$record.x.y'/></field>", "<x><y>5</y></x>",
       "f(a=5)"},
      {"through a picture",
       "<field "
       "name='a'><value><date/></value><ui><dateTimeEdit/></ui><bind><picture>date{DD/MM/YYYY}</picture></"
       "bind>"
       "</field>",
       "<a>29/02/2024</a>", "f(a=2024-02-29)"},
      {"a number", "<field name='a'><ui><numericEdit/></ui></field>", "<a>0012.500</a>", "f(a=12.5)"},
      {"several choices", "<field name='a'><ui><choiceList open='multiSelect'/></ui></field>",
       "<a><value>x</value><value>y</value></a>", "f(a=x\ny\n)"},
      {"the nearest one", "<field name='a'><bind match='global'/></field>", "<b><a>far</a></b><a>near</a>",
       "f(a=near)"},
      {"one of a group",
       "<exclGroup name='g'><field name='a'><items><text>1</text><text>no</text></items></field><field "
       "name='b'><items>"
       "<text>2</text></items></field></exclGroup>",
       "<g>2</g>", "f(g(a=no b=2))"},
      {"in the order of the data",
       "<subformSet relation='unordered'><subform name='a'/><subform name='b'/></subformSet>",
       "<b><x/></b><a><x/></a>", "f((b() a()))"},
      {"one of two",
       "<subformSet relation='choice'><occur max='-1'/><subform name='a'/><subform name='b'/></subformSet>",
       "<b><x/></b><a><x/></a><a><x/></a>", "f((b()) (a()) (a()))"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Both sides are wrapped in f, so the root subform has its data and a case gives only what
    // lies below.
    MergedForm form("<subform name='f'>" + c.fields + "</subform>", "<f>" + c.data + "</f>");
    EXPECT_EQ(form.Form(), c.expected);
  }
}

TEST(DataMerge, ListsOfferWhatTheDataSay) {
  const auto choices = [](const std::string& reference) {
    MergedForm form(
        "<subform name='f'><field name='a'><ui><choiceList/></ui><bindItems labelRef='name' valueRef='code' "
        "ref='" +
            reference + "'/><items><text>old</text></items></field></subform>",
        "<f><a>r</a><colour><name>Red</name><code>r</code></colour><colour><name>Blue</name></colour></f>");
    CXFA_FieldData field(*form.Find(u"form", {u"f", u"a"}));
    CJXQ_WideString text;
    // Labels come first, then the values to be saved, with a space after each.
    for (const bool saved : {false, true}) {
      for (const CJXQ_WideString& item : field.GetListItems(saved)) text.append(item).append(u" ");
    }
    return text;
  };
  // The second colour has no code, so its label Blue also serves as its value.
  EXPECT_EQ(choices("colour[*]"), u"Red Blue r Blue ");
  // Indices count from zero, so [1] is the second colour.
  EXPECT_EQ(choices("$record.colour[1]"), u"Blue Blue ");
  // A reference that finds nothing leaves the template's own items in place.
  EXPECT_EQ(choices("nothing"), u"old old ");
}

TEST(DataMerge, FormsMakeTheDataTheyLack) {
  // Data that are missing, blank or only a bare root must all lead to the same record.
  for (const char* const data : {"", " ", "<f/>"}) {
    SCOPED_TRACE(data);
    MergedForm form(
        "<subform name='f'><field name='a'><value><text>x</text></value></field><field name='b'><bind "
        "match='dataRef' "
        "ref='$.c.d'/></field><field name='e'><ui><choiceList open='multiSelect'/></ui></field></subform>",
        data);
    const CXFA_Node* record = form.document.GetPacket(u"record");
    ASSERT_TRUE(record);
    // Field a hands its default x to the data, and e, with nothing selected, is marked as a group.
    // The path c.d comes last although b stands before e, because nodes for references are made
    // after those for plain names.
    EXPECT_EQ(Markup(*record->GetXmlNode()), "<f><a>x</a><e xfa:dataNode=\"dataGroup\"/><c><d/></c></f>");
    EXPECT_EQ(record->GetParent()->TallyChildren(), 1);
    EXPECT_EQ(form.document.GetPacket(u"datasets")->TallyChildren(), 1);
  }
}

// The picture for the data may have too few places.
TEST(DataMerge, EnteredNumbersAreStoredWithAllDigits) {
  struct Case {
    std::string locale, picture;
    CJXQ_WideString entered;
    std::string stored;
  };
  // 0.05 fits one decimal place as 5.0%, but 5.06 has more digits than either English picture can
  // hold and is stored plain. In German, 1.234 is cut to 1,23 all the same, since the plain text
  // would change its size a thousandfold.
  const Case cases[] = {
      {"en_US", "num{9.9%}", u"0.05", "5.0%"},      {"en_US", "num{9.9%}", u"5.06", "5.06"},
      {"en_US", "num{9.9}", u"5.06", "5.06"},       {"de_DE", "num{z,zz9.99}", u"1234.5", "1.234,50"},
      {"de_DE", "num{z,zz9.99}", u"1.234", "1,23"},  // "1.234" would be read as 1234
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.picture + " " + c.stored);
    MergedForm form("<subform name='f' locale='" + c.locale +
                        "'><field name='a'><ui><numericEdit/></ui><value><decimal/></value><bind><picture>" +
                        c.picture + "</picture></bind></field></subform>",
                    "<f><a/></f>");
    CXFA_FieldData(*form.Find(u"form", {u"f", u"a"})).SetValue(c.entered, xfa::ValueKind::kRaw);
    EXPECT_EQ(Markup(*form.Data({u"f"})->GetXmlNode()), "<f><a>" + c.stored + "</a></f>");
  }
}

TEST(DataMerge, AnotherMergeKeepsTheNodesItNeeds) {
  MergedForm form(RowTemplate("<occur min='0' max='-1'/>"), "<f><Row><P>1</P></Row><Row><P>2</P></Row></f>");
  CXFA_Node* const first = form.Find(u"form", {u"f", u"Row"});
  CXFA_Node* const record = form.Data({u"f"});
  // Only the data change here. The form keeps its second row until the next merge, which may drop
  // it because min='0'.
  record->UnlinkChild(*record->GetLastChild(), false);
  form.document.GetMerge()->MergeFormData();
  EXPECT_EQ(form.Form(), "f(Row(P=1))");
  // Compares addresses, not contents: the row that still has data must be the same node.
  EXPECT_EQ(form.Find(u"form", {u"f", u"Row"}), first);

  form.document.GetMerge()->RemergeFormData(true);
  EXPECT_EQ(form.Form(), "f(Row(P=1))");
  CXFA_Node* const again = form.Find(u"form", {u"f", u"Row"});
  // The form was emptied first, so an equal outline now consists of new nodes. The old pointer may
  // only be compared from here on, not followed.
  EXPECT_NE(again, first);

  form.document.GetMerge()->RemergeFormData(true);  // as the script of each row may ask
  // Nothing changed since the last remerge, so this request keeps the nodes.
  EXPECT_EQ(form.Find(u"form", {u"f", u"Row"}), again);
}

// Taken literally, the nested minima ask for 2,000,000,000 times 2,000,000,000 subforms b, so that
// the merge returns at all is the main check.
TEST(DataMerge, HugeMinimaEndSoon) {
  MergedForm form(
      "<subform name='f'><subform name='a'><occur min='2000000000'/><subform name='b'><occur "
      "min='2000000000'/></subform></subform></subform>",
      "<f/>");
  EXPECT_LT(form.document.GetPacket(u"form")->TallyChildren(), 10);
}

TEST(DataMerge, ContainersTakeWhatTheyDoNotSayFromTheirPrototypes) {
  MergedForm form(
      "<subform name='f'><proto><field name='p' id='p' w='9pt' h='5pt'><font typeface='Arial' size='7pt'/>"
      "<value><text>x</text></value></field></proto><field name='a' use='#p' h='6pt'><font "
      "size='8pt'/></field>"
      "<field name='b' usehref='.#som($template.f.p)'/></subform>",
      "<f/>");
  EXPECT_EQ(form.Form(), "f(a=x b=x)");
  const CXFA_Node& field = *form.Find(u"form", {u"f", u"a"});
  // The width comes from the prototype, while the field's own height of 6 wins over 5. The font is
  // joined attribute by attribute in the same way, not replaced as a whole.
  EXPECT_EQ(field.GetPointsOrZero(XfaAttribute::kW), 9);
  EXPECT_EQ(field.GetPointsOrZero(XfaAttribute::kH), 6);
  const CXFA_Node& font = *field.FindChildByElement(XfaElement::kFont);
  EXPECT_EQ(font.GetTextOrEmpty(XfaAttribute::kTypeface), u"Arial");
  EXPECT_EQ(font.GetPointsOrZero(XfaAttribute::kSize), 8);
}

TEST(DataMerge, PrototypesOfPrototypesAreFilledInOnce) {
  // The r inside q gets field a from p before s copies it; filling in the copy again would give a
  // second a. In the other form, q and r lie inside the very prototype they name, so they stay
  // empty.
  EXPECT_EQ(MergedForm("<subform name='f'><proto><subform name='p' id='p'><field name='a'/></subform>"
                       "<subform name='q' id='q'><subform name='r' use='#p'/></subform></proto>"
                       "<subform name='s' use='#q'/></subform>",
                       "<f/>")
                .Form(),
            "f(s(r(a=)))");
  // One that uses itself has no end to reach.
  EXPECT_EQ(MergedForm("<subform name='f'><proto><subform name='p' id='p'><subform name='q' use='#p'/>"
                       "<subform name='r' use='#p'/></subform></proto><subform name='s' use='#p'/></subform>",
                       "<f/>")
                .Form(),
            "f(s(q() r()))");
}

}  // namespace
