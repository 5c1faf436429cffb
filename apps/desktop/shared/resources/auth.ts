/*
 * Lets a caller read the sign-in status, without parameters and without a way to change it.
 */
import type { AuthStatus } from '@ostral/core/account/auth-status';

export interface AuthResource {
  get: { params: void; result: AuthStatus };
}
