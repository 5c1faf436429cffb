/*
 * Makes a packaged AppImage the program that Linux starts for links of the app's scheme. It writes
 * a desktop entry to the user's applications folder, then has the system's own tools index it and
 * make it the default. Each start compares the file and the current default with what is wanted
 * and does the work only where they differ. Failures are logged and recorded, so a start goes on
 * without deep links.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { AppFacet } from '@ostral/host/facets/app';
import { atomicWriteFile } from '@ostral/shared/files/atomic-write';
import { mainLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { recordError } from '@ostral/shared/telemetry/record-error';

const ENTRY_NAME = 'ostral.desktop';
const ERROR_TYPE = { 'error.type': 'protocol_handler_register' };

/**
 * In the Exec line of a desktop entry, a percent sign starts a field code and is doubled to stand
 * for itself. The path /opt/$100%.AppImage becomes "/opt/\$100%%.AppImage", quotes included.
 */
const quote = (path: string) => `"${path.replace(/["$`\\]/g, '\\$&').replaceAll('%', '%%')}"`;

function launchLine(appImage: string): string {
  const wrapper = join(homedir(), '.local/bin/ostral');
  // The wrapper is used only when this very AppImage is the installed one and the wrapper exists;
  // a copy run from elsewhere is entered by its own path. The system puts the link in place of %u,
  // which has to stay outside the quotes.
  const isInstalled = appImage === join(homedir(), '.ostral/app/Ostral-x64.AppImage') && existsSync(wrapper);
  return isInstalled ? `${quote(wrapper)} %u` : `${quote(appImage)} --no-sandbox %u`;
}

/**
 * The file on disk is compared with this text character by character, so any change here has it
 * written anew at the next start.
 */
const desktopEntry = (exec: string, mimeType: string) => `[Desktop Entry]
Name=Ostral
Comment=Ostral reads local files, shared drives, and cloud apps, then executes the next steps from one workspace.
Exec=${exec}
Terminal=false
Type=Application
StartupWMClass=Ostral
Categories=Utility;
MimeType=${mimeType};
`;

/**
 * The runner also resolves for a command that failed, so a non-zero exit code is turned into an
 * error that callers can catch like any other.
 */
async function outputOf(run: CommandRunner, command: string, args: string[]): Promise<string> {
  const { exitCode, stdout, stderr } = await run(command, args);
  if (exitCode !== 0) throw new Error(stderr.trim() || `exit code ${exitCode}`);
  return stdout.trim();
}

async function register(appImage: string, mimeType: string, run: CommandRunner): Promise<void> {
  const folder = join(homedir(), '.local/share/applications');
  const file = join(folder, ENTRY_NAME);
  const exec = launchLine(appImage);
  const wanted = desktopEntry(exec, mimeType);
  // A missing or unreadable file becomes null, which equals no entry and so counts as outdated.
  const isCurrent = (await readFile(file, 'utf8').catch(() => null)) === wanted;
  const handler = await outputOf(run, 'xdg-mime', ['query', 'default', mimeType]).catch((error) =>
    mainLog.warn('[ProtocolHandler] xdg-mime query failed:', error),
  );
  // If the query failed, the handler is unknown and taken to be this app, so a system without
  // xdg-mime does not repeat the work at each start. If another program is the default, the
  // commands run although the file is current.
  if (isCurrent && (handler ?? ENTRY_NAME) === ENTRY_NAME) return;
  if (!isCurrent) {
    await atomicWriteFile(file, wanted, { createParents: true });
    mainLog.info(`[ProtocolHandler] Wrote ${file} (Exec=${exec})`);
  }
  const commands = { 'update-desktop-database': [folder], 'xdg-mime': ['default', ENTRY_NAME, mimeType] };
  // The index is refreshed before the default is set. Each command has its own catch, so a failure
  // of the first does not keep the second from running.
  for (const [command, args] of Object.entries(commands)) {
    await outputOf(run, command, args).catch((error) => {
      mainLog.warn(`[ProtocolHandler] ${command} failed (deep links may not register):`, error);
      recordError(error, { ...ERROR_TYPE, 'protocol_handler.cmd': command });
    });
  }
}

/** An AppImage has no installer, so it registers its deep links itself. Never fails. */
export async function ensureLinuxProtocolHandler(
  app: Pick<AppFacet, 'platform' | 'isPackaged'>,
  scheme: string,
  run: CommandRunner = runCommand,
): Promise<void> {
  if (app.platform !== 'linux' || !app.isPackaged) return;
  const appImage = process.env.APPIMAGE;
  if (!appImage) {
    mainLog.info('[ProtocolHandler] APPIMAGE unset — skipping ostral:// self-registration');
    return;
  }
  // Failures of single commands are dealt with inside; what arrives here is, for example, a folder
  // that cannot be written to.
  try {
    await register(appImage, `x-scheme-handler/${scheme}`, run);
  } catch (error) {
    mainLog.warn('[ProtocolHandler] Failed to ensure ostral:// handler:', error);
    recordError(error, ERROR_TYPE);
  }
}
