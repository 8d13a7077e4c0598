#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

// Turns the objects of a page or form back into its content. Editors change the objects, and then:
//
//   CJXQPDF_ContentGenerator(&page).GenerateContent();
//
// Forms that the owner shows are written too, but only those whose objects are not what their streams say:
// all others keep these, which other pages may share. Of several uses of a form, those that differ get
// streams of their own. Without an owner or its document nothing is done.
class CJXQPDF_ContentGenerator {
 public:
  explicit CJXQPDF_ContentGenerator(CJXQPDF_PageObjects* owner);

  // Gives a page new "Contents", a form's stream new data. False, and all content stays as it was, if the
  // owner's objects are not all of its content or their text would be too long to be read again.
  bool GenerateContent(bool delete_old = true);
  // The content of `form`, compressed with Flate. It is not stored.
  static std::optional<base::Bytes> GenerateFormContent(CJXQPDF_PageObjects& form);
  // The owner's content as plain text. It is not stored, but changed forms are.
  std::string GetContentText();

  // ---- Resources. `type` is a key of "Resources", such as "Font". A direct object is copied. ----

  // Returns an empty text if the owner's resources do not hold the object.
  static std::string FindResourceName(const CJXQPDF_PageObjects* owner, std::string_view type,
                                      const CJXQPDF_Object& object);
  // Enters the object under a name that has never been given, whether or not it has one already.
  static std::string RealizeResource(CJXQPDF_PageObjects& owner, const CJXQPDF_Object& object,
                                     std::string_view type);
  // Returns whether the object had to be entered.
  bool EnsureResource(const CJXQPDF_Object& object, std::string_view type);
  // Enters the object in any resources, under the first free name from 1 on.
  std::string AddResourceFirstFreeName(CJXQPDF_Dictionary& resources, const CJXQPDF_Object& object,
                                       std::string_view type);
  // Removes only the first name that leads to the object. Returns whether there was one.
  bool RemoveResourceOf(const CJXQPDF_Object& object, std::string_view type);

  // ---- Forms and watermarks ----

  // Fits the form's "BBox" around its objects.
  static void UpdateFormBBox(CJXQPDF_FormObject& object);
  // Returns a new watermark form, placed like `source`, that shows only `image`. It is in no list yet. Null
  // if either has no stream.
  std::unique_ptr<CJXQPDF_FormObject> WrapInWatermarkForm(const CJXQPDF_FormObject& source,
                                                          std::unique_ptr<CJXQPDF_ImageObject> image);
  struct WatermarkReplacement {
    CJXQPDF_FormObject* form;                      // in the owner's list
    CJXQPDF_ImageObject* image;                    // in that form
    std::unique_ptr<CJXQPDF_PageObject> replaced;  // for undo; null if it was not in the list
  };
  // Lets one image of a watermark that many pages share be edited on this page alone.
  std::optional<WatermarkReplacement> ReplaceWithWatermarkForm(const CJXQPDF_FormObject& form,
                                                               const CJXQPDF_ImageObject& image);
  // Takes a form or image out of the owner's list (null if it is not there), and out of the resources unless
  // something else may need it there.
  std::unique_ptr<CJXQPDF_PageObject> RemoveFormObject(const CJXQPDF_PageObject& object);
  void WriteWatermarkPieceInfo(CJXQPDF_Dictionary& form, const CJXQPDF_Dictionary& source_piece_info);
  // The local time as a PDF date.
  static std::string FormatModDate();

 private:
  CJXQPDF_Document* const document_;
  CJXQPDF_PageObjects* const owner_;  // null without a document
};
