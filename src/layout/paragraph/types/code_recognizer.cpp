/*
 * Finds program source and wraps its lines in one code group. Three sorts of range qualify: a long
 * block that ends in a lone closing brace, a block already flagged as a code box, and a listing in
 * a fixed-pitch font. CreateRecord measures the range into facts_, applies the lasting vetoes,
 * asks IsCodeLines for one of the sorts and then demands the spacing, cell layout and font that
 * all sorts share. BuildElements works from the line indices of the record, so these must still
 * fit the block when it runs.
 */
#include "layout/paragraph/types/code_recognizer.h"

#include "base/numbers.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

class CJXQDFLR_TBPCodeRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kCode; }
};

// The brace must be the whole text: "};" or "} else {" does not count.
bool IsClosingBrace(const Line& line) { return line.text == u"}"; }

// ---- Vetoes that hold for all longer ranges too

constexpr RangeVeto kLastingCodeVetoes[] = {
    {"code: not in running text",
     [](const RangeFacts& range) {
       // Table regions pass, since a cell may hold code; CellLayoutAllows looks at such lines
       // later.
       return range.block.region_kind != RegionKind::kNone && range.block.region_kind != RegionKind::kTable;
     }},
    {"code: a bare line", [](const RangeFacts& range) { return range.block.HasBareLine(range.lines); }},
    {"code: a line of the outline", HasOutlineLine},
    {"code: another direction", Fails<&Block::SameRotation>},
    {"code: a line without text", Fails<&Block::AllLinesHaveText>},
    {"code: overlapping lines", Fails<&Block::LinesDoNotOverlap>},
};

// ---- Source code with braces

bool HasColorOf(const Line& line, const Line& other) {
  // The colours must meet in all three channels; ranges that lie apart in a single one make the
  // lines differ.
  return line.color_l_range.Intersects(other.color_l_range) &&
         line.color_a_range.Intersects(other.color_a_range) &&
         line.color_b_range.Intersects(other.color_b_range);
}

bool ReadsLikeSource(const Line& line) {
  if (IsOneOf(line.LastChar(), U"(){};")) return true;
  // The length test keeps out a bare "//", while "@Override" passes.
  return line.text.size() > 2 && (line.FirstChar() == u'@' || line.text.starts_with(u"//"));
}

// Whether the test holds for so many of the lines above the closing brace.
bool HoldsForShare(const RangeFacts& range, float share, auto test) {
  // Leaves out the closing brace but takes the share of the whole count. For ten lines and 0.9
  // that asks for 9, so each of the nine lines above the brace must pass; for twenty lines it asks
  // for 18 of 19.
  const auto above = range.Lines() | std::views::take(range.Count() - 1);
  return std::ranges::count_if(above, test) >= RoundFloatToInt(static_cast<float>(range.Count()) * share);
}

constexpr Rule<bool(const RangeFacts&)> kBraceBlockNeeds[] = {
    {"code in braces: Latin lines",
     [](const RangeFacts& range) {
       return std::ranges::all_of(range.Lines() | std::views::take(range.Count() - 1), &Line::latin_only);
     }},
    {"code in braces: colours in half of the lines",
     [](const RangeFacts& range) {
       // Highlighted source has colours that differ from that of the closing brace. Of ten lines,
       // five above the last must differ from it or be lone braces themselves.
       return HoldsForShare(range, 0.5f, [&](const Line& line) {
         return IsClosingBrace(line) || !HasColorOf(line, range.Last());
       });
     }},
    {"code in braces: lines that end like source code",
     [](const RangeFacts& range) { return HoldsForShare(range, 0.9f, ReadsLikeSource); }},
};

bool IsBraceBlock(const RangeFacts& range) {
  constexpr int kFewestLines = 10;
  // The brace is tested before the rules, because they all skip the last line and take it for one.
  return range.Count() >= kFewestLines && IsClosingBrace(range.Last()) &&
         AllOf(*range.block.context, kBraceBlockNeeds, range);
}

// ---- A typewriter font

// A letter or a report that was typed, or its contents: hardly a line has a sign that programs use, or most
// have many words and none of the signs that other text lacks.
bool ReadsLikeText(const RangeFacts& range) {
  constexpr std::u16string_view kSigns = u"{}[]=;_<>$#\\|*+@", kSignsOfTextToo = u"()/\":";
  constexpr int kManyWords = 6, kOneIn = 5;
  int with_signs = 0, sentences = 0;
  for (const Line& line : range.Lines()) {
    // Signs that prose uses too count towards with_signs, but they do not keep a line from being a
    // sentence: "see (a) and (b) in the list" can still be one.
    const bool has_sign = line.run_text.find_first_of(kSigns) != line.run_text.npos;
    with_signs += has_sign || line.run_text.find_first_of(kSignsOfTextToo) != line.run_text.npos;
    sentences += !has_sign && std::ranges::count(line.run_text, u' ') >= kManyWords;
  }
  // Of twenty lines, fewer than four with any sign, or more than ten sentences, make the range
  // text.
  return kOneIn * with_signs < range.Count() || 2 * sentences > range.Count();
}

bool HasOneSize(const RangeFacts& range) {
  // The boxes of some typewriter fonts end at the ink: a lone brace is lower than its line.
  float smallest = kNaN, largest = kNaN;
  // Both values start as NaN, and a comparison with NaN is false, so the negated tests let the
  // first line set them. Turned into plain < and >, they would never take a value.
  for (const Line& line : range.Lines()) {
    if (!(smallest <= line.font_size)) smallest = line.font_size;
    if (!(largest >= line.font_size)) largest = line.font_size;
  }
  // Sizes of 10 and 13 pass as one, 10 and 14 do not.
  return FloatRatioMaxOverMin(smallest, largest) <= 1.39f;
}

constexpr Rule<bool(const RangeFacts&)> kListingNeeds[] = {
    {"listing: one weight", Holds<&Block::FontWeightContinuous>},
    {"listing: plain ASCII lines without full stops", Holds<&Block::MayAllBeListing>},
    {"listing: one size", HasOneSize},
    {"listing: signs that programs use", [](const RangeFacts& range) { return !ReadsLikeText(range); }},
};

bool IsListing(const RangeFacts& range) {
  constexpr int kFewestLines = 5;
  return range.Count() >= kFewestLines && range.All(&Line::first_font_fixed_pitch) &&
         AllOf(*range.block.context, kListingNeeds, range);
}

bool IsCodeLines(const RangeFacts& range) {
  // A code box needs no least number of lines, so even one line can pass; a brace block needs ten
  // and a listing five.
  return IsBraceBlock(range) || range.block.is_code_box || IsListing(range);
}

// ---- Fonts

const CJXQDFLR_TextElement* FirstTextOf(const CJXQDFLR_StructureElement& run) {
  return AsTextElement(FindContentElementOfKind(run, ElementKind::kText));
}

// Whether all text is set in one font, which is none for running text. Braces may be set in another.
bool IsInOneFont(const RangeFacts& range) {
  constexpr std::string_view kFontsOfText[] = {"DejaVuSansCondensed", "Verdana", "CourierFinalDraft"};
  const StructureSpan runs = Children(*range.First().element);
  // The first run of the first line sets the font that the rest is compared with. If it has no
  // text, there is nothing to compare and the range is refused.
  const CJXQDFLR_TextElement* first = runs.empty() ? nullptr : FirstTextOf(*runs.front());
  if (!first) return false;
  CJXQDFLR_FontUtils& fonts = first->GetFontUtils();
  const CJXQ_ByteString name = fonts.GetNormalizedFontName(first->GetFont());
  if (std::ranges::find(kFontsOfText, std::string_view(name)) != std::end(kFontsOfText)) return false;
  // In a code box the font of the first run is enough; the other lines may mix fonts.
  if (range.block.is_code_box) return true;
  return range.All([&](const Line& line) {
    // Runs without a text element have no font and do not break the match.
    return IsClosingBrace(line) || std::ranges::all_of(Children(*line.element), [&](const auto* run) {
             const CJXQDFLR_TextElement* text = FirstTextOf(*run);
             return !text || fonts.GetNormalizedFontName(text->GetFont()) == name;
           });
  });
}

// These hold for each sort of code, a code box included.
constexpr Rule<bool(const RangeFacts&)> kCodeNeeds[] = {
    {"code: even spacing", Holds<&Block::SpacingConsistent>},
    {"code: lines that a table cell may hold", Holds<&Block::CellLayoutAllows>},
    {"code: one font, and none of running text", IsInOneFont},
};

}  // namespace

RecordRef CJXQDFLR_TBPCodeRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr int kLevels[] = {kStrongestEvidence};
  if (!lines.HasLength()) return nullptr;
  // Must come before Last() and the rules, which all read what was measured for this range.
  facts_.Measure(lines);
  const Line& last = facts_.Last();
  // A line that is in neither sort of code ends the search.
  gives_up_ = AnyOf(*block_.context, kLastingCodeVetoes, facts_) || (!last.latin_only && !block_.is_code_box);
  // A null without gives_up_ leaves longer ranges open: nine lines of a brace block fail, and the
  // tenth may complete it.
  if (gives_up_ || !IsCodeLines(facts_) || !AllOf(*block_.context, kCodeNeeds, facts_)) return nullptr;
  RecordRef record = MakeCounted<CJXQDFLR_TBPCodeRecord>(*this, lines);
  record->score = CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

void CJXQDFLR_TBPCodeRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  StructureList lines;
  for (int i = record.lines.begin; i < record.lines.end; ++i) lines.push_back(block_.lines[i]->element);
  // Read before the lines are moved into the group below. The front exists because CreateRecord
  // makes no record for an empty range.
  const BlockOrientation first = lines.front()->GetOrientation();
  const bool are_alike =
      std::ranges::all_of(lines, [&](const auto* line) { return line->GetOrientation() == first; });
  // Lines that disagree on their orientation get that of the block.
  CJXQDFLR_StructureElement& code =
      NewGroup(*block_.context, StructureType::kCode, std::move(lines), ContentsKind::kFlow,
               are_alike ? first : block_.frame.orientation());
  code.SetOwner(block_.element);
  block_.MarkLinesTaken(record.lines);
  code.SetAttr(attr::kLineAlignment, LineAlignment::kStart);
  elements.push_back(&code);
}

}  // namespace layout
