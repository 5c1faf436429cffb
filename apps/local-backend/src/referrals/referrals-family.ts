/*
 * Gives the account a referral code, lets the owner change it, and serves the public page that a
 * share link opens. Reading and updating both end in describe, which builds the link from the
 * backend's own address.
 */
import { randomBytes } from 'node:crypto';
import { html } from 'hono/html';
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { answerPage } from '../http/page';

const updateBody = z.object({ code: z.string().optional() });
const VALID_CODE = /^[a-z0-9-]{4,32}$/;

export function createReferralCode(): string {
  // Four random bytes give 8 hex characters, which fit VALID_CODE.
  return randomBytes(4).toString('hex');
}

export const referralsFamily: Family = {
  name: 'referrals',
  migrations: [
    `CREATE TABLE referral_codes (account_id TEXT PRIMARY KEY REFERENCES account(id), code TEXT NOT NULL);
     CREATE TABLE referral_invites (email TEXT PRIMARY KEY, status TEXT NOT NULL);`,
  ],
  routes(app, { db, accounts, url }) {
    const describe = (code: string) => ({ code, shareUrl: `${url}/invite/${code}` });

    function store(code: string): string {
      // The account id is the primary key, so a new code replaces the old one and an account has
      // at most one.
      db.run(
        'INSERT OR REPLACE INTO referral_codes (account_id, code) VALUES (?, ?)',
        accounts.owner().id,
        code,
      );
      return code;
    }

    app.get('/api/referrals/code', (c) => {
      const stored = db.get<{ code: string }>(
        'SELECT code FROM referral_codes WHERE account_id = ?',
        accounts.owner().id,
      );
      // The first read creates and stores a code, so later reads return the same one.
      return answerData(c, describe(stored?.code ?? store(createReferralCode())));
    });

    app.get('/api/referrals/invites', (c) =>
      answerData(c, { invites: db.all('SELECT email, status FROM referral_invites ORDER BY rowid') }),
    );

    app.put('/api/referrals/code/update', async (c) => {
      // Lowercased before the check, so "Team-7" is stored as "team-7". Only a missing code gets a
      // random one; an empty string is kept and fails the check with a 400.
      const code = (await readJson(c, updateBody)).code?.toLowerCase() ?? createReferralCode();
      if (!VALID_CODE.test(code))
        throw new ApiError(400, 'invalid_code', 'Use 4 to 32 letters, digits or hyphens.');
      return answerData(c, describe(store(code)));
    });
  },
  publicRoutes(app) {
    app.get('/invite/:code', (c) =>
      answerPage(c, {
        title: 'Invites need the hosted service',
        body: html`<p>This copy of Ostral runs on its local backend, so this link opens only on this computer and earns no credits.</p>`,
      }),
    );
  },
};
