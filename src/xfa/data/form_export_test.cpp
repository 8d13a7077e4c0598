/*
 * Checks what SaveFormXml writes for a whole packet and for a single field, and how MarkDataGroups
 * follows changes in the data. Each test builds a SavedForm, whose constructor merges template and
 * data, so that bindings exist before anything is changed or saved.
 */
#include "xfa/data/form_export.h"

#include <gtest/gtest.h>

#include "testing/test_form.h"
#include "xfa/data/merge.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/som/plain_names.h"

namespace {

// Saved text has line breaks inside its tags; without them the expected text can be written in one
// piece.
std::string OneLine(CJXQ_WideView text) {
  std::string line(CJXQ_WideString(text).UTF8Encode());
  std::erase(line, '\n');
  return line;
}

struct SavedForm : test::TestForm {
  SavedForm(const std::string& fields, const std::string& data)
      : test::TestForm(
            "<subform name='f'>" + fields + "</subform>", "<f>" + data + "</f>",
            {.scripts = xfa::MakeNamesOnlyContext, .merge = MakeDataMerge, .locales = MakeLocaleMgr}) {
    document.GetMerge()->MergeFormData();
  }
  // The name must be that of a child of f, since the result of the search is used unchecked.
  CXFA_Node& Field(CJXQ_WideView name) { return *Find(u"form", {u"f", CJXQ_WideString(name)}); }
};

// The value of a is in the data and stays out. b is bound to none, so its value is written, with
// the first and third of its blanks escaped.
TEST(FormExport, APacketHoldsWhatDiffersFromTemplateAndData) {
  SavedForm form("<field name='a'/><field name='b'><bind match='none'/></field><field name='c'/>",
                 "<a>1</a>");
  form.Field(u"b").WriteContent(u" x  <y>\U0001F600");
  form.Field(u"c").WriteEnumValue(XfaAttribute::kPresence, XfaEnum::kHidden);
  EXPECT_EQ(
      OneLine(SaveFormXml(*form.document.GetPacket(u"form"))),
      "<form xmlns=\"http://www.xfa.org/schema/xfa-form/3.3/\"><subform name=\"f\"><field name=\"b\"><value>"
      "<text>&#x20;x &#x20;&lt;y&gt;\U0001F600</text></value></field><field name=\"c\" presence=\"hidden\"/>"
      "</subform></form>");
}

// A field is no packet root, so its value is written although the data hold it.
TEST(FormExport, ANodeOfItsOwnIsWrittenWhole) {
  SavedForm form("<field name='a'><ui><choiceList open='multiSelect'/></ui></field>",
                 "<a><value>x</value><value>y</value></a>");
  const std::string xml = OneLine(SaveFormXml(form.Field(u"a")));
  EXPECT_NE(xml.find("<a xmlns=\"\"><value>x</value><value>y</value></a>"), xml.npos) << xml;
}

// g gains a child and loses its mark; h loses its only child and gets one.
TEST(FormExport, EmptyGroupsOfDataAreMarked) {
  SavedForm form("<subform name='s'><bind match='none'/></subform>",
                 "<g xfa:dataNode='dataGroup'/><h><i/></h>");
  CXFA_Node* const group = form.Data({u"f", u"g"});
  CXFA_Node* const other = form.Data({u"f", u"h"});
  group->AppendChild(*group->CreateNodeInPacket(XfaElement::kDataValue));
  other->UnlinkChild(*other->GetFirstChild(), false);
  MarkDataGroups(*form.document.GetPacket(u"data"));
  EXPECT_FALSE(group->GetXmlElement()->HasAttribute(u"xfa:dataNode"));
  EXPECT_EQ(other->GetXmlElement()->GetString(u"xfa:dataNode"), u"dataGroup");
}

}  // namespace
