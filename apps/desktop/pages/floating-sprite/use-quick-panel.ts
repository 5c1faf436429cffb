/*
 * Loads task suggestions and the app's sessions when the panel opens, and passes what the user
 * picks on to the main window. Starting a task, opening a session and connecting an integration
 * all go through `handOver`, which closes the panel on success and otherwise puts the reason in
 * the shared error state. That error clears itself after a few seconds.
 */
import type {
  AppSessionSummary,
  FloatingSpriteSuggestion,
  FloatingSpriteSuggestionsResult,
  QuickTaskResult,
} from '@ostral/contract/floating-sprite';
import { useEffect, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { ipcClient } from '../bridge-client/ipc-client';
import { closePanel, setDraft } from './sprite-store';

const ERROR_DISPLAY_MS = 3500;

/** What one opening of the panel shows and does. All of it, late answers too, goes when the panel closes. */
export function useQuickPanel(shouldFetch: boolean) {
  const [answer, setAnswer] = useState<FloatingSpriteSuggestionsResult>();
  // True from the first render when a fetch will follow, so the panel never passes through a
  // moment that looks like an empty answer.
  const [isLoading, setIsLoading] = useState(shouldFetch);
  const [sessions, setSessions] = useState<AppSessionSummary[]>([]);
  const [isStarting, setIsStarting] = useState(false);
  const [error, setError] = useState<string>();

  useEffect(() => {
    if (!shouldFetch) return;
    // Both are extras beside the composer: when they fail, the panel just shows less.
    ipcClient
      .suggestFloatingSpriteTasks()
      .then(setAnswer, () => {})
      .finally(() => setIsLoading(false));
    // Neither request waits for the other, and the loading flag follows the suggestions alone.
    ipcClient.listFloatingSpriteSessionsForApp().then(
      (listed) => setSessions(listed.sessions),
      () => {},
    );
  }, [shouldFetch]);

  useEffect(() => {
    if (!error) return;
    // A different error text cancels the old timer, so each new message gets its full 3500 ms.
    const timer = setTimeout(() => setError(undefined), ERROR_DISPLAY_MS);
    return () => clearTimeout(timer);
  }, [error]);

  /** Closes the panel once the main window has taken over; otherwise says why it has not. */
  async function handOver(request: Promise<QuickTaskResult>, fallback: string): Promise<boolean> {
    // A rejected request becomes a failed result, so both kinds of failure take the same branch
    // below. The `||` makes an empty message give way to the fallback as well.
    const result = await request.catch(
      (failure: unknown): QuickTaskResult => ({
        success: false,
        error: getUserErrorMessage(failure) || fallback,
      }),
    );
    if (result.success) closePanel();
    else setError(result.error);
    return result.success;
  }

  async function startTask(prompt: string): Promise<void> {
    setIsStarting(true);
    setError(undefined);
    const request = ipcClient.startFloatingSpriteTask({ prompt, attachScreenshot: true });
    // The draft goes only after a successful start, so a failed one leaves the typed text in place
    // for another try.
    if (await handOver(request, 'Could not start the task')) setDraft('');
    setIsStarting(false);
  }

  return {
    suggestions: answer?.suggestions ?? [],
    appName: answer?.activeApp?.ownerName,
    isLoading,
    sessions,
    isStarting,
    error,
    showError: setError,
    startTask,
    // A task card takes the same path as a typed prompt, so it too sets `isStarting` and clears
    // the draft on success. An integration card does neither.
    chooseSuggestion: (card: FloatingSpriteSuggestion) =>
      card.kind === 'task'
        ? startTask(card.prompt)
        : handOver(
            ipcClient.connectFloatingSpriteIntegration({ slug: card.integrationSlug }),
            'Could not open the integrations page',
          ),
    openSession: (sessionId: string) =>
      handOver(ipcClient.openFloatingSpriteSession({ sessionId }), 'Could not open the session'),
  };
}
