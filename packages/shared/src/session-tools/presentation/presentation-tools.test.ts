/*
 * Calls the presentation tools through an opened session and checks what reaches the chat and what
 * is refused. Workflow cards are observed through the session's callback, work results through the
 * error flag, and the hand-off through the first line of its text. The hand-off test controls the
 * clock, because its cooldown lasts a week.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BUILD_SETTINGS } from '../../config/build-settings';
import { saveConfig } from '../../config/config-file';
import { writeFiles } from '../../workspaces/workspace.fixture';
import { openSession } from '../session-tools.fixture';

test('workflow cards may come as JSON text, and incomplete ones are skipped', async () => {
  const onWorkflowCardsPresented = vi.fn();
  const { call, workspaceRootPath } = await openSession({ onWorkflowCardsPresented });
  writeFiles(workspaceRootPath, {
    'skills/brief/SKILL.md': '---\nname: Brief\ndescription: Works\n---\nDo it.',
  });
  // The card without an icon or slug is dropped and the other still shown. "Brief" matches the
  // skill in the folder "brief", because case is ignored.
  await call('present_workflow_cards', { cards: JSON.stringify([{ title: 'No icon' }, { slug: 'Brief' }]) });
  expect(onWorkflowCardsPresented).toHaveBeenCalledWith([{ id: 'wf-1', slug: 'Brief' }]);
});

test('what the chat could not show is refused', async () => {
  const onWorkflowCardsPresented = vi.fn();
  const { call, workspaceRootPath } = await openSession({ onWorkflowCardsPresented });
  // The accented name is stored in decomposed form but asked for below as it is typed, so the
  // lookup has to match the two spellings.
  writeFiles(workspaceRootPath, {
    'report.txt': 'Done',
    'Baking secrets.pdf': 'Flour',
    ['Müller.txt'.normalize('NFD')]: 'CV',
  });
  const present = async (filePath: string) => (await call('present_work_result', { filePath })).isError;
  for (const name of ['report.txt', 'Müller.txt'])
    expect(await present(join(workspaceRootPath, name))).toBe(false);
  // A bare name is looked up in the session's folder, where this file is not; a folder is not a
  // file; and the last is refused for its name alone, since it holds nothing but "Flour".
  for (const path of ['report.txt', workspaceRootPath, join(workspaceRootPath, 'Baking secrets.pdf')])
    expect(await present(path)).toBe(true);
  expect((await call('present_workflow_cards', { cards: [{ slug: 'gone' }] })).text).toContain(
    'no workflow "gone"',
  );
  expect(onWorkflowCardsPresented).not.toHaveBeenCalled();
});

test('a hand-off holds back others for seven days in every session, unless the user asks', async () => {
  const WEEK = 604_800_000;
  // Saving a config without a hand-off clears the time of an earlier showing, which would
  // otherwise start the cooldown.
  saveConfig({ workspaces: [], defaultWorkspaceId: null });
  BUILD_SETTINGS.OSTRAL_LINK_LIVE_CHAT = 'https://chat.example';
  onTestFinished(() => void delete BUILD_SETTINGS.OSTRAL_LINK_LIVE_CHAT);
  const now = vi.spyOn(Date, 'now');
  onTestFinished(() => now.mockRestore());
  // Each hand-off opens a session of its own, so a cooldown kept per session would fail this test.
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
  // The showing at 0 would allow another at WEEK, but the requested one at 5 restarted the
  // cooldown. The card is therefore due at WEEK + 5, and that very millisecond already counts.
  expect(await handOffAt(WEEK)).toBe(
    `talk_to_real_human_result: {"shown":false,"reason":"cooldown","nextEligibleAt":${WEEK + 5}}`,
  );
  expect(await handOffAt(WEEK + 5)).toBe(shown);
});
