import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { credentialSlotState, isCredentialSlotCandidate } from '../secrets/credential-slots';
import { mapCredentialValues } from '../secrets/credential-values';
import { REDACTED_VALUE, VENDOR_TOKEN } from '../secrets/secret-rules';
import {
  type CredentialLookup,
  type CustomMcpCredential,
  isAuthorizationSlot,
  schemeOf,
} from './credential-record';
import {
  buildCustomMcpCredentialReference,
  type CustomMcpCredentialKind,
  type CustomMcpTarget,
  customMcpCredentialId,
} from './credential-reference';

const SECRET_LOCATION = /passwd|username|credential/i;
const SECRET_VALUE = new RegExp(
  String.raw`^(?:bearer|basic)\s+\S|\b(?:${VENDOR_TOKEN}|ghr_\w{8,})|^eyJ[\w-]*\.[\w-]+\.[\w-]+$`,
  'i',
);

/** A secret taken out of an entry, to be stored before the entry with its reference is written. */
export interface PendingCustomMcpCredential extends CredentialLookup {
  reference: string;
  location: string;
}

/** Takes every slot that the settings flag as plaintext, and some values that they do not. */
export function shouldTreatAsSecret(location: string, value: string): boolean {
  if (['', REDACTED_VALUE, '***'].includes(value.trim().toLowerCase())) return false;
  if (credentialSlotState(value) !== 'legacy_plaintext') return false;
  return (
    isCredentialSlotCandidate(location, value) || SECRET_LOCATION.test(location) || SECRET_VALUE.test(value)
  );
}

function kindForSecret(location: string, value: string): CustomMcpCredentialKind {
  const isBasic = /^basic\s/i.test(value);
  // Some servers take a bare key there, and must go on getting it bare.
  if (isAuthorizationSlot(location) && !schemeOf(value)) return 'apikey';
  if (isAuthorizationSlot(location)) return isBasic ? 'basic' : 'bearer';
  if (/password|passwd/i.test(location)) return 'secret';
  if (/token/i.test(location)) return 'bearer';
  if (/key/i.test(location)) return 'apikey';
  if (/^bearer\s/i.test(value)) return 'bearer';
  return isBasic ? 'basic' : 'secret';
}

/** The scheme word is dropped only where the launch puts it back; elsewhere the server needs the value whole. */
function credentialForPlaintext(
  kind: CustomMcpCredentialKind,
  location: string,
  value: string,
): CustomMcpCredential {
  if (!isAuthorizationSlot(location)) return { value, source: 'native' };
  return {
    value: value.replace(/^(?:bearer|basic)\s+/i, ''),
    ...(kind === 'bearer' && { tokenType: 'Bearer' }),
    source: 'native',
  };
}

export function prepareCustomMcpCredentialForSlot({
  slot,
  value,
  ...target
}: CustomMcpTarget & { slot: string; value: string }): PendingCustomMcpCredential {
  const kind = kindForSecret(slot, value);
  return {
    id: customMcpCredentialId(target, slot, kind),
    credential: credentialForPlaintext(kind, slot, value),
    reference: buildCustomMcpCredentialReference(target, slot),
    location: slot,
  };
}

/** Replaces an entry's secrets by references. Stores nothing. */
export function prepareCustomMcpConfigCredentials({
  config,
  ...target
}: CustomMcpTarget & { config: McpServerConfig }) {
  const credentials: PendingCustomMcpCredential[] = [];
  const withReferences = mapCredentialValues(config, (location, value) => {
    if (!shouldTreatAsSecret(location, value)) return value;
    // A query may repeat a name, and each of its values needs a record of its own.
    const earlier = credentials.filter((pending) => pending.location === location).length;
    const slot = earlier > 0 ? `${location}#${earlier + 1}` : location;
    const pending = { ...prepareCustomMcpCredentialForSlot({ ...target, slot, value }), location };
    credentials.push(pending);
    return pending.reference;
  });
  return { config: withReferences, credentials };
}
