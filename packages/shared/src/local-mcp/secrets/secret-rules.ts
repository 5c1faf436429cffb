export const REDACTED_VALUE = '[redacted]';
export const OSTRAL_CREDENTIAL_REF_PREFIX = 'ostral-credential://custom-mcp/';

/** The source of a pattern for the keys of model providers, GitHub tokens and Slack tokens. */
export const VENDOR_TOKEN = String.raw`(?:sk-[\w-]{8,}|gh[posu]_\w{8,}|xox[bpars]-[a-z0-9-]{8,})`;

const WHOLE_VENDOR_TOKEN = new RegExp(`^${VENDOR_TOKEN}$`, 'i');

export function isSecretLikeKey(name: string): boolean {
  return /token|secret|password|key|authorization/i.test(name);
}

export function isSecretLikeStandaloneValue(value: string): boolean {
  const trimmed = value.trim();
  return /^bearer\s+\S/i.test(trimmed) || WHOLE_VENDOR_TOKEN.test(trimmed);
}

export function isCredentialReference(value: string): boolean {
  return value.startsWith(OSTRAL_CREDENTIAL_REF_PREFIX);
}

/** A member of JSON, which may itself stand in a string of JSON. Some launchers take a server's settings as such an argument. */
export const JSON_SECRET = /((?:token|secret|password|key|authorization)\\*"\s*:\s*\\*")([^"\\]+)/gi;

/** Hides the passwords of connection strings, such as "postgres://me:password@host", and the secrets in JSON. */
export function redactEmbeddedSecrets(text: string): string {
  return text
    .replace(/(:\/\/[^\s:/@]*:)[^\s/]+@/g, `$1${REDACTED_VALUE}@`)
    .replace(JSON_SECRET, `$1${REDACTED_VALUE}`);
}
