/*
 * Forward declarations of the image types, for headers that need only their names.
 */
#pragma once

class CJXQPDF_DIBSource;
class CJXQPDF_Image;
class CJXQPDF_ImageLoader;
class CJXQPDF_ImageObject;

namespace pdf {

struct DecodedImage;
struct EncodedPicture;
struct ImageRequest;

}  // namespace pdf
