/*
 * Builds the attributes by which spans are found again: those of the app, device and session, and
 * those of a single turn. Both functions read current values and change nothing.
 */
import type { Attributes } from '@opentelemetry/api';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { getMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import type { SessionInstance } from '../session-instance';
import { sessionKind } from '../session-kind';

export function sessionTelemetryAttributes(session: SessionInstance): Attributes {
  // The general context comes first, so the session's own values win on a shared key. The hidden
  // flag is present only when true, and the automation ids only when something triggered the
  // session.
  return withoutUndefined({
    ...getMainTelemetryContext(),
    'device.id': getDeviceId(),
    'session.id': session.id,
    'workspace.id': session.workspace.id,
    'session.kind': sessionKind(session),
    'session.hidden': session.hidden || undefined,
    'session.label': session.label,
    'llm.connection.slug': getSelectedSessionConnectionSlug(session.connectionBinding),
    'llm.model': session.model,
    'session.triggered_by.kind': session.triggeredBy ? 'automation' : 'manual',
    'automation.id': session.triggeredBy?.automationId,
    'automation.run_id': session.triggeredBy?.runId,
  });
}

/** What ties the spans of one turn together. */
export function turnIdAttributes(turnId: string): Attributes {
  // Both keys hold the same id, and TurnTelemetryRecord sets the same pair, so the two spans of a
  // turn can be joined on either.
  return { 'turn.id': turnId, 'send.id': turnId };
}
