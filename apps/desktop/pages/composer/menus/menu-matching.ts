import type { AppMentionItem } from '@ostral/core/mentions/app-mention-items';
import { normalizeMentionText } from '@ostral/core/mentions/mention-text';

export interface InlineTriggerState {
  kind: 'app' | 'label' | 'workflow';
  /** The offset of the trigger character. */
  matchStart: number;
  filter: string;
}

const TRIGGERS = [
  ['label', /(?<=^|\s)#([\p{L}\p{M}\p{N}_/-]*)$/u],
  ['workflow', /(?<=^|\s)\/([\p{L}\p{M}\p{N}_-]*)$/u],
  ['app', /(?<=^|[\s("'])@((?:[\p{L}\p{M}\p{N}_./-]|[^\S\r\n])*)$/u],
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

function scoreMenuMatch(text: string, filter: string): number {
  const lowered = text.toLowerCase();
  if (lowered.startsWith(filter)) return 3;
  if ([' ', '-', '_'].some((separator) => lowered.includes(separator + filter))) return 2;
  return lowered.includes(filter) ? 1 : 0;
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
  return rank(
    items,
    ({ label }) => label,
    ({ searchParts }) =>
      Math.max(...searchParts.flatMap((part) => filters.map((wanted) => scoreMenuMatch(part, wanted)))),
  );
}

/** Those that are found only by their alias, which the menu does not show, come last. */
export function filterNamedItems<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string,
  filter: string,
  aliasOf = nameOf,
): readonly Item[] {
  const wanted = filter.trim().toLowerCase();
  if (!wanted) return items;
  return rank(
    items,
    nameOf,
    (item) => scoreMenuMatch(nameOf(item), wanted) || scoreMenuMatch(aliasOf(item), wanted) / 10,
  );
}
