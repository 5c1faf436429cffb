import { fallbackPresentation } from '@ostral/action-cards-core/presentation';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { renderHook, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ReviewQueueSection } from '../../action-cards/review-queue/review-queue-section';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { buildSessionMaps } from '../../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../../stores/session/session-state';
import { render } from '../../ui/render.fixture';
import { useIsTaskWaiting } from '../model/use-is-task-waiting';
import { taskRecord } from '../tasks.fixture';

test('only open tasks ask for a review', () => {
  installMainProcess();
  const sessions = ['rent', 'lunch'].map((id) =>
    sessionRecord(id, {
      pendingUserActionRequests: [
        { type: 'task_browser_action_request', requestId: id, taskId: id, reason: 'Sign in' },
      ],
    }),
  );
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const tasks = [
    taskRecord('rent', { sessionId: 'rent', status: 'done' }),
    taskRecord('lunch', { sessionId: 'lunch', status: 'in_progress' }),
  ];
  render(<ReviewQueueSection workspaceId="one" tasks={tasks} />);
  expect(screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)).toEqual([
    'Task: "lunch"',
  ]);
  expect(screen.queryByRole('button', { name: 'Next task needing review' })).toBeNull();
});

test('Tasks is marked until the drafts of a finished task are sent or dismissed, too', () => {
  installMainProcess();
  const draft = {
    id: ActionCardId.fromUuid(crypto.randomUUID()),
    workspaceId: WorkspaceId.fromUuid(crypto.randomUUID()),
    sessionId: 'rent',
    kind: 'gmail_send',
    params: {},
    context: null,
    accountSlug: null,
    sendError: null,
    createdAt: new Date(1000),
    latestEventCreatedAt: new Date(1000),
    presentation: fallbackPresentation('gmail_send'),
  } as const;
  const tasks = [taskRecord('rent', { sessionId: 'rent', status: 'done' })];
  const isMarkedWhile = (status: 'pending' | 'dismissed') => {
    useDataStore.setState({ tasks, actionCards: [{ ...draft, status }] });
    return renderHook(useIsTaskWaiting).result.current;
  };
  expect([isMarkedWhile('pending'), isMarkedWhile('dismissed')]).toEqual([true, false]);
});
