/*
 * Holds a turn while the user decides on something, and turns the outcome into a result for the
 * engine. Permissions and questions take the same path: build a request, register a wait, pause
 * the watchdog, tell the host, then resume when the matching respond method delivers the answer by
 * request id. Browser steps have no request id and instead race the host's own promise against an
 * abort. Cancelling ends all three kinds, and such an ending does not resume the watchdog.
 */
import type { PermissionResult } from '@anthropic-ai/claude-agent-sdk';
import type { PermissionRequest, PermissionResponse } from '@ostral/core/agent/permission-request';
import type { UserInputRequest, UserInputResponse } from '@ostral/core/agent/user-input-request';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { answerAskTool, buildUserInputRequestFromAskTool } from './ask-user-question';
import { PendingAnswers } from './pending-answers';
import { buildPermissionDeniedMessageForAgent, buildPermissionRequest } from './permission-prompt';

const ASK_IN_CHAT = 'Ask the user directly in chat instead.';
const BROWSER_WAIT_INTERRUPTED = 'browser_wait_for_user was interrupted before the user confirmed.';

type ToolInput = Record<string, unknown>;

interface UserRequestsDeps {
  /** Read at each request: the host installs its callbacks after construction. */
  host: {
    /** Of the running turn. */
    isUnattended?: boolean;
    onPermissionRequest?: (request: PermissionRequest) => void;
    onUserInputRequest?: (request: UserInputRequest) => void;
    onRequestWithdrawn?: (requestId: string) => void;
    onDebug?: (message: string) => void;
  };
  pauseWatchdog: () => void;
  resumeWatchdog: () => void;
}

const deny = (message: string): PermissionResult => ({ behavior: 'deny', message });

/** Everything for which a turn waits on the user: permissions, questions and steps in the browser. */
export class UserRequests {
  private readonly permissions: PendingAnswers<PermissionResponse>;
  private readonly questions: PendingAnswers<UserInputResponse>;
  /**
   * One controller for each running browser wait, so that `cancelAll` can abort waits whose call
   * signal it does not hold.
   */
  private readonly browserWaits = new Set<AbortController>();

  constructor(private readonly deps: UserRequestsDeps) {
    // Looks the callback up at the moment of withdrawal, because the host may not have installed
    // it when this constructor runs.
    const onWithdrawn = (requestId: string) => deps.host.onRequestWithdrawn?.(requestId);
    this.permissions = new PendingAnswers(onWithdrawn);
    this.questions = new PendingAnswers(onWithdrawn);
  }

  isWaitingForUserInput(): boolean {
    return this.permissions.size > 0 || this.questions.size > 0 || this.browserWaits.size > 0;
  }

  async requestPermission(
    sessionId: string,
    toolName: string,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<PermissionResult> {
    // Taken once, so the callback that was checked is the one called. An unattended turn is
    // refused even when a callback is installed.
    const { isUnattended, onPermissionRequest } = this.deps.host;
    if (isUnattended || !onPermissionRequest)
      return deny(buildPermissionDeniedMessageForAgent(toolName, input));

    const request = buildPermissionRequest(sessionId, toolName, input);
    try {
      // The wait is registered before this callback runs, so a host that answers from inside
      // `onPermissionRequest` is still heard. With a signal that is already aborted the callback
      // does not run: no pause, no dialog.
      const response = await this.permissions.wait(request.requestId, signal, () => {
        this.deps.pauseWatchdog();
        onPermissionRequest(request);
      });
      // No response means an abort or `cancelAll`. It returns ahead of the resume, so the watchdog
      // stays paused for a turn that is being stopped.
      if (!response) return deny('Permission request was cancelled before the user responded.');
      this.deps.resumeWatchdog();
      return response.decision === 'allow'
        ? { behavior: 'allow', updatedInput: input }
        : deny(response.reason ?? 'User denied permission.');
    } catch (error) {
      // Reached when the host's callback throws, after the watchdog was paused. The engine gets a
      // denial it can pass on instead of a rejected callback.
      this.deps.resumeWatchdog();
      return deny(`Permission UI failed: ${toErrorMessage(error)}`);
    }
  }

  respondToPermissionRequest(response: PermissionResponse): boolean {
    // False for an unknown id and for a second answer to the same request, since the first one
    // removes the entry.
    const delivered = this.permissions.settle(response.requestId, response);
    if (!delivered) this.deps.host.onDebug?.(`No pending permission request found for ${response.requestId}`);
    return delivered;
  }

  /** This waits in the permission callback, not in a hook: the engine abandons a hook after ten minutes. */
  async askQuestions(
    threadId: string,
    toolUseId: string,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<PermissionResult> {
    // Checked before the handler, so input without a usable question is reported as invalid even
    // where no UI is registered.
    const request = buildUserInputRequestFromAskTool(threadId, toolUseId, input);
    if (!request) return deny(`AskUserQuestion input was invalid. ${ASK_IN_CHAT}`);
    const { onUserInputRequest } = this.deps.host;
    if (!onUserInputRequest)
      return deny(`AskUserQuestion is unavailable because no UI handler is registered. ${ASK_IN_CHAT}`);

    try {
      const response = await this.questions.wait(request.requestId, signal, () => {
        this.deps.pauseWatchdog();
        onUserInputRequest(request);
      });
      if (!response)
        return deny(`AskUserQuestion was interrupted before user input was collected. ${ASK_IN_CHAT}`);
      this.deps.resumeWatchdog();
      // Allowing the call is how the answers reach the tool: they travel in its updated input,
      // keyed by question text.
      return { behavior: 'allow', updatedInput: answerAskTool(input, request, response) };
    } catch (error) {
      this.deps.resumeWatchdog();
      return deny(
        `Failed to collect user input: ${error instanceof Error ? error.message : 'Unknown error'}`,
      );
    }
  }

  respondToUserInput(requestId: string, response: UserInputResponse): boolean {
    const delivered = this.questions.settle(requestId, response);
    if (!delivered) this.deps.host.onDebug?.(`No pending request_user_input found for ${requestId}`);
    return delivered;
  }

  /** Runs the host's wait until it ends, the call is cut short or the agent is stopped. */
  async handleBrowserWaitForUser(
    wait: (signal: AbortSignal) => Promise<void>,
    callSignal: AbortSignal,
  ): Promise<void> {
    const controller = new AbortController();
    // Aborts when either source does: the controller through `cancelAll`, or the signal of the
    // call itself.
    const signal = AbortSignal.any([controller.signal, callSignal]);
    // An abort listener does not fire for a signal that has already aborted, so without this check
    // the race could wait forever.
    if (signal.aborted) throw new Error(BROWSER_WAIT_INTERRUPTED);

    // Raced against the host's promise because `wait` may ignore its signal. It only ever rejects,
    // and stays pending when the wait ends normally.
    const interruption = Promise.withResolvers<never>();
    const interrupt = () => interruption.reject(new Error(BROWSER_WAIT_INTERRUPTED));
    signal.addEventListener('abort', interrupt, { once: true });
    this.browserWaits.add(controller);
    this.deps.pauseWatchdog();
    try {
      await Promise.race([wait(signal), interruption.promise]);
    } finally {
      signal.removeEventListener('abort', interrupt);
      this.browserWaits.delete(controller);
      // Tells an interruption from an ordinary end. A wait that finishes or fails by itself
      // resumes the watchdog; an aborted one leaves it paused.
      if (!signal.aborted) this.deps.resumeWatchdog();
    }
  }

  /** Every waiting callback resumes at once with its refusal. */
  cancelAll(): void {
    this.questions.cancelAll();
    // The abort rejects each race, but the `finally` blocks run later as microtasks. Clearing the
    // set makes `isWaitingForUserInput` false at once, and their own deletes then find nothing.
    for (const controller of this.browserWaits) controller.abort();
    this.browserWaits.clear();
    this.permissions.cancelAll();
  }
}
