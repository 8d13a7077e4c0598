/*
 * Ties a resource to its stream and keeps copies of the entries that are asked for often. A
 * nonzero object number means that the stream is looked up in the document on each call; with
 * zero, the stored pointer is used, as for inline images. SetStream binds again after filling the
 * stream, because size and flags are read only in InitFromStream and do not follow later edits of
 * the dictionary.
 */
#include "pdf/page/images/image_resource.h"

#include "pdf/core/objects/document.h"
#include "pdf/page/images/pdf_image_source.h"

CJXQPDF_Image::CJXQPDF_Image(CJXQPDF_Document& document) : document_(document) {}

CJXQPDF_Image::~CJXQPDF_Image() = default;

void CJXQPDF_Image::InitFromStream(CJXQPDF_Stream& stream) {
  // The overload below passes the resource's own inline stream, which must survive; binding any
  // other stream releases it.
  if (&stream != inline_stream_.get()) inline_stream_.reset();
  stream_ = &stream;
  object_number_ = stream.GetObjNum();

  const CJXQPDF_Dictionary& dictionary = *stream.GetDict();
  width_ = dictionary.GetIntegerFor("Width");
  height_ = dictionary.GetIntegerFor("Height");
  is_mask_ = !dictionary.KeyExist("ColorSpace") || dictionary.GetIntegerFor("ImageMask") != 0;
  interpolate_ = dictionary.GetIntegerFor("Interpolate") != 0;
}

void CJXQPDF_Image::InitFromStream(std::unique_ptr<CJXQPDF_Stream> inline_stream) {
  // Ownership is taken first, so that the binding recognises the stream as its own and does not
  // release it.
  inline_stream_ = std::move(inline_stream);
  InitFromStream(*inline_stream_);
}

void CJXQPDF_Image::MakeIndirect() {
  // The move leaves inline_stream_ null, so is_inline turns false and a second call does nothing.
  // From then on GetStream goes by the number.
  if (inline_stream_) object_number_ = document_.AddIndirectObject(std::move(inline_stream_))->GetObjNum();
}

std::shared_ptr<CJXQPDF_Image> CJXQPDF_Image::Clone() const {
  if (object_number_ != 0) return document_.LoadImage(GetStream());
  auto copy = std::make_shared<CJXQPDF_Image>(document_);
  // The cloned object is released and taken over again under its type as a stream, so it keeps
  // exactly one owner.
  if (stream_) copy->InitFromStream(std::unique_ptr<CJXQPDF_Stream>(stream_->Clone().release()->AsStream()));
  return copy;
}

CJXQPDF_Stream* CJXQPDF_Image::GetStream() const {
  return object_number_ != 0 ? pdf::As<CJXQPDF_Stream>(document_.GetIndirectObject(object_number_)) : stream_;
}

CJXQPDF_Dictionary* CJXQPDF_Image::GetDict() const {
  const CJXQPDF_Stream* stream = GetStream();
  return stream ? stream->GetDict() : nullptr;
}

const CJXQPDF_Dictionary* CJXQPDF_Image::optional_content() const {
  const CJXQPDF_Dictionary* dictionary = GetDict();
  return dictionary ? dictionary->GetDictFor("OC") : nullptr;
}

pdf::DecodedImage CJXQPDF_Image::LoadDIBSource(const pdf::ImageRequest& request) const {
  auto source = std::make_unique<CJXQPDF_DIBSource>();
  if (!source->Load(document_, GetStream(), request)) return {};
  return pdf::TakePixels(std::move(source), pdf::PixelStorage::Bitmap);
}

CJXQPDF_Stream& CJXQPDF_Image::GetOrAddStream() {
  CJXQPDF_Stream* stream = GetStream();
  // The new stream is still unbound here; the InitFromStream call in SetStream records its number.
  return stream ? *stream : *document_.AddIndirectObject(NewPdfStream());
}

void CJXQPDF_Image::SetStream(base::Bytes data, std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  CJXQPDF_Stream& stream = GetOrAddStream();
  stream.InitStream(std::move(data), std::move(dictionary));
  InitFromStream(stream);
}

void CJXQPDF_Image::SetStream(std::shared_ptr<IJXQ_FileRead> file,
                              std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  CJXQPDF_Stream& stream = GetOrAddStream();
  stream.InitStreamFromFile(std::move(file), std::move(dictionary));
  InitFromStream(stream);
}
