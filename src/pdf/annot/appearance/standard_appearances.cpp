/*
 * Gives annotations the look that their entries describe, in one of two ways. Storing works on the
 * annotation itself: a table picks the builder by subtype, and the result goes into the
 * annotation's own stream. Showing works on a copy and keeps the result beside the annotation as
 * its unstored appearance, so the document's entries stay as they are. Both ways share the table
 * and its builders, which may adjust entries such as "Rect" while they build. Stamps that look
 * alike borrow from each other, and fields are left to the form code, except for check boxes that
 * ask for a certain mark.
 */
#include "pdf/annot/appearance/standard_appearances.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/limits.h"
#include "base/utf8.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/annot/free_text/free_text_appearance.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/field_font_map.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/interactive_form.h"

using pdf::Appearance;
using pdf::AppearanceMode;
using pdf::MaybeAppearance;

namespace {

// A reply belongs to the note that it replies to, and shows in its window.
bool IsNoReply(const CJXQPDF_Annot& annot) { return !AnnotGetInReplyTo(annot); }
bool IsImage(const CJXQPDF_Annot& annot) { return AnnotGetIntent(annot) == "Image"; }
bool IsDimensionLine(const CJXQPDF_Annot& annot) { return AnnotGetIntent(annot) == "LineDimension"; }

struct Generator {
  std::string_view subtype;
  // May change the annotation it is given, and returns nothing where there is nothing to draw.
  MaybeAppearance (*build)(CJXQPDF_Annot&);
  bool (*is_for)(const CJXQPDF_Annot&) = nullptr;  // null: for all of the subtype
  AppearanceMode mode = AppearanceMode::Normal;
};

// The first that fits makes the appearance.
constexpr Generator kGenerators[] = {
    {"Highlight", AnnotBuildHighlightAppearance},
    {"Text", AnnotBuildNoteAppearance, IsNoReply},
    {"StrikeOut", AnnotBuildStrikeOutAppearance},
    {"Squiggly", AnnotBuildSquigglyAppearance},
    {"Caret", AnnotBuildCaretAppearance},
    {"Underline", AnnotBuildUnderlineAppearance},
    {"Screen", AnnotBuildImageAppearance, IsImage},
    {"Line", AnnotBuildDimensionLineAppearance, IsDimensionLine},
    {"Line", AnnotBuildLineAppearance},
    {"Circle", AnnotBuildCircleAppearance},
    {"Square", AnnotBuildSquareAppearance},
    {"PolyLine", AnnotBuildPolyLineAppearance},
    {"Polygon", AnnotBuildPolygonAppearance},
    {"Ink", AnnotBuildImageAppearance, AnnotIsInkML},
    {"Ink", AnnotBuildInkAppearance},
    {"FileAttachment", AnnotBuildFileAttachmentAppearance},
    {"Stamp", AnnotBuildStampAppearance},
    {"Widget", AnnotBuildCheckBoxAppearance, AnnotIsCheckBoxWidget, AppearanceMode::Checked},
};

// The order of the table decides: dimension lines and ink drawn as an image stand before the
// general entry of their subtype. A reply gets null, since "Text" has no second entry. The pointer
// leads into the constant table and stays valid.
const Generator* FindGenerator(const CJXQPDF_Annot& annot) {
  const std::string_view subtype = annot.GetDict().GetConstStringFor("Subtype");
  for (const Generator& generator : kGenerators) {
    if (generator.subtype == subtype && (!generator.is_for || generator.is_for(annot))) return &generator;
  }
  return nullptr;
}

// ---- Stored ----

void StoreAppearance(CJXQPDF_Annot& annot, AppearanceMode mode, const Appearance& appearance) {
  // The stream is made the annotation's own before it is written, so that another annotation using
  // the same one keeps its look.
  CJXQPDF_Stream* const stream = AnnotOwnAppearanceStream(annot, mode);
  // Values are cloned because one appearance can be stored twice, as notes do for Normal and Down.
  // Entries that the new form does not name are not touched here.
  for (const auto& [key, value] : *appearance.form) stream->GetDict()->SetFor(key, value->Clone());
  AnnotSetAppearanceStream(annot, mode, appearance.content.text());
  stream->MarkChanged();
  annot.GetDict().MarkChanged();
}

// What a redaction shows is its author's choice. It only becomes the annotation's own.
void StoreAgain(CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary* const appearances = annot.GetDict().GetDictFor("AP");
  for (const AppearanceMode mode : {AppearanceMode::Normal, AppearanceMode::Down}) {
    const CJXQPDF_Stream* const present =
        appearances ? appearances->GetStreamFor(mode == AppearanceMode::Down ? "D" : "N") : nullptr;
    // A mode without an appearance stays without one, and so does one whose content is empty.
    if (!present) continue;
    const CJXQPDF_StreamReader content(present);
    if (content.GetSize() > 0) AnnotSetAppearanceStream(annot, mode, content.GetText());
  }
}

// ---- Only shown ----

// An annotation that may be changed, since nobody else sees it.
struct AnnotCopy {
  // Members are initialised in the order of their declaration. The annotation refers to the
  // dictionary, so the dictionary has to stand first, and outlives it on destruction.
  explicit AnnotCopy(const CJXQPDF_Annot& original)
      : dictionary(original.GetDict().CloneDict()), annot(original.GetPage(), *dictionary) {
    // The path is kept outside the dictionary, so cloning the dictionary does not bring it along.
    annot.ink_path = original.ink_path;
  }
  std::unique_ptr<CJXQPDF_Dictionary> dictionary;
  CJXQPDF_Annot annot;
};

// A document keeps fonts by the address of their dictionaries, so one that is part of an appearance must last
// as long as the document does.
void KeepDirectFonts(CJXQPDF_Document& document, const std::shared_ptr<CJXQPDF_Stream>& appearance) {
  struct KeptAppearances {
    std::vector<std::shared_ptr<CJXQPDF_Stream>> streams;
  };
  const CJXQPDF_Dictionary* const resources = appearance->GetDict()->GetDictFor("Resources");
  const CJXQPDF_Dictionary* const fonts = resources ? resources->GetDictFor("Font") : nullptr;
  // Only fonts written directly into the resources matter. One given by reference is an object of
  // the document and does not depend on this stream.
  if (!fonts || std::ranges::none_of(*fonts, [](const auto& font) { return font.value->IsDictionary(); }))
    return;
  const std::scoped_lock lock(document.GetMutex());
  // Sharing the whole stream is enough: the font dictionary inside it keeps its address.
  document.GetService<KeptAppearances>().streams.push_back(appearance);
}

// Serves a single pass over the list, which must outlive it. The annotations are searched only
// when the first stamp asks, so pages without stamps pay nothing.
class StampLooks {
 public:
  explicit StampLooks(const CJXQPDF_AnnotList& list) : list_(list) {}

  // The appearance of a stamp that looks alike; null if none is stored.
  std::shared_ptr<CJXQPDF_Stream> Find(const std::string& look) {
    // The exchange sets the flag and returns its former value, so only the first call collects.
    if (!std::exchange(is_collected_, true)) Collect();
    const auto found = looks_.find(look);
    return found == looks_.end() ? nullptr : found->second;
  }

 private:
  void Collect() {
    for (const pdf::AnnotPtr& annot : list_.GetAnnots()) {
      const std::optional<std::string> look = AnnotGetStampLook(*annot);
      const CJXQPDF_Stream* const stored = look ? AnnotGetAppearanceStream(annot->GetDict()) : nullptr;
      // Of several stored stamps with one look, the first in the list wins. The clone is
      // independent of the annotation it came from, and the stamps that borrow it share it.
      if (stored && !looks_.contains(*look)) looks_.emplace(*look, stored->Clone().release()->AsStream());
    }
  }

  const CJXQPDF_AnnotList& list_;
  std::unordered_map<std::string, std::shared_ptr<CJXQPDF_Stream>> looks_;
  bool is_collected_ = false;
};

// The form asks for new appearances: the stored one may show a former value (ISO 32000-1, 12.7.2). It is kept
// where no font shows all of the present value.
pdf::UnstoredAppearance BuildNewer(const CJXQPDF_Annot& widget) {
  // Needs a widget that belongs to a document. ShowMissing has checked that for its list.
  CJXQPDF_Document& document = *widget.GetDocument();
  const pdf::FieldType type = FieldTypeOfDictionary(&widget.GetDict());
  // Other fields keep their stored appearance: an empty result has no stream to replace it.
  if (type != pdf::FieldType::Text && type != pdf::FieldType::ComboBox && type != pdf::FieldType::ListBox)
    return {};
  const CJXQPDF_Object* const value = GetFieldAttrInherited(&widget.GetDict(), "V");
  const CJXQ_WideString text = value ? value->GetUnicodeText() : CJXQ_WideString();
  CBA_FontMap fonts(document, widget.GetDict(), pdf::FontAccess::Read);
  // The index is moved on by NextCodePoint, which takes a surrogate pair as one character.
  for (size_t i = 0; i < text.size();) {
    const char32_t character = base::NextCodePoint(text, i);
    // Control characters such as line breaks need no glyph and must not count as missing. A
    // negative index means that no font has the character.
    const bool is_shown =
        character < U' ' || fonts.GetCharFontIndex(character, pdf::FontCharset::kDefault, 0) >= 0;
    if (!is_shown) return {};
  }
  return {pdf::BuildFieldAppearance(document, widget.GetDict()), /*replaces_stored=*/true,
          AnnotGetRectFromDict(widget)};
}

// Tries the cheapest source first: a stamp that looks alike, then the form code, then a builder on
// a copy. The rectangle travels with the stream, because a builder may have moved it.
pdf::UnstoredAppearance BuildUnstored(const CJXQPDF_Annot& annot, StampLooks& stamps) {
  const CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  if (const std::optional<std::string> look = AnnotGetStampLook(annot)) {
    if (std::shared_ptr<CJXQPDF_Stream> alike = stamps.Find(*look)) return {std::move(alike), false, rect};
  }
  const Generator* const generator = FindGenerator(annot);
  // A widget with "CheckBoxesType" goes on to the table, where its own builder waits.
  if (AnnotIsWidget(annot) && !annot.GetDict().KeyExist("CheckBoxesType"))
    return {pdf::BuildFieldAppearance(*annot.GetDocument(), annot.GetDict()), false, rect};
  const bool is_free_text = annot.GetDict().GetConstStringFor("Subtype") == "FreeText";
  if (!generator && !is_free_text) return {};

  AnnotCopy copy(annot);
  MaybeAppearance appearance = generator ? generator->build(copy.annot)
                                         : pdf::BuildFreeTextAppearance(copy.annot, *annot.GetDocument());
  // Differs from the empty result above, which stands for annotations that have no builder at all.
  // Here the builder looked and found nothing to draw.
  if (!appearance) return {.shows_nothing = true};
  // The rectangle is that of the copy. A line with arrows or a cloudy square has outgrown the
  // original one there, and with the old one its look would be squeezed.
  return {NewPdfStream(base::ToBytes(base::AsBytes(appearance->content.text())), std::move(appearance->form)),
          false, AnnotGetRectFromDict(copy.annot)};
}

}  // namespace

namespace pdf {

void StandardAppearances::ShowMissingAppearances(CJXQPDF_AnnotList& list) {
  ShowMissing(list, [](const CJXQPDF_Annot&) { return true; });
}

void StandardAppearances::ShowMissingTexts(CJXQPDF_AnnotList& list) {
  // Those left out stay without a decision, so a later ShowMissingAppearances still makes them.
  ShowMissing(list, [](const CJXQPDF_Annot& annot) {
    constexpr std::string_view kSubtypes[] = {"Highlight", "Underline", "Squiggly",
                                              "StrikeOut", "FreeText",  "Widget"};
    return std::ranges::count(kSubtypes, std::string_view(annot.GetDict().GetConstStringFor("Subtype"))) > 0;
  });
}

void StandardAppearances::ShowMissing(CJXQPDF_AnnotList& list, bool (*is_wanted)(const CJXQPDF_Annot&)) {
  // Locks are taken from the outside in: the list, then one annotation, then the document while
  // its fonts are kept. Taking them in another order elsewhere could lead to a deadlock.
  const std::scoped_lock lock(list.GetMutex());
  if (!list.GetDocument()) return;
  const bool renews_fields = CJXQPDF_InterForm(*list.GetDocument()).InterFormNeedsAppearances();
  StampLooks stamps(list);
  size_t bytes_left = base::limits::kMadeAppearanceBytes;
  for (const AnnotPtr& annot : list.GetAnnots()) {
    const std::scoped_lock annot_lock(annot->GetMutex());
    std::optional<UnstoredAppearance>& unstored = annot->appearances.unstored;
    // A decision made earlier stands, even if it was that there is nothing to show.
    if (unstored || !is_wanted(*annot)) continue;
    // Marks the annotation as dealt with before anything is built, so one without a result is not
    // tried again on each call.
    unstored.emplace();
    if (!AnnotHasNormalAppearance(*annot)) {
      unstored = BuildUnstored(*annot, stamps);
    } else if (renews_fields && AnnotIsWidget(*annot)) {
      unstored = BuildNewer(*annot);
    }
    if (!unstored->stream) continue;
    // Comes before the budget is checked, because the stream that exceeds it is still shown.
    KeepDirectFonts(*list.GetDocument(), unstored->stream);
    const size_t size = unstored->stream->GetRawSize();
    // The look that no longer fits is kept, but it is the last. With 100 bytes and sizes of 60, 30
    // and 20, the third leaves the loop. The annotations after it remain undecided, so the next
    // call goes on with them and a new budget.
    if (size > bytes_left) break;
    bytes_left -= size;
  }
}

bool StandardAppearances::GenerateAppearance(CJXQPDF_Annot& annot, CaretRect caret) {
  const std::scoped_lock lock(annot.GetMutex());
  if (!annot.GetDocument()) return false;
  const bool shares_look = AnnotIsStamp(annot) && AnnotShareSiblingAppearance(annot);
  if (AnnotIsRedact(annot)) StoreAgain(annot);
  // Has to come before the builder, which works from the turned rectangle.
  if (caret == CaretRect::Turned) AnnotTurnCaretRect(annot);
  // A stamp that has taken over the look of a sibling needs no builder, which would overwrite it.
  const Generator* const generator = shares_look ? nullptr : FindGenerator(annot);
  if (const MaybeAppearance appearance = generator ? generator->build(annot) : std::nullopt) {
    StoreAppearance(annot, generator->mode, *appearance);
    // A note looks the same while it is pressed.
    if (generator->subtype == "Text") StoreAppearance(annot, AppearanceMode::Down, *appearance);
    AddedFonts::Of(*annot.GetDocument()).Refresh();
  }
  // True means that there is an appearance now, not that a new one was made. One that was there
  // before counts even if the builder found nothing to draw.
  return AnnotHasNormalAppearance(annot);
}

}  // namespace pdf
