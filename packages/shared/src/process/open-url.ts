import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { debug } from '../logging/debug';

/** Some openers stay alive for as long as the browser they start; one still running by now has succeeded. */
const OPENER_FAILURE_WINDOW_MS = 2000;

type UrlOpener = (url: string) => Promise<void>;

let hostOpener: UrlOpener | undefined;

/** Installs the desktop shell's way of opening a URL. */
export function setUrlOpener(opener: UrlOpener | undefined): void {
  hostOpener = opener;
}

function systemOpener(url: string): [command: string, args: string[]] {
  if (process.platform === 'darwin') return ['open', [url]];
  // `start` would pass the URL through the command interpreter.
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', url]];
  return ['xdg-open', [url]];
}

async function openWithSystem(url: string): Promise<void> {
  const [command, args] = systemOpener(new URL(url).href);
  // Detached: the browser belongs to the user and outlives the application.
  const child = spawn(command, args, { stdio: 'ignore', detached: true });
  child.unref();
  const [exitCode] = (await withDeadline(once(child, 'exit'), OPENER_FAILURE_WINDOW_MS)) ?? [0];
  if (exitCode !== 0) throw new Error(`${command} could not open the link (exit code ${exitCode})`);
}

/** Opens a URL with its default application. Check a URL from outside with `assertAllowedExternalUrl` first. */
export async function openUrl(url: string): Promise<void> {
  if (hostOpener) {
    try {
      return await hostOpener(url);
    } catch {
      debug('[open-url] The desktop shell could not open a link; trying the system opener');
    }
  }
  await openWithSystem(url);
}
