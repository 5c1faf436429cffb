import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { jwtVerify, SignJWT } from 'jose';
import type { Database } from '../storage/database';
import type { Account } from './account-store';

// The app refreshes a token with less than seven days left, and respawns its agents when it does.
const ACCESS_TOKEN_LIFETIME = '60d';

export interface TokenPair {
  access_token: string;
  refresh_token: string;
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('hex');

/** Each sign-in is a row. Removing the row revokes its refresh token and every access token made from it. */
export class TokenService {
  /** The app sends one token with every call, and checking a signature is most of the time that a small call takes. */
  private lastVerified?: { digest: string; signInId: string; expiresAt: number };

  constructor(
    private readonly db: Database,
    private readonly signingKey: Uint8Array,
  ) {}

  issue(account: Account): Promise<TokenPair> {
    const id = randomUUID();
    const refreshToken = randomBytes(32).toString('base64url');
    this.db.run('INSERT INTO sign_ins (id, refresh_digest) VALUES (?, ?)', id, digestOf(refreshToken));
    return this.pair(account, id, refreshToken);
  }

  /** The refresh token is kept, so that an answer lost to a crash does not sign the owner out. */
  async refresh(account: Account, refreshToken: string): Promise<TokenPair | undefined> {
    const row = this.db.get<{ id: string }>(
      'SELECT id FROM sign_ins WHERE refresh_digest = ?',
      digestOf(refreshToken),
    );
    return row && this.pair(account, row.id, refreshToken);
  }

  revoke(refreshToken: string): void {
    this.db.run('DELETE FROM sign_ins WHERE refresh_digest = ?', digestOf(refreshToken));
  }

  async verify(accessToken: string): Promise<boolean> {
    const id = await this.readSignInId(accessToken);
    return id !== undefined && this.db.get('SELECT 1 FROM sign_ins WHERE id = ?', id) !== undefined;
  }

  private async readSignInId(accessToken: string): Promise<string | undefined> {
    const digest = digestOf(accessToken);
    const known = this.lastVerified;
    if (known?.digest === digest && Date.now() < known.expiresAt) return known.signInId;

    const verified = await jwtVerify(accessToken, this.signingKey, { algorithms: ['HS256'] }).catch(
      () => undefined,
    );
    const { sid: signInId, exp = 0 } = verified?.payload ?? {};
    if (typeof signInId !== 'string') return undefined;
    this.lastVerified = { digest, signInId, expiresAt: exp * 1000 };
    return signInId;
  }

  private async pair(account: Account, signInId: string, refreshToken: string): Promise<TokenPair> {
    const accessToken = await new SignJWT({ user_id: account.id, email: account.email, sid: signInId })
      .setProtectedHeader({ alg: 'HS256' })
      .setJti(randomUUID())
      .setIssuedAt()
      .setExpirationTime(ACCESS_TOKEN_LIFETIME)
      .sign(this.signingKey);
    return { access_token: accessToken, refresh_token: refreshToken };
  }
}
