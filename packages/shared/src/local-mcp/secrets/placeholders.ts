import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { listCredentialValues } from './credential-values';

/** "${NAME}" anywhere, or "$NAME" as the whole value. A "$" inside a password is not a placeholder. */
const PLACEHOLDER = /\$\{([A-Z_][A-Z0-9_]*)\}|^\$([A-Z_][A-Z0-9_]*)$/g;

function placeholderNames(value: string): string[] {
  return [...new Set(Array.from(value.matchAll(PLACEHOLDER), ([, braced, bare]) => braced ?? bare ?? ''))];
}

export function isPlaceholderValue(value: string): boolean {
  return placeholderNames(value).length > 0;
}

/** Whether a text has all that the value has around its placeholders. */
export function keepsTextAroundPlaceholders(text: string, value: string): boolean {
  return value
    .replace(PLACEHOLDER, '\0')
    .split('\0')
    .every((part) => text.includes(part));
}

/** Fills in what the application's environment holds, and leaves the rest. */
export function expandPlaceholders(value: string): string {
  return value.replace(
    PLACEHOLDER,
    (text, braced?: string, bare?: string) => process.env[braced ?? bare ?? ''] || text,
  );
}

const COMMAND_PLACEHOLDER = /\$\{([A-Za-z_]\w*)(?::-([^}]*))?\}/g;

/** Fills in a command line as the engine does: braces only, with the default that they may name. */
export function expandCommandLine(config: McpServerConfig): McpServerConfig {
  if (config.type !== 'stdio') return config;
  const expand = (part: string) =>
    part.replace(
      COMMAND_PLACEHOLDER,
      (text, name: string, otherwise?: string) => process.env[name] ?? otherwise ?? text,
    );
  const { command, args } = config;
  return { ...config, command: expand(command), ...(args && { args: args.map(expand) }) };
}

/** What the placeholders of an entry stand for now. */
export function listPlaceholderValues(config: McpServerConfig): string[] {
  const commandLine = config.type === 'stdio' ? [config.command, ...(config.args ?? [])].join(' ') : '';
  const names = [
    ...listPlaceholders(config).map(({ envName }) => envName),
    ...Array.from(commandLine.matchAll(COMMAND_PLACEHOLDER), ([, name = '']) => name),
  ];
  return names.map((name) => process.env[name] ?? '');
}

export function listPlaceholders(config: McpServerConfig): { location: string; envName: string }[] {
  return listCredentialValues(config).flatMap(({ location, value }) =>
    placeholderNames(value).map((envName) => ({ location, envName })),
  );
}

/** The placeholders that the environment does not fill. Give it a stored entry: a secret is never a placeholder. */
export function findPlaceholderSecretReferences(config: McpServerConfig) {
  return listPlaceholders(config).filter(({ envName }) => !process.env[envName]);
}
