/*
 * Loads metadata into one object twice, first from a document that has none and then from a sample
 * packet, and compares the answers to several keys.
 */
#include "pdf/core/objects/xmp_metadata.h"

#include <gtest/gtest.h>

#include "testing/test_document.h"

namespace {

TEST(XmpMetadata, AnswersInfoKeys) {
  test::TestDocument document;
  CJXQPDF_Metadata metadata;
  metadata.LoadDoc(*document);
  EXPECT_FALSE(metadata.GetString("Title"));

  document->GetRoot()->SetFor("Metadata", test::ParseStream("<<>>", R"(<?xpacket begin=""?>
    <x:xmpmeta><rdf:RDF>
      <rdf:Description>
        <dc:title><rdf:Alt><rdf:li>First</rdf:li><rdf:li>Second</rdf:li></rdf:Alt></dc:title>
        <dc:description>not in a list</dc:description><pdf:Trapped>True</pdf:Trapped><pdf:Keywords/>
      </rdf:Description>
      <rdf:Description>
        <dc:creator><rdf:Bag><rdf:li>Ann</rdf:li></rdf:Bag></dc:creator><xmp:CreatorTool>Pen</xmp:CreatorTool>
      </rdf:Description>
    </rdf:RDF></x:xmpmeta>)"));
  // The second load replaces the empty state of the first.
  metadata.LoadDoc(*document);
  // "?" stands for no answer. "Subject" gets none because its text is not inside an "Alt", and
  // "Trapped" because it is no known key, while the empty "Keywords" is an answer. "Author" comes
  // from the second Description.
  const std::pair<const char*, const char*> cases[] = {{"Title", "First"}, {"Author", "Ann"},
                                                       {"Creator", "Pen"}, {"Keywords", ""},
                                                       {"Subject", "?"},   {"Trapped", "?"}};
  for (const auto& [key, text] : cases)
    EXPECT_EQ(metadata.GetString(key).value_or(u"?").UTF8Encode(), text) << key;
}

}  // namespace
