// How text looks that people type into rich text without choosing a look.

#include "pdf/edit/edit.h"
#include "pdf/edit/word_properties.h"

namespace {

// What stands there with a font that lacks some characters is typed on in the font that was asked for.
CJXQPVT_WordProps InRequestedFont(const CJXQPVT_WordProps& word) {
  CJXQPVT_WordProps look = pdf::LookOf(word);
  if (look.requested_font_index >= 0) look.font_index = look.requested_font_index;
  return look;
}

}  // namespace

std::optional<CJXQPVT_WordProps> CJXQ_Edit::LookForTyping(const Place& place) {
  if (!typing_look_ || !IsRichText()) return std::nullopt;
  if (removed_look_ && removed_look_->place == place) return InRequestedFont(removed_look_->look);
  auto it = text_.GetIterator();
  it.SetAt(text_.AdjustLineHeader(place, /*prefer_previous=*/true));
  std::optional<CJXQPVT_Word> neighbour = it.GetWord();
  if (!neighbour && it.NextWord() && it.GetAt().section == place.section) neighbour = it.GetWord();
  it.SetAt({place.section, 0, -1});
  while (!neighbour && it.PrevWord()) neighbour = it.GetWord();  // in the paragraphs above
  if (!neighbour) return InRequestedFont(*typing_look_);
  if (auto_fit_ && text_.GetFontSize() > 0) neighbour->props.font_size *= largest_fit_ / text_.GetFontSize();
  return InRequestedFont(neighbour->props);
}
