/*
 * Lists the browser profiles that the user can open, and opens one by its ID. The managed profile
 * comes from the configuration, the Playwright ones from a scan of the workspaces folder. Nothing
 * is cached: opening lists the profiles again and matches the ID, so a Playwright profile whose
 * folder has gone is refused with an error.
 */
import { createHash } from 'node:crypto';
import { readdir, stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import type { BrowserProfileListItem } from '@ostral/contract/rpc/browser';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { type ChromeSystem, localSystem, profileArguments, startChrome } from './chrome-executable';
import type { ChromeManager } from './chrome-manager';
import { getOstralChromeProfileDir } from './chrome-profile';

function toProfile(
  kind: BrowserProfileListItem['kind'],
  label: string,
  path: string,
): BrowserProfileListItem {
  // The ID is the first 20 hex digits of a hash over kind and path, so it stays the same from one
  // listing to the next and does not depend on the label.
  return {
    id: createHash('sha256').update(`${kind}\0${path}`).digest('hex').slice(0, 20),
    label,
    detail: path,
    kind,
  };
}

function displayRootName(root: string): string {
  const name = basename(root);
  if (name === '.ostral-dev') return 'Dev Ostral';
  // A root named ".ostral" gives "Ostral", and one named ".ostral-two" gives "ostral-two".
  return (name !== '.ostral' && name.replace(/^\./, '')) || 'Ostral';
}

async function discoverPlaywrightProfiles(root: string): Promise<BrowserProfileListItem[]> {
  const names = await readdir(resolve(root, 'workspaces')).catch(() => []);
  // The second comparison settles names that differ only in case, so that their order does not
  // depend on readdir.
  names.sort((a, b) => a.toLowerCase().localeCompare(b.toLowerCase()) || a.localeCompare(b));
  const found = await Promise.all(
    names.map(async (name) => {
      const path = resolve(root, 'workspaces', name, 'playwright-profile');
      const entry = await stat(path).catch(() => undefined);
      return entry?.isDirectory() ? [toProfile('playwright', `${name} Playwright`, path)] : [];
    }),
  );
  return found.flat();
}

/** The managed profile, even before it exists, and then the workspaces' Playwright profiles. */
export async function listBrowserProfiles(): Promise<BrowserProfileListItem[]> {
  const root = getConfigDir();
  const managed = toProfile('ostral-chrome', `${displayRootName(root)} browser`, getOstralChromeProfileDir());
  return [managed, ...(await discoverPlaywrightProfiles(root))];
}

export async function openBrowserProfile(
  profileId: string,
  chrome: Pick<ChromeManager, 'openOstralChrome'>,
  system: ChromeSystem = localSystem,
): Promise<BrowserProfileListItem> {
  const profile = (await listBrowserProfiles()).find(({ id }) => id === profileId);
  if (!profile) throw new Error('Browser profile is no longer available');
  // The managed profile goes through the manager; a Playwright one is started directly on its own
  // folder.
  if (profile.kind === 'ostral-chrome') await chrome.openOstralChrome();
  else await startChrome(system, [...profileArguments(profile.detail), 'chrome://newtab/']);
  return profile;
}
