import { type BackendFeature, readMissingFeatures } from '@ostral/core/backend/backend-features';
import semver from 'semver';

const MINIMUM_API_VERSION = '1.0.0';
const PROBE_TIMEOUT_MS = 5000;

export interface BackendHealth {
  reachable: boolean;
  compatible: boolean;
  version: string | null;
  /** Undefined while the backend, or a gateway in front of it, answers nothing but failures. */
  missingFeatures?: BackendFeature[];
}

/** A backend that names no proper version gets the benefit of the doubt. */
export function isBackendApiVersionCompatible(version: string | null): boolean {
  return !version || !semver.valid(version) || semver.gte(version, MINIMUM_API_VERSION);
}

/** Any answer, whatever its status, counts as reachable. Never fails. */
export async function checkBackendHealth(backendUrl: string): Promise<BackendHealth> {
  try {
    const response = await fetch(`${backendUrl}/_health`, { signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) });
    const version = response.headers.get('X-API-Version');
    const answer: unknown = await response.json().catch(() => null);
    const missingFeatures = response.status < 500 ? readMissingFeatures(answer) : undefined;
    return { reachable: true, compatible: isBackendApiVersionCompatible(version), version, missingFeatures };
  } catch {
    return { reachable: false, compatible: true, version: null };
  }
}
