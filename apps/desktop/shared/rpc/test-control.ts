/*
 * Types the calls by which a test driver puts a running app into a known state and reads back what
 * came of it. The methods are split by subject into several maps, which an intersection at the end
 * joins into one. Two constant lists give the kinds of scenario and of seeded session state, and
 * the union types are derived from them. A `runId` ties a scenario or an installed fixture to the
 * run that asked for it.
 */
import type { Workspace } from '@ostral/core/config/stored-config';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { UiEvent } from '../ui-event';
import type { UpdateInfo } from '../update-info';

/**
 * `as const` keeps the literal strings, so the union type below follows the list. A kind added
 * here is at once accepted by the type of `testControl.setScenario`, whether or not anything acts
 * on it.
 */
export const SCENARIO_KINDS = [
  'auth_fail_once_then_refresh',
  'refresh_fails_terminally',
  'api_outage_529',
] as const;
export type ScenarioKind = (typeof SCENARIO_KINDS)[number];

/**
 * A list and not a bare union, because types are gone at run time and a list can still be looped
 * over or checked against.
 */
export const RUNTIME_SEED_KINDS = [
  'live_stream',
  'ask_user_question',
  'browser_wait_for_user',
  'background_shell',
  'pending_inputs',
  'anchored_auth_request',
  'etl_failed',
] as const;
export type RuntimeSeedKind = (typeof RUNTIME_SEED_KINDS)[number];

/** A failure that acts once, when `consumeCount` goes from 0 to 1. */
export interface E2EScenario {
  runId: string;
  kind: ScenarioKind;
  consumeCount: number;
}

export interface InstalledFixture {
  runId: string;
  workspaceRootPath: string;
  sessionId: string;
}

/**
 * The intersection applies to each member of the union, so checking `type` still narrows
 * `properties` here.
 */
export type CapturedAnalyticsEvent = UiEvent & { timestamp: number };

/** A session as it lies on disk. It may be damaged on purpose, so its rows are written unchecked. */
export interface SessionFixture {
  sessionId: string;
  header: Record<string, unknown>;
  messages: unknown[];
  /**
   * This and the two fields below are optional independently: the type allows insertions without
   * any transcript rows.
   */
  sdkTranscriptRows?: Record<string, unknown>[];
  entryExtensionsByUuid?: Record<string, unknown>;
  ostralTranscriptInsertions?: unknown[];
}

interface TestControlSnapshot {
  enabled: boolean;
  mode: 'disabled' | 'packaged' | 'dev';
  /**
   * One slot, not a list, so at most one scenario is reported. Its `consumeCount` tells whether
   * the failure is still to come (0) or has struck (1).
   */
  activeScenario: E2EScenario | null;
  installedFixtures: InstalledFixture[];
  logFilePath: string | null;
  telemetryReadiness: object | null;
  telemetryUnavailableWarning: string | null;
  backendReachable: boolean;
}

/**
 * Shared by `testControl.seedTask` and `testControl.seedActionItem`, so a field added here reaches
 * both calls. Only the workspace and the title are required.
 */
interface SeedTask {
  params: {
    workspaceId: string;
    title: string;
    description?: string;
    rationale?: string;
    goalReady?: boolean;
    sourceSlug?: string;
    sourceLabel?: string;
    heartbeatSessionId?: string;
    status?: TodoTask['status'];
    sessionId?: string;
  };
  result: unknown;
}

/**
 * Clearing can only answer true, but expiring may answer false, so a driver has to look at
 * `expired` before it relies on the outcome.
 */
export interface TestAccountRpc {
  'testControl.seedManagedAuth': {
    params: { runId: string };
    result: { email: string; workspaces: Workspace[] };
  };
  'testControl.clearManagedAuth': { params: void; result: { cleared: true } };
  'testControl.expireManagedAuth': { params: void; result: { expired: boolean } };
}

export interface TestStateRpc {
  'testControl.installSessionFixture': {
    params: { runId: string; workspaceId: string; fixture: SessionFixture };
    result: { sessionId: string; workspaceId: string; sessionPath: string };
  };
  'testControl.setScenario': {
    params: { runId: string; kind: ScenarioKind };
    result: { runId: string; kind: ScenarioKind };
  };
  'testControl.setOpenFileDialogPaths': { params: { paths: string[] }; result: { paths: string[] } };
  'testControl.resetState': {
    /**
     * Both fields are optional, so an empty object is a valid call. The answer lists the removed
     * sessions and does not say whether the sign-in was cleared.
     */
    params: { runId?: string; clearAuth?: boolean };
    result: { removedSessions: string[] };
  };
  'testControl.appReset': { params: void; result: object };
  'testControl.getState': { params: void; result: TestControlSnapshot };
  'testControl.getAnalyticsEvents': { params: void; result: { events: CapturedAnalyticsEvent[] } };
}

export interface TestRuntimeRpc {
  'testControl.tickAutomations': {
    /**
     * The moment can be passed in as a string, so a test need not wait for it. A request leaves
     * the workspace out, whereas the answer states its absence as null.
     */
    params: { now?: string; workspaceId?: string };
    result: { tickedAt: string; workspaceId: string | null };
  };
  'testControl.seedSessionRuntime': {
    params: { sessionId: string; kind: RuntimeSeedKind };
    /**
     * Optional because one result type serves every kind. A caller that needs the id must check
     * for it, unlike with `testControl.seedTaskInputRequest`, where it is required.
     */
    result: { requestId?: string };
  };
  'testControl.seedTaskInputRequest': {
    params: { sessionId: string; taskId: string; message: string };
    result: { requestId: string };
  };
  'testControl.exerciseChromeBootstrap': {
    params: { workspaceId: string };
    result: { sessionIds: string[] };
  };
  'testControl.setHeartbeatState': {
    params: { state: 'idle' | 'running'; workspaceId?: string };
    result: { state: 'idle' | 'running' };
  };
}

export interface TestUpdateRpc {
  'testControl.setUpdateInfo': { params: UpdateInfo; result: UpdateInfo };
  'testControl.setMockIdleSignals': {
    /**
     * Each signal may be given alone: `{ agentsBusy: true }` is a complete call.
     */
    params: {
      systemIdleState?: 'active' | 'idle' | 'locked' | 'unknown';
      agentsBusy?: boolean;
      appUptimeSeconds?: number;
      ostralUnfocusedSeconds?: number;
    };
    result: { applied: string[] };
  };
  'testControl.setMockInstallHandler': { params: { enabled: boolean }; result: { enabled: boolean } };
  'testControl.getIdleInstallState': {
    params: void;
    /**
     * The schedule and the call count are separate, so a test can tell an install that was never
     * scheduled from one that is no longer scheduled because it was called.
     */
    result: { scheduled: { version: string; scheduledAt: number } | null; installCallCount: number };
  };
  'testControl.forceIdleInstallPoll': {
    params: void;
    /**
     * `decision` and `triggered` are separate, so a poll that decides for an install without
     * starting one can be told from a plain refusal.
     */
    result: { decision: boolean; triggered: boolean; inputs: object };
  };
  'testControl.scheduleIdleInstall': { params: { version: string }; result: { version: string } };
}

/** An `unknown` result is the backend's own answer, passed on unchanged. */
export interface TestSeedingRpc {
  'testControl.seedReferrals': {
    params: { invitees: { email: string; status: 'pending' | 'redeemed' }[] };
    result: unknown;
  };
  'testControl.clearCurrentReferral': { params: void; result: unknown };
  'testControl.seedTask': SeedTask;
  'testControl.seedActionItem': SeedTask;
  'testControl.attachTaskSession': { params: { taskId: string; sessionId: string }; result: unknown };
  'testControl.seedActionCard': {
    /**
     * `kind` is any string and `params` any record, so the compiler does not catch a misspelt kind
     * or a wrong parameter.
     */
    params: {
      workspaceId: string;
      sessionId: string;
      kind: string;
      params: Record<string, unknown>;
      accountSlug?: string;
    };
    /**
     * Typed, unlike the `unknown` answers around it, so the id can be used in later calls without
     * a check.
     */
    result: { id: string };
  };
  'testControl.seedReviewItem': {
    params: { workspaceId: string; title: string; body: string; sourceId?: string };
    result: unknown;
  };
  'testControl.getAltReferralCode': { params: void; result: unknown };
}

/** For the driver of an end-to-end run. Every method refuses unless the process has the test secret. */
export type TestControlRpc = TestAccountRpc & TestStateRpc & TestRuntimeRpc & TestUpdateRpc & TestSeedingRpc;
