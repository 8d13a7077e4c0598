#pragma once

// The entries of free text and callouts. On an annotation of another kind, getters return nothing and setters
// change nothing.
//
// "DA" says how text looks that has no "RC". Text that was typed has it; IPDFSDK_AnnotHandler::FreeTextQueryA
// changes its colour and size, with pdf::text_format::kWholeText.

#include <string_view>

#include "base/byte_string.h"
#include "base/geometry.h"
#include "pdf/annot/fwd.h"
#include "pdf/core/objects/device_color.h"

// The colour of the box ("C"). A transparent one makes the box clear.
void AnnotSetColor(CJXQPDF_Annot& annot, const pdf::DeviceColor& color);
pdf::DeviceColor AnnotGetColor(const CJXQPDF_Annot& annot);  // transparent unless it is red, green and blue

// Redactions have one too. The name is that of a font resource.
CJXQ_ByteString AnnotGetDAFontName(const CJXQPDF_Annot& annot);
float AnnotGetDAFontSize(const CJXQPDF_Annot& annot);
void AnnotSetDAFontName(CJXQPDF_Annot& annot, std::string_view name);
void AnnotSetDAFontSize(CJXQPDF_Annot& annot, float size);

// The colour is transparent unless it is written as red, green and blue.
pdf::DeviceColor AnnotGetDATextColor(const CJXQPDF_Annot& annot);
void AnnotSetDATextColor(CJXQPDF_Annot& annot, const pdf::DeviceColor& color);

// The rest is for callouts only.
CJXQ_ByteString AnnotGetCalloutLineEnding(const CJXQPDF_Annot& annot);
void AnnotSetCalloutLineEnding(CJXQPDF_Annot& annot, std::string_view ending);
// The line runs from its tip over a knee to the box. A point can be set once those before it are there.
void AnnotSetCalloutFirstPoint(CJXQPDF_Annot& annot, CJXQ_PointF point);
void AnnotSetCalloutSecondPoint(CJXQPDF_Annot& annot, CJXQ_PointF point);
void AnnotSetCalloutThirdPoint(CJXQPDF_Annot& annot, CJXQ_PointF point);
void AnnotSetCalloutRotate(CJXQPDF_Annot& annot, float degrees);
void AnnotSetSubject(CJXQPDF_Annot& annot, std::u16string_view subject);
