import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { BUILD_SETTINGS, type BuildSettings } from '@ostral/shared/config/build-settings';

/** Where the backend, its model proxy and its web app are. Fixed for the life of the process. */
export interface BackendConfig {
  backendUrl: string;
  /** The base URL of the managed LLM connection. */
  proxyUrl: string;
  /** The web app that holds the sign-in page. */
  webUrl: string;
  /** Whether the backend may drive a browser on this machine. */
  desktopResourceBridgeEnabled: boolean;
  /** Where the local backend has put a database that it could not read. */
  damagedDatabase?: string;
  /** Ends the local backend, where it runs, and closes its files. */
  stopLocalBackend?(): Promise<void>;
}

interface BackendSettings {
  isPackaged: boolean;
  env?: NodeJS.ProcessEnv;
  built?: BuildSettings;
}

const DEFAULT_DEV_BACKEND_PORT = '3000';
const DEFAULT_DEV_WEB_PORT = '8000';

/** The hosted service of packaged builds. It has no default: without it they run the local backend. */
function productionUrls({ built = BUILD_SETTINGS }: BackendSettings) {
  return { backend: built.OSTRAL_PROD_BACKEND_URL, web: built.OSTRAL_PROD_WEB_URL };
}

function externalBackendUrl(settings: BackendSettings): string | undefined {
  const { isPackaged, env = process.env } = settings;
  return env.BACKEND_URL || (isPackaged ? productionUrls(settings).backend : undefined);
}

/** Whether the application has to start the local backend, because no other is named. */
export function usesLocalBackend(settings: BackendSettings): boolean {
  return externalBackendUrl(settings) === undefined;
}

/** `localBackendUrl` is the address of the local backend when it runs; it also serves the sign-in page. */
export function resolveBackendConfig(
  settings: BackendSettings & { localBackendUrl?: string },
): BackendConfig {
  const { isPackaged, localBackendUrl, env = process.env } = settings;
  const production = productionUrls(settings);
  const backendUrl = stripTrailingSlashes(
    externalBackendUrl(settings) ??
      localBackendUrl ??
      `http://localhost:${env.OSTRAL_BACKEND_PORT || DEFAULT_DEV_BACKEND_PORT}`,
  );
  const defaultWebUrl = isPackaged
    ? (production.web ?? backendUrl)
    : `http://localhost:${env.OSTRAL_WEB_PORT || DEFAULT_DEV_WEB_PORT}`;
  return {
    backendUrl,
    proxyUrl: stripTrailingSlashes(env.PROXY_URL || backendUrl),
    webUrl: env.OSTRAL_WEB_SITE_URL || (localBackendUrl ?? defaultWebUrl),
    desktopResourceBridgeEnabled: !localBackendUrl && env.OSTRAL_DESKTOP_RESOURCE_BRIDGE === '1',
  };
}
