#pragma once

// Turns the fonts, colour spaces, patterns, images and profiles that pages name into loaded objects, once,
// and hands the same object to every user.
//
// Users hold shared pointers, and a resource lives at least as long as one of them does. Of those that
// nobody holds the cache keeps the most recently used, so that memory stays level over any number of
// pages: whoever remembers a resource beyond its page must hold its pointer. Nothing may outlive the
// document. All operations take the document's lock.

#include <memory>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/page/color/pattern.h"

class CJXQPDF_Font;
class CJXQPDF_Image;

class CJXQPDF_DocPageData {
 public:
  enum class FontName : uint8_t { Display, Base };

  explicit CJXQPDF_DocPageData(CJXQPDF_Document& document);
  ~CJXQPDF_DocPageData();

  // Forgets everything, and cuts the circles that patterns and Type 3 fonts can form with their content.
  void Clear();

  // Forgets the resources that have been loaded since that moment and that nobody holds.
  struct Moment {
    uint64_t patterns = 0, fonts = 0, color_spaces = 0, profiles = 0;
  };
  Moment Now();
  void DropIdleSince(const Moment& moment);

  // ---- Fonts ----

  std::shared_ptr<CJXQPDF_Font> GetFont(CJXQPDF_Dictionary* dictionary);
  // Returns a font that is loaded already, else null.
  std::shared_ptr<CJXQPDF_Font> FindFont(const CJXQPDF_Dictionary* dictionary);
  // Forgets a font whose dictionary has changed or is about to be deleted. Its holders keep it.
  void DetachFont(const CJXQPDF_Dictionary* dictionary);
  // Keeps a font made for editing under its dictionary, in place of any other, until Clear.
  void RegisterFont(std::shared_ptr<CJXQPDF_Font> font);
  // A plain, not embedded Type 1 font of that name; its dictionary is added to the document if need be.
  std::shared_ptr<CJXQPDF_Font> GetStandardFont(std::string_view name, const pdf::EncodingTable* encoding);
  // The loaded fonts that carry the family marker and have that name; all of them for an empty name.
  std::vector<std::shared_ptr<CJXQPDF_Font>> GetFontList(std::u16string_view name, FontName which_name);
  std::vector<std::shared_ptr<CJXQPDF_Font>> GetLoadedFonts();
  int CountFonts();

  // The decoded data of an embedded font program.
  std::shared_ptr<const base::Bytes> GetFontFileStreamAcc(const CJXQPDF_Stream* stream);
  // Forgets the program of a stream that has been rewritten.
  void ReleaseFontFileStreamAcc(const CJXQPDF_Stream* stream);

  // ---- Colour ----

  // `object` is a name or an array. With `resources`, names are looked up there, and device spaces give way
  // to the default spaces defined there.
  pdf::ColorSpacePtr GetColorSpace(const CJXQPDF_Object* object,
                                   const CJXQPDF_Dictionary* resources = nullptr);
  // Forgets the space of an array that has changed or is about to be deleted. Pages that are loaded show the
  // new one as soon as their content is parsed again.
  void ReleaseColorSpace(const CJXQPDF_Array* array);
  // Streams with equal data share one profile.
  std::shared_ptr<const CJXQPDF_IccProfile> GetIccProfile(const CJXQPDF_Stream* stream);
  // Forgets the profile of a stream that has been rewritten; the spaces that use it keep it.
  void ReleaseIccProfile(const CJXQPDF_Stream* stream);

  // One pattern for each object and parent matrix, not yet loaded.
  std::shared_ptr<CJXQPDF_Pattern> GetPattern(CJXQPDF_Object* object, pdf::PatternSource source,
                                              const CJXQ_Matrix& parent_matrix);
  // Forgets the patterns of an object that has changed or is about to be deleted. Pages that are loaded show
  // the new one when they are drawn next.
  void ReleasePattern(const CJXQPDF_Object* object);

  // ---- Images ----

  // The resource of an image XObject. It holds no pixels: those are kept with the page.
  std::shared_ptr<CJXQPDF_Image> GetImage(CJXQPDF_Stream* stream);
  // Forgets the resource of a stream that has changed. Its pixels are kept with the pages that show it:
  // see CJXQPDF_PageImageCache::RemoveImage.
  void ReleaseImage(const CJXQPDF_Stream* stream);

 private:
  struct Tables;

  CJXQPDF_Document& document_;
  std::unique_ptr<Tables> tables_;
};
