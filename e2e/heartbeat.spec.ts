import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from './fixtures';

test('a workspace that is switched on runs, shows as unread, and is cleared by a reset', async ({
  signedIn: { page, workspaceId },
  driver,
  model,
}) => {
  const memory = join(driver.configDir, 'memory', `heartbeat-${workspaceId}.md`);
  const entry = page.locator('[data-heartbeat-state]');
  const openHeartbeatSettings = async () => {
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await page
      .getByRole('navigation', { name: 'Settings pages' })
      .getByRole('button', { name: /^Heartbeat/ })
      .click();
  };
  await expect(entry).toHaveAttribute('data-heartbeat-state', 'needs_supported_app');

  model.script(
    toolUse('Read', { file_path: memory }),
    toolUse('Write', { file_path: memory, content: 'Watching the offsite.' }),
    async () => {
      await expect(entry).toHaveAttribute('data-heartbeat-state', 'running');
      return text('Nothing needs you today.');
    },
  );
  await openHeartbeatSettings();
  await page.getByRole('switch', { name: /^Heartbeat enabled for/ }).click();
  await expect(entry).toHaveAttribute('data-heartbeat-state', 'unread');
  expect(readFileSync(memory, 'utf8')).toBe('Watching the offsite.');

  // The name's write is still waiting when the look's write changes the record.
  await page.getByLabel('Companion name').fill('Rusty');
  await page.getByRole('button', { name: 'Fox' }).click();
  await expect(entry.getByRole('button', { name: 'Rusty', exact: true })).toBeVisible();
  await entry.getByRole('button', { name: 'Rusty', exact: true }).click();
  await expect(page.getByText('Nothing needs you today.')).toBeVisible();
  await expect(entry).toHaveAttribute('data-heartbeat-state', 'idle');
  // The companion leads only to the latest.
  await page.keyboard.press('ControlOrMeta+k');
  await page.keyboard.type('needs you today');
  await expect(page.getByRole('option', { name: 'Nothing needs you today.' })).toBeVisible();
  await page.keyboard.press('Escape');

  await openHeartbeatSettings();
  await page.getByRole('button', { name: 'Reset', exact: true }).click();
  const question = page.getByRole('alertdialog', { name: 'Reset all heartbeat settings?' });
  await expect(question).toContainText('notes under Memory');
  expect(existsSync(memory)).toBe(true);
  await question.getByRole('button', { name: 'Reset' }).click();
  await expect(page.getByText('Heartbeat reset')).toBeVisible();
  await expect(entry.getByRole('button', { name: 'Rusty', exact: true })).toBeDisabled();
  expect(existsSync(memory)).toBe(false);
});
