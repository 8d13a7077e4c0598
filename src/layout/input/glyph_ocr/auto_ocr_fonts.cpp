// Decides for each font where the text of its glyphs comes from: by its script or its name where these tell,
// else by a vote of samples.

#include <algorithm>
#include <set>

#include "base/text/unicode_classes.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/input/glyph_ocr/auto_ocr.h"
#include "layout/input/glyph_ocr/ocr_samples.h"
#include "layout/input/glyph_ocr/ocr_votes.h"
#include "pdf/font/fonts/pdf_font.h"

namespace layout {
namespace {

using Candidate = CJXQDFLR_OcrCandidate;
using enum TextSource;

// That share of them, but at least five, or all.
size_t Quota(CandidateSpan candidates, double share) {
  constexpr size_t kLeast = 5;
  // With a share of 0.2, 50 candidates give 10, 10 give the least of 5, and 3 give 3. None give 0.
  return std::min(candidates.size(), std::max(kLeast, static_cast<size_t>(candidates.size() * share)));
}

// Wrong codes would scatter over many scripts.
bool IsOfTrackedScripts(CandidateSpan candidates, CJXQ_WideString Candidate::*text) {
  // The member pointer lets one test serve both the font's text and the alternative. Codes outside
  // the tracked scripts don't count against the font; they just don't help to fill the quota.
  constexpr size_t kMaxScripts = 2;
  std::set<base::Script> scripts;
  size_t count = 0;
  for (const Candidate* candidate : candidates) {
    if (const auto script = GetTrackedScriptCode(SingleCodePointOfText(candidate->*text))) {
      scripts.insert(*script);
      ++count;
    }
  }
  // With no candidates this holds, as 0 reaches a quota of 0.
  return count >= Quota(candidates, 0.2) && scripts.size() <= kMaxScripts;
}

// Reads no glyphs, so it is the cheapest way to decide. The font's own text goes first.
std::optional<TextSource> DecideByScript(CandidateSpan candidates) {
  if (IsOfTrackedScripts(candidates, &Candidate::font_text)) return kFont;
  const bool has_text =
      std::ranges::any_of(candidates, [](const Candidate* c) { return !c->font_text.empty(); });
  // If the font gives no text at all, the scripts of the alternative don't settle it, and the
  // later steps must.
  if (has_text && IsOfTrackedScripts(candidates, &Candidate::alternative)) return kAlternative;
  return std::nullopt;
}

// For a font that the model cannot read well: the first kind of text of which much is of such scripts.
std::optional<TextSource> FirstOfTrackedScripts(CandidateSpan candidates) {
  // Both counts run along the candidates, and the first to reach the quota wins; if both do so at
  // one candidate, the font wins. For 20 candidates the quota is 8.
  const size_t quota = Quota(candidates, 0.43);
  size_t by_font = 0, by_alternative = 0;
  for (const Candidate* candidate : candidates) {
    if ((by_font += HasTrackedScript(candidate->font_text)) == quota) return kFont;
    if ((by_alternative += HasTrackedScript(candidate->alternative)) == quota) return kAlternative;
  }
  return std::nullopt;
}

void ReadAll(CandidateSpan candidates, CJXQDFLR_FontUtils& fonts) {
  for (Candidate* candidate : candidates) candidate->EnsureOcr(fonts);
}

// Dingbats are hollow where the model knows plain arrows.
CJXQ_WideString AsDingbat(CJXQ_WideString text) {
  if (text[0] == 0) return CJXQ_WideString(kUnreadableGlyph);
  constexpr std::u16string_view kPlain = u"←↑→↓口", kHollow = u"⇦⇧⇨⇩☐";
  // The two strings pair up by position: "→" is at index 2 in the first and becomes "⇨", index 2
  // of the second.
  if (const size_t index = kPlain.find(text[0]); index != kPlain.npos) text[0] = kHollow[index];
  return text;
}

// Nothing returned means that the name doesn't settle it. Fonts with more than 45 candidates are
// never decided by name.
std::optional<TextSource> DecideByName(const CJXQPDF_Font& font, CandidateSpan candidates,
                                       CJXQDFLR_FontUtils& fonts) {
  constexpr size_t kMaxSymbols = 45;
  if (candidates.size() > kMaxSymbols) return std::nullopt;
  CJXQ_WideString name = font.GetDisplayFontName();
  name.MakeLower();
  const auto is_named = [&](std::u16string_view part) { return name.find(part) != name.npos; };
  // Sets the reading of all candidates to a given text with high confidence, whether or not a
  // glyph was read, and makes that reading the source.
  const auto take_as_read = [&](auto text_of) {
    for (Candidate* candidate : candidates) {
      candidate->ocr_text = text_of(*candidate);
      candidate->confidence = 0.99f;
    }
    return kOcr;
  };
  const auto is_private = [](const Candidate* c) {
    return !c->font_text.empty() && IsNonTextCode(SingleCodePointOfText(c->font_text));
  };

  if (is_named(u"symbol")) {
    // Glyphs are read, but no source is set for the font as a whole.
    ReadAll(candidates, fonts);
    return kUndecided;
  }
  if (is_named(u"wingdings")) {
    // Must come first, since the texts are made from what was read.
    ReadAll(candidates, fonts);
    return take_as_read([](const Candidate& c) { return AsDingbat(c.ocr_text); });
  }
  if (is_named(u"webdings"))
    return take_as_read([](const Candidate&) { return CJXQ_WideString(kUnreadableGlyph); });
  // One candidate with an ordinary code, or with no text, is enough to leave such a font to the
  // later steps.
  if (is_named(u"mt extra") && std::ranges::all_of(candidates, is_private)) {
    return take_as_read([](const Candidate& c) { return c.font_text; });
  }
  return std::nullopt;
}

// Where only a minority is plausible, and mostly ASCII, the rest of it is plausible by chance.
void DoubtStrays(CandidateSpan candidates) {
  const auto is_ascii = [](const Candidate* c) {
    // The flag also guards the access to the first character: CreateCandidate sets it for
    // non-empty font texts only.
    return c->box_is_plausible && FoldCharForMatch(c->font_text[0]) <= 0x7F;
  };
  const auto plausible = std::ranges::count_if(candidates, &Candidate::box_is_plausible);
  const auto ascii = std::ranges::count_if(candidates, is_ascii);
  // Of 10 candidates let 4 be plausible, 3 of them ASCII: 4 is less than 6 and 1 less than 3, so
  // the odd one loses its flag and the 3 keep theirs. With 5 plausible nothing changes.
  if (plausible >= std::ssize(candidates) - plausible || plausible - ascii >= ascii) return;
  for (Candidate* candidate : candidates) candidate->box_is_plausible = is_ascii(candidate);
}

bool IsHardToRead(CandidateSpan first, CandidateSpan second) {
  const auto is_sure = [](const Candidate* c) { return c->confidence > 0.85f; };
  const size_t total = first.size() + second.size();
  const size_t sure = std::ranges::count_if(first, is_sure) + std::ranges::count_if(second, is_sure);
  // Of 10 samples, 7 sure ones still count as hard to read and 8 don't. An empty sample is not
  // hard.
  return total > 0 && sure <= static_cast<size_t>(total * 0.7);
}

// Of several glyphs with one text, most cannot be right. If all share theirs, that tells nothing.
void ReopenSharedTexts(CandidateSpan candidates) {
  // The keys are views of the candidates' own font texts, which must not change while the map is
  // in use. Empty texts count as shared like others.
  std::unordered_map<std::u16string_view, int> uses;
  for (const Candidate* candidate : candidates) ++uses[candidate->font_text];
  const auto shares_text = [&](const Candidate* c) { return uses[c->font_text] > 1; };
  // Below 200 candidates this needs all of them to share: 10 of 10 pass the limit of 9.95, 9
  // don't.
  if (std::ranges::count_if(candidates, shares_text) > 0.995 * candidates.size()) return;
  for (Candidate* candidate : candidates) {
    // Candidates that take the reading don't depend on the font's text, so sharing it doesn't
    // matter to them.
    if (candidate->source != kOcr && shares_text(candidate)) candidate->source = kUndecided;
  }
}

// What was read of glyphs that lay wrong is worth nothing.
void StartAgain(CandidateSpan candidates, GlyphOrientation orientation) {
  for (Candidate* candidate : candidates) {
    candidate->ocr_text.clear();
    candidate->confidence = 0;
    candidate->orientation = orientation;
    // The page was judged before the turn of these glyphs was known, so its verdict is dropped
    // with the readings.
    candidate->page_is_doubtful = false;
  }
}

}  // namespace

// Goes from cheap to costly: scripts, then orientation, then name or vote. A font settled by
// script returns early, stays upright and skips the check for shared texts.
void CJXQDFLR_AutoOCR::DecideFont(const CJXQPDF_Font& font) {
  FontEntry& entry = entries_[&font];
  // Set before the early return, because FindDecision answers for no font without it.
  entry.is_decided = true;
  if (const std::optional<TextSource> source = DecideByScript(entry.candidates)) {
    for (Candidate* candidate : entry.candidates) candidate->source = *source;
    return;
  }
  entry.orientation = VoteOnOrientation(entry.candidates, fonts_);
  // Has to precede the classification, so that its readings start from the right orientation.
  if (entry.orientation != GlyphOrientation::kUpright) StartAgain(entry.candidates, entry.orientation);

  const Sources sources = ClassifyFontCandidates(font, entry);
  // The flags are looked at after the classification, which may have withdrawn some of them in
  // DoubtStrays.
  for (Candidate* candidate : entry.candidates) {
    candidate->source = candidate->box_is_plausible ? sources.plausible : sources.others;
  }
  // Comes last because it overrides single sources that were just set.
  ReopenSharedTexts(entry.candidates);
}

CJXQDFLR_AutoOCR::Sources CJXQDFLR_AutoOCR::ClassifyFontCandidates(const CJXQPDF_Font& font,
                                                                   const FontEntry& entry) {
  constexpr size_t kFewTurnedGlyphs = 20;
  if (const auto source = DecideByName(font, entry.candidates, fonts_)) return {*source, *source};
  // With up to 20 turned glyphs, all are read and left undecided; from 21 on, samples vote as for
  // upright ones.
  if (entry.orientation != GlyphOrientation::kUpright && entry.candidates.size() <= kFewTurnedGlyphs) {
    ReadAll(entry.candidates, fonts_);
    return {kUndecided, kUndecided};
  }
  // Must run before the vote, which splits the candidates by this flag.
  DoubtStrays(entry.candidates);
  return VoteOnSamples(entry.candidates);
}

CJXQDFLR_AutoOCR::Sources CJXQDFLR_AutoOCR::VoteOnSamples(const CandidateList& candidates) {
  constexpr size_t kFewOthers = 2;
  CandidateList plausible, others;
  for (Candidate* candidate : candidates)
    (candidate->box_is_plausible ? plausible : others).push_back(candidate);
  plausible = SampleCandidates(std::move(plausible), fonts_);
  others = SampleCandidates(std::move(others), fonts_);
  // A vote of poor readings would mislead, so scripts are tried first. If they don't reach their
  // quota, the vote is held all the same. Sources found by script don't enter the vote counts.
  if (IsHardToRead(plausible, others)) {
    if (const auto source = FirstOfTrackedScripts(candidates)) return {*source, *source};
  }

  const Sources sources{VoteOnSample(plausible), VoteOnSample(others)};
  // The counts add up over the fonts, up to two votes for each. A result of reading for one group
  // and undecided for the other adds one vote, and that one for reading.
  for (const TextSource source : {sources.plausible, sources.others}) {
    votes_ += source != kUndecided;
    votes_for_ocr_ += source == kOcr;
  }
  // One or two samples are too few to outvote a font whose plausible glyphs are right, so they
  // follow it. The counts above already hold their own result.
  return sources.plausible == kFont && others.size() <= kFewOthers ? Sources{kFont, kFont} : sources;
}

}  // namespace layout
