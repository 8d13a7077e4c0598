/*
 * Takes snapshots of which rows stand below which nodes and what data they are bound to, reduces
 * two snapshots to the nodes that differ, and puts a form back into either state. ReadRows gives a
 * flat list with parents before their rows, CompareRows turns two such lists into maps, and
 * RestoreRows applies one of them. The maps hold bare node pointers, so restoring relies on
 * unlinked nodes staying alive.
 */
#include "xfa/application/form_rows.h"

#include <algorithm>
#include <ranges>

#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"

using enum XfaElement;

namespace xfa {
namespace {

bool IsRow(const CXFA_Node& node) {
  if (node.IsIn(kDatasetsPacket)) return true;
  return (node.IsContainer() || node.Is(kInstanceManager)) && !node.Is(kPageSet) &&
         !node.TestFlag(kNodeLayoutMade);
}

std::vector<CXFA_Node*> RowsBelow(const CXFA_Node& parent) {
  std::vector<CXFA_Node*> rows;
  for (CXFA_Node& child : parent.Children()) {
    if (IsRow(child)) rows.push_back(&child);
  }
  return rows;
}

FormRows ByNode(const std::vector<FormRow>& rows) {
  FormRows nodes;
  for (const FormRow& row : rows) {
    nodes[row.node].data = row.data;
    // Works because a parent precedes its rows in the list. The parents of the packets' roots are
    // not listed and get no entry.
    if (nodes.contains(row.parent)) nodes[row.parent].children.push_back(row.node);
  }
  return nodes;
}

FormRows ChangedNodes(const FormRows& nodes, const FormRows& others) {
  FormRows changed;
  for (const auto& [node, rows] : nodes) {
    const auto other = others.find(node);
    // A node that the other side lacks counts as changed too. If a third row is added to a parent,
    // the older map has the parent with two children, the newer one has it with three and the new
    // row besides.
    if (other == others.end() || other->second != rows) changed.emplace(node, rows);
  }
  return changed;
}

void Bind(CXFA_Node& container, CXFA_Node* data) {
  CXFA_Node* const former = container.GetBoundDataNode();
  if (former == data) return;
  // Both ends store the link, so the former data node has to forget the container as well.
  if (former) former->RemoveBoundNode(container);
  container.SetBoundDataNode(data);
  if (data) data->AddBoundNode(container);
}

}  // namespace

std::vector<FormRow> ReadRows(XfaDocument& document) {
  std::vector<FormRow> rows;
  for (const CJXQ_WideView packet : {u"form", u"data"}) {
    CXFA_Node* const root = document.GetPacket(packet);
    for (CXFA_Node* node = root; node;) {
      const bool is_row = node == root || IsRow(*node);
      if (is_row) rows.push_back({node, node->GetParent(), node->GetBoundDataNode()});
      const bool may_hold_rows = is_row && !node->Is(kField);  // which has many other parts
      node = node->GetNextInOrder(*root, /*enter=*/may_hold_rows);
    }
  }
  return rows;
}

std::pair<FormRows, FormRows> CompareRows(const std::vector<FormRow>& before,
                                          const std::vector<FormRow>& after) {
  if (before == after) return {};
  const FormRows old_nodes = ByNode(before), new_nodes = ByNode(after);
  return {ChangedNodes(old_nodes, new_nodes), ChangedNodes(new_nodes, old_nodes)};
}

const CXFA_Node* FindLostRow(const FormRows& rows, const CXFA_Node& node) {
  // Climbs from the node, so the innermost lost row is found. A parent that is not in the map is
  // passed over.
  for (const CXFA_Node* part = &node; part->GetParent(); part = part->GetParent()) {
    const auto parent = rows.find(part->GetParent());
    if (parent != rows.end() && IsRow(*part) && std::ranges::count(parent->second.children, part) == 0)
      return part;
  }
  return nullptr;
}

void RestoreRows(XfaDocument& document, const FormRows& rows) {
  bool has_changed = false;
  for (const auto& [parent, wanted] : rows) {  // first, since rows may have moved from one to another
    const std::vector<CXFA_Node*> present = RowsBelow(*parent);
    // The next loop only appends, so all rows from the first difference on are taken out. With A,
    // B, C present and A, C wanted, B and C are unlinked and C is appended again.
    const auto first_other = std::ranges::mismatch(present, wanted.children).in1;
    for (CXFA_Node* const child : std::ranges::subrange(first_other, present.end()))
      parent->UnlinkChild(*child, /*notify=*/true);
    has_changed |= present != wanted.children;
  }
  for (const auto& [parent, wanted] : rows) {
    for (CXFA_Node* const child : wanted.children) {
      if (!child->GetParent()) parent->AppendChild(*child);
    }
  }
  for (const auto& [node, wanted] : rows) Bind(*node, wanted.data);
  CXFA_Node* const form = document.GetPacket(u"form");
  if (form && has_changed) document.EnsureLayoutProcessor()->MarkContainerChanged(*form);
}

}  // namespace xfa
