import type { LocalMcpCredentialReviewWarning } from '@ostral/core/local-mcp/change-review';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { slotLocations } from '../secrets/credential-slots';

/** Who receives the entry's secrets. */
function trustBoundaryLabel(config: McpServerConfig): string {
  if (config.type === 'stdio') return ['stdio', config.command, ...(config.args ?? [])].join('\0');
  return [config.type, URL.parse(config.url)?.origin ?? config.url].join('\0');
}

export function credentialReviewWarnings({
  before,
  after,
  migratingLocations = [],
}: {
  before?: McpServerConfig;
  after?: McpServerConfig;
  migratingLocations?: string[];
}): LocalMcpCredentialReviewWarning[] {
  if (!before || !after) return [];
  const referencedBefore = slotLocations(before, 'credential_ref');
  const referencedAfter = slotLocations(after, 'credential_ref');
  const warnings: LocalMcpCredentialReviewWarning[] = [
    {
      kind: 'credential_slot_migration',
      message: 'This change migrates existing plaintext Custom MCP credentials into Ostral credentials.',
      locations: migratingLocations,
    },
    {
      kind: 'credential_trust_boundary_changed',
      message:
        'This change reuses credential references after the MCP trust boundary changed. Review the destination before applying.',
      locations: trustBoundaryLabel(before) === trustBoundaryLabel(after) ? [] : referencedAfter,
    },
    {
      kind: 'credential_trust_boundary_changed',
      message:
        'This change places existing credential references in new auth slots. Review each slot before applying.',
      locations:
        referencedBefore.length > 0 ? referencedAfter.filter((slot) => !referencedBefore.includes(slot)) : [],
    },
  ];
  return warnings.filter(({ locations }) => locations.length > 0);
}
