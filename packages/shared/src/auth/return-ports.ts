const DEFAULT_OSTRAL_APP_RETURN_PORT = 32173;
const DEFAULT_LOCAL_MCP_OAUTH_CALLBACK_PORT = 3118;
export const MIN_EXPLICIT_PORT = 1024;
export const MAX_TCP_PORT = 65535;

/** Either names the local MCP OAuth callback port; the first wins. */
export const LOCAL_MCP_PORT_VARIABLES = [
  'OSTRAL_LOCAL_MCP_OAUTH_CALLBACK_PORT',
  'OSTRAL_CLAUDE_CODE_MCP_OAUTH_CALLBACK_PORT',
] as const;

function parseExplicitPort(variable: string, text: string): number {
  const port = Number(text);
  if (Number.isInteger(port) && port >= MIN_EXPLICIT_PORT && port <= MAX_TCP_PORT) return port;
  throw new Error(`${variable} must be a valid TCP port (got ${text})`);
}

function parseInstanceOffset(text: string | undefined): number {
  const offset = Number(text);
  return Number.isInteger(offset) && offset > 0 ? offset : 0;
}

/** Each instance has its own local backend, this far above its app-return port. */
export const BACKEND_PORT_ABOVE_APP_RETURN = 100;

/** The port that the user chose for the local backend, if any. */
export function readExplicitBackendPort(env: NodeJS.ProcessEnv = process.env): number | undefined {
  const explicit = env.OSTRAL_BACKEND_PORT?.trim();
  return explicit ? parseExplicitPort('OSTRAL_BACKEND_PORT', explicit) : undefined;
}

// The environment is read at every call: moving the callback port works by changing it.

export function resolveOstralAppReturnPort(env: NodeJS.ProcessEnv = process.env): number {
  const explicit = env.OSTRAL_APP_RETURN_PORT?.trim();
  if (explicit) return parseExplicitPort('OSTRAL_APP_RETURN_PORT', explicit);
  const port = DEFAULT_OSTRAL_APP_RETURN_PORT + parseInstanceOffset(env.OSTRAL_INSTANCE_NUMBER);
  if (port <= MAX_TCP_PORT) return port;
  const maxOffset = MAX_TCP_PORT - DEFAULT_OSTRAL_APP_RETURN_PORT;
  throw new Error(`OSTRAL_INSTANCE_NUMBER produces an out-of-range port ${port} (max offset: ${maxOffset})`);
}

export function resolveLocalMcpOAuthCallbackPort(env: NodeJS.ProcessEnv = process.env): number {
  const explicit = LOCAL_MCP_PORT_VARIABLES.map((name) => env[name]?.trim()).find(Boolean);
  return explicit
    ? parseExplicitPort(LOCAL_MCP_PORT_VARIABLES[0], explicit)
    : DEFAULT_LOCAL_MCP_OAUTH_CALLBACK_PORT;
}

/** The default redirect address of MCP OAuth clients. */
export function getOstralAppOAuthReturnUrl(env: NodeJS.ProcessEnv = process.env): string {
  return `http://localhost:${resolveOstralAppReturnPort(env)}/oauth/callback`;
}

/** The redirect address of MCP OAuth clients that are registered for the local MCP callback. */
export function getLocalMcpOAuthReturnUrl(env: NodeJS.ProcessEnv = process.env): string {
  return `http://localhost:${resolveLocalMcpOAuthCallbackPort(env)}/callback`;
}
