import type { AppMentionItem } from '@ostral/core/mentions/app-mention-items';
import { normalizeMentionText } from '@ostral/core/mentions/mention-text';
import { namePattern } from '@ostral/core/text/typed-pattern';

export interface InlineTriggerState {
  kind: 'app' | 'label' | 'workflow';
  /** The offset of the trigger character. */
  matchStart: number;
  filter: string;
}

const TRIGGERS = [
  ['label', /(?<=^|\s)#([\p{L}\p{M}\p{N}_/-]*)$/u],
  ['workflow', /(?<=^|\s)\/([\p{L}\p{M}\p{N}_-]*)$/u],
  // Before a blank or an hour, it is the word "at".
  ['app', /(?<=^|[\s("'])@(?!\s|\d+$)((?:[\p{L}\p{M}\p{N}_./-]|[^\S\r\n])*)$/u],
] as const;

/** The menu that the text before the caret asks for. */
export function findInlineTrigger(text: string, caret: number): InlineTriggerState | undefined {
  const before = text.slice(0, caret);
  for (const [kind, pattern] of TRIGGERS) {
    const match = pattern.exec(before);
    if (match) return { kind, matchStart: match.index, filter: match[1] ?? '' };
  }
  return undefined;
}

/** A match at the start of a text counts most, then one at the start of a word. */
function createScorer(filter: string): (text: string) => number {
  const places = ['', '[ _-]', '^'].map((start) => namePattern(filter, start));
  return (text) => places.findLastIndex((place) => place.test(text)) + 1;
}

function rank<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string,
  scoreOf: (item: Item) => number,
): Item[] {
  return items
    .map((item) => ({ item, score: scoreOf(item) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || nameOf(a.item).localeCompare(nameOf(b.item)))
    .map(({ item }) => item);
}

export function filterAppMentionItems(
  items: readonly AppMentionItem[],
  filter: string,
): readonly AppMentionItem[] {
  const spaced = normalizeMentionText(filter);
  // What is left of a name in another script would match too much.
  const asTyped = filter.trim().toLowerCase();
  const filters = /[^\p{ASCII}]/u.test(asTyped) ? [asTyped] : [spaced, spaced.replaceAll(' ', '')];
  if (!filters[0]) return items;
  const scorers = filters.map(createScorer);
  return rank(
    items,
    ({ label }) => label,
    ({ searchParts }) => Math.max(...searchParts.flatMap((part) => scorers.map((scoreOf) => scoreOf(part)))),
  );
}

/** Those that are found only by their alias, which the menu does not show, come last. */
export function filterNamedItems<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string,
  filter: string,
  aliasOf = nameOf,
): readonly Item[] {
  const wanted = filter.trim();
  if (!wanted) return items;
  const scoreOf = createScorer(wanted);
  return rank(items, nameOf, (item) => scoreOf(nameOf(item)) || scoreOf(aliasOf(item)) / 10);
}
