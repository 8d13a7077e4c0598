#pragma once

// A proposal: these lines of a text block are a paragraph, a list, a heading ... Of all proposals those are
// built that cover the block with the best scores.

#include <algorithm>
#include <span>
#include <vector>

#include "layout/basics/counted_ref.h"
#include "layout/basics/range_list.h"
#include "layout/paragraph/fwd.h"

namespace layout {

enum class RecordType : uint16_t {
  kSingleLine = 1,
  kParagraph = 2,  // one or several
  kTextTable = 4,
  kList = 8,
  kCode = 16,
  kContents = 32,
  kDialogue = 64,
  kDropCap = 65,
  kTerms = 128,  // lines of numbers
  kTitle = 256,
  kCaptioned = 512,
  kListInContents = 552,
};

class CJXQDFLR_TBPRecord : public CJXQDFLR_RefCounted<CJXQDFLR_TBPRecord> {
 public:
  CJXQDFLR_TBPRecord(CJXQDFLR_TBPSubProcessor& creator, CJXQDFLR_IntRange lines)
      : creator(creator), lines(lines) {}
  virtual ~CJXQDFLR_TBPRecord() = default;

  virtual RecordType TypeCode() const = 0;
  // All lines that it covers.
  virtual CJXQDFLR_IntRangeSet CollectLines() const;
  // Appends the levels of evidence, line by line, for a record that is made of several.
  virtual void CollectEvidence(std::vector<int>& /*levels*/) const {}

  CJXQDFLR_TBPSubProcessor& creator;  // builds its elements
  CJXQDFLR_IntRange lines;
  float score = 0;                // the higher the better
  std::vector<int> evidence;      // the levels on which the score rests
  bool is_nested = false;         // within a list or a table of contents
  bool has_styled_lines = false;  // of a title
};

using RecordRef = CJXQDFLR_RefCountRef<CJXQDFLR_TBPRecord>;

// The best way to cover a range of lines: with one record, or in two parts of which the second begins at
// `split`.
struct CJXQDFLR_TBPBestResult {
  int split = -1;
  float score = 0;

  void SetScore(float new_score, int new_split) { *this = {new_split, new_score}; }
};

// How sure a recogniser can be, by level.
inline constexpr float kEvidenceWeights[] = {0.3f, 0.49f, 0.5f, 0.7f, 0.75f, 0.8f, 0.9f};
inline constexpr int kStrongestEvidence = 6;

// The score of a record that covers so many lines of a block, one level for each thing that it found. Much of
// the block counts in its favour, many weak findings count against it.
float CombineEvidenceScore(std::span<const int> levels, int covered_lines, int block_lines);

}  // namespace layout
