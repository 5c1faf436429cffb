import { isRecord } from '@ostral/core/json/is-record';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { shouldTreatAsSecret } from '../credentials/prepare-credentials';
import { listCredentialValues } from './credential-values';
import {
  isSecretLikeKey,
  JSON_SECRET,
  REDACTED_VALUE,
  redactEmbeddedSecrets,
  VENDOR_TOKEN,
} from './secret-rules';

const MAX_DIAGNOSTIC_CHARS = 500;
const VENDOR_TOKENS = new RegExp(String.raw`\b${VENDOR_TOKEN}\b`, 'gi');
const KEEP_LEAD = `$1${REDACTED_VALUE}`;

/** One line of at most `maxChars` characters. */
export function compactText(text: string, maxChars = MAX_DIAGNOSTIC_CHARS): string {
  const line = compactWhitespace(text);
  return line.length > maxChars ? `${line.slice(0, maxChars - 1)}…` : line;
}

function redactTokenShapes(text: string): string {
  return redactEmbeddedSecrets(text)
    .replace(/(authorization["']?\s*[:=]\s*["']?(?:bearer|basic)\s+)[^\s"',}]+/gi, KEEP_LEAD)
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

/** What a migration would move to the store. */
function plaintextSecrets(config: McpServerConfig): string[] {
  return listCredentialValues(config)
    .filter(({ location, value }) => shouldTreatAsSecret(location, value))
    .map(({ value }) => value);
}

/** The values of "--api-key x", "--api-key=x", "X-Api-Key: x" and '{"apiKey":"x"}'. */
function argumentSecrets(config: McpServerConfig): string[] {
  const args = config.type === 'stdio' ? (config.args ?? []) : [];
  return args.flatMap((argument, index) => {
    const flag = args[index - 1] ?? '';
    if (/^-[^=]+$/.test(flag) && isSecretLikeKey(flag)) return argument;
    const [, name = '', value] = /^([\w-]+)[=:]\s*(.+)/.exec(argument) ?? [];
    const members = Array.from(argument.matchAll(JSON_SECRET), ([, , member = '']) => member);
    return [...namedSecrets(name, value), ...members];
  });
}

/** A server may print a secret as it stands in a URL or in a line of JSON. */
function spellingsOf(secret: string): string[] {
  return [
    secret,
    encodeURIComponent(secret.toWellFormed()),
    new URLSearchParams({ '': secret }).toString().slice(1),
    JSON.stringify(secret).slice(1, -1),
  ];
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
    ...plaintextSecrets(config),
    ...argumentSecrets(config),
  ]
    .filter((secret) => secret.length > 1)
    .flatMap(spellingsOf)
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
