/*
 * Plays armed failures just before a turn is sent, through the same observer that takes the
 * agent's events. Each scenario is consumed when asked for, and without one the function changes
 * nothing. An authentication failure is only reported and the code goes on to look for an outage,
 * which also fails the turn through its lifecycle.
 */
import { RETRY_ACTION } from '@ostral/core/agent/error-definitions';
import type { TypedError } from '@ostral/core/agent/typed-error';
import type { SessionContext } from '../session-context';
import type { SessionTurnLifecycleController } from './turn-lifecycle';
import type { RuntimeTurnEventObserver } from './turn-observer';

/** Plays the failure that an end-to-end run has armed. An outage settles the turn, which must then not be sent. */
export async function dispatchSessionRuntimeTestInjections(
  { services: { testScenarios }, log }: SessionContext,
  observer: RuntimeTurnEventObserver,
  lifecycle: SessionTurnLifecycleController,
): Promise<void> {
  const authFailure = testScenarios.consumeAuthFailureScenario();
  if (authFailure) {
    log.warn(`[E2E] Injecting auth failure before chat dispatch for run ${authFailure.runId}`);
    await observer.dispatchSerializedRuntimeEvent({
      type: 'typed_error',
      error: {
        code: 'invalid_api_key',
        title: 'Authentication Failed',
        message: 'Injected E2E auth failure before chat dispatch',
        actions: [],
      },
    });
  }
  const outage = testScenarios.consumeApiOutageScenario();
  if (!outage) return;
  log.warn(`[E2E] Injecting API outage (529) before chat dispatch for run ${outage.runId}`);
  const error: TypedError = {
    code: 'provider_error',
    title: 'API Overloaded',
    message: 'Injected E2E API outage (529)',
    actions: [RETRY_ACTION],
  };
  // Set before the event goes out and the turn fails, so that both steps find the error recorded.
  observer.findings.latestTerminalError = error;
  await observer.dispatchSerializedRuntimeEvent({ type: 'typed_error', error });
  // Comes after the awaited event, so the error is reported before the turn settles.
  await lifecycle.failAsInjected('api_outage_529', 'Injected E2E API outage');
}
