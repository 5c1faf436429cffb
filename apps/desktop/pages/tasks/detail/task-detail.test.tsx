/*
 * Checks what an open task row shows: its notes with and without a session, and its scheduled
 * follow-ups in order. Tasks, session and store are filled by hand, so the text on screen can be
 * compared with known values.
 */
import { USER_UPDATES_END, USER_UPDATES_START } from '@ostral/core/tasks/user-updates';
import { act, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { normalizeSession } from '../../stores/session/reducer/client-session';
import { toSessionListMeta } from '../../stores/session/session-list-meta';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';
import { TaskDetail } from './task-detail';

test('the notes of a task can be read before and after its agent has started', async () => {
  installMainProcess({});
  const notes = { rationale: 'Solvik wants 9,000 by 1 March', description: 'Account 1234' };
  // A block of recorded answers sits in the same description as the notes, between its markers,
  // and must not be shown with them.
  const answers = `${USER_UPDATES_START}\n## User updates\n\n- [session: chat]: Friday\n${USER_UPDATES_END}`;
  const description = `${notes.description}\n\n${answers}`;
  const task = taskRecord('hall', { ...notes, description, sessionId: 'chat' });
  const chat = toSessionListMeta(
    normalizeSession(sessionRecord('chat', { description: 'Shall I write to him?' })),
  );
  const { rerender } = render(<TaskDetail task={task} onClose={() => {}} />);
  // getByText throws unless exactly one element matches, so the bare calls are the assertions.
  for (const text of Object.values(notes)) screen.getByText(text);
  // The session brings effects that load its transcript; the asynchronous act lets their updates
  // finish before the text is read.
  await act(async () => rerender(<TaskDetail task={task} session={chat} onClose={() => {}} />));
  for (const text of [...Object.values(notes), 'Shall I write to him?']) screen.getByText(text);
  // Neither the placeholder nor any piece of the answers block may appear once the session is
  // there.
  expect(screen.queryByText(/No thread content yet|User updates|session:/)).toBeNull();
});

test('an open task says what its agent will do later, the next first', () => {
  installMainProcess({});
  const followUp = { agentMessage: null, status: 'scheduled', failureMessage: null };
  // The later follow-up is stored first, so the order on screen must come from sorting. The one
  // for "rent" is the earliest of all but belongs to another task.
  const scheduledDispatches = [
    { ...followUp, id: 'b', taskId: 'hall', runAt: '2031-03-09T09:00:00Z', instruction: 'Cancel the hall' },
    { ...followUp, id: 'a', taskId: 'hall', runAt: '2031-03-02T09:00:00Z', instruction: 'Ask Solvik again' },
    { ...followUp, id: 'c', taskId: 'rent', runAt: '2031-03-01T09:00:00Z', instruction: 'Pay' },
  ];
  useDataStore.setState({ scheduledDispatches });
  render(<TaskDetail task={taskRecord('hall')} onClose={() => {}} />);
  // The pattern also matches "Pay", so a follow-up leaking in from the other task would make the
  // list too long.
  expect(screen.getAllByText(/^Follow-up|Solvik|Cancel|Pay/).map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^Follow-up: Mar 2/),
    'Ask Solvik again',
    expect.stringMatching(/^Follow-up: Mar 9/),
    'Cancel the hall',
  ]);
});
