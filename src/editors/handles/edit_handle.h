#pragma once

// One thing on a page that can be edited: an object, a block of text, a table, or several of them selected
// together. Editors keep no geometry of their own; they ask the handle.
//
// The registry alone owns handles. Whoever keeps one beyond an event, an undo item say, keeps a weak pointer:
// the page may be closed in the meantime.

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

// Each kind has an editor. Scanned images have image handles, and clip paths are edited on the handles of
// what they clip.
enum class Kind {
  Text = 0,
  Image = 1,
  Path = 2,
  Shading = 3,
  Mixed = 4,  // several things selected together
  ScannedText = 5,
  ScannedImage = 6,
  ClipPath = 7,
  Table = 8,
};
inline constexpr int kKindCount = 9;

// Bits of CJXQPDF_EditHandle::flags.
namespace handle_flag {
inline constexpr uint32_t kActive = 0x1;        // dragged, or one of several that are selected
inline constexpr uint32_t kNewText = 0x2;       // an empty block that was just made; it may not stay
inline constexpr uint32_t kDeleted = 0x4;       // off its page, until that is undone
inline constexpr uint32_t kFocus = 0x10;        // being edited
inline constexpr uint32_t kHover = 0x20;        // under the pointer
inline constexpr uint32_t kWrittenBack = 0x40;  // text: the page shows what was edited last
inline constexpr uint32_t kDeleteMark = 0x80;
inline constexpr uint32_t kReserved = 0x100;
inline constexpr uint32_t kRebuildOnDeselect = 0x200;  // scanned text
inline constexpr uint32_t kRestoreState = 0x400;       // scanned text
inline constexpr uint32_t kHidden = 0x800;
inline constexpr uint32_t kTableEditing = 0x1000;
}  // namespace handle_flag

// Grown on all sides by what the frame around a text leaves free. An empty box stays as it is.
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
  CPDFSDK_ViewPage* page;  // that it lies on; null only for a selection without members
  CJXQPDF_FormObject* form =
      nullptr;         // on the page, and holds the object; null if that lies on the page itself
  CJXQ_Matrix matrix;  // from that form's space to the page's
  int form_depth = 0;  // 1 within a form
  uint32_t flags = 0;
  int layer = 0;                            // its place in the drawing order; set by SetLayer
  int cell_row = -1, cell_column = -1;      // of the table cell whose content this is
  CJXQ_FloatRect track_rect;                // where it is being dragged to; all zero otherwise
  std::weak_ptr<CJXQPDF_EditHandle> owner;  // the table, for the content of a cell

  bool Has(uint32_t any_of) const { return (flags & any_of) != 0; }
  CJXQPDF_EditHandle* GetOwner() const { return owner.lock().get(); }
  CJXQPDF_Page* GetPDFPage() const;  // null without a page
  void SetTrackRect(const CJXQ_FloatRect& rect) { track_rect = rect; }

  virtual void SetLayer(int new_layer) { layer = new_layer; }
  virtual void SetPage(CPDFSDK_ViewPage* new_page) { page = new_page; }
  virtual float GetRotation() const { return 0; }  // degrees

  struct Hit {
    bool inside = false;
    bool on_frame = false;
  };
  // `tolerance` is a scale: the larger, the narrower the band around a path that counts as its frame.
  virtual Hit HitTest(CJXQ_PointF point, float tolerance = 1) const;

  bool IsRemoved() const;
  virtual bool IsValid() const = 0;
  virtual bool IsEmpty() const { return false; }  // a text without characters, a selection without members
  virtual int GetImageObjNum() const { return -1; }

  // In page space, before any rotation of its own; `expand` leaves free what the frame around a text needs.
  virtual CJXQ_FloatRect GetObjectRect(bool expand = true) const = 0;
  // With its rotation; `with_owner` includes the table around the content of a cell.
  virtual CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const = 0;
  virtual void Reset() = 0;

  virtual CJXQPDF_FormObject* GetParentFormObject() const { return nullptr; }
  virtual CJXQPDF_PageObject* GetPageObject() const { return nullptr; }
  // Its place in the page's list of objects: of its lowest object, or of its highest. -1 if it is not there.
  virtual int GetObjectIndex(bool lowest) const;
  // Of all that must be beneath a thing that is put on top of this one.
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
  // `band` is how far the frame reaches on either side of the rectangle.
  static Hit HitRect(const CJXQ_FloatRect& rect, CJXQ_PointF point, float band);
};

namespace editors {

// Where an object stood in its list. Its neighbours are only compared: they may be gone.
struct ListPlace {
  static ListPlace Of(const CJXQPDF_PageObjects& list, size_t index);
  // For an object that is in no list now: whether both neighbours stand as they did.
  bool IsAsItWas(const CJXQPDF_PageObjects& list) const;

  size_t index = 0;
  const CJXQPDF_PageObject* below = nullptr;
  const CJXQPDF_PageObject* above = nullptr;
};

}  // namespace editors

// An image, path or shading.
class CJXQPDF_ObjectEditHandle : public CJXQPDF_EditHandle {
 public:
  ~CJXQPDF_ObjectEditHandle() override;

  // What is edited. A list of objects owns it, or, while it is in none, `off_page`.
  CJXQPDF_PageObject* object = nullptr;
  std::unique_ptr<CJXQPDF_PageObject> off_page;
  // `form`, once another one has taken its place on the page.
  std::unique_ptr<CJXQPDF_PageObject> form_off_page;

  // The list that the object belongs to, be it there or not: the page's or its form's. Null without a page.
  CJXQPDF_PageObjects* GetObjectList() const;
  // Takes the object out of its list and keeps it. Answers its former place.
  std::optional<size_t> TakeObjectOff();
  // Puts it back, to its old place if its neighbours are still there, else to this one. False if it was not
  // off.
  bool PutObjectBack(size_t index);

  // From where the object, or its form, was taken last.
  std::optional<editors::ListPlace> last_place;

  bool IsValid() const override { return page && object; }
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override { layer = 0; }
  CJXQPDF_FormObject* GetParentFormObject() const override { return form; }
  CJXQPDF_PageObject* GetPageObject() const override { return object; }
  // For good, wherever the object is.
  void DestroyPageObject() override;

 protected:
  using CJXQPDF_EditHandle::CJXQPDF_EditHandle;
  // Whether the object's clip hides what lies outside it.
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
  // A shading without a clip covers the whole page, and is never hit.
  Hit HitTest(CJXQ_PointF point, float tolerance = 1) const override;

 protected:
  bool IsClipped() const override { return false; }
};

// A block of text. Once it is edited, its section editor knows better than the record what it holds.
class CJXQPDF_TextEditHandle : public CJXQPDF_EditHandle {
 public:
  explicit CJXQPDF_TextEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_TextEditHandle(editors::Kind::Text, handle_page) {}
  ~CJXQPDF_TextEditHandle() override;

  std::shared_ptr<IJXQPDF_PageSectionEdit> section;  // null until the block is edited

  const TextBoxBlock& GetTextBoxRecord() const;
  void SetTextBoxRecord(TextBoxBlock record);
  CJXQ_FloatRect GetOwnerRect() const;  // all zero without an owner
  // The text's box, not widened.
  CJXQ_FloatRect GetTextRect() const;

  void SetPage(CPDFSDK_ViewPage* new_page) override;
  float GetRotation() const override;
  Hit HitTest(CJXQ_PointF point, float tolerance = 1) const override;
  bool IsValid() const override { return page; }
  bool IsEmpty() const override;
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override;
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

// Text that was recognised over a scan. The part of the scan behind it is moved with it.
class CJXQPDF_ScannedTextEditHandle final : public CJXQPDF_TextEditHandle {
 public:
  explicit CJXQPDF_ScannedTextEditHandle(CPDFSDK_ViewPage* handle_page)
      : CJXQPDF_TextEditHandle(editors::Kind::ScannedText, handle_page) {
    flags = editors::handle_flag::kRestoreState;
  }

  CJXQPDF_ImageObject* background = nullptr;                // on the page
  int background_index = -1;                                // in the page's list
  std::unique_ptr<CJXQPDF_PageObject> off_page_background;  // the same while it is in no list

  CJXQ_FloatRect GetBackgroundRect() const;  // all zero without one
  CJXQ_FloatRect GetObjectRect(bool expand = true) const override;
  CJXQ_FloatRect GetBoundingRect(bool with_owner = true) const override;
  void Reset() override;
  CJXQPDF_PageObject* GetPageObject() const override;
};

// Several things that are selected together. All lie on one page.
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

  // Those that still exist. A copy: what is done to the members may change the selection.
  std::vector<std::shared_ptr<CJXQPDF_EditHandle>> GetMembers() const;
  size_t CountMembers() const { return GetMembers().size(); }
  CJXQPDF_EditHandle* MemberAt(int index) const;  // null beyond the ends

  // False for a thing on another page. A selection is accepted, but adds nothing.
  bool AddMember(CJXQPDF_EditHandle* handle);
  bool RemoveMember(CJXQPDF_EditHandle* handle);
  bool ToggleMember(CJXQPDF_EditHandle* handle);
  bool HasMember(const CJXQPDF_EditHandle* handle) const;
  void ClearMembers();
  // Nothing if the members are of several kinds. Scanned text counts as text, scanned images as images.
  std::optional<editors::Kind> GetCommonKind() const;
  std::vector<std::shared_ptr<CJXQPDF_EditHandle>> GetMembersByLayer();
  void SetMembersPage(CPDFSDK_ViewPage* new_page);
  void MarkAllActive();
  void SortMembersByLayer();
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
