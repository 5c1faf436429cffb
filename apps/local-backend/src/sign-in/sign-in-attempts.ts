import { createHash, randomBytes } from 'node:crypto';
import type { ModelAccess } from '../account/account-store';

const ATTEMPT_LIFETIME_MS = 10 * 60_000;

/** What the owner entered. None of it is stored until the app has proved that the attempt is its own. */
export interface SignInGrant {
  name: string;
  modelAccess: ModelAccess;
}

interface Attempt {
  challenge: string;
  state: string;
  expiresAt: number;
  pending?: { code: string; grant: SignInGrant };
}

const isFor = (attempt: Attempt | undefined, challenge?: string, state?: string) =>
  attempt !== undefined && attempt.challenge === challenge && attempt.state === state;

/** The one sign-in that the app has begun. Without it, anyone on the machine could begin their own. */
export class SignInAttempts {
  private attempt: Attempt | undefined;
  private redeemed: { code: string; attempt: Attempt } | undefined;
  private succeeded: Attempt | undefined;

  constructor(private readonly backendUrl: string) {}

  /** Is told of every URL that the app opens, and keeps those that lead to the sign-in page. */
  noteOpenedUrl(opened: string): void {
    const url = URL.parse(opened);
    if (url?.origin !== this.backendUrl || url.pathname !== '/signin') return;
    const challenge = url.searchParams.get('code_challenge');
    const state = url.searchParams.get('state');
    if (challenge && state) this.attempt = { challenge, state, expiresAt: Date.now() + ATTEMPT_LIFETIME_MS };
  }

  isOpen(challenge: string | undefined, state: string | undefined): boolean {
    return isFor(this.current(), challenge, state);
  }

  /** Whether the newest sign-in that has succeeded was this one. */
  hasSucceeded(challenge: string | undefined, state: string | undefined): boolean {
    return isFor(this.succeeded, challenge, state);
  }

  /** Answers the one-time code, or nothing when that attempt has ended meanwhile. */
  approve(state: string, grant: SignInGrant): string | undefined {
    const attempt = this.current();
    if (attempt?.state !== state) return undefined;
    attempt.pending = { code: randomBytes(32).toString('base64url'), grant };
    return attempt.pending.code;
  }

  redeem(code: string, verifier: string): SignInGrant | undefined {
    const attempt = this.current();
    if (attempt?.pending?.code !== code) return undefined;
    const { grant } = attempt.pending;
    attempt.pending = undefined;
    if (createHash('sha256').update(verifier).digest('base64url') !== attempt.challenge) {
      this.attempt = undefined;
      return undefined;
    }
    this.redeemed = { code, attempt };
    return grant;
  }

  /** Only if the app itself has taken the code. Any program could answer at the port where the app listens. */
  endIfRedeemed(code: string): void {
    if (this.redeemed?.code !== code) return;
    this.succeeded = this.redeemed.attempt;
    if (this.attempt === this.succeeded) this.attempt = undefined;
  }

  private current(): Attempt | undefined {
    return this.attempt && Date.now() <= this.attempt.expiresAt ? this.attempt : undefined;
  }
}
