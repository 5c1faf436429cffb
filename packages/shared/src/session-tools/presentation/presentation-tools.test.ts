import { expect, onTestFinished, test, vi } from 'vitest';
import { BUILD_SETTINGS } from '../../config/build-settings';
import { saveConfig } from '../../config/config-file';
import { openSession } from '../session-tools.fixture';

test('workflow cards may come as JSON text, and incomplete ones are skipped', async () => {
  const onWorkflowCardsPresented = vi.fn();
  const { call } = await openSession({ onWorkflowCardsPresented });
  await call('present_workflow_cards', { cards: JSON.stringify([{ title: 'No icon' }, { slug: 'brief' }]) });
  expect(onWorkflowCardsPresented).toHaveBeenCalledWith([{ id: 'wf-1', slug: 'brief' }]);
});

test('a hand-off holds back others for seven days in every session, unless the user asks', async () => {
  const WEEK = 604_800_000;
  saveConfig({ workspaces: [], defaultWorkspaceId: null });
  BUILD_SETTINGS.OSTRAL_LINK_LIVE_CHAT = 'https://chat.example';
  onTestFinished(() => void delete BUILD_SETTINGS.OSTRAL_LINK_LIVE_CHAT);
  const now = vi.spyOn(Date, 'now');
  onTestFinished(() => now.mockRestore());
  async function handOffAt(time: number, explicitUserRequest = false) {
    now.mockReturnValue(time);
    const { text } = await (await openSession()).call('talk_to_real_human', {
      reason: 'bug',
      urgency: 'high',
      explicitUserRequest,
    });
    return text.split('\n')[0];
  }
  const shown = 'talk_to_real_human_result: {"shown":true}';
  expect(await handOffAt(0)).toBe(shown);
  expect(await handOffAt(5, true)).toBe(shown);
  expect(await handOffAt(WEEK)).toBe(
    `talk_to_real_human_result: {"shown":false,"reason":"cooldown","nextEligibleAt":${WEEK + 5}}`,
  );
  expect(await handOffAt(WEEK + 5)).toBe(shown);
});
