// Runs the application with its pages from a development server, which reloads them on change.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createServer } from 'vite';
import { appAsOrdinaryUser } from './ordinary-user.mjs';
import { passSignals } from './pass-signals.mjs';

const asUser = appAsOrdinaryUser();
const root = join(import.meta.dirname, '..');
const buildDir = join(root, process.env.OSTRAL_BUILD_DIR || 'dist/dev');
const host = '127.0.0.1';
const port = 5173 + (Number(process.env.OSTRAL_INSTANCE_NUMBER) || 0);

execFileSync(process.execPath, [join(root, 'scripts/build.ts'), '--without-pages'], {
  stdio: 'inherit',
  env: { ...process.env, OSTRAL_BUILD_DIR: buildDir },
});

const server = await createServer({
  configFile: join(root, 'apps/desktop/vite.config.ts'),
  // The pages keep the application's own origin, so the reload client has to be told where the server is.
  server: { host, port, strictPort: true, hmr: { host, clientPort: port, protocol: 'ws' } },
});
await server.listen();

const entry = ['--enable-source-maps', join(buildDir, 'main.js')];
const [command = '', ...args] = [...asUser, process.execPath, ...entry, ...process.argv.slice(2)];
const app = spawn(command, args, {
  stdio: 'inherit',
  env: { OSTRAL_DEV: '1', ...process.env, VITE_DEV_SERVER_URL: server.resolvedUrls?.local[0] },
});
passSignals(app);
const [exitCode] = await once(app, 'exit');
await server.close();
process.exit(exitCode ?? 1);
