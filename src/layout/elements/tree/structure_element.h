#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "layout/elements/element.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/tree/structure_attribute.h"
#include "layout/elements/tree/structure_contents.h"
#include "layout/framework/recognize_context.h"

class CJXQ_PrivateData;

namespace layout {

// A destination of the document that leads to an element.
struct LinkEntry {
  int id = 0;
  std::string name;

  bool operator==(const LinkEntry&) const = default;
};

// An inner node of the result: the page, a section, a paragraph, a line, a table, a figure. Made by
// NewStructure, NewLeaf or NewGroup (tree_edit.h).
class CJXQDFLR_StructureElement final : public IJXQDFLR_Element, public AttributeMap {
 public:
  CJXQDFLR_StructureElement(CJXQDFLR_RecognizeContext& context, StructureType type,
                            CJXQDFLR_StructureElement* owner = nullptr);
  ~CJXQDFLR_StructureElement() override;

  CJXQDFLR_StructureElement* AsStructureElement() override { return this; }
  const CJXQDFLR_StructureElement* AsStructureElement() const override { return this; }

  StructureType GetType() const { return type_; }
  bool Is(StructureType type) const { return type_ == type; }
  void SetType(StructureType type);
  // The number is unique in the process, for records that outlive the page. It differs from run to run: let
  // nothing else depend on it.
  int GetSerial() const { return serial_; }

  // ---- Children

  CJXQDFLR_StructureContents& GetContents() { return contents_; }
  const CJXQDFLR_StructureContents& GetContents() const { return contents_; }
  ContentsKind GetContentsKind() const { return contents_.kind(); }
  bool IsLeaf() const { return contents_.IsLeafKind(); }
  BlockOrientation GetOrientation() const { return contents_.orientation(); }

  // ---- Boxes: the fixed one if there is one, else that around the children

  void SetRect(const CJXQDFLR_Rect& rect);  // an empty one unfixes it
  const CJXQDFLR_Rect& GetFixedRect() const { return fixed_rect_; }
  CJXQDFLR_Rect GetBox(Measure measure, Space space) const override;
  CJXQDFLR_Rect GetTurnedBox(Measure measure, const ElementRectRotation& rotation) const override;

  // ---- What leads here. The entries of a printed table of contents come first.

  std::vector<LinkEntry> GetDestLinks() const;
  std::vector<LinkEntry> GetOutlineLinks() const;
  std::span<const LinkEntry> GetContentsDestLinks() const;
  std::span<const LinkEntry> GetContentsOutlineLinks() const;
  std::span<const CJXQ_WideString> GetOutlineTitles() const;
  void AppendLink(LinkEntry entry);
  void AppendOutlineLink(LinkEntry entry);
  void AppendContentsLink(LinkEntry entry);
  void AppendContentsOutlineLink(LinkEntry entry);
  void AppendOutlineTitle(CJXQ_WideString title);

  int GetOutlineLevel() const { return outline_level_; }
  void SetOutlineLevel(int level) { outline_level_ = std::max(level, 0); }

  // ---- The text that its graphics stand for

  const CJXQDFLR_ElementPartList* FindPartList() const;  // may be null
  CJXQDFLR_ElementPartList& GetPartList();
  int GetPartCount() const;
  std::optional<CJXQDFLR_ElementPart> GetPart(int index) const;

  // Callers of the engine hang their own data on this.
  CJXQ_PrivateData& GetPrivateData();

  // What steps leave for each other. Unlike attributes, these are never copied or shown.
  struct Marks {
    int outline_flag = 0;
    int statistics = 0;
    HeadingRole heading_role = HeadingRole::kNone;
    bool recorded = false;  // among the document's headings or numbered items
    bool detected = false;  // see MarkDetected
  } marks;

 private:
  struct Rarities;

  Rarities& GetRarities();

  StructureType type_;
  const int serial_;
  int outline_level_ = 0;
  CJXQDFLR_StructureContents contents_{*this};
  CJXQDFLR_Rect fixed_rect_;
  mutable std::array<UntilEdited<CJXQDFLR_Rect>, 2> page_boxes_;  // by Measure
  std::unique_ptr<Rarities> rarities_;
};

using IJXQDFLR_StructureElement = CJXQDFLR_StructureElement;

// These views are good until the element's children change: to change them in a loop, use a ChildEdit or a
// copy.
inline StructureSpan Children(const CJXQDFLR_StructureElement& element) {
  return element.GetContents().children();
}
inline StructureSpan MainChildren(const CJXQDFLR_StructureElement& element) {
  return element.GetContents().main();
}
inline StructureSpan LeadingChildren(const CJXQDFLR_StructureElement& element) {
  return element.GetContents().leading();
}
// Returns the content of a leaf; for all the content below any element see tree_walk.h.
inline ElementSpan Content(const CJXQDFLR_StructureElement& element) {
  return element.GetContents().content();
}

// It stands for a region that a detection service has named.
inline void MarkDetected(CJXQDFLR_StructureElement& element) {
  element.SetAttr(attr::kLRMode, LRMode::kDetected);
  element.marks.detected = true;
}

}  // namespace layout
