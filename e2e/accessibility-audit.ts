import AxeBuilder from '@axe-core/playwright';
import type { WindowContext } from '@ostral/contract/window-context';
import { expect, type Page } from '@playwright/test';
import type { SignedInApp } from './sign-in';

export const SMALLEST_WINDOW = { width: 800, height: 600 };

/** Text that is still fading in would be measured at the wrong contrast. */
function animationsEnded(page: Page) {
  return page.waitForFunction(() =>
    document
      .getAnimations()
      .every(
        ({ playState, effect }) => playState !== 'running' || effect?.getTiming().iterations === Infinity,
      ),
  );
}

async function seriousFindings(page: Page, onlyColours: boolean, within?: string): Promise<string[]> {
  await animationsEnded(page);
  // The default mode opens a blank page, which the application's browser does not allow.
  const axe = new AxeBuilder({ page })
    .setLegacyMode()
    .options({ iframes: false, resultTypes: ['violations'] });
  if (within) axe.include(within);
  if (onlyColours) axe.withRules(['color-contrast', 'link-in-text-block']);
  const { violations } = await axe.analyze();
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`));
}

/** Looks for serious findings in light and dark, in the whole page or in the part that `within` selects. */
export async function audit(page: Page, screen: string, within?: string): Promise<void> {
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
    await page.locator(colorScheme === 'dark' ? 'html.dark' : 'html:not(.dark)').waitFor();
    const find = () => seriousFindings(page, colorScheme === 'dark', within);
    // A fade that a script drives cannot be waited for, so only a finding that stays counts.
    let findings = await find();
    for (let again = 0; again < 2 && findings.length > 0; again++) findings = await find();
    expect.soft(findings, `${screen}, ${colorScheme}`).toEqual([]);
  }
}

export async function openRoute({ app, page, workspaceId }: SignedInApp, route: string): Promise<void> {
  await app.inMain(
    ({ host }, context: WindowContext) => host.windows.getAll()[0]?.send('WINDOW_CONTEXT_CHANGED', context),
    { workspaceId, route },
  );
  await expect.poll(() => page.evaluate(() => window.ostral.getWindowContext())).toMatchObject({ route });
}
