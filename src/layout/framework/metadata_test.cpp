/*
 * Builds small PDF files with an Info dictionary, some with XMP too, and checks which source
 * answers and how dates are read. Each document must outlive the metadata object made from it.
 */
#include "layout/framework/metadata.h"

#include <gtest/gtest.h>

#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace layout {
namespace {

std::string FileWithInfo(const std::string& entries, test::PdfBuilder pdf = {}) {
  const std::string info = pdf.Add("<<" + entries + ">>");
  pdf.AddPage("");
  std::string file = pdf.Build();
  // The last /Root is taken for the trailer's. Inserting there leaves all bytes before it at their
  // offsets.
  return file.insert(file.rfind("/Root"), "/Info " + info);
}

TEST(Metadata, AsksXmpBeforeTheInfoDictionary) {
  test::PdfBuilder pdf;
  pdf.AddToCatalog("/Metadata " +
                   pdf.AddStream("",
                                 "<x:xmpmeta xmlns:x='adobe:ns:meta/'>"
                                 "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
                                 "<rdf:Description xmlns:pdf='http://ns.adobe.com/pdf/1.3/'>"
                                 "<pdf:Producer>new</pdf:Producer></rdf:Description></rdf:RDF></x:xmpmeta>"));
  const test::TestDocument document(FileWithInfo("/Producer(old)/Author(me)/Title()", pdf));
  const CJXQDFLR_Metadata metadata(document.get());
  // Both sources name a producer, and XMP wins. The author is in Info alone, and the empty title
  // counts as missing.
  EXPECT_TRUE(metadata.GetProducer() == u"new");
  EXPECT_TRUE(metadata.GetAuthor() == u"me");
  EXPECT_FALSE(metadata.GetTitle());
  EXPECT_FALSE(metadata.GetModDate());
}

TEST(Metadata, ReadsDatesByTheirDigits) {
  const std::pair<std::string, JXQDFLR_MetadataDate> cases[] = {
      {"D:20240131235958+05'30'", {2024, 1, 31, 23, 59, 58, 5, 30}},
      {"2024-01-31T23:59:58-08:00", {2024, 1, 31, 23, 59, 58, -8, 0}},
      {"D:2024", {2024}},
      {"yesterday", {}},
  };
  for (const auto& [text, date] : cases) {
    const test::TestDocument document(FileWithInfo("/CreationDate(" + text + ")"));
    // The optional must hold a value to equal a date, so "yesterday" has to give zeros, not
    // nothing.
    EXPECT_EQ(CJXQDFLR_Metadata(document.get()).GetCreationDate(), date) << text;
  }
}

}  // namespace
}  // namespace layout
