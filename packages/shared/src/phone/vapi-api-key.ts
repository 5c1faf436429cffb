/*
 * Stores and reads the one Vapi API key in the credential manager, trimmed both ways, and derives
 * a short fingerprint from a key.
 */
import { createHash } from 'node:crypto';
import { getCredentialManager } from '../credentials/manager';

const VAPI_API_KEY_CREDENTIAL_ID = { type: 'vapi_api_key' } as const;

/** A blank key counts as none. */
export async function getStoredVapiApiKey(): Promise<string | undefined> {
  // A key of spaces trims to an empty string, which `||` turns into undefined; `??` would let it
  // through.
  return (await getCredentialManager().get(VAPI_API_KEY_CREDENTIAL_ID))?.value.trim() || undefined;
}

export function setStoredVapiApiKey(apiKey: string): Promise<void> {
  return getCredentialManager().set(VAPI_API_KEY_CREDENTIAL_ID, { value: apiKey.trim() });
}

/** Tells keys apart without revealing them. */
export function fingerprintVapiApiKey(apiKey: string): string {
  // Trimming first gives a pasted key with a trailing space the same fingerprint. Twelve hex
  // digits are 48 bits of the hash.
  return createHash('sha256').update(apiKey.trim()).digest('hex').slice(0, 12);
}
