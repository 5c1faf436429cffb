import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { sleep } from '@ostral/core/async/delay';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import {
  type ChromeHostCommand,
  type ChromeHostRequest,
  type ChromeHostResponse,
  hostResponseFileFor,
  LEASE_FILE_POLL_MS,
} from '@ostral/shared/chrome/lease-files';
import { atomicWriteFile } from '@ostral/shared/files/atomic-write';
import { sessionLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';

/** On a busy machine a screenshot takes several seconds, and asking again only starts it over. */
const HOST_REQUEST_TIMEOUT_MS: Record<ChromeHostCommand, number> = {
  focus_current_page: 2500,
  capture_current_page_screenshot: 10_000,
};

const responseSchema = z.object({
  id: z.string(),
  ok: z.boolean(),
  error: z.string().optional(),
  screenshot: z.object({ data: z.string(), mimeType: z.string(), label: z.string().optional() }).optional(),
});

/** One request to a session's proxy. Nothing when it does not answer in time; never rejects. */
export async function writeAndWaitForHostRequest(
  sessionId: string,
  requestFile: string,
  command: ChromeHostCommand,
): Promise<ChromeHostResponse | undefined> {
  const startedAt = Date.now();
  const prefix = command === 'focus_current_page' ? 'focus' : 'screenshot';
  const request: ChromeHostRequest = { id: `${prefix}-${startedAt}-${randomUUID()}`, command };
  const responseFile = hostResponseFileFor(requestFile);
  const describe = (what: string) =>
    `[chrome-mcp-broker] host request ${what} session=${sessionId} command=${command} request=${request.id} duration_ms=${Date.now() - startedAt}`;
  try {
    await rm(responseFile, { force: true });
    await atomicWriteFile(requestFile, JSON.stringify(request), { mode: 0o600 });
  } catch (error) {
    sessionLog.warn(describe('not written'), error);
    return undefined;
  }
  while (Date.now() - startedAt < HOST_REQUEST_TIMEOUT_MS[command]) {
    await sleep(LEASE_FILE_POLL_MS);
    const response = responseSchema.safeParse(
      tryParseJson(await readFile(responseFile, 'utf8').catch(() => '')),
    ).data;
    if (response?.id !== request.id) continue;
    sessionLog.info(`${describe('completed')} ok=${response.ok}`);
    return response;
  }
  sessionLog.warn(describe('timed out'));
  return undefined;
}
