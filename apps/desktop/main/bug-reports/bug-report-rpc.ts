/*
 * Handles a request to send a bug report about one session: it validates the parameters, finds the
 * session and its folder, and hands both to a BugReportSubmission. A session or folder that cannot
 * be found comes back as a resource_not_found failure, whereas invalid parameters make the parse
 * throw.
 */
import { fail } from '@ostral/contract/envelope';
import type { SessionRpc } from '@ostral/contract/rpc/session';
import type { Handlers } from '../ipc/handlers';
import { localClaudeSdkRuntimeBindingFromSession } from '../session-runtime/local/runtime-binding';
import { nonEmpty, sessionParams } from '../sessions/rpc/session-params';
import type { SessionManager } from '../sessions/session-manager';
import { type BugReportBackend, BugReportSubmission } from './bug-report-submission';

const bugReportParams = sessionParams.extend({ description: nonEmpty });

export function createBugReportRpcs(
  deps: BugReportBackend & { sessionManager: SessionManager },
): Handlers<Pick<SessionRpc, 'session.submitBugReport'>> {
  const { sessionManager } = deps;
  return {
    'session.submitBugReport': async (params) => {
      const { sessionId, description } = bugReportParams.parse(params);
      const session = sessionManager.context.sessions.resolve(sessionId);
      if (!session) return fail('resource_not_found', `Session not found: ${sessionId}`);
      const sessionDir = sessionManager.getSessionPath(sessionId);
      if (!sessionDir) return fail('resource_not_found', `Session directory not found for ${sessionId}`);
      // The archive should show the session as it is now.
      await sessionManager.context.flushSession(session.id);
      // The ID may be undefined; the submission then looks for the transcript through the
      // session's folder.
      const { sdkSessionId } = localClaudeSdkRuntimeBindingFromSession(session);
      return new BugReportSubmission(deps, { sessionId, description, sessionDir, sdkSessionId }).run();
    },
  };
}
