/*
 * Turns one typed character and the text before the caret into an edit: how many characters to
 * take away and what to put there instead. Compose fills a temporary cluster through Add, which
 * decides by the class of the typed character. Consonants and characters outside Thai go in as
 * they are, while vowels, tones and most signs first need ScanBack to split the syllable at the
 * caret into its slots. The slots are then changed and BuildText writes them out in their fixed
 * order, so a mark typed late still lands in its place.
 */
#include "pdf/edit/thai_clusters.h"

#include "pdf/font/fonts/thai_forms.h"

namespace {

// The values are the letters used in the table of GetThaiClass, which casts them straight to this
// type, so both must change together.
enum class ThaiClass : char {
  None = ' ',
  Consonant = 'c',
  RuLu = 'r',
  LeadingVowel = 'l',
  FollowingVowel = 'f',
  AboveVowel = 'a',
  BelowVowel = 'b',
  Lakkhangyao = 'k',
  Tone = 't',
  Sign = 's',
  Other = 'o',  // digits and what stands alone
  Unassigned = '-',
};

ThaiClass GetThaiClass(char16_t unit) {
  constexpr std::u16string_view kClasses =
      u"-ccccccccccccccc"
      u"cccccccccccccccc"
      u"ccccrcrccccccccs"
      u"faffaaaabbb----o"
      u"lllllkoattttssss"
      u"oooooooooossoooo";
  static_assert(kClasses.size() == 96);
  if (!IsThaiBlockChar(unit)) return ThaiClass::None;
  const size_t index = unit - 0x0E00;
  // The table covers six rows of sixteen, but its last four entries are not read: from index 0x5C
  // on, a character of the block counts as unassigned.
  return index < 0x5C ? static_cast<ThaiClass>(kClasses[index]) : ThaiClass::Unassigned;
}

constexpr char16_t kSaraA = 0x0E30, kSaraAa = 0x0E32, kSaraI = 0x0E34, kSaraIi = 0x0E35, kSaraUee = 0x0E37,
                   kSaraU = 0x0E38, kSaraE = 0x0E40, kSaraAe = 0x0E41, kSaraO = 0x0E42, kMaitaikhu = 0x0E47,
                   kThanthakhat = 0x0E4C, kNikhahit = 0x0E4D, kYamakkan = 0x0E4E;

bool IsVowelClass(ThaiClass kind) {
  return kind == ThaiClass::FollowingVowel || kind == ThaiClass::AboveVowel || kind == ThaiClass::BelowVowel;
}

bool LeadSuits(char16_t lead, char16_t vowel) {
  switch (vowel) {
    case kSaraA:
      return lead == kSaraE || lead == kSaraAe || lead == kSaraO;
    case kMaitaikhu:
      return lead == kSaraE || lead == kSaraAe;
    case kSaraAa:
    case kSaraI:
    case kSaraIi:
    case kSaraUee:
      return lead == kSaraE;
    default:
      return false;
  }
}

}  // namespace

std::optional<pdf::ThaiReplacement> CJXQ_ThaiCluster::Compose(std::u16string_view before, char16_t typed) {
  CJXQ_ThaiCluster cluster;
  if (!cluster.Add(before, typed)) return std::nullopt;
  return pdf::ThaiReplacement{cluster.replaced_, cluster.BuildText()};
}

bool CJXQ_ThaiCluster::Add(std::u16string_view before, char16_t typed) {
  const auto class_at = [&](size_t from_end) {
    return from_end <= before.size() ? GetThaiClass(before[before.size() - from_end]) : ThaiClass::None;
  };
  const ThaiClass kind = GetThaiClass(typed);
  // Two vowels of their own follow the letters RU and LU; typed again, each takes the other's place.
  const auto follow_ru_lu = [&](bool is_other_before) {
    // The vowel goes behind RU or LU with nothing replaced, or takes the place of the other vowel,
    // one character back. Only the vowel slot is filled, so the letter itself is not written
    // again.
    if (class_at(1) != ThaiClass::RuLu && !(is_other_before && class_at(2) == ThaiClass::RuLu)) return false;
    replaced_ = class_at(1) == ThaiClass::RuLu ? 0 : 1;
    vowel_ = typed;
    return true;
  };

  // These begin something new, so the text before stays untouched and replaced_ remains 0.
  if (kind == ThaiClass::None || kind == ThaiClass::Consonant || kind == ThaiClass::Unassigned) {
    base_ = typed;
    return true;
  }
  if (kind == ThaiClass::LeadingVowel) {
    if (class_at(1) == ThaiClass::LeadingVowel) {
      replaced_ = 1;
      if (before.back() == kSaraE && typed == kSaraE) typed = kSaraAe;  // written with two keystrokes
    }
    lead_ = typed;
    return true;
  }
  if (IsVowelClass(kind)) {
    if (ScanBack(before)) return AddVowel(typed);
    *this = {};
    // A failed ScanBack may have filled some slots already, so they are cleared before this second
    // attempt.
    return typed == kSaraAa && follow_ru_lu(class_at(1) == ThaiClass::Lakkhangyao);
  }
  if (kind == ThaiClass::Lakkhangyao) return follow_ru_lu(!before.empty() && before.back() == kSaraAa);
  if (kind == ThaiClass::Tone) return ScanBack(before) && AddTone(typed);
  if (typed == kThanthakhat) {  // silences the letter
    if (!ScanBack(before)) return false;
    tone_ = typed;
    if (vowel_ != kSaraU && vowel_ != kSaraI) vowel_ = 0;
    lead_ = second_vowel_ = 0;
    return true;
  }
  if (typed == kNikhahit || typed == kYamakkan) {
    if (!ScanBack(before)) return false;
    vowel_ = typed;
    lead_ = tone_ = second_vowel_ = 0;
    return true;
  }
  if (class_at(1) == ThaiClass::LeadingVowel) return false;
  base_ = typed;
  return true;
}

bool CJXQ_ThaiCluster::ScanBack(std::u16string_view before) {
  for (size_t count = 0; count < before.size(); ++count) {
    const size_t at = before.size() - 1 - count;
    const char16_t unit = before[at];
    const ThaiClass kind = GetThaiClass(unit);
    if (kind == ThaiClass::LeadingVowel) {
      lead_ = unit;
      // A leading vowel is the front of the syllable and ends the scan. Without a consonant the
      // scan fails with slots already set, so callers must give up or reset.
      replaced_ = static_cast<int>(count) + 1;
      return base_ != 0;
    }
    // Once the consonant is found, just one more character is looked at, in case it is a leading
    // vowel.
    if (base_) break;

    if (kind == ThaiClass::Consonant) {
      base_ = unit;
    } else if (kind == ThaiClass::Tone || (unit == kThanthakhat && !tone_)) {
      if (tone_) break;
      tone_ = unit;
    } else if (IsVowelClass(kind) && !vowel_) {
      vowel_ = unit;
    } else if (vowel_ == kSaraA && unit == kSaraAa && count == 1) {
      // Read backwards, SARA A comes first and turns out to be the second vowel, so the two slots
      // are shifted.
      vowel_ = kSaraAa;
      second_vowel_ = kSaraA;
    } else if ((unit == kNikhahit || unit == kYamakkan) && !vowel_) {
      vowel_ = unit;
    } else if (unit == kNikhahit && vowel_ == kSaraAa) {
      vowel_ = kNikhahit;
      second_vowel_ = kSaraAa;
    } else {
      break;
    }
    // Reached only for characters that were taken, so the one that stops the scan is not replaced.
    replaced_ = static_cast<int>(count) + 1;
  }
  return base_ != 0;
}

bool CJXQ_ThaiCluster::AddVowel(char16_t vowel) {
  if (vowel_ == kNikhahit && vowel == kSaraAa && !second_vowel_) {
    // Nikhahit and SARA AA together make one vowel, kept in two slots because a tone is written
    // between them.
    second_vowel_ = kSaraAa;
  } else if (vowel_ == kSaraAa && vowel == kSaraA && (!tone_ || lead_ == kSaraE)) {
    if (second_vowel_) return false;
    // SARA E, consonant, SARA AA and a typed SARA A give all four in that order, with replaced_ at
    // 3.
    second_vowel_ = kSaraA;
  } else {
    vowel_ = vowel;
    second_vowel_ = 0;
    const bool drops_tone =
        vowel == kMaitaikhu || (tone_ == kThanthakhat && vowel != kSaraI && vowel != kSaraU);
    if (drops_tone) tone_ = 0;
  }
  if (!LeadSuits(lead_, vowel)) lead_ = 0;
  return true;
}

bool CJXQ_ThaiCluster::AddTone(char16_t tone) {
  tone_ = tone;
  const bool is_sign = GetThaiClass(vowel_) == ThaiClass::Sign;
  if (vowel_ == kMaitaikhu || (is_sign && !(vowel_ == kNikhahit && second_vowel_ == kSaraAa))) {
    vowel_ = 0;
  } else if (vowel_ && lead_ != kSaraE) {
    // Only behind SARA E does the second vowel outlast a tone: SARA E, consonant, SARA AA, SARA A
    // becomes SARA E, consonant, tone, SARA AA, SARA A.
    second_vowel_ = 0;
  }
  return true;
}

std::u16string CJXQ_ThaiCluster::BuildText() const {
  // A tone stands before a vowel that follows the consonant, but behind one above or below it.
  // Empty slots are skipped.
  const bool tone_first = GetThaiClass(vowel_) == ThaiClass::FollowingVowel;
  std::u16string text;
  for (const char16_t unit :
       {lead_, base_, tone_first ? tone_ : vowel_, tone_first ? vowel_ : tone_, second_vowel_}) {
    if (unit) text += unit;
  }
  return text;
}
