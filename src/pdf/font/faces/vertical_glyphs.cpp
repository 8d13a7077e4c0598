/*
 * Reads the vertical substitutions out of a font's GSUB table and tells which glyph replaces a
 * given one. Loading walks from scripts to features to lookups and keeps only the byte positions
 * of the subtables it finds; a query then decodes them in place, so the table's bytes are kept
 * with them. Reads go through Record, which gives zero beyond the end, so in a truncated table the
 * missing counts become zero and the loops end by themselves.
 */
#include "pdf/font/faces/vertical_glyphs.h"

#include <algorithm>
#include <set>

#include "base/byte_string.h"
#include "base/limits.h"
#include "base/work_limits.h"

namespace {

constexpr uint32_t kVersion = 0x00010000;
constexpr size_t kTaggedRecordSize = 6;  // a tag and an offset
constexpr size_t kRangeRecordSize = 6;   // first glyph, last glyph, coverage index
constexpr int kSingleSubstitution = 1;
constexpr int kExtension = 7;  // wraps a subtable of another type that lies far away

// A structure within the table. Arguments are byte positions of its fields.
struct Record {
  base::ByteSpan table;
  size_t start = 0;

  uint16_t Word(size_t field) const {
    const size_t at = start + field;
    return at + 2 <= table.size() ? table[at] << 8 | table[at + 1] : 0;
  }
  uint32_t Long(size_t field) const { return uint32_t{Word(field)} << 16 | Word(field + 2); }
  // Offsets count from this record's own start, not from the table's.
  Record Follow(size_t offset_field) const { return {table, start + Word(offset_field)}; }
};

bool IsVerticalFeature(const Record& features, size_t index) {
  if (index >= features.Word(0)) return false;
  const uint32_t tag = features.Long(2 + index * kTaggedRecordSize);
  return tag == ReadBigEndianU32("vert") || tag == ReadBigEndianU32("vrt2");
}

// Those that the language systems name; all of them if these name none.
std::set<size_t> FindVerticalFeatures(const Record& scripts, const Record& features,
                                      base::WorkBudget& budget) {
  // The set drops duplicates and sorts by feature index, which later decides which substitution
  // wins.
  std::set<size_t> found;
  for (size_t s = 0; s < scripts.Word(0); ++s) {
    const Record script = scripts.Follow(6 + s * kTaggedRecordSize);
    // Offsets may lead many records to the same bytes, so a small table could ask for billions of
    // steps; the budget ends that.
    for (size_t l = 0; l < script.Word(2) && budget.Spend(); ++l) {
      const Record language = script.Follow(8 + l * kTaggedRecordSize);
      for (size_t f = 0; f < language.Word(4) && budget.Spend(); ++f) {
        const size_t index = language.Word(6 + 2 * f);
        if (IsVerticalFeature(features, index)) found.insert(index);
      }
    }
  }
  if (!found.empty()) return found;
  for (size_t index = 0; index < features.Word(0); ++index) {
    if (IsVerticalFeature(features, index)) found.insert(index);
  }
  return found;
}

void AddSingleSubstitutions(const Record& lookup, base::WorkBudget& budget, std::vector<size_t>& subtables) {
  for (size_t i = 0; i < lookup.Word(4) && budget.Spend(); ++i) {
    Record subtable = lookup.Follow(6 + 2 * i);
    int type = lookup.Word(0);
    if (type == kExtension) {
      type = subtable.Word(2);
      // The 32-bit offset counts from the wrapping subtable itself.
      subtable.start += subtable.Long(4);
    }
    // One subtable of another type ends the whole lookup.
    if (type != kSingleSubstitution || subtables.size() == base::limits::kMaxVerticalSubtables) return;
    // Two features may name the same lookup; its subtables keep their first place.
    if (std::ranges::find(subtables, subtable.start) == subtables.end()) subtables.push_back(subtable.start);
  }
}

}  // namespace

bool CJXQ_CTTGSUBTable::LoadGSUBTable(base::Bytes table) {
  table_ = std::move(table);
  // Cleared before the version check, so a failed load leaves no substitutions.
  subtables_.clear();
  const Record header{table_};
  if (header.Long(0) != kVersion) return false;

  const Record features = header.Follow(6);
  const Record lookups = header.Follow(8);
  base::WorkBudget budget(base::limits::kMaxGsubRecords);
  for (const size_t index : FindVerticalFeatures(header.Follow(4), features, budget)) {
    const Record feature = features.Follow(6 + index * kTaggedRecordSize);
    for (size_t i = 0; i < feature.Word(2) && budget.Spend(); ++i) {
      const size_t lookup = feature.Word(4 + 2 * i);
      if (lookup < lookups.Word(0))
        AddSingleSubstitutions(lookups.Follow(2 + 2 * lookup), budget, subtables_);
    }
  }
  return true;
}

std::optional<int> CJXQ_CTTGSUBTable::GetVerticalGlyph(int glyph) const {
  for (const size_t start : subtables_) {
    const Record subtable{table_, start};
    const std::optional<size_t> index = GetCoverageIndex(subtable.Follow(2).start, glyph);
    if (!index) continue;
    const int format = subtable.Word(0);
    // The delta wraps at 16 bits: 100 + 0xFFFD is 65633, which becomes 97.
    if (format == 1) return static_cast<uint16_t>(glyph + subtable.Word(4));
    // A covered glyph beyond the list of substitutes falls through to the next subtable.
    if (format == 2 && *index < subtable.Word(4)) return subtable.Word(6 + 2 * *index);
  }
  return std::nullopt;
}

std::optional<size_t> CJXQ_CTTGSUBTable::GetCoverageIndex(size_t start, int glyph) const {
  const Record coverage{table_, start};
  const int format = coverage.Word(0);
  const size_t count = coverage.Word(2);
  for (size_t i = 0; format == 1 && i < count; ++i) {
    if (coverage.Word(4 + 2 * i) == glyph) return i;
  }
  for (size_t i = 0; format == 2 && i < count; ++i) {
    const Record range{table_, start + 4 + i * kRangeRecordSize};
    // A range of 100 to 103 with start index 5 gives glyph 102 the index 7.
    if (glyph >= range.Word(0) && glyph <= range.Word(2)) return glyph - range.Word(0) + range.Word(4);
  }
  return std::nullopt;
}
