/*
 * Signs the app in and out of a managed account on request, with no login page involved. Seeding
 * fetches tokens from a backend test endpoint, stores them, and only then syncs workspaces and
 * announces the new auth status, since both follow from the stored login. Onboarding is marked as
 * done last, before the config invalidation goes out.
 */
import { ok } from '@ostral/contract/envelope';
import type { TestAccountRpc } from '@ostral/contract/rpc/test-control';
import { loadPreferences, updatePreferences } from '@ostral/shared/config/preferences';
import { setSetting } from '@ostral/shared/config/settings';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { z } from 'zod';
import { syncWorkspacesAfterManagedLogin } from '../auth/complete-session';
import type { Handlers } from '../ipc/handlers';
import type { TestControlDeps } from './test-control-deps';
import { callTestEndpoint } from './test-endpoint';

const seedParams = z.object({ runId: z.string().min(1) });
const loginAnswer = z.object({ access_token: z.string(), refresh_token: z.string(), email: z.string() });

export function createAccountControls(deps: TestControlDeps): Handlers<TestAccountRpc> {
  const { authProvider, backend, sessionManager } = deps;
  return {
    'testControl.seedManagedAuth': async (params) => {
      const { runId } = seedParams.parse(params);
      // A reply that lacks one of the three strings throws here, before any credential is stored.
      const { access_token, refresh_token, email } = loginAnswer.parse(
        await callTestEndpoint(backend.backendUrl, 'test-login', {}, 'test login'),
      );
      await authProvider.storeCredentials({ jwt: access_token, refreshToken: refresh_token, email });
      setMainTelemetryContext({ userEmail: email });
      await syncWorkspacesAfterManagedLogin(deps);
      await authProvider.broadcastAuthStatus();
      // A name already set is kept. Both a missing and an empty name become 'E2E User', as `||`
      // falls through on either.
      updatePreferences({ name: loadPreferences().name || 'E2E User' });
      setSetting('onboardingStep', 'done');
      deps.broadcastInvalidation('config');
      ipcLog.info(`[E2E] Seeded managed auth for run ${runId} (${email})`);
      return ok({ email, workspaces: getWorkspaces() });
    },
    'testControl.clearManagedAuth': async () => {
      // Awaited first, so that logout begins only once the managed agents have been torn down.
      await sessionManager.destroyManagedAgents();
      await authProvider.logout();
      return ok({ cleared: true });
    },
    'testControl.expireManagedAuth': async () =>
      ok({ expired: await authProvider.expireCredentialForTest() }),
  };
}
