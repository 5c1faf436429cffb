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

/** Fills in what the application's environment holds, and leaves the rest. */
export function expandPlaceholders(value: string): string {
  return value.replace(
    PLACEHOLDER,
    (text, braced?: string, bare?: string) => process.env[braced ?? bare ?? ''] || text,
  );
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
