#pragma once

// Who says what the lines of a text block are.
//
// For every range of lines in a segment, first by the first line and then by the last, each recogniser is
// asked for a record. The organizers then look at all records, and the records that are chosen in the end
// build their elements in the order of the lines.

#include "layout/elements/fwd.h"
#include "layout/paragraph/paragraph_record.h"

namespace layout {

class CJXQDFLR_TBPSubProcessor {
 public:
  explicit CJXQDFLR_TBPSubProcessor(CJXQDFLR_TextBlockProcessorState& block) : block_(block) {}
  CJXQDFLR_TBPSubProcessor(const CJXQDFLR_TBPSubProcessor&) = delete;
  CJXQDFLR_TBPSubProcessor& operator=(const CJXQDFLR_TBPSubProcessor&) = delete;
  virtual ~CJXQDFLR_TBPSubProcessor() = default;

  // Appends the elements for a record that it has made itself, and marks their lines as used.
  virtual void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) = 0;

 protected:
  CJXQDFLR_TextBlockProcessorState& block_;
};

class CJXQDFLR_TBPRecognizer : public CJXQDFLR_TBPSubProcessor {
 public:
  using CJXQDFLR_TBPSubProcessor::CJXQDFLR_TBPSubProcessor;

  // Returns null unless the lines, all of them, are what it looks for.
  virtual RecordRef CreateRecord(CJXQDFLR_IntRange lines) = 0;
  // Returns whether another recogniser's record may stand. Single lines are not asked about.
  virtual bool AcceptRecord(const CJXQDFLR_TBPRecord& /*record*/) { return true; }
  // Returns whether no longer range from the same first line can give a record either. Asked after
  // CreateRecord has answered null.
  virtual bool GivesUp() const { return false; }
};

class CJXQDFLR_TBPOrganizer : public CJXQDFLR_TBPSubProcessor {
 public:
  using CJXQDFLR_TBPSubProcessor::CJXQDFLR_TBPSubProcessor;

  // May replace records by its own.
  virtual void Organize(RecordTable& records) = 0;
};

}  // namespace layout
