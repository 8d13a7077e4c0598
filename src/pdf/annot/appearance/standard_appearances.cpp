#include "pdf/annot/appearance/standard_appearances.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "base/bytes.h"
#include "base/limits.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/caption.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/form/appearance/widget_appearance.h"

using pdf::Appearance;
using pdf::AppearanceMode;
using pdf::MaybeAppearance;

namespace {

// A reply belongs to the note that it answers, and shows in its window.
bool IsNoReply(const CJXQPDF_Annot& annot) { return !AnnotGetInReplyTo(annot); }
bool IsImage(const CJXQPDF_Annot& annot) { return AnnotGetIntent(annot) == "Image"; }
bool IsDimensionLine(const CJXQPDF_Annot& annot) { return AnnotGetIntent(annot) == "LineDimension"; }

struct Generator {
  std::string_view subtype;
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

const Generator* FindGenerator(const CJXQPDF_Annot& annot) {
  const std::string_view subtype = annot.GetDict().GetConstStringFor("Subtype");
  for (const Generator& generator : kGenerators) {
    if (generator.subtype == subtype && (!generator.is_for || generator.is_for(annot))) return &generator;
  }
  return nullptr;
}

// The document keeps its fonts by the address of their dictionaries, which must therefore last as long.
void NumberFonts(CJXQPDF_Dictionary& form, CJXQPDF_Document& owner) {
  CJXQPDF_Dictionary* const resources = form.GetDictFor("Resources");
  CJXQPDF_Dictionary* const fonts = resources ? resources->GetDictFor("Font") : nullptr;
  if (!fonts || fonts->GetObjNum() != 0) return;
  std::vector<std::pair<std::string, uint32_t>> numbered;
  for (const auto& [name, font] : *fonts) {
    if (font->IsDictionary())
      numbered.emplace_back(name, owner.AddIndirectObject(font->Clone())->GetObjNum());
  }
  for (const auto& [name, number] : numbered) fonts->SetReferenceFor(name, &owner, number);
}

// ---- Stored ----

void StoreAppearance(CJXQPDF_Annot& annot, AppearanceMode mode, const Appearance& appearance) {
  CJXQPDF_Stream* const stream = AnnotOwnAppearanceStream(annot, mode);
  for (const auto& [key, value] : *appearance.form) stream->GetDict()->SetFor(key, value->Clone());
  NumberFonts(*stream->GetDict(), *annot.GetDocument());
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
    if (!present) continue;
    const CJXQPDF_StreamReader content(present);
    if (content.GetSize() > 0) AnnotSetAppearanceStream(annot, mode, content.GetText());
  }
}

// ---- Only shown ----

// An annotation that may be changed, since nobody else sees it.
struct AnnotCopy {
  explicit AnnotCopy(const CJXQPDF_Annot& original)
      : dictionary(original.GetDict().CloneDict()), annot(original.GetPage(), *dictionary) {
    annot.ink_path = original.ink_path;
  }
  std::unique_ptr<CJXQPDF_Dictionary> dictionary;
  CJXQPDF_Annot annot;
};

// Stamps look like others of their name, but for those that take their colour from the annotation.
class StampLooks {
 public:
  explicit StampLooks(const CJXQPDF_AnnotList& list) : list_(list) {}

  // Null if no such stamp has an appearance.
  std::shared_ptr<CJXQPDF_Stream> FindLike(const CJXQPDF_Annot& stamp) {
    if (!std::exchange(is_collected_, true)) Collect();
    const auto look = looks_.find(NameOf(stamp));
    return look == looks_.end() ? nullptr : look->second;
  }

 private:
  static std::string_view NameOf(const CJXQPDF_Annot& stamp) {
    return stamp.GetDict().GetConstStringFor("Name");
  }

  void Collect() {
    for (const pdf::AnnotPtr& annot : list_.GetAnnots()) {
      const std::string_view name = AnnotIsStamp(*annot) ? NameOf(*annot) : "Check";
      if (name == "Check" || name == "Cross" || looks_.contains(name)) continue;
      const CJXQPDF_Stream* const look = AnnotGetAppearanceStream(annot->GetDict());
      if (look) looks_.emplace(name, look->Clone().release()->AsStream());
    }
  }

  const CJXQPDF_AnnotList& list_;
  std::unordered_map<std::string_view, std::shared_ptr<CJXQPDF_Stream>> looks_;
  bool is_collected_ = false;
};

pdf::UnstoredAppearance BuildUnstored(const CJXQPDF_Annot& annot, StampLooks& stamps) {
  const CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  if (AnnotIsStamp(annot)) {
    if (std::shared_ptr<CJXQPDF_Stream> look = stamps.FindLike(annot)) return {std::move(look), rect};
  }
  const Generator* const generator = FindGenerator(annot);
  if (AnnotIsWidget(annot) && !annot.GetDict().KeyExist("CheckBoxesType"))
    return {BuildFieldAppearance(*annot.GetDocument(), annot.GetDict()), rect};
  if (!generator) return {};

  AnnotCopy copy(annot);
  MaybeAppearance appearance = generator->build(copy.annot);
  if (!appearance) return {};
  return {NewPdfStream(base::ToBytes(base::AsBytes(appearance->content.text())), std::move(appearance->form)),
          AnnotGetRectFromDict(copy.annot)};
}

}  // namespace

namespace pdf {

void StandardAppearances::ShowMissingAppearances(CJXQPDF_AnnotList& list) {
  const std::scoped_lock lock(list.GetMutex());
  if (!list.GetDocument()) return;
  StampLooks stamps(list);
  size_t bytes_left = base::limits::kMadeAppearanceBytes;
  for (const AnnotPtr& annot : list.GetAnnots()) {
    const std::scoped_lock annot_lock(annot->GetMutex());
    std::optional<UnstoredAppearance>& unstored = annot->appearances.unstored;
    if (unstored) continue;
    unstored.emplace();
    if (AnnotHasNormalAppearance(*annot)) continue;
    unstored = BuildUnstored(*annot, stamps);
    if (!unstored->stream) continue;
    NumberFonts(*unstored->stream->GetDict(), UnstoredFontsOf(*list.GetDocument()));
    const size_t size = unstored->stream->GetRawSize();
    if (size > bytes_left) break;
    bytes_left -= size;
  }
  FinishCaptionFonts(UnstoredFontsOf(*list.GetDocument()));
}

bool StandardAppearances::GenerateAppearance(CJXQPDF_Annot& annot) {
  const std::scoped_lock lock(annot.GetMutex());
  if (!annot.GetDocument()) return false;
  const bool shares_look = AnnotIsStamp(annot) && AnnotShareSiblingAppearance(annot);
  if (AnnotIsRedact(annot)) StoreAgain(annot);
  const Generator* const generator = shares_look ? nullptr : FindGenerator(annot);
  if (const MaybeAppearance appearance = generator ? generator->build(annot) : std::nullopt) {
    StoreAppearance(annot, generator->mode, *appearance);
    if (generator->subtype == "Text") StoreAppearance(annot, AppearanceMode::Down, *appearance);
    FinishCaptionFonts(*annot.GetDocument());
  }
  return AnnotHasNormalAppearance(annot);
}

void StandardAppearances::GenerateWidgetAppearance(CJXQPDF_Document& document, CJXQPDF_Dictionary& widget) {
  GenerateFieldAppearance(document, widget);
}

}  // namespace pdf
