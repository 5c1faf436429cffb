// Mistreats the real application and reports what it lost. `npm run drill -- kills` runs one drill. Those that act at
// random name their seed: `SEED=7 npm run drill -- random-use`, or `random-chat`, does the same again.
import { prepareTestRunner } from './test-runner.mjs';

const runTests = prepareTestRunner();
const [name, ...options] = process.argv.slice(2);
if (!name || name === 'random-chat')
  runTests('vitest/vitest.mjs', 'run', '--config', 'drill/vitest.config.ts', ...options);
if (name !== 'random-chat')
  runTests('@playwright/test/cli.js', 'test', '--config', 'drill', ...process.argv.slice(2));
