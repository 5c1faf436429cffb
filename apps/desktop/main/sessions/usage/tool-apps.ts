import { STYLE_PLATFORMS } from '@ostral/action-cards-core/manifest';
import { baseSlugOf } from '@ostral/core/integrations/display-slug';
import { PRODUCT_SERVER_KEYS } from '@ostral/core/local-mcp/server-key';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { slugToDisplayName } from '../tool-display/slug-names';

const SESSION_TOOL_APP_PREFIXES = [...STYLE_PLATFORMS, 'vapi', 'youtube'];

const NON_CATALOG_APP_LABELS = new Map([
  ['vapi', 'Vapi'],
  ['youtube', 'YouTube'],
]);

/** The slug of the app that a tool acts on, if it is not one of the application's own. All accounts of an app share one. */
export function extractAppFromToolName(toolName: string): string | undefined {
  const tool = parseQualifiedToolName(toolName);
  if (!tool) return undefined;
  const { serverSlug, toolSlug } = tool;
  if (serverSlug === 'session')
    return SESSION_TOOL_APP_PREFIXES.find((app) => toolSlug.startsWith(`${app}_`));
  if (PRODUCT_SERVER_KEYS.includes(serverSlug)) return undefined;
  const bridgedApp = serverSlug === 'api-bridge' ? /^api_([^_]+)/.exec(toolSlug)?.[1] : undefined;
  return baseSlugOf(bridgedApp ?? serverSlug);
}

export function resolveAppLabel(slug: string): string {
  return NON_CATALOG_APP_LABELS.get(slug) ?? slugToDisplayName(slug);
}
