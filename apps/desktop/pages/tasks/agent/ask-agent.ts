import type { BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import { Sparkles } from 'lucide-react';
import { sessionStore } from '../../stores/session/session-store';
import { appToast } from '../../ui/app-toast';
import { getStaging, taskStaging } from '../staging/task-staging-store';
import { planIcon } from './op-wording';
import { requestSuggestions } from './suggestion-request';
import type { AgentScope } from './use-suggestions';

const LOAD_FAILURE = "Couldn't load suggestions";

/** What is typed for the agent is a draft like a chat's. It stays until its plan has come. */
export const requestDraftId = (workspaceId: string) => `ask-agent:${workspaceId}`;

/** `query` is the typed request that the suggestion answers, if any. */
export function stageSuggestion({ title, detail, ops }: BulkSuggestion, query?: string): void {
  if (getStaging()?.status === 'ready') taskStaging.appendOps(ops);
  else
    taskStaging.startFromPlan(
      {
        title: query ?? title,
        subtitle: detail,
        Icon: query ? Sparkles : planIcon(ops),
        isMultiOp: ops.length > 1,
      },
      ops,
    );
}

/** Stages the agent's plan for a typed request: added to the cards on screen, or else behind a "thinking" pill. */
export async function askAgent({ workspaceId, tasks }: AgentScope, query: string): Promise<void> {
  const isAddition = getStaging()?.status === 'ready';
  if (!isAddition)
    taskStaging.startThinking({ title: query, subtitle: '', Icon: Sparkles, isMultiOp: false });
  const asked = getStaging();
  const answer = await requestSuggestions(workspaceId, tasks, query);
  // The user has cancelled, or picked something else, in the meantime.
  if (isAddition ? !getStaging() : getStaging() !== asked) return;

  const [plan] = answer.ok ? answer.data.suggestions : [];
  const failure = answer.ok ? undefined : answer.error.message || LOAD_FAILURE;
  if (plan?.ops.length) {
    stageSuggestion(plan, query);
    sessionStore.setInput(requestDraftId(workspaceId), '');
  } else if (isAddition) appToast.error(failure ?? 'No matches for that ask');
  else taskStaging.setThinkingError(failure ?? 'No matches — try a different ask.');
}
