#pragma once

// Picture files as bitmaps: PNG, JPEG, TIFF, BMP and GIF, told apart by their content. Black-and-white, grey
// and palette pictures give DIB_Pal1 or DIB_Pal8, transparent ones and GIF DIB_Argb32, all others DIB_Rgb24.
// Photos stand upright, however the camera was held, and colours are sRGB, whatever the file's profile says
// of them. Everything returns null for what it cannot read.

#include <memory>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "graphics/bitmap/fwd.h"

// Takes only paths that the user chose, never one that a document names. Reads regular files only.
std::unique_ptr<CJXQ_DIBitmap> LoadBitmapFromFile(const std::string& path);

std::unique_ptr<CJXQ_DIBitmap> DecodeImage(base::ByteSpan file);

namespace pdf {

inline constexpr std::string_view kPngSignature = "\x89PNG\r\n\x1A\n";

// Each has a source of its own, so that a program loads only the libraries of those that it calls.
// The colours are as they are stored; `color_profile` gets what the file says of them.
std::unique_ptr<CJXQ_DIBitmap> DecodePng(base::ByteSpan file, base::Bytes* color_profile = nullptr);
std::unique_ptr<CJXQ_DIBitmap> DecodeTiff(base::ByteSpan file);  // its first page
std::unique_ptr<CJXQ_DIBitmap> DecodeBmp(base::ByteSpan file);
std::unique_ptr<CJXQ_DIBitmap> DecodeGif(base::ByteSpan file);  // its first picture

}  // namespace pdf
