#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace test {

// Makes a small, sound PDF file from the texts of its objects:
//
//   PdfBuilder pdf;
//   const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
//   pdf.AddPage("BT /F 12 Tf (Hi) Tj ET", "/Resources<</Font<</F " + font + ">>>>");
//   const std::string file = pdf.Build();
//
// Object 1 is the catalog and object 2 the page tree; added ones follow from 3 on.
class PdfBuilder {
 public:
  // All three answer a reference to the new object, such as "3 0 R". `entries` are a dictionary's,
  // without its brackets. A page that names no "MediaBox" is 200 by 200 units.
  std::string Add(std::string_view object);
  std::string AddStream(std::string_view entries, std::string_view data);
  std::string AddPage(std::string_view content, std::string_view entries = "");

  // The reference that the next object will get, for objects that name themselves or each other.
  std::string NextReference(int skipped = 0) const;

  void AddToCatalog(std::string_view entries) { catalog_entries_ += entries; }
  void AddToTrailer(std::string_view entries) { trailer_entries_ += entries; }

  std::string Build() const;

 private:
  std::vector<std::string> objects_;
  std::vector<std::string> pages_;
  std::string catalog_entries_;
  std::string trailer_entries_;
};

}  // namespace test
