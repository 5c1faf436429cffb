/*
 * Creates the tables for the account and its sign-ins, and serves the calls that renew or end a
 * sign-in. Both `/auth` routes work from the refresh token in the body and leave the rest to the
 * token service.
 */
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { readJson } from '../http/json';

const refreshBody = z.object({ refresh_token: z.string() });

export const accountFamily: Family = {
  name: 'account',
  migrations: [
    `CREATE TABLE account (
       id TEXT PRIMARY KEY,
       org_id TEXT NOT NULL,
       name TEXT NOT NULL,
       email TEXT NOT NULL,
       created_at TEXT NOT NULL,
       model_base_url TEXT,
       model_key BLOB
     );
     CREATE TABLE sign_ins (id TEXT PRIMARY KEY, refresh_digest TEXT NOT NULL UNIQUE);`,
  ],
  routes(app) {
    // A local account is complete from its first sign-in, so there is nothing further to record.
    app.post('/api/v1/desktop-complete-registration', (c) => c.body(null, 204));
  },
  publicRoutes(app, { accounts, tokens }) {
    app.post('/auth/refresh', async (c) => {
      const body = await readJson(c, refreshBody);
      const account = accounts.find();
      // Undefined both when there is no account and when no sign-in has this token; either way the
      // answer is the same 401.
      const pair = account && (await tokens.refresh(account, body.refresh_token));
      if (!pair) throw new ApiError(401, 'invalid_refresh_token', 'This sign-in has ended. Sign in again.');
      return c.json(pair);
    });

    app.post('/auth/logout', async (c) => {
      // Deleting no row is not an error, so logging out twice answers 204 both times.
      tokens.revoke((await readJson(c, refreshBody)).refresh_token);
      return c.body(null, 204);
    });
  },
};
