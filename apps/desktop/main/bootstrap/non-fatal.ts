import { mainLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';

/** Runs a step that the application can start without. With an `errorType`, a failure is recorded too. */
export async function nonFatal(warning: string, step: () => unknown, errorType?: string): Promise<void> {
  try {
    await step();
  } catch (error) {
    mainLog.warn(warning, error);
    if (errorType) recordError(error, { 'error.type': errorType });
  }
}
