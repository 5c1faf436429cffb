/*
 * Drives the desktop app through its setup to a first model reply, once straight through and once
 * past unreadable credentials, a wrong sign-in return and a restart. Both tests launch the app
 * through the driver fixture, press buttons by their names and finish the browser sign-in against
 * the scripted model's address. A reply has to be queued on the model before the press that starts
 * the chat, and the turns it recorded then show what the app asked. The driver's configDir links
 * test and app on disk: one test reads a state file there, the other plants a broken one.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { text } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures';

/**
 * A click in Playwright waits for its button to be visible and enabled, so presses can follow each
 * other without waits. A string matches any part of the name, while a pattern with ^ ties it to
 * the start.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();

async function passIntroduction(page: Page): Promise<void> {
  // The order is that of the screens. If one of them doesn't come up, its press times out here and
  // not in a later step.
  for (const name of ['Start setup', 'Continue to memory', 'Continue to automations', /^Ready to automate/])
    await press(page, name);
}

test('a new user goes from the film to the first reply', async ({ driver, model }) => {
  const app = driver.launch({ env: { OSTRAL_E2E_SKIP_ONBOARDING_INTRO: '' } });
  const page = await app.window();
  await passIntroduction(page);
  await expect.poll(() => app.pages('intro')).toEqual([]);
  expect(readFileSync(join(driver.configDir, 'intro-state.json'), 'utf8')).toContain('true');

  await press(page, 'Privacy Policy');
  // The address reaches the desktop record some time after the press, so it is read only once the
  // list holds exactly one.
  await expect.poll(async () => (await app.desktop()).openedUrls).toHaveLength(1);
  const [privacyUrl = ''] = (await app.desktop()).openedUrls;
  expect(await (await fetch(privacyUrl)).text()).toContain('What stays on this computer');

  await press(page, 'Sign in with browser');
  await app.completeSignIn(model.url);
  await page.getByRole('radio', { name: 'Consultant' }).click();
  await press(page, 'Continue');
  await expect(page.getByRole('button', { name: /^From meeting notes/ })).toBeVisible();
  // It needs apps, and this installation has none to connect.
  await expect(page.getByRole('button', { name: /^Client project status/ })).toBeHidden();
  model.script([text('Welcome aboard, Ada.')]);
  await press(page, 'Skip for now');

  await expect(page.getByText('Welcome aboard, Ada.').last()).toBeVisible({ timeout: 30_000 });
  // The turn is searched as one JSON string, so the check doesn't depend on where in the request
  // the prompt stands. The role picked above has to come back in it.
  expect(JSON.stringify(model.turns[0])).toContain("I'm a consultant new to Ostral! What can I do?");
  expect(app.pageErrors).toEqual([]);
});

test('setup recovers from unreadable credentials, a bad return and a restart, and runs a workflow', async ({
  driver,
  model,
}) => {
  // The file has to be there before the launch, so that the first start already meets credentials
  // it can't read.
  mkdirSync(driver.configDir, { recursive: true });
  writeFileSync(join(driver.configDir, 'credentials.enc'), 'not a credential store');
  const notion = await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'notion',
    name: 'Notion',
  });
  const firstRun = driver.launch();
  let page = await firstRun.window();
  await passIntroduction(page);
  await press(page, 'Clear stored credentials');
  await expect(page.getByText('Stored credentials need attention')).toBeHidden();

  await press(page, 'Sign in with browser');
  await expect.poll(async () => (await firstRun.desktop()).openedUrls).toHaveLength(1);
  // The return address goes to a second launch, which is expected to exit, while the error shows
  // in the window of the first. Its state doesn't belong to the sign-in that is under way.
  await driver.launch({ args: ['ostral-dev://auth/callback?code=stolen&state=wrong'] }).exited;
  await expect(page.getByText('An error occurred. Please try again.')).toBeVisible();
  await press(page, 'Sign in with browser');
  // The list keeps the address of the first attempt, so the second one makes it two. Waiting for
  // that keeps the sign-in below from completing the old attempt.
  await expect.poll(async () => (await firstRun.desktop()).openedUrls).toHaveLength(2);
  await firstRun.completeSignIn(model.url);

  await page.getByRole('radio', { name: 'Other' }).click();
  await press(page, 'Continue');
  await press(page, /^Triage my inbox/);
  await expect(page.getByRole('button', { name: 'Connect the apps above to continue' })).toBeDisabled();
  await expect(page.getByText('Gmail', { exact: true })).toBeVisible();
  await expect(page.getByText('Go back to pick another or to skip.')).toBeVisible();
  await firstRun.quit();

  // The introduction isn't passed again: after the restart the choice of a workflow is expected at
  // once.
  page = await driver.launch().window();
  await press(page, /^Clean my computer/);
  model.script([text('Your downloads are sorted.')]);
  await press(page, /^Run /);

  await expect(page.getByText('Your downloads are sorted.').last()).toBeVisible({ timeout: 30_000 });
  expect(JSON.stringify(model.turns[0])).toContain('Candidate workflows for this user');
  await notion.close();
});
