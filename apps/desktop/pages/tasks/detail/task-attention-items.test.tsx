/*
 * Checks that a sent mail remains readable in its task as a collapsed row that opens to the full
 * text.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { normalizeSession } from '../../stores/session/reducer/client-session';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';
import { TaskAttentionItems } from './task-attention-items';

test('a mail that the user has sent from a task can be read there, though its card is gone', async () => {
  installMainProcess({});
  // The session has no pending card, only this record of an executed one, so what shows must come
  // from the transcript.
  const sent = {
    type: 'system',
    subtype: 'action_card_resolution',
    uuid: 'u',
    session_id: 's',
    action_card_id: 'c',
    action_kind: 'gmail_send',
    resolution: 'executed',
    executed_at: '',
    title: 'Offer',
    header: 'To: bo@example.com',
    message: 'It costs **700** euros.',
  } satisfies SessionEntry;
  const session = normalizeSession(sessionRecord('s', { entries: [sent] }));
  const { user } = render(<TaskAttentionItems task={taskRecord('offer')} session={session} />);
  // The preview drops the markdown marks: "**700**" in the message is found as plain "700" in the
  // row.
  await user.click(screen.getByText('It costs 700 euros.'));
  // The header must sit inside the details element that the click has opened.
  expect(screen.getByText('To: bo@example.com').closest('details')?.open).toBe(true);
});
