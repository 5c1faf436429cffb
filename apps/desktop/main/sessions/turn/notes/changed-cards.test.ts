/*
 * Checks against a card service that reports one change by the user that the note about it stays
 * until the agent's own list is newer than the change.
 */
import { createSdkMcpServer } from '@ostral/claude-agent-sdk/tools';
import { userEntry } from '@ostral/shared/sessions/entries.fixture';
import { expect, test } from 'vitest';
import { startSessionManager } from '../../session-manager.fixture';
import { describeChangedCards } from './changed-cards';

test('the agent hears of a card that the user has changed until it has listed that itself', async () => {
  const app = await startSessionManager({
    actionCardService: {
      tellOfSends: async () => {},
      deleteOfSession: async () => {},
      // In milliseconds, so it falls between the lists at 1 and 3 seconds.
      listUserChanges: () => [{ id: 'actc_1', fields: ['message'], changedAt: 2000 }],
      listDrafters: async () => [],
      listCards: async () => [],
      resolveAwaitingAuth: async () => {},
      createMcpServer: () => createSdkMcpServer({ name: 'action-cards' }),
    },
  });
  const session = await app.create();
  // Entries pile up over the calls, so their order counts. The first sets the card's time to 1000,
  // the sub-agent's second leaves it there, and the agent's own sets 4000, which is past 2000.
  const list = (seconds: number, parent: string | null) => {
    const content = '{"type":"action_card_list","cards":[{"id":"actc_1"}]}';
    const entry = userEntry(`${seconds}`, [{ type: 'tool_result', tool_use_id: `${seconds}`, content }]);
    const timestamp = new Date(seconds * 1000).toISOString();
    session.entries.push({ ...entry, timestamp, parent_tool_use_id: parent });
    return describeChangedCards(app.manager.context, session) !== undefined;
  };
  // The first may have drafted it, and reported that.
  expect([list(1, 'sub-agent'), list(3, 'sub-agent'), list(4, null)]).toEqual([true, true, false]);
});
