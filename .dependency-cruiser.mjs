// The layer table of ARCHITECTURE.md. Tests may import anything.
const PURE = 'packages/(ids|core|action-cards-core|mermaid)/';
/**
 * These folder constants are pieces of regular expressions, not plain paths, and the rules below
 * put `^` in front of them. An alternation therefore has to stay in parentheses, or `^` would bind
 * to its first name only.
 */
const NODE_PACKAGES = 'packages/(shared|claude-agent-sdk|session-tools-core)/';
const CONTRACT = 'apps/desktop/shared/';
const HOST = 'apps/desktop/host/';
/** How files are replaced, which differs between systems. */
const FILES = 'packages/shared/src/files/';
const LAUNCHER = 'apps/desktop/launcher/';
/**
 * Matches by the end of the name, as in `window-state.test.ts`. Rules that take it as `pathNot`
 * skip such files as importers, not as targets.
 */
const TESTS = '\\.(test|fixture|drill)\\.tsx?$';

// A folder of the pages may import only from the folders after it.
const PAGE_FOLDERS = [
  ...[
    'host-dialog',
    'intro',
    'floating-sprite',
    'app',
    'memory',
    'skills',
    'sidebar',
    'session-page',
    'tasks',
  ],
  ...[
    'heartbeat',
    'session-list',
    'edit-popover',
    'chat',
    'help',
    'sign-in',
    'onboarding',
    'local-mcp',
    'files',
  ],
  ...['command-palette', 'automations', 'settings', 'action-cards', 'sources', 'composer', 'keyboard'],
  ...['markdown-editor', 'theme', 'viewers', 'dictation', 'rich-content', 'platform', 'stores', 'telemetry'],
  ...['storage', 'ui', 'routes', 'bridge-client'],
];
const PAGES = 'apps/desktop/pages/';

/**
 * `slice(index)` keeps the folder itself and those after it as permitted targets, and `styles` is
 * added for every folder. For `ui` that gives `ui`, `routes`, `bridge-client` and `styles`, so an
 * import from `ui` into `storage` is an error.
 */
function pageFolder(folder, index) {
  return {
    name: `page-folder-${folder}`,
    severity: 'error',
    from: { path: `^${PAGES}${folder}/`, pathNot: TESTS },
    to: {
      path: `^${PAGES}[^/]+/`,
      pathNot: [...PAGE_FOLDERS.slice(index), 'styles'].map((name) => `^${PAGES}${name}/`),
    },
  };
}

/**
 * Forbids imports from `folder` into the repository's own top folders, except into itself and
 * `allowed`. Targets elsewhere, such as installed packages, are not judged by this rule.
 */
function layer(name, folder, ...allowed) {
  return {
    name: `layer-${name}`,
    severity: 'error',
    from: { path: `^${folder}`, pathNot: TESTS },
    to: {
      path: '^(apps|packages|testkit|e2e|bench|scripts)/',
      pathNot: [folder, ...allowed].map((path) => `^${path}`),
    },
  };
}

/**
 * `main` may use the host folder except `chromium/` and `electron/`, which the lookahead cuts out.
 * A new folder of pages must be entered in `PAGE_FOLDERS`: until then the empty `to` makes each of
 * its imports an error. A cycle counts only if none of its steps is a type-only or dynamic import.
 */
export default {
  forbidden: [
    layer('pure', PURE),
    layer('node-packages', NODE_PACKAGES, PURE),
    layer('contract', CONTRACT, PURE),
    layer('host', HOST, CONTRACT, PURE, FILES),
    layer('main', 'apps/desktop/main/', PURE, NODE_PACKAGES, CONTRACT, `${HOST}(?!chromium/|electron/)`),
    layer('launcher', LAUNCHER, 'apps/(desktop/(host|main|shared)|local-backend)/', PURE, NODE_PACKAGES),
    layer('bridge', 'apps/desktop/bridge/', CONTRACT),
    layer('pages', 'apps/desktop/pages/', PURE, CONTRACT),
    layer('local-backend', 'apps/local-backend/', PURE, FILES),
    ...PAGE_FOLDERS.map(pageFolder),
    {
      name: 'page-folder-without-a-place',
      severity: 'error',
      from: { path: `^${PAGES}[^/]+/`, pathNot: PAGE_FOLDERS.map((name) => `^${PAGES}${name}/`) },
      to: {},
    },
    {
      name: 'no-node-in-pages',
      severity: 'error',
      from: { path: `^(${PURE}|${CONTRACT}|apps/desktop/(pages|bridge)/)`, pathNot: TESTS },
      to: { dependencyTypes: ['core'] },
    },
    {
      name: 'electron-only-in-its-host',
      severity: 'error',
      from: { pathNot: `^${HOST}electron/` },
      to: { path: '^(node_modules/)?electron(-updater)?(/|$)' },
    },
    {
      name: 'no-cycles',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['type-only', 'dynamic-import'] } },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsPreCompilationDeps: true,
    enhancedResolveOptions: {
      exportsFields: ['exports'],
      conditionNames: ['import', 'node', 'default'],
      extensions: ['.ts', '.tsx', '.js', '.mjs'],
    },
  },
};
