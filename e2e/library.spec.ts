import { appendFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  SCRIPTED_API_KEY,
  type ScriptedModel,
  startScriptedModel,
  text,
} from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { test as base, expect } from './fixtures';
import { signIn } from './sign-in';

/** `provider` is a second model, which the user's own key reaches without the proxy. */
const test = base.extend<{ provider: ScriptedModel }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's dependencies from this pattern
  provider: async ({}, use) => {
    const provider = await startScriptedModel({ apiKey: SCRIPTED_API_KEY });
    await use(provider);
    await provider.close();
  },
});

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name, exact: true }).click();

async function dropOnLibrary(page: Page, content: Buffer): Promise<void> {
  const dataTransfer = await page.evaluateHandle((base64) => {
    const transfer = new DataTransfer();
    transfer.items.add(new File([Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0))], 'token.PNG'));
    return transfer;
  }, content.toString('base64'));
  await page.getByRole('heading', { name: 'Skills Library' }).dispatchEvent('drop', { dataTransfer });
}

test('a wrong key stores nothing, and a right one answers the next chat', async ({
  driver,
  model,
  provider,
}) => {
  const { page } = await signIn(
    await driver.launch({ env: { OSTRAL_ANTHROPIC_URL: provider.url } }),
    model.url,
  );

  await press(page, 'Settings');
  await expect(page.getByRole('heading', { name: 'Connections' })).toBeVisible();
  await expect(page.getByText('Credential Issue Detected')).toBeHidden();
  await press(page, '+ Add Connection');
  await press(page, /^Anthropic API Key/);
  await page.getByLabel('Name').fill('My own key');
  await page.getByLabel('API Key').fill('sk-ant-wrong');
  await press(page, 'Save');
  await expect(page.getByRole('dialog').getByRole('alert')).toBeVisible();
  expect(readFileSync(join(driver.configDir, 'config.json'), 'utf8')).not.toContain('My own key');

  await page.getByLabel('API Key').fill(SCRIPTED_API_KEY);
  await press(page, 'Save');
  await expect(page.getByText('My own keyDefault')).toBeVisible();

  provider.script([text('Answered with your key.')]);
  await page.keyboard.press('ControlOrMeta+n');
  await page.getByRole('textbox', { name: 'Message' }).fill('Hello');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Answered with your key.')).toBeVisible();
});

test('personal and team memories are created, edited and deleted', async ({ signedIn: { page }, driver }) => {
  const file = join(driver.configDir, 'memory', 'work-projects.md');
  const editor = page.getByRole('textbox', { name: 'Write something...' });
  const row = page.getByRole('button', { name: 'Work Projects', exact: true });

  await press(page, /^Memory/);
  await press(page, 'Create new memory');
  await page.getByLabel('Name').fill('Work Projects');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Ship in');
  // On the blank sheet below.
  await editor.click({ position: { x: 300, y: 400 } });
  await page.keyboard.type(' May.');
  await expect(editor).toHaveText('Ship in May.');
  await expect
    .poll(() => readFileSync(file, 'utf8'))
    .toMatch(/^---\nname: "Work Projects"\n---\s+Ship in May\./);

  await press(page, 'Memory options');
  await choose(page, 'Pin to Sidebar');
  await expect(page.getByText('Favorites')).toBeVisible();
  await press(page, 'Contacts');
  await page.getByRole('columnheader', { name: 'Updated' }).click();
  await page.keyboard.press('Tab');
  await expect(editor.getByRole('row')).toHaveCount(2);
  await row.first().click();
  await expect(editor).toHaveText('Ship in May.');
  await row.last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).dblclick();
  await choose(page, 'Confirm delete?');
  await expect(page.getByText('Favorites')).toBeHidden();
  expect(existsSync(file)).toBe(false);

  await page.getByRole('radio', { name: 'Team Memories' }).check();
  await page.getByRole('button', { name: 'Create team memory' }).first().click();
  await page.getByLabel('Name').fill('Brand Voice');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Plain words.');
  await expect(editor).toHaveText('Plain words.');
  await page.getByRole('heading', { name: 'Brand Voice' }).dblclick();
  await page.getByLabel('Rename memory').fill('Tone');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => page.evaluate(() => window.ostral.teamMemoryRead('brand-voice')))
    .toMatchObject({ name: 'Tone', content: expect.stringContaining('Plain words.') });
  await expect(editor).toHaveText('Plain words.');
  await editor.press('Escape');
  await page.keyboard.press('Escape');
  await expect(editor).toBeHidden();
});

test('what was just typed into a memory is saved when the window closes', async ({
  signedIn: { app, page },
  driver,
}) => {
  await press(page, /^Memory/);
  await press(page, 'Create new memory');
  await page.getByLabel('Name').fill('Plans');
  await page.keyboard.press('Enter');
  await page.getByRole('textbox', { name: 'Write something...' }).fill('Last words.');
  await page.close({ runBeforeUnload: true });

  await app.quit();
  expect(readFileSync(join(driver.configDir, 'memory', 'plans.md'), 'utf8')).toContain('Last words.');
});

test('what the agent adds to an open memory shows beside the words of the user, who is asked where both have written', async ({
  signedIn: { page },
  driver,
}) => {
  const file = join(driver.configDir, 'memory', 'people.md');
  const text = () => readFileSync(file, 'utf8');
  writeFileSync(file, 'Ann: calm\n\nBo: late\n');
  await press(page, /^Memory/);
  await press(page, 'people');
  await page.getByText('Ann: calm').click();
  await page.keyboard.press('End');
  await page.keyboard.type(', and kind, ');
  await expect.poll(text).toContain('and kind');
  const add = async (line: string) => {
    appendFileSync(file, `\n${line}\n`);
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await expect(page.getByText(line)).toBeVisible();
  };
  // Also while a word is composed, as in Japanese.
  const inputMethod = await page.context().newCDPSession(page);
  const compose = (word: string) =>
    inputMethod.send('Input.imeSetComposition', { text: word, selectionStart: 1, selectionEnd: 1 });
  await compose('に');
  await expect.poll(text).toContain('に');
  await add('Cy: knows SAP');
  await compose('にほん');
  await inputMethod.send('Input.insertText', { text: '日本' });
  await expect.poll(text).toBe('Ann: calm, and kind, 日本\n\nBo: late\n\nCy: knows SAP\n');

  await page.getByText('Bo: late').click({ clickCount: 3 });
  await page.keyboard.press('Backspace');
  await expect.poll(text).not.toContain('Bo');
  await add('Di: on leave');
  await page.keyboard.press('ControlOrMeta+z');
  const all = 'Ann: calm, and kind, 日本\n\nBo: late\n\nCy: knows SAP\n\nDi: on leave\n';
  await expect.poll(text).toBe(all);

  appendFileSync(file, '\nEd: new\n');
  await page.getByText('Di: on leave').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' until May');
  await expect(page.getByText('This memory was changed elsewhere')).toBeVisible();
  expect(text()).toBe(`${all}\nEd: new\n`);
  await page.keyboard.type(', or June');
  await press(page, 'Save mine');
  await expect.poll(text).toBe(all.replace('leave', 'leave until May, or June'));
});

test('what was typed into a memory that has changed meanwhile is one of its own after the application has ended', async ({
  signedIn: { app, page },
  driver,
}) => {
  const file = (name: string) => join(driver.configDir, 'memory', name);
  const editor = page.getByRole('textbox', { name: 'Write something...' });
  writeFileSync(file('plans.md'), 'Ship in May.');
  await press(page, /^Memory/);
  await press(page, 'plans');
  await expect(editor).toHaveText('Ship in May.');
  writeFileSync(file('plans.md'), 'Ship in June.');
  await editor.fill('Ask Ann first.');
  await page.getByText('This memory was changed elsewhere').waitFor();

  await app.quit();
  expect(readFileSync(file('plans.md'), 'utf8')).toBe('Ship in June.');
  expect(readFileSync(file('unsaved-text-of-plans.md'), 'utf8')).toContain('Ask Ann first.');
});

test('an exported workflow is dropped back under a new slug, and runs', async ({
  signedIn: { app, page },
  model,
  driver,
}) => {
  const token = join(driver.home, 'token.png');
  const skills = join(driver.configDir, 'workspaces/my-workspace/skills');
  writeFileSync(join(skills, 'clean-my-computer/pupils.csv'), 'Aisha');
  await press(page, /^Skills/);
  await page
    .getByRole('button', { name: /^Open menu for/ })
    .first()
    .click();
  await app.answerNextDialog([token]);
  // The second click falls on the card below the menu, which it must not run.
  await page.getByRole('menuitem', { name: 'Download Workflow' }).dblclick({ delay: 150 });
  await expect(page.getByText(/^Saved ".+" workflow$/)).toBeVisible();
  await expect(page.getByText(/^Whoever gets the picture can also read .*: pupils\.csv\.$/)).toBeVisible();

  await dropOnLibrary(page, readFileSync(token).subarray(0, -40));
  await expect(page.getByText(/^Failed to import workflow: /)).toBeVisible();
  await dropOnLibrary(page, readFileSync(token));
  await expect(page.getByText(/^Imported ".+-2" \(1 renamed to avoid conflicts\)$/)).toBeVisible();
  await expect(page.getByRole('button', { name: /^Run workflow .+ \(2\)$/ })).toBeVisible();

  const menu = page.getByRole('button', { name: /^Open menu for/ }).first();
  await menu.click();
  await choose(page, 'Schedule this workflow');
  await page.getByLabel('Name', { exact: true }).fill('Monthly tidying');
  await press(page, 'Create');
  await press(page, /^Skills/);
  await menu.click();
  await page.getByRole('menuitem', { name: 'Delete Workflow' }).dblclick();
  await choose(page, 'Confirm delete? Used by Monthly tidying');
  await expect(page.getByText(/^Deleted workflow: /)).toBeVisible();

  model.script([text('The workflow ran.')]);
  await page
    .getByRole('button', { name: /^Run workflow/ })
    .first()
    .click();
  await expect(page.getByText('The workflow ran.')).toBeVisible();
});
