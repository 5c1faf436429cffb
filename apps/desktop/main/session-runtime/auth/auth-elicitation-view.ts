/*
 * Shapes what the app's windows show about a sign-in: the view of a pending entry and a readable
 * name for its source.
 */
import { pickDefined } from '@ostral/core/records/pick';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { capitalize } from '@ostral/core/text/capitalize';

interface AuthRequestEntry extends Omit<AuthElicitationView, 'requestId' | 'anchorSourceCallId'> {
  elicitationId: string;
  anchorToolUseId?: string;
}

/** What the windows are told of a pending sign-in. Its URL stays in the main process. */
export function toAuthElicitationView(entry: AuthRequestEntry): AuthElicitationView {
  // Fields are copied by name, so one added to the entry reaches no window until it is listed
  // here.
  return {
    requestId: entry.elicitationId,
    ...(entry.anchorToolUseId && { anchorSourceCallId: entry.anchorToolUseId }),
    ...pickDefined(entry, [
      'sourceSlug',
      'sourceName',
      'displayName',
      'displayIcon',
      'status',
      'error',
      'email',
      'workspace',
      'pageHost',
      'createdAt',
    ]),
  };
}

/**
 * A blank fallback, or one that repeats the slug, is passed over: `my-crm` becomes "My Crm". A
 * slug without ASCII letters or digits ends as "Unknown Source".
 */
export function resolveAuthSourceName(sourceSlug: string, fallbackName?: string): string {
  const name = fallbackName?.trim();
  if (name && name !== sourceSlug) return name;
  const words = sourceSlug.match(/[A-Za-z0-9]+/g) ?? [];
  return words.map(capitalize).join(' ') || 'Unknown Source';
}
