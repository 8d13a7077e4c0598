#pragma once

// Which rows a form has, and which data they show. Documents keep all nodes, so rows that were deleted can
// come back with all that was typed there.

#include <unordered_map>
#include <utility>
#include <vector>

#include "xfa/fwd.h"

namespace xfa {

// A container of the form, or a node of its data.
struct FormRow {
  CXFA_Node* node;
  CXFA_Node* parent;
  CXFA_Node* data;  // that a container shows
  bool operator==(const FormRow&) const = default;
};

// Reads all in their order, but not what the layout adds to the form.
std::vector<FormRow> ReadRows(XfaDocument& document);

struct RowsOfNode {
  std::vector<CXFA_Node*> children;
  CXFA_Node* data = nullptr;
  bool operator==(const RowsOfNode&) const = default;
};
using FormRows = std::unordered_map<CXFA_Node*, RowsOfNode>;

// Returns the nodes whose children or data have changed, as they were and as they are.
std::pair<FormRows, FormRows> CompareRows(const std::vector<FormRow>& before,
                                          const std::vector<FormRow>& after);
// Returns the container with the node that the form would lose if it had these rows. Null if the node stays.
const CXFA_Node* FindLostRow(const FormRows& rows, const CXFA_Node& node);
// Must be called within an event, so that calculations and the layout follow.
void RestoreRows(XfaDocument& document, const FormRows& rows);

}  // namespace xfa
