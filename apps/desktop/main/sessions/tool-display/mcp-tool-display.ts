/*
 * Turns a parsed MCP tool name into the name, logo and category under which a call is shown.
 * `resolveMcpToolDisplay` first looks for the server among the internal ones, and any other server
 * counts as a connected source. Composio is handled apart, since there the app is named in the
 * tool slug and not in the server slug. Displays of the category `source` are built by
 * `sourceDisplay`, which adds a logo where one is bundled.
 */
import { STYLE_PLATFORMS } from '@ostral/action-cards-core/manifest';
import { baseSlugOf } from '@ostral/core/integrations/display-slug';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import type { QualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { ToolDisplayMeta } from '@ostral/core/transcript/content-block';
import type { AccountLabels } from '../store/account-labels';
import { resolveBundledIntegrationLogo } from './integration-logos';
import { buildCompoundDisplayName, humanizeToolSlug, slugToDisplayName } from './slug-names';

/** Tools of the "session" server that act on a platform, and so carry its name and logo. */
const SESSION_PLATFORM_TOOL_BRANDS: readonly { prefix: string; logo: string; name?: string }[] = [
  { prefix: 'apple_notes', logo: 'apple-notes' },
  { prefix: 'outlook', logo: 'outlook', name: 'Outlook' },
  { prefix: 'youtube', logo: 'youtube', name: 'YouTube' },
  ...STYLE_PLATFORMS.map((platform) => ({ prefix: platform, logo: platform })),
];

function server(name: string, actions: Record<string, string> = {}) {
  return { name, actions: new Map(Object.entries(actions)) };
}

/**
 * A `Map` and not a plain object, because server slugs come from outside: `constructor` must miss
 * here and be shown as a source, not find an inherited property.
 */
const INTERNAL_MCP_SERVERS = new Map(
  Object.entries({
    session: server('Session Tools', {
      SubmitPlan: 'Submit Plan',
      call_llm: 'LLM Query',
      config_validate: 'Validate Config',
      skill_validate: 'Validate Skill',
      mermaid_validate: 'Validate Mermaid',
      transform_data: 'Transform Data',
      render_template: 'Render Template',
    }),
    preferences: server('Preferences', { update_user_preferences: 'Update Preferences' }),
    automations: server('Automations'),
    action_cards: server('Action Card', {
      create_action_card: 'Create',
      update_action_card: 'Update',
      list_action_cards: 'List',
    }),
    files: server('Files', { stage_local_file: 'Stage Local File' }),
    'tarnovels-docs': server('Ostral Docs', { SearchTarnovel: 'Search Docs' }),
  }),
);

function sourceDisplay(name: string, action: string, logoSlug: string): ToolDisplayMeta {
  const iconDataUrl = resolveBundledIntegrationLogo(logoSlug);
  return {
    displayName: buildCompoundDisplayName(name, action),
    ...(iconDataUrl && { iconDataUrl }),
    category: 'source',
  };
}

/**
 * The underscore after the prefix keeps a longer word from matching. `apple_notes_create_note`
 * matches `apple_notes` and becomes `Apple Notes — Create Note`. Without a bundled logo the result
 * is undefined, and the caller shows the tool under the server's own name.
 */
function platformBrandDisplay(toolSlug: string): ToolDisplayMeta | undefined {
  const brand = SESSION_PLATFORM_TOOL_BRANDS.find(({ prefix }) => toolSlug.startsWith(`${prefix}_`));
  if (!brand || !resolveBundledIntegrationLogo(brand.logo)) return undefined;
  return sourceDisplay(
    brand.name ?? displayNameForSlug(brand.logo),
    humanizeToolSlug(toolSlug, brand.prefix),
    brand.logo,
  );
}

/**
 * `GITHUB_CREATE_ISSUE` has its first underscore at 6, so the toolkit is `github` and the rest
 * becomes `Create Issue`. A slug without an underscore is taken whole as the toolkit.
 */
function composioDisplay(toolSlug: string): ToolDisplayMeta {
  const end = toolSlug.indexOf('_');
  const toolkit = (end > 0 ? toolSlug.slice(0, end) : toolSlug).toLowerCase();
  return sourceDisplay(slugToDisplayName(toolkit), humanizeToolSlug(toolSlug, toolkit), toolkit);
}

/** A label tells accounts apart, so the only account of an app shows none. */
function shouldUseAccountLabel(sourceSlug: string, labels: AccountLabels): boolean {
  // A numbered slug such as `gmail-2` differs from its base and so takes its label even alone.
  // Plain `gmail` takes one only if the labels hold another slug with the same base.
  const base = baseSlugOf(sourceSlug);
  return base !== sourceSlug || Object.keys(labels).filter((slug) => baseSlugOf(slug) === base).length > 1;
}

function connectedSourceDisplay(
  { serverSlug, toolSlug }: QualifiedToolName,
  labels: AccountLabels,
): ToolDisplayMeta {
  // The bridge serves many sources through one server, so the source is read from the tool slug:
  // `api_x` stands for the source `x`.
  const isBridged = serverSlug === 'api-bridge' && toolSlug.startsWith('api_');
  const sourceSlug = isBridged ? toolSlug.slice('api_'.length) : serverSlug;
  const base = baseSlugOf(sourceSlug);
  // `hasOwn` keeps a slug like `constructor` from finding an inherited member as its label.
  const hasLabel = Object.hasOwn(labels, sourceSlug);
  const account = hasLabel && shouldUseAccountLabel(sourceSlug, labels) ? ` • ${labels[sourceSlug]}` : '';
  return sourceDisplay(
    slugToDisplayName(hasLabel ? base : serverSlug) + account,
    humanizeToolSlug(toolSlug, base),
    base,
  );
}

export function resolveMcpToolDisplay(tool: QualifiedToolName, labels: AccountLabels): ToolDisplayMeta {
  const { serverSlug, toolSlug } = tool;
  const internal = INTERNAL_MCP_SERVERS.get(serverSlug);
  if (!internal)
    return serverSlug === 'composio' ? composioDisplay(toolSlug) : connectedSourceDisplay(tool, labels);

  // A platform's brand wins over the action names above, which serve the remaining tools of the
  // session server.
  const branded = serverSlug === 'session' ? platformBrandDisplay(toolSlug) : undefined;
  const action = internal.actions.get(toolSlug) ?? humanizeToolSlug(toolSlug, serverSlug);
  return branded ?? { displayName: buildCompoundDisplayName(internal.name, action), category: 'native' };
}
