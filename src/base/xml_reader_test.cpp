/*
 * Checks the XML reader on sound and damaged text, on lookups by prefix, and on extreme nesting.
 * Outline flattens a tree into one line, so that a table of cases can compare whole trees as
 * strings.
 */
#include "base/xml_reader.h"

#include <gtest/gtest.h>

namespace {

// "a(x b() y)" for <a>x<b/>y</a>.
std::string Outline(const CJXQ_XMLElement* element) {
  if (!element) return "none";
  std::string text = element->GetTagName(true) + "(";
  for (int i = 0; i < element->CountChildren(); ++i) {
    if (i > 0) text += ' ';
    // Text and elements are told apart by GetElement, which is null for text.
    text += element->GetElement(i) ? Outline(element->GetElement(i)) : element->GetContent(i).UTF8Encode();
  }
  return text + ")";
}

TEST(XmlReader, BuildsWhatTreeItCan) {
  // The damaged cases show the recovery: a wrong end tag closes the innermost element, open
  // elements end with the text, and a tag with an unquoted value is dropped while its remainder
  // ">x" becomes text.
  const std::pair<const char*, const char*> cases[] = {
      {"<a> x <p:b/>y</a>tail", "a(x p:b() y)"},
      {"<?xml?><!DOCTYPE a [<!ENTITY b 'c'>]><!-- > --><a/>", "a()"},
      {"<a>x<!-- note -->y<![CDATA[<&]]]>z</a>", "a(xy<&]z)"},
      {"<a>&lt;&#65;&#x1F600; R&D & more; é</a>", "a(<A😀 R&D & more; é)"},
      {"<a><b>x</wrong><c>open", "a(b(x) c(open))"},
      {"<a><b k=1>x</a>", "a(>x)"},
      {"no element", "none"},
      {"</a>", "none"},
  };
  for (const auto& [xml, outline] : cases) {
    EXPECT_EQ(Outline(CJXQ_XMLElement::Parse(xml).get()), outline) << xml;
  }
}

TEST(XmlReader, FindsAttributesAndElementsByPrefix) {
  size_t parsed = 0;
  const auto root = CJXQ_XMLElement::Parse("<r p:k='1' n=\"-4\" q:k='2' p:k='a & b'><p:e/><q:e i='2'/></r>  ",
                                           false, &parsed);
  // The root ends at byte 60; the two spaces behind it are not counted.
  EXPECT_EQ(parsed, 60u);
  EXPECT_EQ(root->GetAttrValue("k"), u"a & b");
  EXPECT_EQ(root->GetAttrValue("q:k"), u"2");
  EXPECT_EQ(root->GetAttrInteger("n"), -4);
  EXPECT_FALSE(root->GetAttrValue("x:k"));
  EXPECT_EQ(root->CountElements("", "e"), 2);
  EXPECT_EQ(root->GetElementByTag("", "e", 1), root->GetElementByTag("q", "e"));
  EXPECT_FALSE(root->GetElementByTag("q", "e", 1));
}

TEST(XmlReader, SurvivesEndlessNesting) {
  std::string xml;
  for (int i = 0; i < 1'000'000; ++i) xml += "<a>";
  // The depth limit must stop the recursion long before a million levels, and still leave a root.
  EXPECT_TRUE(CJXQ_XMLElement::Parse(xml));
}

}  // namespace
