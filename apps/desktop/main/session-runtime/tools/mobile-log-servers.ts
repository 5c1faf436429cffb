/*
 * Builds two in-process tool servers through which an agent reaches the mobile log of one
 * workspace on the backend. One lists pending entries and marks them swept, the other only reads a
 * recent window. Each tool handler fills in its defaults, builds a relative path and hands it to
 * callMobileLog, which sends the request, checks the status and parses the body. A request that
 * fails reaches the agent as an error result instead of a rejected call.
 */
import { createSdkMcpServer, tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { errorResult, jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import { jsonRequest } from '../../backend/api-client';
import { readBackendData } from '../../backend/backend-envelope';
import type { ToolServer } from '../ports';

const DEFAULT_LIMIT = 50;
const DEFAULT_WITHIN_HOURS = 24;

const LIST_DESCRIPTION = `List the entries that are pending from the mobile session in this workspace: follow-ups and context notes that the user left from mobile.

Returns { entries: [{ id, kind, entry, createdAt }] }. The default limit is 50; entries beyond it appear on a later call, once you have swept the ones you processed.`;

const SWEEP_DESCRIPTION = `Mark mobile-log entries as swept. Call this after you have handled the listed entries: turned each into a task, taken it in as context, or dismissed it.

It is idempotent: ids that are already swept count 0, without an error. Returns { swept_count }.`;

const READ_DESCRIPTION = `Read the recent entries that the user left from their phone in this workspace, within a lookback window, newest first.

This is for context only. It reads the whole window, whether or not the heartbeat has handled an entry, and it marks nothing. Returns { entries: [{ id, kind, entry, createdAt }] }.`;

interface MobileLogContext {
  workspaceId: string;
  backendFetch: BackendFetch;
}

interface MobileLogCall {
  action: 'list' | 'sweep' | 'read';
  path: string;
  init?: RequestInit;
  /** Turns the backend's data into the tool's answer. */
  answer: z.ZodType;
}

/**
 * An omitted limit passes the schema as undefined and becomes DEFAULT_LIMIT in the handlers, so
 * the default named in this text has to change along with that constant.
 */
const limitField = z.int().min(1).max(100).optional().describe('Max entries to return (1..100, default 50).');
/**
 * Only the presence of the array is checked. Its elements pass as unknown, so a change in the
 * shape of an entry is not noticed here.
 */
const entriesAnswer = z.object({ entries: z.array(z.unknown()) });
/**
 * Renames the backend's field to the one that SWEEP_DESCRIPTION promises: { sweptCount: 3 }
 * becomes { swept_count: 3 }.
 */
const sweepAnswer = z
  .object({ sweptCount: z.number() })
  .transform(({ sweptCount }) => ({ swept_count: sweptCount }));

/**
 * The path goes into the URL as it stands, so callers must pass it ready for use, query included.
 * The action serves only to word the error messages.
 */
async function callMobileLog(
  { workspaceId, backendFetch }: MobileLogContext,
  { action, path, init, answer }: MobileLogCall,
): Promise<ToolResult> {
  try {
    const response = await backendFetch(`/api/v1/workspaces/${workspaceId}/mobile-log/${path}`, init);
    // A refused request is answered before its body is read, so the agent sees just the status, as
    // in "mobile-log sweep failed: HTTP 503".
    if (!response.ok) return errorResult(`mobile-log ${action} failed: HTTP ${response.status}`);
    // Awaiting inside the try sends a failure to read the body to the catch below, just like a
    // failed connection.
    return jsonResult(await readBackendData(response, answer));
  } catch (error) {
    return errorResult(`mobile-log ${action} error: ${toErrorMessage(error)}`);
  }
}

/** For heartbeat sweeps, which handle the notes that the user left from their phone. */
export function createMobileLogMcpServer(context: MobileLogContext): ToolServer {
  return createSdkMcpServer({
    name: 'mobile_log',
    alwaysLoad: true,
    tools: [
      tool(
        'list_pending_mobile_log_entries',
        LIST_DESCRIPTION,
        { limit: limitField },
        ({ limit = DEFAULT_LIMIT }) =>
          callMobileLog(context, { action: 'list', path: `pending?limit=${limit}`, answer: entriesAnswer }),
      ),
      tool(
        'mark_mobile_log_swept',
        SWEEP_DESCRIPTION,
        {
          ids: z.array(z.string().min(1)).min(1).max(100).describe('Ids of entries to mark swept (1..100).'),
        },
        ({ ids }) =>
          callMobileLog(context, {
            action: 'sweep',
            path: 'sweep',
            init: jsonRequest('POST', { ids }),
            answer: sweepAnswer,
          }),
      ),
    ],
  });
}

/**
 * Offers no way to mark entries, so it can be given to turns that must leave the pending list as
 * it is. With both inputs omitted the path is recent?within_hours=24&limit=50, and the longest
 * window, 168 hours, is one week.
 */
export function createMobileLogReadMcpServer(context: MobileLogContext): ToolServer {
  const input = {
    within_hours: z
      .int()
      .min(1)
      .max(168)
      .optional()
      .describe('Lookback window in hours (1..168, default 24).'),
    limit: limitField,
  };
  return createSdkMcpServer({
    name: 'mobile_log_read',
    alwaysLoad: true,
    tools: [
      tool(
        'read_mobile_log',
        READ_DESCRIPTION,
        input,
        ({ within_hours = DEFAULT_WITHIN_HOURS, limit = DEFAULT_LIMIT }) =>
          callMobileLog(context, {
            action: 'read',
            path: `recent?within_hours=${within_hours}&limit=${limit}`,
            answer: entriesAnswer,
          }),
      ),
    ],
  });
}
