import { sessionLog } from '@ostral/shared/logging/logger';
import type { BackendFetch } from '../backend/backend-fetch';

/** Tells the backend that a turn was completed after onboarding. Rejects only when the request itself fails. */
export async function recordDesktopCompleteRegistration(backendFetch: BackendFetch): Promise<void> {
  const response = await backendFetch('/api/v1/desktop-complete-registration', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: '{}',
  });
  if (!response.ok)
    sessionLog.warn(`[DesktopActivation] backend rejected complete registration: ${response.status}`);
}
