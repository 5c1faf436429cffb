import type { AuthElicitationView } from './session-runtime-projection';

type SignIn = Pick<AuthElicitationView, 'status'>;

/** One that failed can be tried again, or refused. */
export const isOpenSignIn = ({ status }: SignIn) => status === 'pending' || status === 'failed';

/** Whether an agent goes on only once the user has answered, allowed or signed in. */
export function isWaitingForUser(requests: readonly unknown[], signIns: readonly SignIn[] = []): boolean {
  return requests.length > 0 || signIns.some(isOpenSignIn);
}
