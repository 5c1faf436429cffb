import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import type { Locator, Page } from '@playwright/test';
import { audit, openRoute, SMALLEST_WINDOW } from './accessibility-audit';
import { expect, test } from './fixtures';

test.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1' } });

const OVERLAY = '[role=dialog], [role=alertdialog], [role=menu]';

interface Overlay {
  /** A button's name. */
  opener: string | RegExp;
  key?: string;
  /** The row of the opened menu that leads on. */
  row?: string;
}

const OVERLAYS_BY_ROUTE: Record<string, Overlay[]> = {
  '/home': [
    { opener: 'New Session', key: 'ControlOrMeta+k' },
    { opener: 'Filter sessions' },
    { opener: /^Select workspace/, row: 'Add Workspace…' },
    { opener: 'Change My tasks project icon' },
    { opener: 'Task actions', row: 'Set project' },
    { opener: 'Task actions', row: 'View metadata' },
  ],
  '/automations': [{ opener: 'Create new automation' }],
  '/skills': [{ opener: 'Open menu for Clean my computer', row: 'Edit' }],
  '/settings/app': [{ opener: 'Read' }],
  '/settings/workspace': [{ opener: 'Change' }],
  '/settings/mcp-servers': [{ opener: 'Add connection' }],
};

async function open(page: Page, opener: Locator, { key = 'Enter', row }: Overlay): Promise<Locator> {
  await opener.press(key);
  if (!row) return page.locator(OVERLAY);
  await page.getByRole('menuitem', { name: row, exact: true }).press('Enter');
  return page.getByRole('dialog');
}

test('overlays take the focus, fit the smallest window, pass an audit, and give the focus back', async ({
  signedIn,
  page,
}) => {
  await page.setViewportSize(SMALLEST_WINDOW);
  await new BridgeClient(page).resource('tasks', 'create', { title: 'Book the venue' });

  for (const [route, overlays] of Object.entries(OVERLAYS_BY_ROUTE)) {
    await openRoute(signedIn, route);
    for (const overlay of overlays) {
      const name = overlay.row ?? String(overlay.opener);
      await test.step(name, async () => {
        const opener = page.getByRole('button', { name: overlay.opener, exact: true }).first();
        const panel = await open(page, opener, overlay);
        await expect(panel.and(page.locator(':focus-within'))).toBeInViewport({ ratio: 0.99 });
        await audit(page, name);

        await page.keyboard.press('Escape');
        await expect(page.locator(OVERLAY)).toHaveCount(0);
        await expect(opener).toBeFocused();
      });
    }
  }
});

test('a chat that opened under a dialog has the focus once the dialog is dismissed', async ({
  signedIn,
  page,
}) => {
  await openRoute(signedIn, '/skills');
  await page
    .getByRole('button', { name: /^Run workflow.*Client project status/ })
    .first()
    .press('Enter');
  await page.getByRole('dialog', { name: 'Connect required apps' }).waitFor();
  const input = page.getByRole('textbox', { name: 'Message', includeHidden: true });
  await input.waitFor();
  await page.keyboard.press('Escape');
  await expect(input).toBeFocused();
});

test('a menu has the focus again once a dialog that opened over it is dismissed', async ({
  signedIn: { page },
}) => {
  const focusedMenu = page.locator('[role=menu]:focus-within');
  await page.getByRole('button', { name: 'Filter sessions' }).click();
  await expect(focusedMenu).toBeVisible();
  await page.keyboard.press('ControlOrMeta+k');
  const palette = page.getByRole('dialog');
  await expect(palette.getByRole('combobox')).toBeFocused();
  // A dialog has the focus a moment before it takes Escape, which would still close the menu.
  await page.keyboard.type('nowhere');
  await palette.getByText('No results found.').waitFor();
  await page.keyboard.press('Escape');
  await expect(focusedMenu).toBeVisible();
});
