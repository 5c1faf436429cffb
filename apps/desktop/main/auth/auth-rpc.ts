/*
 * Carries out the account actions that a window can ask for: signing out, resetting the
 * credentials, checking the session, saving a name, and starting or cancelling a sign-in through
 * the browser. Ending a sign-in first stops what works on the user's behalf, then clears the
 * credential, and last drops the user from analytics and telemetry. Expected failures travel as an
 * outcome inside a successful envelope, so a caller has to look at the outcome too.
 */
import { trace } from '@opentelemetry/api';
import { ok } from '@ostral/contract/envelope';
import type { AuthOutcome, AuthRpc } from '@ostral/contract/rpc/auth';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { updatePreferences } from '@ostral/shared/config/preferences';
import { sessionLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';
import type { BrowserReturnServer } from '../browser-return/browser-return-server';
import type { Handlers } from '../ipc/handlers';
import type { AccountServices } from './account-services';
import type { CredentialResolution } from './auth-provider';
import type { WebHandoffController } from './web-handoff';

/**
 * Both checks see the name before it is trimmed, so a trailing line break is refused and
 * surrounding spaces count towards the 100.
 */
const captureNameParams = z.object({
  name: z
    .string()
    .max(100)
    .regex(/^[^\r\n]*$/, 'A name cannot contain line breaks'),
});

const SUCCESS: AuthOutcome = { success: true };

function failure(error: string): AuthOutcome {
  return { success: false, error };
}

/**
 * A token that is still in date counts as success even if its renewal has just failed, because the
 * provider then resolves with the old one.
 */
function describeResolution(resolution: CredentialResolution): AuthOutcome {
  switch (resolution.type) {
    case 'resolved':
      return SUCCESS;
    case 'no_session':
      return failure('No valid session — please sign in again');
    case 'session_expired':
      return failure('Session expired — please sign in again');
    case 'refresh_failed':
      return failure(resolution.error || 'Token refresh failed — please sign in again');
  }
}

export function createAuthRpcs(
  deps: AccountServices & {
    webHandoffController: WebHandoffController;
    browserReturnServer: Pick<BrowserReturnServer, 'ensureSignInCanReturn'>;
  },
): Handlers<AuthRpc> {
  const { authProvider, sessionManager, webHandoffController } = deps;

  function stopUserServices(): void {
    deps.teamMemorySync?.stop();
    deps.writingStyleSync?.stop();
    deps.announcementPoller?.stop();
  }

  function forgetUser(): void {
    deps.analytics?.clearAuthenticatedUser();
    setMainTelemetryContext({ userEmail: null });
  }

  return {
    'auth.logout': async () => {
      // Awaited before the credential is touched: if this rejects, the handler ends and the user
      // stays signed in.
      await sessionManager.destroyManagedAgents();
      // No sign-in card of this user may be left for the next one to answer.
      await sessionManager.clearAuthFlowRuntime();
      deps.clearIntegrationAuthFlowRuntime?.();
      stopUserServices();
      // Also tries to revoke the refresh token at the backend, which can take up to 15 seconds. If
      // that request fails, the local credential is deleted all the same.
      await authProvider.logout();
      // Comes last, so events sent during the sign-out still belong to this user.
      forgetUser();
      return ok();
    },

    'auth.reset-credentials': async () => {
      await sessionManager.destroyManagedAgents();
      stopUserServices();
      await authProvider.resetCredentialStore();
      forgetUser();
      return ok();
    },

    'auth.validate': async () => {
      const span = trace.getActiveSpan();
      try {
        // May refresh the token on the way. A failed refresh comes back as a resolution, so the
        // catch below is for errors that are thrown, such as from reading the store.
        const resolution = await authProvider.resolveCredential();
        span?.setAttribute('auth.validate.result', resolution.type);
        return ok(describeResolution(resolution));
      } catch (error) {
        span?.setAttribute('auth.validate.result', 'error');
        sessionLog.error(`[Auth] Proactive refresh error: ${toErrorMessage(error)}`);
        return ok(failure(toErrorMessage(error)));
      }
    },

    'auth.capture-name': async (params) => {
      // Parsing stands outside the try, so a name that breaks the schema rejects the call, whereas
      // one of spaces only trims to nothing and gets an outcome.
      const name = captureNameParams.parse(params).name.trim();
      if (!name) return ok(failure('Name is required'));
      try {
        // Saved first: if this throws, analytics is not told the name and no window refetches the
        // configuration.
        updatePreferences({ name });
        deps.analytics?.identifyUser(name);
        deps.broadcastInvalidation('config');
        return ok(SUCCESS);
      } catch (error) {
        sessionLog.warn('[Auth] captureName failed: ', error);
        return ok(failure(toErrorMessage(error) || 'Failed to save name'));
      }
    },

    'auth.start-web-handoff': async () => {
      // The way back from the browser has to be ready before the handoff starts. If this rejects,
      // no handoff begins.
      await deps.browserReturnServer.ensureSignInCanReturn();
      const result = await withSpan('rpc.auth.start-web-handoff', {}, () =>
        webHandoffController.startHandoff(),
      );
      return ok(result.success ? SUCCESS : failure(result.error));
    },

    'auth.cancel-web-handoff': async () => {
      webHandoffController.cancelPending();
      return ok();
    },
  };
}
