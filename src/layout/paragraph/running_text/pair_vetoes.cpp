// Two lines that are no paragraph: most often a title and a subtitle, a label and its value, a heading and
// text.

#include <tuple>

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

struct TwoLines {
  explicit TwoLines(const RangeFacts& range)
      : range(range),
        first(range.First()),
        second(range.Last()),
        height(range.mean_height),
        gap(std::max(range.mean_gap, 0.0f)),
        block_length(range.block.LengthOfBlock()),
        first_length(range.block.LengthOf(first)),
        second_length(range.block.LengthOf(second)),
        are_latin(first.latinOnly && second.latinOnly),
        scripts_differ(first.latinOnly != second.latinOnly) {
    const auto size = [&](const Line& line) {
      return range.edition() == Edition::Full ? line.fontSize : line.lineHeight;
    };
    std::tie(small, big) = std::minmax({size(first), size(second)});
    are_centred =
        IsCentred(first) && IsCentred(second) && (first.startIndent > height || second.endIndent > height);
  }

  bool IsCentred(const Line& line) const { return height > std::fabs(line.startIndent - line.endIndent); }
  bool IsFirstOfBlock() const { return range.lines.begin == 0; }
  bool IsLastOfBlock() const { return range.lines.end == range.block.StateGetItemCount(); }
  float Step() const { return big - small; }

  const RangeFacts& range;
  const Line &first, &second;
  float height, gap;
  float block_length, first_length, second_length;
  bool are_latin, scripts_differ;
  float small, big;  // the sizes of the text; in the lite edition, the heights of the lines
  bool are_centred;
};

// ---- Sizes

bool AreTitleAndText(const TwoLines& t) {
  if (t.range.edition() == Edition::Lite) return t.Step() > 5 && t.small < t.gap && t.small > 17;
  if (!(t.Step() > 9.8f || (t.Step() > 3.8f && t.small < t.gap))) return false;
  const float wide = 10 * t.height;
  return t.small > 17 || t.first.endsWithSentenceMark ||
         (t.Step() > 7 && (t.first.isEmphasized || t.second.isEmphasized)) ||
         (std::fabs(t.first.startIndent - t.first.endIndent) > wide && t.second.startIndent > wide &&
          t.second.endIndent > wide);
}

bool AreTitles(const TwoLines& t) {
  const bool is_full = t.range.edition() == Edition::Full;
  if (t.big < 14 && t.big > 1.4f * t.small) {
    if (t.scripts_differ || t.are_centred) return true;
    if (is_full) return false;
  }
  if (t.are_centred && ((t.big > 25 && t.Step() > 5 && t.scripts_differ) || t.second.isBracketEnclosed))
    return true;
  if (!is_full) return false;
  const float wide = 6 * t.height;
  return (t.are_centred && t.IsFirstOfBlock() && t.first.startIndent > wide && t.second.startIndent > wide) ||
         (t.scripts_differ && t.first.isBracketEnclosed != t.second.isBracketEnclosed &&
          t.first.endIndent > 4 * t.height);
}

// ---- Lengths

bool IsSubtitleWider(const TwoLines& t) {
  return ((t.first.isEmphasized && t.second.isEmphasized) || t.small > 16) && t.are_centred &&
         !t.second.startsWithDoubleDash && !t.are_latin && t.second_length - t.first_length > t.height;
}

bool AreShortInWideBlock(const TwoLines& t) {
  constexpr PerEdition<float> kShort{.full = 0.5f, .lite = 0.4f};
  const float longer = std::max(t.first_length, t.second_length);
  if (longer < 0.1f * t.block_length) return true;
  if (!(longer < kShort[t.range.edition()] * t.block_length)) return false;
  if (t.range.mean_gap > 2 * t.range.block.block_mean_line_gap && t.IsLastOfBlock()) return true;
  // Flush with the end of the block, and nowhere near its start.
  return t.range.edition() == Edition::Full &&
         std::fabs(t.first.endIndent - t.second.endIndent) < t.height / 2 &&
         t.height > std::max(t.first.endIndent, t.second.endIndent) &&
         std::max(t.first.startIndent, t.second.startIndent) > t.block_length / 2 && t.are_latin;
}

bool AreFarApart(const TwoLines& t) {
  return t.gap - t.height > 5.8f && t.gap > 1.3f * t.height &&
         (t.block_length < 8 * t.height || t.first.endsWithSentenceMark);
}

// ---- Small blocks

bool AreLabelsInSmallBlock(const TwoLines& t) {
  const CJXQDFLR_TextBlockProcessorState& block = t.range.block;
  if (!(t.block_length < 100) || block.StateGetItemCount() > 4 || block.region_kind == RegionKind::kTable)
    return false;
  return (t.Step() > 0.9f && t.big < 9) || t.first.endsWithColon ||
         (t.first.isEmphasized && t.second.isEmphasized && t.block_length > 2.5f * t.big &&
          !t.first.latinOnly && !t.second.latinOnly);
}

bool AreLabelsInFigure(const TwoLines& t) {
  return t.range.block.region_kind == RegionKind::kFigure && t.block_length < 200 && t.height > 17 &&
         t.Step() > 1.8f;
}

// Each in its corner.
bool AreOnOppositeSides(const TwoLines& t) {
  return t.range.IsWholeBlock() && t.range.block.frame.LineAxis() == Axis::X && t.first.startIndent < 1 &&
         t.second.endIndent < 1 && t.second.lineStart > t.first.lineEnd;
}

// ---- Texts

bool AreQuestions(const TwoLines& t) {
  const char16_t mark = t.first.LastChar();
  return t.first.endsWithSentenceMark && t.second.endsWithSentenceMark && IsOneOf(mark, U"？?") &&
         t.second.LastChar() == mark && t.second.endIndent - t.first.endIndent > 5 * t.height;
}

constexpr Rule<bool(const TwoLines&)> kPairVetoes[] = {
    {"a title above text", AreTitleAndText},
    {"a title and a subtitle", AreTitles},
    {"a caption below", [](const TwoLines& t) { return t.second.isCaptionNumberLine; }},
    {"two questions", AreQuestions},
    {"a number below a note in brackets",
     [](const TwoLines& t) {
       return t.first.endIndent > 5 * t.height && t.first.isBracketEnclosed && t.second.isBracketedNumberOnly;
     }},
    {"a heading beside plain text",
     [](const TwoLines& t) {
       return t.first.endIndent > 2 * t.height && t.first.endsWithSentenceMark &&
              t.first.isEmphasized != t.second.isEmphasized;
     }},
    {"a link above other text",
     [](const TwoLines& t) {
       return t.first.hasFullUnderline && t.first.isLink && t.first.isMostlyNonText &&
              !t.second.sameColorAsPrevious;
     },
     kFullOnly},
    {"closing words",
     [](const TwoLines& t) {
       return t.second.runText.size() <= 3 && t.second.firstPartText.Find(u"结语") >= 0;
     }},
};

// These measure lengths along the block, which says little about slanted text.
constexpr Rule<bool(const TwoLines&)> kLevelVetoes[] = {
    {"a wider subtitle", IsSubtitleWider},
    {"two short lines in a wide block", AreShortInWideBlock},
    {"two lines far apart", AreFarApart},
    {"labels in a small block", AreLabelsInSmallBlock, kFullOnly},
    {"labels in a figure", AreLabelsInFigure, kFullOnly},
    {"two lines on opposite sides", AreOnOppositeSides, kFullOnly},
};

}  // namespace

bool IsRefusedAsPair(const RangeFacts& range) {
  constexpr float kSmallPrint = 7.5f;
  if (range.Count() != 2) return false;
  const TwoLines lines(range);
  const bool is_lone_mark = lines.second.text.size() == 1 && IsCharClass4(lines.second.FirstChar());
  if (lines.first.isCaptionNumberLine || lines.second.closesOpenBracket || is_lone_mark ||
      lines.big < kSmallPrint) {
    return false;
  }
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  return AnyOf(context, kPairVetoes, lines) ||
         (!range.block.is_slanted && AnyOf(context, kLevelVetoes, lines));
}

}  // namespace layout
