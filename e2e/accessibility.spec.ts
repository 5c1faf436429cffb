import { join } from 'node:path';
import AxeBuilder from '@axe-core/playwright';
import { SETTINGS_PAGES } from '@ostral/contract/routes/settings-pages';
import type { WindowContext } from '@ostral/contract/window-context';
import type { OnboardingStep } from '@ostral/core/config/stored-config';
import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { conversation, startChat, turnEnded } from './chat-steps';
import { expect, test } from './fixtures';
import { type SignedInApp, signIn } from './sign-in';

test.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1' } });

const SMALLEST_WINDOW = { width: 800, height: 600 };

/** Each with a text of its screen. Signing in starts from the last. */
const SIGNED_OUT_STEPS = [
  ['security', 'Continue to memory'],
  ['memory', 'Continue to automations'],
  ['automations', 'Ready to automate all the things!'],
  ['login', 'Sign in with browser'],
  ['welcome', 'Start setup'],
] as const;

const REPLY = `## The plan

Ask the **venue** first, then see [the list](https://example.com) and run \`count\`.

| Room | Seats |
|---|---|
| Hall | 120 |

\`\`\`ts
// Seats that are left
export const left = (taken: number) => Math.max(0, 120 - taken) + ' seats';
\`\`\``;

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

async function seriousFindings(page: Page, onlyColours: boolean): Promise<string[]> {
  await animationsEnded(page);
  // The default mode opens a blank page, which the application's browser does not allow.
  const axe = new AxeBuilder({ page })
    .setLegacyMode()
    .options({ iframes: false, resultTypes: ['violations'] });
  if (onlyColours) axe.withRules(['color-contrast', 'link-in-text-block']);
  const { violations } = await axe.analyze();
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`));
}

async function audit(page: Page, screen: string): Promise<void> {
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
    await page.locator(colorScheme === 'dark' ? 'html.dark' : 'html:not(.dark)').waitFor();
    const find = () => seriousFindings(page, colorScheme === 'dark');
    // A fade that a script drives cannot be waited for, so only a finding that stays counts.
    let findings = await find();
    for (let again = 0; again < 2 && findings.length > 0; again++) findings = await find();
    expect.soft(findings, `${screen}, ${colorScheme}`).toEqual([]);
  }
}

const shown = (page: Page, text: string) =>
  page.getByRole('main', { includeHidden: true }).getByText(text).filter({ visible: true }).first().waitFor();

async function open({ app, page, workspaceId }: SignedInApp, route: string): Promise<void> {
  await app.inMain(
    ({ host }, context: WindowContext) => host.windows.getAll()[0]?.send('WINDOW_CONTEXT_CHANGED', context),
    { workspaceId, route },
  );
  await expect.poll(() => page.evaluate(() => window.ostral.getWindowContext())).toMatchObject({ route });
}

test('no screen has a serious accessibility finding, in light or dark, in the smallest window', async ({
  app,
  page,
  driver,
  model,
}) => {
  test.setTimeout(600_000);
  const bridge = new BridgeClient(page);
  const setStep = (value: OnboardingStep) =>
    bridge.resource('config', 'update', { key: 'onboardingStep', value });
  const auditOnceShown = async (text: string) => {
    await shown(page, text);
    await audit(page, text);
  };
  await page.setViewportSize(SMALLEST_WINDOW);
  await shown(page, 'Start setup');
  for (const [step, text] of SIGNED_OUT_STEPS) {
    await setStep(step);
    await auditOnceShown(text);
  }

  const signedIn = await signIn(app, model.url);
  const { workspaceId } = signedIn;
  await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'notion',
    name: 'Notion',
    tools: { search: () => 'Roadmap' },
  });
  // Connecting starts a chat that learns from the app.
  model.intercept(({ body }) =>
    JSON.stringify(body.messages).includes('Plan the offsite') ? undefined : 'Done.',
  );
  await bridge.rpc('integrations.connect', { workspaceId, id: 'notion' });
  await bridge.resource('tasks', 'create', { title: 'Book the venue' });
  const project = await bridge.resource('projects', 'create', { input: { name: 'Offsite' } });
  const label = await bridge.resource('taskLabels', 'create', { input: { name: 'Travel' } });
  const [automation] = await bridge.resource('automations', 'list', { workspaceId });
  // With a label, the session list shows its groups.
  await bridge.resource('labels', 'create', { workspaceId, input: { name: 'Clients', icon: 'tag' } });
  await page.reload();

  model.script(toolUse('Write', { file_path: join(driver.home, 'plan.md'), content: '# Plan' }), REPLY);
  await startChat(page, 'Plan the offsite');
  await turnEnded(page);
  await conversation(page).locator('.shiki').waitFor();
  await audit(page, 'chat');

  const screens = Object.entries({
    '/sessions': 'Try a workflow to get started',
    '/home': 'Book the venue',
    '/home?view=dashboard': 'Create a project',
    '/today': 'Nothing scheduled for today.',
    [`/projects/${project.id}`]: 'Later',
    [`/labels/${label.id}`]: 'No tasks with this label yet.',
    '/apps/notion': 'No tasks from this app yet.',
    '/sources/notion': 'Runs search',
    [`/automations/${automation?.id}`]: 'Run now',
    '/skills': 'Clean my computer',
    '/skills/clean-my-computer': 'Skills Library',
    '/memory?filename=MEMORY.md': 'My Memories',
    '/files': 'plan.md',
  });
  for (const [route, text] of screens) {
    await open(signedIn, route);
    await auditOnceShown(text);
  }
  for (const { id, label } of SETTINGS_PAGES) {
    await open(signedIn, `/settings/${id}`);
    await page.getByRole('heading', { name: label, level: 1 }).waitFor();
    await audit(page, `${label} settings`);
  }

  await setStep('persona');
  await auditOnceShown('What do you do?');
  await open(signedIn, '/onboarding/name');
  await auditOnceShown('What should we call you?');
  await open(signedIn, '/onboarding/persona');
  await page.getByRole('radio').first().click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await auditOnceShown('Which one looks the most exciting to try?');
  await page
    .getByRole('button', { name: /morning briefing/i })
    .first()
    .click();
  await auditOnceShown('Connect your accounts to get started');
});
