// Lines that look too much alike, or too different, to be running text.

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// Measures along the reading direction of the block, so the same rules serve horizontal and
// vertical text.
float LengthOf(const RangeFacts& range, const CJXQDFLR_Rect& box) {
  return range.block.frame.Along(box).Length();
}

// ---- The first line

// An underlined line of which only a part is text.
bool IsUnderlinedHeading(const RangeFacts& range) {
  // Reads the second line without asking whether there is one, so a range needs at least two lines
  // before it comes here. The same holds for IsNumberedHeading.
  const Line &first = range.First(), &second = range.At(range.lines.begin + 1);
  const ReadingFrame& frame = range.block.frame;
  const float length = LengthOf(range, first.bbox);
  // The underline belongs to the whole box while the content fills at most half of it. With a box
  // of 200, content of 80 passes and content of 120 does not.
  if (!first.has_full_underline || LengthOf(range, first.content_box) > length / 2) return false;
  const float free =
      (frame.Edge(range.block.block_rect, kLineEnd) - frame.Edge(first.content_box, kLineEnd)) *
      frame.Sign(kLineStart);
  // The free space after the content must reach the larger of half the box and ten font sizes. For
  // a box of 200 in size 12 that is max(100, 120) = 120, and exactly 120 is enough.
  return !(std::max(length / 2, 10 * first.font_size) > free) && first.font_size - second.font_size > 0.8f;
}

// "2.1 Title" above text that is further in, or reaches further.
bool IsNumberedHeading(const RangeFacts& range) {
  constexpr float kReachesFurther = 3.5f;  // in font sizes
  const Line &first = range.First(), &second = range.At(range.lines.begin + 1);
  if (!first.has_heading_number || !first.is_emphasized || range.block.ReadsOn(range.lines.begin + 1))
    return false;
  // Two emphasized lines that make up the whole range may be one heading that wraps, so they are
  // not split here. With a third line the tests below still apply.
  if (second.is_emphasized && range.Count() == 2) return false;
  // Either sign is enough: a deeper indent level, or a line end further along. With sizes 12 and
  // 10 the second line must reach more than 3.5 * 12 = 42 beyond the first.
  return first.indent_level < second.indent_level ||
         (second.line_end - first.line_end) * range.block.frame.Sign(kLineStart) >
             kReachesFurther * std::max(first.font_size, second.font_size);
}

// ---- Headings and banners further down. A first line that is numbered has been judged already.

bool IsBesideBanner(const LineBreak& b, const RangeFacts& range) {
  constexpr float kLarge = 16, kWideMargin = 5;
  const float height = range.mean_height;
  // With a banner on one side only, the answer depends on height alone: the break is refused when
  // the mean height of the range is below that of the banner line. The stricter tests further down
  // are for two banner lines in a row.
  if (b.above.is_banner_line != b.line.is_banner_line) {
    return height < (b.above.is_banner_line ? b.above : b.line).line_height;
  }
  const float block = range.block.LengthOfBlock();
  return b.above.is_banner_line && range.edition() == Edition::Full && height > kLarge &&
         FloatNearlyEqual(b.LengthAbove(), block, 1) && FloatNearlyEqual(b.Length(), block, 1) &&
         b.room > kWideMargin * height && b.line.end_indent > kWideMargin * height;
}

bool HasHeadingBelow(const LineBreak& b, const RangeFacts& range) {
  const float height = range.mean_height;
  // This ends the whole rule for the range, the banner and bracket tests included, not only the
  // one for numbers.
  if (range.First().has_heading_number) return false;
  if (b.line.has_heading_number && b.line.is_emphasized) {
    // A numbered, emphasized line is decided here and never reaches the banner test. The space
    // before it and the room left above must together come to at least one mean height; with a
    // height of 12, 5 + 4 is too little and 5 + 7 is enough.
    return !(height > b.line.start_indent + b.room) && !IsNumberSeparatorChar(b.last);
  }
  return IsBesideBanner(b, range) ||
         (height > 35 && height > b.line.line_height + 5 && b.line.is_bracket_enclosed);
}

// ---- Rows of equal boxes

// Every line repeats the one above it, moved by the same step. Full lines of ideographs do so too.
bool IsGridOfEqualLines(const RangeFacts& range) {
  constexpr float kLongLine = 10;  // in font sizes
  const ReadingFrame& frame = range.block.frame;
  const Line& first = range.First();
  // Lines that nearly fill their block look equal merely because they are full. In size 12,
  // indents of 4 and 5 with a length of 150 end the test, since 9 < 12 and 150 > 120.
  if (first.start_indent + first.end_indent < first.font_size &&
      range.block.LengthOf(first) > kLongLine * first.font_size) {
    return false;
  }
  // The index must lie past the first line, because the line before it is read as well.
  const auto shift = [&](int index) {
    return (range.At(index - 1).line_start - range.At(index).line_start) * frame.Sign(kLineStart);
  };
  const float first_shift = shift(range.lines.begin + 1);
  // Box sizes are compared with the neighbour only, so they may drift slowly down the range. The
  // shift is held against that of the first pair, so the step itself may not drift.
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const CJXQDFLR_Rect &above = range.At(i - 1).bbox, &box = range.At(i).bbox;
    if (range.At(i - 1).text_runs.size() != range.At(i).text_runs.size()) return false;
    if (!(std::fabs(above.Width() - box.Width()) <= 1 && std::fabs(above.Height() - box.Height()) <= 1))
      return false;
    if (!(std::fabs(shift(i) - first_shift) <= 0.5f)) return false;
  }
  return true;
}

// Flush lines, each well apart from the next.
bool IsSpacedColumn(const RangeFacts& range) {
  constexpr float kWideSpacing = 1.8f, kNarrowBlock = 300;
  // Overlapping lines can give a negative mean, which counts as zero here. The last test then
  // fails for any line with a positive height.
  const float gap = std::max(range.mean_gap, 0.0f);
  float lowest = range.First().line_height;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (!(std::fabs(range.At(i - 1).start_indent - range.At(i).start_indent) <= 0.5f)) return false;
    if (!(std::fabs(range.block.LineGapBefore(i) - gap) <= 0.5f)) return false;
    lowest = std::min(lowest, range.At(i).line_height);
  }
  // The smallest line height sets the measure: at 10, the gap must exceed 18. In the full edition
  // the block must also be shorter than 300; the lite edition sets no such limit.
  return kWideSpacing * lowest < gap &&
         (range.edition() == Edition::Lite || range.block.LengthOfBlock() < kNarrowBlock);
}

bool IsLineGrid(const RangeFacts& range) {
  // With two lines there is a single shift, which would be compared with itself, so three are
  // needed before a regular step means anything.
  return range.Count() >= 3 && range.block.region_kind != RegionKind::kTable &&
         (IsGridOfEqualLines(range) || IsSpacedColumn(range));
}

// ---- Two lines that belong to a list of names, words or labels

// Which places two lines share, within half a line's height.
struct SharedPlaces {
  SharedPlaces(const LineBreak& b, const RangeFacts& range)
      : start(FloatNearlyEqual(b.above.start_indent, b.line.start_indent, range.mean_height / 2)),
        centre(FloatNearlyEqual(b.above.bbox.Horizontal().Center(), b.line.bbox.Horizontal().Center(),
                                range.mean_height / 2)),
        end(FloatNearlyEqual(b.room, b.line.end_indent, range.mean_height / 2)) {}

  bool Any() const { return start || centre || end; }
  bool All() const { return start && centre && end; }

  bool start, centre, end;
};

bool AreOrganisations(const LineBreak& b, const RangeFacts& range, const SharedPlaces& shared) {
  const float height = range.mean_height;
  // Lines that share all three places look like full lines of one text, and are refused only if
  // more than five heights stay free at the end. A shared centre with differing edges is refused
  // at once.
  if (shared.centre) return !shared.start || !shared.end || b.line.end_indent > 5 * height;
  // Ends already count as different beyond half a height, but here they must differ by more than
  // 1.5. At height 10, a difference of 12 is let through and 16 is refused.
  return range.edition() == Edition::Full && shared.start && !shared.end &&
         std::fabs(b.line.end_indent - b.room) > 1.5f * height;
}

bool AreShortLabels(const LineBreak& b, const RangeFacts& range, const SharedPlaces& shared) {
  if (StartsWithParticle(b.line.text)) return false;
  const CJXQDFLR_TextBlockProcessorState& block = range.block;
  const size_t above = b.above.text.size(), below = b.line.text.size(), longer = std::max(above, below);
  const bool is_in_table = block.region_kind == RegionKind::kTable;
  // The lite edition is decided here: outside tables, both texts must be shorter than five.
  // Nothing below applies to it.
  if (range.edition() == Edition::Lite) return !is_in_table && longer < 5;
  // The box behind is that of the table, whose columns may be too narrow for "부모님 (보호자)". The number of
  // a room stands for itself below its name.
  if (is_in_table && !b.above.latin_only && !b.line.is_digits_and_punct) return false;

  // One ideograph a line is text that runs down; a number of two digits may stand in it.
  bool are_labels = above != 1 || below != 1;
  // "12" above "月" gives sizes 2 and 1 with an ideograph below, so the pair is running text and
  // not labels. "12" above "A" stays a pair of labels.
  if (above == 2 && b.above.is_number_list && below == 1) {
    are_labels = !HasCjkCharacter(b.line.text);
  } else if (below == 2 && b.line.is_number_list) {
    are_labels = above != 1 || !HasCjkCharacter(b.above.text);
  }
  const bool is_short_title = range.Count() == 2 && range.IsWholeBlock() &&
                              ((b.above.is_emphasized && b.line.is_emphasized) || range.mean_height > 14);
  if (!are_labels || is_short_title) return false;
  // Without a box behind, only figures qualify, so a table cell that came this far still needs a
  // backdrop to be refused.
  return block.backdrop ? shared.centre && longer < 10 && block.StateGetItemCount() < 8
                        : block.region_kind == RegionKind::kFigure && longer < 5;
}

bool HasLetter(std::u16string_view text) {
  return std::ranges::any_of(text,
                             [](char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; });
}

// In running text too the gaps between words may be as wide as in a list, and a comma between ideographs
// leaves one. There the next word had no room above. Signs without letters are bullets, or lines of a tree.
bool IsFirstWordOfText(const LineBreak& b) {
  constexpr float kLongLine = 8;  // in font sizes
  const CJXQDFLR_RangeList& pieces = b.line.ink_ranges;
  const CJXQ_WideString word = b.line.content().TextIn(pieces.Front());
  // An empty word has no letter and leaves here, so front() and back() are only called on a word
  // with characters.
  if (!HasLetter(word) || base::MajorClassOf(word.front()) == base::MajorClass::Symbol) return false;
  // Closing punctuation marks a phrase that goes on, which settles the matter. A colon is left out
  // because it also ends labels such as "Name:".
  if (IsPunctuation(word.back()) && !IsColonChar(word.back())) return true;
  // A capital letter, or a line above shorter than eight font sizes (80 in size 10), leaves the
  // word looking like the start of an entry.
  if (b.line.BeginsWith(base::CharClass::UpperLetter) || b.LengthAbove() < kLongLine * b.above.font_size) {
    return false;
  }
  const auto has_value = [](const Line& line) {
    return std::ranges::any_of(line.text, [](char16_t c) { return IsDigitOfAnyWidth(c) || IsColonChar(c); });
  };
  // If the first coarse range is as long as the first ink range, the gap after the first word was
  // wide enough to survive the coarser grouping.
  const auto is_set_apart = [](const Line& line) {
    return FloatNearlyEqual(line.coarse_ranges.Front().Length(), line.ink_ranges.Front().Length());
  };
  return !b.HadRoomForNextWord() && !is_set_apart(b.above) && !is_set_apart(b.line) && !has_value(b.above) &&
         !has_value(b.line);
}

// The same first word, set apart.
bool BeginWithSameWord(const LineBreak& b, const RangeFacts& range, const SharedPlaces& shared) {
  // Only the widths of the first pieces are compared here; that the first characters agree is
  // checked by the table entry before it asks. Equal ends speak against a list, unless in the full
  // edition the centres and the text lengths agree too.
  const auto has_few_pieces = [](const Line& line) {
    return line.ink_ranges.Count() >= 2 && line.ink_ranges.Count() <= 4;
  };
  return has_few_pieces(b.above) && has_few_pieces(b.line) &&
         FloatNearlyEqual(b.above.ink_ranges.Front().Length(), b.line.ink_ranges.Front().Length()) &&
         shared.start &&
         (!shared.end ||
          (range.edition() == Edition::Full && shared.centre && b.above.text.size() == b.line.text.size())) &&
         !IsFirstWordOfText(b);
}

// A sentence goes on; addresses on the web begin with small letters, too.
bool BeginsWithSmallWord(const CJXQDFLR_StatisticLine& line) {
  const auto blank = std::ranges::find(line.run_text, u' ');
  // A blank at the very start would leave an empty word, for which all_of is true, so it is
  // excluded. Without any blank the answer is false, which keeps out an address that fills the
  // line.
  return blank != line.run_text.begin() && blank != line.run_text.end() &&
         std::all_of(line.run_text.begin(), blank,
                     [](char16_t c) { return GetCharClass(c) == base::CharClass::LowerLetter; });
}

// Two conditions, as in BreakInRangeVeto.
struct AlikeVeto {
  std::string_view name;
  bool (*concerns)(const LineBreak&, float height);
  bool (*ask)(const LineBreak&, const RangeFacts&, const SharedPlaces&);
  Editions editions = kBothEditions;
};

// For entries whose first condition says enough. AreAlike still requires a shared place before it
// gets here.
bool Always(const LineBreak&, const RangeFacts&, const SharedPlaces&) { return true; }

constexpr AlikeVeto kAlikeVetoes[] = {
    {"a row like the one above", [](const LineBreak& b, float) { return b.line.narrow_block_repeat; },
     Always},
    {"a line like the one above", [](const LineBreak& b, float) { return b.line.repeats_previous_line; },
     [](const LineBreak& b, const RangeFacts&, const SharedPlaces& shared) {
       // A hyphen means that a word continues on the next line. A shared end alone is not enough
       // for this entry.
       return !b.above.ends_with_hyphen && (shared.start || shared.centre);
     }},
    {"two organisations",
     [](const LineBreak& b, float) {
       return b.above.ends_with_organisation_word && b.line.ends_with_organisation_word;
     },
     AreOrganisations},
    {"two pairs of words",
     [](const LineBreak& b, float) { return b.above.is_two_word_line && b.line.is_two_word_line; },
     [](const LineBreak&, const RangeFacts& range, const SharedPlaces&) {
       return range.block.frame.orientation().GetWritingDirection() == WritingDirection::kVerticalRightToLeft;
     },
     kFullOnly},
    {"two entries of a dictionary",
     [](const LineBreak& b, float) { return b.above.is_dictionary_entry && b.line.is_dictionary_entry; },
     Always},
    {"two short labels",
     [](const LineBreak& b, float) {
       constexpr PerEdition<float> kNarrowBlock{.full = 80, .lite = 48};  // points
       // The edition comes from the block, since the first condition is not given the range.
       return b.block.LengthOfBlock() < kNarrowBlock[b.block.edition()];
     },
     AreShortLabels},
    {"two short lines in the middle",
     [](const LineBreak& b, float height) {
       // All four margins must be wide: at a height of 10, each has to exceed 80.
       const float wide = 8 * height;
       return b.above.start_indent > wide && b.room > wide && b.line.start_indent > wide &&
              b.line.end_indent > wide;
     },
     [](const LineBreak& b, const RangeFacts& range, const SharedPlaces& shared) {
       return b.above.latin_only && b.line.latin_only && shared.centre && !BeginsWithSmallWord(b.line) &&
              !IsCentredText(range);
     }},
    {"two notes in brackets",
     [](const LineBreak& b, float) { return b.above.is_bracket_enclosed && b.line.is_bracket_enclosed; },
     [](const LineBreak& b, const RangeFacts& range, const SharedPlaces&) {
       const float wide = 5 * range.mean_height;
       // Deep indents on both lines are enough in either edition; the title brackets count only in
       // the full one.
       return (b.above.start_indent > wide && b.line.start_indent > wide) ||
              (range.edition() == Edition::Full && b.above.FirstChar() == u'《' && b.first == u'《');
     }},
    {"two sentences of one length",
     [](const LineBreak& b, float) {
       return b.above.ends_with_sentence_mark && b.line.ends_with_sentence_mark &&
              b.above.text.size() == b.line.text.size();
     },
     [](const LineBreak&, const RangeFacts& range, const SharedPlaces& shared) {
       // Equal length is weak evidence by itself, so the start, centre and end must all agree and
       // the range must hold nothing else.
       return shared.All() && range.Count() == 2;
     }},
    {"the same word begins both",
     [](const LineBreak& b, float) { return b.first != 0 && b.above.FirstChar() == b.first; },
     [](const LineBreak& b, const RangeFacts& range, const SharedPlaces& shared) {
       // The first condition compares a single character only, so the word itself is tested here,
       // by its shape or by the block.
       return BeginWithSameWord(b, range, shared) || b.block.RepeatsFirstWord(b.index);
     }},
    {"a note in brackets at the end", [](const LineBreak& b, float) { return b.line.is_bracket_enclosed; },
     [](const LineBreak& b, const RangeFacts& range, const SharedPlaces&) {
       // Only the last line of the range is meant, and the line above needs no brackets. At a mean
       // height of 10 the note must start more than 50 in.
       return b.index == range.lines.end - 1 && b.line.start_indent > 5 * range.mean_height;
     }},
};

// Pays no attention to editions, so it may admit a break that AreAlike then lets pass. It must not
// be narrower than the entries of the table.
bool MayBeAlike(const LineBreak& b, float height) {
  return std::ranges::any_of(kAlikeVetoes, [&](const AlikeVeto& veto) { return veto.concerns(b, height); });
}

bool AreAlike(const LineBreak& b, const RangeFacts& range) {
  const SharedPlaces shared(b, range);
  // Holds for every entry, even those that use Always: lines without a common start, centre or end
  // are never alike.
  if (!shared.Any()) return false;
  const auto refuses = [&](const AlikeVeto& veto) {
    // The first condition is asked again for each entry, because MayBeAlike only tells that some
    // entry applies, not which.
    return veto.editions[range.edition()] && veto.concerns(b, range.mean_height) &&
           veto.ask(b, range, shared);
  };
  // The first entry that refuses is the one noted, so the order of the table decides which reason
  // is recorded.
  const auto veto = std::ranges::find_if(kAlikeVetoes, refuses);
  if (veto == std::end(kAlikeVetoes)) return false;
  NoteDecision(*range.block.context, veto->name);
  return true;
}

constexpr BreakInRangeVeto kNeighbourVetoes[] = {
    {"a heading further down",
     [](const LineBreak& b, float) {
       // Covers each case in which HasHeadingBelow can refuse. A new case there has to be admitted
       // here as well.
       return b.line.has_heading_number || b.line.is_bracket_enclosed || b.above.is_banner_line ||
              b.line.is_banner_line;
     },
     HasHeadingBelow},
    {"neighbours of a kind", MayBeAlike, AreAlike},
};

// ---- Other lines that stand for themselves

bool EndsWithFigureLine(const RangeFacts& range) {
  constexpr float kHighLine = 13;  // points
  const Line& last = range.Last();
  // The free end is measured against the middle of the line's font sizes: with sizes from 10 to 14
  // it must exceed 8 * 12 = 96. The height must also differ from the font size by at least 1, as
  // it does when something other than text sets it.
  return last.has_figure_child && last.end_indent > 8 * last.font_size_range.Center() &&
         std::fabs(last.line_height - last.font_size) >= 1 && last.line_height >= kHighLine;
}

constexpr RangeVeto kShapeVetoes[] = {
    {"an underlined heading", IsUnderlinedHeading},
    {"a numbered heading", IsNumberedHeading},
    {"a figure at the end", EndsWithFigureLine},
    {"a grid of lines", IsLineGrid},
};

}  // namespace

// Rules for the range as a whole come first; the breaks between its lines are examined only if
// none of those refuses. One refusal is enough, and false means merely that no rule about shape
// objects.
bool IsRefusedByShape(const RangeFacts& range) {
  return AnyOf(*range.block.context, kShapeVetoes, range) || AnyBreakRefused(range, kNeighbourVetoes);
}

}  // namespace layout
