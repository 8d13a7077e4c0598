#pragma once

// Small machines that are fed a line item by item and answer after each whether they know enough:
//
//   for (const char32_t c : line) {
//     if (const int answer = recognizer.FeedChar(c); answer != recognizer.kMore) return answer;
//   }
//   return recognizer.Finish();
//
// Each serves for one line. Those for list labels are in list_recognizers.h.

#include <cstdint>
#include <optional>
#include <string>

#include "layout/elements/fwd.h"

namespace layout {

// For CJXQDFLR_FontUtils::CreateTextRecognizer.
enum class RecognizerKind : uint8_t { kWordBreak, kPageNumber, kList, kListLabel, kListBullet, kDialogue };

class CJXQDFLR_TextRecognizer {
 public:
  // Any other answer names what has been recognised.
  static constexpr int kRejected = 0, kMore = 1;

  virtual ~CJXQDFLR_TextRecognizer() = default;

  int FeedChar(char32_t c) { return settled_ ? *settled_ : Read(c); }
  // Takes something in the line that is no text.
  virtual int FeedElement(const IJXQDFLR_Element&) { return Reject(); }
  // The line has ended.
  virtual int Finish() { return Reject(); }

 protected:
  // Gives `answer` now, and `afterwards` to every character that is still fed.
  int Settle(int answer, int afterwards) {
    settled_ = afterwards;
    return answer;
  }
  int Settle(int answer) { return Settle(answer, answer); }
  int Reject() { return Settle(kRejected); }
  bool IsSettled() const { return settled_.has_value(); }

  template <class State>
  static int Enter(State& state, State next, int answer = kMore) {
    state = next;
    return answer;
  }

 private:
  virtual int Read(char32_t c) = 0;

  std::optional<int> settled_;
};

// Finds the end of the first word. One of up to three letters keeps what follows it: "Fig 1." is one word.
class CJXQDFLR_TxtRcgr_Wordbreak final : public CJXQDFLR_TextRecognizer {
 public:
  static constexpr int kWordEnded = 2;  // before this item

  int FeedElement(const IJXQDFLR_Element&) override { return kWordEnded; }
  int Finish() override { return Enter(state_, State::kStart, kWordEnded); }

 private:
  enum class State : uint8_t {
    kStart,
    kWord,
    kOneLetter,
    kTwoLetters,
    kThreeLetters,
    kAfterShortWord,
    kAfterWordAndMark,
    kAddress,  // which is not divided, not even behind its hyphens
    kAfterHyphen,
    kIdeograph,
    kAfterPunctuation,
    kAfterClosingQuote,
    kAfterCornerBracket,
    kAfterDash,
    kAfterDashAndSpace,
    kNumber,
    kAfterNumberAndDot,
    kAfterBullet,
    kAfterPictograph,
  };

  int Read(char32_t c) override;
  int ReadOpening(char32_t c);
  int ReadInWord(char32_t c);

  State state_ = State::kStart;
};

// Is fed a line of a table of contents from its end, and says what stands before the page number.
class CJXQDFLR_TxtRcgr_TOC_PageNumber final : public CJXQDFLR_TextRecognizer {
 public:
  enum Answer {
    kAfterLeader = 2,
    kAfterWord = 3,      // or after a long dash or a gap; also any Roman page number
    kAfterCapitals = 4,  // "P.12", or capitals that end like a month
    kAfterLongWord = 5,  // capitals that end in a whole month; the month alone makes it a date
    kBracketed = 6,      // "(12)"
    kAfterHyphen = 7,    // "3-12", "- 12 -"
    kAfterSlash = 8,
  };

  int FeedElement(const IJXQDFLR_Element&) override;  // it may be a drawn leader
  int FeedGap();
  int FeedWideGap();  // of twice the size of the text, or more

 private:
  enum class State : uint8_t {
    kStart,
    kClosingBracket,
    kNumberInBrackets,
    kNumber,
    kSpaceBeforeNumber,
    kMonth,
    kOneDot,
    kTwoDots,
    kRomanNumber,
    kClosingHyphen,
    kNumberInHyphens,
  };

  int Read(char32_t c) override;
  int ReadLast(char32_t c);
  int ReadInNumber(char32_t c);
  int ReadInLeader(char32_t c);
  int ReadInMonth(char32_t c);
  std::optional<int> ReadDots(char32_t c, int known_dots);
  bool IsIn(State state) const { return !IsSettled() && state_ == state; }

  State state_ = State::kStart;
  std::u32string month_ending_;
};

// Finds the "Name:" that opens a line of a dialogue.
class CJXQDFLR_TxtRcgr_Dialogue final : public CJXQDFLR_TextRecognizer {
 public:
  static constexpr int kSpeechBegins = 2;

  int FeedElement(const IJXQDFLR_Element&) override { return kMore; }

 private:
  enum class State : uint8_t { kStart, kName, kAfterColon };

  int Read(char32_t c) override;

  State state_ = State::kStart;
};

}  // namespace layout
