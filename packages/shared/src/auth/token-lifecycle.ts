import { decodeJwt } from 'jose';

/** The expiry of a JWT in milliseconds since the epoch. The signature is not verified. */
export function decodeJwtExpiry(jwt: string): number | null {
  try {
    const { exp } = decodeJwt(jwt);
    return typeof exp === 'number' ? exp * 1000 : null;
  } catch {
    return null;
  }
}

/** An expiry of 0, meaning none is known, always asks for a refresh. */
export function shouldRefreshToken(
  expiresAt: number,
  now: number,
  forced: boolean,
  bufferMs: number,
): boolean {
  return forced || expiresAt - now <= bufferMs;
}

export function classifyRefreshResult(status: number): 'success' | 'auth_expired' | 'server_error' {
  if (status >= 200 && status < 300) return 'success';
  return status === 401 || status === 403 ? 'auth_expired' : 'server_error';
}
