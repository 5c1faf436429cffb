import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['apps/**/*.drill.ts'],
    setupFiles: ['testkit/src/isolate-environment.ts'],
    provide: { seed: Number(process.env.SEED ?? Date.now() % 100_000) },
    testTimeout: 10 * 60_000,
    hookTimeout: 60_000,
    silent: 'passed-only',
  },
});
