// Builds the application into OSTRAL_BUILD_DIR, a folder under dist (dist/app by default).
//   --without-pages  for a development run, where a server provides them
//   --with-tests     adds the entries that the end-to-end tests start
import { cpSync, globSync, rmSync, writeFileSync } from 'node:fs';
import { basename, isAbsolute, join, relative, resolve } from 'node:path';
import { build, type InlineConfig } from 'vite';
import manifest from '../package.json' with { type: 'json' };

const root = join(import.meta.dirname, '..');
const outDir = resolve(root, process.env.OSTRAL_BUILD_DIR || 'dist/app');

const ENTRIES = ['apps/desktop/launcher/main.ts', 'apps/desktop/launcher/electron-main.ts'];
const TEST_ENTRIES = [
  'testkit/src/app-driver/driven-main.ts',
  'testkit/src/app-driver/bare-chromium-host.ts',
  'testkit/src/app-driver/bare-electron-host.ts',
];

/** Every start needs these, and Node takes far longer over their hundreds of files than over one. */
const BUNDLED_LIBRARIES =
  /^(@anthropic-ai\/sdk|@hono\/.*|@modelcontextprotocol\/sdk|@opentelemetry\/.*|cron-parser|cross-spawn|hono|jose|semver|uuid|yaml|zod)$/;
/** The others load from node_modules, where their binaries and data files are. */
const EXTERNAL_LIBRARIES = Object.keys(manifest.dependencies).filter((name) => !BUNDLED_LIBRARIES.test(name));

/** Read from the environment of the build, so that a package carries them. */
const BUILD_SETTINGS = [
  'OSTRAL_MIXPANEL_TOKEN',
  'OSTRAL_PROD_BACKEND_URL',
  'OSTRAL_PROD_WEB_URL',
  'OSTRAL_LINK_LIVE_CHAT',
  'OSTRAL_LINK_SCHEDULE_CALL',
];
const buildSettings = Object.fromEntries(
  BUILD_SETTINGS.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : [])),
);

function bundle(folder: string, options: InlineConfig['build']) {
  return build({
    root,
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    define: { __BUILD_SETTINGS__: JSON.stringify(buildSettings) },
    ssr: { noExternal: true, external: ['electron', ...EXTERNAL_LIBRARIES] },
    build: { outDir: join(outDir, folder), emptyOutDir: false, minify: false, target: 'esnext', ...options },
  });
}

async function bundleForNode(folder: string, entries: string[]) {
  if (entries.length === 0) return;
  const input = Object.fromEntries(entries.map((entry) => [basename(entry, '.ts'), join(root, entry)]));
  await bundle(folder, {
    ssr: true,
    sourcemap: true,
    rolldownOptions: { input, output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' } },
  });
}

/** A script that a host injects into pages has to be one self-contained file. */
function bundleInjected(entry: string, format: 'iife' | 'cjs', fileName: string) {
  return bundle('bridge', {
    lib: { entry: join(root, entry), formats: [format], name: 'bridge', fileName: () => fileName },
    rolldownOptions: { external: ['electron'] },
  });
}

const withinDist = relative(join(root, 'dist'), outDir);
if (!withinDist || withinDist.startsWith('..') || isAbsolute(withinDist)) {
  throw new Error('OSTRAL_BUILD_DIR must name a folder under dist, because the build empties it');
}
rmSync(outDir, { recursive: true, force: true });
cpSync(join(root, 'resources'), join(outDir, 'resources'), {
  recursive: true,
  filter: (path) => path !== join(root, 'resources', 'scripts') && !path.endsWith('.test.ts'),
});

const withPages = !process.argv.includes('--without-pages');
const helperScripts = globSync('resources/scripts/*.ts', { cwd: root }).filter(
  (path) => !/\.(test|fixture)\./.test(path),
);
await Promise.all([
  bundleForNode('.', process.argv.includes('--with-tests') ? [...ENTRIES, ...TEST_ENTRIES] : ENTRIES),
  bundleForNode('resources/scripts', helperScripts),
  bundleInjected('apps/desktop/bridge/chromium/isolated-world.ts', 'iife', 'isolated-world.js'),
  bundleInjected('apps/desktop/bridge/chromium/page-world.ts', 'iife', 'page-world.js'),
  bundleInjected('apps/desktop/host/electron/preload.ts', 'cjs', 'preload.cjs'),
  withPages &&
    build({
      configFile: join(root, 'apps/desktop/vite.config.ts'),
      configLoader: 'native',
      logLevel: 'warn',
      build: { outDir: join(outDir, 'pages'), emptyOutDir: false },
    }),
]);
// Written last, so that its time tells `npm start` that a whole build is there, and how old it is.
if (withPages) writeFileSync(join(outDir, 'built'), '');
