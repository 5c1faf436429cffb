// Deletes the configuration folder, so that the next start is a first run.
import { existsSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline/promises';

const { OSTRAL_CONFIG_DIR, OSTRAL_DEV } = process.env;
/**
 * An explicit folder wins over OSTRAL_DEV, and an empty one counts as unset. A relative path is
 * taken from the current directory.
 */
const folder = resolve(OSTRAL_CONFIG_DIR || join(homedir(), OSTRAL_DEV === '1' ? '.ostral-dev' : '.ostral'));

if (existsSync(folder)) {
  console.log(`This deletes ${folder}, with all configuration, credentials, workspaces and sessions.`);
  console.log('Quit the application first. Set OSTRAL_DEV=1 for the folder of "npm run dev".');
  const terminal = createInterface({ input: process.stdin, output: process.stdout });
  // Anything but the lower-case word, an empty answer included, keeps the folder.
  const confirmed = (await terminal.question('Type "delete" to go on: ')).trim() === 'delete';
  // An open interface would keep the process waiting on its input.
  terminal.close();
  if (confirmed) rmSync(folder, { recursive: true });
  console.log(confirmed ? 'Deleted.' : 'Nothing was deleted.');
} else {
  console.log(`There is nothing to delete at ${folder}.`);
}
