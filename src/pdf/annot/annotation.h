#pragma once

// One annotation of a page, and its appearances. Its entries are read and written in annotation_entries.h.

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/geometry.h"
#include "base/private_data.h"
#include "graphics/raster/path_data.h"
#include "pdf/annot/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

namespace pdf {

enum class AppearanceMode {
  Normal = 0,
  Rollover = 1,
  Down = 2,
  Checked = 3,  // the state "Yes" of the normal appearance; for storing only
};

// Stands for an appearance that the file does not store. It never becomes part of the document.
struct UnstoredAppearance {
  std::shared_ptr<CJXQPDF_Stream> stream = nullptr;
  bool replaces_stored = false;  // until the stored one is made anew
  CJXQ_FloatRect rect = {};      // where it lies on the page; the annotation's own may be too small
  bool shows_nothing = false;    // no strokes, no points, no artwork: then it has no border either
};

// What an annotation remembers of its appearances, under its mutex.
struct AppearanceCache {
  std::vector<std::pair<const CJXQPDF_Stream*, std::shared_ptr<CJXQPDF_Form>>> forms;
  std::shared_ptr<CJXQPDF_Form> border_form;   // built by the display
  std::optional<UnstoredAppearance> unstored;  // empty until somebody asked whether one is needed
  // Streams that nobody else shows, and that may therefore be rewritten.
  std::vector<const CJXQPDF_Stream*> own_streams;
};

}  // namespace pdf

class CJXQPDF_Annot : public CJXQ_PrivateData {
 public:
  // The page and the dictionary are borrowed.
  CJXQPDF_Annot(CJXQPDF_Page* page, CJXQPDF_Dictionary& dictionary) : dictionary_(dictionary), page_(page) {}

  CJXQPDF_Dictionary& GetDict() const { return dictionary_; }
  // These follow the list that holds the annotation, and are null once it has let go of it.
  CJXQPDF_Page* GetPage() const { return page_; }
  CJXQPDF_AnnotList* GetOwnerList() const { return owner_; }
  CJXQPDF_Document* GetDocument() const;

  // This mutex is taken after the list's, never before.
  std::recursive_mutex& GetMutex() const { return mutex_; }

  pdf::AppearanceCache appearances;
  float cloud_inset = 0.5f;  // how far a cloudy border reaches in
  CJXQ_PathData ink_path;    // what a pen drew, in place of "InkList"

 private:
  friend class CJXQPDF_AnnotList;

  CJXQPDF_Dictionary& dictionary_;
  CJXQPDF_Page* page_;
  CJXQPDF_AnnotList* owner_ = nullptr;
  mutable std::recursive_mutex mutex_;
};

// The stored appearance for the mode and the annotation's present state; null if there is none.
CJXQPDF_Stream* AnnotGetAppearanceStream(const CJXQPDF_Dictionary& annotation,
                                         pdf::AppearanceMode mode = pdf::AppearanceMode::Normal);

// Returns where the appearance that shows at present lies on the page.
CJXQ_FloatRect AnnotGetShownRect(const CJXQPDF_Annot& annot);

// Returns that appearance, parsed once. Keep the pointer for as long as the form or its objects are used: the
// cache may be cleared at any time. Null also for an annotation outside a list.
std::shared_ptr<CJXQPDF_Form> AnnotGetAppearanceForm(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                                     pdf::AppearanceMode mode = pdf::AppearanceMode::Normal);
void AnnotClearAppearanceCache(CJXQPDF_Annot& annot);

// The stream of the mode, ready to be changed: made if it is missing, copied if others may show it too.
// Null for an annotation outside a list.
CJXQPDF_Stream* AnnotOwnAppearanceStream(CJXQPDF_Annot& annot, pdf::AppearanceMode mode);
void AnnotSetAppearanceStream(CJXQPDF_Annot& annot, pdf::AppearanceMode mode, std::string_view content);

// Stamps for which this is the same look alike: their name and language. Nothing for other annotations, and
// for the marks that take their colour from the annotation.
std::optional<std::string> AnnotGetStampLook(const CJXQPDF_Annot& annot);
// Lets a stamp use the appearance of another that looks alike. False if one must be generated.
bool AnnotShareSiblingAppearance(CJXQPDF_Annot& annot);

// Returns what "Md5" of an ink-markup annotation holds while its appearance is still the generated `content`.
std::string AnnotInkMLDigest(std::string_view content);
