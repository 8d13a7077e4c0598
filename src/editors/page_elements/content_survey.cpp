/*
 * Finds the parts of a content stream that show elements of one kind, so that they can be cut out
 * without disturbing the rest. Surveyor reads statement by statement and keeps a stack of groups,
 * one for each open "q" or marked-content sequence. When a group closes, Close decides whether it
 * can go as a whole and passes on to the group around it what it showed and changed. What is still
 * open at the end is counted, so that a caller knows whether content can follow.
 */
#include "editors/page_elements/content_survey.h"

#include <algorithm>
#include <memory>

#include "base/limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/content/content_lexer.h"

namespace editors {

static const CJXQPDF_Dictionary* FindNote(const CJXQPDF_Dictionary* form) {
  const CJXQPDF_Dictionary* const pieces = form ? form->GetDictFor("PieceInfo") : nullptr;
  return pieces ? pieces->GetDictFor("ADBE_CompoundType") : nullptr;
}

bool ElementKind::IsOwnerOf(const CJXQPDF_Dictionary* form) const {
  const CJXQPDF_Dictionary* const note = FindNote(form);
  return note && note->GetConstStringFor("Private") == owner;
}

// With `needs_note` any note will do; its owner is not compared here.
bool ElementKind::IsArtifact(std::string_view subtype, const CJXQPDF_Dictionary* form) const {
  return IsSubtype(subtype) && (!needs_note || FindNote(form));
}

namespace {

// Both tables are searched by bisection and must stay sorted by byte value: "B*" comes before
// "BI", and capitals before small letters.
constexpr std::string_view kPaints[] = {"\"", "'", "B",  "B*", "BI", "F", "S", "TJ",
                                        "Tj", "b", "b*", "f",  "f*", "s", "sh"};
// Paths end with their painting, positions of text with the text object.
constexpr std::string_view kPassing[] = {"BX", "DP", "EX", "MP", "T*", "TD", "Td", "Tm",
                                         "c",  "h",  "l",  "m",  "n",  "re", "v",  "y"};

class Surveyor {
 public:
  // The one group made here stands for the content outside all others. Close never removes it, so
  // `groups_.back()` is always valid.
  Surveyor(std::string_view content, const CJXQPDF_Dictionary* resources, const ElementKind& kind)
      : content_(content), lexer_(content), resources_(resources), kind_(kind), groups_(1) {}

  ContentSurvey Run() {
    // Once this is too deep the loop stops, and the ranges and names found cover only the content
    // up to there.
    while (!survey_.is_too_deep) {
      // White space is passed over first, so that a cut begins at the first operand.
      start_ = lexer_.GetPosition();
      while (start_ < content_.size() && pdf::IsWhiteSpace(content_[start_])) ++start_;
      const std::string_view name = lexer_.ReadStatement(operands_);
      if (name.empty()) break;
      Read(name);
      survey_.end = lexer_.GetPosition();
    }
    // The outermost group is of kind Content and counts as neither.
    for (const Group& group : groups_) {
      survey_.open_saves += group.kind == Group::Save;
      survey_.open_marks += group.kind == Group::Mark;
    }
    // Changes within a "q" that is still open are not in here; `open_saves` tells of those.
    survey_.changes_state = groups_[0].changes_state;
    // The result is moved out, so a Surveyor is good for one run.
    return std::move(survey_);
  }

 private:
  // What lies between "q" and "Q", or between the ends of a marked-content sequence.
  struct Group {
    enum Kind : uint8_t { Content, Save, Mark };
    Kind kind = Content;
    size_t start = 0;
    // Index of the first range found since the group was opened. If the whole group is cut out,
    // the ranges from there on are replaced by it.
    size_t first_cut = 0;
    bool shows_elements = false, shows_more = false, changes_state = false;
    bool is_artifact = false;
    std::string subtype = {};
  };

  void Read(std::string_view name) {
    if (name == "q") {
      Open(Group::Save);
    } else if (name == "BMC" || name == "BDC") {
      ReadMark(name == "BDC");
    } else if (name == "Q") {
      Close(Group::Save);
    } else if (name == "EMC") {
      Close(Group::Mark);
    } else if (name == "Do") {
      ReadShownObject();
    } else if (name == "BT" || name == "ET") {
      survey_.in_text = name == "BT";
    } else if (std::ranges::binary_search(kPaints, name)) {
      groups_.back().shows_more = true;
      if (name == "BI") SkipInlineImage();
    } else if (!std::ranges::binary_search(kPassing, name)) {
      // Whatever is in neither table counts as a change of state, be it "cm", "rg" or an operator
      // that nobody knows. That way doubt leads to smaller cuts.
      groups_.back().changes_state = true;
    }
  }

  Group& Open(Group::Kind kind) {
    // The stack includes the outermost group, so with a limit of 2 the third opening is the one
    // too many.
    survey_.is_too_deep = groups_.size() > base::limits::kMaxSavedStates;
    return groups_.emplace_back(Group{.kind = kind, .start = start_, .first_cut = survey_.elements.size()});
  }

  void ReadMark(bool has_properties) {
    // Operands count from the last: in "/Artifact /P0 BDC" the properties are number 0 and the tag
    // is number 1. With "BMC" the tag is the last operand.
    const std::string tag(operands_.GetString(has_properties ? 1 : 0));
    std::string subtype = {};
    bool has_dictionary = false;
    if (const std::unique_ptr<CJXQPDF_Dictionary> direct = operands_.TakeDictionary()) {
      has_dictionary = true;
      subtype = direct->GetConstStringFor("Subtype");
    } else if (has_properties && resources_) {
      const CJXQPDF_Dictionary* const all = resources_->GetDictFor("Properties");
      const CJXQPDF_Dictionary* const named = all ? all->GetDictFor(operands_.GetString(0)) : nullptr;
      has_dictionary = named != nullptr;
      if (named) subtype = named->GetConstStringFor("Subtype");
    }
    Group& group = Open(Group::Mark);
    // An artifact without properties does not count as one, just as in IsElement for page objects.
    group.is_artifact = tag == "Artifact" && has_dictionary;
    group.subtype = std::move(subtype);
  }

  // Closes the innermost group of this kind, even if groups of the other kind were opened within
  // it and are still open.
  void Close(Group::Kind kind) {
    size_t at = groups_.size() - 1;
    while (at > 0 && groups_[at].kind != kind) --at;
    // An end without a beginning. A stray "Q" may restore anything, so the state counts as
    // changed.
    if (at == 0) {
      survey_.missing_saves += kind == Group::Save;
      groups_.back().changes_state = true;
      return;
    }
    // Sequences may overlap. Then nothing larger than the shown form can be cut out.
    const bool is_nested = at + 1 == groups_.size();
    for (size_t i = at; !is_nested && i < groups_.size(); ++i) groups_[i].shows_more = true;
    // A copy, because the group is erased before its results are used.
    const Group group = groups_[at];
    groups_.erase(groups_.begin() + static_cast<std::ptrdiff_t>(at));
    Group& outer = groups_[at - 1];
    // "q 1 0 0 1 5 5 cm /Fm0 Do Q" goes as a whole, since "Q" undoes the "cm" anyway. A marked
    // sequence that changes the state must stay, as later content relies on the change; then only
    // "/Fm0 Do" is cut.
    if (group.shows_elements && !group.shows_more && (kind == Group::Save || !group.changes_state)) {
      survey_.elements.resize(group.first_cut);
      survey_.elements.push_back({group.start, lexer_.GetPosition()});
    }
    outer.shows_elements |= group.shows_elements;
    outer.shows_more |= group.shows_more;
    // "Q" takes back changes of state, "EMC" does not.
    outer.changes_state |= kind == Group::Mark && group.changes_state;
  }

  void ReadShownObject() {
    const std::string name(operands_.GetString(0));
    const CJXQPDF_Dictionary* const all = resources_ ? resources_->GetDictFor("XObject") : nullptr;
    const CJXQPDF_Dictionary* const shown = all ? all->GetDictFor(name) : nullptr;
    if (shown && shown->GetConstStringFor("Subtype") == "Form" && IsElement(*shown)) {
      groups_.back().shows_elements = true;
      survey_.elements.push_back({start_, lexer_.GetPosition()});
      survey_.element_names.insert(name);
    } else {
      groups_.back().shows_more = true;
      // Names that the resources lack end up here too. A name can be in both sets if the form is
      // shown once inside an artifact and once outside.
      survey_.other_names.insert(name);
    }
  }

  // The outermost artifact decides.
  bool IsElement(const CJXQPDF_Dictionary& form) const {
    const auto artifact = std::ranges::find(groups_, true, &Group::is_artifact);
    return artifact != groups_.end() ? kind_.IsArtifact(artifact->subtype, &form) : kind_.IsOwnerOf(&form);
  }

  // The data may hold anything, also "EI": behind the true one there is text again.
  void SkipInlineImage() {
    constexpr size_t kLookAhead = 16;
    lexer_.SkipPastKeyword("ID");
    const auto is_text = [](char byte) { return pdf::IsWhiteSpace(byte) || (byte > ' ' && byte < 0x7F); };
    // Starting one byte further on keeps `at - 1` behind the keyword.
    for (size_t at = content_.find("EI", lexer_.GetPosition() + 1); at != std::string_view::npos;
         at = content_.find("EI", at + 1)) {
      const std::string_view behind = content_.substr(at + 2, kLookAhead);
      if (!pdf::IsWhiteSpace(content_[at - 1]) || (!behind.empty() && !pdf::IsWhiteSpace(behind[0])))
        continue;
      // Image data may contain "EI" between white space by chance. The 16 bytes behind it, or as
      // many as are left, must therefore look like text.
      if (!std::ranges::all_of(behind, is_text)) continue;
      lexer_.SetPosition(at + 2);
      return;
    }
    // Without an end, all the rest counts as image data and the survey stops.
    lexer_.SetPosition(content_.size());
  }

  const std::string_view content_;
  CJXQPDF_ContentLexer lexer_;
  const CJXQPDF_Dictionary* const resources_;
  const ElementKind& kind_;
  std::vector<Group> groups_;
  pdf::OperandStack operands_;
  size_t start_ = 0;
  ContentSurvey survey_;
};

}  // namespace

ContentSurvey SurveyContent(std::string_view content, const CJXQPDF_Dictionary* resources,
                            const ElementKind& kind) {
  return Surveyor(content, resources, kind).Run();
}

}  // namespace editors
