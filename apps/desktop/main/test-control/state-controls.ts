/*
 * Arranges the app's state for a test run and clears it afterwards. Scenario, dialog paths and
 * installed fixtures are kept on the shared `testControl` object, where they last between calls.
 * Installing a fixture registers it there, which is how a later reset knows the folders to remove.
 * Whenever session files change, the session manager is reloaded before 'sessions' is invalidated,
 * so that whoever reacts asks a manager that is up to date.
 */
import { unlink } from 'node:fs/promises';
import { ok } from '@ostral/contract/envelope';
import { SCENARIO_KINDS, type TestStateRpc } from '@ostral/contract/rpc/test-control';
import { getConfigFilePath } from '@ostral/shared/config/config-dir';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { getLogFilePath } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { checkBackendHealth } from '../backend/backend-health';
import type { Handlers } from '../ipc/handlers';
import { buildTelemetryReadiness, getTelemetryUnavailableWarning } from '../telemetry/readiness';
import { getTelemetryRuntimeConfig } from '../telemetry/telemetry';
import { fixtureSchema, removeSessionFixture, writeSessionFixture } from './session-fixture';
import type { TestControlDeps } from './test-control-deps';

const text = z.string().min(1);
const installParams = z.object({ runId: text, workspaceId: text, fixture: fixtureSchema });
const scenarioParams = z.object({ runId: text, kind: z.enum(SCENARIO_KINDS) });
const dialogParams = z.object({ paths: z.array(text).min(1) });
/**
 * With `{}` a reset takes the fixtures of every run and also logs out, as `clearAuth` falls back
 * to true.
 */
const resetParams = z.object({ runId: text.optional(), clearAuth: z.boolean().default(true) });

export function createStateControls(deps: TestControlDeps): Handlers<TestStateRpc> {
  const { testControl, authProvider, backend, sessionManager } = deps;

  async function reloadSessions(): Promise<void> {
    await sessionManager.reloadSessions();
    deps.broadcastInvalidation('sessions');
  }

  // The agents end first and the user's caches go next, so that the reload starts without either.
  async function resetSessionRuntime(): Promise<void> {
    await sessionManager.destroyManagedAgents();
    sessionManager.invalidateUserScopedCaches();
    await reloadSessions();
  }

  return {
    'testControl.installSessionFixture': async (params) => {
      const { runId, workspaceId, fixture } = installParams.parse(params);
      const { sessionId } = fixture;
      const workspaceRootPath = getWorkspaces().find(({ id }) => id === workspaceId)?.rootPath;
      if (!workspaceRootPath) throw new Error(`Unknown workspace: ${workspaceId}`);
      const sessionPath = writeSessionFixture(workspaceRootPath, fixture);
      // Registered before the reload, so a reset can still remove the folder if reloading fails.
      // Installing the same fixture twice leaves one entry.
      testControl.registerInstalledFixture({ runId, workspaceRootPath, sessionId });
      await reloadSessions();
      return ok({ sessionId, workspaceId, sessionPath });
    },
    'testControl.setScenario': async (params) => {
      const scenario = scenarioParams.parse(params);
      // The count starts at 0, which lets `consumeScenario` answer once. Setting the same scenario
      // again arms it once more.
      testControl.activeScenario = { ...scenario, consumeCount: 0 };
      return ok(scenario);
    },
    'testControl.setOpenFileDialogPaths': async (params) => {
      const { paths } = dialogParams.parse(params);
      // Stores a copy, so the list kept for the dialog is not the array that goes back in the
      // reply.
      testControl.nextOpenFileDialogPaths = [...paths];
      return ok({ paths });
    },
    'testControl.resetState': async (params) => {
      const { runId, clearAuth } = resetParams.parse(params);
      testControl.activeScenario = null;
      testControl.nextOpenFileDialogPaths = null;
      // Takes the entries off the register. When a run is named, the fixtures of other runs stay
      // registered and on disk.
      const fixtures = testControl.takeInstalledFixtures(runId);
      // A session is saved as its agent ends, which would bring its folder back.
      await sessionManager.destroyManagedAgents();
      // Saves that are still queued have to finish before the folders are removed, or they would
      // write them anew.
      await sessionManager.flushAllSessions();
      for (const { workspaceRootPath, sessionId } of fixtures)
        removeSessionFixture(workspaceRootPath, sessionId);
      // Has to follow the removal, so that the reload reads a disk without those sessions.
      await resetSessionRuntime();
      if (clearAuth) await authProvider.logout();
      return ok({ removedSessions: fixtures.map(({ sessionId }) => sessionId) });
    },
    'testControl.appReset': async () => {
      // Unlike `resetState`, this leaves the scenario, the dialog paths and the registered
      // fixtures alone.
      await authProvider.logout();
      // The config file may not exist. Any error from the deletion is dropped, so the reset goes
      // on.
      await unlink(getConfigFilePath()).catch(() => undefined);
      await resetSessionRuntime();
      return ok({});
    },
    'testControl.getState': async () => {
      const telemetry = getTelemetryRuntimeConfig();
      const { reachable } = await checkBackendHealth(backend.backendUrl);
      // Without a telemetry config, the readiness and the warning built on it below are both left
      // without a value.
      const telemetryReadiness = telemetry && buildTelemetryReadiness(telemetry, reachable);
      return ok({
        ...testControl.snapshot(),
        logFilePath: getLogFilePath() ?? null,
        telemetryReadiness,
        telemetryUnavailableWarning: telemetryReadiness && getTelemetryUnavailableWarning(telemetryReadiness),
        backendReachable: reachable,
      });
    },
    'testControl.getAnalyticsEvents': async () => ok({ events: testControl.analyticsEvents.splice(0) }),
  };
}
