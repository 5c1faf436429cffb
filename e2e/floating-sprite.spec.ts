/*
 * Follows the floating companion while another app is in front: it offers suggestions, starts and
 * lists sessions, and can be thrown to another corner. The test works on two windows, `page` for
 * the main one and `companion` for the sprite, and sets the foreground app in the main process
 * instead of switching real windows. An interceptor answers the requests for suggestions, while
 * ordinary chat turns are read from `model.turns`.
 */
import { join } from 'node:path';
import type { HeartbeatGlobalSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures';

test.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1', OSTRAL_E2E_FOREGROUND: '1' } });

const SLACK = 'com.tinyspeck.slackmacgap';
const SUGGESTIONS = [
  {
    kind: 'task',
    title: 'Draft a reply to Grace',
    detail: 'She asks whether the launch can move to the second week of May.',
    prompt: 'Draft a reply to Grace about the launch date',
  },
  {
    kind: 'task',
    title: 'Sum up #launch',
    detail: 'Decisions and open questions.',
    prompt: 'Sum up #launch',
  },
];

function readSettings(page: Page) {
  return page.evaluate(async () => {
    const read = await window.ostral.ipc({ type: 'resource', resource: 'heartbeatSettings', op: 'get' });
    // `Object` turns null into an empty object, so the callers can spread the result or read from
    // it.
    return read.ok ? Object(read.data) : undefined;
  });
}

/** Tried until it is taken, because the application writes these settings too. */
function changeSettings(page: Page, change: HeartbeatGlobalSettings) {
  return expect
    .poll(async () => {
      // The settings are read again for each attempt, so a retry merges the change into what the
      // application has written meanwhile and does not overwrite it.
      const settings = await readSettings(page);
      return page.evaluate(
        (params) =>
          window.ostral.ipc({ type: 'resource', resource: 'heartbeatSettings', op: 'update', params }),
        { ...settings, global: { ...settings?.global, ...change } },
      );
    })
    .toMatchObject({ ok: true });
}

test('the companion suggests, starts a session, lists it and is flicked to the other corner', async ({
  signedIn: { app, page },
  driver,
  model,
}) => {
  const slack = await startLoopbackApp(join(driver.configDir, 'backend'), { slug: 'slack', name: 'Slack' });
  // Requests for suggestions appear in `requests` but not in `turns`, which is why the first turn
  // below is the session that was started.
  const suggestionCalls = () => model.requests.filter(({ raw }) => raw.includes('propose_suggestions'));
  model.intercept(({ raw }) =>
    raw.includes('propose_suggestions')
      ? toolUse('propose_suggestions', { suggestions: SUGGESTIONS })
      : undefined,
  );
  await changeSettings(page, { followAcrossApps: true });

  const bringSlackForward = () =>
    app.inMain(({ host, foreground }, bundleId: string) => {
      foreground.activeWindow = {
        id: 1,
        title: '#launch',
        bounds: host.displays.getPrimary().workArea,
        owner: { bundleId, name: 'Slack', processId: 1, path: '/Applications/Slack.app' },
      };
    }, SLACK);
  await bringSlackForward();
  const companion = await app.window('floating-sprite');
  const button = (name: string) => companion.getByRole('button', { name });
  const sprite = button('Open Heartbeat quick panel');
  const state = () => companion.evaluate(() => window.ostral.getFloatingSpritePanelState());
  const route = async () => (await page.evaluate(() => window.ostral.getWindowContext())).route;
  /** The user has been in the main window, and goes back to Slack. */
  async function reopenPanel(): Promise<void> {
    await app.inMain(({ foreground }) => {
      foreground.activeWindow = null;
    });
    // The panel has to be gone before Slack comes forward again; otherwise the next check could
    // pass on the old state.
    await expect.poll(state).toMatchObject({ visible: false });
    await bringSlackForward();
    await expect.poll(state).toMatchObject({ visible: true });
    await sprite.press('Enter');
    await expect(button('Start: Sum up #launch')).toBeVisible();
  }

  await sprite.click();
  await expect(companion.getByRole('textbox', { name: 'Task prompt' })).toBeFocused();
  await expect(button('Connect Slack')).toBeVisible();
  await button('Start: Draft a reply to Grace').click();
  await expect(page.getByText('Done.')).toBeVisible();
  expect(model.turns[0]?.raw).toContain('Draft a reply to Grace about the launch date');
  // Screen context is still off here. After it is switched on below, the next turn names a picture
  // of Slack.
  expect(model.turns[0]?.raw).not.toContain('image/png');
  const firstSession = await route();

  await changeSettings(page, { useScreenContext: true });
  await reopenPanel();
  await companion.keyboard.type('What is on this screen?');
  await companion.keyboard.press('Enter');
  await expect.poll(() => model.turns[1]?.raw).toContain('ostral-Slack-');

  await reopenPanel();
  await button('Open session Draft a reply to Grace').click();
  await expect.poll(route).toBe(firstSession);
  // The panel has been reopened twice by now, and the suggestions from the first request were used
  // again.
  expect(suggestionCalls()).toHaveLength(1);

  await reopenPanel();
  await sprite.hover();
  await companion.mouse.down();
  await companion.mouse.move(200, 400, { steps: 4 });
  await expect(sprite).toHaveCSS('cursor', 'grabbing');
  // The pointer is still moving left when the button is released, which sends the sprite to the
  // left corner. The corner is stored under Slack's identifier, so it is a preference for that
  // app.
  await companion.mouse.move(100, 400, { steps: 4 });
  await companion.mouse.up();
  await expect
    .poll(() => readSettings(page))
    .toMatchObject({ global: { cornerPreferences: { [SLACK]: 'bottom-left' } } });
  await expect.poll(() => companion.evaluate(() => window.outerWidth)).toBe(340);
  expect((await sprite.boundingBox())?.x).toBe(0);
  // The first click opens the panel and the second closes it, so it has to end up shut.
  await sprite.dblclick();
  await expect.poll(state).toMatchObject({ open: false, layout: { panelRect: { variant: 'popup' } } });

  expect(app.pageErrors).toEqual([]);
  await slack.close();
});
