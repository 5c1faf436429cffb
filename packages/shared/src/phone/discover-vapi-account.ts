/*
 * Lists what a Vapi account offers to choose from, as ids with readable labels. The key is checked
 * first, then both lists are fetched at once and each is reduced to entries that have an id. A
 * failure of either list becomes the whole result.
 */
import type { VapiResult } from '@ostral/core/phone/call-request';
import type { VapiDiscovery } from '@ostral/core/phone/vapi-discovery';
import { z } from 'zod';
import { requestVapi, type VapiAccess, vapiFailure } from './vapi-client';

/**
 * A field of the wrong type, such as a number or null, reads as absent and does not spoil the
 * list.
 */
const text = z.string().trim().optional().catch(undefined);
const listSchema = z
  .array(z.object({ id: text, name: text, number: text, status: text }))
  .transform((entries) => entries.flatMap(({ id, ...entry }) => (id ? [{ id, ...entry }] : [])));

/** The account's phone numbers and assistants. Never rejects. */
export async function discoverVapiAccount(access: VapiAccess): Promise<VapiResult<VapiDiscovery>> {
  const apiKey = access.apiKey.trim();
  if (!apiKey) return vapiFailure('missing_key', 'Enter a Vapi API key first.');
  const list = (what: string) =>
    requestVapi(
      { ...access, apiKey },
      { operation: 'discover', path: `/${what}?limit=100`, reply: listSchema },
    );
  // If both fail, the failure of the phone numbers is the one reported.
  const [numbers, assistants] = await Promise.all([list('phone-number'), list('assistant')]);
  if (!numbers.ok) return numbers;
  if (!assistants.ok) return assistants;

  return {
    ok: true,
    data: {
      phoneNumbers: numbers.data.map(({ id, name, number, status }) => {
        // "Desk" with "+1555" gives "Desk (+1555)". With only one of them, that one is the label,
        // and with neither, the first 8 characters of the id are.
        const label =
          name && number ? `${name} (${number})` : name || number || `Phone number ${id.slice(0, 8)}`;
        const detail = [number, status].filter(Boolean).join(' · ');
        return { id, label, ...(detail && { detail }) };
      }),
      assistants: assistants.data.map(({ id, name }) => ({
        id,
        label: name || `Assistant ${id.slice(0, 8)}`,
      })),
    },
  };
}
