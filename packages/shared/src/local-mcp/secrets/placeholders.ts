import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { listCredentialValues } from './credential-values';

/**
 * "${NAME}" or "${NAME:-default}", as the engine has it, in a command line, an environment and a header alike. "$NAME" is
 * one only by itself, so that a password may hold a "$".
 */
const PLACEHOLDER = /\$\{([A-Za-z_]\w*)(?::-([^}]*))?\}|^\$([A-Z_][A-Z0-9_]*)$/g;

interface Placeholder {
  envName: string;
  otherwise?: string;
}

function placeholdersIn(value: string): Placeholder[] {
  return Array.from(value.matchAll(PLACEHOLDER), ([, braced, otherwise, bare = '']) => ({
    envName: braced ?? bare,
    otherwise,
  }));
}

export function isPlaceholderValue(value: string): boolean {
  return placeholdersIn(value).length > 0;
}

/** Whether a text has all that the value has around its placeholders. */
export function keepsTextAroundPlaceholders(text: string, value: string): boolean {
  return value
    .replace(PLACEHOLDER, '\0')
    .split('\0')
    .every((part) => text.includes(part));
}

/** Fills in what the application's environment holds, else the default, and leaves the rest. */
export function expandPlaceholders(value: string): string {
  return value.replace(
    PLACEHOLDER,
    (text, braced?: string, otherwise?: string, bare = '') =>
      process.env[braced ?? bare] ?? otherwise ?? text,
  );
}

export function expandCommandLine(config: McpServerConfig): McpServerConfig {
  if (config.type !== 'stdio') return config;
  const { command, args } = config;
  return {
    ...config,
    command: expandPlaceholders(command),
    ...(args && { args: args.map(expandPlaceholders) }),
  };
}

/** What the placeholders of an entry stand for now. */
export function listPlaceholderValues(config: McpServerConfig): string[] {
  const commandLine = config.type === 'stdio' ? [config.command, ...(config.args ?? [])] : [];
  return [...commandLine, ...listCredentialValues(config).map(({ value }) => value)]
    .flatMap(placeholdersIn)
    .map(({ envName, otherwise = '' }) => process.env[envName] ?? otherwise);
}

export function listPlaceholders(config: McpServerConfig): (Placeholder & { location: string })[] {
  return listCredentialValues(config).flatMap(({ location, value }) =>
    placeholdersIn(value).map((placeholder) => ({ location, ...placeholder })),
  );
}

/** The placeholders that nothing fills. Give it a stored entry: a secret is never a placeholder. */
export function findPlaceholderSecretReferences(config: McpServerConfig) {
  return listPlaceholders(config).filter(
    ({ envName, otherwise }) => otherwise === undefined && !process.env[envName],
  );
}
