import { readBackendError } from '../backend/backend-envelope';

/**
 * What to add to a bare status: the backend's own sentence when it lacks a feature altogether, so that neither the
 * user nor the agent takes that for a passing failure. Empty for any other reply.
 */
export async function unsupportedFeatureNote(response: Response): Promise<string> {
  const { code, message } = await readBackendError(response);
  return code === 'not_configured' && message ? `: ${message}` : '';
}
