/*
 * Gives the hyphen of a word broken at the end of a line an element of its own, of type kHyphen.
 * Process first checks that another line follows, that this one ends in a letter and a hyphen,
 * that the next can go on with a letter, and that no web address ends here. Only then does it
 * change the run and the line's children.
 */
#include "layout/textrun/runs/hyphen_organizer.h"

#include <ranges>

#include "base/text/unicode_classes.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/links/web_addresses.h"

namespace layout {
namespace {

bool IsOfHyphenatedScript(char32_t c) {
  const base::Script script = GetUnicodeScript(c);
  return script == base::Script::Latin || script == base::Script::Cyrillic;
}

bool LineEndsWithHyphen(const CJXQDFLR_StructureElement& line) {
  CJXQ_WideString end;
  // Reads from the back until five characters are there or a graphic stands in the way; the tests
  // need no more than four characters and the hyphen.
  for (const CJXQDFLR_ContentElement* element : CollectChildContentElementsFrom(line) | std::views::reverse) {
    if (!element->IsText() || end.size() >= 5) break;
    end.insert(0, element->GetText());
  }
  if (end.size() < 2 || end.back() != '-' || !IsOfHyphenatedScript(end[end.size() - 2])) return false;
  // "xxxx-" is no word.
  if (end.size() < 5) return true;
  // The four characters before the hyphen: "word-" passes, "oooo-" does not.
  const std::u16string_view letters = std::u16string_view(end).substr(end.size() - 5, 4);
  return letters.find_first_not_of(letters[0]) != std::u16string_view::npos;
}

bool MayGoOnIn(const CJXQDFLR_StructureElement& next) {
  const ElementList content = CollectChildContentElementsFrom(next);
  const CJXQDFLR_TextElement* text = content.empty() ? nullptr : AsTextElement(content.front());
  if (!text) return false;
  const CJXQDFLR_IntRange range = text->GetCharIntRange();
  for (int i = range.begin; i < range.end; ++i) {
    // The first character whose code is not -1 decides. If there is none, the word may go on.
    if (text->GetCharCode(i) != -1) return IsOfHyphenatedScript(text->GetCharCodePoint(i));
  }
  return true;
}

// There the hyphen is part of the address.
bool EndsWithAddress(const LineEdit& line) {
  ElementList text;
  for (const CJXQDFLR_StructureElement* run : line.children) {
    // An address is not followed across other kinds of run, so the text starts anew with such a
    // run.
    if (run->GetContentsKind() != ContentsKind::kTextRun) text.clear();
    text.insert(text.end(), Content(*run).begin(), Content(*run).end());
  }
  const auto addresses = FindWebAddresses(text, TextDirection(line.element));
  return addresses && !addresses->empty() && addresses->back().end == std::ssize(TextOf(text));
}

}  // namespace

void CJXQDFLR_TextRun_HyphenOrganizer::Process(LineEdit& line) {
  if (!line.next || !line.next->Is(StructureType::kLine) || line.children.empty()) return;
  CJXQDFLR_StructureElement& run = *line.children.back();
  if (run.GetContentsKind() != ContentsKind::kTextRun || Content(run).empty() ||
      !LineEndsWithHyphen(line.AsItWas()) || !MayGoOnIn(*line.next) || EndsWithAddress(line)) {
    return;
  }
  ElementList content(Content(run).begin(), Content(run).end());
  CJXQDFLR_TextElement* text = AsTextElement(content.back());
  if (!text) return;
  // "exam-" in one element is split before its last character. A "-" that is all the run holds
  // turns the run itself into the hyphen. A "-" behind other elements is already apart and only
  // has to be moved.
  if (text->GetCharCount() > 1) {
    content.push_back(&text->SplitOffTail(text->GetLastCharIndex()));
  } else if (content.size() == 1) {
    run.SetType(StructureType::kHyphen);
    return;
  }
  CJXQDFLR_ContentElement* hyphen = content.back();
  // The hyphen leaves the run before it goes into the new leaf, so that it does not stand in both.
  content.pop_back();
  StoreChildren(run, std::move(content));
  line.children.push_back(&NewLeaf(line.context(), StructureType::kHyphen, {hyphen}, ContentsKind::kTextRun,
                                   run.GetOrientation()));
}

}  // namespace layout
