#pragma once

// How a section falls into lines: for setting them, and for trying a font size.

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/row_text.h"
#include "pdf/edit/text/typesetting.h"

// Remembers the last place at which a line could end.
struct CTypeset::Breaker {
  int line_begin = 0;
  float pen = 0;
  float hanging = 0;             // the width of the blanks behind the pen that hang over
  float text_end = 0;            // the pen behind the last character that is no blank
  bool opened = false;           // behind an opening bracket no line ends
  bool breaks_anywhere = false;  // the font lacks a character, so nobody knows the words
  int opportunity = 0;           // up to the line's begin: none
  float text_end_there = 0;

  void StartLine(int begin, float start) {
    line_begin = opportunity = begin;
    pen = text_end = start;
    hanging = 0;
    opened = false;
  }

  // "84,00 €" stays together. In "3 €5" the sign belongs to the next amount.
  static bool IsCurrencyOfAmount(const CSection& section, int index) {
    return GetCharClass(section.CodePointAt(index)) == base::CharClass::CurrencySymbol &&
           section.CodePointAt(index - 1) == u' ' && base::IsAsciiDigit(section.CodePointAt(index - 2)) &&
           !base::IsAsciiDigit(section.CodePointAt(index + 1));
  }

  // What `stays` with the words before it takes the last of them along to the next line.
  void Look(const CSection& section, int index, bool stays) {
    const char32_t current = section.CodePointAt(index);
    if (opened) {
      opened = current == u' ' || current == u'\u3000' || IsOpeningPunctuation(current);
      return;
    }
    opened = IsOpeningPunctuation(current);
    const int before = section.IsSecondHalf(index - 1) ? index - 2 : index - 1;
    if (section.IsLineEndHyphen(before)) return;
    const bool is_word_start = index > 0 && section.words[index].may_start_line &&
                               CanBreakBetween(section.CodePointAt(before), current) &&
                               !IsCurrencyOfAmount(section, index);
    if (stays && opportunity > line_begin) return;
    if (breaks_anywhere || is_word_start) {
      opportunity = index;
      text_end_there = text_end;
    }
  }

  // The hyphen is only there if the line ends behind it.
  void PassHyphen(int index, float end_with_hyphen) {
    opportunity = index + 1;
    text_end_there = end_with_hyphen;
  }
};

template <class Rules>
int CTypeset::BreakLines(const Rules& rules, int line) const {
  const int first = column_ ? column_->begin : 0;
  const int count = column_ ? column_->end : section_.WordCount(), amount = column_ ? count : FindAmount();
  Breaker breaker;
  breaker.StartLine(first, rules.StartOf(line));
  float room = LineRoom(), widest_word = 0;
  const bool wraps = text_.auto_return_ && room > 0;
  const auto start_line = [&](int begin) {
    breaker.StartLine(begin, rules.StartOf(line));
    room = std::max(LineRoom(), widest_word);
  };
  for (int i = first; i < count;) {
    if (const int end = i == breaker.line_begin ? rules.EndOfPageLine(i, breaker.pen) : 0; end > 0) {
      rules.Finish(line++, i, end - 1, breaker.pen + section_.words[i].props->on_page.line_width,
                   end == count);
      i = breaker.line_begin = end;
      if (i < count) start_line(i);
      continue;
    }
    if (section_.words[i].HasNoOwnGlyph() || section_.IsSecondHalf(i)) {
      ++i;
      continue;
    }
    const float end = breaker.pen + breaker.hanging + rules.WidthOf(i);
    if (section_.IsLineEndHyphen(i)) {
      if (wraps && i > breaker.line_begin && !rules.IsTooWide(end, room)) breaker.PassHyphen(i, end);
      ++i;
      continue;
    }
    if (wraps) {
      breaker.Look(section_, i, /*stays=*/i >= amount && breaker.line_begin < amount);
      breaker.breaks_anywhere = breaker.breaks_anywhere || IsCharMissing(i);
    }
    const bool fits = !wraps || !rules.IsTooWide(end, room);
    const bool runs_on = breaker.opportunity <= breaker.line_begin && end <= text_.word_room_;
    // A blank at the end of a full line hangs over it instead of starting the next.
    if (fits || runs_on || (section_.words[i].character == u' ' && i > breaker.line_begin)) {
      if (fits || runs_on) breaker.pen = end;
      breaker.hanging = end - breaker.pen;
      if (section_.words[i].character != u' ') breaker.text_end = end;
      ++i;
      continue;
    }

    int next = i;
    float width = breaker.text_end;  // blanks at the end of a wrapped line hang over
    if (breaker.opportunity > breaker.line_begin) {
      next = breaker.opportunity;
      width = breaker.text_end_there;
    } else if (i == breaker.line_begin) {
      // Even a single word is too wide. It stays alone, and the lines below may be as wide.
      next = i + (section_.IsSecondHalf(i + 1) ? 2 : 1);
      width = end;
      widest_word = end;
    }
    rules.Finish(line++, breaker.line_begin, next - 1, width, /*is_last=*/false);
    i = next;
    if (i < count)
      start_line(i);
    else
      breaker.line_begin = count;
  }
  if (breaker.line_begin < count)
    rules.Finish(line++, breaker.line_begin, count - 1, BlanksHangOver(true) ? breaker.text_end : breaker.pen,
                 /*is_last=*/true);
  return line;
}
