import { expect, type Locator, type Page } from '@playwright/test';

export const conversation = (page: Page) => page.getByRole('region', { name: 'Conversation' });

export async function send(page: Page, message: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message', exact: true }).fill(message);
  await page.getByRole('button', { name: 'Send message' }).click();
}

export async function startChat(page: Page, message: string): Promise<void> {
  await page.getByRole('button', { name: 'New Session' }).click();
  await send(page, message);
}

export async function turnEnded(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Fork from here' }).last().waitFor();
}

export async function searchPalette(page: Page, query: string) {
  await page.keyboard.press('ControlOrMeta+k');
  await page.getByPlaceholder('Type a command or search...').fill(query);
  return page.getByRole('dialog').getByRole('option');
}

/** For the button of a card. A press right after the card has opened could have been meant for what was there before. */
export async function pressUntilGone(button: Locator): Promise<void> {
  // A form that gives way to the next one is still there for a moment.
  await button.first().waitFor();
  await expect(async () => {
    if (await button.isVisible()) await button.click({ timeout: 2000 });
    await expect(button).toBeHidden({ timeout: 500 });
  }).toPass();
}
