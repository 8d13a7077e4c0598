/*
 * Puts together a small PDF file in memory. The Add methods append objects and return a reference
 * such as "3 0 R", which later objects can use. Build then writes the catalog and the page tree
 * ahead of them, followed by the table of offsets and the trailer. An object's number follows from
 * its place in the list, so that order must not change.
 */
#include "testing/pdf_builder.h"

#include <iomanip>
#include <sstream>

namespace test {

namespace {

// Build gives number 1 to the catalog and 2 to the page tree.
constexpr int kFirstAddedObject = 3;

}  // namespace

// With two objects added, skipping none gives "5 0 R" and skipping one gives "6 0 R", so an object
// can name one that is added after it.
std::string PdfBuilder::NextReference(int skipped) const {
  return std::to_string(kFirstAddedObject + objects_.size() + skipped) + " 0 R";
}

std::string PdfBuilder::Add(std::string_view object) {
  std::string reference = NextReference();
  objects_.emplace_back(object);
  return reference;
}

std::string PdfBuilder::AddStream(std::string_view entries, std::string_view data) {
  std::ostringstream text;
  text << "<<" << entries << "/Length " << data.size() << ">>\nstream\n" << data << "\nendstream";
  return Add(text.str());
}

std::string PdfBuilder::AddPage(std::string_view content, std::string_view entries) {
  std::ostringstream text;
  // The content stream is added while this text is being made, so it comes before its page: in an
  // empty builder it is object 3 and the page is object 4.
  text << "<</Type/Page/Parent 2 0 R/Contents " << AddStream("", content) << entries;
  if (entries.find("/MediaBox") == entries.npos) text << "/MediaBox[0 0 200 200]";
  text << ">>";
  return pages_.emplace_back(Add(text.str()));
}

std::string PdfBuilder::Build() const {
  std::string kids;
  for (const std::string& page : pages_) kids += page + " ";
  std::vector<std::string> objects = {
      "<</Type/Catalog/Pages 2 0 R" + catalog_entries_ + ">>",
      "<</Type/Pages/Count " + std::to_string(pages_.size()) + "/Kids[" + kids + "]>>"};
  objects.insert(objects.end(), objects_.begin(), objects_.end());

  std::ostringstream file, table;
  file << "%PDF-1.7\n";
  // One more than the objects, for entry 0, the head of the free list. The fill character stays
  // set for the offsets below.
  table << "xref\n0 " << objects.size() + 1 << "\n0000000000 65535 f \n" << std::setfill('0');
  for (size_t i = 0; i < objects.size(); ++i) {
    // The offset is taken before the object is written. The header has 9 bytes, so the first entry
    // starts with 0000000009. Each entry must be exactly 20 bytes long, hence the blank before the
    // line end.
    table << std::setw(10) << file.tellp() << " 00000 n \n";
    file << i + 1 << " 0 obj\n" << objects[i] << "\nendobj\n";
  }
  const auto table_offset = file.tellp();
  file << table.str() << "trailer\n<</Root 1 0 R/Size " << objects.size() + 1 << trailer_entries_
       << ">>\nstartxref\n"
       << table_offset << "\n%%EOF\n";
  return file.str();
}

}  // namespace test
