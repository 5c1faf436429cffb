import { isRecord } from '@ostral/core/json/is-record';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { listCredentialValues } from './credential-values';
import { isSecretLikeKey, REDACTED_VALUE, VENDOR_TOKEN } from './secret-rules';

const MAX_DIAGNOSTIC_CHARS = 500;
const VENDOR_TOKENS = new RegExp(String.raw`\b${VENDOR_TOKEN}\b`, 'gi');
const KEEP_LEAD = `$1${REDACTED_VALUE}`;

/** One line of at most `maxChars` characters. */
export function compactText(text: string, maxChars = MAX_DIAGNOSTIC_CHARS): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > maxChars ? `${line.slice(0, maxChars - 1)}…` : line;
}

function redactTokenShapes(text: string): string {
  return text
    .replace(/(authorization\s*[:=]\s*bearer\s+)[^\s"',}]+/gi, KEEP_LEAD)
    .replace(/(\bbearer\s+)[\w.~+/-]+=*/gi, KEEP_LEAD)
    .replace(VENDOR_TOKENS, REDACTED_VALUE);
}

/** For text on its way to the model, where the secrets themselves are not known. */
export function redactPromptText(text: string): string {
  return redactTokenShapes(text).replace(
    /((?:api[_-]?key|token|secret|password)\s*[:=]\s*)[^\s"',}]+/gi,
    KEEP_LEAD,
  );
}

function namedSecrets(name: string, value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap((item) => namedSecrets(name, item));
  if (isRecord(value)) return Object.entries(value).flatMap(([key, member]) => namedSecrets(key, member));
  if (typeof value !== 'string') return [];
  const bearerToken = /^bearer\s+(\S.*)/i.exec(value)?.[1];
  if (bearerToken) return [value, bearerToken];
  return isSecretLikeKey(name) ? [value] : [];
}

function urlSecrets(config: McpServerConfig): string[] {
  return listCredentialValues(config)
    .filter(
      ({ location }) =>
        location === 'url.username' || (location.startsWith('url.') && isSecretLikeKey(location)),
    )
    .map(({ value }) => value);
}

/** The value of a flag such as "--api-key". */
function argumentSecrets(config: McpServerConfig): string[] {
  const args = config.type === 'stdio' ? (config.args ?? []) : [];
  return args.filter((_, index) => {
    const flag = args[index - 1] ?? '';
    return /^-[^=]+$/.test(flag) && isSecretLikeKey(flag);
  });
}

/**
 * Makes what a server or an error said fit to show. `knownSecrets` are values that are secret whatever their
 * place is called, such as those from the credential store.
 */
export function redactDiagnosticText(
  text: string,
  config: McpServerConfig,
  knownSecrets: readonly string[] = [],
): string {
  const secrets = [
    ...knownSecrets,
    ...namedSecrets('', config),
    ...urlSecrets(config),
    ...argumentSecrets(config),
  ]
    .filter((secret) => secret.length > 1)
    .flatMap((secret) => [secret, encodeURIComponent(secret.toWellFormed())])
    // A secret that contains another must go first, or its remainder would stay.
    .sort((a, b) => b.length - a.length);
  const withoutSecrets = [...new Set(secrets)].reduce(
    (rest, secret) => rest.replaceAll(secret, REDACTED_VALUE),
    text,
  );
  return compactText(
    redactTokenShapes(withoutSecrets).replace(/((?:api[_-]?key|token|secret|password)=)[^&\s]+/gi, KEEP_LEAD),
  );
}
