/*
 * Builds the table of object locations by following the file's cross-reference sections from the
 * newest to the oldest. LoadAllCrossRef finds the last "startxref" and passes its offset to
 * CrossReferenceReader, which reads each section as a text table or a stream and goes on to the
 * trailer's "Prev". Entries pass through Enter, which keeps the first word on a number, so the
 * order of reading decides which revision counts. All sections share one byte budget, and a
 * damaged section in the chain makes the whole load give nothing.
 */
#include "pdf/core/file/cross_reference.h"

#include <algorithm>
#include <set>

#include "base/ascii.h"
#include "base/limits.h"
#include "base/number_text.h"
#include "base/work_limits.h"
#include "pdf/core/file/syntax_parser.h"
#include "pdf/core/objects/stream_reader.h"

namespace pdf {
namespace {

using Kind = ObjectLocation::Kind;

constexpr int64_t kSmallestObjectBytes = 16;
constexpr size_t kStartxrefReach = 4096 + 8;  // from the end of the file

// "0000012345 00000 n\r\n"
constexpr size_t kEntrySize = 20;
constexpr size_t kOffsetDigits = 10;
// Ten digits, a space, five digits and a space come before the letter: 10 + 1 + 5 + 1 = 17.
constexpr size_t kStateColumn = 17;

// All sections together may be a few times as long as one that lists every possible object.
constexpr int64_t kSectionBytesPerNumber = 8;

struct Subsection {
  int64_t first = 0;
  int64_t count = 0;
};

// An offset that the trailer gives: 0 if missing, nothing if senseless.
std::optional<int64_t> OffsetFor(const CJXQPDF_Dictionary& trailer, std::string_view key) {
  const CJXQPDF_Object* value = trailer.GetObjectFor(key);
  if (!value) return 0;
  if (!value->IsNumber()) return std::nullopt;
  // An offset of 3000000000 reads as -1294967296 in 32 bits, and the cast gives 3000000000 back.
  return static_cast<uint32_t>(value->GetInteger());  // beyond 2 GB they have wrapped around
}

std::vector<Subsection> SubsectionsOf(const CJXQPDF_Dictionary& dictionary) {
  std::vector<Subsection> subsections;
  const CJXQPDF_Array* index = dictionary.GetArrayFor("Index");
  // The array holds pairs of first number and count. A last value without a partner is ignored,
  // and so is a pair that is not numeric. If no pair is left, one subsection runs from 0 to
  // "Size".
  for (size_t i = 0; index && i + 1 < index->size(); i += 2) {
    if (index->GetObjectAt(i)->IsNumber() && index->GetObjectAt(i + 1)->IsNumber()) {
      subsections.push_back({index->GetIntegerAt(i), index->GetIntegerAt(i + 1)});
    }
  }
  if (subsections.empty()) subsections.push_back({0, dictionary.GetIntegerFor("Size")});
  return subsections;
}

// The layout of a cross-reference stream's entries.
struct EntryFormat {
  static std::optional<EntryFormat> From(const CJXQPDF_Array* widths) {
    if (!widths || widths->size() < 3) return std::nullopt;
    EntryFormat format;
    for (size_t i = 0; i < widths->size(); ++i) {
      // Checked before the sum, since a negative width would wrap around in the unsigned size. The
      // size covers all columns, including those that Decode does not read, so that the next entry
      // is found.
      if (widths->GetIntegerAt(i) < 0) return std::nullopt;
      format.size += widths->GetIntegerAt(i);
    }
    format.type_width = widths->GetIntegerAt(0);
    format.place_width = widths->GetIntegerAt(1);
    if (format.size == 0) return std::nullopt;
    return format;
  }

  ObjectLocation Decode(base::ByteSpan entry) const {
    // With widths 1, 2, 1 the bytes 01 01 F4 00 give type 1 and place 0x01F4, so the object lies
    // at offset 500. A type column of width 0 means that every entry is of type 1. The span may
    // run past this entry, but must hold at least `size` bytes.
    const uint64_t type = type_width == 0 ? 1 : base::BigEndian(entry.first(type_width));
    const uint64_t place = base::BigEndian(entry.subspan(type_width, place_width));
    if (type == 0) return {.kind = Kind::Free};
    if (type == 1) return {.kind = Kind::InFile, .offset = static_cast<int64_t>(place)};
    return {.kind = Kind::InObjectStream, .object_stream = static_cast<uint32_t>(place)};
  }

  size_t type_width = 0;
  size_t place_width = 0;
  size_t size = 0;
};

// Reads the newest section first, so the first word on an object holds.
class CrossReferenceReader {
 public:
  CrossReferenceReader(CJXQPDF_SyntaxParser& syntax, CJXQPDF_IndirectObjects& holder)
      : syntax_(syntax),
        holder_(holder),
        table_(syntax.GetSize()),
        budget_(syntax.GetSize() + kSectionBytesPerNumber * table_.GetNumberLimit()) {}

  std::optional<CrossReference> LoadAll(int64_t newest_offset) {
    std::unique_ptr<CJXQPDF_Dictionary> newest;
    std::vector<std::unique_ptr<CJXQPDF_Dictionary>> older;
    base::WorkBudget kept_bytes(syntax_.GetSize());  // trailers that overlap could fill the memory
    std::set<int64_t> visited;
    // A missing "Prev" gives 0 and ends the chain. A senseless one fails the load, as does an
    // offset already visited, which would otherwise loop for ever. If the newest offset is 0,
    // nothing is read and the load fails below.
    for (std::optional<int64_t> offset = newest_offset; offset != 0;) {
      if (!offset || !visited.insert(*offset).second) return std::nullopt;
      const int64_t read_before = object_bytes_;
      std::unique_ptr<CJXQPDF_Dictionary> trailer = LoadSection(*offset);
      if (!trailer) return std::nullopt;
      offset = OffsetFor(*trailer, "Prev");
      if (!newest) {
        newest = std::move(trailer);
      } else if (kept_bytes.Spend(object_bytes_ - read_before)) {
        // An older trailer that no longer fits is dropped, but the entries of its section stay in
        // the table.
        older.push_back(std::move(trailer));
      }
    }
    if (!newest || newest->GetIntegerFor("Size") <= 0 || !FirstObjectIsInItsPlace()) return std::nullopt;
    table_.ReserveNumbers(newest->GetIntegerFor("Size"));
    return CrossReference{std::move(table_), std::move(newest), std::move(older)};
  }

 private:
  // These give the section's trailer, or null.
  std::unique_ptr<CJXQPDF_Dictionary> LoadSection(int64_t offset) {
    syntax_.SetPosition(offset);
    return syntax_.SkipKeyword("xref") ? LoadCrossRefV4() : LoadCrossRefV5(offset);
  }

  std::unique_ptr<CJXQPDF_Dictionary> LoadCrossRefV4() {
    // Free entries wait until the hybrid stream has been read. Entered at once, they would be the
    // first word on their numbers and block the locations that the stream gives.
    std::vector<int64_t> free_numbers;
    // Ends at the first word that is not an integer, which should be "trailer".
    while (const std::optional<int64_t> first = syntax_.GetNextInteger()) {
      const int64_t count = syntax_.GetNextInteger().value_or(0);
      syntax_.ToNextWord();
      if (!LoadTableEntries({*first, count}, free_numbers)) return nullptr;
    }
    std::unique_ptr<CJXQPDF_Dictionary> trailer = LoadTrailer();
    if (!trailer) return nullptr;

    // A hybrid file hides objects from old readers: free in the table, listed in a stream.
    if (const int64_t stream_offset = OffsetFor(*trailer, "XRefStm").value_or(0))
      LoadCrossRefV5(stream_offset);
    // A hybrid stream that could not be read does not fail the section; its objects then count as
    // free.
    for (const int64_t number : free_numbers) Enter(number, {.kind = Kind::Free});
    return trailer;
  }

  bool LoadTableEntries(Subsection subsection, std::vector<int64_t>& free_numbers) {
    if (subsection.first < 0 || subsection.first > INT32_MAX) return false;
    int64_t position = syntax_.GetPosition();
    for (int64_t i = 0; i < subsection.count; ++i, position += kEntrySize) {
      // Near the end of the file the piece may be shorter than an entry, which fails the table.
      // The budget is spent entry by entry, so a huge count cannot keep the loop running.
      const std::string_view entry = syntax_.PeekAt(position, kEntrySize).substr(0, kEntrySize);
      if (entry.size() < kEntrySize || !budget_.Spend(kEntrySize)) return false;
      if (entry[kStateColumn] == 'f') {
        free_numbers.push_back(subsection.first + i);
        continue;
      }
      const int64_t offset = ByteStringToInt64(entry);
      // A result of 0 may also come from text that is no number, so it is accepted only if ten
      // digits stand there.
      if (offset == 0 && !std::ranges::all_of(entry.substr(0, kOffsetDigits), base::IsAsciiDigit))
        return false;
      if (!Enter(subsection.first + i, {.kind = Kind::InFile, .offset = offset})) return false;
    }
    syntax_.SetPosition(position);
    return true;
  }

  std::unique_ptr<CJXQPDF_Dictionary> LoadTrailer() {
    if (!syntax_.SkipKeyword("trailer")) return nullptr;
    const ObjectPtr trailer = ReadBudgetedObject();
    return trailer && trailer->IsDictionary() ? trailer->AsDictionary()->CloneDict() : nullptr;
  }

  std::unique_ptr<CJXQPDF_Dictionary> LoadCrossRefV5(int64_t offset) {
    syntax_.SetPosition(offset);
    if (!syntax_.GetObjectHeader()) return nullptr;
    const ObjectPtr object = ReadBudgetedObject();
    const auto* stream = As<CJXQPDF_Stream>(object.get());
    if (!stream) return nullptr;
    const CJXQPDF_Dictionary& dictionary = *stream->GetDict();
    const std::optional<EntryFormat> format = EntryFormat::From(dictionary.GetArrayFor("W"));
    if (!format) return nullptr;

    const CJXQPDF_StreamReader reader(stream);
    // Spent before any entry is decoded, so an oversized stream adds nothing to the table.
    if (!budget_.Spend(static_cast<int64_t>(reader.GetSize()))) return nullptr;
    base::ByteSpan data = reader.GetData();
    for (const auto [first, count] : SubsectionsOf(dictionary)) {
      if (first < 0 || count < 0) continue;
      // The entries of all subsections follow each other without gaps, so `data` moves on across
      // them. With "Index" 0 3 10 2 and entries of 4 bytes, the fourth entry belongs to object 10.
      // If only 16 bytes are there, object 11 stays unlisted.
      for (int64_t i = 0; i < count && data.size() >= format->size; ++i, data = data.subspan(format->size)) {
        if (!Enter(first + i, format->Decode(data))) return nullptr;
      }
    }
    return dictionary.CloneDict();
  }

  // Sections may lie inside each other's trailers.
  ObjectPtr ReadBudgetedObject() {
    // The length is known only after reading, so one object may overrun the budget; the next is
    // then refused.
    if (budget_.IsExhausted()) return nullptr;
    const int64_t start = syntax_.GetPosition();
    ObjectPtr object = syntax_.GetObject(&holder_);
    budget_.Spend(syntax_.GetPosition() - start);
    object_bytes_ += syntax_.GetPosition() - start;
    return object;
  }

  bool Enter(int64_t number, const ObjectLocation& location) {
    // A free entry beyond the limit changes nothing and is passed over, while a used one fails the
    // section.
    if (number > table_.GetNumberLimit()) return location.kind == Kind::Free;
    // If the newest section puts object 5 at 900 and an older one at 200, it stays at 900.
    return table_.Find(number).kind != Kind::Unlisted || table_.Set(number, location);
  }

  // A cheap test of whether the offsets belong to this file.
  bool FirstObjectIsInItsPlace() {
    // Tests just the lowest number that has an offset in the file. A table without such an object
    // passes.
    for (uint32_t number = 1; number <= table_.GetLastObjNum(); ++number) {
      const ObjectLocation location = table_.Find(number);
      if (location.kind != Kind::InFile || location.offset == 0) continue;
      syntax_.SetPosition(location.offset);
      return syntax_.GetNextInteger() == number;
    }
    return true;
  }

  CJXQPDF_SyntaxParser& syntax_;
  CJXQPDF_IndirectObjects& holder_;
  // Must stay above budget_, whose starting value is computed from this table's limit.
  CrossReferenceTable table_;
  base::WorkBudget budget_;   // in bytes
  int64_t object_bytes_ = 0;  // of all trailers read, whether or not they are kept
};

}  // namespace

// Allows one number for every 16 bytes of the file, but no fewer than kMaxObjectNumber and no more
// than INT32_MAX.
CrossReferenceTable::CrossReferenceTable(int64_t file_size)
    : number_limit_(
          std::clamp<int64_t>(file_size / kSmallestObjectBytes, base::limits::kMaxObjectNumber, INT32_MAX)) {}

ObjectLocation CrossReferenceTable::Find(uint32_t number) const {
  const ObjectLocation* location = locations_.Find(number);
  return location ? *location : ObjectLocation();
}

// Overwrites what is there, unlike the reader's Enter.
bool CrossReferenceTable::Set(int64_t number, const ObjectLocation& location) {
  if (number < 0 || number > number_limit_) return false;
  locations_[number] = location;
  last_number_ = std::max<uint32_t>(last_number_, number);
  return true;
}

void CrossReferenceTable::ReserveNumbers(int64_t count) {
  // A "Size" of 10 means that 9 is the last number. A count beyond the limit is ignored, and a
  // smaller one never lowers the last number.
  if (count - 1 <= number_limit_) last_number_ = std::max<int64_t>(last_number_, count - 1);
}

std::optional<CrossReference> LoadAllCrossRef(CJXQPDF_SyntaxParser& syntax, CJXQPDF_IndirectObjects& holder) {
  constexpr std::string_view kKeyword = "startxref";
  const std::optional<int64_t> keyword = syntax.SearchWordFromEnd(kKeyword, kStartxrefReach);
  if (!keyword) return std::nullopt;
  syntax.SetPosition(*keyword + std::ssize(kKeyword));
  // Without a number the offset is 0, for which LoadAll gives nothing.
  const int64_t offset = syntax.GetNextInteger().value_or(0);
  return CrossReferenceReader(syntax, holder).LoadAll(offset);
}

}  // namespace pdf
