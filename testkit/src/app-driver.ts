import { existsSync, mkdtempSync, readFileSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { claimPortSet, type PortSet } from './app-driver/port-set';
import { RunningApp } from './app-driver/running-app';
import { cleanEnvironment } from './clean-environment';
import { removeFolder } from './remove-folder';

const REPOSITORY = join(import.meta.dirname, '../..');

/** Where the end-to-end tests build the application. */
export const E2E_BUILD_DIR = resolve(REPOSITORY, process.env.OSTRAL_BUILD_DIR || 'dist/e2e');

export interface LaunchOptions {
  env?: Record<string, string>;
  args?: string[];
  /** The whole application by default; else a host with nothing on top. */
  entry?: 'driven-main' | 'bare-chromium-host' | 'bare-electron-host';
}

/** Undefined unless Electron's binary has been downloaded, which installing its package does not do. */
export function findElectron(): string | undefined {
  const pointer = join(REPOSITORY, 'node_modules/electron/path.txt');
  return existsSync(pointer)
    ? join(REPOSITORY, 'node_modules/electron/dist', readFileSync(pointer, 'utf8'))
    : undefined;
}

/** One user's machine: a temporary home and its own ports, on which the application can run again and again. */
export class AppDriver {
  readonly home = realpathSync(mkdtempSync(join(tmpdir(), 'ostral-e2e-')));
  readonly configDir = join(this.home, '.ostral');
  readonly runs: RunningApp[] = [];

  private constructor(
    readonly ports: PortSet,
    private readonly baseEnv: Record<string, string>,
  ) {}

  static async create(env: Record<string, string> = {}): Promise<AppDriver> {
    return new AppDriver(await claimPortSet(), env);
  }

  launch({ env = {}, args = [], entry = 'driven-main' }: LaunchOptions = {}): RunningApp {
    const { home, ports } = this;
    const script = join(E2E_BUILD_DIR, `${entry}.js`);
    const browserArgs = [
      `--remote-debugging-port=${ports.debugging}`,
      '--use-fake-device-for-media-stream',
      // A picture or a link in a test's transcript must not reach the network.
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost',
    ];
    const electron = entry === 'bare-electron-host' ? findElectron() : undefined;
    const run = new RunningApp(
      {
        executable: electron ?? process.execPath,
        args: [...(electron ? browserArgs : []), script, ...args],
        home,
        env: cleanEnvironment(home, {
          OSTRAL_CONFIG_DIR: this.configDir,
          OSTRAL_BACKEND_PORT: String(ports.backend),
          OSTRAL_APP_RETURN_PORT: String(ports.appReturn),
          OSTRAL_LOCAL_MCP_OAUTH_CALLBACK_PORT: String(ports.mcpOAuth),
          OSTRAL_BROWSER: process.env.OSTRAL_BROWSER ?? '',
          OSTRAL_E2E_SKIP_ONBOARDING_INTRO: '1',
          OSTRAL_E2E_BROWSER_ARGS: JSON.stringify(browserArgs),
          APPDATA: join(home, 'AppData', 'Roaming'),
          ...this.baseEnv,
          ...env,
        }),
      },
      ports,
    );
    this.runs.push(run);
    return run;
  }

  async dispose(): Promise<void> {
    try {
      await Promise.all(this.runs.map((run) => run.quit()));
    } finally {
      this.ports.release();
      await removeFolder(this.home);
    }
  }
}
