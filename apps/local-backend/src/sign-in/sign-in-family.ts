import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import { z } from 'zod';
import type { Account } from '../account/account-store';
import type { BackendContext, Family } from '../family';
import { ApiError } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { adoptAppWorkspaces, createWorkspace, listWorkspaces } from '../workspaces/workspace-store';
import { isOtherUsersConnection } from './peer-user';
import { checkSignInForm, type SignInForm, signInFormSchema } from './sign-in-form';
import { answerSignedIn, answerSignInForm, answerStartOver } from './sign-in-pages';

const FIRST_WORKSPACE_NAME = 'My Workspace';
const APP_RETURN_TIMEOUT_MS = 60_000;

const exchangeBody = z.object({ code: z.string(), code_verifier: z.string() });

/** Makes the account ready for use. The first time, that creates it with its organisation and workspaces. */
export function admitOwner(context: BackendContext, name: string): Account {
  const { db, accounts } = context;
  return db.transaction(() => {
    const account = accounts.save(name);
    if (listWorkspaces(db).length > 0) return account;
    adoptAppWorkspaces(context);
    if (listWorkspaces(db).length === 0) createWorkspace(db, account.orgId, FIRST_WORKSPACE_NAME);
    return account;
  });
}

/** The code goes straight to the app and never through the browser, so the page can show the real outcome. */
async function handCodeToApp(port: number, code: string, state: string): Promise<boolean> {
  const url = `http://127.0.0.1:${port}/auth/callback?${new URLSearchParams({ code, state })}`;
  const answer = await fetch(url, { signal: AbortSignal.timeout(APP_RETURN_TIMEOUT_MS) }).catch(
    () => undefined,
  );
  await answer?.body?.cancel();
  return answer?.ok ?? false;
}

export const signInFamily: Family = {
  name: 'sign-in',
  publicRoutes(app, context) {
    const { accounts, signIns, tokens, appReturnPort } = context;
    const serverPort = Number(new URL(context.url).port);
    const submissions = new Map<string, ReturnType<typeof submit>>();

    /** Answers what is wrong with the form. */
    async function submit(form: SignInForm, state: string): Promise<string | undefined> {
      const outcome = await checkSignInForm(form, accounts.modelAccess());
      if ('problem' in outcome) return outcome.problem;
      const code = signIns.approve(state, outcome);
      if (code && (await handCodeToApp(appReturnPort, code, state))) signIns.endIfRedeemed(code);
      return undefined;
    }

    /** Also for whoever reloads the page, or whose second press comes after the sign-in has ended. */
    const answerOutcome = (c: Context) =>
      signIns.hasSucceeded(c.req.query('code_challenge'), c.req.query('state'))
        ? answerSignedIn(c)
        : answerStartOver(c);

    app.use('/signin', async (c, next) => {
      if (!signIns.isOpen(c.req.query('code_challenge'), c.req.query('state'))) return answerOutcome(c);
      // Other users can read this address on the browser's command line, and could point the agent at their model.
      const clientPort = getConnInfo(c).remote.port;
      return (await isOtherUsersConnection({ clientPort, serverPort })) ? answerStartOver(c) : next();
    });

    app.get('/signin', (c) => {
      const stored = accounts.modelAccess();
      const form = { name: accounts.find()?.name ?? '', apiKey: '', baseUrl: stored?.baseUrl ?? '' };
      return answerSignInForm(c, form, stored !== undefined);
    });

    app.post('/signin', async (c) => {
      const form = signInFormSchema.parse(await c.req.parseBody());
      const state = c.req.query('state') ?? '';
      // A double click submits the form twice, and the browser shows the answer to the second.
      const key = JSON.stringify([state, form]);
      const submission = submissions.get(key) ?? submit(form, state).finally(() => submissions.delete(key));
      submissions.set(key, submission);
      const problem = await submission;
      return problem
        ? answerSignInForm(c, form, accounts.modelAccess() !== undefined, problem)
        : answerOutcome(c);
    });

    app.post('/auth/desktop/exchange', async (c) => {
      const { code, code_verifier } = await readJson(c, exchangeBody);
      const grant = signIns.redeem(code, code_verifier);
      if (!grant) throw new ApiError(400, 'invalid_code', 'This sign-in code is not valid.');
      const formerName = accounts.find()?.name;
      const account = admitOwner(context, grant.name);
      accounts.setModelAccess(grant.modelAccess);
      const { email, name } = account;
      // Whoever only changes the key keeps the name that they have since chosen in the app.
      return answerData(c, {
        ...(await tokens.issue(account)),
        email,
        ...(name !== formerName && { name }),
      });
    });
  },
};
