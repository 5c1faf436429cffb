/** A session's link to an LLM connection: locked to one, leaning to one, or following the default. */
export type SessionBinding =
  { kind: 'bound'; slug: string } | { kind: 'preferred'; slug: string } | { kind: 'inherited' };

/** How sessions named their connection before bindings existed. */
export interface LegacyConnectionFields {
  llmConnection?: string;
  connectionLocked?: boolean;
}

export const CURRENT_SESSION_SCHEMA_VERSION = 2;

export function getSelectedSessionConnectionSlug(binding: SessionBinding | undefined): string | undefined {
  return binding?.kind === 'bound' || binding?.kind === 'preferred' ? binding.slug : undefined;
}

export function isSessionConnectionBound(binding: SessionBinding | undefined): boolean {
  return binding?.kind === 'bound';
}

export function sessionBindingToLegacyFields(binding: SessionBinding): LegacyConnectionFields {
  return {
    llmConnection: getSelectedSessionConnectionSlug(binding),
    connectionLocked: isSessionConnectionBound(binding),
  };
}

export function inferSessionBindingFromLegacyFields(fields?: LegacyConnectionFields): SessionBinding {
  if (!fields?.llmConnection) return { kind: 'inherited' };
  return { kind: fields.connectionLocked === true ? 'bound' : 'preferred', slug: fields.llmConnection };
}
