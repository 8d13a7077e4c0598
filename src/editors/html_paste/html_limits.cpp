/*
 * Estimates in one pass over the source, without building a tree, how deep HTML nests and how much
 * a parser would have to repeat. IsParsable goes from tag to tag in a lower-case copy, sorts the
 * names by the tables below and reports start and end tags to OpenElements. That class keeps a
 * stack of open names and a list of formatting tags that still wait for their end. Its counts are
 * compared with the limits after each tag, so the scan stops as soon as one is exceeded. The stack
 * and the list hold views into the copy, which has to outlive them.
 */
#include "editors/html_paste/html_limits.h"

#include <algorithm>
#include <string>
#include <vector>

#include "base/ascii.h"

namespace editors {
namespace {

constexpr size_t kMaxElements = 500'000;  // a few hundred bytes each
constexpr size_t kMaxOpen = 512;
// Summed over the whole source: how many formatting elements may be opened again in total.
constexpr size_t kMaxRepeated = 500'000;

template <size_t kCount>
bool IsOneOf(const std::string_view (&names)[kCount], std::string_view name) {
  // The search is binary, so the tables have to be sorted.
  return std::ranges::binary_search(names, name);
}

constexpr std::string_view kVoid[] = {"area",  "base", "br",   "col",   "embed",  "hr",    "img",
                                      "input", "link", "meta", "param", "source", "track", "wbr"};
// These end by themselves.
constexpr std::string_view kNeedNoEnd[] = {"body", "colgroup", "dd", "dt",    "head", "html",  "li", "option",
                                           "p",    "tbody",    "td", "tfoot", "th",   "thead", "tr"};
// They are opened again wherever text follows, until their own end tag comes.
constexpr std::string_view kFormatting[] = {"a",    "b", "big",   "code",   "em",     "font", "i",
                                            "nobr", "s", "small", "strike", "strong", "tt",   "u"};
// An end tag for something outside of these has no effect within them.
constexpr std::string_view kBarriers[] = {"applet", "button", "marquee", "math",    "object",
                                          "select", "svg",    "table",   "template"};
constexpr std::string_view kRawText[] = {"iframe", "noembed",  "noframes", "script",
                                         "style",  "textarea", "title",    "xmp"};
// A name put in the wrong place stops the build; otherwise IsOneOf could miss it without notice.
static_assert(std::ranges::is_sorted(kVoid) && std::ranges::is_sorted(kNeedNoEnd) &&
              std::ranges::is_sorted(kFormatting) && std::ranges::is_sorted(kBarriers) &&
              std::ranges::is_sorted(kRawText));

class OpenElements {
 public:
  void Open(std::string_view name, std::string_view tag) {
    stack_.push_back(name);
    if (!IsOneOf(kFormatting, name)) return;
    ++formatting_;
    constexpr int kMaxAlike = 3;  // that the parser keeps
    // Tags count as alike if their whole text is equal, attributes included. A fourth equal one
    // goes onto the stack but not into this list.
    if (std::ranges::count(unended_, tag) < kMaxAlike) unended_.push_back(tag);
  }

  void Close(std::string_view name) {
    const bool is_formatting = IsOneOf(kFormatting, name);
    if (is_formatting) {
      // Looks for the latest tag of this name. The character after the name must not be a letter,
      // so "b" finds "b class=x" but not "big".
      const auto tag = std::find_if(unended_.rbegin(), unended_.rend(), [&](std::string_view open) {
        return open.starts_with(name) &&
               (open.size() == name.size() || !base::IsAsciiLetter(open[name.size()]));
      });
      // The base of a reverse iterator is one element further on, so it is advanced first to erase
      // the tag that was found.
      if (tag != unended_.rend()) unended_.erase(std::next(tag).base());
    }
    for (auto element = stack_.end(); element != stack_.begin();) {
      --element;
      if (*element == name) {
        // A formatting end tag removes just its own element, any other one also what was opened
        // within it. From div, b, i an end of b leaves div, i. An end of div empties the stack,
        // but b and i stay in `unended_` and linger.
        const auto end = is_formatting ? element + 1 : stack_.end();
        formatting_ -= static_cast<size_t>(
            std::count_if(element, end, [](std::string_view gone) { return IsOneOf(kFormatting, gone); }));
        stack_.erase(element, end);
        return;
      }
      // Tested after the name, so that a table can still be closed by its own end tag. An end tag
      // without a match leaves the stack as it is.
      if (IsOneOf(kBarriers, *element)) return;
    }
  }

  size_t CountOpen() const { return stack_.size(); }
  size_t CountUnended() const { return unended_.size(); }
  // Those that are not open now, and come back with the next text.
  size_t CountLingering() const { return unended_.size() - std::min(unended_.size(), formatting_); }

 private:
  std::vector<std::string_view> stack_;    // names
  std::vector<std::string_view> unended_;  // whole tags
  // Can be greater than the size of `unended_`, because of the limit on equal tags; CountLingering
  // then gives 0 instead of wrapping around.
  size_t formatting_ = 0;                  // on the stack
};

}  // namespace

bool IsParsable(std::string_view source) {
  std::string html(source);
  std::ranges::transform(html, html.begin(), [](char c) { return base::ToAsciiLower(c); });
  const std::string_view text = html;
  OpenElements open;
  size_t elements = 0, repeated = 0;
  for (size_t at = 0; (at = text.find('<', at)) != text.npos;) {
    ++at;
    if (text.substr(at).starts_with("!--")) {
      // A comment without an end takes the rest of the source.
      at = std::min(text.find("-->", at), text.size());
      continue;
    }
    const bool is_end = at < text.size() && text[at] == '/';
    at += is_end;
    // A "<" without a letter after it is plain text or a declaration and opens nothing.
    if (at >= text.size() || !base::IsAsciiLetter(static_cast<unsigned char>(text[at]))) continue;
    const std::string_view name = text.substr(at, text.find_first_of(" \t\r\n\f/>", at) - at);
    size_t end = at + name.size();
    for (; end < text.size() && text[end] != '>'; ++end) {
      const char c = text[end];  // quoted values may hold a ">"
      // A quote counts only directly after "=". In title="a>b" the first ">" is skipped; a quote
      // that is never closed runs to the last character.
      if ((c == '"' || c == '\'') && text[end - 1] == '=')
        end = std::min(text.find(c, end + 1), text.size() - 1);
    }
    const std::string_view tag = text.substr(at, end - at);
    at = end;
    if (!is_end && ++elements > kMaxElements) return false;
    if (IsOneOf(kVoid, name)) continue;
    const bool ends_itself = IsOneOf(kNeedNoEnd, name);
    // Tags that end by themselves are charged with all unended formatting, the others with what
    // lingers. With 100 unended tags each <p> or </p> adds 100, so the 5001st exceeds the limit of
    // 500,000.
    repeated += ends_itself ? open.CountUnended() : open.CountLingering();
    if (repeated > kMaxRepeated) return false;
    if (ends_itself) continue;
    if (is_end) {
      open.Close(name);
    } else if (IsOneOf(kRawText, name)) {
      // Goes on at the end tag, or at the end of the source if there is none. These names are
      // never put on the stack, so Close finds nothing to remove for them.
      at = std::min(text.find("</" + std::string(name), at), text.size());  // there are no tags in it
    } else {
      open.Open(name, tag);
      // Lingering elements count towards the depth because the next text opens them again inside
      // the current one.
      if (open.CountOpen() + open.CountLingering() > kMaxOpen) return false;
    }
  }
  return true;
}

}  // namespace editors
