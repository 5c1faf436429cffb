/*
 * Builds the RPC handlers with which a test steers the update service and the idle installer.
 * Handlers that take params parse them first, so a malformed request rejects before either of the
 * two is touched. Signals and the install trigger are swapped inside the installer, and the poll
 * handler then runs it against them. The install counter belongs to one `createUpdateControls`
 * call: the swapped trigger raises it, and the state handler reports it.
 */
import { ok } from '@ostral/contract/envelope';
import type { TestUpdateRpc } from '@ostral/contract/rpc/test-control';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';
import type { TestControlDeps } from './test-control-deps';

const updateInfoParams = z.object({
  available: z.boolean(),
  currentVersion: z.string(),
  latestVersion: z.string().nullable(),
  downloadState: z.enum(['idle', 'available', 'downloading', 'ready', 'installing', 'error']),
  downloadProgress: z.number(),
  error: z.string().optional(),
  releaseNotes: z.string().nullish(),
});
const signalParams = z.object({
  systemIdleState: z.enum(['active', 'idle', 'locked', 'unknown']).optional(),
  agentsBusy: z.boolean().optional(),
  appUptimeSeconds: z.number().nonnegative().optional(),
  ostralUnfocusedSeconds: z.number().nonnegative().optional(),
});
const installHandlerParams = z.object({ enabled: z.boolean() });
const scheduleParams = z.object({ version: z.string().min(1) });

/**
 * Wraps a value in a getter but passes undefined through, so that `withoutUndefined` can drop the
 * signals that were not given. False and 0 still count as given: `agentsBusy: false` becomes `()
 * => false`.
 */
const constant = <Value>(value: Value | undefined) => (value === undefined ? undefined : () => value);

export function createUpdateControls({
  updateService,
  idleInstaller,
}: TestControlDeps): Handlers<TestUpdateRpc> {
  let installCallCount = 0;

  async function countInstall() {
    // Counts the call and reports it as fired, but installs nothing.
    installCallCount++;
    return { fired: true };
  }

  return {
    'testControl.setUpdateInfo': async (params) => {
      const info = updateInfoParams.parse(params);
      // The service merges, and would keep the notes of an earlier version.
      updateService.set({ releaseNotes: undefined, ...info });
      return ok(info);
    },
    'testControl.setMockIdleSignals': async (params) => {
      const values = signalParams.parse(params);
      const signals = withoutUndefined({
        getSystemIdleState: constant(values.systemIdleState),
        hasActiveAgentWork: constant(values.agentsBusy),
        getAppUptimeSeconds: constant(values.appUptimeSeconds),
        getOstralUnfocusedSeconds: constant(values.ostralUnfocusedSeconds),
      });
      idleInstaller.replaceSignals(signals);
      // Answers with the installer's own names, not those of the params: `{ agentsBusy: false }`
      // gives `['hasActiveAgentWork']`.
      return ok({ applied: Object.keys(signals) });
    },
    'testControl.setMockInstallHandler': async (params) => {
      const { enabled } = installHandlerParams.parse(params);
      // Reset when switching off as well as on, so the count covers only the time since the last
      // switch.
      installCallCount = 0;
      if (enabled) idleInstaller.replaceSignals({ triggerInstall: countInstall });
      else idleInstaller.restoreSignal('triggerInstall');
      return ok({ enabled });
    },
    'testControl.getIdleInstallState': async () =>
      ok({ scheduled: idleInstaller.getScheduledIdleInstall(), installCallCount }),
    'testControl.forceIdleInstallPoll': async () => ok(await idleInstaller.poll()),
    'testControl.scheduleIdleInstall': async (params) => {
      const { version } = scheduleParams.parse(params);
      idleInstaller.scheduleIdleInstall(version);
      return ok({ version });
    },
  };
}
