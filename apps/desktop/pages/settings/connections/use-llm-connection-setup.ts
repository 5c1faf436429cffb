/*
 * Holds the dialog's reducer state and sends its requests along one path: attempt announces the
 * step, awaits the outcome and dispatches a failure, and save adds what follows a successful
 * store. An API key is tested before it is stored, while OAuth is started first and completed with
 * the pasted code.
 */
import type { LlmOutcome } from '@ostral/contract/rpc/llm';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { useEffect, useReducer, useRef } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { useAppStore } from '../../stores/app/app-store';
import { expectSuccess } from './llm-outcome';
import { initialSetupState, keySetupOf, keyTestOf, setupReducer } from './setup-state';

const SUBSCRIPTION_SLUG = 'claude-max';

export type LlmConnectionSetupController = ReturnType<typeof useLlmConnectionSetup>;

/** The state and the requests of the connection dialog, for as long as it is open. */
export function useLlmConnectionSetup(connection: LlmConnection | undefined, onClose: () => void) {
  const [state, dispatch] = useReducer(setupReducer, connection, initialSetupState);
  // A ref, because the async functions below need the value as it is after an await, not the one
  // captured when they began.
  const isOpen = useRef(false);

  useEffect(() => {
    function setOpen(open: boolean): void {
      isOpen.current = open;
      useAppStore.getState().setFullscreenOverlayOpen(open);
    }
    setOpen(true);
    return () => setOpen(false);
  }, []);

  // A failed request comes back as false instead of a rejection, so callers can chain steps with a
  // plain condition.
  async function attempt(
    step: 'testing' | 'saving',
    request: Promise<LlmOutcome>,
    fallback: string,
  ): Promise<boolean> {
    dispatch({ type: step });
    try {
      await expectSuccess(request);
      return true;
    } catch (error) {
      dispatch({ type: 'failed', error: getUserErrorMessage(error) || fallback });
      return false;
    }
  }

  async function save(request: Promise<LlmOutcome>, fallback: string): Promise<void> {
    if (!(await attempt('saving', request, fallback))) return;
    // This runs even if the dialog was closed meanwhile, because the request has succeeded all the
    // same. Only onClose depends on the dialog still being open.
    useAppStore.setState({ credentialHealthIssues: [] });
    if (isOpen.current) onClose();
  }

  async function saveApiKey(): Promise<void> {
    if (!state.apiKey.trim()) return dispatch({ type: 'failed', error: 'API key is required' });
    // Both requests read the state of the render in which this was called, so what is stored is
    // what was tested.
    const works = await attempt('testing', rpc('llm.testApi', keyTestOf(state)), 'API validation failed');
    // Cancelling during the test stores nothing.
    if (works && isOpen.current) await save(rpc('llm.setup', keySetupOf(state)), 'Failed to save connection');
  }

  async function startOAuth(): Promise<void> {
    if (await attempt('testing', rpc('llm.startOAuth'), 'Failed to start OAuth flow'))
      dispatch({ type: 'oauth-waiting-for-code' });
  }

  return {
    state,
    dispatch,
    isBusy: state.status !== 'idle',
    close: onClose,
    saveApiKey,
    startOAuth,
    // Editing keeps the slug of the connection at hand; a new sign-in is stored under
    // "claude-max".
    submitOAuthCode: (code: string) =>
      save(
        rpc('llm.exchangeOAuthCode', { code, slug: state.editing?.slug ?? SUBSCRIPTION_SLUG }),
        'Failed to authenticate',
      ),
    setUpManaged: (slug: string) => save(rpc('llm.setup', { slug }), 'Failed to create managed connection'),
  };
}
