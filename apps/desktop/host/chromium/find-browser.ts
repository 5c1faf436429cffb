/*
 * Picks the browser executable that is to show the windows. One named in OSTRAL_BROWSER is the
 * sole candidate and only has to be executable; otherwise the platform's usual ones are tried in
 * order under the stricter `isUsableBrowser`. The caller gets a path or an error, never undefined.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { isUsableBrowser } from '../executable';
import { findExecutable } from './find-executable';

function candidates(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'darwin') {
    // Both folders are tried for one browser before the next, so Chrome in the home folder wins
    // over Chromium in the shared one.
    return ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) =>
      ['/', homedir()].map((root) => join(root, 'Applications', `${name}.app`, 'Contents/MacOS', name)),
    );
  }
  if (process.platform === 'win32') {
    // An unset or empty variable adds no root, since `join` would throw on undefined.
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].flatMap(
      (root) => root || [],
    );
    return [
      'Google/Chrome/Application/chrome.exe',
      'Chromium/Application/chrome.exe',
      'Microsoft/Edge/Application/msedge.exe',
    ].flatMap((path) => roots.map((root) => join(root, path)));
  }
  return ['google-chrome', 'google-chrome-stable', 'chromium', 'chromium-browser', 'microsoft-edge'];
}

export function findBrowser(env: NodeJS.ProcessEnv = process.env): string {
  // A named browser that cannot be found leads to the error, not to a silent choice of another
  // one.
  const browser = env.OSTRAL_BROWSER
    ? findExecutable([env.OSTRAL_BROWSER], env)
    : findExecutable(candidates(env), env, isUsableBrowser);
  if (browser) return browser;
  throw new Error(
    "Ostral shows its windows with Chrome, Chromium or Edge, and found none that it can use. Install Google Chrome, or set OSTRAL_BROWSER to a browser's executable. A snap, such as Ubuntu's own Chromium, will not do.",
  );
}
