// Builds the CMap package from Adobe's CMap files, which Debian ships in poppler-data.
//
//   cmap_package CMAP_FOLDER PACKAGE_FILE

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "pdf/font/cmaps/cmap_words.h"
#include "pdf/font/cmaps/package_format.h"
#include "pdf/font/cmaps/predefined_cmaps.h"

namespace {

using namespace pdf::package;
using Entries = std::map<std::string, std::string>;
using std::filesystem::path;

// Writes the lowest byte first: 0x1234 in 2 bytes becomes 34 12. Bytes already there are
// overwritten, and a position past the end first fills the gap with zeros.
void Put(std::string& bytes, size_t position, size_t value, size_t size = 4) {
  bytes.resize(std::max(bytes.size(), position + size));
  for (size_t i = 0; i < size; ++i) bytes[position + i] = static_cast<char>(value >> (8 * i));
}

void Append(std::string& bytes, size_t value, size_t size) { Put(bytes, bytes.size(), value, size); }

struct CMapFile {
  struct Range {
    uint32_t first, last;
    std::string target;  // a CID, or Unicode text
  };

  std::vector<Range> ranges;
  std::string used_name;
};

// These files are regular: blanks separate all words.
CMapFile ReadCMapFile(const path& file) {
  std::ifstream input(file);
  if (!input) throw std::runtime_error("cannot read " + file.string());
  CMapFile cmap;
  for (std::string previous, word; input >> word; previous = word) {
    // The name stands before its operator, so it is the word read last; substr drops the leading
    // slash.
    if (word == "usecmap") cmap.used_name = previous.substr(1);
    const bool has_ranges = word == "begincidrange" || word == "beginbfrange";
    if (!has_ranges && word != "begincidchar" && word != "beginbfchar") continue;
    // A word such as endcidrange, read in place of a first code, ends the section. Char sections
    // have no last code, so their one code serves as both ends.
    for (std::string first, last, target; input >> first && !first.starts_with("end");) {
      if (has_ranges) input >> last;
      input >> target;
      cmap.ranges.push_back({ParseCMapCode(first), ParseCMapCode(has_ranges ? last : first), target});
    }
  }
  return cmap;
}

std::string EntryHeader() {
  std::string entry(kEntryMagic);
  entry.resize(kEntryHeaderSize);
  Put(entry, kDataOffsetAt, kEntryHeaderSize);
  return entry;
}

// The entry is stored before usecmap is followed, so the check on the name also ends a cycle, and
// a CMap that several others use is read once.
void AddCMap(const path& folder, const std::string& name, Entries& entries) {
  if (entries.contains(name)) return;
  const CMapFile cmap = ReadCMapFile(folder / name);
  std::string entry = EntryHeader();
  for (const CMapFile::Range& range : cmap.ranges) {
    if (range.last > UINT16_MAX) continue;  // the format has no room for longer codes
    Append(entry, range.first, 2);
    Append(entry, range.last - range.first + 1, 2);
    Append(entry, ParseCMapCode(range.target), 2);
  }
  Put(entry, kFormatAt, kRangeFormat, 1);
  // Derived from the length, so skipped ranges are not counted; it must come before the used name
  // is appended.
  Put(entry, kCountAt, (entry.size() - kEntryHeaderSize) / kRangeSize);
  Append(entry, cmap.used_name.size(), 4);
  entries[name] = entry + cmap.used_name;
  if (!cmap.used_name.empty()) AddCMap(folder, cmap.used_name, entries);
}

// Keeps the first unit of each text, if that is a character by itself.
std::string CidToUnicodeEntry(const CMapFile& cmap) {
  constexpr size_t kOneUnit = std::string_view("<0000").size();
  std::string entry = EntryHeader();
  for (const CMapFile::Range& range : cmap.ranges) {
    const uint32_t unit = ParseCMapCode(range.target.substr(0, kOneUnit));
    // A surrogate is half a character, so text that begins with one is left out, and its CIDs stay
    // 0 unless another range sets them.
    if (unit == 0xFFFD || (unit >= 0xD800 && unit <= 0xDFFF)) continue;
    // Only a target of one unit counts on: 4E00 with its brackets has 6 characters. With longer
    // text, each CID of the range gets the same first unit.
    const bool counts_on = range.target.size() == kOneUnit + 1;
    for (uint32_t cid = range.first; cid <= range.last; ++cid) {
      // CIDs 10 to 12 with target 0041 get 0041, 0042 and 0043. CIDs passed over read as 0.
      Put(entry, kEntryHeaderSize + 2 * cid, unit + (counts_on ? cid - range.first : 0), 2);
    }
  }
  // Data that ends with CID 12 is 26 bytes long, and 26 / 2 - 1 = 12.
  Put(entry, kLastIndexAt, (entry.size() - kEntryHeaderSize) / 2 - 1);
  Put(entry, kBytesPerCidAt, 2);
  return entry;
}

void AddCollection(const path& root, CIDCharset charset, Entries& entries) {
  const std::string ordering(pdf::kOrderings[static_cast<size_t>(charset)]);
  const path folder = root / ("Adobe-" + ordering);
  // Unlike the CMaps below, this file must exist: reading it throws otherwise.
  entries[std::string(kCidInfoPrefix) + ordering] =
      CidToUnicodeEntry(ReadCMapFile(folder / ("Adobe-" + ordering + "-UCS2")));
  for (const pdf::PredefinedCMap& predefined : pdf::kPredefinedCMaps) {
    for (const char* ending : {"", "-H", "-V"}) {
      const std::string name = std::string(predefined.name) + ending;
      if (predefined.charset == charset && exists(folder / name)) AddCMap(folder, name, entries);
    }
  }
}

std::string Pack(const Entries& entries) {
  std::string file(kFileMagic);
  Put(file, kEntryCountAt, entries.size());
  Put(file, kRecordSizeAt, kLeastRecordSize);
  Put(file, kDirectoryOffsetAt, kFileHeaderSize);
  size_t record = kFileHeaderSize;
  // Reserves the whole directory, zeroed, so that the data appended below starts after it.
  file.resize(record + entries.size() * kLeastRecordSize);
  for (const auto& [name, bytes] : entries) {
    // Overwrites in place and moves nothing. A name must not reach past kEntryOffsetAt, where the
    // next line writes.
    file.replace(record, name.size(), name);
    Put(file, record + kEntryOffsetAt, file.size());
    Put(file, record + kEntryLengthAt, bytes.size());
    file += bytes;
    record += kLeastRecordSize;
  }
  return file;
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 3) throw std::runtime_error("usage: cmap_package CMAP_FOLDER PACKAGE_FILE");
  Entries entries;
  for (const auto charset : {CIDCharset::kGB1, CIDCharset::kCNS1, CIDCharset::kJapan1, CIDCharset::kKorea1}) {
    AddCollection(argv[1], charset, entries);
  }
  // Running programs have the old file mapped: it must be replaced, not overwritten.
  const std::string draft = std::string(argv[2]) + ".new";
  // The flush brings out write errors before the test, and the stream is closed when the condition
  // ends, before the rename. A failure up to here leaves the old package as it was.
  if (!(std::ofstream(draft, std::ios::binary) << Pack(entries) << std::flush)) {
    throw std::runtime_error("cannot write " + draft);
  }
  std::filesystem::rename(draft, argv[2]);
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "cmap_package: %s\n", error.what());
  return 1;
}
