import http from 'node:http';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';

const PROXY_VARIABLES = ['http_proxy', 'HTTP_PROXY', 'https_proxy', 'HTTPS_PROXY'];
const LOOPBACK = ['localhost', '127.0.0.1', '::1', '[::1]'];

const withScheme = (address: string) => (address.includes('://') ? address : `http://${address}`);

/**
 * Sends what leaves the machine through the user's proxy, and nothing else. Requests to the local backend carry the
 * owner's token and the conversation; the engine and the MCP servers inherit the exception. Answers how to undo it.
 */
export function followUserProxy(env = process.env): () => void {
  const addresses = PROXY_VARIABLES.flatMap((name) => (env[name] ? [[name, withScheme(env[name])]] : []));
  if (addresses.length === 0) return () => undefined;
  const exceptions = new Set([...(env.no_proxy || env.NO_PROXY || '').split(/[\s,]+/), ...LOOPBACK]);
  exceptions.delete('');
  env.no_proxy = env.NO_PROXY = [...exceptions].join(',');
  try {
    return http.setGlobalProxyFromEnv({ ...Object.fromEntries(addresses), no_proxy: env.no_proxy });
  } catch (error) {
    mainLog.warn('The proxy that the environment names cannot be used:', toErrorMessage(error));
    return () => undefined;
  }
}
