import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { AppToaster } from '../ui/app-toaster';
import { render } from '../ui/render.fixture';
import { chatActions } from './chat-actions';

test('an automation that is taken back out of the archive is as unread as it was', async () => {
  const main = installMainProcess();
  const run = (id: string, hasUnread: boolean, automationId = 'daily') =>
    sessionRecord(id, { hasUnread, triggeredBy: { automationId, runId: id } });
  const sessions = [run('a', false), run('b', true), run('c', true), run('d', true, 'weekly')];
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const { user } = render(<AppToaster theme="light" />);
  chatActions.onArchiveSession('a');
  await user.click(await screen.findByRole('button', { name: 'Undo' }));
  expect(main.sent('sessions.update').map(({ sessionId, command }) => [sessionId, command])).toEqual([
    ['a', { type: 'archive' }],
    ['a', { type: 'unarchive' }],
    ['b', { type: 'markUnread' }],
    ['c', { type: 'markUnread' }],
  ]);
});
