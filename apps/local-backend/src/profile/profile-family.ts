/*
 * Keeps the owner's use case and time zone in a one-row table and serves them merged with the
 * account's own data. Both reads go through readUser; each update changes one column and answers
 * with the value it was sent.
 */
import { PERSONAS } from '@ostral/core/transcript/personas';
import { z } from 'zod';
import type { Family } from '../family';
import { needsHostedService } from '../http/api-error';
import { answerData, readJson } from '../http/json';

/**
 * Null clears the choice, but the field itself must be present.
 */
const useCaseBody = z.object({ useCase: z.enum(PERSONAS).nullable() });
const timezoneBody = z.object({ timezone: z.string().min(1).max(100) });

export const profileFamily: Family = {
  name: 'profile',
  migrations: ['CREATE TABLE profile (use_case TEXT, timezone TEXT); INSERT INTO profile DEFAULT VALUES;'],
  routes(app, { db, accounts }) {
    function readUser() {
      const settings = db.get<{ useCase: string | null; timezone: string | null }>(
        'SELECT use_case AS useCase, timezone FROM profile',
      );
      // Settings are spread last, so they would win over an owner field of the same name.
      return { ...accounts.owner(), ...settings };
    }

    app.get('/api/v1/profile', (c) => answerData(c, { user: readUser() }));

    // Pairing a phone needs the hosted service's SMS line, so there is never a code to claim.
    app.get('/api/v1/me', (c) =>
      answerData(c, {
        user: readUser(),
        handle: null,
        claimCode: null,
        claimedAt: null,
        smsLinePhoneNumber: null,
      }),
    );

    app.post('/api/v1/me/message-handle/disconnect', () => {
      throw needsHostedService('The mobile companion');
    });

    app.put('/api/v1/me/use-case', async (c) => {
      const body = await readJson(c, useCaseBody);
      // No WHERE is needed: the migration inserts the table's single row, and without that row
      // this update would change nothing.
      db.run('UPDATE profile SET use_case = ?', body.useCase);
      return answerData(c, body);
    });

    app.put('/api/v1/me/timezone', async (c) => {
      const body = await readJson(c, timezoneBody);
      db.run('UPDATE profile SET timezone = ?', body.timezone);
      return answerData(c, body);
    });
  },
};
