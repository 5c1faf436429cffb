/*
 * Sets up action card tests on a signed-in account. A test connects loopback apps, drafts cards
 * through the service, then acts on them either as a page, through the resource, or as an agent,
 * through the service directly. All of these share one backend and one workspace, and the
 * resolutions that the service dispatches collect in `notices`.
 */
import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { WorkspaceId } from '@ostral/ids/kinds';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import type { SignedInBackend } from '@ostral/testkit/local-backend';
import { onTestFinished } from 'vitest';
import { startSignedInAccount } from '../auth/account.fixture';
import { WINDOW_WEB_CONTENTS_ID_PARAM } from '../ipc/handlers';
import { createActionCardsResource } from './bridge/action-cards-resource';
import { type ActionCardDeps, createActionCardService } from './create-action-card-service';
import { createActionCardIntegrationRegistry } from './integrations/registry';
import type { CreateCardInput } from './service/create-card';
import type { AgentRevision } from './service/edit-card';
import type { ResolutionNotice } from './service/service-context';

export const NEW_MAIL = {
  destination: { mode: 'new_thread', to: 'bo@example.com', subject: 'Lunch' },
  message: 'Noon?',
};
/**
 * Names only the message that it answers, where `NEW_MAIL` carries a recipient and a subject.
 */
export const REPLY = { destination: { mode: 'reply', messageId: 'm1' }, message: 'Yes' };

/**
 * Without `slug`, because `connectApp` spreads the options after its own slug, and one in here
 * would replace it.
 */
type AppOptions = Omit<Parameters<typeof startLoopbackApp>[1], 'slug'>;

/** A real MCP server behind the backend, with an account for each address, or group of them. */
export async function connectApp(
  backend: SignedInBackend,
  slug: string,
  options: AppOptions = {},
  addresses: (string | string[])[] = ['ada@example.com'],
) {
  const app = await startLoopbackApp(backend.context.dataDir, { slug, ...options });
  // Registers with the running test, so `connectApp` has to be called inside one.
  onTestFinished(() => app.close());
  // `flat` lets a lone address and a group take the same path: `['a', ['b', 'c']]` leads to two
  // calls, with `['a']` and with `['b', 'c']`.
  for (const address of addresses) backend.addAccount(slug, [address].flat());
  return {
    ...app,
    argsOf: (tool: string) => app.calls.filter(({ name }) => name === tool).map(({ args }) => args),
  };
}

/** The real service on the real backend. */
export async function startActionCards(overrides: Partial<ActionCardDeps> = {}) {
  const { backend, authProvider, backendFetch } = await startSignedInAccount();
  const workspaceId = WorkspaceId.fromUuid(backend.workspaceId);
  const notices: ResolutionNotice[] = [];
  const deps: ActionCardDeps = {
    integrations: createActionCardIntegrationRegistry(backendFetch),
    backendUrl: backend.url,
    authProvider,
    backendFetch,
    broadcastInvalidation: () => {},
    // The overrides are spread after this, so a test that passes its own dispatcher finds
    // `notices` empty.
    dispatchActionCardResolution: (notice) => void notices.push(notice),
    ...overrides,
  };
  const service = createActionCardService(deps);
  const resource = createActionCardsResource({ actionCardService: service });
  // Holds the plain uuid, as the resource converts it while parsing. Direct calls to the service
  // take the converted `workspaceId` instead.
  const fromWindow = { workspaceId: backend.workspaceId, [WINDOW_WEB_CONTENTS_ID_PARAM]: 1 };

  return {
    backend,
    deps,
    service,
    workspaceId,
    notices,
    fromWindow,
    resource,
    connect: (slug: string, options?: AppOptions, addresses?: (string | string[])[]) =>
      connectApp(backend, slug, options, addresses),
    // Updates the row directly, past the service. A slug or index that matches no row changes
    // nothing and raises no error.
    setAccountState: (slug: string, accountIndex: number, state: string) =>
      backend.context.db.run(
        'UPDATE app_accounts SET state = ? WHERE slug = ? AND account_index = ?',
        state,
        slug,
        accountIndex,
      ),
    /** A command as a page sends it. */
    run: ({ id }: ActionCard, command: Record<string, unknown>) =>
      resource.run({ ...fromWindow, id, ...command }),
    /** As an agent does. */
    revise: ({ id }: ActionCard, revision: AgentRevision) => service.updateParams(id, workspaceId, revision),
    async draft(
      kind: string,
      agentParams: CardParams,
      input?: Partial<CreateCardInput>,
    ): Promise<ActionCard> {
      // `input` comes last, so it can replace any of these values, the session included.
      const created = await service.create({
        workspaceId,
        sessionId: 'session-1',
        kind,
        agentParams,
        ...input,
      });
      // Fails the test at the draft, with the service's error in the message, rather than later on
      // a missing card.
      if (!created.ok) throw new Error(JSON.stringify(created.error));
      return created.value;
    },
    async reread({ id }: ActionCard): Promise<ActionCard | undefined> {
      // Asks for no particular statuses, whereas the page's list is limited to the open ones. A
      // failed list and a missing card both give undefined.
      const listed = await service.list({ workspaceId });
      return listed.ok ? listed.value.find((card) => card.id === id) : undefined;
    },
  };
}
