/*
 * Keeps up to two loopback listeners, one for the app return and one for the local MCP OAuth
 * callback, and checks that they answer before a browser is sent out. Ports are resolved from the
 * environment at each use, so moving the callback means changing variables and restarting.
 * Starting is repeatable: it binds what is missing and leaves live listeners alone. In development
 * builds a taken MCP port is stored as a conflict for the settings, while elsewhere it makes the
 * start fail.
 */
import type { Server } from 'node:http';
import type {
  CallbackPortRotation,
  DevOAuthCallbackPortsInspection,
} from '@ostral/core/account/callback-ports';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import {
  getLocalMcpOAuthReturnUrl,
  LOCAL_MCP_PORT_VARIABLES,
  resolveLocalMcpOAuthCallbackPort,
  resolveOstralAppReturnPort,
} from '@ostral/shared/auth/return-ports';
import { mainLog } from '@ostral/shared/logging/logger';
import { RETRY, Refusal } from '../ipc/refusal';
import {
  getDevLocalMcpOAuthCallbackPortsPath,
  readStoredDevLocalMcpOAuthCallbackPorts,
  writeStoredDevLocalMcpOAuthCallbackPorts,
} from './dev-callback-ports';
import {
  BrowserReturnPortUnavailableError,
  closeListener,
  findFreePort,
  listenOnLoopback,
  probeLoopback,
} from './loopback';
import { createReturnListener, type ReturnRouteDeps } from './return-routes';

interface BrowserReturnOptions {
  /** Development builds report a taken local MCP callback port in the settings and can move it. */
  enableDevOAuthPortManagement?: boolean;
  env?: NodeJS.ProcessEnv;
}

type Failure = { ok: false; message: string; detail?: string };
/**
 * Unlike the rotation's failure, this one must carry a detail.
 */
type Availability = { ok: true } | Required<Failure>;
type RotationResult = ({ ok: true } & CallbackPortRotation) | Failure;

const UNAVAILABLE_MESSAGE =
  'Ostral cannot receive browser callbacks right now. Fully quit and reopen Ostral, then try again.';

/** The loopback listeners through which pages in the system browser hand control back to the application. */
export class BrowserReturnServer {
  /**
   * Keyed by port. An entry counts only while its server is listening, so a dead one is replaced
   * at the next start.
   */
  private readonly listeners = new Map<number, Server>();
  private readonly env: NodeJS.ProcessEnv;
  /**
   * Set only with port management on; otherwise the error goes to the caller of start.
   */
  private conflict: BrowserReturnPortUnavailableError | undefined;
  private starting: Promise<void> | undefined;
  private availabilityCheck: Promise<Availability> | undefined;

  constructor(
    private readonly deps: ReturnRouteDeps,
    private readonly options: BrowserReturnOptions = {},
  ) {
    this.env = options.env ?? process.env;
  }

  /**
   * Binds whichever listeners are missing. When only the local MCP port is taken, the app-return listener
   * stays up although this fails: signing in depends on it.
   */
  start(): Promise<void> {
    // Callers that overlap share one attempt, which keeps two of them from binding the same port.
    // Once it settles the field is emptied, so a later call tries again.
    this.starting ??= this.bindListeners().finally(() => {
      this.starting = undefined;
    });
    return this.starting;
  }

  async stop(): Promise<void> {
    // A start under way could still add a listener after the map is read, so it is waited for. Its
    // failure does not matter here.
    await this.starting?.catch(() => undefined);
    const listeners = [...this.listeners.values()];
    this.listeners.clear();
    this.conflict = undefined;
    await Promise.all(listeners.map(closeListener));
  }

  /** Call before sending the user to a page that will return here. */
  ensureAvailable(): Promise<Availability> {
    this.availabilityCheck ??= this.checkAvailability().finally(() => {
      this.availabilityCheck = undefined;
    });
    return this.availabilityCheck;
  }

  /** The same for the sign-in, which needs the app-return listener alone. */
  async ensureSignInCanReturn(): Promise<void> {
    // The failure may concern the MCP port alone, so it is ignored and the app-return listener is
    // looked at directly.
    await this.start().catch(() => undefined);
    const port = resolveOstralAppReturnPort(this.env);
    if (!this.listeners.get(port)?.listening)
      throw new Refusal(
        'conflict',
        `Another program uses port ${port}, through which a sign-in returns to Ostral. Quit that program and try again, or restart Ostral.`,
        RETRY,
      );
  }

  getDevOAuthCallbackPortsInspection(): DevOAuthCallbackPortsInspection | undefined {
    if (!this.options.enableDevOAuthPortManagement) return undefined;
    const callback = { ...this.describeCallback(), canRotate: true } as const;
    // Without a conflict the left side is undefined and differs from any port. A conflict recorded
    // for another port than the current one also counts as ok.
    if (this.conflict?.port !== callback.callbackPort) return { ...callback, status: 'ok' };
    const { host, detail } = this.conflict;
    return { ...callback, status: 'conflict', host, address: host, detail };
  }

  /** Moves the local MCP OAuth callback to a free port. A failure leaves it where it was. */
  async rotateLocalMcpOAuthCallbackPort(): Promise<RotationResult> {
    if (!this.options.enableDevOAuthPortManagement) {
      return { ok: false, message: 'Dev Local MCP OAuth port management is not available.' };
    }
    // Taken before the move, with undefined marking a variable that was not set at all.
    const previousVariables = LOCAL_MCP_PORT_VARIABLES.map((name) => [name, this.env[name]] as const);
    const message = 'Failed to rotate the Local MCP OAuth callback port.';
    const result = await this.moveCallback().catch(
      (error): Failure => ({ ok: false, message, detail: toErrorMessage(error) }),
    );
    if (result.ok) return result;

    for (const [name, value] of previousVariables) {
      // Assigning undefined to process.env would store the text "undefined", so an unset variable
      // has to be deleted.
      if (value === undefined) delete this.env[name];
      else this.env[name] = value;
    }
    try {
      // Stops whatever the failed move had bound and listens on the previous ports again. The
      // first failure is still the one returned; a failed restore is appended to its detail.
      await this.restart();
      return result;
    } catch (error) {
      return {
        ok: false,
        message,
        detail: `${result.detail}; failed to restore previous callback listener: ${toErrorMessage(error)}`,
      };
    }
  }

  private async moveCallback(): Promise<RotationResult> {
    const { callbackPort: previousPort, configPath } = this.describeCallback();
    const appReturnPort = resolveOstralAppReturnPort(this.env);
    // Both current ports are excluded, or the move could pick the old port again or the one that
    // sign-ins return to.
    const port = await findFreePort([previousPort, appReturnPort]);
    // A stored app-return port is carried over, so that rewriting the file changes the MCP port
    // alone. Reading comes before the variables change, and an unreadable file ends the move here.
    const appReturn =
      readStoredDevLocalMcpOAuthCallbackPorts(configPath)?.localMcpOAuthCallbackPorts.appReturn ??
      appReturnPort;

    // Every variable gets the new port, whichever of them the resolver reads.
    for (const name of LOCAL_MCP_PORT_VARIABLES) this.env[name] = String(port);
    await this.restart();
    // The restart resolves even if the new port was taken in the meantime, so the conflict has to
    // be checked separately.
    if (this.conflict) {
      return {
        ok: false,
        message: `Rotated to port ${port}, but Ostral still cannot listen on it.`,
        detail: this.conflict.detail,
      };
    }
    // Written only once the new port is bound, so the file never names a port that could not be
    // used. If writing fails, the caller rolls the move back.
    try {
      writeStoredDevLocalMcpOAuthCallbackPorts(
        { version: 1, localMcpOAuthCallbackPorts: { appReturn, claudeCodeMcp: port } },
        configPath,
      );
    } catch (error) {
      return {
        ok: false,
        message: 'Failed to persist the Local MCP OAuth callback port.',
        detail: toErrorMessage(error),
      };
    }
    return { ok: true, previousPort, ...this.describeCallback() };
  }

  private describeCallback() {
    return {
      callbackPort: resolveLocalMcpOAuthCallbackPort(this.env),
      redirectUrl: getLocalMcpOAuthReturnUrl(this.env),
      configPath: getDevLocalMcpOAuthCallbackPortsPath(this.env),
    };
  }

  private async bindListeners(): Promise<void> {
    // The app return goes first: an error here ends the start, while an error on the MCP port
    // below leaves this listener up.
    await this.listen('app-return', resolveOstralAppReturnPort(this.env), '127.0.0.1');
    const port = resolveLocalMcpOAuthCallbackPort(this.env);
    try {
      await this.listen('local-mcp-oauth', port, 'localhost');
      // Also reached when the port was already bound, so an old conflict does not outlive a
      // successful start.
      this.conflict = undefined;
    } catch (error) {
      // Only a taken port in a build that can move it is absorbed; anything else rejects the
      // start.
      if (
        !this.options.enableDevOAuthPortManagement ||
        !(error instanceof BrowserReturnPortUnavailableError)
      ) {
        mainLog.warn('[BrowserReturn] Could not listen on Local MCP OAuth callback port', {
          port,
          error: toErrorMessage(error),
        });
        throw error;
      }
      this.conflict = error;
      const { host, detail } = error;
      mainLog.warn('[BrowserReturn] Local MCP OAuth callback port is unavailable; surfacing in settings', {
        port,
        host,
        detail,
      });
    }
  }

  private async listen(
    purpose: BrowserReturnPortUnavailableError['purpose'],
    port: number,
    host: string,
  ): Promise<void> {
    // If both purposes resolve to the same port, the second call stops here and one listener
    // serves both.
    if (this.listeners.get(port)?.listening) return;
    this.listeners.set(
      port,
      await listenOnLoopback(purpose, port, host, createReturnListener(port, this.deps)),
    );
    mainLog.info(`[BrowserReturn] Listening on http://${host}:${port}`);
  }

  private async restart(): Promise<void> {
    await this.stop();
    await this.start();
  }

  private async checkAvailability(): Promise<Availability> {
    const port = resolveOstralAppReturnPort(this.env);
    try {
      await this.start();
      // A server can count as listening and still not answer, so the health route is asked over a
      // real connection. One restart is tried before giving up.
      if (await probeLoopback(port)) return { ok: true };
      await this.restart();
      if (await probeLoopback(port)) return { ok: true };
      return {
        ok: false,
        message: UNAVAILABLE_MESSAGE,
        detail: `http://127.0.0.1:${port}/health did not respond`,
      };
    } catch (error) {
      return { ok: false, message: UNAVAILABLE_MESSAGE, detail: toErrorMessage(error) };
    }
  }
}
