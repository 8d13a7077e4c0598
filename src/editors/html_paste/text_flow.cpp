/*
 * Collects text into runs while folding blanks and line ends as HTML does. What separates text is
 * not written at once: EndLine, BreakLine and Blank only change the state, and Put writes what is
 * due before the next words. Line ends and folded blanks after the last text therefore do not
 * show.
 */
#include "editors/html_paste/text_flow.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "base/wide_string.h"

namespace editors {
namespace {

constexpr std::string_view kBlanks = " \t\r\n\f";

bool IsBlank(char c) { return kBlanks.find(c) != kBlanks.npos; }

}  // namespace

void TextFlow::DropBlank() {
  blank_of_last_run_ = false;
  blank_.reset();
}

void TextFlow::EndLine() {
  // Only an open line is ended, so several elements that end together give one break, while
  // BreakLine counts each time.
  if (line_is_open_) ++breaks_;
  line_is_open_ = false;
  paragraph_begins_ = true;
  DropBlank();
}

void TextFlow::BreakLine() {
  ++breaks_;
  line_is_open_ = false;
  DropBlank();
}

void TextFlow::Blank(const ElementStyle& style) {
  if (!line_is_open_ || HasBlank()) return;
  blank_ = style.run;
  blank_->text = u" ";
}

void TextFlow::Put(const HtmlRun& style, std::string_view utf8) {
  // The order matters: line ends and indent, then the marker, then a waiting blank, then the text.
  std::u16string lead(breaks_, u'\n');
  breaks_ = 0;
  if (std::exchange(paragraph_begins_, false)) lead.append(static_cast<size_t>(indent_), u' ');
  if (!lead.empty()) {
    runs_.push_back(style);
    runs_.back().is_label = false;
    runs_.back().text = std::move(lead);
  }
  if (!marker_.empty()) {
    runs_.push_back(style);
    runs_.back().is_label = true;
    runs_.back().text = std::exchange(marker_, {});
  }
  if (blank_) runs_.push_back(*blank_);
  // For "a " followed by "b" in another element, "a" was put without its blank, which joins that
  // run only now. Had the line ended, DropBlank would have forgotten it.
  if (blank_of_last_run_ && !runs_.empty()) runs_.back().text += u' ';
  DropBlank();
  line_is_open_ = true;
  runs_.push_back(style);
  std::u16string text = CJXQ_WideString::FromUTF8(utf8);
  // No-break spaces become plain ones only here, after the folding, so that none of them is folded
  // away.
  std::ranges::replace(text, u'\u00A0', u' ');
  runs_.back().text = ApplyTextTransform(std::move(text), style.text_transform);
}

void TextFlow::Text(const ElementStyle& style, std::string_view utf8) {
  if (style.blanks == Blanks::Keep) return TextWithBlanks(style, utf8);
  if (style.blanks == Blanks::Layout) {
    while (!utf8.empty()) {
      const size_t end = std::min(utf8.find('\n'), utf8.size());
      TextWithBlanks(style, utf8.substr(0, end));
      // A "\r" before the line end leaves only a waiting blank, which BreakLine drops.
      if (end < utf8.size()) BreakLine();
      utf8.remove_prefix(std::min(end + 1, utf8.size()));
    }
    return;
  }
  std::string words;
  bool blank = false;
  for (const char c : utf8) {
    if (IsBlank(c)) {
      blank = true;
      continue;
    }
    if (std::exchange(blank, false)) {
      // A blank before the first word counts only if the line is open and no blank is waiting, as
      // Put would otherwise write two.
      if (!words.empty() || (line_is_open_ && !HasBlank())) words += ' ';
    }
    words += c;
  }
  if (!words.empty()) Put(style.run, words);
  if (blank && !words.empty()) {
    blank_of_last_run_ = true;
  } else if (blank) {
    Blank(style);
  }
}

// Ends of lines within it are only those of the source.
void TextFlow::TextWithBlanks(const ElementStyle& style, std::string_view utf8) {
  std::string words;
  bool line_end = false;
  for (const char c : utf8) {
    if (c == '\r' || c == '\n') {
      line_end = true;
      continue;
    }
    // Several line ends in a row make one blank: "a\r\n\nb" becomes "a b".
    if (std::exchange(line_end, false) && (!words.empty() || (line_is_open_ && !HasBlank()))) words += ' ';
    words += c == '\t' ? ' ' : c;
  }
  if (!words.empty()) Put(style.run, words);
  if (line_end) Blank(style);
}

}  // namespace editors
