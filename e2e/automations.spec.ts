/*
 * Takes one automation through its whole life in the page, and compares what the page shows with
 * the automations.json of the workspace. The steps build on each other: the new automation is
 * third after two that exist from the start, and the run counts add up from one step to the next.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures';

/**
 * Playwright ignores exact when the name is a regular expression, so /^Automations/ still matches
 * by its beginning.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

async function choose(page: Page, select: string, option: string) {
  await page.getByRole('combobox', { name: select, exact: true }).click();
  await page.getByRole('option', { name: option, exact: true }).click();
}

test('an automation is created, run, read, renamed and deleted', async ({
  signedIn: { page, workspaceId },
  driver,
  model,
}) => {
  const { workspaces } = JSON.parse(readFileSync(join(driver.configDir, 'config.json'), 'utf8'));
  // The stored path can start with ~, which Node does not expand, so the test's own home directory
  // is put in its place.
  const file = join(workspaces[0].rootPath.replace('~', driver.home), 'automations.json');
  // Read from disk at each call, because the app rewrites the file in between.
  const stored = () => JSON.parse(readFileSync(file, 'utf8')).automations;
  const report = join(driver.home, 'report.txt');
  const list = page.getByRole('navigation', { name: 'Automations' });

  await press(page, /^Automations/);
  await expect(list.getByRole('button', { name: /Paused/ })).toHaveText([
    /^Memory Review/,
    /^Morning Briefing/,
  ]);
  await press(page, 'Create new automation');
  await expect(page.getByLabel('Name', { exact: true })).toBeFocused();
  await page.keyboard.type('Report');
  await page.keyboard.press('Tab');
  await page.keyboard.type('Write the report');
  await choose(page, 'Frequency', 'Monthly');
  await choose(page, 'AM or PM', 'PM');
  // No name is asked for: the new label takes the one typed for the automation, "Report".
  await choose(page, 'Apply label', 'New label…');
  await press(page, 'Save');
  await expect(page.getByRole('combobox', { name: 'Apply label' })).toHaveText('Report');
  await press(page, 'Create');
  await expect(list.getByRole('button', { name: /^Report/ })).toContainText('Active·9pm on the 1st');

  model.script(toolUse('Write', { file_path: report, content: 'All well' }), 'The report is written.');
  await press(page, 'Run now');
  await press(page, /^Completed Manual/);
  await expect(page.getByText('The report is written.')).toBeVisible();
  expect(existsSync(report)).toBe(true);
  await expect(page.getByRole('button', { name: 'Open Report history (1 run)' })).toBeVisible();
  const row = page.getByRole('group', { name: 'Report' }).getByRole('option');
  await expect(row).toHaveCount(1);

  // Who opens the latest report has not read the one before.
  await press(page, /^Automations/);
  await list.getByRole('button', { name: /^Report/ }).click();
  for (const [index, news] of ['Ada rang.', 'Bo rang.'].entries()) {
    model.script(news);
    await press(page, 'Run now');
    // One run already exists, so the count must be 2 after the first pass and 3 after the second.
    // Waiting for it keeps the runs from overlapping.
    await expect(page.getByRole('button', { name: /^Completed Manual/ })).toHaveCount(index + 2);
  }
  // Opens the latest report, Bo's. Of the three runs, only Ada's is then left unread.
  await row.click();
  await press(page, 'Open Report history (3 runs, 1 unread)');
  await expect(page.getByRole('menuitem', { name: /Unread/ })).toHaveText(/Ada rang/);
  await page.keyboard.press('Escape');
  await row.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Mark as Read' }).click();
  await expect(row.getByRole('img', { name: 'Unread' })).toBeHidden();

  // Means 9:05 and 9:35 on the first of June. Saving the form later must hand this schedule back
  // unchanged.
  const custom = '5,35 9 1 6 *';
  // Relies on the schedule being stored as "0 21 1 * *", which is 9pm on the 1st. If that text
  // were not found, the file would stay as it is and no entry would say "only in June".
  writeFileSync(file, readFileSync(file, 'utf8').replace('0 21 1 * *', custom));
  await page.reload();
  await press(page, /^Automations/);
  await list.getByRole('button', { name: /only in June/ }).click();
  await press(page, 'Edit');
  await page.getByLabel('Name', { exact: true }).fill('Yearly report');
  // An agent changes the prompt while the user is typing there.
  const prompt = page.getByRole('textbox', { name: 'Prompt' });
  await prompt.pressSequentially(', and sign');
  const params = { workspaceId, id: stored()[2].id, input: { prompt: 'Write the short report\nSend it' } };
  await page.evaluate(
    (params) => window.ostral.ipc({ type: 'resource', resource: 'automations', op: 'update', params }),
    params,
  );
  // Goes on in the field that still has the focus. The update in between must neither replace the
  // text nor move the caret, as the stored prompt ends in ", and sign it".
  await page.keyboard.type(' it');
  await press(page, 'Save changes');
  await expect(page.getByRole('heading', { name: 'Yearly report' })).toBeVisible();
  expect(stored()[2]).toMatchObject({
    name: 'Yearly report',
    prompt: 'Write the report, and sign it',
    cron: custom,
    enabled: true,
  });

  // The second click of a double click must not confirm the deletion, or the button pressed next
  // would be missing.
  await page.getByRole('button', { name: 'Delete' }).dblclick();
  await press(page, 'Confirm delete');
  await expect(page.getByText('Select an automation')).toBeVisible();
  expect(stored()).toHaveLength(2);
});
