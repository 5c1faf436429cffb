/*
 * Stands in for the main process in tests. `installMainProcess` installs a bridge that records
 * each request and answers it from a table, and `heldAnswer` lets a test decide when a reply
 * arrives. Install it inside a running test, since the clean-up is registered with that test.
 */
import type { PageBridge } from '@ostral/contract/bridge/page-bridge';
import { type IpcResponse, ok } from '@ostral/contract/envelope';
import { isRecord } from '@ostral/core/json/is-record';
import type { SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { onTestFinished } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { useLocation } from '../routes/navigation';
import { useAppStore } from './app/app-store';
import { useDataStore } from './data/data-state';
import { dataStore } from './data/data-store';
import { sessionStore } from './session/session-store';
import { useWorkspaceStore } from './workspace/workspace-state';

type Params = Record<string, unknown>;
type Answer = (params: Params) => IpcResponse | Promise<IpcResponse>;

/** Answers the page's requests by name ("labels.list", "session.search"), and resets the stores after the test. */
export function installMainProcess(answers: Record<string, Answer> = {}, members: Partial<PageBridge> = {}) {
  const requests: { name: string; params: Params }[] = [];
  const unsubscribed = () => () => {};
  installBridge({
    onResourceInvalidated: unsubscribed,
    onIntegrationConnectResolved: unsubscribed,
    onSessionEvent: unsubscribed,
    async ipc(request) {
      const name = request.type === 'rpc' ? request.method : `${request.resource}.${request.op}`;
      const params = isRecord(request.params) ? request.params : {};
      requests.push({ name, params });
      // Without an entry in `answers` the request still succeeds, with an empty list for names
      // such as `labels.list` and an empty object for the others.
      return answers[name]?.(params) ?? ok(name.endsWith('.list') ? [] : {});
    },
    ...members,
  });
  onTestFinished(() => {
    sessionStore.clearTransientState();
    // Comes before the resets, so that a reply still on its way for the account or the workspace
    // is dropped instead of filling the next test's store.
    dataStore.clearAuthenticatedData();
    useDataStore.setState(useDataStore.getInitialState());
    useWorkspaceStore.setState(useWorkspaceStore.getInitialState());
    useAppStore.setState(useAppStore.getInitialState());
    useLocation.setState(useLocation.getInitialState());
  });
  return {
    sent: (name: string) => requests.filter((request) => request.name === name).map(({ params }) => params),
  };
}

/** An answer that waits until the test releases it, oldest first. */
export function heldAnswer() {
  const waiting: ((response: IpcResponse) => void)[] = [];
  return {
    answer: () => new Promise<IpcResponse>((resolve) => waiting.push(resolve)),
    async release(response: IpcResponse): Promise<void> {
      // The first wait lets a request that the test has just caused reach the queue; the second
      // lets the page work through the reply. With nobody waiting, the response is dropped.
      await settle();
      waiting.shift()?.(response);
      await settle();
    },
  };
}

/** Lets every answered request run to its end. */
export function settle(): Promise<void> {
  // A timer fires after the promise callbacks already queued, including those that they queue in
  // turn.
  return new Promise((resolve) => setTimeout(resolve));
}

/**
 * `fields` replaces whole top-level values, so a test that passes `runtime` must give all of it.
 */
export function sessionRecord(id: string, fields: Partial<SessionSnapshot> = {}): SessionSnapshot {
  return {
    id,
    workspaceId: 'one',
    workspaceName: 'One',
    sessionFolderPath: `/sessions/${id}`,
    entries: [],
    pendingUserActionRequests: [],
    runtime: { sessionState: 'idle', streaming: null, pendingInputs: [], backgroundTasks: [] },
    ...fields,
  };
}
