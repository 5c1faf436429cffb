import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { AppFacet } from '@ostral/host/facets/app';
import { DEVTOOLS_MCP_ENV } from '@ostral/shared/chrome/lease-files';
import { getDefaultWorkspace } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import type { BackendConfig } from '../backend/backend-config';
import type { BackendFetch } from '../backend/backend-fetch';
import { getChromeMcpBinPath, WITHOUT_SPECIALIST_TOOLS } from '../chrome/chrome-mcp';
import { type ResourceBridge, startDesktopResourceBridge } from './resource-bridge';
import type { HostedResources } from './resource-servers';

function resolveImessageMcpResource({ paths, scriptRuntime }: AppFacet): HostedResources['imessage'] {
  const entry = join(paths.build, '..', 'imessage-mcp', 'imessage-mcp-server.js');
  if (!existsSync(entry)) {
    mainLog.info('[chrome-bridge] imessage resource not hosted: its entry was not found');
    return undefined;
  }
  mainLog.info('[chrome-bridge] imessage resource hosted (read-only, macOS-only)');
  return { ...scriptRuntime, args: [entry] };
}

/** Only for a backend that the user has trusted with this machine. */
export function maybeStartDesktopResourceBridge(
  app: AppFacet,
  { desktopResourceBridgeEnabled, backendUrl }: BackendConfig,
  backendFetch: BackendFetch,
): ResourceBridge | undefined {
  if (!desktopResourceBridgeEnabled) return undefined;
  const workspaceId = getDefaultWorkspace()?.id ?? process.env.OSTRAL_CHROME_BRIDGE_WORKSPACE_UUID;
  const entry = getChromeMcpBinPath(app);
  if (!workspaceId || !entry) {
    mainLog.warn(
      workspaceId
        ? '[chrome-bridge] chrome-devtools-mcp binary not resolvable — not starting'
        : '[chrome-bridge] desktop resource bridge enabled but no workspace (active session or WORKSPACE_UUID) — not starting',
    );
    return undefined;
  }
  mainLog.info(`[chrome-bridge] starting (workspace=${workspaceId}, backend=${backendUrl})`);
  return startDesktopResourceBridge({
    backendBaseUrl: backendUrl,
    workspaceId,
    fetchImpl: backendFetch,
    log: mainLog.info,
    resources: {
      chrome: {
        command: app.scriptRuntime.command,
        args: [entry, '--headless=false', '--isolated=true', ...WITHOUT_SPECIALIST_TOOLS],
        env: { ...app.scriptRuntime.env, ...DEVTOOLS_MCP_ENV },
      },
      imessage: resolveImessageMcpResource(app),
    },
  });
}
