import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';

/** Takes over the label, flag and title of a sidecar that was edited outside the application. */
export function applySidecarEdit(
  { sessions, store, events, log }: Pick<SessionContext, 'sessions' | 'store' | 'events' | 'log'>,
  sessionId: string,
  reported: OstralSidecar,
): void {
  const session = sessions.get(sessionId);
  if (!session || isSessionActive(session)) return;
  // A write that still waits in the queue is newer than the file, and must not be undone by it.
  const {
    label,
    isFlagged = false,
    customTitle,
  } = store.readSessionSidecar(session.workspace.rootPath, sessionId) ?? reported;
  if (session.label === label && session.isFlagged === isFlagged && session.name === customTitle) return;

  if (session.label !== label) {
    session.label = label;
    events.sendUpdate(session, { kind: 'metadata_basics', patch: { label: label ?? null } });
  }
  if (session.isFlagged !== isFlagged) {
    session.isFlagged = isFlagged;
    events.sendUpdate(session, { kind: 'metadata_flags', patch: { isFlagged } });
  }
  if (session.name !== customTitle) {
    session.name = customTitle;
    events.sendUpdate(session, { kind: 'metadata_basics', patch: { name: customTitle ?? null } });
  }
  log.info(`External metadata change detected for session ${sessionId}`);
}
