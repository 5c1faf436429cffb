/*
 * Translates an integration's status into words and a badge tone. The line serves as a hint in
 * running text, while the label and tone make up the badge in the source list.
 */
import type { IntegrationStatus } from '@ostral/core/integrations/integration';

export type BadgeTone = 'destructive' | 'warning' | 'neutral' | 'muted';

/**
 * Statuses may be left out, as 'connected' and 'available' are; the lookups below then use their
 * fallback.
 */
const STATUS_TEXTS: { [Status in IntegrationStatus]?: { line: string; label: string; tone: BadgeTone } } = {
  auth_required: { line: 'Sign-in expired', label: 'Auth Required', tone: 'destructive' },
  permission_limited: { line: 'Permissions limited', label: 'Permissions', tone: 'warning' },
  degraded: { line: 'Degraded', label: 'Retry Needed', tone: 'neutral' },
  setup_failed: { line: 'Setup failed', label: 'Setup Failed', tone: 'muted' },
  provider_unavailable: { line: 'Provider unavailable', label: 'Outage', tone: 'neutral' },
  pending: { line: 'Connecting…', label: 'Connecting...', tone: 'muted' },
  failed: { line: 'Failed', label: 'Disconnected', tone: 'muted' },
};

/** For an app that is not connected; callers have their own wording for one that is. */
export function integrationStatusLabel(status: IntegrationStatus): string {
  // For example, 'auth_required' gives "Sign-in expired", and 'available' gives "Not connected".
  return STATUS_TEXTS[status]?.line ?? 'Not connected';
}

export function integrationStatusBadge(
  status: IntegrationStatus,
): { label: string; tone: BadgeTone } | undefined {
  // Undefined tells the caller to draw no badge.
  return STATUS_TEXTS[status];
}
