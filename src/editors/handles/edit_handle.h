#pragma once

// An edit handle stands for something on a page that can be edited: an object, a block of text, a table, or
// several of them that are selected together. Editors keep no geometry of their own; they ask the handle.
//
// The registry owns all handles. Whatever outlives an event, such as an undo item, keeps a weak pointer,
// because the page may be closed in the meantime.

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "editors/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/page/page_object.h"
#include "pdf/sdk/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// Each kind has an editor. Scanned images have the same handles as other images, and a clip path is edited
// with the handle of the object that it clips.
enum class Kind {
  Text = 0,
  Image = 1,
  Path = 2,
  Shading = 3,
  Mixed = 4,  // several objects that are selected together
  ScannedText = 5,
  ScannedImage = 6,
  ClipPath = 7,
  Table = 8,
};
inline constexpr int kKindCount = 9;

// Bits of CJXQPDF_EditHandle::flags.
namespace handle_flag {
inline constexpr uint32_t kActive =
    0x1;  // selected as a whole, by its frame or among others: keys don't type
inline constexpr uint32_t kNewText = 0x2;  // an empty text that was just made, and goes if nothing is typed
inline constexpr uint32_t kDeleted = 0x4;  // removed from its page, which may be undone
inline constexpr uint32_t kFocus = 0x10;   // being edited
inline constexpr uint32_t kHover = 0x20;   // under the pointer
inline constexpr uint32_t kWrittenBack = 0x40;         // text whose last changes are on the page
inline constexpr uint32_t kDeleteMark = 0x80;          // removed because another object has replaced it
inline constexpr uint32_t kRebuildOnDeselect = 0x200;  // scanned text
inline constexpr uint32_t kRestoreState = 0x400;       // scanned text
inline constexpr uint32_t kHidden = 0x800;
inline constexpr uint32_t kDeletedWithTable = 0x1000;  // content of a removed table
}  // namespace handle_flag

// Returns the rectangle of the frame around a text with this box. An empty one stays as it is.
CJXQ_FloatRect WidenTextRect(CJXQ_FloatRect rect);

}  // namespace editors

void SetFlagBits(uint32_t& flags, uint32_t bits);
void ClearFlagBits(uint32_t& flags, uint32_t bits);
void SetEditDirtyFlags(CJXQPDF_EditHandle& handle, uint32_t bits);

class CJXQPDF_EditHandle : public std::enable_shared_from_this<CJXQPDF_EditHandle> {
 public:
  CJXQPDF_EditHandle(const CJXQPDF_EditHandle&) = delete;
  CJXQPDF_EditHandle& operator=(const CJXQPDF_EditHandle&) = delete;
  virtual ~CJXQPDF_EditHandle();

  const editors::Kind kind;
  CPDFSDK_ViewPage* page;  // null only for a selection without members
  // The form on the page that contains the object; null if the object lies on the page itself.
  CJXQPDF_FormObject* form = nullptr;
  CJXQ_Matrix matrix;  // from that form's space to the page's, as of the last event; see GetFormMatrix
  int form_depth = 0;  // 1 within a form
  uint32_t flags = 0;
  int layer = 0;                            // position in the drawing order; set by SetLayer
  int cell_row = -1, cell_column = -1;      // of the table cell that contains it
  CJXQ_FloatRect track_rect;                // where it is being dragged to; empty otherwise
  std::weak_ptr<CJXQPDF_EditHandle> owner;  // the table whose cell contains it

  bool Has(uint32_t any_of) const { return (flags & any_of) != 0; }
  CJXQPDF_EditHandle* GetOwner() const { return owner.lock().get(); }
  CJXQPDF_Page* GetPDFPage() const;   // null without a page
  CJXQ_Matrix GetFormMatrix() const;  // asks the form, which a growing text may just have moved
  void SetTrackRect(const CJXQ_FloatRect& rect) { track_rect = rect; }

  virtual void SetLayer(int new_layer) { layer = new_layer; }
  virtual void SetPage(CPDFSDK_ViewPage* new_page) { page = new_page; }
  virtual float GetRotation() const { return 0; }  // degrees

  struct Hit {
    bool inside = false;
    bool on_frame = false;
  };
  // `tolerance` is the view scale. The larger it is, the closer the point must be to the outline of a path.
  virtual Hit HitTest(CJXQ_PointF point, float tolerance = 1) const;

  bool IsRemoved() const;
  virtual bool IsValid() const = 0;
  virtual bool IsEmpty() const { return false; }  // a text without characters, a selection without members
  virtual int GetImageObjNum() const { return -1; }

  // Returns the box of the object in page space, before its own rotation. With `expand` that of a text
  // includes the margin of its frame.
  virtual CJXQ_FloatRect GetObjectRect(bool expand = true) const = 0;
  // Returns the bounding box of the rotated object. With `with_owner` it includes the table around the
  // content of a cell.
  virtual CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const = 0;
  virtual void Reset() = 0;

  // Returns all objects that a text or table consists of, on the page or off it.
  virtual std::vector<CJXQPDF_PageObject*> GetObjects() const { return {}; }
  // Moves it with its objects and with all that it remembers. `by` is a way on the page.
  virtual void MoveBy(CJXQ_PointF /*by*/) {}

  virtual CJXQPDF_FormObject* GetParentFormObject() const { return nullptr; }
  virtual CJXQPDF_PageObject* GetPageObject() const { return nullptr; }
  // Returns the index of its lowest or of its topmost object in the page's list; -1 if the page has none of
  // them.
  virtual int GetObjectIndex(bool lowest) const;
  // Returns the index above which an object must be placed to cover this one completely.
  virtual int GetHighestObjectIndex() const { return GetObjectIndex(/*lowest=*/false); }

  virtual bool IsTextHandle() const { return false; }
  virtual bool IsImageHandle() const { return false; }
  virtual bool IsTableHandle() const { return false; }
  virtual bool IsPathHandle() const { return false; }
  virtual bool IsShadingHandle() const { return false; }
  virtual bool IsMixedHandle() const { return false; }

  virtual void DestroyPageObject() {}
  virtual void SetModified(bool /*modified*/) {}
  virtual bool IsModified() const { return false; }

 protected:
  CJXQPDF_EditHandle(editors::Kind handle_kind, CPDFSDK_ViewPage* handle_page)
      : kind(handle_kind), page(handle_page) {}

  static constexpr float kFrameBand = 0.5f;
  // The frame is `band` wide on either side of the rectangle.
  static Hit HitRect(const CJXQ_FloatRect& rect, CJXQ_PointF point, float band);
};

namespace editors {

// The position that an object had in its list. The neighbours may have been destroyed: they are only
// compared.
struct ListPlace {
  static ListPlace Of(const CJXQPDF_PageObjects& list, size_t index);
  // Returns whether both neighbours are still where they were, so that the object can return between them.
  bool IsAsItWas(const CJXQPDF_PageObjects& list) const;

  size_t index = 0;
  const CJXQPDF_PageObject* below = nullptr;
  const CJXQPDF_PageObject* above = nullptr;
};

}  // namespace editors

// The handle of an image, a path or a shading.
class CJXQPDF_ObjectEditHandle : public CJXQPDF_EditHandle {
 public:
  ~CJXQPDF_ObjectEditHandle() override;

  // The edited object. It belongs to the page or a form, or to `off_page` while it is removed.
  CJXQPDF_PageObject* object = nullptr;
  std::unique_ptr<CJXQPDF_PageObject> off_page;
  // Lets the page know where the object stood when it was removed last; null if it was part of a form.
  std::shared_ptr<const void> kept_place;
  // Owns `form` while another form replaces it on the page.
  std::unique_ptr<CJXQPDF_PageObject> form_off_page;

  // Returns the list of objects that the object belongs to, even while it is removed: the page's or its
  // form's. Null without a page.
  CJXQPDF_PageObjects* GetObjectList() const;
  // Removes the object from its list and keeps it. Returns its former index.
  std::optional<size_t> TakeObjectOff();
  // Returns a removed object to its list: between its former neighbours, or at this index if they have
  // changed. False if it was not removed.
  bool PutObjectBack(size_t index);

  // Where the object, or its form, was removed last.
  std::optional<editors::ListPlace> last_place;

  bool IsValid() const override { return page && object; }
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override { layer = 0; }
  std::vector<CJXQPDF_PageObject*> GetObjects() const override;
  void MoveBy(CJXQ_PointF by) override;
  CJXQPDF_FormObject* GetParentFormObject() const override { return form; }
  CJXQPDF_PageObject* GetPageObject() const override { return object; }
  // Destroys the object, wherever it is. This can't be undone.
  void DestroyPageObject() override;

 protected:
  using CJXQPDF_EditHandle::CJXQPDF_EditHandle;
  // Returns whether the box of the object ends at its clip path.
  virtual bool IsClipped() const { return true; }
};

class CJXQPDF_ImageEditHandle final : public CJXQPDF_ObjectEditHandle {
 public:
  explicit CJXQPDF_ImageEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_ObjectEditHandle(editors::Kind::Image, handle_page) {}
  CJXQPDF_ImageObject* GetImage() const { return object ? object->AsImage() : nullptr; }
  bool IsImageHandle() const override { return true; }
  int GetImageObjNum() const override;
};

class CJXQPDF_PathEditHandle final : public CJXQPDF_ObjectEditHandle {
 public:
  explicit CJXQPDF_PathEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_ObjectEditHandle(editors::Kind::Path, handle_page) {}
  CJXQPDF_PathObject* GetPath() const { return object ? object->AsPath() : nullptr; }
  bool IsPathHandle() const override { return true; }
  Hit HitTest(CJXQ_PointF point, float tolerance = 1) const override;
};

class CJXQPDF_ShadingEditHandle final : public CJXQPDF_ObjectEditHandle {
 public:
  explicit CJXQPDF_ShadingEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_ObjectEditHandle(editors::Kind::Shading, handle_page) {}
  CJXQPDF_ShadingObject* GetShading() const { return object ? object->AsShading() : nullptr; }
  bool IsShadingHandle() const override { return true; }
  // A shading without a clip path covers the whole page, and is never hit.
  Hit HitTest(CJXQ_PointF point, float tolerance = 1) const override;

 protected:
  bool IsClipped() const override { return false; }
};

// The handle of a block of text. Once the block was edited, `section` tells what it contains, not the record.
class CJXQPDF_TextEditHandle : public CJXQPDF_EditHandle {
 public:
  explicit CJXQPDF_TextEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_TextEditHandle(editors::Kind::Text, handle_page) {}
  ~CJXQPDF_TextEditHandle() override;

  std::shared_ptr<IJXQPDF_PageSectionEdit> section;  // null until the block is edited

  const TextBoxBlock& GetTextBoxRecord() const;
  void SetTextBoxRecord(TextBoxBlock record);
  CJXQ_FloatRect GetOwnerRect() const;  // empty without an owner
  // Returns the box of the text without the margin of its frame.
  CJXQ_FloatRect GetTextRect() const;

  void SetPage(CPDFSDK_ViewPage* new_page) override;
  float GetRotation() const override;
  Hit HitTest(CJXQ_PointF point, float tolerance = 1) const override;
  bool IsValid() const override { return page; }
  bool IsEmpty() const override;
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override;
  std::vector<CJXQPDF_PageObject*> GetObjects() const override;
  void MoveBy(CJXQ_PointF by) override;
  int GetObjectIndex(bool lowest) const override;
  bool IsTextHandle() const override { return true; }
  void SetModified(bool modified) override;
  bool IsModified() const override;

 protected:
  CJXQPDF_TextEditHandle(editors::Kind handle_kind, CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_EditHandle(handle_kind, handle_page) {}

 private:
  TextBoxBlock record_;
};

namespace editors {

// Returns null for anything but a text that is being edited.
CJXQPDF_PageSectionEdit* SectionOf(const CJXQPDF_EditHandle& handle);

}  // namespace editors

// The handle of text that was recognised in a scan. The part of the scan behind it moves with it.
class CJXQPDF_ScannedTextEditHandle final : public CJXQPDF_TextEditHandle {
 public:
  explicit CJXQPDF_ScannedTextEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_TextEditHandle(editors::Kind::ScannedText, handle_page) {
    flags = editors::handle_flag::kRestoreState;
  }

  CJXQPDF_ImageObject* background = nullptr;                // on the page
  int background_index = -1;                                // in the page's list
  std::unique_ptr<CJXQPDF_PageObject> off_page_background;  // owns it while it is removed

  CJXQ_FloatRect GetBackgroundRect() const;  // empty without a background
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override;
  CJXQPDF_PageObject* GetPageObject() const override;
};

// The handle of several objects on one page that are selected together.
class CJXQPDF_MixedEditHandle final : public CJXQPDF_EditHandle {
 public:
  using Members = std::vector<std::weak_ptr<CJXQPDF_EditHandle>>;
  // What an undo item remembers of a selection.
  struct Snapshot {
    CPDFSDK_ViewPage* page = nullptr;
    uint32_t flags = 0;
    int layer = 0;
    Members members;
  };

  explicit CJXQPDF_MixedEditHandle(CPDFSDK_ViewPage* handle_page = nullptr)
      : CJXQPDF_EditHandle(editors::Kind::Mixed, handle_page) {}

  // Returns the members that still exist. The list is a copy, since changes of members may change the
  // selection.
  std::vector<std::shared_ptr<CJXQPDF_EditHandle>> GetMembers() const;
  size_t CountMembers() const { return GetMembers().size(); }
  CJXQPDF_EditHandle* MemberAt(int index) const;  // null beyond the ends

  // Returns false for an object of another page. Adding a selection does nothing, but returns true.
  bool AddMember(CJXQPDF_EditHandle* handle);
  bool RemoveMember(CJXQPDF_EditHandle* handle);
  bool ToggleMember(CJXQPDF_EditHandle* handle);
  bool HasMember(const CJXQPDF_EditHandle* handle) const;
  void ClearMembers();
  // Returns nothing if the members are of several kinds. Scanned text counts as text, and scanned images as
  // images.
  std::optional<editors::Kind> GetCommonKind() const;
  std::vector<std::shared_ptr<CJXQPDF_EditHandle>> GetMembersByLayer();
  void SetMembersPage(CPDFSDK_ViewPage* new_page);
  void MarkAllActive();
  void SortMembersByLayer();
  // Sorts them from the bottom of the page to its top, and from left to right.
  void SortMembersByPosition();
  CJXQ_FloatRect GetMembersRect() const;

  Snapshot TakeSnapshot() const { return {page, flags, layer, members_}; }
  void Restore(const Snapshot& snapshot);

  void SetPage(CPDFSDK_ViewPage* new_page) override;
  bool IsValid() const override { return page && !IsEmpty(); }
  bool IsEmpty() const override;
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override;
  bool IsMixedHandle() const override { return true; }

 private:
  Members members_;
};
