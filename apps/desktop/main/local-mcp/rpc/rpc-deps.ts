/*
 * Names the services that the handlers share, so that they can be built with real ones in the
 * application and with partial ones in a test.
 */
import type { BrowserReturnServer } from '../../browser-return/browser-return-server';
import type { StarterRuntime } from '../changes/materialize-starter';
import type { LocalMcpCredentialService } from '../credentials/credential-service';
import type { McpDiscoveryService } from '../discovery/discovery-service';
import type { TrustedGithubMcpInstallService } from '../github/install-service';
import type { LocalMcpReconnectSessionService } from '../reconnect/reconnect-session-service';
import type { LocalMcpStatusService } from '../status/status-service';

export interface LocalMcpRpcDeps {
  credentialService: LocalMcpCredentialService;
  statusService: LocalMcpStatusService;
  discoveryService: McpDiscoveryService;
  /**
   * Narrowed to the methods in use, so a plain object with two functions will do.
   */
  installService: Pick<TrustedGithubMcpInstallService, 'preview' | 'apply'>;
  reconnectService: LocalMcpReconnectSessionService;
  browserReturnServer: Pick<
    BrowserReturnServer,
    'ensureAvailable' | 'getDevOAuthCallbackPortsInspection' | 'rotateLocalMcpOAuthCallbackPort'
  >;
  runtime: StarterRuntime;
  openExternal(url: string): Promise<void>;
  /**
   * Tells the pages which data to load again; it carries no data itself.
   */
  broadcastInvalidation(resource: 'localMcpConfig' | 'sessions'): void;
}
