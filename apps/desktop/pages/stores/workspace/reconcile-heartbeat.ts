import { resourceResponse } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';

const FAILED = 'Heartbeat activation reconciliation failed';

/** Turns the heartbeat on where a supported app is connected already. It never holds up or fails a switch. */
export function reconcileHeartbeatActivation(workspaceId: string): void {
  const report = (message: string, error: unknown) =>
    rendererErrorReporter.reportError(`[WorkspaceStore] ${message}`, error, {
      store: 'workspace',
      op: 'heartbeat_activation_reconciliation',
      'workspace.id': workspaceId,
    });
  resourceResponse('heartbeatSettings', 'run', { action: 'reconcileActivation', workspaceId }).then(
    (reply) => reply.ok || report(FAILED, new Error(reply.error.message || FAILED)),
    (error) => report('Heartbeat activation reconciliation IPC failed', error),
  );
}
