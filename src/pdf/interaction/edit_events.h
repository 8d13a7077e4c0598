#pragma once

// What editors and forms tell the application. It need not listen.

#include <map>
#include <string>
#include <string_view>

#include "base/geometry.h"

class IJXQ_Page;

namespace pdf {

enum class AnnotationEvent { Added = 0, Removed = 1, ValueChanged = 2, Moved = 3, FocusLost = 5 };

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

struct EditNotifyEvent;  // edit_overlay.h

// What the user has selected on a page that is open for editing.
enum class SelectionKind {
  None = 0,
  Text = 1,
  Image = 2,
  Path = 3,
  Shading = 4,
  Mixed = 9,
  Texts = 10,
  Images = 11,
  Paths = 12,
  Shadings = 13,
  Tables = 14,
  Table = 15,
};

// Why an edit was refused.
enum class UnsupportedEdit {
  Type3Font = 1,
  VerticalFont = 2,
  TableOnTurnedPage = 3,
  ScannedText = 4,  // only its picture shows
};

class EditEvents {
 public:
  virtual ~EditEvents() = default;

  // Both indices count from 0.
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

  // ---- Editing of page content ----
  // Frames, grips and guides, which the application paints over the page.
  virtual void HostEditNotify(const EditNotifyEvent&) {}
  virtual void HostSelectionChanged(SelectionKind) {}
  virtual void HostPageModified(int /*page_index*/) {}  // by an editor
  virtual void HostPageChanged(int /*page_index*/) {}   // by undoing, while no page is open for editing
  virtual void HostNotifyUnsupported(UnsupportedEdit) {}
  // A text has grown so much that it covers what follows it or stands beside it, or leaves the page. A
  // command that would push rows of a table off the page is taken back, and this says why.
  virtual void HostTextLacksRoom(int /*page_index*/) {}
  // Tells what an editing command was called and how it ended.
  virtual void OnScriptReport(const std::map<std::string, std::string>&) {}
};

}  // namespace pdf
