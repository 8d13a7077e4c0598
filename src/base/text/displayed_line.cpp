#include "base/text/displayed_line.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <string>
#include <utility>

#include "base/text/unicode_classes.h"
#include "base/text/writing_habits.h"

namespace base {
namespace {

// The price of a text, beside its oddness.
constexpr float kMark = 1.0f;        // a directional mark that somebody must have typed
constexpr float kPartedPair = 3.0f;  // one bracket of a pair is read with a Latin word, the other is not
constexpr float kOddOrder = 0.5f;    // "GB 80"
constexpr float kRun = 0.1f;         // the simpler of two texts that look alike

constexpr char32_t kTab = U'\t';

using Levels = std::vector<uint8_t>;  // of embedding, as Annex 9 counts them

bool IsLeftward(BidiClass kind) { return kind == BidiClass::R || kind == BidiClass::AL; }
bool IsNumber(BidiClass kind) { return kind == BidiClass::EN || kind == BidiClass::AN; }
bool IsRightward(BidiClass kind) { return kind == BidiClass::L || IsNumber(kind); }

// Persian and Arabic digits are typed among the words of their language, not behind Latin ones.
bool IsArabicDigit(char32_t c) { return InRange(c, 0x660, 0x669) || InRange(c, 0x6F0, 0x6F9); }

// What is known of the characters of a line.
struct Line {
  std::u32string_view shown;
  std::vector<BidiClass> classes;
  std::vector<Oddness> oddness;
  std::vector<int> partner;       // as FindPairs returns them
  std::vector<int> signs_before;  // how many currency and percent signs stand before each place

  explicit Line(std::u32string_view text) : shown(text), classes(text.size()) {
    const std::vector<bool> named_as_meant = FindNamedAsMeant(text), names = FindNames(text);
    partner = FindPairs(text, named_as_meant);
    oddness = FindOddness(text, named_as_meant, partner);
    for (int i = 0; i < size(); ++i) {
      classes[i] = names[i] ? BidiClass::L : GetUnicodeBidiClass(text[i]);
      // Accents follow their letters.
      if (classes[i] != BidiClass::NSM || i == 0) continue;
      classes[i] = classes[i - 1] == BidiClass::L ? BidiClass::L : BidiClass::R;
    }
    signs_before = {0};
    for (const BidiClass kind : classes)
      signs_before.push_back(signs_before.back() + (kind == BidiClass::ET));
  }

  int size() const { return static_cast<int>(shown.size()); }
};

// Finds which characters in a part of a line that is read from the right belong to words and numbers that run
// to the right. Goes through the text as it is read: a step takes one character of the line's direction, or a
// whole run that stands against it. The cheapest way wins.
class LeftwardPart {
 public:
  LeftwardPart(const Line& line, int begin, int end) : line_(line), begin_(begin), end_(end) {}

  // Sets 1, or 2 for what runs to the right. Returns the price.
  float FindLevels(Levels& levels) {
    std::fill(levels.begin() + begin_, levels.begin() + end_, 1);
    if (std::none_of(line_.classes.begin() + begin_, line_.classes.begin() + end_, IsRightward)) {
      float price = 0;
      for (int i = begin_; i < end_; ++i) price += line_.oddness[i].leftward;
      return price;
    }
    best_.resize(end_ - begin_ + 1);
    follows_latin_.resize(line_.shown.size());
    At(end_)[kAfterLeftward].price = 0;
    for (int place = end_ - 1; place >= begin_; --place) {
      TakeCharacter(place);
      if (MayStartRun(place)) TakeRuns(place);
    }
    const auto cheapest = std::ranges::min_element(At(begin_), {}, &Step::price);
    for (int place = begin_, state = static_cast<int>(cheapest - At(begin_).begin()); place < end_;) {
      const Step& step = At(place)[state];
      if (state >= kStates) std::fill(levels.begin() + place, levels.begin() + step.from, 2);
      state = step.state;
      place = step.from;
    }
    return cheapest->price;
  }

 private:
  // What the algorithm remembers of the text before a place.
  enum State { kAfterLeftward, kAfterArabic, kAfterLatin, kStates };
  struct Step {
    float price = std::numeric_limits<float>::infinity();
    int from = 0;  // where the step began; what stands there and further right has been read before
    int state = 0;
  };
  // First those with a character of the line's direction next to the place, then those with a run.
  using Steps = std::array<Step, 2 * kStates>;

  Steps& At(int place) { return best_[place - begin_]; }
  BidiClass Class(int index) const {
    return index < begin_ || index >= end_ ? BidiClass::WS : line_.classes[index];
  }

  // Runs neither begin nor end with a blank.
  bool IsBlank(int index) const { return IsSpaceChar(line_.shown[index]) && !IsRightward(Class(index)); }
  bool MayStartRun(int index) const {
    return !IsLeftward(Class(index)) && !IsBlank(index) && !IsRightward(Class(index - 1));
  }

  // The other one of its pair stands on the next line.
  bool IsLoneBracket(int index) const {
    return line_.partner[index] < 0 && GetCharClass(line_.shown[index]) == CharClass::OpenPunctuation;
  }

  static void Improve(Step& step, const Step& other) {
    if (other.price < step.price) step = other;
  }

  void TakeCharacter(int index) {
    const BidiClass kind = Class(index);
    if (IsRightward(kind)) return;
    for (int from = 0; from < 2 * kStates; ++from) {
      const float price = At(index + 1)[from].price + line_.oddness[index].leftward;
      int state = from % kStates;
      if (kind == BidiClass::AL) state = kAfterArabic;
      if (kind == BidiClass::R || line_.shown[index] == kTab) state = kAfterLeftward;
      Improve(At(index)[state], {price, index + 1, from});
    }
  }

  // Those that start at `begin`.
  void TakeRuns(int begin) {
    constexpr int kLongestRun = 400;  // unless it is one word
    constexpr int kLongestGap = 400;  // of marks, such as leader dots
    for (int before = 0; before < kStates; ++before) {
      // A mark that stands at the word on its left is not read before it.
      float price =
          kRun + line_.oddness[begin].leftward * static_cast<float>(begin > begin_ && !IsBlank(begin - 1));
      int state = before, unpaired = 0;
      std::optional<BidiClass> word;  // the last one: L, EN or AN
      int gap = begin;                // where the characters behind it begin
      bool has_brackets_first = false;
      bool is_marked = false;  // One pair of marks holds all of "(C9," behind "irreversible.".
      for (int end = begin + 1; end <= end_; ++end) {
        const int index = end - 1, partner = line_.partner[index];
        const BidiClass kind = Class(index);
        if (IsLeftward(kind) || line_.shown[index] == kTab) break;
        price += line_.oddness[index].rightward;
        if (IsRightward(kind)) {
          const BidiClass resolved = Resolve(kind, state);
          if (!word && state == kAfterLatin && resolved == BidiClass::L) {
            price += kMark;
            is_marked = true;
          }
          const bool is_bracketed = is_marked && !word && index == begin + 1 && IsLoneBracket(begin);
          if (gap < index && !is_bracketed) price += PriceOfGap(word, gap, index, resolved, state);
          word = resolved;
          gap = end;
          if (kind == BidiClass::L) state = kAfterLatin;
        }
        if (end - gap > kLongestGap) break;
        if (partner >= 0) unpaired += partner >= begin && partner < index ? -1 : 1;
        // Rule N0: a pair behind a Latin word belongs to it.
        if (partner > index) follows_latin_[index] = word == BidiClass::L;
        // "(TLS) Transport Layer Security"
        if (word && IsRightward(kind) && has_brackets_first)
          price += std::exchange(has_brackets_first, false) * kOddOrder;
        if (partner == begin && index > begin) has_brackets_first = true;
        if (word && partner >= begin && partner < index && follows_latin_[partner]) gap = end;

        if (!word || IsRightward(Class(end)) || IsBlank(index)) continue;
        float total = At(end)[before].price + price + kPartedPair * static_cast<float>(unpaired);
        // Brackets around the whole run mean the same on either side of it, and look alike.
        const bool is_enclosed = partner == begin && IsRightward(Class(begin + 1)) &&
                                 (gap == index || TerminatesNumber(gap, index, state));
        if (is_enclosed) {
          total -= kMark + kRun / 2;
        } else if (gap < end && !TerminatesNumber(gap, end, state)) {
          total += is_marked ? -kRun / 2 * static_cast<float>(IsLoneBracket(begin)) : kMark;
        }
        total += PriceOfNeighbours(begin, end, state);
        Improve(At(begin)[kStates + state], {total, end, before});
        if (end - begin > kLongestRun) break;
      }
    }
  }

  // Rules W2 and W7: numbers behind Arabic letters are Arabic, those behind Latin ones belong to these.
  static BidiClass Resolve(BidiClass kind, int state) {
    if (kind != BidiClass::EN) return kind;
    return state == kAfterArabic ? BidiClass::AN : state == kAfterLeftward ? BidiClass::EN : BidiClass::L;
  }

  // Rule W5: whether currency and percent signs belong to the number beside them.
  bool TerminatesNumber(int begin, int end, int state) const {
    return line_.signs_before[end] - line_.signs_before[begin] == end - begin &&
           (Class(begin - 1) == BidiClass::EN || Class(end) == BidiClass::EN) && state != kAfterArabic;
  }

  // Rules W4, N0 and N1: what stands between two words, or before the first, may not run with them.
  float PriceOfGap(std::optional<BidiClass> word, int begin, int end, BidiClass next, int state) const {
    float price = 0;
    if (word && begin + 1 == end && IsNumber(Class(end)) && EndsInUnit(line_.shown.substr(0, begin)))
      price += kOddOrder;
    if (word && IsArabicDigit(line_.shown[end]) != IsArabicDigit(line_.shown[begin - 1]) &&
        (Class(begin - 1) == BidiClass::L || Class(end) == BidiClass::L)) {
      price += kOddOrder;
    }
    if ((word == BidiClass::L && next == BidiClass::L) || TerminatesNumber(begin, end, state)) return price;
    const BidiClass separator = Class(begin);
    const bool separates =
        separator == BidiClass::CS || (separator == BidiClass::ES && next == BidiClass::EN);
    return word == next && end - begin == 1 && separates ? price : price + kMark;
  }

  // What touches a number and is not read with it, though the algorithm would.
  float PriceOfNeighbours(int begin, int end, int state) const {
    float price = 0;
    const auto is_torn = [&](int sign, int number) {
      return Class(sign) == BidiClass::ET && Class(number) == BidiClass::EN && state != kAfterArabic;
    };
    if (is_torn(end, begin)) price += kMark;
    if (is_torn(begin - 1, end - 1)) price += kMark;
    return price;
  }

  const Line& line_;
  const int begin_, end_;
  std::vector<Steps> best_;          // for each place
  std::vector<bool> follows_latin_;  // the brackets of the run at hand
};

struct Reading {
  Levels levels;
  float price = 0;
};

// Right-to-left words within a line that is read from the left.
Reading ReadRightward(const Line& line) {
  Reading reading{Levels(line.shown.size())};
  const auto parts = [&](int i) { return line.shown[i] == kTab || line.classes[i] == BidiClass::L; };
  int free = 0;  // what stands before has its level
  for (int begin = 0, next = 0; begin < line.size(); begin = next) {
    next = begin + 1;
    if (parts(begin)) free = next;
    if (!IsLeftward(line.classes[begin])) continue;
    int end = next;
    for (; next < line.size() && !parts(next); ++next) {
      if (IsLeftward(line.classes[next])) end = next + 1;
    }
    // A bracket that closes behind these words is read from the left too.
    for (int i = begin; i < end; ++i) {
      if (line.partner[i] < end) continue;
      next = i;
      end = i;
      while (!IsLeftward(line.classes[end - 1])) --end;
    }
    // Numbers on the left may follow the words, as in "2017 ,ןהכ דוד".
    int start = begin;
    float gain = 0;
    for (int i = begin - 1; i >= free; --i) {
      gain += line.oddness[i].rightward - line.oddness[i].leftward;
      const bool starts = IsNumber(line.classes[i]) || line.partner[i] > i;
      if (gain <= 0 || !starts || (i > free && !IsSpaceChar(line.shown[i - 1]))) continue;
      start = i;
      gain = 0;
    }
    reading.price += LeftwardPart(line, start, end).FindLevels(reading.levels);
    free = end;
  }
  for (int i = 0; i < line.size(); ++i)
    reading.price += reading.levels[i] == 0 ? line.oddness[i].rightward : 0;
  return reading;
}

Reading ReadLeftward(const Line& line) {
  Reading reading{Levels(line.shown.size())};
  reading.price = LeftwardPart(line, 0, line.size()).FindLevels(reading.levels);
  return reading;
}

float SumOddness(const Line& line, const Levels& levels) {
  float sum = 0;
  for (size_t i = 0; i < levels.size(); ++i)
    sum += levels[i] == 1 ? line.oddness[i].leftward : line.oddness[i].rightward;
  return sum;
}

// Rule L2: returns the runs of one level in the order in which they are read.
std::vector<BidiRun> OrderRuns(const Levels& levels) {
  std::vector<BidiRun> runs;
  const auto end_of = [&](size_t begin, auto belongs) {
    return static_cast<size_t>(std::find_if_not(levels.begin() + begin, levels.end(), belongs) -
                               levels.begin());
  };
  for (size_t begin = 0, end = 0; begin < levels.size(); begin = end) {
    const size_t first_run = runs.size();
    const bool is_rightward = levels[begin] == 0;
    end = end_of(begin, [&](uint8_t level) { return (level == 0) == is_rightward; });
    for (size_t run = begin, next = run; run < end; run = next) {
      next = std::min(end, end_of(run, [&](uint8_t level) { return level == levels[run]; }));
      runs.push_back({levels[run] == 1 ? BidiDirection::RightToLeft : BidiDirection::LeftToRight,
                      static_cast<int>(run), static_cast<int>(next - run)});
    }
    if (!is_rightward) std::reverse(runs.begin() + first_run, runs.end());
  }
  return runs;
}

}  // namespace

std::vector<BidiRun> FindReadingOrder(std::u32string_view shown, BidiDirection direction) {
  const Line line(shown);
  const auto has = [&](auto belongs) { return std::ranges::any_of(line.classes, belongs); };
  const bool has_latin = has([](BidiClass kind) { return kind == BidiClass::L; }),
             has_leftward = has(IsLeftward);
  // Latin lines are read as they stand, but for the cells of a table.
  const bool is_leftward =
      direction == BidiDirection::RightToLeft && (has_leftward || shown.find(kTab) != shown.npos);
  Reading reading = is_leftward ? ReadLeftward(line) : ReadRightward(line);
  // Some right-to-left lines are set as if they were Latin ones: their last full stop stands on the right.
  // And the other way round. Where there are words of both kinds, much else would change its place.
  const bool is_mixed = has_latin && has_leftward;
  const auto price_of = [&](const Reading& way) {
    return is_mixed ? way.price : SumOddness(line, way.levels);
  };
  const float price = price_of(reading), least_gain = is_mixed ? 2 * kMark : kSlightlyOdd;
  const bool may_turn = is_mixed ? is_leftward : has_leftward || direction == BidiDirection::RightToLeft;
  if (may_turn && price >= least_gain) {
    Reading other = is_leftward ? ReadRightward(line) : ReadLeftward(line);
    if (price_of(other) <= price - least_gain) reading = std::move(other);
  }
  return OrderRuns(reading.levels);
}

std::vector<bool> FindMirrored(std::u32string_view shown, const std::vector<BidiRun>& runs) {
  if (shown.empty()) return {};
  const std::vector<bool> named_as_meant = FindNamedAsMeant(shown);
  const std::vector<int> partner = FindPairs(shown, named_as_meant);
  std::vector<bool> mirrored(shown.size());
  for (const BidiRun& run : runs) {
    const int last = run.start + run.length - 1;
    if (run.direction == BidiDirection::RightToLeft) {
      for (int i = run.start; i <= last; ++i) mirrored[i] = !named_as_meant[i];
    } else if (run.length > 1 && partner[run.start] == last) {
      // Only one bracket around ")Latin words)" looks like its name.
      mirrored[run.start] = GetCharClass(shown[run.start]) == CharClass::ClosePunctuation;
      mirrored[last] = GetCharClass(shown[last]) == CharClass::OpenPunctuation;
    }
  }
  return mirrored;
}

}  // namespace base
