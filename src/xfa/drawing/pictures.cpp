#include "xfa/drawing/pictures.h"

#include "base/base64.h"
#include "base/memory_stream.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/images/bitmap_to_xobject.h"
#include "pdf/page/images/image_resource.h"

namespace xfa {

std::string PictureStore::ReadFile(CXFA_Node& image) const {
  const std::string href(image.GetTextOrEmpty(XfaAttribute::kHref).UTF8Encode());
  if (!href.empty()) {
    const pdf::NameTreeMatch named = NameTreeSearchNode(NameTreeOpen(pdf_, "XFAImages"), href);
    return std::string(CJXQPDF_StreamReader(named.value ? named.value->AsStream() : nullptr).GetText());
  }
  return Base64Decode(std::string(image.GetContentText().UTF8Encode()));
}

Picture PictureStore::Get(CXFA_Node& image) {
  std::string file = ReadFile(image);
  if (file.empty()) return {};
  const auto [known, is_new] = known_.try_emplace(std::move(file));
  if (!is_new) return known->second;
  const std::string& bytes = known->first;
  CJXQPDF_Image resource(pdf_);
  if (bytes.starts_with("\xFF\xD8")) {
    if (auto dictionary = CJXQPDF_Image::SetJpegHeader(base::AsBytes(bytes)))
      resource.SetStream(base::ToBytes(base::AsBytes(bytes)), std::move(dictionary));
  } else if (bytes.starts_with("\x89PNG")) {
    resource.SetPngFile(CJXQ_MemoryStream(base::ToBytes(base::AsBytes(bytes))));
  } else if (const std::unique_ptr<CJXQ_DIBitmap> bitmap = DecodeImage(base::AsBytes(bytes))) {
    BuildImageXObject(resource, *bitmap);
  }
  const CJXQPDF_Stream* const stream = resource.GetStream();
  if (stream) {
    const CJXQPDF_Dictionary& dictionary = *resource.GetDict();
    known->second = {stream, dictionary.GetIntegerFor("Width"), dictionary.GetIntegerFor("Height")};
  }
  return known->second;
}

}  // namespace xfa
