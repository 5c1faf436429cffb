import { defineConfig } from '@playwright/test';

const MINUTE_MS = 60_000;

/** @public Playwright loads it. */
export default defineConfig({
  testMatch: '*.bench.ts',
  globalSetup: '../e2e/build-app.ts',
  outputDir: '../test-results/bench',
  // Measurements side by side would slow each other.
  workers: 1,
  timeout: 10 * MINUTE_MS,
  expect: { timeout: MINUTE_MS },
  use: { actionTimeout: MINUTE_MS },
  reporter: './figure-reporter.ts',
});
