import { defineConfig } from '@playwright/test';

export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/build-app.ts',
  fullyParallel: true,
  workers: '40%',
  // A busy machine takes many times as long. These only end what hangs.
  timeout: 600_000,
  expect: { timeout: 120_000 },
  reporter: 'list',
});
