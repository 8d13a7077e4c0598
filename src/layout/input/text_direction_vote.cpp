// Finds out whether a page's text runs turned against the page.
//
// Every text votes for the direction it runs in, by its number of visible characters and by its area. A few
// sideways labels do not turn a page of upright text; a landscape table printed on a portrait page does.
// Graphics mostly just raise the totals, which makes a clear win harder.

#include "layout/input/text_direction_vote.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "base/text/unicode_classes.h"
#include "layout/basics/turns.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// ---- Measuring

enum class Sort : uint8_t {
  kText,
  kRules,  // or several of them in one path
  kDot,
  kFigure,  // any other graphics
};

struct Voter {
  bool IsLinework() const { return sort == Sort::kRules || sort == Sort::kDot; }

  CJXQDFLR_PageObjectElement* link;
  Sort sort = Sort::kFigure;
  CJXQDFLR_Rect box{};      // as far as it lies on the page; of turned text, levelled
  float share_on_page = 0;  // of text
  CJXQDFLR_Rect ink_box{};  // around the pieces of linework
  float ink_area = 0;       // and their sum
};

bool Within(int angle, int first, int last) { return angle >= first && angle <= last; }

Voter MeasureText(CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& page_rect) {
  const CJXQDFLR_Rect own_box = link.GetBBox(Space::kObject);
  CJXQDFLR_Rect whole = own_box.Transformed(link.GetMatrix());
  const int angle = MatrixQuarterTurnAngle(link.GetMatrix());
  if (Within(angle, 16, 164) || Within(angle, 196, 344)) {
    whole = RotatedBBox(whole, whole.Center(), link.GetMatrix(), own_box, angle);
  }
  Voter voter{&link, Sort::kText, whole.Intersection(page_rect)};
  if (whole.Area() > 0) voter.share_on_page = std::min(1.0f, voter.box.Area() / whole.Area());
  return voter;
}

Voter MeasureGraphics(CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& page_rect) {
  Voter voter{&link, Sort::kFigure, link.GetVisibleBBox(Space::kPage).Intersection(page_rect)};
  const auto take = [&voter](Sort sort, std::span<const CJXQDFLR_Rect> pieces) {
    voter.sort = sort;
    for (const CJXQDFLR_Rect& piece : pieces) {
      voter.ink_box.Union(piece);
      voter.ink_area += piece.Area();
    }
  };
  if (voter.box.IsRuleLike()) {
    take(Sort::kRules, {&voter.box, 1});
  } else if (voter.box.IsDotLike()) {
    take(Sort::kDot, {&voter.box, 1});
  } else if (const RulingPieces pieces = PathObjectRulingPieces(link, kDefaultFontSize); !pieces.empty()) {
    take(Sort::kRules, pieces);
  }
  return voter;
}

std::vector<Voter> MeasureVoters(const CJXQDFLR_RecognizeContext& context) {
  const CJXQDFLR_Rect page_rect = context.GetPageRect();
  std::vector<Voter> voters;
  voters.reserve(context.object_links.size());
  for (const LinkRef& link : context.object_links) {
    const bool is_text = link->GetType() == LinkType::kText;
    voters.push_back(is_text ? MeasureText(*link, page_rect) : MeasureGraphics(*link, page_rect));
  }
  return voters;
}

// ---- What kind of page it is

constexpr size_t kCrowded = 500;  // objects

struct PageContent {
  float area = 0;                   // of the box around everything
  bool has_dense_linework = false;  // a plan or a chart, with labels in any direction
  bool has_little_text = false;     // a picture with a caption
  bool is_text_and_rules = false;   // prose, tables, forms
  bool has_many_texts = false;
};

bool HasDenseLinework(std::span<const Voter> voters, const CJXQDFLR_Rect& content_box) {
  constexpr float kMostDots = 0.35f;      // of the linework
  constexpr float kLeastLinework = 0.7f;  // of all objects
  float linework = 0, dots = 0;
  CJXQDFLR_Rect linework_box;
  for (const Voter& voter : voters) {
    linework += voter.IsLinework();
    dots += voter.sort == Sort::kDot;
    linework_box.Union(voter.ink_box);
  }
  return linework > kCrowded && dots < kMostDots * linework && linework > kLeastLinework * voters.size() &&
         linework_box.NearlyContains(content_box, 0.9f);
}

bool HasLittleText(std::span<const Voter> voters, const CJXQDFLR_Rect& page_rect) {
  constexpr float kShareOfAreas = 0.1f;
  constexpr float kShareOfExtent = 0.15f;
  constexpr float kCoversPage = 0.85f;
  float area = 0, text_area = 0;
  CJXQDFLR_Rect foreground_box, text_box;
  for (const Voter& voter : voters) {
    if (!voter.box.HasArea()) continue;
    const bool is_background = text_box.IsNull() && voter.box.NearlyContains(page_rect, kCoversPage);
    if (!is_background) foreground_box.Union(voter.box);
    area += voter.box.Area();
    if (voter.sort == Sort::kText) {
      text_area += voter.box.Area();
      text_box.Union(voter.box);
    }
  }
  return text_area < kShareOfAreas * area && text_box.Area() < kShareOfExtent * foreground_box.Area();
}

// How much of the page's substance is text and linework. A figure counts with a tenth of its area; one that
// is the ground of nearly everything counts hardly at all.
float ShareOfTextAndRules(std::span<const Voter> voters, float content_area) {
  constexpr float kGround = 0.6f;
  constexpr float kFigureDiscount = 10.5f, kGroundDiscount = 551.25f;
  float all = 0, text_and_rules = 0;
  for (const Voter& voter : voters) {
    if (!voter.box.HasArea()) continue;
    const float area = voter.IsLinework() ? voter.ink_area : voter.box.Area();
    if (voter.sort == Sort::kFigure) {
      all += area / (area > kGround * content_area ? kGroundDiscount : kFigureDiscount);
    } else {
      all += area;
      text_and_rules += area;
    }
  }
  return all > 0 ? text_and_rules / all : 0;
}

PageContent DescribePage(std::span<const Voter> voters, const CJXQDFLR_Rect& page_rect) {
  constexpr float kNearlyAll = 0.87f, kMostly = 0.618f;  // of the page's substance
  constexpr float kManyTextsByCount = 0.15f, kManyTextsByExtent = 0.55f;

  CJXQDFLR_Rect content_box, text_box;
  size_t texts = 0;
  for (const Voter& voter : voters) {
    content_box.Union(voter.box);
    if (voter.sort != Sort::kText) continue;
    text_box.Union(voter.box);
    ++texts;
  }
  const float area = content_box.Area();
  const float text_and_rules = ShareOfTextAndRules(voters, area);
  return {.area = area,
          .has_dense_linework = HasDenseLinework(voters, content_box),
          .has_little_text = HasLittleText(voters, page_rect),
          .is_text_and_rules = text_and_rules > kNearlyAll,
          .has_many_texts = text_and_rules > kMostly && voters.size() > kCrowded &&
                            texts > kManyTextsByCount * voters.size() &&
                            text_box.Area() > kManyTextsByExtent * area};
}

// ---- Voting

struct DirectionVotes {
  void Cast(int turn, float vote_weight, float vote_area) {
    weight[turn] += vote_weight;
    area[turn] += vote_area;
    total_weight += vote_weight;
    total_area += vote_area;
  }

  std::array<float, 4> weight{}, area{};  // by quarter turn; a weight of 1 is one character
  float total_weight = 0, total_area = 0;
};

bool IsBlank(const CJXQDFLR_PageObjectElement& link) {
  const CJXQPDF_TextObject& text = *GetTextObjectOfElement(link);
  return !GetElementFontUtils(link)
              .TrimIgnorableChars(text, {0, text.CountItems()}, CJXQDFLR_FontUtils::Trim::kUnreadableToo)
              .HasLength();
}

int TurnWantedBy(const CJXQDFLR_PageObjectElement& link) {
  const int angle = MatrixQuarterTurnAngle(link.GetMatrix());
  // Mongolian is written downwards with glyphs that lie on their side.
  if (Within(angle, 255, 285) && IsMostlyMongolianPageObject(link)) return 0;
  // What stands on its head within an upright page or form is taken to be meant so.
  if (Within(angle, 175, 185) && MatrixQuarterTurnAngle(link.GetParent()->GetMatrix()) == 0) return 0;
  if (Within(angle, 76, 165)) return 1;
  if (Within(angle, 166, 255)) return 2;
  return Within(angle, 256, 284) ? 3 : 0;
}

// What graphics without a direction add to the total, in characters.
float WeightOfAbstention(float area, const PageContent& page) {
  if (area > 0.8f * page.area) return page.has_little_text ? 2.5f : 1.0f;
  if (area > 0.5f * page.area) return page.has_little_text ? 2.0f : 0.6f;
  return 0.2f;
}

DirectionVotes CollectVotes(std::span<const Voter> voters, const PageContent& page) {
  constexpr float kWeightOfRule = 1.0f / 7;
  DirectionVotes votes;
  for (const Voter& voter : voters) {
    CJXQDFLR_PageObjectElement& link = *voter.link;
    if (voter.sort == Sort::kText) {
      if (IsBlank(link)) continue;
      const auto characters = static_cast<float>(GetTextObjectOfElement(link)->CountChars());
      votes.Cast(TurnWantedBy(link), characters * voter.share_on_page, voter.box.Area());
    } else if (!voter.IsLinework()) {
      votes.total_weight += WeightOfAbstention(voter.box.Area(), page);
    } else if (page.has_dense_linework) {
      continue;
    } else if (page.is_text_and_rules) {
      votes.Cast(TurnWantedBy(link), kWeightOfRule, voter.ink_area / 2);
    } else {
      votes.total_weight += WeightOfAbstention(voter.ink_area, page);
    }
  }
  return votes;
}

// ---- The decision

// How clearly a direction must win: with more than 1/factor of the total.
constexpr float kHalf = 2.0f;
constexpr float kTwoThirds = 1.5f;
constexpr float kFiveSixths = 1.2f;
constexpr float kManyTexts = 2.2f;  // 45 %, on crowded pages that are mostly text

// Votes that cover less than these shares of the page's content need a clearer win.
constexpr float kLittleText = 0.15f;
constexpr float kHardlyAnyText = 0.07f;

int WinningQuarterTurn(const DirectionVotes& votes, const PageContent& page) {
  float weight_factor = page.has_many_texts ? kManyTexts : kHalf;
  if (votes.total_area < kHardlyAnyText * page.area) weight_factor = kFiveSixths;
  const float area_factor = votes.total_area < kLittleText * page.area ? kTwoThirds : kHalf;

  for (int turn = 0; turn < 4; ++turn) {
    const bool wins_weight = votes.weight[turn] * weight_factor > votes.total_weight;
    const bool wins_area = votes.area[turn] * area_factor > votes.total_area;
    if (wins_area && (wins_weight || page.has_dense_linework)) return turn;
  }
  return 0;  // no clear winner: leave the page as it is
}

}  // namespace

int VoteOnTextDirection(CJXQDFLR_RecognizeContext& context) {
  // On most pages nobody wants a turn, and then nothing needs measuring.
  const auto wants_turn = [](const LinkRef& link) { return TurnWantedBy(*link) != 0; };
  if (std::ranges::none_of(context.object_links, wants_turn)) return 0;

  const std::vector<Voter> voters = MeasureVoters(context);
  const PageContent page = DescribePage(voters, context.GetPageRect());
  return WinningQuarterTurn(CollectVotes(voters, page), page);
}

}  // namespace layout
