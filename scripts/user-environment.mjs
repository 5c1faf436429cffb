import { delimiter } from 'node:path';

/** npm writes its own in small letters, unlike the NPM_TOKEN or NPM_CONFIG_REGISTRY of a user. */
const isNpms = (name) => /^(npm_.*|NODE|INIT_CWD)$/.test(name);

/** npm puts the `.bin` folders of this project in front, and after them this one. */
const LAST_OF_NPMS_FOLDERS = /[\\/]node-gyp-bin[\\/]?$/;

function withoutNpmsFolders(path) {
  const folders = path.split(delimiter);
  return folders.slice(folders.findIndex((folder) => LAST_OF_NPMS_FOLDERS.test(folder)) + 1).join(delimiter);
}

/**
 * The environment as it was before `npm start`. The agent's commands inherit it, and with npm's additions an
 * `npm install` or `tsc` in a project of the user's would take this project's settings and tools.
 */
export function userEnvironment(env = process.env) {
  const kept = Object.entries(env).filter(([name]) => !isNpms(name));
  return Object.fromEntries(
    kept.map(([name, value]) => [name, /^path$/i.test(name) ? withoutNpmsFolders(value) : value]),
  );
}
