/*
 * Checks that an awaited reply's text is shown for a reply and held back for a timeout.
 */
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../ui/render.fixture';
import { AwaitedReplyResolutionRow } from './status-rows';

test('a reply that came can be read below its row, and what a timeout tells the agent cannot', () => {
  const card = {
    type: 'system',
    subtype: 'awaited_reply_resolution',
    action_card_id: 'c',
    session_id: 's',
  } as const;
  // The asterisks must survive as typed, which shows that the body is rendered as plain text and
  // not as Markdown.
  const reply = { ...card, uuid: 'a', action_kind: 'gmail_send', title: 'Hall', body: 'Tuesday *at 5*' };
  render(<AwaitedReplyResolutionRow entry={{ ...reply, outcome: 'reply' }} />);
  // Badge and title are adjacent elements, so textContent joins them without a space.
  expect(screen.getByText('Tuesday *at 5*').closest('details')?.textContent).toMatch(/^Reply ReceivedHall/);
  // The second body differs from the first, so the query below can't match the reply rendered
  // before.
  render(<AwaitedReplyResolutionRow entry={{ ...reply, outcome: 'timeout', body: 'Follow up' }} />);
  expect(screen.queryByText('Follow up')).toBeNull();
});
