// Runs before every test file, so that no test sees the developer's home folder, keys or proxies.
import { mkdtempSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { isInheritedVariable, NO_WAY_OUT } from './clean-environment';
import { removeFolder } from './remove-folder';

for (const name of Object.keys(process.env)) {
  if (!isInheritedVariable(name) && !/^(VITEST|NODE_ENV$|NO_COLOR$)/.test(name)) delete process.env[name];
}

const home = realpathSync(mkdtempSync(join(tmpdir(), 'ostral-home-')));
process.env.HOME = home;
process.env.USERPROFILE = home;
Object.assign(process.env, NO_WAY_OUT);

afterAll(() => removeFolder(home));
