/*
 * Builds the list of apps and accounts that a message can mention, along with the spellings that
 * match each of them. An app gives one item per connected account, or a single item if it has none
 * but is connected itself. Each item is first built on its own, with a readable alias and a slug.
 * Only then does a pass over the whole list number the aliases that clash, so the order of the
 * input decides which item keeps the plain one.
 */
import { toDisplaySlug } from '../integrations/display-slug';
import { buildSearchParts, toMentionSlug } from './mention-text';

interface MentionableAccount {
  accountIndex: number;
  label?: string;
  accountLabel?: string;
  state: string;
}

/** What mentions read of a connected app. */
export interface MentionableApp {
  id: string;
  name: string;
  type?: string;
  icon?: string | null;
  status?: string;
  accountLabel?: string;
  connectedAccounts?: readonly MentionableAccount[];
}

/** A connected app, or one account of it, that a message can address. */
export interface AppMentionItem {
  id: string;
  /** What the menu inserts. */
  alias: string;
  /** Everything that counts as a mention in free text, `alias` first. */
  matchAliases: string[];
  label: string;
  accountLabel?: string;
  integration: MentionableApp;
  accountIndex: number;
  displaySlug: string;
  searchParts: string[];
}

const sameText = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

function uniqueIgnoringCase(texts: string[]): string[] {
  return texts.filter((text, index) => texts.findIndex((other) => sameText(other, text)) === index);
}

/** Some accounts are labelled with the address of their site. */
function stripAddress(label: string): string {
  return label
    .replace(/^https?:\/\//i, '')
    .replace(/\/.*$/s, '')
    .replace(/\.slack\.com$/i, '');
}

function accountSlug({ label, accountLabel, accountIndex }: MentionableAccount): string {
  const text = (label ?? accountLabel ?? '').trim();
  return toMentionSlug(stripAddress(text).split(/[@.]/)[0] || text) || `account-${accountIndex + 1}`;
}

function buildAppMentionItem(
  integration: MentionableApp,
  account: MentionableAccount | undefined,
  hasSeveralAccounts: boolean,
): AppMentionItem {
  const accountIndex = account?.accountIndex ?? 0;
  const id = toDisplaySlug(integration.id, accountIndex);
  const accountText = account
    ? stripAddress(account.label?.trim() || account.accountLabel?.trim() || '')
    : integration.accountLabel;
  // An account labelled like its app adds nothing, so the label stays "Slack" instead of "Slack -
  // Slack".
  const accountLabel = accountText && !sameText(accountText, integration.name) ? accountText : undefined;
  const label = accountLabel ? `${integration.name} - ${accountLabel}` : integration.name;
  const alias = `@${label}`;
  const base = toMentionSlug(integration.name) || toMentionSlug(integration.id) || 'app';
  const slugAlias = account && hasSeveralAccounts ? `@${base}-${accountSlug(account)}` : `@${base}`;
  const matchAliases = uniqueIgnoringCase([alias, slugAlias]);
  const searchParts = buildSearchParts([
    ...matchAliases,
    label,
    integration.name,
    integration.id,
    id,
    accountLabel,
    account?.accountLabel,
    account?.label,
  ]);
  return {
    id,
    alias,
    matchAliases,
    label,
    accountLabel,
    integration,
    accountIndex,
    displaySlug: id,
    searchParts,
  };
}

/**
 * The first to ask keeps the alias as it is, and later ones count from 2. The result is entered in
 * the set, so numbered aliases are taken too.
 */
function claimAlias(used: Set<string>, alias: string, numbered: (count: number) => string): string {
  let candidate = alias;
  for (let count = 2; used.has(candidate.toLowerCase()); count++) candidate = numbered(count);
  used.add(candidate.toLowerCase());
  return candidate;
}

function dedupeMentionAliases(items: AppMentionItem[]): AppMentionItem[] {
  const primaries = new Set<string>();
  const secondaries = new Set<string>();
  return items.map((item) => {
    const alias = claimAlias(primaries, item.alias, (count) => `${item.alias} (${count})`);
    const others = item.matchAliases
      .filter((other) => other !== item.alias)
      .map((other) => claimAlias(secondaries, other, (count) => `${other}-${count}`));
    const matchAliases = uniqueIgnoringCase([alias, ...others]);
    // An item whose aliases changed needs new search parts, as the old ones were made from the
    // aliases before numbering. Its label and id stay without a number.
    if (matchAliases.join('\n') === item.matchAliases.join('\n')) return item;
    const { label, integration, displaySlug, accountLabel } = item;
    const searchParts = buildSearchParts([
      ...matchAliases,
      label,
      integration.name,
      integration.id,
      displaySlug,
      accountLabel,
    ]);
    return { ...item, alias, matchAliases, searchParts };
  });
}

export function buildAppMentionItems(integrations: readonly MentionableApp[]): AppMentionItem[] {
  const items = integrations.flatMap((integration) => {
    const accounts = integration.connectedAccounts?.filter(({ state }) => state === 'connected') ?? [];
    // Only connected accounts count here, so an app with two accounts, one of them disconnected,
    // keeps the short slug without an account.
    if (accounts.length > 0)
      return accounts.map((account) => buildAppMentionItem(integration, account, accounts.length > 1));
    return integration.status === 'connected' ? [buildAppMentionItem(integration, undefined, false)] : [];
  });
  return dedupeMentionAliases(items);
}
