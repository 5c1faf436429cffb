/*
 * Tests the sidebar, workspaces, preferences and zoom by mouse and keyboard, and checks what
 * survives a reload or restart. Sessions are created through the application's bridge rather than
 * by clicking, and openSettings leads to a settings page by name. Most expectations about order
 * rest on the newest session being listed first.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures';

/**
 * The sessions are created one after another, so the last in the list is the newest and comes
 * first in the sidebar. The function runs inside the page and sees only the values passed to it.
 */
function createSessions(page: Page, workspaceId: string, options: { name: string; label?: string }[]) {
  return page.evaluate(
    async ({ workspaceId, options }) => {
      for (const each of options)
        await window.ostral.ipc({
          type: 'resource',
          resource: 'sessions',
          op: 'create',
          params: { workspaceId, options: each },
        });
    },
    { workspaceId, options },
  );
}

const openSettings = async (page: Page, name: string) => {
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page
    .getByRole('navigation', { name: 'Settings pages' })
    .getByRole('button', { name: new RegExp(`^${name}`) })
    .click();
};

test('sessions are paged, renamed, labelled and archived from the sidebar', async ({
  signedIn: { page, workspaceId },
}) => {
  // A name given as a string matches any part of the row's name. The full stop in the test names
  // keeps "Chat 1." from also matching "Chat 10.".
  const row = (name: string) => page.getByRole('option', { name });
  const clients = page.getByRole('group', { name: 'Clients' });

  await openSettings(page, 'Labels');
  await page.getByRole('button', { name: 'New label' }).click();
  await page.getByPlaceholder('Label name...').fill('Clients');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Clients', { exact: true })).toBeVisible();
  await createSessions(
    page,
    workspaceId,
    Array.from({ length: 70 }, (_, index) => ({ name: `Chat ${index}.` })),
  );
  await page.reload();

  // The keys reach rows that are not drawn yet.
  await row('Chat 69.').press('End');
  await expect(row('Chat 0.')).toBeFocused();
  await expect(row('Chat 1.')).toBeInViewport();
  // The row that had the focus is no longer in the page at all, so the list draws only part of
  // itself.
  await expect(row('Chat 69.')).toHaveCount(0);

  await row('Chat 0.').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await page.getByRole('textbox', { name: 'Rename session' }).fill('Contract');
  await page.keyboard.press('Enter');
  await row('Contract').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Label' }).click();
  await page.getByRole('menuitem', { name: 'Clients' }).click();
  // A label comes after the newest of the other chats.
  await clients.scrollIntoViewIfNeeded();
  await expect(row('Chat 1.')).toHaveCount(0);
  // Of the 70 chats one is labelled, which leaves 69. The first 50 are Chat 69 to Chat 20, and the
  // 19 older ones are Chat 19 to Chat 1, so the next arrow press lands on Chat 19.
  await page.getByRole('button', { name: 'Show 19 older' }).click();
  await page.keyboard.press('ArrowDown');
  await expect(row('Chat 19.')).toBeFocused();
  await row('Chat 1.').scrollIntoViewIfNeeded();

  await row('Chat 1.').hover();
  await page.mouse.down();
  const target = await clients.boundingBox();
  // The pointer moves in several steps so that the page sees a drag under way and not a single
  // jump. The 20 pixels put the drop inside the group, below its top edge.
  await page.mouse.move(100, (target?.y ?? 0) + 20, { steps: 8 });
  await page.mouse.up();
  await expect(clients.getByRole('option')).toHaveCount(2);

  await row('Contract').hover();
  await row('Contract').getByTitle('Archive session').click();
  await expect(row('Contract')).toBeHidden();
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect(row('Contract')).toBeVisible();

  await page.getByRole('button', { name: 'Toggle Your sessions' }).click();
  await page.reload();
  // Only the two chats under Clients remain, so the folded state of the other group has outlasted
  // the reload.
  await expect(page.getByTestId('session-item')).toHaveCount(2);

  await openSettings(page, 'Labels');
  await page.getByRole('button', { name: 'Delete Clients' }).click();
  await page
    .getByRole('alertdialog', { name: 'Delete label' })
    .getByRole('button', { name: 'Delete' })
    .click();
  await expect(clients).toBeHidden();
  await expect(page.getByRole('group', { name: 'Your sessions' })).toBeHidden();
  // Without labels there is no group heading left to unfold, so the chats must show although their
  // group was folded.
  await expect(row('Chat 69.')).toBeVisible();
});

test('the menu of a selected row and the key for archiving reach every selected chat, and no other', async ({
  signedIn: { app, page, workspaceId },
}) => {
  const row = (name: string) => page.getByRole('option', { name });
  await createSessions(
    page,
    workspaceId,
    ['Ada', 'Ben', 'Cleo', 'Dan', 'Eve'].map((name) => ({ name })),
  );
  await row('Ada').click();
  for (const name of ['Ben', 'Cleo']) await row(name).click({ modifiers: ['ControlOrMeta'] });

  // The menu of a row outside the selection is about that row.
  await row('Dan').click({ button: 'right' });
  await expect(page.getByRole('menuitem', { name: 'Rename' })).toBeVisible();
  await page.getByRole('menuitem', { name: 'Archive' }).click();
  await expect(row('Dan')).toBeHidden();

  await row('Cleo').press('ControlOrMeta+e');
  // An array of texts also fixes the number of rows, so Eve must be the only one left.
  await expect(page.getByRole('option')).toHaveText([/Eve/]);
  // The archiving of Dan may still have a notice with its own Undo, so the right one is picked by
  // its text.
  await page
    .getByRole('listitem')
    .filter({ hasText: '3 sessions archived' })
    .getByRole('button', { name: 'Undo' })
    .click();
  // Three restored chats and Eve make four. Dan was archived separately and must stay away.
  await expect(page.getByRole('option')).toHaveCount(4);

  await row('Ada').click();
  for (const name of ['Ben', 'Cleo']) await row(name).click({ modifiers: ['ControlOrMeta'] });
  await row('Ben').click({ button: 'right' });
  await expect(page.getByRole('menuitem')).toHaveText(['Archive', 'Label', 'Delete']);
  // The answer has to be in place before the click that opens the dialog.
  await app.answerNextDialog('Delete');
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await expect(page.getByRole('option')).toHaveText([/Eve/]);
  const messages = await app.inMain(({ desktop }) =>
    desktop.shownDialogs.map((dialog) => dialog.kind === 'messageBox' && dialog.message),
  );
  // A single entry means that one dialog covered all three chats. Ada must be named first, while
  // the other two may come in either order.
  expect(messages).toEqual([expect.stringMatching(/these 3 conversations: "Ada", "\w+", "\w+"\?$/)]);
});

test('a new workspace opens empty, and a preferences edit keeps what the agent wrote meanwhile', async ({
  driver,
  signedIn: { app, page, workspaceId },
}) => {
  await createSessions(page, workspaceId, [{ name: 'At home' }]);
  const switcher = page.getByRole('button', { name: 'Select workspace' });
  await switcher.click();
  await page.getByRole('menuitem', { name: 'Add Workspace…' }).click();
  await page.getByPlaceholder('e.g. Work, Personal').fill('Studio');
  await page.keyboard.press('Enter');
  await expect(switcher).toHaveText('Studio');
  await expect(page.getByText('No sessions yet')).toBeVisible();
  await page.keyboard.press('ControlOrMeta+1');
  await expect(page.getByRole('option', { name: 'At home' })).toBeVisible();

  await openSettings(page, 'Preferences');
  const file = join(driver.configDir, 'preferences.json');
  // The form has to be loaded before the file changes, or it would simply read the new content at
  // the start.
  await page.getByLabel('City').waitFor();
  // The text begins with a byte order mark, which JSON.parse rejects, so the application has to
  // cope with it. The parse at the end of the test succeeds only if the file has since been
  // written without one.
  const writeNotes = (text: string) =>
    writeFileSync(file, `\uFEFF${JSON.stringify({ notes: text, location: { region: 'Viken' } })}`);
  writeNotes('Likes tea.');
  const notes = page.getByRole('textbox', { name: 'Notes' });
  await notes.focus();
  await expect(notes).toHaveValue('Likes tea.');
  await notes.press('ControlOrMeta+End');
  await notes.pressSequentially(' No sugar.');
  await expect.poll(() => readFileSync(file, 'utf8')).toContain('No sugar.');
  await page.getByLabel('City').fill('Oslo');
  // The city has not been seen on disk yet, so closing must save it. Without runBeforeUnload,
  // Playwright would close the page without running its beforeunload handlers.
  await page.close({ runBeforeUnload: true });
  await app.quit();
  // The region was written only from outside, so finding it next to the city shows that the edit
  // was merged into the file.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    notes: 'Likes tea. No sugar.',
    location: { region: 'Viken', city: 'Oslo' },
  });
});

test('the arrow keys step through sessions, and a draft outlives the switch and a restart', async ({
  driver,
  signedIn: { app, page, workspaceId },
}) => {
  const inputOf = (window: Page) => window.getByRole('textbox', { name: 'Message' });
  const row = (name: string) => page.getByRole('option', { name });
  // Created in reverse, so First stands at the top and the down arrow leads to Second.
  await createSessions(page, workspaceId, [{ name: 'Third' }, { name: 'Second' }, { name: 'First' }]);
  await row('First').click();
  await inputOf(page).pressSequentially('Half');

  await row('First').press('ArrowDown');
  await expect(inputOf(page)).toHaveText('');
  await expect(row('Second')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await expect(inputOf(page)).toHaveText('Half');
  await expect(row('First')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(inputOf(page)).toBeFocused();
  await page.keyboard.type(' typed');
  await inputOf(page).blur();
  // The window may be gone before the key is up again.
  await page.keyboard.press('ControlOrMeta+q').catch(() => {});
  // The next launch waits for the full exit, so it reads what this run has left behind.
  await app.exited;

  await expect(inputOf(await driver.launch().window())).toHaveText('Half typed');
});

test('at 200% the sidebar folds away and opens over the page until it has led somewhere, and focus mode has a way out', async ({
  signedIn: { page },
}) => {
  const zoom = (value: number) =>
    new BridgeClient(page).resource('config', 'update', { key: 'zoomLevel', value });
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  // Until then, Tab finds nothing in the page.
  await page.getByRole('main').getByRole('button').first().waitFor();
  await zoom(2);
  await button('Show sidebar').press('Enter');
  // Tab moves the focus on from Settings. The next line needs the Show sidebar button again, so
  // the sidebar must fold away when the focus leaves it.
  await button('Settings').press('Tab');
  await button('Show sidebar').press('Enter');
  await button(/^Memory/).press('Enter');
  await expect(page.getByRole('heading', { name: 'Memory' })).toBeVisible();
  await button('Show sidebar').press('Enter');
  // Memory is already open, so the page does not change this time, and the sidebar must fold away
  // all the same.
  await button(/^Memory/).press('Enter');
  await button('Show sidebar').waitFor();
  await zoom(1);
  await button('Hide sidebar').waitFor();

  // Focus mode outlasts the window's page, and its button leads back.
  await page.keyboard.press('ControlOrMeta+.');
  await button('Show sidebar').waitFor();
  await page.reload();
  await button('Show sidebar').press('Enter');
  await button('Hide sidebar').waitFor();
});
