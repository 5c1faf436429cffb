/*
 * Adds endpoints that put an account, referrals, tasks and action cards straight into a backend's
 * storage. A middleware on their common path prefix reads the secret from the body first, and a
 * handler that needs more fields reads the same body again with its own schema. Tasks, cards and
 * app accounts go through their regular stores, while the referral tables are written with plain
 * SQL.
 */
import { createHash, randomUUID, timingSafeEqual } from 'node:crypto';
import { createdPayload } from '@ostral/action-cards-core/events';
import { TASK_STATUS_VALUES } from '@ostral/core/tasks/task';
import { newTaskSchema } from '@ostral/core/tasks/task-input';
import { z } from 'zod';
import { createCard } from '../action-cards/card-log';
import { AppAccounts } from '../connectors/app-account-store';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { createReferralCode } from '../referrals/referrals-family';
import { admitOwner } from '../sign-in/sign-in-family';
import type { Database } from '../storage/database';
import { createTask, updateTask } from '../tasks/task-store';
import { requireWorkspace } from '../workspaces/workspace-store';

const TEST_USER_NAME = 'E2E User';

/**
 * The default lets a body without a secret parse, so it ends at the 403 of the comparison and not
 * at a validation error.
 */
const secretBody = z.object({ secret: z.string().default('') });
const referralsBody = z.object({
  invitees: z.array(z.object({ email: z.email(), status: z.enum(['pending', 'redeemed']) })),
});
const taskBody = newTaskSchema.extend({
  goalReady: z.boolean().optional(),
  sourceSlug: z.string().optional(),
  sourceLabel: z.string().optional(),
  heartbeatSessionId: z.string().optional(),
  status: z.enum(TASK_STATUS_VALUES).optional(),
  sessionId: z.string().optional(),
});
/**
 * A loose object keeps the keys that it does not list. The card handler relies on this for params
 * and accountSlug, which createdPayload checks later.
 */
const cardBody = z.looseObject({ workspaceId: z.string(), sessionId: z.string(), kind: z.string().min(1) });

/**
 * timingSafeEqual throws when its two buffers differ in length. A SHA-256 digest has 32 bytes
 * whatever the text, so secrets of different lengths can be compared.
 */
const digest = (text: string) => createHash('sha256').update(text).digest();

/** The app's account with that label, or its first when none is asked for. One is connected if need be. */
function seedAppAccount(db: Database, workspaceId: string, slug: string, accountLabel?: string): string {
  // The store gets the id from the workspace row, because the caller may have sent the "ws_" form.
  // An unknown workspace throws here, before an account is connected.
  const accounts = new AppAccounts(db, requireWorkspace(db, workspaceId).id, slug);
  const known = accounts.list().find((account) => !accountLabel || account.accountLabel === accountLabel);
  return (known ?? accounts.connect({ accountLabel })).id;
}

/** What an end-to-end run cannot arrange through the product's own endpoints. Absent without the test secret. */
export const testSeedingFamily: Family = {
  name: 'test-seeding',
  publicRoutes(app, context) {
    const { db, accounts, tokens, testSecret } = context;
    if (!testSecret) return;

    // This has to stand ahead of the handlers below: they are reached through next(), so the throw
    // on a wrong secret ends the request before anything is written.
    app.use('/auth/:endpoint{test-.+}', async (c, next) => {
      const { secret } = await readJson(c, secretBody);
      if (!timingSafeEqual(digest(secret), digest(testSecret)))
        throw new ApiError(403, 'forbidden', 'The test secret is wrong.');
      await next();
    });

    app.post('/auth/test-login', async (c) => {
      // A repeated login passes on the name that the account already has; the fixed test name
      // serves only while there is no account.
      const account = admitOwner(context, accounts.find()?.name ?? TEST_USER_NAME);
      return c.json({ ...(await tokens.issue(account)), email: account.email });
    });

    app.post('/auth/test-seed-referrals', async (c) => {
      const { invitees } = await readJson(c, referralsBody);
      // The old invites go first, so the table ends up with what this request sent. An empty list
      // simply clears it.
      db.transaction(() => {
        db.run('DELETE FROM referral_invites');
        for (const { email, status } of invitees)
          db.run('INSERT OR REPLACE INTO referral_invites (email, status) VALUES (?, ?)', email, status);
      });
      return answerData(c, { invites: invitees });
    });

    // Clearing twice is no error: the second call deletes no row and answers cleared as false.
    app.post('/auth/test-clear-current-referral', (c) =>
      answerData(c, { cleared: db.run('DELETE FROM referral_codes') > 0 }),
    );

    // There is one account here, so somebody else's code is any code that it does not have.
    app.post('/auth/test-create-alt-referral', (c) => answerData(c, { code: createReferralCode() }));

    app.post('/auth/test-seed-task', async (c) => {
      // Takes out what createTask is not given. The two source fields become a sourceId, while
      // status and sessionId wait for the update that follows.
      const { status, sessionId, sourceSlug, sourceLabel, ...fields } = await readJson(c, taskBody);
      // A sourceSlug wins over a sourceId in the same body. A sourceLabel without a slug has no
      // effect.
      if (sourceSlug) fields.sourceId = seedAppAccount(db, fields.workspaceId, sourceSlug, sourceLabel);
      const task = createTask(db, fields);
      // Without a requested status, the update writes back the one that createTask chose, so the
      // new task keeps it.
      return answerData(c, updateTask(db, task.id, { status: status ?? task.status, sessionId }));
    });

    app.post('/auth/test-seed-action-card', async (c) => {
      const { workspaceId, sessionId, kind, params, accountSlug } = await readJson(c, cardBody);
      // The id is made here so that the answer can name the card. The workspace lookup and the
      // parsing of the payload both come before createCard runs, so a fault in either stores no
      // card.
      const anchor = { id: randomUUID(), workspaceId: requireWorkspace(db, workspaceId).id, sessionId, kind };
      createCard(context, anchor, createdPayload.parse({ status: 'pending', params, accountSlug }));
      return answerData(c, { id: anchor.id });
    });
  },
};
