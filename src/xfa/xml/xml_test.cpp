/*
 * Checks reading, changing and writing XML, mostly by comparing the markup that comes out with the
 * markup that went in. `ReadAndWrite` takes bytes through the text stream, the tree and the
 * writer, so its cases cover all three. Other tests change nodes by hand and look at the tree
 * itself or read it back from its own markup.
 */
#include <gmock/gmock.h>

#include "base/limits.h"
#include "xfa/xml/xml_tree.h"

namespace {

// The markup without the line breaks in its tags.
std::string Markup(const CFDE_XMLNode& node) {
  // The writer puts a line break before the end of a tag. Removing it keeps the expected strings
  // readable.
  CJXQ_WideString text = SaveXMLNode(node);
  text.Replace(u"\n>", u">");
  text.Replace(u"\n/>", u"/>");
  return text.UTF8Encode();
}

std::string ReadAndWrite(std::string_view xml) {
  CFDE_XMLDoc document;
  const bool is_xml = document.LoadXML(CJXQ_TextStream(xml).GetText());
  // The tree is written even when reading failed, so the cases also show how much was kept from
  // before the error.
  return (is_xml ? "" : "broken: ") + Markup(document.GetRoot());
}

TEST(Xml, ReadsWhatFormsHold) {
  struct Case {
    const char* what;
    std::string_view xml, written;
  };
  // References that are unknown or name no valid character vanish, and so does "&D;", while an
  // ampersand that begins no reference stays as text. A raw line end in an attribute becomes a
  // blank, but one given as a reference stays and is written as a reference again. Comments and
  // the document type are left out, and an entity declared there yields nothing. In the last three
  // cases the markup is broken, and what was read before the error remains.
  const Case cases[] = {
      {"attributes", "<a x='1' y = \"2\">t</a>", "<a x=\"1\" y=\"2\">t</a>"},
      {"references", "<a>&#x41;&#66;&lt;&unknown;&#0;&#128512;</a>", "<a>AB&lt;\U0001F600</a>"},
      {"ampersands that begin nothing", "<a b='x&y'>R&D; Tom & Jerry; &amp</a>",
       "<a b=\"x&amp;y\">R Tom &amp; Jerry; &amp;amp</a>"},
      {"a script", "<a><![CDATA[if (a<b && c=='\"') [x]]]></a>",
       "<a><![CDATA[if (a<b && c=='\"') [x]]]></a>"},
      {"comments and a document type",
       "<!DOCTYPE a [<!ENTITY e SYSTEM \"file:///etc/passwd\"><!-- it's -->]><a><!-- a -- b -->&e;</a>",
       "<a/>"},
      {"instructions", "<?pi  k='v' a(b) \"c d\"?><a/>", "<?pi k='v' a(b) \"c d\"?><a/>"},
      {"line ends", "<a b='1\r\n2&#10;3'>1\r\n2\r3&#13;</a>", "<a b=\"1 2&#10;3\">1\n2\n3&#13;</a>"},
      {"Windows-1252 among UTF-8", "<a>caf\xE9 \x80 \xC3\xA9</a>", "<a>caf\u00E9 \u20AC \u00E9</a>"},
      {"emoji as two halves", "<a>\xED\xA0\xBD\xED\xB8\x80</a>", "<a>\U0001F600</a>"},
      {"wrong end", "<a><b></a>", "broken: <a><b/></a>"},
      {"end without a start", "<a/></a>", "broken: <a/>"},
      {"cut off", "<a><b x='1", "broken: <a><b x=\"1\"/></a>"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(ReadAndWrite(c.xml), c.written);
  }
}

TEST(Xml, NestsOnlySoDeep) {
  // Builds elements one inside the other. The limit itself must still load, and one level more
  // must not.
  const auto nested = [](int depth) {
    std::string xml;
    for (int i = 0; i < depth; ++i) xml += "<a>";
    for (int i = 0; i < depth; ++i) xml += "</a>";
    CFDE_XMLDoc document;
    return document.LoadXML(CJXQ_TextStream(xml).GetText());
  };
  EXPECT_TRUE(nested(base::limits::kMaxXmlDepth));
  EXPECT_FALSE(nested(base::limits::kMaxXmlDepth + 1));
}

TEST(Xml, InstructionsLoseOneItemOfTheirData) {
  CFDE_XMLDoc document;
  CFDE_XMLInstruction& instruction = document.CreateXmlInstruction(u"pi", u"k='v' a \"b c\" d");
  // Items count from 0 and leave out the pair: a, "b c", d. So 3 and -1 are out of range and
  // change nothing, and 1 takes away "b c".
  for (const int index : {3, -1, 1}) instruction.RemoveData(index);
  EXPECT_EQ(instruction.GetData(), (std::vector<CJXQ_WideString>{u"a", u"d"}));
  EXPECT_EQ(instruction.GetPairs().GetString(u"k"), u"v");
}

TEST(Xml, InstructionsKeepTheRestWhenAPairChanges) {
  CFDE_XMLDoc document;
  CFDE_XMLInstruction& instruction = document.CreateXmlInstruction(u"pi", u"k='v' n = \"1\" a \"b c\"");
  instruction.SetString(u"k", u"say \"x\"");
  instruction.SetInteger(u"new", 2);
  instruction.RemoveAttribute(u"n");
  // The changed pair keeps its place, and the new one goes behind the pairs but before the other
  // data. A value that holds double quotes stands in single ones.
  EXPECT_EQ(instruction.GetAllData(), u"k='say \"x\"' new=\"2\" a \"b c\"");
}

TEST(Xml, WritesWhatReadersTakeBack) {
  CFDE_XMLDoc document;
  CFDE_XMLElement& element = document.CreateXmlElement(u"a");
  document.GetRoot().InsertChildNode(element);
  element.SetString(u"b", u"<\t\"&'>\n");
  // "]]>" would end a CDATA section, so the writer has to keep it from being read that way. The
  // character U+0001 may not stand in XML and is lost.
  element.InsertChildNode(document.CreateXmlCharData(u"x]]>y\x01"));
  // A bare "\r" would be read back as "\n", so it must be written as a reference. The form feed
  // and the lone surrogate are dropped.
  element.InsertChildNode(document.CreateXmlText(u"\x0C]]>\r\xD800"));
  // Once U+0001 is taken out, "?" and ">" stand next to each other and would end the instruction
  // early. What is written must still load.
  element.InsertChildNode(document.CreateXmlInstruction(u"pi", u"\x01 a?\x01> b"));

  CFDE_XMLDoc again;
  ASSERT_TRUE(again.LoadXML(SaveXMLNode(document.GetRoot())));
  EXPECT_EQ(again.GetRoot().GetFirstElement()->GetString(u"b"), u"<\t\"&'>\n");
  EXPECT_EQ(again.GetRoot().GetFirstElement()->GetTextData(), u"x]]>y]]>\r");
}

TEST(Xml, TellsWhereInTheFileTextStands) {
  struct Case {
    const char* what;
    std::string_view bytes;
    size_t offset;  // of the "b"
  };
  // The "b" is always unit 3, as the letter takes one unit and the emoji two. Its offset is 3 + 2
  // + 4 = 9 with the mark, 1 + 4 = 5 behind the stray byte, and 2 + 3 * 2 = 8 in UTF-16. That text
  // holds zero bytes, so its length of 10 is given.
  const Case cases[] = {
      {"UTF-8 with a mark", "\xEF\xBB\xBF\u00E9\U0001F600b", 9},
      {"a stray byte", "\xE9\U0001F600b", 5},
      {"UTF-16",
       {"\xFF\xFE\xE9\0\x3D\xD8\0\xDE"
        "b\0",
        10},
       8},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const CJXQ_TextStream stream(c.bytes);
    ASSERT_EQ(stream.GetText().find(u'b'), 3u);
    EXPECT_EQ(stream.ToByteOffset(3), c.offset);
  }
}

TEST(XmlTree, FindsNodesByPath) {
  CFDE_XMLDoc document;
  // The first "a" is empty, so a path has to go on to the second one to find anything below it.
  ASSERT_TRUE(document.LoadXML(u"<r><a/><a><x:b><c/></x:b></a></r>"));
  CFDE_XMLNode* root = &document.GetRoot();
  CFDE_XMLNode* b = root->GetPath(u"r/a/x:b");
  ASSERT_TRUE(b);
  EXPECT_EQ(root->GetPath(u"r/a/b"), nullptr);
  // With `false`, a name matches without its prefix.
  EXPECT_EQ(root->GetPath(u"r/a/b", false), b);
  EXPECT_EQ(b->GetPath(u"/r/./a/../a/x:b"), b);
  // Three steps up from `b` reach the root, and the fourth leads out of the tree.
  EXPECT_EQ(b->GetPath(u"../../../.."), nullptr);
}

TEST(XmlTree, NeverHoldsItself) {
  CFDE_XMLDoc document;
  ASSERT_TRUE(document.LoadXML(u"<a><b><c/></b>t</a>"));
  CFDE_XMLElement* a = document.GetRoot().GetFirstElement();
  CFDE_XMLElement* b = a->GetFirstElement();
  // `a` holds `b`, so this would close a circle; the call must leave the tree as it was.
  b->InsertChildNode(*a);
  EXPECT_EQ(Markup(document.GetRoot()), "<a><b><c/></b>t</a>");
  // Inserting a child that is already there moves it to the end, behind the text.
  a->InsertChildNode(*b);
  EXPECT_EQ(Markup(*a->Clone(true)), "<a>t<b><c/></b></a>");
  // A clone that isn't deep leaves out child elements but keeps the text.
  EXPECT_EQ(Markup(*a->Clone(false)), "<a>t</a>");
}

}  // namespace
