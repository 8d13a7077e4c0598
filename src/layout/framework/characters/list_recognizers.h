#pragma once

// Text recognisers for the label or the bullet that opens a list item. A label with nothing behind it is
// none.

#include "layout/framework/characters/text_recognizers.h"
#include "layout/framework/fwd.h"
#include "pdf/font/fonts/fwd.h"

namespace layout {

// Holds also for a code that has no text.
constexpr bool IsPrivateUseCodePoint(char32_t c) {
  return (c >= 0xE000 && c <= 0xF8FF) || (c >= 0xF0000 && c <= 0x10FFFF);
}

// What the two recognisers of numbers share.
class NumberedLabelRecognizer : public CJXQDFLR_TextRecognizer {
 public:
  int previous_value = -1;  // if there is one, most forms must give the next number
  int result_value = -1;    // the number of the recognised label, for most forms

 protected:
  bool IsInSequence() const { return previous_value < 0 || previous_value == value_ - 1; }
  int Accept(int answer, int afterwards);
  int Accept(int answer) { return Accept(answer, answer); }
  // Rejects unless `fits` and the number is the next one.
  int AcceptNext(bool fits, int answer, int afterwards);
  int AcceptNext(bool fits, int answer) { return AcceptNext(fits, answer, answer); }
  // Takes the digit, if it is one, as the next of the number.
  bool ReadDigit(char32_t c);

  int value_ = 0;
};

// Western labels and bullets. For a bullet the answer is negative, and the same for bullets of one sort.
class CJXQDFLR_TxtRcgr_List final : public NumberedLabelRecognizer {
 public:
  enum Answer {
    kNumberDot = 3,      // "1. "
    kNumberBracket = 4,  // "1) "
    kNumberWord = 5,     // "1 a"
    kNumberDash = 6,     // "1 - "
    kCircledNumber = 7,
    kBracketed = 8,       // "(1)"
    kLetterDot = 9,       // "a. "
    kLetterBracket = 16,  // "a) "
  };

  const CJXQPDF_Font* font = nullptr;  // of the characters that are being fed

 private:
  enum class State : uint8_t {
    kStart,
    kBullet,
    kNumber,
    kNumberAndSpace,
    kLetter,
    kOpeningBracket,
    kNumberInBrackets,
    kCircled,
    kNeedsSpace,
  };

  int Read(char32_t c) override;
  int ReadFirst(char32_t c);
  int AwaitSpace(Answer answer);

  State state_ = State::kStart;
  Answer awaited_{};
};

// Labels in digits, letters, Roman and Chinese numerals.
class CJXQDFLR_TxtRcgr_ListLbl final : public NumberedLabelRecognizer {
 public:
  enum Answer {
    kNumberDot = 0x101,      // "1. ", "1, ", "1: ", "iv. "
    kNumberWord = 0x102,     // "1 a", "1.2 a"
    kNumberDash = 0x103,     // "1 - "
    kBracketed = 0x104,      // "(1)", "【1】"
    kNumberBracket = 0x105,  // "1) ", "iv) "
    kCircledNumber = 0x106,
    kNumberComma = 0x107,    // "1、"
    kOrdinal = 0x110,        // "第1步"
    kChineseNumber = 0x117,  // "一、"
    kLetterDot = 0x301,      // "a. ", and "iv.A"
    kLetterBracket = 0x305,  // "a) "
  };

  // A drawn circled number is a label, and a plain number may be followed by a picture.
  int FeedElement(const IJXQDFLR_Element& element) override;

 private:
  enum class State : uint8_t {
    kStart,
    kNumber,
    kNumberAndDot,
    kNumberAndBracket,
    kNumberAndSpace,
    kNumberAndDash,
    kNumberAndColon,
    kNeedsIdeograph,
    kLetter,
    kLetterAndDot,
    kLetterAndHyphen,
    kLetterAndBracket,
    kOpeningBracket,
    kNumberInBrackets,
    kCircled,
    kAfterOrdinalPrefix,
    kOrdinalNumber,
    kChinese,
    kRoman,
    kRomanAndDot,
    kRomanAndSpace,
    kRomanAndBracket,
  };

  int Read(char32_t c) override;
  int ReadFirst(char32_t c);
  int ReadInNumber(char32_t c);
  int ReadAfterNumberAndSpace(char32_t c);
  int ReadAfterNumberAndColon(char32_t c);
  int ReadAfterLetter(char32_t c);
  int ReadInBrackets(char32_t c);
  int ReadInRoman(char32_t c);

  State state_ = State::kStart;
};

// Bullets. The answer is kBullet plus the character behind the bullet.
class CJXQDFLR_TxtRcgr_ListBullet final : public CJXQDFLR_TextRecognizer {
 public:
  static constexpr int kBullet = 0x4000;

  explicit CJXQDFLR_TxtRcgr_ListBullet(CJXQDFLR_FontUtils& fonts) : fonts_(fonts) {}

  int FeedElement(const IJXQDFLR_Element& element) override;  // it may be a drawn bullet

  const CJXQPDF_Font* font = nullptr;  // of the characters that are being fed

 private:
  enum class State : uint8_t { kStart, kAfterBullet, kAfterLetterO, kAfterPlus, kRecognised };

  int Read(char32_t c) override;
  int ReadFirst(char32_t c);

  CJXQDFLR_FontUtils& fonts_;
  State state_ = State::kStart;
};

}  // namespace layout
