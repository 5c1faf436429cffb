import { defineConfig } from '@playwright/test';

const MINUTE_MS = 60_000;

export default defineConfig({
  testMatch: '*.drill.ts',
  globalSetup: '../e2e/build-app.ts',
  outputDir: '../test-results/drill',
  fullyParallel: true,
  workers: 2,
  timeout: 25 * MINUTE_MS,
  globalTimeout: 60 * MINUTE_MS,
  expect: { timeout: MINUTE_MS },
  reporter: 'list',
});
