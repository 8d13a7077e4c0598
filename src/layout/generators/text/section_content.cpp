/*
 * Sorts a section's elements into upright text, turned text by angle, text of unusual size,
 * annotation text, links and other content. Each element is first filed by itself; Finish then
 * looks at the groups as a whole and moves some back into the upright text, which is possible only
 * once all elements have been added. Its steps depend on their order, as each one tests which
 * groups the earlier ones have left. Sifting lone signs out of the finished text is a separate
 * step that works on the result. Lists hold plain pointers to the elements.
 */
#include "layout/generators/text/section_content.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/generators/text/text_checks.h"
#include "layout/generators/text/text_line.h"

namespace layout {
namespace {

constexpr int kOnItsSide = 270;

// The two tests meet without overlap: 5 and 355 degrees are still upright, 6 and 354 are small
// angles, and 16 is neither.
bool IsUprightAngle(int angle) { return angle <= 5 || angle >= 355; }
bool IsSmallAngle(int angle) { return base::InRange(angle, 6, 15) || base::InRange(angle, 345, 354); }

// In whole degrees.
int CommonDegreesAskew(ElementSpan elements) {
  std::vector<AskewText> texts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsText())
      texts.push_back({DegreesAskew(element->GetMatrix()), element->GetCharIntRange().Length()});
  }
  // The qualified name is needed: without it the function of this anonymous namespace would hide
  // the one that takes the weighted list. The weight is the number of characters, so long texts
  // count for more.
  return base::RoundToInt(layout::CommonDegreesAskew(std::move(texts)));
}

// Turns a small negative angle into a map key: -2 becomes 358, while 3 stays 3.
constexpr int FullCircle(int angle) { return (angle + 360) % 360; }

std::optional<TextSize> FindUnusualSize(const CJXQDFLR_ContentElement& text, float usual_size) {
  constexpr float kManyTimes = 6.5f;
  const float size = GetElementFontSize(text).value_or(kNaN);
  // An unknown size is NaN, fails every comparison and so counts as usual. With a usual size of
  // 10, text of 80 is oversized, being above both 75 and 65; with a usual size of 13 the limit is
  // 84.5 and it is not. Text of 0.9 is undersized beside 10, since 10 exceeds 5.85.
  if (size > 300 || (size > 75 && size > kManyTimes * usual_size) ||
      (size > 115 && text.LetsContentShowThrough())) {
    return TextSize::kOversized;
  }
  return size < 1 && usual_size > kManyTimes * size ? std::optional(TextSize::kUndersized) : std::nullopt;
}

// Sorts the elements one by one, and then takes small groups of turned text back into the upright text.
class ContentSorter {
 public:
  ContentSorter(const CJXQDFLR_StructureElement& section, float usual_size)
      : edition_(section.GetVersion()), sizes_matter_(!HasWtmhDecoration(section)), usual_size_(usual_size) {}

  void Add(CJXQDFLR_ContentElement& element) {
    if (element.IsText()) {
      AddText(element);
    } else if (HasPathOrImageParts(element)) {
      // Must come before the ShowsText test, which accepts these graphics too. They wait here
      // because their group depends on where the real text ends up.
      text_graphics_.push_back(&element);
    } else if (ShowsText(element)) {
      content_.text.push_back(&element);
    } else if (element.IsAnnotation() && (IsLinkOrMarkupAnnotElement(element) || HasPopupAnnot(element))) {
      content_.links_and_markup.push_back(&element);
    } else {
      content_.others.push_back(&element);
    }
  }

  SectionContent Finish() {
    const auto& by_angle = content_.by_angle;
    LevelAskewText();
    // Graphics follow the text: if all of it stands at one angle, they join that group. This comes
    // after the levelling, which may just have moved the upright text to such a group.
    MoveBehind(
        content_.text.empty() && by_angle.size() == 1 ? content_.by_angle.begin()->second : content_.text,
        text_graphics_);
    // Without vertical script in the section, Western text on its side is simply turned text. It
    // has to be in its group before the join below, so that it is united with text at nearly the
    // same angle.
    if (!has_vertical_script_ && !on_its_side_.empty())
      MoveBehind(content_.by_angle[kOnItsSide], on_its_side_);
    for (const int quarter_turn : {90, 180, 270}) JoinTextNear(quarter_turn);
    SetAsideTextBesideVertical();
    // With several angles and no upright text there is nothing to take groups back into. Otherwise
    // the text of a lone annotation stands in as the section's text.
    if (content_.text.empty() && on_its_side_.empty()) {
      if (by_angle.size() > 1) return std::move(content_);
      if (content_.annotation_texts.size() == 1) {
        content_.text = std::move(content_.annotation_texts[0].elements);
        content_.annotation_texts.clear();
      }
    }
    TakeBackSlightlyTurned();
    TakeBackTextOnItsSide();
    TakeBackSignsOnTheirHeads();
    TakeBackOverlapping();
    return std::move(content_);
  }

 private:
  void AddText(CJXQDFLR_ContentElement& element) {
    constexpr PerEdition<bool> kAnnotationsAtAnyAngle{.full = false, .lite = true};
    // Text set apart by size is not counted below and does not tell whether the section has
    // vertical script. In the lite edition the same holds for annotation text at any angle; in the
    // full edition annotations get just the text that counts as upright.
    if (const auto size = sizes_matter_ ? FindUnusualSize(element, usual_size_) : std::nullopt) {
      content_.by_size[*size].push_back(&element);
      return;
    }
    if (kAnnotationsAtAnyAngle[edition_] && AddToAnnotation(element)) return;

    ++text_count_;
    has_vertical_script_ |= TextElementHasCjkChar(element) || IsMostlyMongolianElement(element);
    const int angle = MatrixQuarterTurnAngle(element.GetMatrix());
    if (IsUprightAngle(angle) || IsRotatedMongolianText(element)) {
      if (!AddToAnnotation(element)) content_.text.push_back(&element);
    } else if (IsRotatedWesternText(element)) {
      on_its_side_.push_back(&element);
    } else {
      small_angle_count_ += IsSmallAngle(angle);
      content_.by_angle[angle].push_back(&element);
    }
  }

  bool AddToAnnotation(CJXQDFLR_ContentElement& element) {
    const CJXQPDF_Annot* annotation = element.GetEnclosingAnnot();
    if (!annotation) return false;
    auto& texts = content_.annotation_texts;
    auto found = std::ranges::find(texts, annotation, &AnnotationText::annotation);
    // New annotations go to the end, which keeps them in the order of their first text. `found` is
    // assigned again because the insertion may move the storage.
    if (found == texts.end()) found = texts.insert(found, {annotation, {}});
    found->elements.push_back(&element);
    return true;
  }

  // ---- Askew

  // Its words stand at many heights, so that lines would run into each other.
  void LevelAskewText() {
    const int askew = CommonDegreesAskew(content_.text);
    if (askew != 0) MoveBehind(content_.by_angle[FullCircle(askew)], content_.text);
  }

  // One text may come at 89 and at 91 degrees.
  void JoinTextNear(int quarter_turn) {
    // Both ends of the range are included: groups exactly kMaxAskew away from the quarter turn are
    // joined too.
    const auto first = content_.by_angle.lower_bound(quarter_turn - kMaxAskew);
    const auto end = content_.by_angle.upper_bound(quarter_turn + kMaxAskew);
    if (first == end) return;
    ElementList joined;
    for (auto group = first; group != end; ++group) MoveBehind(joined, group->second);
    // The old groups go before the new one is stored, as its key may lie in the same range: groups
    // at 89 and 91 may become one at 91.
    content_.by_angle.erase(first, end);
    SortInPaintingOrder(joined);
    const int askew = CommonDegreesAskew(joined);
    content_.by_angle[quarter_turn + askew] = std::move(joined);
  }

  // ---- Back into the text

  void TakeBack(int angle) {
    MoveBehind(content_.text, content_.by_angle[angle]);
    // An empty group must not stay behind, since other steps count the groups or test whether an
    // angle is present.
    content_.by_angle.erase(angle);
    SortInPaintingOrder(content_.text);
  }

  // "?" on its head is a "¿" in a line of upright text; words are to be read by themselves.
  void TakeBackSignsOnTheirHeads() {
    constexpr size_t kFew = 3;
    const auto turned = content_.by_angle.find(180);
    const auto is_sign = [](const auto* element) { return element->GetCharIntRange().Length() == 1; };
    // A single element of two characters, or a fourth sign, leaves the whole group turned.
    if (!content_.text.empty() && turned != content_.by_angle.end() && turned->second.size() <= kFew &&
        std::ranges::all_of(turned->second, is_sign)) {
      TakeBack(180);
    }
  }

  void SetAsideTextBesideVertical() {
    constexpr Editions kSetsAside = kFullOnly;
    if (!kSetsAside[edition_] || content_.text.empty() || content_.by_angle.size() != 1) return;
    const auto& [angle, turned] = *content_.by_angle.begin();
    // Applies when the only turned group is at exactly 90 degrees and its CJK text runs down. The
    // upright text beside it then leaves the running text and is kept among the signs.
    if (angle == 90 && AllVerticalUnityText(turned))
      MoveBehind(content_.signs[MarkKind::kSetAside], content_.text);
  }

  // A line that was scanned or set a little askew, but not a stamp in large letters.
  void TakeBackSlightlyTurned() {
    constexpr float kLarge = 3;
    // If all counted text is slightly turned, the section itself is askew and there is no upright
    // line to return to.
    if (small_angle_count_ == 0 || small_angle_count_ == text_count_) return;
    const float size = MeanFontSize(content_.text).value_or(0);
    // The angles are collected first because TakeBack erases from the map, which must not happen
    // while looping over it.
    std::vector<int> angles;
    for (const auto& [angle, elements] : content_.by_angle) {
      if (IsSmallAngle(angle)) angles.push_back(angle);
    }
    for (const int angle : angles) {
      // With upright text of size 10, a group of mean size 29 is taken back and one of 30 stays.
      // If the upright size is unknown, no group is held back for its size.
      if (size > 0 && !(kLarge * size > MeanFontSize(content_.by_angle[angle]).value_or(0))) continue;
      TakeBack(angle);
    }
    SortInPaintingOrder(content_.text);
  }

  void TakeBackTextOnItsSide() {
    if (on_its_side_.empty()) return;
    constexpr PerEdition<bool> kOnlyWithoutText{.full = true, .lite = false};
    auto& by_angle = content_.by_angle;
    // The full edition joins the group at 270 degrees if that is all the section's text; the lite
    // edition does so whenever the group exists. In all other cases the words go into the upright
    // text.
    const bool joins_turned = kOnlyWithoutText[edition_] ? content_.text.empty() && by_angle.size() == 1 &&
                                                               by_angle.begin()->first == kOnItsSide
                                                         : by_angle.contains(kOnItsSide);
    ElementList& target = joins_turned ? by_angle[kOnItsSide] : content_.text;
    MoveBehind(target, on_its_side_);
    SortInPaintingOrder(target);
  }

  // Words on their side within the text, not a note in the margin.
  void TakeBackOverlapping() {
    constexpr Editions kLooksForOverlap = kFullOnly;
    constexpr float kShare = 0.9f;
    const auto turned = content_.by_angle.find(kOnItsSide);
    if (!kLooksForOverlap[edition_] || content_.text.empty() || turned == content_.by_angle.end()) return;
    // Either box may be the one that holds the other. The test comes last in Finish, so the box of
    // the text includes what earlier steps have taken back.
    const CJXQDFLR_Rect box = BoxOf(content_.text), turned_box = BoxOf(turned->second);
    if (box.NearlyContains(turned_box, kShare) || turned_box.NearlyContains(box, kShare))
      TakeBack(kOnItsSide);
  }

  const Edition edition_;
  const bool sizes_matter_;
  const float usual_size_;
  SectionContent content_;
  // Both lists wait for Finish: where their elements belong depends on text that may be added
  // later.
  ElementList text_graphics_, on_its_side_;
  // The small angles are counted among the texts of `text_count_`, so equal counts mean that each
  // of those is slightly turned.
  int text_count_ = 0, small_angle_count_ = 0;
  bool has_vertical_script_ = false;
};

// ---- Signs

template <class Test>
bool AllCharsAre(const CJXQDFLR_ContentElement& element, Test test) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && AllMappedCharsPass(*text, test);
}

std::optional<MarkKind> FindSignKind(const CJXQDFLR_ContentElement& element, Edition edition) {
  constexpr CharSet kEllipsis = U"…", kSquare = U"■";
  constexpr PerEdition<CharSet> kDots{.full = U".\u00B7\uFF0E", .lite = U"\u00B7\uFF0E"};
  constexpr PerEdition<CharSet> kRaised{.full = U"®'\uFF07\"", .lite = U"®'\uFF07"};
  const bool is_single = element.GetCharIntRange().Length() == 1;
  if (is_single && (AllCharsAre(element, kDots[edition]) || AllCharsAre(element, IsTildeChar)))
    return MarkKind::kDot;
  // No limit on length here: an element of several ellipses is a dot as well, while the other
  // signs must stand alone.
  if (AllCharsAre(element, kEllipsis)) return MarkKind::kDot;
  if (is_single && AllCharsAre(element, kRaised[edition])) return MarkKind::kSuperscript;
  return is_single && AllCharsAre(element, kSquare) ? std::optional(MarkKind::kGeometric) : std::nullopt;
}

}  // namespace

// Turned text and text of unusual size are left out; callers find them in `by_angle` and
// `by_size`.
ElementList SectionContent::CollectPendingElements() const {
  ElementList pending = text;
  pending.insert(pending.end(), others.begin(), others.end());
  pending.insert(pending.end(), links_and_markup.begin(), links_and_markup.end());
  for (const AnnotationText& annotation : annotation_texts) {
    pending.insert(pending.end(), annotation.elements.begin(), annotation.elements.end());
  }
  for (const auto& [kind, elements] : signs) pending.insert(pending.end(), elements.begin(), elements.end());
  return pending;
}

SectionContent SortSectionElements(const CJXQDFLR_StructureElement& section, ElementSpan elements,
                                   float usual_size) {
  ContentSorter sorter(section, usual_size);
  for (CJXQDFLR_ContentElement* element : elements) sorter.Add(*element);
  return sorter.Finish();
}

void SiftLeaderCharacters(SectionContent& content, Edition edition) {
  constexpr size_t kMaxDots = 100;
  std::map<MarkKind, ElementList> signs;
  // Both lists are built aside, so that the early return below leaves the content untouched.
  ElementList kept;
  for (CJXQDFLR_ContentElement* element : content.text) {
    const std::optional<MarkKind> kind = FindSignKind(*element, edition);
    (kind ? signs[*kind] : kept).push_back(element);
  }
  const size_t dots = signs[MarkKind::kDot].size();
  // Of 10 texts 5 may be dots, but not 6. Superscripts and squares do not count towards these
  // limits. If nothing but signs were found, they remain the text.
  if (kept.empty() || kept.size() == content.text.size() || dots > kMaxDots || 2 * dots > content.text.size())
    return;
  content.text = std::move(kept);
  // Replaces an earlier list of the same kind; text that was set aside has a kind of its own and
  // survives.
  for (auto& [kind, elements] : signs) content.signs[kind] = std::move(elements);
}

}  // namespace layout
