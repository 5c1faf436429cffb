// Measures the real application and prints each figure beside its floor. `npm run bench -- start` runs one file.
//   --json  adds a last line of the form {"name": ratio}
// OSTRAL_BENCH_ROUNDS is the number of samples behind each median (5 by default).
import { prepareTestRunner } from './test-runner.mjs';

const args = process.argv.slice(2);
if (args.includes('--json')) process.env.OSTRAL_BENCH_JSON = '1';

const runTests = prepareTestRunner();
runTests('@playwright/test/cli.js', 'test', '--config', 'bench', ...args.filter((arg) => arg !== '--json'));
