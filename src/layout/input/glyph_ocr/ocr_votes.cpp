/*
 * Judges which text of some glyphs to believe, by comparing the readings of a sample with the
 * font's own text, the corrected one and the bare code. Agreement tallies one kind of text,
 * CJXQDFLR_OcrVoteStats gathers the tallies of a sample, and the votes try the sources in a fixed
 * order, in which the first to pass wins. These need samples that have been read already. The vote
 * on orientation runs the model itself, and replaces the readings of the candidates that it tries.
 */
#include "layout/input/glyph_ocr/ocr_votes.h"

#include <algorithm>
#include <map>

#include "layout/framework/fonts/font_utils.h"
#include "layout/input/glyph_ocr/ambiguous_characters.h"
#include "layout/input/glyph_ocr/ocr_samples.h"

namespace layout {
namespace {

using Candidate = CJXQDFLR_OcrCandidate;
using enum TextSource;

int ShareOf(int64_t count, double share) { return static_cast<int>(count * share); }

// How one kind of text agrees with the readings.
struct Agreement {
  void Count(const Candidate& candidate, std::u16string_view text, bool is_confident) {
    if (candidate.OcrMatches(text)) {
      ++matches;
      matching_occurrences += candidate.occurrences;
    } else {
      ++mismatches;
      confident_mismatches += is_confident;
    }
  }

  // So many confident mismatches say that the text is wrong, and not that the glyphs are hard to read.
  int ToleratedMismatches() const { return ShareOf(mismatches, matches == 0 ? 0.6 : 0.43); }

  int matches = 0, mismatches = 0, confident_mismatches = 0;
  int64_t matching_occurrences = 0;
};

struct CJXQDFLR_OcrVoteStats {
  CJXQDFLR_OcrVoteStats(CandidateSpan sample, float least_confidence)
      : size(static_cast<int>(sample.size())) {
    for (const Candidate* candidate : sample) {
      const bool is_confident = candidate->confidence >= least_confidence;
      font.Count(*candidate, candidate->font_text, is_confident);
      alternative.Count(*candidate, candidate->alternative, is_confident);
      code_matches += candidate->OcrIsCode();
      confident += is_confident;
      occurrences += candidate->occurrences;
    }
  }

  int size;
  Agreement font, alternative;
  int code_matches = 0, confident = 0;
  int64_t occurrences = 0;
};

// A font that looks sound needs fewer matches, and only surer readings count against it.
TextSource VoteFullSample(CandidateSpan sample) {
  constexpr int kFewCodeMatches = 6;
  const bool looks_sound = std::ranges::all_of(
      sample, [](const Candidate* c) { return c->box_is_plausible && !c->page_is_doubtful; });
  const CJXQDFLR_OcrVoteStats stats(sample, looks_sound ? 0.8f : 0.6f);
  // Of ten glyphs 4 must match if the font looks sound, and 8 if not; of twenty, 14 and 18.
  const int required = static_cast<int>(looks_sound ? stats.size * 1.02 - 5.6 : stats.size * 0.985 - 1.04);
  const auto holds = [&](const Agreement& text) {
    return text.matches >= required &&
           (!looks_sound || text.matching_occurrences >= ShareOf(stats.occurrences, 0.65) ||
            text.confident_mismatches <= text.mismatches / 2);
  };

  const Agreement &font = stats.font, &alternative = stats.alternative;
  if (holds(font) && font.matches >= alternative.matches) return kFont;
  if (stats.code_matches > kFewCodeMatches) return kCode;
  if (holds(alternative) && alternative.confident_mismatches <= alternative.mismatches * 0.6667) {
    return kAlternative;
  }
  // No text has won outright, so the mismatches decide. With 3 matches and 7 mismatches, three
  // confident ones are borne, as 7 * 0.43 is cut to 3; a fourth speaks against the font.
  if (font.confident_mismatches <= font.ToleratedMismatches()) return kFont;
  return alternative.confident_mismatches < alternative.ToleratedMismatches() ? kAlternative : kOcr;
}

// Each reading counts as no surer than any before it.
bool IsSureThroughout(CandidateSpan sample) {
  float least = 1, sum = 0;
  // The running minimum lets an early doubt weigh on all that follows: 0.9, 0.6 and 0.95 count as
  // 0.9, 0.6 and 0.6. Their mean of 0.7 fails, where the plain mean of 0.82 would pass. The sample
  // must not be empty.
  for (const Candidate* candidate : sample) sum += least = std::min(least, candidate->confidence);
  return sum / sample.size() > 0.78f;
}

TextSource VoteSmallSample(CandidateSpan sample) {
  const bool looks_sound = std::ranges::all_of(sample, &Candidate::box_is_plausible);
  const CJXQDFLR_OcrVoteStats stats(sample, looks_sound ? 0.75f : 0.6f);
  const int required = ShareOf(stats.size, looks_sound ? 0.5 : 0.6667);

  if (stats.font.matches >= required && stats.font.matches >= stats.alternative.matches) return kFont;
  // Sure readings go before the code and the alternative, but after a font that agrees often
  // enough. Of five glyphs that takes 2 matches if the boxes are plausible, and otherwise 3.
  if (IsSureThroughout(sample)) return kOcr;
  if (stats.code_matches >= required) return kCode;
  if (stats.alternative.matches >= required) return kAlternative;
  return stats.confident <= stats.size / 3 ? kFont : kOcr;
}

// Whether the glyph reads better, and as upright, once it is put as the model says it lies.
bool IsBorneOut(const Candidate& candidate, const GlyphReading& plain, CJXQDFLR_FontUtils& fonts) {
  constexpr float kSurelyUpright = 0.8f;
  if (plain.orientation == GlyphOrientation::kUpright || candidate.OcrMatches(candidate.alternative))
    return false;
  // This second reading only tests the pose; the candidate keeps its plain one.
  const auto posed = fonts.RecognizeGlyphText(candidate.font, candidate.code, PoseFor(plain.orientation));
  return posed && posed->orientation == GlyphOrientation::kUpright &&
         posed->orientation_confidence > kSurelyUpright && posed->confidence > plain.confidence;
}

bool AcceptKindVote(int voters, int votes) {
  // One or two voters must all agree; of three, 2 votes are enough, and of six, 4.
  return votes >= (voters > 2 ? static_cast<int>(voters * 0.6 + 0.5) : voters);
}

}  // namespace

TextSource VoteOnSample(CandidateSpan sample) {
  if (sample.size() < kFullSample / 2) return kUndecided;
  return sample.size() < kFullSample ? VoteSmallSample(sample) : VoteFullSample(sample);
}

bool SampleContradictsText(CandidateSpan sample) {
  const CJXQDFLR_OcrVoteStats stats(sample, 0.8f);
  // For a sample of fifteen this is 13, so the best text may match 12 at most, and five readings
  // must be confident.
  const int nearly_all = static_cast<int>(stats.size * 0.85 + 0.5);
  return std::max({stats.font.matches, stats.alternative.matches, stats.code_matches}) < nearly_all &&
         stats.confident >= stats.size / 3;
}

GlyphOrientation VoteOnOrientation(CandidateSpan candidates, CJXQDFLR_FontUtils& fonts) {
  using enum GlyphOrientation;
  constexpr int kMaxAttempts = 8, kEnoughVoters = 6, kFirstGlyphs = 2;
  constexpr float kSureOfCharacter = 0.8f, kSureOfOrientation = 0.65f;
  if (candidates.size() < 2) return kUpright;

  std::map<GlyphOrientation, int> votes;
  int attempts = 0, voters = 0;
  for (Candidate* candidate : candidates) {
    if (attempts == kMaxAttempts || voters == kEnoughVoters) break;
    ++attempts;
    const std::optional<GlyphReading> reading = fonts.RecognizeGlyphText(candidate->font, candidate->code);
    candidate->SetReading(reading);
    if (!reading) continue;
    // One sure upright glyph among the first two settles the matter, and spares the other runs of
    // the model.
    if (attempts <= kFirstGlyphs && reading->orientation == kUpright &&
        reading->confidence >= kSureOfCharacter) {
      return kUpright;
    }
    if (reading->orientation_confidence < kSureOfOrientation || IsOrientationAmbiguous(*reading)) continue;
    // A glyph that reads as upright, or whose turn is not borne out, is still a voter, and so
    // weighs against every turn.
    ++voters;
    if (IsBorneOut(*candidate, *reading, fonts)) ++votes[reading->orientation];
  }
  if (voters < ShareOf(attempts, 0.3)) return kUpright;
  // Of four voters two votes are enough, so two orientations can both pass; the map then yields
  // the one with the lower enum value.
  for (const auto& [orientation, count] : votes) {
    if (AcceptKindVote(voters, count)) return orientation;
  }
  return kUpright;
}

}  // namespace layout
