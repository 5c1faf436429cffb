// Mistreats the real application and reports what it lost. `npm run drill -- kills` runs one drill.
import { prepareTestRunner } from './test-runner.mjs';

const runTests = prepareTestRunner();
runTests('@playwright/test/cli.js', 'test', '--config', 'drill', ...process.argv.slice(2));
