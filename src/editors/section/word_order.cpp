/*
 * Puts the lines of a block and the words of a line into reading order, and judges from their
 * places where paragraphs end and which blanks count. EndsParagraph takes the next index for the
 * next line, so the lines must be in order by then. Words are sorted in clusters that move as a
 * whole; OrderByClusters and OrderByPlace differ in what ends a cluster and what gives it its
 * place. Nothing is kept between calls: the functions change what they are handed, or only answer
 * a question.
 */
#include "editors/section/word_order.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/ascii.h"
#include "base/function_ref.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "base/text/writing_habits.h"
#include "base/utf8.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/paragraph_split.h"

namespace editors {
namespace {

using pdf::BlockAlignment;
using Words = std::vector<CJXQPVT_Word>;

// Places that are equal on paper may differ by rounding, so IsAtLeast lets a value fall short by
// less than this.
constexpr float kSamePlace = 0.0001f;

// The ink tells the row better than the box, whose height comes from the font; a line without ink
// has only its box.
float TopOf(const TextBoxLine& line) { return line.ink_rect.IsEmpty() ? line.rect.top : line.ink_rect.top; }

bool IsAtLeast(float value, float limit) { return value - limit > -kSamePlace; }

// Compared with differences of places as they are, not scaled by the font size like the other
// limits here.
constexpr float kIndent = 1;

// Whether a line is neither the end of a sentence, nor an item behind a letter that is drawn as a bullet,
// such as the Korean ring, nor a row of a form with room to write in.
bool IsWithinSentence(const TextBoxLine& line) {
  constexpr std::u16string_view kEnds = u".:;!?\u2026\u3002\uFF01\uFF0E\uFF1A\uFF1B\uFF1F";
  constexpr float kWidestBlank = 3;  // in font sizes
  const std::vector<pdf::LineWord> words = pdf::WordsOf(line);
  return !words.empty() && words.front().text.size() > 1 &&
         kEnds.find(words.back().text.back()) == kEnds.npos &&
         std::ranges::none_of(words, [&](const pdf::LineWord& word) {
           // At a font size of 10, one gap of more than 30 between two words is enough to make the
           // line a row of a form.
           return word.next && *word.next - word.box.right > kWidestBlank * line.average_font_size;
         });
}

// Whether a full line, in the midst of a sentence, goes on in one that is indented, as in a bibliography. The
// indented first line of a new paragraph would be full, too, and those below it begin further to the left. In
// narrow cells lines begin here and there.
bool GoesOnIndented(const TextBoxBlock& block, size_t index, float least_distance) {
  constexpr float kLeastWidth = 16;  // of running text, in font sizes
  // The caller must have made sure that there is a next line.
  const TextBoxLine &line = block.lines[index], &next = block.lines[index + 1];
  if (next.rect.left - line.rect.left < kIndent || pdf::IsNextLineApart(block, index, least_distance) ||
      line.rect.Width() < kLeastWidth * line.average_font_size || !IsWithinSentence(line))
    return false;
  // The line after next decides. Left edges of 50, 62, 62 are a hanging indent, so the text goes
  // on; with 50, 62, 50 the middle line begins a paragraph, unless the third is set apart from it.
  // The test for the end of the block must come first, as it guards the access.
  return index + 2 == block.lines.size() ||
         std::abs(block.lines[index + 2].rect.left - next.rect.left) < kIndent ||
         pdf::IsNextLineApart(block, index + 1, least_distance);
}

// Whether a line ends early between others that are justified, with a little more room below it.
bool EndsJustifiedText(const TextBoxBlock& block, size_t index, float least_distance) {
  constexpr float kFlush = 0.1f, kShort = 0.5f;  // in font sizes
  constexpr float kWider = 1.1f;
  const auto room_behind = [&](size_t i) {
    return (block.rect.right - block.lines[i].rect.right) / block.lines[i].average_font_size;
  };
  // Needs two full lines above and one below that is not the last of the block. At a font size of
  // 10, the line must end more than 5 before the right edge and the others less than 1; with a
  // least distance of 12, the next line must lie more than 13.2 below.
  return index >= 2 && index + 2 < block.lines.size() && room_behind(index) > kShort &&
         room_behind(index - 2) < kFlush && room_behind(index - 1) < kFlush &&
         room_behind(index + 1) < kFlush &&
         block.lines[index].rect.bottom - block.lines[index + 1].rect.bottom > kWider * least_distance;
}

}  // namespace

// ---- Lines ----

void SortLines(TextBoxBlock& block) {
  // Lines without text keep to the one before them, so that the order stays one.
  std::ranges::stable_sort(block.lines,
                           [](const TextBoxLine& a, const TextBoxLine& b) { return TopOf(a) > TopOf(b); });
  const auto shares_row = [](const TextBoxLine& a, const TextBoxLine& b) {
    return a.rect.VerticalOverlapAtLeast(b.rect, 0.4f);
  };
  // Takes one row at a time from the lines, now sorted from top to bottom, and sorts it from left
  // to right. Each row has at least one line, so the loop always moves on.
  for (auto begin = block.lines.begin(); begin != block.lines.end();) {
    auto end = begin + 1;
    // The boxes of lines below each other overlap, too, where a font calls itself very tall.
    const auto lies_above = [&](const TextBoxLine& part) {
      // Sees `end` by reference, so each call compares with the line that is about to join the
      // row.
      return part.rect.HorizontalOverlapAtLeast(end->rect, 0.5f);
    };
    // The height is compared only with the line that joined last, so a row may climb or fall in
    // small steps. The width is compared with all of the row: a line that lies under any of them
    // starts a new one.
    while (end != block.lines.end() && shares_row(*(end - 1), *end) && std::none_of(begin, end, lies_above))
      ++end;
    std::stable_sort(begin, end,
                     [](const TextBoxLine& a, const TextBoxLine& b) { return a.rect.left < b.rect.left; });
    begin = end;
  }
}

// The listed ends come first, then a change of alignment, and only then the looks of the lines.
// The last line of a block gives false, which also guards the access to the next one.
bool EndsParagraph(const TextBoxBlock& block, size_t index, float least_distance) {
  constexpr int kEndsAreListed = 1;
  if (index + 1 >= block.lines.size()) return false;
  // With these flags the list is complete, and looks count for nothing. Otherwise it only adds
  // ends to those found below.
  if (block.flags == kEndsAreListed || block.flags == kJoinedBlocks)
    return block.line_indices.contains(static_cast<int>(index));
  if (block.line_indices.contains(static_cast<int>(index))) return true;
  const TextBoxLine &line = block.lines[index], &next = block.lines[index + 1];
  if (line.alignment != next.alignment) return true;
  // The left edges of such lines vary with their length, so an indent would mean nothing.
  if (line.alignment == BlockAlignment::Centred || line.alignment == BlockAlignment::Right)
    return pdf::IsNextLineApart(block, index, least_distance);
  // All lines beside a drop cap are indented.
  const float room = pdf::FirstCharWidth(line);
  // The next line must be indented both from the block and from this line. With the block and this
  // line at 50 and a first character 6 wide, a next line at 60 passes both; if both lines begin at
  // 60, the second test fails. The other tests rule out indents within a paragraph.
  const bool is_indented = IsAtLeast(next.rect.left - block.rect.left, room) &&
                           std::abs(next.rect.left - line.rect.left) >= kIndent &&
                           !pdf::HangsBelowLabel(line, next) &&
                           !pdf::GoesOnBelowIndent(block, index + 1, least_distance) &&
                           !GoesOnIndented(block, index, least_distance);
  return is_indented || pdf::IsNextLineApart(block, index, least_distance) ||
         EndsJustifiedText(block, index, least_distance);
}

// The offset is a shift from where the line lies now. For a block from 0 to 100, a line from 10 to
// 50 and no indent, it is 50 to the right, 20 for the centre, which puts the line at 30 to 70, and
// otherwise -10, back to the start.
void ApplyLineAlignment(pdf::TextAlignment alignment, LineExtent line, LineExtent block,
                        CJXQPVT_LineProps& props) {
  const float from_left = std::abs(block.start - line.start);
  switch (alignment) {
    case pdf::TextAlignment::Right:
      props.offset = block.end - line.end;
      break;
    case pdf::TextAlignment::Centre:
      props.offset = (block.end - block.start - (line.end - line.start) + props.indent) / 2 - from_left;
      break;
    default:
      props.offset = props.indent - from_left;
  }
}

// ---- Words ----

namespace {

struct Cluster {
  size_t begin = 0, end = 0;
  // Stays at the maximum if no word of the cluster has a place, which sorts the cluster to the
  // end.
  float x = std::numeric_limits<float>::max();
};

// Calls `ends` for each word but the last, with the next; clusters go as a whole.
void SortClusters(Words& words, base::FunctionRef<bool(const CJXQPVT_Word&, const CJXQPVT_Word&)> ends,
                  base::FunctionRef<bool(const CJXQPVT_Word&)> has_place) {
  std::vector<Cluster> clusters(1);
  // A character beyond 16 bits takes two words. They are never parted, and `ends` is asked about
  // the first half, as the second alone has no meaning.
  const auto is_second_half = [&](size_t i) { return base::IsLowSurrogate(words[i].character); };
  for (size_t i = 0, letter = 0; i < words.size(); ++i) {
    Cluster& cluster = clusters.back();
    cluster.end = i + 1;
    if (has_place(words[i])) cluster.x = std::min(cluster.x, words[i].x);
    if (!is_second_half(i)) letter = i;
    if (i + 1 < words.size() && !is_second_half(i + 1) && ends(words[letter], words[i + 1]))
      clusters.push_back({.begin = i + 1});
  }
  if (std::ranges::is_sorted(clusters, {}, &Cluster::x)) return;
  // Stable, so that clusters at the same place keep the order in which they came.
  std::ranges::stable_sort(clusters, {}, &Cluster::x);
  Words sorted;
  sorted.reserve(words.size());
  for (const Cluster& cluster : clusters) {
    for (size_t i = cluster.begin; i < cluster.end; ++i) sorted.push_back(std::move(words[i]));
  }
  words = std::move(sorted);
}

// Marks may be drawn anywhere: each goes before the letter that it stands on, or is nearest to.
void PutMarksBeforeLetters(Words& words, base::FunctionRef<bool(const CJXQPVT_Word&)> is_letter,
                           base::FunctionRef<float(const CJXQPVT_Word&)> middle_of) {
  constexpr float kNone = std::numeric_limits<float>::max();
  std::vector<Words> marks(words.size());  // of the letters
  std::vector<bool> has_moved(words.size());
  for (size_t i = 0; i < words.size(); ++i) {
    if (is_letter(words[i])) continue;
    const float middle = middle_of(words[i]);
    // Returns how far the middle of the mark lies outside a letter, 0 if above or below it. For a
    // middle of 15, a letter from 10 to 16 gives 0 and one from 20 to 26 gives 5. Blanks carry no
    // marks.
    const auto way_to = [&](const CJXQPVT_Word& word) {
      if (!is_letter(word) || word.character == u' ') return kNone;
      return std::max({word.x - middle, middle - word.x - word.width, 0.0f});
    };
    const auto behind = words.begin() + static_cast<std::ptrdiff_t>(i);
    const auto next = std::find_if(behind, words.end(), is_letter);
    const auto own = std::ranges::min_element(words, {}, way_to);
    // A mark that already stands before a letter as near as any other stays, so ties change
    // nothing.
    if (way_to(*own) == kNone || (next != words.end() && way_to(*next) <= way_to(*own))) continue;
    // Copied, not moved, since later marks still measure their way to the words as they were.
    marks[static_cast<size_t>(own - words.begin())].push_back(words[i]);
    has_moved[i] = true;
  }
  if (std::ranges::find(has_moved, true) == has_moved.end()) return;
  Words sorted;
  for (size_t i = 0; i < words.size(); ++i) {
    sorted.insert(sorted.end(), marks[i].begin(), marks[i].end());
    if (!has_moved[i]) sorted.push_back(words[i]);
  }
  words = std::move(sorted);
}

}  // namespace

bool RunsToTheLeft(const Words& words, CJXQPDF_Text_Layout::Paragraph direction) {
  if (direction == CJXQPDF_Text_Layout::Paragraph::LeftToRight) return false;
  if (direction == CJXQPDF_Text_Layout::Paragraph::RightToLeft)
    return std::ranges::any_of(words, IsRightToLeftChar, &CJXQPVT_Word::character);
  // Without a given direction the majority decides, and a tie means left to right. ASCII digits
  // and blanks count for neither side.
  std::ptrdiff_t to_the_left = 0, to_the_right = 0;
  for (const CJXQPVT_Word& word : words) {
    to_the_left += IsRightToLeftChar(word.character);
    to_the_right += GetUnicodeBidiClass(word.character) == base::BidiClass::L;
  }
  return to_the_left > to_the_right;
}

// The marks must be put before their letters first, because a cluster ends behind each letter.
// Only the letter gives the cluster its place; a mark drawn far off would pull it away.
void OrderByClusters(Words& words, base::FunctionRef<float(const CJXQPVT_Word&)> middle_of) {
  const auto is_letter = [](const CJXQPVT_Word& word) { return !HasArabicMarkDecomposition(word.character); };
  PutMarksBeforeLetters(words, is_letter, middle_of);
  SortClusters(
      words, [&](const CJXQPVT_Word& word, const CJXQPVT_Word&) { return is_letter(word); }, is_letter);
}

void OrderByPlace(Words& words) {
  constexpr float kShare = 0.5f;  // of the narrower one
  const auto lie_apart = [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    // A mark without width shares no width with the letter below it, so the comparison of widths
    // alone would part the two.
    const auto is_on = [](const CJXQPVT_Word& mark, const CJXQPVT_Word& letter) {
      return mark.width == 0 && mark.x > letter.x && mark.x < letter.x + letter.width;
    };
    const float shared = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
    // Next to a word from 0 to 10, one from 8 to 14 shares 2 of its 6 and is apart; one from 4 to
    // 10 shares all 6 and stays in the cluster, in the order given.
    return shared <= kShare * std::min(a.width, b.width) && !is_on(a, b) && !is_on(b, a);
  };
  SortClusters(words, lie_apart, [](const CJXQPVT_Word&) { return true; });
}

bool StandsForBlank(std::u16string_view line) {
  constexpr std::u16string_view kHyphens = u"-/\u00AD\u2010\u2013\u2014";
  if (line.empty() || line.back() == u' ' || line.back() == u'\t') return false;
  // A line of a single character counts as having a blank before it, so a lone dash does not part
  // a word.
  const char16_t before = line.size() < 2 ? u' ' : line[line.size() - 2];
  const bool parts_word = kHyphens.find(line.back()) != kHyphens.npos && before != u' ';
  return !parts_word && HasBlanksBetweenWords(line.back());
}

bool IsIdeographBeforeLatin(char16_t before, char16_t behind) {
  constexpr std::u16string_view kCurrencies = u"$\u20AC\u00A3";
  const bool is_latin = base::IsAsciiLetter(behind) || base::IsAsciiDigit(behind) ||
                        kCurrencies.find(behind) != kCurrencies.npos;
  return is_latin && base::MajorClassOf(before) == base::MajorClass::Letter &&
         !HasBlanksBetweenWords(before) && GetUnicodeScript(before) == base::Script::Han;
}

bool PartsLatinWords(std::span<const std::u16string> lines) {
  int apart = 0, touching = 0;
  for (const std::u16string& line : lines) {
    for (size_t i = 1; i < line.size(); ++i) {
      touching += IsIdeographBeforeLatin(line[i - 1], line[i]);
      // Looks two characters back over one blank, hence the test of `i`. "中 A" counts as apart,
      // "中A" as touching; a tie gives false.
      apart += i > 1 && line[i - 1] == u' ' && IsIdeographBeforeLatin(line[i - 2], line[i]);
    }
  }
  return apart > touching;
}

// Each word gives exactly one unit, halves of pairs included, so MirrorRtlRuns can use one index
// for both text and words.
std::u16string TextOf(const Words& words) {
  std::u16string text;
  for (const CJXQPVT_Word& word : words) text += word.character;
  return text;
}

void MirrorRtlRuns(Words& words, CJXQPDF_Text_Layout::Paragraph direction) {
  std::u16string shown = TextOf(words);
  if (std::ranges::none_of(shown, IsRightToLeftChar)) return;
  const std::vector<bool> named_as_meant = base::FindNamedAsMeant(std::u32string(shown.begin(), shown.end()));
  // Brackets that are already named as meant are first turned to how they look, so that
  // TurnBrackets gets the whole text in one form.
  for (size_t i = 0; i < shown.size(); ++i)
    if (named_as_meant[i]) shown[i] = static_cast<char16_t>(MirroredChar(shown[i]));
  const std::u16string meant = CJXQPDF_Text_Layout::TurnBrackets(shown, direction);
  for (size_t i = 0; i < words.size(); ++i) {
    // Must come before the character changes, as the comparison needs the old one. A code point
    // that differs from its character is left alone.
    if (words[i].code_point == words[i].character) words[i].code_point = meant[i];
    words[i].character = meant[i];
  }
}

void RemoveOverlappingSpaces(Words& words) {
  // Justified lines squeeze their blanks. What counts is the room that the letters around one leave.
  constexpr float kLeastRoom = 0.2f;  // of the blank's width
  for (size_t i = 0; i < words.size();) {
    const CJXQPVT_Word& word = words[i];
    // The words must be in order from left to right. For a blank 5 wide at 10, a word before it
    // that ends at 12 and one behind at 12.5 leave 0.5, less than the 1 needed, so it goes; with
    // the next word at 14 it stays.
    const float begin = i > 0 ? std::max(words[i - 1].x + words[i - 1].width, word.x) : word.x;
    const float end = i + 1 < words.size() ? words[i + 1].x : word.x + word.width;
    if (word.character == u' ' && word.width > 0 && end - begin < kLeastRoom * word.width) {
      // The index stays, since the next word has moved up to it and is now measured against the
      // new neighbour.
      words.erase(words.begin() + static_cast<ptrdiff_t>(i));
    } else {
      ++i;
    }
  }
}

}  // namespace editors
