import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '../config/config-dir';

const CREDENTIAL = /^AWS_ACCESS_KEY_ID$|_(?:KEY|TOKEN|SECRET)$/;
/** Where the user names the variables that hold the keys of outside services and connected apps. */
const SETTINGS_FILES = ['backend/settings.json', 'backend/connectors.json'];
const NAMED_VARIABLE = /"(?:keyV|v)ariable"\s*:\s*"([^"]+)"/g;

function variablesNamedInSettings(): Set<string | undefined> {
  const paths = SETTINGS_FILES.map((file) => join(getConfigDir(), file)).filter((path) => existsSync(path));
  const texts = paths.map((path) => readFileSync(path, 'utf8'));
  return new Set(texts.flatMap((text) => Array.from(text.matchAll(NAMED_VARIABLE), ([, name]) => name)));
}

/** The application's environment without its credentials, for a process that a tool starts. */
export function environmentWithoutSecrets(): Record<string, string | undefined> {
  const named = variablesNamedInSettings();
  const isHarmless = ([name]: [string, unknown]) => !CREDENTIAL.test(name) && !named.has(name);
  return Object.fromEntries(Object.entries(process.env).filter(isHarmless));
}
