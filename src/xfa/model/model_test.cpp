/*
 * Checks the form model from its schema tables up to repeated rows. Many tests load a little XML
 * through test::TestForm or CXFA_SimpleParser, act on the nodes and compare the tree as one line
 * of text from Outline. Steps within a test build on each other: later expectations hold for the
 * tree that earlier edits left.
 */
#include <gmock/gmock.h>

#include "testing/test_form.h"
#include "xfa/script/script_error.h"

namespace {

using testing::ElementsAre;

TEST(Schema, KnowsTypesAndDefaults) {
  using enum XfaElement;
  EXPECT_EQ(static_cast<int>(XfaFindElementInfoByName(u"subform")->id), 126);
  EXPECT_EQ(XfaFindElementInfoByName(u"Subform"), nullptr);
  EXPECT_EQ(XfaGetAttributeDefault(kOccur, XfaAttribute::kMax, XfaAttributeType::kInteger)->number, 1);
  EXPECT_EQ(XfaGetAttributeDefaultEnum(kOccur, XfaAttribute::kMax, xfa::kAnyPacket), XfaEnum::kUnknown);
  EXPECT_EQ(XfaGetAttributeDefaultEnum(kField, XfaAttribute::kPresence, xfa::kFormPacket), XfaEnum::kVisible);
  EXPECT_TRUE(XfaGetElementAttribute(kCommand, XfaAttribute::kId, xfa::kSourceSetPacket));
  // The same attribute has a default for a field in the form packet, but none in the config
  // packet, so null comes back.
  EXPECT_EQ(
      XfaGetAttributeDefault(kField, XfaAttribute::kPresence, XfaAttributeType::kEnum, xfa::kConfigPacket),
      nullptr);
  EXPECT_TRUE(XfaGetElementChild(kFill, kSolid)->is_default);
  // A field is content of a subform and no property, so the schema returns null.
  EXPECT_EQ(XfaGetElementChild(kSubform, kField), nullptr);
}

TEST(Measurement, Converts) {
  struct Case {
    const char16_t* text;
    XfaUnit unit;
    std::optional<float> converted;
  };
  // An inch is 72 points, and a leading "=" is passed over. A space between number and unit leaves
  // nothing that converts to points. A percentage converts to itself but to no length.
  const Case cases[] = {{u"1in", XfaUnit::kPoint, 72},
                        {u"=5mm", XfaUnit::kMillimetre, 5},
                        {u"5 mm", XfaUnit::kPoint, std::nullopt},
                        {u"10%", XfaUnit::kPercent, 10},
                        {u"10%", XfaUnit::kPoint, std::nullopt}};
  for (const Case& c : cases) {
    SCOPED_TRACE(CJXQ_WideString(c.text).UTF8Encode());
    EXPECT_EQ(XfaMeasurement::Parse(c.text).ConvertTo(c.unit), c.converted);
  }
  // The inner parentheses keep the macro from splitting the braces at their comma.
  EXPECT_EQ((XfaMeasurement{0.1f, XfaUnit::kCentimetre}.ToText()), u"0.1cm");
}

// "form1(A,B)": nodes by name, or by element, with what they hold.
std::string Outline(CXFA_Node& node) {
  const CJXQ_WideString name = node.GetName();
  std::string text = (name.empty() ? CJXQ_WideString(node.GetElementName()) : name).UTF8Encode();
  // Reading without defaults keeps apart a value that is stored but empty, printed as "c=", and no
  // value at all, printed as "c".
  if (const auto value = node.ReadTextValue(XfaAttribute::kValue, false)) text += "=" + value->UTF8Encode();
  if (!node.GetFirstChild()) return text;
  std::string children;
  for (CXFA_Node& child : node.Children()) children += (children.empty() ? "" : ",") + Outline(child);
  return text + "(" + children + ")";
}

TEST(PacketParser, ReadsDataAsGroupsAndValues) {
  struct Case {
    const char* what;
    std::string_view data, outline;
  };
  // Loose text becomes nodes without a name, which print as dataValue. With xfa:dataNode set to
  // dataValue, a itself gets x1y, joined from x, 1 and y, and keeps the three nodes below it. An
  // element marked nil stores no value, although it holds text.
  const Case cases[] = {
      {"groups, and attributes as values", "<a b='1'><c>2</c></a>", "data(a(b=1,c=2))"},
      {"text among elements", "<a>x<b>1</b>y</a>", "data(a(dataValue=x,b=1,dataValue=y))"},
      {"the same as one value", "<a xfa:dataNode='dataValue'>x<b>1</b>y</a>",
       "data(a=x1y(dataValue=x,b=1,dataValue=y))"},
      {"rich text", "<a><p xmlns='http://www.w3.org/1999/xhtml'>x<br/>y</p></a>", "data(a=x\ny)"},
      {"no value", "<a xsi:nil='true' xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'>x</a>",
       "data(a)"},
      {"characters beyond the first 65,536", "<a>\U0001F600</a>", "data(a=\U0001F600)"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestForm form("<subform/>", c.data);
    ASSERT_EQ(form.progress, xfa::kLoaded);
    EXPECT_EQ(Outline(*form.document.GetPacket(u"data")), c.outline);
  }
}

TEST(PacketParser, ReadsDataByThemselves) {
  // The two texts differ in the prefix alone, so the namespace has to decide that the root is the
  // data node itself.
  for (const char* const xml :
       {"<xfa:data xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><a><b>1</b></a><c/></xfa:data>",
        "<x:data xmlns:x='http://www.xfa.org/schema/xfa-data/1.0/'><a><b>1</b></a><c/></x:data>"}) {
    SCOPED_TRACE(xml);
    XfaDocument document;
    CXFA_SimpleParser parser(document);
    parser.BeginParse(xml, xfa::kDatasetsPacket);
    ASSERT_EQ(parser.ContinueParse(), xfa::kLoaded);
    EXPECT_EQ(Outline(*document.GetRoot()), "data(a(b=1),c=)");
  }
  XfaDocument document;
  CXFA_SimpleParser parser(document);
  // This root is an ordinary element, so a data node has to appear above it. An empty b would
  // become an empty value like c above, but its dataNode attribute makes it a group, printed
  // without "=".
  parser.BeginParse(
      "<a xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><b xfa:dataNode='dataGroup'/></a>",
      xfa::kDatasetsPacket);
  ASSERT_EQ(parser.ContinueParse(), xfa::kLoaded);
  EXPECT_EQ(Outline(*document.GetRoot()), "data(a(b))");
  EXPECT_TRUE(document.GetRoot()->GetFirstChild()->GetFirstChild()->Is(XfaElement::kDataGroup));
}

TEST(PacketParser, LoadsOneUiAndTextContent) {
  test::TestForm form(
      "<subform name='f'><field name='a'><ui><textEdit/><checkButton/></ui><value><text>1<!-- "
      "-->2</text></value>"
      "<calculate><script>a &lt; b</script></calculate></field></subform>");
  CXFA_Node* field = form.Template({u"f", u"a"});
  ASSERT_TRUE(field);
  EXPECT_EQ(Outline(*field), "a(ui(textEdit),value(text(#text=12)),calculate(script(#text=a < b)))");
  EXPECT_EQ(form.document.GetTemplateVersion(), 303);
  EXPECT_EQ(field->GetContentText(), u"12");
  // Loading kept textEdit, the first of two choices, and dropped the other. As one choice is
  // there, no second is made.
  EXPECT_EQ(field->GetProperty(XfaElement::kUi)->GetOrCreateProperty(0, XfaElement::kCheckButton), nullptr);
}

TEST(PacketParser, RefusesWhatIsNoForm) {
  constexpr std::string_view kStart = "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'>";
  struct Case {
    const char* what;
    std::string xml;
    int progress;
  };
  // An unclosed template is broken XML, while empty input is merely no form. The prefix a is not
  // declared, yet that text has to load.
  const Case cases[] = {
      {"no template", std::string(kStart) + "</xdp:xdp>", xfa::kNoForm},
      {"two templates", std::string(kStart) + "<template/><template/></xdp:xdp>", xfa::kNoForm},
      {"no XML", std::string(kStart) + "<template></xdp:xdp>", xfa::kNoXml},
      {"nothing", "", xfa::kNoForm},
      {"a template", std::string(kStart) + "<template/><a:b/></xdp:xdp>", xfa::kLoaded},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    XfaDocument document;
    CXFA_SimpleParser parser(document);
    parser.BeginParse(c.xml);
    EXPECT_EQ(parser.ContinueParse(), c.progress);
    EXPECT_EQ(document.GetRoot() != nullptr, c.progress == xfa::kLoaded);
  }
}

TEST(Node, NeverLiesInItself) {
  test::TestForm form("<subform name='a'><subform name='b'><subform name='c'/></subform></subform>");
  CXFA_Node& a = *form.Template({u"a"});
  CXFA_Node& b = *form.Template({u"a", u"b"});
  CXFA_Node& c = *form.Template({u"a", u"b", u"c"});
  ASSERT_TRUE(a.UnlinkChild(b, true));
  EXPECT_TRUE(c.TestFlag(kNodeDetached));
  // c lies below b, so taking in b would close a ring. CanHold meets b on its way up from c.
  EXPECT_FALSE(c.InsertChildBefore(b));
  EXPECT_FALSE(b.InsertChildAt(2, a));
  EXPECT_TRUE(a.InsertChildAt(0, b));
  EXPECT_EQ(Outline(a), "a(b(c))");
  // The two refused inserts must not have reached the host.
  EXPECT_THAT(form.host.Take(), ElementsAre("removed b", "added b"));
}

TEST(Node, DataChangesReachTheXml) {
  test::TestForm form("<subform/>", "<a k='1'><b>2</b><b>3</b></a>");
  CXFA_Node& a = *form.Data({u"a"});
  CXFA_Node& k = *form.Data({u"a", u"k"});
  CXFA_Node& b = *form.Data({u"a", u"b"});
  b.WriteContent(u"two");
  k.WriteContent(u"one");
  const auto xml = [&] {
    CJXQ_WideString text = SaveXMLNode(*a.GetXmlNode());
    text.Remove(u'\n');
    return text.UTF8Encode();
  };
  EXPECT_EQ(xml(), "<a k=\"one\"><b>two</b><b>3</b></a>");

  // Unlinking k takes the attribute out of the tag and gives the node an element instead, which
  // the next line puts before the second b. The copy of the first b then brings its own XML to the
  // end.
  a.UnlinkChild(k, true);
  a.InsertChildBefore(k, b.GetNextSibling());
  a.AppendChild(*b.DuplicateNode(true));
  EXPECT_EQ(xml(), "<a><b>two</b><k>one</k><b>3</b><b>two</b></a>");
}

TEST(Node, FormsShareTheirData) {
  test::TestForm form(
      "<subform name='f'><field name='a'><value><text/></value></field><field "
      "name='b'><value><text/></value></field>"
      "<field name='l'><ui><choiceList open='multiSelect'/></ui><value><text/></value></field></subform>",
      "<f><a>1</a><l><v>1</v></l></f>");
  form.CopyTemplate();
  CXFA_Node& a = *form.Find(u"form", {u"f", u"a"});
  CXFA_Node& b = *form.Find(u"form", {u"f", u"b"});
  CXFA_Node& data = *form.Data({u"f", u"a"});
  // A binding has two ends that are set separately: the field knows its data, and the data lists
  // its fields.
  for (CXFA_Node* field : {&a, &b}) {
    field->SetBoundDataNode(&data);
    data.AddBoundNode(*field);
  }
  a.WriteContent(u"12", {.sync_data = true});
  EXPECT_EQ(data.GetContentText(), u"12");
  EXPECT_EQ(b.GetContentText(), u"12");
  EXPECT_EQ(form.Template({u"f", u"a"})->GetContentText(), u"");

  CXFA_Node& list = *form.Find(u"form", {u"f", u"l"});
  CXFA_Node& items = *form.Data({u"f", u"l"});
  list.SetBoundDataNode(&items);
  // Each line is one item. The first goes into the existing v, the second needs a new node, which
  // is named value, and the final line break starts no third.
  list.WriteContent(u"x\ny\n", {.sync_data = true});
  EXPECT_EQ(Outline(items), "l(v=x,value=y)");
}

TEST(Node, OnlyNumbersLoseTheirExponents) {
  struct Case {
    const char16_t* written;
    const char16_t* stored;
  };
  // A number with an exponent is written out with six decimals. No digits before the e, a point
  // without decimals or a trailing letter leave the text alone, as does 1e999, which is too large
  // for a double.
  const Case cases[] = {{u"1e5", u"100000.000000"}, {u" 2.5E3 ", u"2500.000000"}, {u"e5", u"e5"},
                        {u"1.e5", u"1.e5"},         {u"1e5x", u"1e5x"},           {u"1e999", u"1e999"}};
  test::TestForm form(
      "<subform name='f'><field name='n'><value><decimal/></value></field>"
      "<field name='t'><value><text/></value></field></subform>");
  for (const Case& c : cases) {
    form.Template({u"f", u"n"})->WriteContent(c.written);
    form.Template({u"f", u"t"})->WriteContent(c.written);
    EXPECT_EQ(form.Template({u"f", u"n"})->GetContentText(), c.stored);
    EXPECT_EQ(form.Template({u"f", u"t"})->GetContentText(), c.written);
  }
}

// Rows move with their data; what stands between them stays.
TEST(Instances, MoveAndGoWithTheirData) {
  test::TestForm form(
      "<subform name='f'><subform name='Row'/><draw name='line'/><subform name='Row'/>"
      "<subform name='Row'/><subform name='End'/></subform>",
      "<f><Row>1</Row><Row>2</Row><Row>3</Row></f>");
  form.CopyTemplate();
  CXFA_Node& parent = *form.Find(u"form", {u"f"});
  // The manager is built by hand, named after its rows with a leading underscore and placed in
  // front of them. It must count 3, passing over the draw and End.
  CXFA_Node& manager = *parent.CreateNodeInPacket(XfaElement::kInstanceManager);
  manager.WriteTextValue(XfaAttribute::kName, u"_Row");
  manager.GetProperty(XfaElement::kOccur)->WriteIntegerValue(XfaAttribute::kMax, 3);
  parent.InsertChildAt(0, manager);
  ASSERT_EQ(manager.CountInstances(), 3);
  CXFA_Node& group = *form.Data({u"f"});
  for (int i = 0; i < 3; ++i) {
    manager.GetInstance(i)->SetBoundDataNode(group.GetChildAt(i));
    group.GetChildAt(i)->AddBoundNode(*manager.GetInstance(i));
  }

  // The target comes first: the row at 2 goes to the front, which turns 1,2,3 into 3,1,2. The
  // second call takes the front row back to the end and restores the order.
  manager.ShiftInstance(0, 2);
  EXPECT_EQ(Outline(group), "f(Row=3,Row=1,Row=2)");
  manager.ShiftInstance(2, 0);
  EXPECT_EQ(Outline(group), "f(Row=1,Row=2,Row=3)");
  EXPECT_EQ(manager.GetInstance(2)->GetBoundDataNode(), group.GetLastChild());
  manager.SetInstanceCount(1);
  EXPECT_EQ(Outline(group), "f(Row=1)");
  EXPECT_EQ(Outline(parent), "f(_Row(occur),Row,line,End)");
  EXPECT_EQ(manager.GetInstance(0)->FindInstanceManager(), &manager);
  // 4 exceeds the maximum set above, 0 is refused although no minimum was written, and index 1
  // names no row once a single one is left.
  EXPECT_THROW(manager.SetInstanceCount(4), xfa::ScriptError);
  EXPECT_THROW(manager.SetInstanceCount(0), xfa::ScriptError);
  EXPECT_THROW(manager.ShiftInstance(0, 1), xfa::ScriptError);
}

}  // namespace
