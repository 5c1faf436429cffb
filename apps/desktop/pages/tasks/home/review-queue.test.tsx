/*
 * Covers when a task's chat asks for the user's attention, both in the review queue and in the
 * mark on Tasks. Two sources are set up in the stores: action requests pending on a session, and
 * action cards drafted in it. A finished task silences the first but not the second, and an
 * archived chat's cards count as long as a task owns the chat.
 */
import { renderHook, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { actionCard } from '../../action-cards/action-card.fixture';
import { ReviewQueueSection } from '../../action-cards/review-queue/review-queue-section';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { buildSessionMaps } from '../../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../../stores/session/session-state';
import { render } from '../../ui/render.fixture';
import { useIsTaskWaiting } from '../model/use-which-tasks-wait';
import { projectRecord, taskRecord } from '../tasks.fixture';

test('only open tasks ask for a review, each under the name of its project', () => {
  installMainProcess();
  useDataStore.setState({ projects: [projectRecord('Harrow')] });
  // Both sessions carry the same kind of request, so the status of their tasks decides which one
  // shows.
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
    taskRecord('lunch', { sessionId: 'lunch', status: 'in_progress', projectId: 'Harrow' }),
  ];
  render(<ReviewQueueSection workspaceId="one" tasks={tasks} />);
  // Comparing the whole list of headings also proves that "rent" is absent.
  expect(screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)).toEqual([
    'Task: "lunch"',
  ]);
  expect(screen.getByText('Harrow')).toBeTruthy();
  // With one item left there is no next one to step to.
  expect(screen.queryByRole('button', { name: 'Next task needing review' })).toBeNull();
});

test('Tasks is marked until the drafts of a finished task are sent or dismissed, too', () => {
  installMainProcess();
  useSessionStore.setState(buildSessionMaps([sessionRecord('rent')], {}, NO_SESSIONS));
  const tasks = [taskRecord('rent', { sessionId: 'rent', status: 'done' })];
  // Each call replaces the stored card and mounts a fresh hook, so the second answer owes nothing
  // to the first. The session has no pending request, which leaves the card as the thing that can
  // mark Tasks.
  const isMarkedWhile = (status: 'pending' | 'dismissed') => {
    useDataStore.setState({ tasks, actionCards: [actionCard('Ada', { sessionId: 'rent', status })] });
    return renderHook(useIsTaskWaiting).result.current;
  };
  expect([isMarkedWhile('pending'), isMarkedWhile('dismissed')]).toEqual([true, false]);
});

test("what an archived chat has drafted asks for a review only while the chat is a task's", () => {
  installMainProcess();
  useSessionStore.setState(buildSessionMaps([sessionRecord('rent', { isArchived: true })], {}, NO_SESSIONS));
  useDataStore.setState({ actionCards: [actionCard('Ada', { sessionId: 'rent' })] });
  const tasks = [taskRecord('rent', { sessionId: 'rent', status: 'done' })];
  const { rerender } = render(<ReviewQueueSection workspaceId="one" tasks={tasks} />);
  expect(screen.getByText('Needs review')).toBeTruthy();
  // The card and the archived chat stay in the stores; dropping the task is the sole change.
  rerender(<ReviewQueueSection workspaceId="one" tasks={[]} />);
  expect(screen.queryByText('Needs review')).toBeNull();
});
