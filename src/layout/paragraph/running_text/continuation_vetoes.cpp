// Whether the text goes on from line to line, told by how the lines end, begin and fill the block.

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

constexpr bool EndsLatinOrChineseSentence(char16_t c) { return c == u'.' || c == u'”' || c == u'。'; }

bool AreBothLatin(const LineBreak& b) { return b.above.latin_only && b.line.latin_only; }
bool StandsOffCentre(const Line& line, float tolerance) {
  // A line whose two indents are nearly equal is in the middle: 40 and 46 are within a tolerance
  // of 10. An indent of NaN counts as off centre.
  return !(std::fabs(line.start_indent - line.end_indent) < tolerance);
}

// Text beside a label starts further in on the next line, which is no more than an ordinary step.
float IndentOfText(const LineBreak& b) {
  // With a line height of 12, an indent of 40 counts as 12. In a range of about that height this
  // stays below the steps of 1.5 and 1.9 heights that the callers look for.
  return GoesOnBesideLabel(b) ? std::min(b.Indent(), b.above.line_height) : b.Indent();
}

// A date that a line break has cut in two: a year with a month, or with a month and a day.
bool IsBrokenDate(const Line& above, const Line& line) {
  constexpr size_t kShortest = 3, kLongest = 15;
  // A date is cut only where the upper line is filled to its end and the lower one starts at the
  // edge, so the two indents must come to less than 2 together.
  if (!(line.start_indent + above.end_indent < 2)) return false;
  const CJXQ_WideString joined = above.text + line.text;
  return joined.size() >= kShortest && joined.size() <= kLongest &&
         IsChineseDateText(joined, /*part_count=*/0, /*ends_sentence=*/false);
}

// ---- Colons

// "OCTOBER:", with "NOVEMBER:" further down.
bool IsAmongTitlesWithColons(const LineBreak& b) {
  // A single capitalised word with a colon, which starts within half a font size of the line at
  // this break. That line is left out of the search by its address, so a second title is needed.
  const auto is_title = [&](const Line& line) {
    return line.ends_with_colon && line.BeginsWith(base::CharClass::UpperLetter) &&
           line.run_text.find(u' ') == line.run_text.npos &&
           FloatNearlyEqual(line.start_indent, b.line.start_indent, line.font_size / 2);
  };
  return is_title(b.line) && std::ranges::any_of(b.block.lines, [&](const auto& other) {
           return other.get() != &b.line && is_title(*other);
         });
}

// True when the line with the colon is a label rather than the next words of the text above.
bool EndsWithLabel(const LineBreak& b, const RangeFacts& range) {
  const float height = range.mean_height;
  const bool ends_early = height < b.room && b.HadRoomForNextWord();
  // Without an early end above, only a step of more than 2.5 heights to either side counts: over
  // 30 points at a height of 12.
  if (!ends_early && !(std::fabs(b.Indent()) > 2.5f * height)) return false;
  // Inside the range the label is refused at once. As the last line of the range it may just
  // introduce what comes below, so more is asked: another such title in the block, or a suitable
  // mark at the end of the line above.
  if (b.index != range.lines.end - 1 || (height < b.room && IsAmongTitlesWithColons(b))) return true;
  return IsOneOf(b.last, U"。；") ||
         (range.edition() == Edition::Full && b.last == u'О' && !b.above.latin_only);
}

bool FollowsLabel(const LineBreak& b, const RangeFacts& range) {
  const float height = range.mean_height;
  // Two lines with colons below each other are two labels, provided that the upper one leaves more
  // than its height free.
  if (b.line.ends_with_colon && height < b.room) return true;
  // A line that closes a bracket opened earlier is exempt from these stricter tests, since it
  // belongs to what stands above.
  return range.edition() == Edition::Full && !b.line.closes_open_bracket &&
         (b.room > 15 * height ||
          (b.line.ends_with_colon && b.above.is_emphasized && b.line.is_emphasized && height > 25));
}

// ---- Ends of sentences

bool HasHeadingAfterSentence(const LineBreak& b, const RangeFacts& range) {
  const float height = range.mean_height;
  // At a height of 10 the line above must leave more than 14 points free. On its own this refuses
  // nothing; it has to come with a step of more than 15 points or with a numbered heading in bold.
  const bool ends_early = b.room > 1.4f * height, is_full = range.edition() == Edition::Full;
  const Line &above = b.above, &line = b.line;
  const float indent = IndentOfText(b);
  // One of these signs is enough. Two lines in Latin need no early end, but then the step inwards
  // must exceed 8 heights.
  return (ends_early && line.indent_level > 1 && std::fabs(indent) > 1.5f * height) ||
         (AreBothLatin(b) && indent > 8 * height) ||
         (!above.is_emphasized && line.is_emphasized && line.has_heading_number && ends_early) ||
         (b.room > height && !above.latin_only && line.is_bracketed_number_only) ||
         (is_full && b.room > 5 * height && line.latin_only && line.is_link) ||
         (is_full && line.is_caption_number_line);
}

bool AreSentences(const LineBreak& b, const RangeFacts& range) {
  constexpr float kNarrowLine = 60;  // points
  constexpr float kLongLabel = 14;   // in font sizes
  const float height = range.mean_height, indent = IndentOfText(b);
  const Line &above = b.above, &line = b.line;
  const bool is_full = range.edition() == Edition::Full;
  // Figures are exempt from everything below, even when both lines end like sentences.
  if (line.is_digits_and_punct) return false;
  const bool closes_bracket = IsOneOf(b.last, U")）");
  // "joy (mirthful)" above "scorn (derision)": the longest of such labels leaves no room.
  const bool are_labels = closes_bracket && IsOneOf(line.LastChar(), U")）") && !above.latin_only &&
                          b.LengthAbove() < kLongLabel * above.font_size;
  // A cell may be wider than the longest of its lines.
  const float room = above.cell_end_indent > b.room ? above.cell_end_indent : b.room;
  // In the full edition a line with other than Latin text needs half a height of room and a Latin
  // one 8 heights. In the lite edition the room does not matter here, and Latin lines never
  // qualify.
  const bool stops_short =
      is_full ? (!above.latin_only && room > height / 2) || room > 8 * height : !above.latin_only;
  // Two lines of nearly equal length, both under 60 points and in Latin, where the upper one ends
  // with a bracket. In a table this would say little, as narrow cells wrap like that.
  const bool are_narrow = is_full && range.block.region_kind != RegionKind::kTable &&
                          FloatNearlyEqual(b.LengthAbove(), b.Length(), 2) &&
                          std::max(b.LengthAbove(), b.Length()) < kNarrowLine && AreBothLatin(b) &&
                          b.last == u')';
  const bool ends_early = b.room > 3 * height && b.HadRoomForNextWord();
  // At a height of 12, the upper line must leave more than 36 points and the lower one start at
  // the same place; or the lower one is set in by more than 22.8 points, whatever the room.
  return (ends_early && std::fabs(indent) < 0.5f) || are_labels ||
         (stops_short && closes_bracket && room > line.first_token_length) || indent > 1.9f * height ||
         (b.room > 30 * height && line.end_indent > 30 * height) ||
         (std::fabs(indent) < 0.5f && line.start_indent > height && above.HasLabels()) || are_narrow;
}

// ---- Lines that leave much of the block free

bool AreShortLines(const LineBreak& b, const RangeFacts& range) {
  const float height = range.mean_height, below = b.line.end_indent;
  const Line& above = b.above;
  // Called only after HasLabels() has held, because front() needs at least one label. As a lambda
  // it is not evaluated before that.
  const auto numbering = [&] { return above.labels.front().ordinal_label >> 8 & 0xFF; };
  // All limits grow with the height of the lines. At a height of 10, the first pair asks for more
  // than 75 points free above and more than 160 below, along with bold type or a full stop above.
  const bool are_short =
      (b.room > 7.5f * height && below > 16 * height && (above.is_emphasized || IsOneOf(b.last, U"。."))) ||
      (b.room > 3.2f * height && above.is_contents_entry && b.block.LengthOfBlock() < 300) ||
      (b.room > 21 * height && below > 21 * height && (above.latin_only || b.line.latin_only) &&
       std::fabs(above.line_height - b.line.line_height) > 5) ||
      (b.room > 10 * height && above.HasLabels() && numbering() == 1);
  // Centred lines leave much of the block free as well, yet they can be one text.
  return are_short && !IsCentredText(range);
}

bool IsNumberAboveShortLine(const LineBreak& b, const RangeFacts& range) {
  constexpr size_t kLongNumber = 20;
  // In a block 400 points wide the lower line must leave more than 120 free at its end, and about
  // as much at its start, so that it stands in the middle.
  return b.above.text.size() > kLongNumber && !b.above.closes_open_bracket &&
         b.line.end_indent > 0.3f * b.block.LengthOfBlock() &&
         !StandsOffCentre(b.line, 1.5f * range.mean_height);
}

// ---- Answers and labels of one letter

bool AreLetterLabels(const LineBreak& b, const RangeFacts&) {
  // Looks at the first part of the line only; more text may follow the letter.
  const auto is_letter = [](const Line& line) {
    return line.first_part_text.size() == 1 && base::InRange(line.first_part_text[0], 'A', 'F');
  };
  if (!is_letter(b.line)) return false;
  // Either both lines begin with a letter from A to F, or the letter stands below a labelled line
  // that ends a sentence. In the first case an upper line that is not in Latin must also leave
  // more than 18% of the block free.
  const bool may_be_answers = b.line.latin_only &&
                              (b.above.latin_only || b.room > 0.18f * b.block.LengthOfBlock()) &&
                              is_letter(b.above);
  return may_be_answers || (b.above.ends_with_sentence_mark && b.above.HasLabels());
}

bool HasLoneSlash(const LineBreak& b, const RangeFacts& range) {
  constexpr float kNarrowBlock = 40;  // points
  const CJXQ_WideString &above = b.above.text, &below = b.line.text;
  if (!(b.block.LengthOfBlock() < kNarrowBlock) || range.block.region_kind == RegionKind::kTable)
    return false;
  // Lines of equal length are left alone, even two slashes. Past this point at most one of them
  // has a single character, so the next line needs to look at only one.
  if (above.empty() || below.empty() || above.size() == below.size()) return false;
  return above.size() == 1 ? above[0] == u'/' : below.size() == 1 && below[0] == u'/';
}

// ---- Dates

constexpr float kFarIn = 95, kMiddleOfPage = 300;  // points

bool IsAboveDate(const LineBreak& b, const RangeFacts& range) {
  const Line* next = range.block.StateGetItem(b.index + 1);
  // The line and the one after it form the date, and the text above ends at the same edge as the
  // line, within a point. At the end of the block there is no next line and the answer is no.
  return next && IsBrokenDate(b.line, *next) && FloatNearlyEqual(b.room, b.line.end_indent, 1);
}

bool StepsOutOrIn(const LineBreak& b, const RangeFacts& range) {
  const ReadingFrame& frame = range.block.frame;
  // Centres are compared along the reading direction, so the test holds for vertical text too. Two
  // centred lines of different lengths start at different places without being separate texts.
  const bool are_centred =
      FloatNearlyEqual(frame.Along(b.above.bbox).Center(), frame.Along(b.line.bbox).Center(), 1);
  // Out: at a height of 10, from a start at 100 to one at 40 is 60 points, more than the 48
  // allowed, unless the two lines form a date. In: more than 105 points, unless the lines share
  // their end or their centre.
  return (-b.Indent() > 4.8f * range.mean_height && b.above.start_indent > kFarIn &&
          !IsBrokenDate(b.above, b.line)) ||
         (b.Indent() > 105 && !FloatNearlyEqual(b.room, b.line.end_indent, 1) && !are_centred);
}

// Each entry pairs a condition on the break with a test that may also read the whole range.
constexpr BreakInRangeVeto kLabelledVetoes[] = {
    {"a label with a colon below", [](const LineBreak& b, float) { return b.line.ends_with_colon; },
     EndsWithLabel},
    {"a label with a colon above", [](const LineBreak& b, float) { return b.above.ends_with_colon; },
     FollowsLabel},
};

bool IsReadLeftwards(const Line& line) {
  return line.element->GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft;
}

// The next word would have fitted. Lines as far apart as they are high are often paragraphs of their own.
bool StopsShortFromTheRight(const LineBreak& b, const RangeFacts& range) {
  const float height = range.mean_height;
  // With a first word of 30 points and a height of 10, at least 35 points must be free before the
  // line counts as stopping short.
  if (b.room < b.line.first_token_length + height / 2) return false;
  const bool are_loose = b.block.LineGapBefore(b.index) > 0.9f * height;
  const bool are_short = b.line.end_indent > 8 * height;
  // Loose lines need no further sign. Close ones must leave more than 8 heights, and either the
  // next line is just as short or a sentence has ended above.
  return are_loose || (b.room > 8 * height && (are_short || b.above.ends_with_sentence_mark));
}

// Signs above and below its letters make one Arabic line higher than the next. Lines of figures have none.
bool DifferInSize(const LineBreak& b) {
  // Picks the field once, so that both lines are measured by the same one. The font size is used
  // as soon as one of them is not in Latin.
  const auto size = AreBothLatin(b) ? &Line::line_height : &Line::font_size;
  return std::fabs(b.above.*size - b.line.*size) > 3;
}

constexpr BreakInRangeVeto kGoesOnVetoes[] = {
    {"Arabic lines that stop short, or differ in size",
     [](const LineBreak& b, float) { return b.above.arabic_only && b.line.arabic_only; },
     [](const LineBreak& b, const RangeFacts& range) {
       return b.room > 8 * range.mean_height || DifferInSize(b);
     }},
    {"right-to-left lines that stop short",
     [](const LineBreak& b, float height) {
       return b.room > 2 * height && IsReadLeftwards(b.above) && IsReadLeftwards(b.line);
     },
     StopsShortFromTheRight},
    {"lines that each stand for themselves", [](const LineBreak& b, float) { return StandForThemselves(b); },
     [](const LineBreak&, const RangeFacts&) { return true; }},
    {"a heading after a sentence",
     [](const LineBreak& b, float) { return EndsLatinOrChineseSentence(b.last); }, HasHeadingAfterSentence},
    {"an indented line after a semicolon", [](const LineBreak& b, float) { return b.last == u'；'; },
     [](const LineBreak& b, const RangeFacts&) {
       // An indent of about two characters: near 24 points for type of 12.
       return FloatNearlyEqual(b.line.start_indent, 2 * b.line.font_size, 1.5f);
     }},
    {"two sentences, each on its line",
     [](const LineBreak& b, float) {
       return b.above.ends_with_sentence_mark && b.line.ends_with_sentence_mark;
     },
     AreSentences},
    {"a step out or in",
     [](const LineBreak& b, float) { return b.above.start_indent > kFarIn || b.Indent() > kFarIn; },
     StepsOutOrIn, kLiteOnly},
    {"a long number above a short line",
     [](const LineBreak& b, float) { return b.above.is_bracketed_number_only; }, IsNumberAboveShortLine,
     kFullOnly},
    {"labels of one letter", [](const LineBreak& b, float) { return b.line.first_part_text.size() == 1; },
     AreLetterLabels, kFullOnly},
    {"a lone slash",
     [](const LineBreak& b, float) { return b.above.text.size() == 1 || b.line.text.size() == 1; },
     HasLoneSlash, kFullOnly},
    {"a date below", [](const LineBreak& b, float) { return b.line.start_indent > kMiddleOfPage; },
     IsAboveDate},
    {"two short lines", [](const LineBreak& b, float height) { return b.room > 3.2f * height; },
     AreShortLines},
    {"two underlined links",
     [](const LineBreak& b, float) {
       return b.above.link_covers_line && b.above.has_full_underline && b.line.link_covers_line &&
              b.line.has_full_underline;
     },
     [](const LineBreak& b, const RangeFacts& range) {
       // Adds the space left above to the indent below. A single link that wraps would fill the
       // upper line and start again at the edge, which keeps the sum small.
       return b.line.start_indent + b.room > 2 * range.mean_height;
     }},
    {"a bracket below a contents entry", [](const LineBreak& b, float) { return b.above.is_contents_entry; },
     [](const LineBreak& b, const RangeFacts&) {
       // The bracket alone is not enough: exactly one of the two lines must be in Latin.
       return IsOneOf(b.first, U"(（") && b.above.latin_only != b.line.latin_only;
     }},
};

// ---- The first lines, and the one above them

constexpr Rule<bool(const LineBreak&, const RangeFacts&)> kFirstBreakGoesOnVetoes[] = {
    {"a colour of its own on a short first line",
     [](const LineBreak& b, const RangeFacts& range) {
       // `above` is the first line of the range here, as these rules are asked of its first break
       // only. Its colour differs from that of the line before the range, and the second line
       // keeps it.
       const float wide = 30 * range.mean_height;
       return !b.above.same_color_as_previous && b.line.same_color_as_previous && b.room > wide &&
              b.line.end_indent > wide;
     }},
    {"two lines far apart",
     [](const LineBreak& b, const RangeFacts& range) {
       // Both are needed: a gap of more than 1.5 heights, and more than 15 heights left free where
       // the text turns from one line to the next.
       return range.Count() == 2 && range.block.LineGapBefore(b.index) > 1.5f * range.mean_height &&
              b.line.start_indent + b.room > 15 * range.mean_height;
     }},
};

// Asked of ranges that have a line above them, and of that line too.
bool HoldsShortLineLikeNeighbour(const RangeFacts& range) {
  // The loop starts at the first line of the range itself, not at the second as elsewhere, so the
  // block must have a line above it.
  if (range.lines.begin == 0) return false;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const LineBreak b(range.block, i);
    if (!(b.line.end_indent > 30 * range.mean_height)) continue;
    const Line* next = range.block.StateGetItem(i + 1);
    // The short line lies between two that end with a bracket. The lower of them may already be
    // outside the range.
    if (b.last == u')' && next && next->LastChar() == u')') return true;
    // A bold line in larger type, such as 15 below 12, starts a title.
    if (!b.above.is_emphasized && b.line.is_emphasized && b.line.font_size > 1.2f * b.above.font_size)
      return true;
  }
  return false;
}

// "Descriptors: auctions, online"
bool BeginsWithLabel(const Line& line) {
  constexpr int kLongestLabel = 16;
  // In the example the colon is at 11, with letters alone before it. "See also: rooms" fails
  // because of the space.
  return line.is_dialogue && line.colon_index > 1 && line.colon_index <= kLongestLabel &&
         std::ranges::all_of(line.text.substr(0, line.colon_index),
                             [](char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; });
}

// Indented at both sides, as quotations are: each line but the last is filled up to an edge that the range
// has for itself.
bool IsSetNarrower(const RangeFacts& range) {
  constexpr float kLongLine = 22;  // in font sizes
  if (!AreLinesFilled(range, kLongLine)) return false;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const LineBreak b(range.block, i);
    // A step of more than two heights breaks the common edge. So does a label below the end of a
    // sentence, which starts a text of its own.
    if (std::fabs(b.Indent()) > 2 * range.mean_height ||
        (b.above.ends_with_sentence_mark && BeginsWithLabel(b.line))) {
      return false;
    }
  }
  return true;
}

// Lines that all start further in: verses, addresses and the like.
bool IsIndentedList(const RangeFacts& range) {
  const float height = range.mean_height;
  const Line& first = range.First();
  // At a height of 10, the first line must be set in by at least 13 points. A caption that ends
  // early is no list.
  if (1.3f * height > first.start_indent || (first.end_indent > 10 * height && first.has_caption_keyword))
    return false;
  // One line that starts more than 0.75 heights away from the first is enough to rule the list
  // out.
  if (range.Any([&](const Line& line) {
        return std::fabs(line.start_indent - first.start_indent) > 0.75f * height;
      })) {
    return false;
  }
  if (IsSetNarrower(range) || IsCentredText(range)) return false;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    // Where ReadsOn says that the sentence runs on, a short line proves nothing.
    if (range.block.ReadsOn(i)) continue;
    const LineBreak b(range.block, i);
    if (b.room > 1.5f * height && IsOneOf(b.last, U".;\\”。；")) return true;
    // Without a mark at the end, both lines must leave more than 4.5 heights free, and at least
    // one must be out of the middle, since centred lines always leave such room.
    const bool is_off_centre = StandsOffCentre(b.above, height) || StandsOffCentre(b.line, height);
    if (is_off_centre && b.room > 4.5f * height && b.line.end_indent > 4.5f * height) return true;
  }
  return false;
}

// In the lite edition: two lines in the middle of the block, of which the second could have begun in the
// first.
bool AreApartFromBlock(const LineBreak& b, float height) {
  // Besides the free space at both ends, the label that begins the second line must be narrower
  // than the room above, and neither line may be centred by itself.
  return b.room > 5 * height && b.line.end_indent > 5 * height && b.line.start_indent > 2.5f * height &&
         !(b.line.lead_label_width >= b.room) && std::fabs(b.above.start_indent - b.room) > 1.5f * height &&
         std::fabs(b.line.start_indent - b.line.end_indent) > 1.5f * height;
}

bool HoldsLinesApartFromBlock(const RangeFacts& range) {
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (!range.block.ReadsOn(i) && AreApartFromBlock(LineBreak(range.block, i), range.mean_height)) {
      // These two answers depend on the range alone, so the first break that qualifies settles the
      // matter. They are worked out only once there is such a break.
      return !IsSetNarrower(range) && !IsCentredText(range);
    }
  }
  return false;
}

// Below its first line, a reference is set in. Where a sentence fills such a line, the next one still belongs
// to it.
bool EndsWithinHangingText(const RangeFacts& range) {
  constexpr float kSamePlace = 0.3f, kLeastIndent = 0.5f;  // in font sizes
  // The first line below the range, which is compared with the lines inside it; at the end of the
  // block there is none.
  const Line* next = range.block.StateGetItem(range.lines.end);
  const Line &first = range.First(), &last = range.Last();
  // The last line must end with a full stop and have no room for the next word. Had there been
  // room, the line break would have been a choice and the range could end here.
  if (!next || first.HasLabels() || next->HasLabels() || last.LastChar() != u'.' || last.HasRoomFor(*next) ||
      !next->BeginsWith(base::CharClass::UpperLetter)) {
    return false;
  }
  // All lines but the first must start where the line below does. With type of 10 and starts at 0,
  // 20 and 20, a line below at 20 fits; one at 24 is too far off.
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (!FloatNearlyEqual(range.At(i).start_indent, next->start_indent, kSamePlace * first.font_size))
      return false;
  }
  // The line below must also follow at the same distance as the last line did, for a wider gap
  // would mark a new text.
  return next->start_indent - first.start_indent > kLeastIndent * first.font_size &&
         FloatNearlyEqual(range.block.BaselineDistance(range.lines.end),
                          range.block.BaselineDistance(range.lines.end - 1), kSamePlace * first.font_size);
}

// These look at the range as a whole and partly at its neighbours, unlike the vetoes that go from
// break to break.
constexpr RangeVeto kStaggerVetoes[] = {
    {"the text below hangs like the last line", EndsWithinHangingText},
    {"a short line among its like", HoldsShortLineLikeNeighbour},
    {"indented lines that each end early", IsIndentedList},
    {"two lines apart from the block", HoldsLinesApartFromBlock, kLiteOnly},
};

}  // namespace

// Centred lines pass as one text unless too many of them look like titles. This is what exempts a
// range from several of the vetoes for short lines.
bool IsCentredText(const RangeFacts& range) {
  if (!HasFilledCentredLines(range)) return false;
  int capitals = 0;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line &above = range.At(i - 1), &line = range.At(i);
    capitals += !above.ends_with_sentence_mark && line.BeginsWith(base::CharClass::UpperLetter);
  }
  // Fewer than half of the breaks may have a capital below an unfinished sentence. Of the 4 breaks
  // in 5 lines, one such capital passes (2 < 4) and two do not (4 < 4). A single line never
  // passes.
  return 2 * capitals < range.Count() - 1;
}

// True as soon as one veto holds. The labels come first because they apply to slanted text as
// well, which skips everything that measures how the lines are staggered.
bool IsRefusedByContinuation(const RangeFacts& range) {
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  if (AnyBreakRefused(range, kLabelledVetoes)) return true;
  if (range.block.is_slanted) return false;  // the lines of slanted text are staggered
  // The break before the second line is built without a check, so the range must hold at least two
  // lines.
  return AnyOf(context, kFirstBreakGoesOnVetoes, LineBreak(range.block, range.lines.begin + 1), range) ||
         AnyOf(context, kStaggerVetoes, range) || AnyBreakRefused(range, kGoesOnVetoes);
}

}  // namespace layout
