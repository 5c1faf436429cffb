// Installs what is missing, then runs the checks, the unit tests and the end-to-end tests.
import { prepareTestRunner, run } from './test-runner.mjs';

const runTests = prepareTestRunner();
run([process.execPath, process.env.npm_execpath, 'run', 'check']);
runTests('vitest/vitest.mjs', 'run');
runTests('@playwright/test/cli.js', 'test');
