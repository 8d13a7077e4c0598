#pragma once

// What speaks against taking lines for running text.
//
// A veto on a break looks at two neighbouring lines only, so it refuses all ranges that hold both. Vetoes on
// a range measure by its mean line height, or ask which line is the last: a longer range may pass.

#include <bit>

#include "layout/paragraph/types/range_rules.h"

namespace layout {

// A veto on a break that also measures by its range. Blocks have many ranges, so its condition has two parts,
// and both must hold: `concerns` says which breaks it is about, and is asked once for each of them; `ask`
// decides for one range. `height` is the smallest mean line height of a range.
struct BreakInRangeVeto {
  std::string_view name;
  bool (*concerns)(const LineBreak&, float height);
  bool (*ask)(const LineBreak&, const RangeFacts&);
  Editions editions = kBothEditions;
};

// ---- On a break

bool IsRefusedByLabels(const LineBreak& b);       // the lower line begins a list item or a section
bool IsRefusedByLineEnds(const LineBreak& b);     // dialogues, captions, forms, choices, typed tables
bool IsHeadingAboveText(const LineBreak& first);  // only of the first two lines
bool StandForThemselves(const LineBreak& b);      // names, addresses and statements of one line each
// "2014 - 2018    Before keeps a record": returns whether the text beside a label goes on below where it
// began.
bool GoesOnBesideLabel(const LineBreak& b);
// Returns whether the line ends with the leader of a table of contents.
bool IsContentsEntry(const CJXQDFLR_TextBlockProcessorState& block, const CJXQDFLR_StatisticLine& line);
// Returns whether the gaps within the lines are none of a table. In the lite edition the line below the range
// counts too, unless the range is long.
bool ParagraphNoTabBreak(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines);

// ---- On a range of two lines or more

// Returns whether it is a paragraph set in the middle, where a title breaks its lines as their words ask for.
bool IsCentredText(const RangeFacts& range);

bool IsRefusedBySizes(const RangeFacts& range);
bool IsRefusedByShape(const RangeFacts& range);         // lines that look alike, or stand apart
bool IsRefusedByContinuation(const RangeFacts& range);  // the text does not go on from line to line
bool IsRefusedBySpacing(const RangeFacts& range);       // within the range, and to the lines around it
bool IsRefusedAsPair(const RangeFacts& range);          // two lines, and no more

template <size_t kCount>
bool AnyBreakRefused(const RangeFacts& range, const BreakInRangeVeto (&vetoes)[kCount]) {
  static_assert(kCount < 32);
  std::vector<uint32_t>& open = range.NotesOf(vetoes);  // a bit for each veto that concerns the break
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (open[i] == 0) continue;
    const LineBreak b(range.block, i);
    if (open[i] == RangeFacts::kNothingNoted) {
      open[i] = 0;
      for (size_t k = 0; k < kCount && !range.block.ReadsOn(i); ++k) {
        const bool is_open =
            vetoes[k].editions[range.edition()] && vetoes[k].concerns(b, range.LeastMeanHeight());
        open[i] |= uint32_t{is_open} << k;
      }
    }
    for (uint32_t rest = open[i]; rest != 0; rest &= rest - 1) {
      const BreakInRangeVeto& veto = vetoes[std::countr_zero(rest)];
      if (!veto.ask(b, range)) continue;
      NoteDecision(*range.block.context, veto.name);
      return true;
    }
  }
  return false;
}

}  // namespace layout
