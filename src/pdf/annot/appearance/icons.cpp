// Stamps, notes and file attachments, which are drawn from their names; and pictures that annotations bring.

#include <algorithm>
#include <cmath>
#include <string_view>

#include "pdf/annot/annotation.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/annot/icon_placement.h"

using pdf::Appearance;
using pdf::ContentText;
using pdf::FillRule;
using pdf::Ink;
using pdf::MaybeAppearance;

namespace {

// ---- Artwork: closed paths, in the coordinates of the icon's box ----

constexpr std::string_view kBlue = "0.114 0.639 1 rg\n";
constexpr std::string_view kRed = "0.961 0.282 0.298 rg\n";

// `color` is ready content text, while `frame` and `word` hold paths that are filled together
// after a move by `origin`. The same name can stand in the table once for each language.
struct FramedStamp {
  std::string_view name, language;
  std::string_view color;
  CJXQ_PointF origin;  // of the paths
  std::string_view frame, word;
};

// Two layers of one drawing: DrawNote fills `white` first and then `grey` over it, and sets both
// colours itself.
struct NoteGlyph {
  std::string_view white, grey;
};

// `small` is drawn for a box of 26 units and `large` for one of 48, so the two can't stand in for
// each other without scaling.
struct NoteIcon {
  std::string_view name;
  NoteGlyph small, large;
};

// `content` is written before the annotation's colour is set and `content_in_color` after it, so
// only the second part takes that colour by default.
struct AttachmentIcon {
  std::string_view name;
  std::string_view content, content_in_color;
};

#include "pdf/annot/appearance/artwork.inc"

CJXQ_FloatRect SquareBox(float size) { return {0, size, 0, size}; }

// ---- Stamps ----

// Standard names that have no picture.
constexpr std::string_view kPlainStamps[] = {
    "Experimental", "AsIs",         "Expired",    "NotForPublicRelease", "Confidential",
    "Sold",         "Departmental", "ForComment", "TopSecret",           "ForPublicRelease"};

// In the given language if there is such a picture, else in the one there is. Other names are drafts.
const FramedStamp* FindFramedStamp(std::string_view name, std::string_view language) {
  // This has to come before the search, or the fallback below would turn these names into drafts.
  if (std::ranges::count(kPlainStamps, name) > 0) return nullptr;
  const FramedStamp* found = nullptr;
  for (const FramedStamp& stamp : kFramedStamps) {
    // The first picture of the name is kept, and a later one replaces it only if its language
    // matches. A language without a picture thus still yields the first entry.
    if (stamp.name == name && (!found || stamp.language == language)) found = &stamp;
  }
  // The table must hold a "Draft" entry in some language, since this call would otherwise repeat
  // itself without end. For the same reason "Draft" must stay out of kPlainStamps.
  return found ? found : FindFramedStamp("Draft", language);
}

// The marks allow a viewer to hide the picture.
void OpenPicture(Appearance& icon, float box_size) {
  auto layer = NewPdfDictionary();
  layer->SetNameFor("Type", "OCMD");
  // The name MC0 has to be the same here and in the BDC operator below, which finds the layer
  // through the form's Properties resources.
  icon.AddResource("Properties", "MC0", std::move(layer));
  icon.content.Raw("/OC /MC0 BDC\nq\n").Rect({0, 0}, {box_size, box_size}).Clip(FillRule::Winding);
}
// Closes in reverse order what OpenPicture opened: first the saved graphics state with its clip,
// then the marked content. Every OpenPicture needs one such call, after the last drawing.
void ClosePicture(Appearance& icon) { icon.content.Raw("Q\nEMC\n"); }

// ---- Notes ----

void DrawNote(Appearance& note, std::string_view name, std::span<const float> color, bool is_large) {
  constexpr std::string_view kGrey = "0.435 0.435 0.435 rg\n";
  const NoteIcon* icon = std::ranges::find(kNoteIcons, name, &NoteIcon::name);
  // A name that is missing or unknown gets the first icon of the table, so `icon` can be
  // dereferenced from here on.
  if (icon == std::end(kNoteIcons)) icon = kNoteIcons;
  const auto& [white, grey] = is_large ? icon->large : icon->small;
  const float size = is_large ? 48 : 26;

  note.SetBox(SquareBox(size));
  OpenPicture(note, size);
  ContentText& content = note.content;
  // The test looks at the icon found and not at `name`, so it also holds for a fallback. The
  // prefix and the Q after the glyphs depend on this same flag and must stay paired.
  const bool turns_with_host = icon->name == "Help";
  if (turns_with_host) content.Raw(BuildIconMatrixPrefix(SquareBox(size), {}));
  // The ground goes down first, because the frame and the glyphs are painted over it.
  if (!color.empty()) {
    content.Color(color, Ink::Fill);
    content.Rect({0, 0}, {size, size}).Operator("f");
  }
  content.Raw(kGrey);
  // The inner square runs the other way round, and so stays free.
  content.Rect({0, 0}, {size, size}).Rect({size - 1, 1}, {2 - size, size - 2}).Operator("f");
  content.Raw("1 1 1 rg\n").Raw(white).Operator("f").Raw(kGrey).Raw(grey).Operator("f");
  if (turns_with_host) content.Operator("Q");
  ClosePicture(note);
}

// ---- Images ----

// The opacity that an editor has chosen for the picture stays.
const CJXQPDF_Object* PresentGraphicsState(const CJXQPDF_Dictionary& annotation) {
  // AnnotBuildImageAppearance stores its state under the same name "X", so the opacity survives
  // one rebuild after another. Each missing link on the way gives null. The object returned still
  // belongs to the present appearance, so the caller clones it.
  const CJXQPDF_Stream* const present = AnnotGetAppearanceStream(annotation);
  const CJXQPDF_Dictionary* const resources = present ? present->GetDict()->GetDictFor("Resources") : nullptr;
  const CJXQPDF_Dictionary* const states = resources ? resources->GetDictFor("ExtGState") : nullptr;
  return states ? states->GetObjectFor("X") : nullptr;
}

}  // namespace

// Check and Cross are bare marks in the annotation's colour, while the framed stamps bring a
// colour of their own. A standard name without a picture gives no appearance at all.
MaybeAppearance AnnotBuildStampAppearance(CJXQPDF_Annot& annot) {
  constexpr float kSize = 132;
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const std::string_view name = dictionary.GetConstStringFor("Name");
  std::string_view language = dictionary.GetConstStringFor("Lang");
  if (language.empty()) language = "zh-CN";
  const std::string_view mark = name == "Check" ? kTick : name == "Cross" ? kCross : "";
  // The search is skipped for marks because it would answer their names with the draft stamp. It
  // returns null only for the plain stamps.
  const FramedStamp* const framed = mark.empty() ? FindFramedStamp(name, language) : nullptr;
  if (mark.empty() && !framed) return std::nullopt;

  Appearance stamp = pdf::StartAppearance(annot, "Normal", pdf::ClampedOpacityOf(annot));
  stamp.SetBox(SquareBox(kSize));
  CJXQ_Matrix turn;
  turn.Rotate(base::DegreesToRadians(static_cast<float>(dictionary.GetIntegerFor("Rotate"))));
  // The turn is put in the form's matrix and not in the content, so the artwork and its box stay
  // upright in their own coordinates.
  stamp.form->SetMatrixFor("Matrix", turn);
  if (framed) {
    OpenPicture(stamp, kSize);
    stamp.content.Raw(framed->color).WriteMatrix({1, 0, 0, 1, framed->origin.x, framed->origin.y});
    stamp.content.Raw(framed->frame).Raw(framed->word).Operator("f");
    ClosePicture(stamp);
  } else {
    // The mark's path sets no colour here, so the fill colour must be written before it.
    pdf::WriteColorOrBlack(stamp.content, pdf::ColorOf(annot, "C"), Ink::Fill);
    stamp.content.Raw(mark).Operator("f");
  }
  return stamp;
}

MaybeAppearance AnnotBuildNoteAppearance(CJXQPDF_Annot& annot) {
  // Without a colour only the ground is clear: nobody would find an icon that can't be seen.
  Appearance note = pdf::StartAppearance(annot, "Normal", pdf::ClampedOpacityOf(annot));
  // An empty "C" array or none leaves the colour empty, and DrawNote then paints no ground.
  // "HighDpi" selects the drawing of 48 units instead of that of 26.
  DrawNote(note, annot.GetDict().GetConstStringFor("Name"), pdf::ColorOf(annot, "C"),
           annot.GetDict().GetBooleanForOr("HighDpi", false));
  return note;
}

MaybeAppearance AnnotBuildFileAttachmentAppearance(CJXQPDF_Annot& annot) {
  constexpr float kSize = 40;
  // The position in this list becomes the resource name: the first value is GS0, the last GS4. The
  // artwork is raw text that can refer to these names, so the order must not change on its own.
  constexpr float kShades[] = {0.020004f, 0.029999f, 0.039993f, 1, 0.100006f};
  const std::string_view name = annot.GetDict().GetConstStringFor("Name");
  const AttachmentIcon* icon = std::ranges::find(kAttachmentIcons, name, &AttachmentIcon::name);
  // As with notes, the first entry serves for names that are not in the table.
  if (icon == std::end(kAttachmentIcons)) icon = kAttachmentIcons;

  Appearance attachment = pdf::StartAppearance(annot, "Normal", pdf::ClampedOpacityOf(annot));
  attachment.SetBox(SquareBox(kSize));
  for (size_t i = 0; i < std::size(kShades); ++i) {
    attachment.AddResource("ExtGState", "GS" + std::to_string(i),
                           AnnotCreateExtGState("Normal", kShades[i], kShades[i]));
  }
  attachment.content.Raw(icon->content);
  // Has to stand between the two parts of the artwork: what comes before keeps its own colours,
  // what follows is filled with "C", or with black if there is none.
  pdf::WriteColorOrBlack(attachment.content, pdf::ColorOf(annot, "C"), Ink::Fill);
  attachment.content.Raw(icon->content_in_color);
  return attachment;
}

MaybeAppearance AnnotBuildImageAppearance(CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const CJXQPDF_Dictionary* const characteristics = dictionary.GetDictFor("MK");
  // The picture must be a stream under "I" in "MK". Any other kind of entry leaves the annotation
  // without a new appearance.
  if (!characteristics || !characteristics->GetStreamFor("I")) return std::nullopt;

  // An image is one unit large: without a matrix it fills the rectangle.
  const bool is_placed = dictionary.KeyExist("Matrix") && !AnnotIsInkML(annot);
  // Begun empty and not with StartAppearance, so the annotation's own opacity is not applied here.
  // The only graphics state is the one carried over from the present appearance.
  Appearance image;
  // A matrix places the image in the coordinates of the annotation's rectangle, so that rectangle
  // must be the box. Without one the unit square is the box, and the viewer stretches it over the
  // rectangle.
  image.SetBox(is_placed ? AnnotGetRectFromDict(annot) : SquareBox(1));
  image.AddResource("XObject", "Im0", characteristics->GetObjectFor("I")->Clone());
  if (const CJXQPDF_Object* const opacity = PresentGraphicsState(dictionary)) {
    image.AddResource("ExtGState", "X", opacity->Clone());
    // The state must be selected before the image is painted, as it affects only what follows.
    image.content.Name("X").Operator("gs");
  }
  image.content.WriteMatrix(dictionary.GetMatrixFor("Matrix")).Name("Im0").Operator("Do");
  return image;
}
