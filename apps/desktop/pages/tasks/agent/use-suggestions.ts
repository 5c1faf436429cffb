import type { BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import type { TodoTask } from '@ostral/core/tasks/task';
import { useEffect, useMemo, useState } from 'react';
import { create } from 'zustand';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';
import { useLatest } from '../../ui/use-latest';
import { useNow } from '../../ui/use-now';
import { startOfDay } from '../model/task-dates';
import { namedTaskIds, requestSuggestions, tasksSignature } from './suggestion-request';

/** Suggestions cost a model call, so the tasks have to hold still this long first. */
const SETTLE_MS = 1500;

export interface AgentScope {
  workspaceId: string;
  /** "home", "today", or "project:" and the project's id. */
  key: string;
  /** The open ones. Of a suggestion no list shows what a plan would do to it. */
  tasks: readonly TodoTask[];
}

interface Answer {
  suggestions: BulkSuggestion[];
  /** The day on which the suggestions were made, and the signature of the tasks. */
  lastSig: string;
}

type Entry = Answer & { pending?: { signature: string } };

const NO_ANSWER: Answer = { suggestions: [], lastSig: '' };

/** By workspace and scope. A scope that has not been asked about in this page falls back on page storage. */
const useEntries = create<Record<string, Entry | undefined>>(() => ({}));

const readStored = (workspaceId: string) =>
  readStoredValue<Record<string, Partial<Answer> | undefined>>(
    storageKeys.agentSuggestionsCache,
    {},
    workspaceId,
  );

function storedAnswer(workspaceId: string, key: string): Answer | undefined {
  const { suggestions, lastSig = '' } = readStored(workspaceId)[key] ?? {};
  return Array.isArray(suggestions) ? { suggestions, lastSig } : undefined;
}

/** A failure is silent: the earlier suggestions stay. */
async function refresh({ workspaceId, key, tasks }: AgentScope, signature: string): Promise<void> {
  const id = `${workspaceId}/${key}`;
  const before: Entry = useEntries.getState()[id] ?? storedAnswer(workspaceId, key) ?? NO_ANSWER;
  if ((before.pending?.signature ?? before.lastSig) === signature) return;
  const pending = { signature };
  useEntries.setState({ [id]: { ...before, pending } });
  const answer = await requestSuggestions(workspaceId, tasks);
  if (useEntries.getState()[id]?.pending !== pending) return;
  const { suggestions, lastSig } = answer.ok ? { ...answer.data, lastSig: signature } : before;
  useEntries.setState({ [id]: { suggestions, lastSig } });
  const kept = suggestions.length > 0 ? { suggestions, lastSig } : undefined;
  writeStoredValue(
    storageKeys.agentSuggestionsCache,
    { ...readStored(workspaceId), [key]: kept },
    workspaceId,
  );
}

/** The agent's ready-made plans for the tasks in view, without those that name a task that has left it. */
export function useSuggestions(
  scope: AgentScope,
  { isEnabled, isMenuOpen }: { isEnabled: boolean; isMenuOpen: boolean },
) {
  const { workspaceId, key, tasks } = scope;
  // A plan for "tomorrow" would move a task into the past on the day after.
  const today = `${startOfDay(useNow())}:`;
  const signature = useMemo(() => today + tasksSignature(tasks), [today, tasks]);
  const stored = useMemo(() => storedAnswer(workspaceId, key), [workspaceId, key]);
  const entry: Entry = useEntries((entries) => entries[`${workspaceId}/${key}`]) ?? stored ?? NO_ANSWER;
  const isOfToday = entry.lastSig.startsWith(today);
  const { suggestions } = isOfToday ? entry : NO_ANSWER;
  const latest = useLatest({ scope, isFirstAsk: !isOfToday && !entry.pending });

  useEffect(() => {
    const { scope, isFirstAsk } = latest.current;
    // With no task in view there is nothing to tidy, and nobody has asked.
    if (!isEnabled || scope.key !== key || (scope.tasks.length === 0 && !isMenuOpen)) return;
    if (isMenuOpen || isFirstAsk) return void refresh(scope, signature);
    const timer = setTimeout(() => refresh(scope, signature), SETTLE_MS);
    return () => clearTimeout(timer);
  }, [isEnabled, isMenuOpen, key, signature, latest]);

  const inView = useMemo(() => new Set(tasks.map(({ id }) => id)), [tasks]);
  const isCurrent = (suggestion: BulkSuggestion) => namedTaskIds(suggestion).every((id) => inView.has(id));
  // While the menu is open its list holds still under the pointer, unless it is empty or no longer true.
  const [shown, setShown] = useState(suggestions);
  const holdsStill = isMenuOpen && shown.length > 0 && shown.every(isCurrent);
  if (!holdsStill && shown !== suggestions) setShown(suggestions);

  return { suggestions: shown.filter(isCurrent), isLoading: entry.pending !== undefined };
}
