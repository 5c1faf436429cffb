/*
 * Joins the handlers of five factories into one table and wraps each in the same guard. The guard
 * refuses calls while test control is off, and turns anything thrown into a logged, failed
 * envelope, so handlers can simply throw.
 */
import { fail } from '@ostral/contract/envelope';
import type { TestControlRpc } from '@ostral/contract/rpc/test-control';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { ipcLog } from '@ostral/shared/logging/logger';
import type { Handler, Handlers } from '../ipc/handlers';
import { createAccountControls } from './account-controls';
import { createRuntimeControls } from './runtime-controls';
import { createSeedingControls } from './seeding-controls';
import { createStateControls } from './state-controls';
import type { TestControlDeps } from './test-control-deps';
import { createUpdateControls } from './update-controls';

const REFUSAL = 'E2E test control is only available in dev when E2E_TEST_SECRET is configured';

/** Registered in every build. The guard is put on here, so that no member can be added without it. */
export function createTestControlRpcs(deps: TestControlDeps): Handlers<TestControlRpc> {
  const members = {
    ...createAccountControls(deps),
    ...createStateControls(deps),
    ...createRuntimeControls(deps),
    ...createUpdateControls(deps),
    ...createSeedingControls(deps),
  };
  const guard =
    (member: Handler<unknown, unknown>): Handler<unknown, unknown> =>
    async (params) => {
      try {
        // Read on every call, not once at registration. Thrown inside the `try`, so a refusal
        // takes the same way out as other errors.
        if (!deps.testControl.enabled) throw new Error(REFUSAL);
        // The `await` matters: without it a rejected promise would leave the `try` uncaught.
        return await member(params);
      } catch (error) {
        const message = toErrorMessage(error);
        ipcLog.warn(`[E2E] Test control request failed: ${message}`);
        return fail('internal', message, { kind: 'retry' });
      }
    };
  const guarded = Object.entries(members).map(([method, member]) => [method, guard(member)]);
  // Order matters: the guarded handlers come last and replace the bare ones of the same name. The
  // first spread keeps the typed keys.
  return { ...members, ...Object.fromEntries(guarded) };
}
