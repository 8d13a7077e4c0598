/*
 * Holds constant tables of surnames, brackets, numerals, caption words and character ranges, and
 * answers lookups in them. The caption checks lower the case of a copy of the text, then look for
 * a known word with a number right behind it. Surnames of one character are found by binary
 * search, those of two by a search for the pair with its space. The range tables are wrapped in a
 * CharClassSet, whose lookup gives the index of the matching range. No call depends on an earlier
 * one, but the binary searches depend on tables that stay in ascending order.
 */
#include "layout/framework/characters/char_tables.h"

#include "base/wide_string.h"
#include "layout/framework/characters/characters.h"

namespace layout {
namespace {

// Ascending.
constexpr std::u16string_view kSurnames =
    u"丁万丘东严丰乌乐乔乜习于云井亢仇从仰仲任伊伍伏伯何佘余佟佴侯俞倪傅储元充党全公关养冀冉农冯况冷凌"
    u"凤刁刘利别劳勾包匡华卓单卜卞卢卫印危却厉厍双古台史叶司吉后向吕吴周和咸哈唐商喻国堵墨夏夔奚姚姜姬"
    u"娄孔孙孟季宁安宋宓宗宣宦宫宰家容宿寇富寿封尚尤尹居屈屠山岑岳崔嵇巢左巩巫巴帅师席常干平年幸广庄应"
    u"庚庞康廉廖弓弘张强归彭徐怀惠慎慕戈戎成戚戴房扈扶支敖文方於施时昌明易昝晁晋晏普景暨暴曲曹曾有朱权"
    u"李杜束杨杭松林柏查柯柳柴栾桂桑桓梁梅楚樊欧步武殳段殷毋毕毛水汝江池汤汪汲沃沈沙法洪浦海涂温游湛滑"
    u"滕满潘濮焦熊燕爱牛牟牧狄王班琴璩甄甘田申白皮益盖盛相瞿石祁祖祝禄福禹秋种秦程穆空窦章童竺符笪简管"
    u"籍米糜索红纪终经缑缪罗羊羿翁翟耿聂胡胥能臧舒艾芮花苍苏苗范茅茹荀荆荣莘莫萧葛董蒋蒙蒯蒲蓝蓟蓬蔚蔡"
    u"蔺薄薛虞融衡袁裘裴褚解言訾詹计许诸谈谢谭谯谷贝贡贲费贺贾赏赖赵越路车辛边连逄通逢逯邓邢那邬邱邴邵"
    u"邹郁郎郏郑郗郜郝郦郭都鄂鄢酆金钟钦钭钮钱闵闻阎阙阚阮阳阴陆陈陶隆隗雍雷霍靳鞠韦韩韶项须顾颜饶马骆"
    u"高魏鱼鲁鲍麻黄黎齐龙龚";
// Each followed by a space.
constexpr std::u16string_view kDoubleSurnames =
    u"欧阳 太史 端木 上官 司马 东方 独孤 南宫 万俟 闻人 夏侯 诸葛 尉迟 公羊 赫连 澹台 皇甫 宗政 濮阳 公冶 "
    u"太叔 申屠 公孙 慕容 仲孙 钟离 长孙 宇文 司徒 鲜于 司空 闾丘 子车 亓官 司寇 巫马 公西 颛孙 壤驷 公良 "
    u"漆雕 乐正 宰父 谷梁 拓跋 夹谷 轩辕 令狐 段干 百里 呼延 东郭 南门 羊舌 微生 公户 公玉 公仪 梁丘 公仲 "
    u"公上 公门 公山 公坚 左丘 公伯 西门 公祖 第五 公乘 贯丘 公皙 南荣 东里 东宫 仲长 子书 子桑 即墨 达奚 "
    u"褚师 吴铭 ";

// Ranges must ascend without overlap, since IndexOfChar searches them by halves. The position in
// the table is the index callers get, so a range added in the middle shifts the later ones: U+2022
// has index 4 only because four ranges stand before it.
constexpr CharClassSet::Range kBullets[] = {{0x002A}, {0x002D}, {0x00A7},         {0x2013, 0x2014},
                                            {0x2022}, {0x2027}, {0x2217, 0x2219}, {0x25A0, 0x25EF},
                                            {0x2666}, {0x274D}, {0x30FB},         {0xFF0D}};
constexpr CharClassSet::Range kBrackets[] = {{0x0028, 0x0029}, {0x005B, 0x005D}, {0x3008, 0x300B},
                                             {0x3010, 0x3011}, {0x3016, 0x3017}, {0xFF08, 0xFF09},
                                             {0xFF1C, 0xFF1E}, {0xFF3B, 0xFF3D}};
// The single code points are Chinese numerals in the order of their codes, not of their values: 一,
// 七, 三, 九, 二 and so on. Sorting them by value would break the search.
constexpr CharClassSet::Range kNumbering[] = {
    {0x0030, 0x0039}, {0x0041, 0x005A}, {0x0061, 0x007A}, {0x2160, 0x216B}, {0x2170, 0x2179},
    {0x2460, 0x2469}, {0x2474, 0x24EA}, {0x2776, 0x2793}, {0x3220, 0x3229}, {0x3280, 0x3289},
    {0x4E00},         {0x4E03},         {0x4E09},         {0x4E5D},         {0x4E8C},
    {0x4E94},         {0x516B},         {0x516D},         {0x5341},         {0x56DB},
    {0x767E},         {0xFF10, 0xFF19}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A}};
constexpr CharClassSet::Range kNumberTerminators[] = {{0x0029}, {0x002E}, {0x003A}, {0x3001},
                                                      {0xFF09}, {0xFF0C}, {0xFF0E}, {0xFF1A}};
// Closing quotes and brackets such as U+201D and U+0029 belong here, and commas do not.
// IsSentenceEndChar has it the other way round, so the two can't replace each other.
constexpr CharClassSet::Range kSentenceEnds[] = {
    {0x0021, 0x0022}, {0x0029}, {0x002E},         {0x003A, 0x003B}, {0x003F}, {0x201D},
    {0x2026},         {0x3002}, {0xFE19},         {0xFE42},         {0xFE44}, {0xFF01, 0xFF02},
    {0xFF09},         {0xFF0E}, {0xFF1A, 0xFF1B}, {0xFF1F},         {0xFF61}};

bool StartsWithCaption(std::u16string_view text, WordList words) {
  constexpr size_t kLongestCaption = 255;
  // The limit is on the whole text, not on its first word, and comes before the copy, so a long
  // paragraph costs nothing.
  if (text.size() > kLongestCaption) return false;
  CJXQ_WideString lower(text);
  lower.MakeLower();
  return StartsWithAny(lower, words, [](char32_t c) {
    // Digits of both widths and everyday numerals pass; letters and formal numerals such as 壹 have
    // other kinds and do not. "Fig.3" passes through the word "fig.", as after "fig" comes a full
    // stop and no number.
    const NumberingKind kind = ClassifyNumberingChar(c);
    return kind == NumberingKind::kDigit || kind == NumberingKind::kChineseNumeral;
  });
}

}  // namespace

// Has the same kinds as GetCloseBracketMap, entry for entry. A bracket added to one needs its
// partner in the other, or the pair can never match.
CharMap<BracketKind> GetOpenBracketMap() {
  using enum BracketKind;
  static constexpr CharMap<BracketKind>::Entry kEntries[] = {
      {U'(', kRound},     {U'（', kFullwidthRound},  {U'﹙', kSmallRound},
      {U'[', kSquare},    {U'［', kFullwidthSquare}, {U'<', kAngle},
      {U'‹', kGuillemet}, {U'﹤', kSmallAngle}};
  return CharMap<BracketKind>(kEntries);
}

CharMap<BracketKind> GetCloseBracketMap() {
  using enum BracketKind;
  static constexpr CharMap<BracketKind>::Entry kEntries[] = {
      {U')', kRound},     {U'）', kFullwidthRound},  {U'﹚', kSmallRound},
      {U']', kSquare},    {U'］', kFullwidthSquare}, {U'>', kAngle},
      {U'›', kGuillemet}, {U'﹥', kSmallAngle}};
  return CharMap<BracketKind>(kEntries);
}

CharMap<int> GetChineseNumeralMap() {
  static constexpr CharMap<int>::Entry kEntries[] = {
      {U'〇', 0}, {U'一', 1}, {U'二', 2}, {U'三', 3},  {U'四', 4},   {U'五', 5},   {U'六', 6},
      {U'七', 7}, {U'八', 8}, {U'九', 9}, {U'十', 10}, {U'百', 100}, {U'千', 1000}};
  return CharMap<int>(kEntries);
}

// 零 stands here and 〇 in the everyday table, the same split that ClassifyNumberingChar makes.
CharMap<int> GetFormalChineseNumeralMap() {
  static constexpr CharMap<int>::Entry kEntries[] = {
      {U'零', 0}, {U'壹', 1}, {U'贰', 2}, {U'叁', 3},  {U'肆', 4},   {U'伍', 5},   {U'陆', 6},
      {U'柒', 7}, {U'捌', 8}, {U'玖', 9}, {U'拾', 10}, {U'佰', 100}, {U'仟', 1000}};
  return CharMap<int>(kEntries);
}

CharMap<OrdinalUnit> GetOrdinalUnitMap() {
  using enum OrdinalUnit;
  static constexpr CharMap<OrdinalUnit>::Entry kEntries[] = {
      {U'章', kChapter}, {U'篇', kPiece},      {U'节', kSection}, {U'回', kEpisode},
      {U'条', kArticle}, {U'辑', kCollection}, {U'讲', kLecture}, {U'部', kPart}};
  return CharMap<OrdinalUnit>(kEntries);
}

WordList GetFigureCaptionWords() {
  // 图表 is also among the table words, so "图表二" counts as a caption of a figure and of a table
  // alike.
  static constexpr std::u16string_view kWords[] = {u"图", u"figure", u"fig", u"fig.", u"fig．", u"图表"};
  return kWords;
}

WordList GetTableCaptionWords() {
  static constexpr std::u16string_view kWords[] = {u"表", u"table", u"图表"};
  return kWords;
}

bool StartsWithFigureCaption(std::u16string_view text) {
  return StartsWithCaption(text, GetFigureCaptionWords());
}

bool StartsWithTableCaption(std::u16string_view text) {
  return StartsWithCaption(text, GetTableCaptionWords());
}

bool IsChineseSurname(char16_t first, char16_t second) {
  // A zero second character selects the surnames of one character.
  if (second == 0) return std::ranges::binary_search(kSurnames, first);
  // The space at the end keeps a match within one entry: "阳太" is not found, because in the table a
  // space parts 欧阳 from 太史. The closing zero ends the string for find().
  const char16_t name[] = {first, second, u' ', 0};
  // With a zero first character the name would be an empty string, which find() reports at
  // position 0, so that case is ruled out beforehand.
  return first != 0 && kDoubleSurnames.find(name) != kDoubleSurnames.npos;
}

int CharClassSet::IndexOfChar(char32_t c) const {
  // Finds the first range that ends at or after the character; only this one can hold it, given
  // ascending ranges. Among the bullets U+2014 leads to index 3, which starts at U+2013 and so
  // matches. U+2015 leads to index 4, which starts at U+2022, and gives -1.
  const auto range = std::ranges::lower_bound(ranges_, c, {}, &Range::last);
  return range != ranges_.end() && range->first <= c ? static_cast<int>(range - ranges_.begin()) : -1;
}

CharClassSet GetCharClassSet(CharClassType type) {
  switch (type) {
    case CharClassType::kBullets:
      return CharClassSet(kBullets);
    case CharClassType::kBrackets:
      return CharClassSet(kBrackets);
    case CharClassType::kNumbering:
      return CharClassSet(kNumbering);
    case CharClassType::kNumberTerminators:
      return CharClassSet(kNumberTerminators);
    case CharClassType::kSentenceEnds:
      return CharClassSet(kSentenceEnds);
  }
  // Reached only by a value that is no named enumerator; the empty set contains nothing.
  return CharClassSet({});
}

}  // namespace layout
