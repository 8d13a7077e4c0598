// Writes the locales that are built into the XFA engine. Symbols and pictures stand here; the names of months,
// days, eras and halves of the day come from ICU, which Node.js has.
//
//   node tools/xfa_locales/make_locales.mjs > src/xfa/locale/built_in_locales.inc

import { readFileSync } from 'node:fs';

const nbsp = '\u00a0';
// id, name, decimal, grouping, currency symbol, its ISO name, currency picture,
// date pictures: short; med; long; full, time pictures: the same, letters of local pictures
const locales = [
  [1028, 'zh_TW', '.', ',', 'NT$', 'TWD', '$z,zz9.99',
   "YYYY/M/D;YYYY/M/D;YYYY'年'M'月'D'日';YYYY'年'M'月'D'日'EEEE",
   "A h:MM;A h:MM:SS;Ahh'時'MM'分'SS'秒';Ahh'時'MM'分'SS'秒' Z", 'GanjkHmsSEDFwWxhKzZ'],
  [1031, 'de_DE', ',', '.', '€', 'EUR', 'z,zz9.99 $',
   'DD.MM.YY;DD.MM.YYYY;D. MMMM YYYY;EEEE, D. MMMM YYYY',
   "HH:MM;HH:MM:SS;HH:MM:SS Z;H:MM' Uhr 'Z", 'GjMtkHmsSEDFwWahKzZ'],
  [1033, 'en_US', '.', ',', '$', 'USD', '$z,zz9.99|($z,zz9.99)',
   'M/D/YY;MMM D, YYYY;MMMM D, YYYY;EEEE, MMMM D, YYYY',
   'h:MM A;h:MM:SS A;h:MM:SS A Z;h:MM:SS A Z', 'GyMdkHmsSEDFwWahKzZ'],
  [1036, 'fr_FR', ',', nbsp, '€', 'EUR', 'z,zz9.99 $',
   'DD/MM/YY;D MMM YY;D MMMM YYYY;EEEE D MMMM YYYY',
   "HH:MM;HH:MM:SS;HH:MM:SS Z;HH' h 'MM Z", 'GaMjkHmsSEDFwWxhKzZ'],
  [1040, 'it_IT', ',', '.', '€', 'EUR', '$ z,zz9.99',
   'DD/MM/YY;DD/MMM/YY;DD MMMM YYYY;EEEE D MMMM YYYY',
   'HH:MM;HH:MM:SS;H:MM:SS Z;HH:MM:SS Z', 'GyMdkHmsSEDFwWahKzZ'],
  [1041, 'ja_JP', '.', ',', '￥', 'JPY', '$z,zz9',
   "YY/MM/DD;YYYY/MM/DD;YYYY'年'M'月'D'日';YYYY'年'M'月'D'日'EEEE",
   "H:MM;H:MM:SS;H:MM:SS:Z;H'時'MM'分'SS'秒'Z", 'GanjkHmsSEDFwWxhKzZ'],
  [1042, 'ko_KR', '.', ',', '￦', 'KRW', '$z,zz9',
   "YY. MM. DD;YYYY. MM. DD;YYYY'년' M'월' D'일';YYYY'년' M'월' D'일' EEEE",
   "A h:MM;A h:MM:SS;A hh'시' MM'분' SS'초';A hh'시' MM'분' SS'초' Z", 'GanjkHmsSEDFwWxhKzZ'],
  [1043, 'nl_NL', ',', '.', '€', 'EUR', '$ z,zz9.99s',
   'D-M-YY;D-MMM-YYYY;D MMMM YYYY;EEEE D MMMM YYYY',
   "H:MM;H:MM:SS;H:MM:SS Z;H:MM:SS' uur' Z", 'GyMdkHmsSEDFwWahKzZ'],
  [1046, 'pt_BR', ',', '.', 'R$', 'BRL', '$ z,zz9.zz',
   "DD/MM/YY;DD/MM/YYYY;D' de 'MMMM' de 'YYYY;EEEE, D' de 'MMMM' de 'YYYY",
   "HH:MM;HH:MM:SS;H'h'M'min'S's' Z;HH'h'MM'min'SS's' Z", 'GyMdkHmsSEDFwWahKzZ'],
  [1049, 'ru_RU', ',', nbsp, 'р.', 'RUR', 'z,zz9.zz$',
   "DD.MM.YY;DD.MM.YYYY;D MMMM YYYY 'г.';D MMMM YYYY 'г.'",
   'H:MM;H:MM:SS;H:MM:SS Z;H:MM:SS Z', 'GanjkHmsSEDFwWxhKzZ'],
  [2052, 'zh_CN', '.', ',', '￥', 'CNY', '$z,zz9.99',
   "YY-M-D;YYYY-M-D;YYYY'年'M'月'D'日';YYYY'年'M'月'D'日'EEEE",
   "Ah:MM;Ahh:MM:SS;Ahh'时'MM'分'SS'秒';Ahh'时'MM'分'SS'秒' Z", 'GanjkHmsSEDFwWxhKzZ'],
  [2057, 'en_GB', '.', ',', '£', 'GBP', '$z,zz9.99',
   'DD/MM/YYYY;D MMM YYYY;D MMMM YYYY;EEEE, D MMMM YYYY',
   'HH:MM;HH:MM:SS;HH:MM:SS Z;HH:MM:SS Z', 'GyMdkHmsSEDFwWahKzZ'],
  [2058, 'es_MX', '.', ',', '$', 'MXN', '$z,zz9.99|($z,zz9.99)',
   "DD/MM/YY;DD/MM/YYYY;D' de 'MMMM' de 'YYYY;EEEE D' de 'MMMM' de 'YYYY",
   'hh:MM A;hh:MM:SS A;hh:MM:SS A Z;hh:MM:SS A Z', 'GuMtkhmsSEDFwWahKzZ'],
  [3076, 'zh_HK', '.', ',', 'HK$', 'HKD', '$z,zz9.99|($z,zz9.99)',
   "YY'年'M'月'D'日';YYYY'年'M'月'D'日';YYYY'年'M'月'D'日';YYYY'年'M'月'D'日' EEEE",
   "Ah:MM;Ahh:MM:SS;Ahh'時'MM'分'SS'秒';Ahh'時'MM'分'SS'秒' Z", 'GanjkHmsSEDFwWxhKzZ'],
  [3082, 'es_ES', ',', '.', '€', 'EUR', 'z,zz9.99 $',
   "DD/MM/YY;DD/MM/YYYY;D' de 'MMMM' de 'YYYY;EEEE D' de 'MMMM' de 'YYYY",
   "H:MM;H:MM:SS;HH:MM:SS Z;HH'H'MM''''SS\" Z", 'GuMtkhmsSEDFwWahKzZ'],
];

const escape = text => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');
const range = count => [...Array(count).keys()];

function part(locale, options, type, date, dropStop = true) {
  const format = new Intl.DateTimeFormat(locale, {timeZone: 'UTC', ...options});
  // Abbreviations without their full stop: "3 Jan 2024".
  const value = format.formatToParts(date).find(part => part.type === type).value;
  return dropStop ? value.replace(/\.$/, '') : value;
}

function names(group, entry, values, abbr) {
  const entries = values.map(value => `<${entry}>${escape(value)}</${entry}>`).join('');
  return `<${group}${abbr ? ' abbr="1"' : ''}>${entries}</${group}>`;
}

function named(group, entry, values) {
  const entries = values.map(([name, value]) => `<${entry} name="${name}">${escape(value)}</${entry}>`);
  return `<${group}>${entries.join('')}</${group}>`;
}

function writeLocale([, name, decimal, grouping, symbol, isoname, currency, dates, times, letters]) {
  const locale = name.replace('_', '-') + '-u-ca-gregory';
  // In a date, many languages say "1 марта" rather than "март".
  const inDate = /^(zh|ja|ko)/.test(name) ? {} : {day: 'numeric'};
  const month = style => range(12).map(i => part(locale, {...inDate, month: style}, 'month', Date.UTC(2024, i, 9)));
  const day = style => range(7).map(i => part(locale, {weekday: style}, 'weekday', Date.UTC(2024, 8, 1 + i)));
  const halves = [9, 15].map(
      hour => part(locale, {hour: 'numeric', hour12: true}, 'dayPeriod', Date.UTC(2024, 0, 1, hour)));
  const eras = [-100, 2000].map(year => part(locale, {year: 'numeric', era: 'short'}, 'era', Date.UTC(year, 5, 1), false));
  const styles = text => {
    const [short, med, long, full] = text.split(';');
    return [['full', full], ['long', long], ['med', med], ['short', short]];
  };
  return [
    `<locale name="${name}" desc="${new Intl.DisplayNames('en', {type: 'language'}).of(name.replace('_', '-'))}">`,
    '<calendarSymbols name="gregorian">',
    names('monthNames', 'month', month('long')), names('monthNames', 'month', month('short'), true),
    names('dayNames', 'day', day('long')), names('dayNames', 'day', day('short'), true),
    names('meridiemNames', 'meridiem', halves), names('eraNames', 'era', eras), '</calendarSymbols>',
    named('datePatterns', 'datePattern', styles(dates)), named('timePatterns', 'timePattern', styles(times)),
    `<dateTimeSymbols>${letters}</dateTimeSymbols>`,
    named('numberPatterns', 'numberPattern', [['numeric', 'z,zz9.zzz'], ['currency', currency], ['percent', 'z,zz9%']]),
    named('numberSymbols', 'numberSymbol',
          [['decimal', decimal], ['grouping', grouping], ['percent', '%'], ['minus', '-'], ['zero', '0']]),
    named('currencySymbols', 'currencySymbol', [['symbol', symbol], ['isoname', isoname], ['decimal', decimal]]),
    '</locale>',
  ].join('\n');
}

console.log('// Written by tools/xfa_locales/make_locales.mjs, with names from ICU; do not edit.\n//');
const licence = readFileSync(new URL('../unicode_tables/licence.txt', import.meta.url), 'utf8');
for (const line of licence.trimEnd().split('\n')) console.log(`// ${line}`.trimEnd());
for (const row of locales) console.log(`{${row[0]}, R"xml(${writeLocale(row)})xml"},`);
