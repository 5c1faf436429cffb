/*
 * Finds the label under which a tool call is shown. Known tools have a fixed label, looked up
 * without the MCP server's part of the name; for others one is made from the name itself.
 */
import { capitalize } from '../text/capitalize';
import { parseQualifiedToolName } from './qualified-tool-name';

/**
 * A Map has no inherited keys, so a tool called "constructor" finds no label here.
 */
const TOOL_DISPLAY_NAMES = new Map([
  ['Glob', 'Finding Files'],
  ['Grep', 'Searching Files'],
  ['Read', 'Reading File'],
  ['Write', 'Writing File'],
  ['Edit', 'Editing File'],
  ['Bash', 'Running Command'],
  ['Task', 'Running Agent'],
  // Newer engines call the sub-agent tool by this name.
  ['Agent', 'Running Agent'],
  ['WebFetch', 'Fetching URL'],
  ['WebSearch', 'Searching Web'],
  ['TodoWrite', 'Updating Tasks'],
  ['NotebookEdit', 'Editing Notebook'],
  ['SearchTarnovel', 'Search Documentation'],
]);

/** Tools whose rows are never shown. None is at present. */
const HIDDEN_TOOLS: ReadonlySet<string> = new Set();

const API_PREFIX = 'api_';

function plainName(toolName: string): string {
  return parseQualifiedToolName(toolName)?.toolSlug ?? toolName;
}

export function toDisplayTitle(name: string): string {
  // Underscores go first: they count as word characters, so `\b` would not see the "s" in
  // "gmail_send" as the start of a word.
  return name.replace(/_+/g, ' ').replace(/\b[a-z]/g, (letter) => letter.toUpperCase());
}

export function formatToolName(name: string): string {
  // Only the first letter after the prefix changes: "api_stripe_charges" becomes "API:
  // Stripe_charges".
  if (!name.startsWith(API_PREFIX)) return toDisplayTitle(plainName(name));
  const service = name.slice(API_PREFIX.length);
  return `API: ${capitalize(service)}`;
}

export function getToolDisplayName(toolName: string): string {
  return TOOL_DISPLAY_NAMES.get(plainName(toolName)) ?? formatToolName(toolName);
}

export function shouldHideTool(toolName: string): boolean {
  // A plain name in the set hides the tool on every server, a qualified one on that server only.
  return HIDDEN_TOOLS.has(toolName) || HIDDEN_TOOLS.has(plainName(toolName));
}
