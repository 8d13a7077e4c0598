/*
 * Takes a text block apart into lines, lets a set of recognisers propose records for ranges of
 * lines, and rebuilds the block from the records that cover it best. The stages depend on each
 * other: recognisers exist before the block is set up, lines are added and measured before a range
 * is offered, and organisers see the table of records only once it is complete. The block state is
 * shared by recognisers and organisers, which are made with a reference to it. The children of the
 * block are replaced in one step near the end.
 */
#include "layout/processors/text_blocks/text_block_processor.h"

#include "layout/elements/element_access.h"
#include "layout/framework/verdicts.h"
#include "layout/paragraph/contents/contents_recognizer.h"
#include "layout/paragraph/lists/list_recognizer.h"
#include "layout/paragraph/organizers/caption_organizer.h"
#include "layout/paragraph/organizers/list_contents_organizer.h"
#include "layout/paragraph/running_text/drop_cap_recognizer.h"
#include "layout/paragraph/running_text/paragraph_recognizer.h"
#include "layout/paragraph/text_tables/text_table_recognizer.h"
#include "layout/paragraph/types/code_recognizer.h"
#include "layout/paragraph/types/dialogue_recognizer.h"
#include "layout/paragraph/types/line_elements.h"
#include "layout/paragraph/types/single_line_recognizer.h"
#include "layout/paragraph/types/terms_recognizer.h"
#include "layout/paragraph/types/title_recognizer.h"
#include "layout/processors/text_blocks/block_facts.h"
#include "layout/processors/text_blocks/contents_from_lists.h"
#include "layout/processors/text_blocks/segmentation.h"

namespace layout {
namespace {

// A plain function pointer, so that the tables below can be constexpr.
template <class Base>
using MakeFor = std::unique_ptr<Base> (*)(CJXQDFLR_TextBlockProcessorState&);

// Made is hidden behind Base here, which gives the makers of different classes one type. Made
// needs a constructor that takes the block state.
template <class Base, class Made>
std::unique_ptr<Base> MakeOne(CJXQDFLR_TextBlockProcessorState& block) {
  return std::make_unique<Made>(block);
}

struct RecognizerRow {
  MakeFor<CJXQDFLR_TBPRecognizer> make;
  // Where others find it.
  CJXQDFLR_TBPRecognizer* CJXQDFLR_TextBlockProcessorState::*slot = nullptr;
  // A row that names no edition is used in both.
  Editions editions = kBothEditions;
};

template <class Recognizer>
constexpr MakeFor<CJXQDFLR_TBPRecognizer> kRecognizer = MakeOne<CJXQDFLR_TBPRecognizer, Recognizer>;

// Of equal records for the same lines the later row's is taken; see KeepsEarlier for the exceptions.
constexpr RecognizerRow kRecognizers[] = {
    {kRecognizer<CJXQDFLR_TBPDumbRecognizer>, &CJXQDFLR_TextBlockProcessorState::dumb_recognizer},
    {kRecognizer<CJXQDFLR_TBPParagraphRecognizer>, &CJXQDFLR_TextBlockProcessorState::paragraph_recognizer},
    {kRecognizer<CJXQDFLR_TBPTableRecognizer>, nullptr, kFullOnly},
    {kRecognizer<CJXQDFLR_TBPTOCRecognizer>, &CJXQDFLR_TextBlockProcessorState::contents_recognizer},
    {kRecognizer<CJXQDFLR_TBPListRecognizer>},
    {kRecognizer<CJXQDFLR_TBPCodeRecognizer>, nullptr, kFullOnly},
    {kRecognizer<CJXQDFLR_TBPDialogueRecognizer>, nullptr, kFullOnly},
    {kRecognizer<CJXQDFLR_TBPDropCapRecognizer>, nullptr},
    {kRecognizer<CJXQDFLR_TBPTermsRecognizer>, nullptr, kFullOnly},
    {kRecognizer<CJXQDFLR_TBPTitleRecognizer>, &CJXQDFLR_TextBlockProcessorState::title_recognizer,
     kFullOnly},
};

// Each may replace what the one before it has found.
constexpr MakeFor<CJXQDFLR_TBPOrganizer> kRecordOrganizers[] = {
    MakeOne<CJXQDFLR_TBPOrganizer, CJXQDFLR_TBPListTOCOrganizer>,
    MakeOne<CJXQDFLR_TBPOrganizer, CJXQDFLR_TBPCaptionOrganizer>,
};

// For an observer.
std::string_view NameOf(RecordType type) {
  constexpr std::pair<RecordType, std::string_view> kNames[] = {
      {RecordType::kSingleLine, "a line by itself"},
      {RecordType::kParagraph, "a paragraph"},
      {RecordType::kTextTable, "a table of text"},
      {RecordType::kList, "a list"},
      {RecordType::kCode, "code"},
      {RecordType::kContents, "contents"},
      {RecordType::kDialogue, "a dialogue"},
      {RecordType::kDropCap, "a paragraph with a large initial"},
      {RecordType::kTerms, "lines of numbers"},
      {RecordType::kTitle, "a heading"},
      {RecordType::kCaptioned, "something with its caption"},
      {RecordType::kListInContents, "contents with a list"},
  };
  // The result of the search is used at once, so a type that records can have needs a row above.
  return std::ranges::find(kNames, type, &std::pair<RecordType, std::string_view>::first)->second;
}

// Asked only when two scores are practically equal. A heading gives way to a list, but to contents
// only if its lines are styled; contents also win over a list, and a list over code.
bool KeepsEarlier(const CJXQDFLR_TBPRecord& earlier, const CJXQDFLR_TBPRecord& later) {
  using enum RecordType;
  switch (later.TypeCode()) {
    case kList:
      return earlier.TypeCode() == kContents;
    case kTitle:
      return earlier.TypeCode() == kList || (earlier.TypeCode() == kContents && later.has_styled_lines);
    case kCode:
      return earlier.TypeCode() == kList;
    default:
      return false;
  }
}

bool Replaces(const CJXQDFLR_TBPRecord& later, const CJXQDFLR_TBPRecord* earlier) {
  if (!earlier) return true;
  // Written as a negation so that a score that is not a number loses against an earlier record.
  if (!(later.score >= earlier->score)) return false;
  // A clear lead wins whatever the types are. With equal scores a list replaces a paragraph, but
  // code does not replace a list.
  return later.score - earlier->score >= kEpsilon || !KeepsEarlier(*earlier, later);
}

}  // namespace

Status CJXQDFLR_TextBlockProcessor::Run(IJXQDFLR_CallBack* callback) {
  TextBlockInProgress& block = *state_;
  return RunStages(block.cursor,
                   {[&] {
                      block.line_elements = LinesOf(*block.element);
                      // Without lines there is nothing to recognise, and the children of the block
                      // stay as they are.
                      if (block.line_elements.empty()) return kSkipRest;
                      CreateSubProcessors();
                      SetUpBlock(block);
                      return kDone;
                    },
                    [&] {
                      return ForEachItem(block.cursor, block.line_elements,
                                         [&](CJXQDFLR_StructureElement* element) { AddLine(*element); });
                    },
                    [&] { MeasureBlock(block); },
                    [&] {
                      return ForEachItem(block.cursor, block.lines, [&](const auto&) {
                        // The cursor has already moved past the current line, hence the 1 taken
                        // off.
                        RecognizeFrom(static_cast<int>(block.cursor.item) - 1);
                      });
                    },
                    [&] {
                      // The organisers go over the whole table, so they must wait for the last
                      // line and be done before ranges are chosen.
                      for (const auto& organizer : block.organizers) organizer->Organize(block.records);
                      ApplyBestSegmentation();
                      // Works on the lists in the tree, so it comes after the elements have been
                      // built.
                      if (block.edition() == Edition::Full) ConvertListToContents(block);
                    }},
                   callback);
}

void CJXQDFLR_TextBlockProcessor::CreateSubProcessors() {
  for (const RecognizerRow& row : kRecognizers) {
    if (!row.editions[state_->edition()]) continue;
    // The order of the rows is kept, because it decides between equal records.
    state_->recognizers.push_back(row.make(*state_));
    // The slot only borrows the recogniser, which the vector owns. The slot of a row skipped for
    // this edition is not touched.
    if (row.slot) (*state_).*row.slot = state_->recognizers.back().get();
  }
  for (const auto make : kRecordOrganizers) state_->organizers.push_back(make(*state_));
}

void CJXQDFLR_TextBlockProcessor::AddLine(CJXQDFLR_StructureElement& element) {
  auto line = std::make_unique<CJXQDFLR_StatisticLine>(&element);
  // Computed before the line joins the block, so at this point the state holds only the lines
  // added before it.
  line->ComputeFeatures(*state_);
  state_->lines.push_back(std::move(line));
}

void CJXQDFLR_TextBlockProcessor::RecognizeFrom(int first_line) {
  TextBlockInProgress& block = *state_;
  // The table is made here because the number of lines is known by now; the records of later lines
  // are added to it.
  if (first_line == 0) block.records = RecordTable(block.StateGetItemCount());
  if (!block.segment_lines.ContainsValue(first_line)) block.segment_lines = FontGroupFrom(block, first_line);
  NoteSubject(context(), *block.lines[first_line]->element);

  // A fresh list for each first line: a recogniser that gave up on longer ranges from the line
  // above is asked again here.
  std::vector<CJXQDFLR_TBPRecognizer*> asked;
  for (const auto& recognizer : block.recognizers) asked.push_back(recognizer.get());
  for (int end = first_line + 1; end <= block.segment_lines.end && !asked.empty(); ++end) {
    if (context().options.observer)
      NoteDecision(context(), "lines taken together: " + std::to_string(end - first_line));
    RecordRef best;
    DropIf(asked, [&](CJXQDFLR_TBPRecognizer* recognizer) {
      RecordRef record = recognizer->CreateRecord({first_line, end});
      // Having no record for this range does not drop a recogniser, as a longer range may still
      // suit it. It is dropped only if it gives up as well.
      if (!record) return recognizer->GivesUp();
      if (RecognitionObserver* observer = context().options.observer)
        observer->RuleScored(NameOf(record->TypeCode()), record->score);
      // The vetoes cost more than the comparison, and both must be passed.
      if (Replaces(*record, best.Get()) && AcceptRecord(*record)) best = std::move(record);
      return false;
    });
    // One record at most is kept for a range. Ranges without any stay empty, which the choice of
    // the segmentation allows for.
    if (best) block.records.Set({first_line, end}, std::move(best));
  }
}

bool CJXQDFLR_TextBlockProcessor::AcceptRecord(const CJXQDFLR_TBPRecord& record) const {
  // A line by itself cannot be vetoed. On other records all recognisers of the block have a say,
  // including those that gave up on this range.
  return record.TypeCode() == RecordType::kSingleLine ||
         std::ranges::all_of(state_->recognizers,
                             [&](const auto& recognizer) { return recognizer->AcceptRecord(record); });
}

void CJXQDFLR_TextBlockProcessor::ApplyBestSegmentation() {
  TextBlockInProgress& block = *state_;
  StructureList elements;
  // The ranges come in order and without gaps, so the new elements follow the order of the lines.
  for (const CJXQDFLR_IntRange lines : ChooseBestSegmentation(block.records)) {
    if (const CJXQDFLR_TBPRecord* record = block.records.Find(lines)) {
      if (context().options.observer) {
        NoteSubject(context(), *block.lines[lines.begin]->element);
        NoteDecision(context(), "taken for " + std::string(NameOf(record->TypeCode())));
      }
      record->creator.BuildElements(*record, elements);
    }
    // Whatever a record has left out must not vanish from the page.
    for (int i = lines.begin; i < lines.end; ++i) {
      // Checked after the record has built its elements. In a range without a record, each line
      // that is still unused gets an element of its own.
      if (!block.lines[i]->is_used) elements.push_back(&ElementFromLines(block, {i, i + 1}));
    }
  }
  CJXQDFLR_StructureContents& contents = block.element->GetContents();
  // The old children are replaced only now that the new elements are ready. The block keeps its
  // kind.
  contents.SetStructureChildren(std::move(elements), contents.kind(), block.frame.orientation());
}

}  // namespace layout
