/*
 * Lets the user connect, label and disconnect apps, and relays MCP calls to the servers behind
 * them. The apps come from `connectors.json`, read per request, and the accounts from the
 * database; a relayed call needs both. A call's outcome feeds back into the account's state:
 * refused credentials set it to `auth_required`, and a later success sets it to `connected` again.
 */
import { readDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { Context } from 'hono';
import { z } from 'zod';
import { isCardRequest, prepareCardSend } from '../action-cards/card-sends';
import type { Family } from '../family';
import { ApiError, notFound } from '../http/api-error';
import { readJson } from '../http/json';
import { requireWorkspace } from '../workspaces/workspace-store';
import { APP_ACCOUNTS_TABLE, AppAccounts, ONE_ACCOUNT_PER_APP } from './app-account-store';
import { listApps, toCatalogItem } from './catalog';
import { CredentialsRefused, checkConnector, forwardToConnector } from './connector-access';
import { readConnectors } from './connectors-file';

const appBody = z.object({ workspaceId: z.string(), slug: z.string() });
const connectBody = appBody.extend({
  accountLabel: z.string().optional(),
  selfIdentifiers: z.array(z.string()).optional(),
});
/**
 * Callers may leave the index out, which then means the account at index 0.
 */
const accountBody = appBody.extend({ accountIndex: z.number().int().default(0) });
const labelBody = accountBody.extend({ label: z.string().trim().max(200).nullable() });

/** These endpoints answer without the envelope, also when they fail. */
function bare(handler: (c: Context) => Promise<object>) {
  // Wraps a handler so that its result becomes the whole JSON body, and an `ApiError` becomes
  // `error` and `detail` under its own status. Other errors are thrown on.
  return async (c: Context) => {
    try {
      return c.json(await handler(c));
    } catch (error) {
      if (error instanceof ApiError)
        return c.json({ error: error.code, detail: error.message }, error.status);
      throw error;
    }
  };
}

/** Connected apps: the MCP servers that the owner lists, each fronted once for every account. */
export const connectorsFamily: Family = {
  name: 'connectors',
  migrations: [APP_ACCOUNTS_TABLE, ONE_ACCOUNT_PER_APP],
  routes(app, { db, vault, dataDir, env }) {
    const accountsOf = (workspaceId: string, slug: string) =>
      new AppAccounts(db, requireWorkspace(db, workspaceId).id, slug);

    // Throws for an account that was never connected and for one that is disconnected, since `at`
    // finds neither. The store comes back along with the account, so that callers can change it.
    function requireAccount({ workspaceId, slug, accountIndex }: z.output<typeof accountBody>) {
      const accounts = accountsOf(workspaceId, slug);
      const account = accounts.at(accountIndex);
      if (!account) throw notFound('The account');
      return { accounts, account };
    }

    app.get('/api/v1/catalog', (c) => {
      const { id } = requireWorkspace(db, c.req.query('workspaceId') ?? '');
      // Goes by the listed apps, so an account whose app was taken out of the file doesn't show,
      // though its row remains.
      return c.json(
        listApps(readConnectors(dataDir)).map((item) =>
          toCatalogItem(item, accountsOf(id, item.slug).list()),
        ),
      );
    });

    app.post(
      '/api/v1/connect',
      bare(async (c) => {
        const { workspaceId, slug, ...identity } = await readJson(c, connectBody);
        const accounts = accountsOf(workspaceId, slug);
        const connectors = readConnectors(dataDir);
        // Checks `listApps` and not just the connectors, because the built-in Mac apps have no
        // entry in the file.
        if (!listApps(connectors).some((item) => item.slug === slug))
          throw new ApiError(
            404,
            'connector_unusable',
            `Add "${slug}" to backend/connectors.json in Ostral's configuration folder first.`,
          );
        // Stays undefined for a built-in Mac app, which has no server to check. For the others a
        // failed check throws before anything is stored, so an existing account keeps its state.
        const connector = connectors.find((candidate) => candidate.slug === slug);
        if (connector) await checkConnector(connector, env);
        // An app has one server and one key, and so one account: connecting it again renews that.
        const [known] = accounts.list();
        // Without a known account, the default of `connect` applies and adds one, or revives a
        // disconnected one. That's why `isRenewed` can be false while the id is an old one.
        const { id, accountIndex } = accounts.connect(identity, known);
        return { status: 'connected', sourceId: id, accountIndex, isRenewed: known !== undefined };
      }),
    );

    // A connect here ends within its own request, so no request id is ever pending.
    app.post('/api/v1/connect/status', (c) => c.json({ status: 'failed' }));
    app.post('/api/v1/connect/cancel', (c) => c.json({}));

    app.post(
      '/api/v1/disconnect',
      bare(async (c) => {
        const { accounts, account } = requireAccount(await readJson(c, accountBody));
        accounts.remove(account.id);
        return {};
      }),
    );

    app.patch(
      '/api/v1/workspace-source/label',
      bare(async (c) => {
        const body = await readJson(c, labelBody);
        const { accounts, account } = requireAccount(body);
        // A label of blanks is trimmed to nothing by the schema, and `||` then stores null, just
        // as for an explicit null.
        accounts.setLabel(account.id, body.label || null);
        return {};
      }),
    );

    app.all('/mcp/:workspaceId/:displaySlug', async (c) => {
      // The split is unambiguous because `connectors.json` may not list a slug that itself reads
      // as a name with an account number.
      const { slug, accountIndex } = readDisplaySlug(c.req.param('displaySlug'));
      // An account in `auth_required` passes too. Otherwise no call could succeed and bring it
      // back to `connected`.
      const { accounts, account } = requireAccount({
        workspaceId: c.req.param('workspaceId'),
        slug,
        accountIndex,
      });
      const connector = readConnectors(dataDir).find((candidate) => candidate.slug === slug);
      if (!connector) throw notFound('The app');
      // Stands outside the `try`, so an error here leaves the account's state alone. The result,
      // if there is one, replaces the request's body.
      const cardSend = await prepareCardSend(c, { db, vault }, c.req.param('workspaceId'));
      try {
        const answer = await forwardToConnector(c, connector, env, cardSend);
        // Writes only when the state changes. If the user disconnected the account in the
        // meantime, `setState` leaves it disconnected.
        if (answer.status < 300 && account.state !== 'connected') accounts.setState(account.id, 'connected');
        return answer.passOn();
      } catch (error) {
        // A server that is down says nothing about the account, so only refused credentials change
        // its state.
        if (!(error instanceof CredentialsRefused)) throw error;
        accounts.setState(account.id, 'auth_required');
        // A card tells a refused account from a failed server by the status, and then asks for a reconnect.
        throw isCardRequest(c) ? new ApiError(403, error.code, error.message) : error;
      }
    });
  },
};
