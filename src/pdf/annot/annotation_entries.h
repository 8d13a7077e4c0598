#pragma once

// Single entries of an annotation's dictionary. Nothing is cached or locked; what is missing or of the wrong
// kind reads as its default. The entries of free text are in free_text_entries.h.

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/byte_string.h"
#include "base/geometry.h"
#include "pdf/annot/fwd.h"

namespace pdf {

// Bits of "F".
inline constexpr int kAnnotInvisible = 0x1;
inline constexpr int kAnnotHidden = 0x2;
inline constexpr int kAnnotPrint = 0x4;
inline constexpr int kAnnotNoZoom = 0x8;
inline constexpr int kAnnotNoRotate = 0x10;
inline constexpr int kAnnotNoView = 0x20;

}  // namespace pdf

// The rectangle is normalised. A field that is no widget itself has that of its first widget.
CJXQ_FloatRect AnnotGetRectFromDict(const CJXQPDF_Annot& annot);
CJXQ_ByteString AnnotGetSubtype(const CJXQPDF_Annot& annot);
int AnnotGetFlags(const CJXQPDF_Annot& annot);
CJXQ_ByteString AnnotGetIntent(const CJXQPDF_Annot& annot);
CJXQ_ByteString AnnotGetName(const CJXQPDF_Annot& annot);
int AnnotGetPageRotate(const CJXQPDF_Annot& annot);  // in degrees, as the page itself says
// Returns null unless the annotation that this one replies to is in the same list.
CJXQPDF_Annot* AnnotGetInReplyTo(const CJXQPDF_Annot& annot);
bool AnnotHasNormalAppearance(const CJXQPDF_Annot& annot);
// Marks one more piece of text, and widens "Rect" to hold it.
void AnnotAddQuadPoints(CJXQPDF_Annot& annot, const CJXQ_FloatRect& rect);

bool AnnotIsCircle(const CJXQPDF_Annot& annot);
bool AnnotIsSquare(const CJXQPDF_Annot& annot);
bool AnnotIsPolygon(const CJXQPDF_Annot& annot);
bool AnnotIsStamp(const CJXQPDF_Annot& annot);
bool AnnotIsRedact(const CJXQPDF_Annot& annot);
bool AnnotIsWidget(const CJXQPDF_Annot& annot);
bool AnnotIsInkML(const CJXQPDF_Annot& annot);
// At most one of these three holds.
bool AnnotIsFreeText(const CJXQPDF_Annot& annot);
bool AnnotIsFreeTextCallout(const CJXQPDF_Annot& annot);
bool AnnotIsFreeTextTypewriter(const CJXQPDF_Annot& annot);
bool AnnotIsFreeTextOrCallout(const CJXQPDF_Annot& annot);
bool AnnotIsCheckBoxWidget(const CJXQPDF_Annot& annot);
// Returns whether it is the widget of a button, choice or text field.
bool AnnotIsFormControlWidget(const CJXQPDF_Annot& annot);
bool AnnotIsUnsignedSignatureWidget(const CJXQPDF_Annot& annot);

float AnnotGetBorderWidth(const CJXQPDF_Annot& annot);
void AnnotSetBorderWidth(CJXQPDF_Annot& annot, float width);
std::vector<int> AnnotGetBorderDash(const CJXQPDF_Annot& annot);
// The border is solid without dashes; it is no longer cloudy either way.
void AnnotSetBorderStyle(CJXQPDF_Annot& annot, std::span<const int> dashes);
// The intensity of a cloudy border, 1 or 2. Reading it brings the annotation's cloud inset up to date.
std::optional<int> AnnotGetBorderEffect(CJXQPDF_Annot& annot);
void AnnotSetBorderEffect(CJXQPDF_Annot& annot, int intensity);

// "CA" as it stands, and from 0 to 255.
float AnnotOpacityFraction(const CJXQPDF_Annot& annot);
uint8_t AnnotAlphaByte(const CJXQPDF_Annot& annot);
void AnnotSetOpacity(CJXQPDF_Annot& annot, uint8_t alpha);
