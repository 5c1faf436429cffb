import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SETTINGS_PAGES } from '@ostral/contract/routes/settings-pages';
import type { OnboardingStep } from '@ostral/core/config/stored-config';
import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { audit, openRoute, SMALLEST_WINDOW } from './accessibility-audit';
import { conversation, startChat, turnEnded } from './chat-steps';
import { test } from './fixtures';
import { type SignedInApp, signIn } from './sign-in';

test.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1' } });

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

const LONG_LINE = 'wider than the window '.repeat(5);
const WIDE_MEMORY = `\`\`\`\n${LONG_LINE}\n\`\`\`\n\n| Room | Note |\n|---|---|\n| Hall | ${LONG_LINE} |\n`;

const shown = (page: Page, text: string) =>
  page.getByRole('main', { includeHidden: true }).getByText(text).filter({ visible: true }).first().waitFor();

async function auditOnceShown(page: Page, text: string): Promise<void> {
  await shown(page, text);
  await audit(page, text);
}

async function auditScreens(signedIn: SignedInApp, textByRoute: Record<string, string>): Promise<void> {
  for (const [route, text] of Object.entries(textByRoute)) {
    await openRoute(signedIn, route);
    await auditOnceShown(signedIn.page, text);
  }
}

const setStep = (page: Page, value: OnboardingStep) =>
  new BridgeClient(page).resource('config', 'update', { key: 'onboardingStep', value });

test.beforeEach(async ({ page }) => {
  await page.setViewportSize(SMALLEST_WINDOW);
});

test('no onboarding step has a serious accessibility finding', async ({ app, page, driver, model }) => {
  await shown(page, 'Start setup');
  for (const [step, text] of SIGNED_OUT_STEPS) {
    await setStep(page, step);
    await auditOnceShown(page, text);
  }

  const signedIn = await signIn(app, model.url);
  // Until there is an app, no workflow that needs one is offered.
  await startLoopbackApp(join(driver.configDir, 'backend'), { slug: 'notion', name: 'Notion' });
  const { workspaceId } = signedIn;
  await new BridgeClient(page).rpc('integrations.connect', { workspaceId, id: 'notion' });
  await setStep(page, 'persona');
  await auditOnceShown(page, 'What do you do?');
  await openRoute(signedIn, '/onboarding/name');
  await auditOnceShown(page, 'What should we call you?');
  await openRoute(signedIn, '/onboarding/persona');
  await page.getByRole('radio').first().click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await auditOnceShown(page, 'Which one looks the most exciting to try?');
  await page
    .getByRole('button', { name: /morning briefing/i })
    .first()
    .click();
  await auditOnceShown(page, 'Connect your accounts to get started');
});

test('no task screen has a serious accessibility finding', async ({ signedIn, page }) => {
  const bridge = new BridgeClient(page);
  await bridge.resource('tasks', 'create', { title: 'Book the venue' });
  const project = await bridge.resource('projects', 'create', { input: { name: 'Offsite' } });
  const label = await bridge.resource('taskLabels', 'create', { input: { name: 'Travel' } });
  await page.reload();
  await shown(page, 'Book the venue');

  await auditScreens(signedIn, {
    '/home': 'Book the venue',
    '/home?view=dashboard': 'Create a project',
    '/today': 'Nothing scheduled for today.',
    [`/projects/${project.id}`]: 'Later',
    [`/labels/${label.id}`]: 'No tasks with this label yet.',
  });
});

test('no chat or library screen has a serious accessibility finding', async ({
  signedIn,
  page,
  driver,
  model,
}) => {
  const bridge = new BridgeClient(page);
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
  const [automation] = await bridge.resource('automations', 'list', { workspaceId });
  // With a label, the session list shows its groups.
  await bridge.resource('labels', 'create', { workspaceId, input: { name: 'Clients', icon: 'tag' } });
  writeFileSync(join(driver.configDir, 'memory', 'rooms.md'), WIDE_MEMORY);
  await page.reload();

  model.script(toolUse('Write', { file_path: join(driver.home, 'plan.md'), content: '# Plan' }), REPLY);
  await startChat(page, 'Plan the offsite');
  await turnEnded(page);
  await conversation(page).locator('.shiki').waitFor();
  await audit(page, 'chat');

  await auditScreens(signedIn, {
    '/sessions': 'Try a workflow to get started',
    '/apps/notion': 'No tasks from this app yet.',
    '/sources/notion': 'Runs search',
    [`/automations/${automation?.id}`]: 'Run now',
    '/skills': 'Clean my computer',
    '/skills/clean-my-computer': 'Skills Library',
    '/memory?filename=rooms.md': 'wider than the window',
    '/files': 'plan.md',
  });
});

test('no settings page has a serious accessibility finding', async ({ signedIn, page }) => {
  for (const { id, label } of SETTINGS_PAGES) {
    await openRoute(signedIn, `/settings/${id}`);
    await page.getByRole('heading', { name: label, level: 1 }).waitFor();
    await audit(page, `${label} settings`);
  }
});
