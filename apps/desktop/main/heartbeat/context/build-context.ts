/*
 * Builds the prompt text for one heartbeat run of a workspace. It gathers the chat digest, the
 * memory file's path and the number of pending mobile logs, then renders them into the template
 * together with the connected apps and the time of the last run. If the result exceeds the context
 * limit, it drops chats and renders again until it fits or no chat is left.
 */
import { fitsContextLimit, OSTRAL_CONTEXT_BLOCK_LIMITS } from '@ostral/core/agent/context-block';
import { renderHeartbeatPromptTemplate } from '@ostral/core/heartbeat/prompt-template';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { getHeartbeatMemoryPath } from '@ostral/shared/config/config-dir';
import { getContactsFilePath } from '@ostral/shared/prompts/contacts-file';
import { z } from 'zod';
import { createApiClient } from '../../backend/api-client';
import { buildSlackWorkspacesBlock, hasConnectedSlackApp } from './connected-apps';
import { ensureHeartbeatMemoryFile } from './memory-file';
import { buildSessionDigest, type DigestInput } from './session-digest';
import { formatLastRun } from './time-ago';

interface ContextInput extends DigestInput {
  promptTemplate: string;
  connectedApps: readonly string[];
  backendFetch: BackendFetch;
  lastRunAt: number | undefined;
}

/** Any failure counts as none. */
async function fetchMobileLogPendingCount(backendFetch: BackendFetch, workspaceId: string): Promise<number> {
  const reply = await createApiClient(backendFetch)
    .get('/api/v1/workspaces/{workspaceId}/mobile-log/pending/count', z.object({ count: z.number() }), {
      params: { workspaceId },
    })
    .catch(() => null);
  // A rejected request has become null by now, and a reply that is not ok ends here too, so
  // neither stops the run.
  return reply?.ok ? reply.data.count : 0;
}

/** Fills a workspace's prompt with what the agent needs to know at this moment. */
export async function buildHeartbeatContext(
  input: ContextInput,
): Promise<{ context: string; sessionCount: number }> {
  const { workspace, connectedApps } = input;
  const digest = await buildSessionDigest(input);
  const memoryPath = getHeartbeatMemoryPath(workspace.id);
  // The prompt names this path, so the file has to exist before the agent is told of it.
  ensureHeartbeatMemoryFile(memoryPath);
  const pendingCount = await fetchMobileLogPendingCount(input.backendFetch, workspace.id);

  // Reads `digest` anew on each call, which is why removing an entry and calling it again gives a
  // shorter text. The other values are fetched once and stay the same.
  const render = () =>
    renderHeartbeatPromptTemplate(input.promptTemplate, {
      workspaceId: workspace.id,
      memoryPath,
      contactsPath: getContactsFilePath(),
      sessionTranscripts: digest.join('\n\n'),
      connectedApps: connectedApps.join('\n'),
      slackDiscoveryRules: hasConnectedSlackApp(connectedApps) ? 'present' : '',
      slackWorkspacesBlock: buildSlackWorkspacesBlock(connectedApps),
      mobileLogPendingCount: pendingCount > 0 ? String(pendingCount) : '',
      lastRun: formatLastRun(input.lastRunAt),
    });
  let context = render();
  // A text that is too long is cut at its end, where the instructions are. The oldest chats go instead.
  while (digest.length > 0 && !fitsContextLimit(context, OSTRAL_CONTEXT_BLOCK_LIMITS.heartbeat)) {
    // The digest is sorted newest first, so the last entry is the oldest chat.
    digest.pop();
    context = render();
  }
  // Counts the chats that are still in the text, not those first collected: five entries with two
  // dropped give 3.
  return { context, sessionCount: digest.length };
}
