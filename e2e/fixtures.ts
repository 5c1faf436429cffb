import { writeFileSync } from 'node:fs';
import { AppDriver } from '@ostral/testkit/app-driver';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { startVirtualDisplay, type VirtualDisplay } from '@ostral/testkit/app-driver/virtual-display';
import { type ScriptedModel, startScriptedModel } from '@ostral/testkit/scripted-model';
import { test as base, type TestInfo } from '@playwright/test';
import { type SignedInApp, signIn } from './sign-in';

export { expect } from '@playwright/test';

interface Fixtures {
  /** Further variables for the application: `test.use({ appEnv })`. */
  appEnv: Record<string, string>;
  /** A temporary home and ports. Use it in place of `app` to prepare files first, or to restart. */
  driver: AppDriver;
  /** The application, started on a fresh home. `page` is its first window. */
  app: RunningApp;
  model: ScriptedModel;
  /** `app` and `page`, signed in and past onboarding, with `model` behind the proxy. */
  signedIn: SignedInApp;
}

async function keepEvidence(driver: AppDriver, testInfo: TestInfo): Promise<void> {
  const keep = (name: string, content: string | Buffer) => {
    const path = testInfo.outputPath(name);
    writeFileSync(path, content);
    return testInfo.attach(name, { path });
  };
  for (const [run, app] of driver.runs.entries()) {
    await keep(
      `run-${run}.log`,
      [app.output, ...app.pageErrors.map((error) => `[page] ${error}`)].join('\n'),
    );
    for (const [window, picture] of (await app.screenshots()).entries()) {
      await keep(`run-${run}-window-${window}.png`, picture);
    }
  }
}

export const test = base.extend<Fixtures, { display: VirtualDisplay }>({
  display: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's dependencies from this pattern
    async ({}, use) => {
      const display = await startVirtualDisplay();
      await use(display);
      display.stop();
    },
    { scope: 'worker' },
  ],
  appEnv: [{}, { option: true }],
  driver: async ({ display, appEnv }, use, testInfo) => {
    const driver = await AppDriver.create({ ...display.env, ...appEnv });
    await use(driver);
    if (testInfo.status !== testInfo.expectedStatus) await keepEvidence(driver, testInfo);
    await driver.dispose();
  },
  app: ({ driver }, use) => use(driver.launch()),
  page: async ({ app }, use) => use(await app.window()),
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's dependencies from this pattern
  model: async ({}, use) => {
    const model = await startScriptedModel();
    await use(model);
    await model.close();
  },
  signedIn: async ({ app, model }, use) => use(await signIn(app, model.url)),
});
