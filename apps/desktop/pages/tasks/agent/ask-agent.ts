import type { BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import { sessionStore } from '../../stores/session/session-store';
import { appToast } from '../../ui/app-toast';
import { getStaging, taskStaging } from '../staging/task-staging-store';
import { requestSuggestions } from './suggestion-request';
import type { AgentScope } from './use-suggestions';

const LOAD_FAILURE = "Couldn't load suggestions";

/** What is typed for the agent is a draft like a chat's. It stays until its plan has come. */
export const requestDraftId = (workspaceId: string) => `ask-agent:${workspaceId}`;

/** `query` is the typed request that the suggestion answers, if any. */
export function stageSuggestion(
  workspaceId: string,
  { title, detail, ops }: BulkSuggestion,
  query?: string,
): void {
  const suggestion = { title: query ?? title, subtitle: detail, isMultiOp: ops.length > 1 };
  taskStaging.addOps(workspaceId, suggestion, ops);
}

/** Stages the agent's plan for a typed request: added to the cards on screen, or else behind a "thinking" pill. */
export async function askAgent({ workspaceId, tasks }: AgentScope, query: string): Promise<void> {
  const isAddition = getStaging(workspaceId)?.status === 'ready';
  if (!isAddition) taskStaging.startThinking(workspaceId, query);
  const asked = getStaging(workspaceId);
  const answer = await requestSuggestions(workspaceId, tasks, query);
  // The user has cancelled, or picked something else, in the meantime. One who looks elsewhere finds the plan later.
  if (isAddition ? !getStaging(workspaceId) : getStaging(workspaceId) !== asked) return;

  const [plan] = answer.ok ? answer.data.suggestions : [];
  const failure = answer.ok ? undefined : answer.error.message || LOAD_FAILURE;
  if (plan?.ops.length) {
    stageSuggestion(workspaceId, plan, query);
    sessionStore.setInput(requestDraftId(workspaceId), '');
  } else if (isAddition) appToast.error(failure ?? 'No matches for that ask');
  else taskStaging.setThinkingError(workspaceId, failure ?? 'No matches — try a different ask.');
}
