#pragma once

// What editors and forms tell the application. It need not listen.

#include <string_view>

#include "base/geometry.h"

class IJXQ_Page;

namespace pdf {

enum class AnnotationEvent { Added = 0, ValueChanged = 2, Removed = 3, FocusLost = 5 };

// What applications count of the documents that their users open.
enum class UsageEvent {
  None = 0,
  Model3D = 11,
  Movie = 12,
  Sound = 13,
  Screen = 14,
  RichMedia = 15,
  FileAttachment = 16,
  Signature = 17,
};

class EditEvents {
 public:
  virtual ~EditEvents() = default;

  // Both count from 0.
  virtual void OnAnnotationChanged(int /*page_index*/, int /*annotation_index*/, AnnotationEvent) {}
  virtual void OnFieldValueChanged(int /*page_index*/, int /*annotation_index*/) {}
  // A page that is being opened has something to play.
  virtual void OnMediaAnnotation(int /*page_index*/, int /*annotation_index*/, std::string_view /*subtype*/) {
  }

  virtual void OnUsage(UsageEvent) {}

  virtual void OnFieldFocus(IJXQ_Page&, const CJXQ_FloatRect& /*field*/) {}
  virtual void OnFieldFocusLost() {}
  // The text that an input method may look at. Empty for passwords.
  virtual void OnTextFocus(std::u16string_view /*text*/) {}
  // The application shows the caret.
  virtual void OnCaretMoved(IJXQ_Page&, const CJXQ_FloatRect& /*caret*/) {}
  virtual void OnFormDataStored() {}

  virtual void OnEditModeChosen(int /*mode*/) {}
};

}  // namespace pdf
