#pragma once

// Where a file's objects lie: read from its cross-reference sections, or found by scanning it.

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "pdf/core/objects/object.h"
#include "pdf/core/objects/object_number_map.h"

class CJXQPDF_SyntaxParser;

namespace pdf {

struct ObjectLocation {
  enum class Kind : uint8_t { Unlisted, Free, InFile, InObjectStream };

  explicit operator bool() const { return kind == Kind::InFile || kind == Kind::InObjectStream; }

  Kind kind = Kind::Unlisted;
  bool is_broken = false;  // a scan saw its header but could not read it
  uint32_t object_stream = 0;
  int64_t offset = 0;  // in the file; repairs also note that of the object stream: the later one is newer
};

class CrossReferenceTable {
 public:
  // The size of the file bounds its object numbers.
  explicit CrossReferenceTable(int64_t file_size = 0);

  ObjectLocation Find(uint32_t number) const;
  std::vector<uint32_t> UsedNumbers() const { return locations_.UsedNumbers(); }
  uint32_t GetLastObjNum() const { return last_number_; }
  uint32_t GetNumberLimit() const { return number_limit_; }

  // Returns false for a number that this file cannot have.
  bool Set(int64_t number, const ObjectLocation& location);
  // Makes new objects start at this number or later.
  void ReserveNumbers(int64_t count);

 private:
  ObjectNumberMap<ObjectLocation> locations_;
  uint32_t number_limit_;
  uint32_t last_number_ = 0;
};

struct CrossReference {
  CrossReferenceTable table;
  std::unique_ptr<CJXQPDF_Dictionary> trailer;  // the newest
  std::vector<std::unique_ptr<CJXQPDF_Dictionary>> older_trailers;
};

// Follows "startxref" through all revisions: tables, streams and hybrids. Nothing if they are damaged.
std::optional<CrossReference> LoadAllCrossRef(CJXQPDF_SyntaxParser& syntax, CJXQPDF_IndirectObjects& holder);

// What one pass over the whole file finds; of two objects with one number, the later.
struct FileScan {
  CrossReferenceTable table;                                  // without the contents of object streams
  std::vector<uint32_t> object_streams;                       // in the order of the file
  std::vector<std::unique_ptr<CJXQPDF_Dictionary>> trailers;  // likewise; also of cross-reference streams
  uint32_t encryption_dictionary = 0;
};

// References in the trailers will resolve through `holder`, which must not load from the file meanwhile.
FileScan ScanFile(CJXQPDF_SyntaxParser& syntax, CJXQPDF_IndirectObjects& holder);

}  // namespace pdf
