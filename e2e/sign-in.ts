import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { expect, type Page } from '@playwright/test';

export interface SignedInApp {
  app: RunningApp;
  page: Page;
  workspaceId: string;
}

/** Takes a fresh application past onboarding and signs it in, with the model at `modelUrl` behind the proxy. */
export async function signIn(app: RunningApp, modelUrl: string): Promise<SignedInApp> {
  const page = await app.window();
  // Until the welcome page shows, the window would miss the change of step.
  await page.getByRole('button', { name: 'Start setup' }).waitFor();
  await page.evaluate(() =>
    window.ostral.ipc({
      type: 'resource',
      resource: 'config',
      op: 'update',
      params: { key: 'onboardingStep', value: 'done' },
    }),
  );
  await page.getByRole('button', { name: 'Sign in with browser' }).click();
  await app.completeSignIn(modelUrl);
  await expect(page.getByText('Finish signing in in your browser')).toBeHidden();
  const windowContext = () => page.evaluate(() => window.ostral.getWindowContext());
  await expect.poll(windowContext).toMatchObject({
    workspaceId: expect.any(String),
    route: expect.not.stringMatching(/^\/(login|onboarding)/),
  });
  return { app, page, workspaceId: String((await windowContext()).workspaceId) };
}
