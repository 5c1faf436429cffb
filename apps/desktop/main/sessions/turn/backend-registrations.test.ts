/*
 * Checks when a turn posts its session to the backend again, besides the message trace that it
 * posts each time.
 */
import { expect, test } from 'vitest';
import { eventually, startSessionManager } from '../session-manager.fixture';
import { registerModelCallUserMessageTraceForTurn } from './backend-registrations';

const SESSION = '/api/v1/desktop-session-registry';
const TRACE = '/api/v1/model-call-user-message-traces';

test('a turn registers its session again only after a change or a failure', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  const { context } = app.manager;

  // Plays one turn against a backend that answers 503 on `failingPath` and 204 elsewhere, and
  // returns the requested paths in order.
  async function postsOfTurn(failingPath?: string): Promise<string[]> {
    const paths: string[] = [];
    const backendFetch = async (path: string) => {
      paths.push(path);
      return new Response(null, { status: path === failingPath ? 503 : 204 });
    };
    const services = { ...context.services, backendFetch };
    await registerModelCallUserMessageTraceForTurn({ ...context, services }, session, 'message', 'trace');
    return paths;
  }

  // The registration at its creation may still be under way.
  await eventually(() => expect(session.registeredAs).toBeDefined());
  expect(await postsOfTurn()).toEqual([TRACE]);
  session.label = 'work';
  // The new label calls for a registration, which fails here and is therefore repeated in the next
  // turn.
  expect(await postsOfTurn(SESSION)).toEqual([SESSION, TRACE]);
  expect(await postsOfTurn(TRACE)).toEqual([SESSION, TRACE]);
  // A failed trace also makes the next turn register the session again.
  expect(await postsOfTurn()).toEqual([SESSION, TRACE]);
  expect(await postsOfTurn()).toEqual([TRACE]);
});
