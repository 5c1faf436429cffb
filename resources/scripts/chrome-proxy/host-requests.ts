import { readFile } from 'node:fs/promises';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import {
  type ChromeHostResponse,
  type ChromeScreenshot,
  hostResponseFileFor,
  LEASE_FILE_POLL_MS,
} from '@ostral/shared/chrome/lease-files';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { type Message, recordOf } from './json-rpc';
import { log } from './log';

export type HostOutcome = Omit<ChromeHostResponse, 'id'>;

function contentOf({ result }: Message): Message[] {
  const { content } = recordOf(result);
  return Array.isArray(content) ? content.map(recordOf) : [];
}

/** Why a call failed, whether the server refused it or the tool did. */
export function failureOf(answer: Message): string | undefined {
  if (answer.error) return String(recordOf(answer.error).message ?? 'Chrome refused the request.');
  if (recordOf(answer.result).isError !== true) return undefined;
  return String(contentOf(answer).find(({ type }) => type === 'text')?.text ?? 'Chrome could not do that.');
}

export function extractScreenshot(answer: Message): ChromeScreenshot | undefined {
  for (const block of contentOf(answer).filter(({ type }) => type === 'image')) {
    const source = recordOf(block.source);
    const { data, mimeType } =
      source.type === 'base64' ? { data: source.data, mimeType: source.media_type } : block;
    if (typeof data === 'string' && typeof mimeType === 'string') return { data, mimeType };
  }
  return undefined;
}

/** Answers each request that the broker writes, once. The poll does not keep the process alive. */
export function watchHostRequests(
  requestFile: string,
  handle: (id: string, command: unknown) => Promise<HostOutcome>,
): void {
  let lastId: string | undefined;

  async function poll(): Promise<void> {
    const { id, command } = parseJsonObject(await readFile(requestFile, 'utf8').catch(() => '{}')) ?? {};
    if (typeof id !== 'string' || id === lastId) return;
    lastId = id;
    const outcome = await handle(id, command);
    // The broker has given up on an overtaken request, and its answer must not replace the newer one's.
    if (id !== lastId) return;
    atomicWriteFileSync(hostResponseFileFor(requestFile), JSON.stringify({ id, ...outcome }), {
      mode: 0o600,
    });
  }

  setInterval(
    () => poll().catch((error: unknown) => log(`Failed to write focus response: ${toErrorMessage(error)}`)),
    LEASE_FILE_POLL_MS,
  ).unref();
}
