/*
 * Checks that archiving the open run of an automation moves on to the next chat, whether the
 * archived id is the run's own or that of the row it is listed under. The stores are filled and
 * the route set before the hook renders, because it reads both.
 */
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { navigateToSession, useLocation } from '../routes/navigation';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { useWorkspaceStore } from '../stores/workspace/workspace-state';
import { useSessionFilter } from './use-session-filter';

test.each([
  ['itself', 'may'],
  ['with the row, which leads to a later run', 'june'],
])('from a run that was archived %s the list goes on to the next chat', (_way, archivedId) => {
  installMainProcess();
  useWorkspaceStore.setState({ workspaceId: 'one' });
  const triggeredBy = { automationId: 'digest' };
  // Two runs share one automation and so one row, listed as `june`, the later of the two. The
  // route is on `may`, whose id the list doesn't contain.
  const sessions = [
    sessionRecord('june', { triggeredBy, hasUnread: true, lastMessageAt: 4 }),
    sessionRecord('may', { triggeredBy, lastMessageAt: 3 }),
    sessionRecord('offsite', { lastMessageAt: 2 }),
  ];
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  navigateToSession('may');
  const { result } = renderHook(() =>
    useSessionFilter({ routeSessionId: 'may', activeSessionId: 'may', isSessionsView: true }),
  );
  expect(result.current.filteredSessionMetas.map(({ id }) => id)).toEqual(['june', 'offsite']);
  result.current.handleArchiveSession(archivedId);
  expect(useLocation.getState().match).toMatchObject({ sessionId: 'offsite' });
});
