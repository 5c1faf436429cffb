import { isRecord } from '@ostral/core/json/is-record';
import { mapUrlValues } from './credential-values';
import {
  isSecretLikeKey,
  isSecretLikeStandaloneValue,
  REDACTED_VALUE,
  redactEmbeddedSecrets,
} from './secret-rules';

function redactInlineSecret(text: string): string {
  return text.replace(
    /(?<=^|[?&\s-])([^=?&\s]*(?:token|secret|password|key|authorization)[^=?&\s]*=)[^&\s]+/gi,
    `$1${REDACTED_VALUE}`,
  );
}

/** Bridges to a hosted server take its headers as arguments: "--header", "Authorization: Bearer …". */
function redactHeaderArgument(part: string): string {
  const [, lead, name = ''] = /^((?:-[\w-]+=)?([\w-]+):\s*)\S/.exec(part) ?? [];
  return isSecretLikeKey(name) ? lead + REDACTED_VALUE : part;
}

function redactCommandParts(parts: readonly string[]): string[] {
  let followsSecretFlag = false;
  return parts.map((part) => {
    const isSecret = followsSecretFlag || isSecretLikeStandaloneValue(part);
    followsSecretFlag = !isSecret && part.startsWith('-') && !part.includes('=') && isSecretLikeKey(part);
    return isSecret ? REDACTED_VALUE : redactEmbeddedSecrets(redactHeaderArgument(redactInlineSecret(part)));
  });
}

export function redactCommandPreview(parts: readonly string[]): string {
  return redactCommandParts(parts).join(' ');
}

export function redactUrlPreview(url: string): string {
  if (!URL.canParse(url)) return redactInlineSecret(url);
  return mapUrlValues(url, (location, value) =>
    location === 'url.username' || isSecretLikeKey(location) ? REDACTED_VALUE : value,
  ).replaceAll(encodeURIComponent(REDACTED_VALUE), REDACTED_VALUE);
}

function redactMember(key: string, value: unknown): unknown {
  if (key === 'env' || key === 'headers') {
    return isRecord(value)
      ? Object.fromEntries(Object.keys(value).map((name) => [name, REDACTED_VALUE]))
      : REDACTED_VALUE;
  }
  if (key === 'args' && Array.isArray(value) && value.every((part) => typeof part === 'string'))
    return redactCommandParts(value);
  if (key === 'url' && typeof value === 'string') return redactUrlPreview(value);
  return isSecretLikeKey(key) ? REDACTED_VALUE : redactObject(value);
}

function redactObject(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(redactObject);
  return isRecord(value) ? redactMcpConfig(value) : value;
}

/** Takes one server's entry or a whole file. */
export function redactMcpConfig(config: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(config).map(([key, value]) => [key, redactMember(key, value)]));
}
