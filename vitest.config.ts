import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    // Many tests start the real engine several times, which is slow on a busy machine. These only end what hangs.
    testTimeout: 600_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 120_000 } },
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{packages,apps,resources,scripts}/**/*.test.ts'],
          exclude: ['**/node_modules/**', 'apps/desktop/{pages,bridge}/**'],
          setupFiles: ['testkit/src/isolate-environment.ts'],
        },
      },
      {
        extends: true,
        oxc: { jsx: { runtime: 'automatic' } },
        test: {
          name: 'pages',
          include: ['apps/desktop/{pages,bridge}/**/*.test.{ts,tsx}'],
          environment: 'happy-dom',
          setupFiles: ['testkit/src/outlast-window.ts'],
        },
      },
    ],
  },
});
