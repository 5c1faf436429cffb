import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { AppDriver } from '@ostral/testkit/app-driver';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { startOAuthMcpServer } from '@ostral/testkit/mcp-servers/oauth-server';
import { lastToolResults, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from './fixtures';
import { signIn } from './sign-in';

test.skip(process.platform === 'win32', 'The stand-ins for npx and git are shell scripts');

/**
 * The last test expects this length, 6 + 1 + 3 + 1 + 10 = 21, from check_env, which shows that the
 * token arrived without repeating it. A token of another length needs that expectation changed
 * too.
 */
const TOKEN = 'twenty-one-characters';
const notes = stdioNotesServer();

/** Opens the page in an application whose npx starts the notes server, and whose GitHub is a folder. */
async function openLocalMcps(driver: AppDriver, modelUrl: string) {
  const bin = join(driver.home, 'bin');
  // The folder repeats the owner and name used on GitHub, so acme/notes is found here once git has
  // swapped the prefix.
  const repository = join(driver.home, 'acme/notes.git');
  for (const folder of [bin, repository]) mkdirSync(folder, { recursive: true });
  // The identity is given on the command line because git refuses to commit on a machine that has
  // none configured.
  const commit = 'git init && git -c user.name=t -c user.email=t@example.com commit --allow-empty -m first';
  execFileSync('sh', ['-c', commit], { cwd: repository, stdio: 'pipe' });
  const standIn = (name: string, line: string) =>
    writeFileSync(join(bin, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 });
  // Whatever arguments npx is given are dropped, so any package name starts the notes server. The
  // exec puts the server in the shell's place, so a signal to the process reaches it directly.
  standIn('npx', `exec '${notes.command}' '${notes.args[0]}'`);
  // The PATH inside the script is the test's own. With bin still first on it, exec git would find
  // this script again and never reach the real git.
  standIn(
    'git',
    `PATH='${process.env.PATH}' exec git -c 'url.file://${driver.home}/.insteadOf=https://github.com/' "$@"`,
  );

  const PATH = bin + delimiter + process.env.PATH;
  // On a Mac the login shell's is what counts.
  writeFileSync(join(driver.home, '.zprofile'), `export PATH='${PATH}'\n`);
  const signedIn = await signIn(driver.launch({ env: { PATH } }), modelUrl);
  await signedIn.page.getByRole('button', { name: 'Settings', exact: true }).click();
  await signedIn.page.getByRole('button', { name: /^Local MCPs/ }).click();
  return signedIn;
}

/**
 * An unreadable file counts as empty, so one that vanishes between the listing and the read does
 * not fail the search.
 */
function readIfPresent(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch {
    // The application has just put a temporary file in its place.
    return Buffer.alloc(0);
  }
}

/**
 * Compares raw bytes, so binary files are searched as well, but an encoded or encrypted copy of
 * the secret is not found. The names returned show in a failed assertion which files matched.
 */
function filesContaining(folder: string, secret: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && readIfPresent(join(entry.parentPath, entry.name)).includes(secret))
    .map(({ name }) => name);
}

test('a starter is added, given its key, checked and removed, and a stale review is refused', async ({
  driver,
  model,
}) => {
  const { page } = await openLocalMcps(driver, model.url);
  const dialog = page.getByRole('dialog');
  await expect(page.getByText('No local connections configured.')).toBeVisible();
  await page.getByRole('button', { name: 'Add connection' }).first().click();
  await dialog.getByPlaceholder('Search starters').fill('pull request');
  await dialog.getByRole('button', { name: 'Review GitHub' }).click();
  await dialog.getByRole('button', { name: 'Add connection' }).click();
  await expect(dialog.getByRole('alert')).toContainText('Missing GITHUB_PERSONAL_ACCESS_TOKEN');
  await dialog.getByRole('button', { name: 'Finish setup in the list' }).click();

  const row = page.getByRole('article', { name: 'github' });
  await row.getByRole('button', { name: 'Add key' }).click();
  await dialog.getByLabel('Credential value').fill(TOKEN);
  await page.keyboard.press('Enter');
  await expect(row).toContainText('5 tools available');
  await row.getByRole('button', { name: 'Expand github' }).click();
  await row.getByLabel('Disable edit tools').click();
  await expect(row).toContainText('Edits off');
  expect(filesContaining(driver.configDir, TOKEN)).toEqual([]);

  const path = await row
    .getByText(/mcp\.json$/)
    .last()
    .innerText();
  await row.getByRole('button', { name: 'Remove' }).click();
  await expect(dialog).toContainText('Config change');
  // The extra newline leaves the meaning of the JSON as it was, yet the removal must be refused.
  // It has to come after the dialog shows the change, or the review would already include it. The
  // second review then goes through.
  appendFileSync(path, '\n');
  await dialog.getByRole('button', { name: 'Remove connection' }).click();
  await expect(dialog.getByRole('alert')).toContainText('changed while you were reviewing it');
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await row.getByRole('button', { name: 'Remove' }).click();
  await dialog.getByRole('button', { name: 'Remove connection' }).click();
  await expect(page.getByText('No local connections configured.')).toBeVisible();
});

test('a repository is planned, approved with a token, and its tool is called in a repair session', async ({
  driver,
  model,
}) => {
  const { page } = await openLocalMcps(driver, model.url);
  const dialog = page.getByRole('dialog');
  const plan = {
    displayName: 'Notes',
    requiredInputs: [{ id: 'token', label: 'Notes token', kind: 'secret', envName: 'NOTES_TOKEN' }],
    steps: [{ id: 'look', label: 'Look at the checkout', command: 'git', args: ['status'] }],
    launch: { command: notes.command, args: notes.args },
  };
  const watched = Promise.withResolvers<void>();
  // The stall keeps the reply open until the dialog has been seen showing its first words. Without
  // it the plan could arrive and replace them before the assertion looks.
  model.script([text('Reading the docs.'), stall(watched.promise), text(JSON.stringify(plan))]);
  await page.getByRole('button', { name: 'Add connection' }).first().click();
  await dialog.getByRole('radio', { name: 'GitHub repo' }).check();
  await dialog.getByLabel('Public GitHub repository').fill('acme/notes');
  await page.keyboard.press('Enter');
  await expect(dialog).toContainText('Reading the docs.');
  watched.resolve();
  await expect(dialog.getByRole('button', { name: 'Install and add' })).toBeDisabled();
  await dialog.getByLabel('Notes token').fill(TOKEN);
  await dialog.getByRole('button', { name: 'Install and add' }).click();
  await expect(page.getByRole('article', { name: 'notes' })).toContainText('5 tools available');

  const oauth = await startOAuthMcpServer();
  const mcpServers = {
    broken: { command: 'no-such-command' },
    hosted: { type: 'http', url: oauth.mcpUrl, authType: 'oauth' },
  };
  // This replaces the whole file and does not list notes, whose tool is still called below, so
  // that connection must not depend on an entry here.
  writeFileSync(join(driver.configDir, 'mcp.json'), JSON.stringify({ mcpServers }));
  await page.getByRole('button', { name: 'Refresh' }).click();
  await page.getByRole('button', { name: 'Connect account' }).click();
  await expect(page.getByText('Browser opened to connect account')).toBeVisible();
  await oauth.close();

  model.script(toolUse('mcp__notes__check_env', { name: 'NOTES_TOKEN' }), 'All looked at.');
  await page.getByRole('article', { name: 'broken' }).getByRole('button', { name: 'Fix' }).click();
  await expect(page.getByText('All looked at.').first()).toBeVisible();
  // The last turn is the request that carried the tool's result back to the model.
  expect(lastToolResults(model.turns.at(-1)!)).toEqual([
    expect.stringContaining('NOTES_TOKEN has 21 characters'),
  ]);
  // Looks through the planning requests as well as those of the repair session.
  expect(model.requests.filter(({ raw }) => raw.includes(TOKEN))).toEqual([]);
  expect(filesContaining(driver.configDir, TOKEN)).toEqual([]);
});
