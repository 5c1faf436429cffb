import { isRecord } from '@ostral/core/json/is-record';
import type { VapiDiscovery } from '@ostral/core/phone/vapi-discovery';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';

const VAPI_API_URL = 'https://api.vapi.ai';
const VAPI_DISCOVERY_TIMEOUT_SECONDS = 15;
const MAX_DETAIL_LENGTH = 300;

export interface VapiDiscoveryFailure {
  ok: false;
  code: 'missing_key' | 'unauthorized' | 'timeout' | 'upstream' | 'network';
  message: string;
}

const text = z.string().trim().optional().catch(undefined);
const listSchema = z.array(z.object({ id: text, name: text, number: text, status: text }));

function failure(code: VapiDiscoveryFailure['code'], message: string): VapiDiscoveryFailure {
  return { ok: false, code, message };
}

async function describeRefusal(response: Response): Promise<VapiDiscoveryFailure> {
  if (response.status === 401 || response.status === 403)
    return failure('unauthorized', 'Vapi rejected that API key. Check the key and try again.');
  const body: unknown = await response.json().catch(() => undefined);
  const detail =
    (isRecord(body) && (trimmedText(body.message) ?? trimmedText(body.error))) || response.statusText;
  return failure('upstream', `Vapi returned ${response.status}: ${detail.slice(0, MAX_DETAIL_LENGTH)}`);
}

async function readList(response: Response) {
  return listSchema
    .parse(await response.json())
    .flatMap(({ id, ...entry }) => (id ? [{ id, ...entry }] : []));
}

/** The account's phone numbers and assistants. Never rejects. */
export async function discoverVapiAccount({
  apiKey,
  apiUrl = VAPI_API_URL,
}: {
  apiKey: string;
  apiUrl?: string;
}): Promise<{ ok: true; data: VapiDiscovery } | VapiDiscoveryFailure> {
  const key = apiKey.trim();
  if (!key) return failure('missing_key', 'Enter a Vapi API key first.');
  const signal = AbortSignal.timeout(VAPI_DISCOVERY_TIMEOUT_SECONDS * 1000);
  const list = (path: string) =>
    fetch(`${apiUrl}/${path}?limit=100`, { headers: { Authorization: `Bearer ${key}` }, signal });
  try {
    const [numbersAnswer, assistantsAnswer] = await Promise.all([list('phone-number'), list('assistant')]);
    const refusal = [numbersAnswer, assistantsAnswer].find(({ ok }) => !ok);
    if (refusal) return await describeRefusal(refusal);
    const phoneNumbers = (await readList(numbersAnswer)).map(({ id, name, number, status }) => {
      const label =
        name && number ? `${name} (${number})` : name || number || `Phone number ${id.slice(0, 8)}`;
      const detail = [number, status].filter(Boolean).join(' · ');
      return { id, label, ...(detail && { detail }) };
    });
    const assistants = (await readList(assistantsAnswer)).map(({ id, name }) => ({
      id,
      label: name || `Assistant ${id.slice(0, 8)}`,
    }));
    return { ok: true, data: { phoneNumbers, assistants } };
  } catch (error) {
    if (signal.aborted)
      return failure('timeout', `Vapi discover request timed out after ${VAPI_DISCOVERY_TIMEOUT_SECONDS}s.`);
    // The error for a key that cannot be a header quotes the key.
    const detail = (error instanceof Error ? error.message : String(error)).replaceAll(key, '[key]');
    return failure('network', `Could not reach Vapi: ${detail}`);
  }
}
