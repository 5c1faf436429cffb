/*
 * Runs patterns built from typed text against the texts they should find. The first table compares
 * the exact stretch that matched, and the second only asks whether a name is found.
 */
import { expect, test } from 'vitest';
import { namePattern, typedPattern } from './typed-pattern';

// Rows hold what is typed, the text searched and the match, or undefined where nothing may match.
// "1250" misses "12.50" because a divider may be left out only before groups of three digits.
// "lön" misses "London" because a typed mark is required, while a missing one is forgiven.
test.each([
  ['lindenstrasse 5', 'in der Lindenstraße 5', 'Lindenstraße 5'],
  ['LINDENSTRAS', 'Lindenstraße', 'Lindenstraß'],
  ['massstab', 'Maßstab', 'Maßstab'],
  ['Preuß', 'die Fa. PREUSS', 'PREUSS'],
  ['mueller', 'Herr Mu\u0308ller', 'Mu\u0308ller'],
  ['Müller', 'mueller@example.com', 'mueller'],
  ['lukasz wojcik', 'Łukasz Wójcik', 'Łukasz Wójcik'],
  ['celik, isil', 'Çelık, Işıl', 'Çelık, Işıl'],
  ['ışıl', 'Işıl', 'Işıl'],
  ['istanbul', 'İSTANBUL', 'İSTANBUL'],
  ['İstanbul', 'istanbul', 'istanbul'],
  ['sorensen', 'Sørensen', 'Sørensen'],
  ['soerensen', 'Sørensen', 'Sørensen'],
  ['djokovic', 'Đoković', 'Đoković'],
  ['aeroe', 'Ærø', 'Ærø'],
  ['가', '\u1100\u1161', '\u1100\u1161'],
  ['12,500.00', 'noch 12.500,00 €', '12.500,00'],
  ['1250000', '$1,250,000', '1,250,000'],
  ['1,098,000.80', 'donations £1098000.80', '1098000.80'],
  ['1250', '12.50', undefined],
  ['12.50', '1250', undefined],
  ['80 m2, 10-6', '80 m², 10⁻⁶', '80 m², 10⁻⁶'],
  ['a.b', 'a,b', undefined],
  ['كريمي', 'یاسمن کریمی', 'کریمی'],
  ['مصطفي', 'مصطفى', 'مصطفى'],
  ['مكتبه', 'مكتبة', 'مكتبة'],
  ['میخواهم', 'می\u200cخواهم', 'می\u200cخواهم'],
  ['می\u200cخواهم', 'میخواهم', 'میخواهم'],
  ['lön', 'London', undefined],
  ['reise', 'reißen', undefined],
])('what a keyboard has for a letter finds it: %j in %j', (typed, text, found) => {
  // The pattern is built from lowercased text, so it needs the `i` flag to find capitals.
  expect(new RegExp(typedPattern(typed), 'i').exec(text)?.[0]).toBe(found);
});

// "Akesson" needs the bare spelling that `namePattern` adds; `typedPattern` alone would accept
// only "å" or "aa" here.
test.each(['Åkesson', 'Akesson', 'Aakesson'])('%j is found by a name with other letters', (name) => {
  expect(namePattern('Åkesson').test(`Ingrid ${name}`)).toBe(true);
});
