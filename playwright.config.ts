import { defineConfig } from '@playwright/test';

export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/build-app.ts',
  fullyParallel: true,
  workers: '40%',
  timeout: 120_000,
  expect: { timeout: 20_000 },
  reporter: 'list',
});
