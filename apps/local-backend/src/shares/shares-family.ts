import { randomBytes } from 'node:crypto';
import { html } from 'hono/html';
import type { Family } from '../family';
import { notFound } from '../http/api-error';
import { limitBody } from '../http/guards';
import { readJson } from '../http/json';
import { answerPage } from '../http/page';
import { renderSharedChat, sharedChat } from './shared-chat';

/** The web pages that an agent has read in a chat of a few weeks come to some 100 MB. */
const limitSize = limitBody(250, 'A shared chat');

export const sharesFamily: Family = {
  name: 'shares',
  migrations: [
    `CREATE TABLE shares (
       id TEXT PRIMARY KEY,
       account_id TEXT NOT NULL REFERENCES account(id) ON DELETE CASCADE,
       payload TEXT NOT NULL
     );`,
  ],
  routes(app, { db, accounts, url }) {
    const describe = (id: string) => ({ id, url: `${url}/s/${id}` });

    app.post('/s/api', limitSize, async (c) => {
      const payload = JSON.stringify(await readJson(c, sharedChat));
      // The viewer asks for no token, so the id is the secret.
      const id = randomBytes(18).toString('base64url');
      db.run(
        'INSERT INTO shares (id, account_id, payload) VALUES (?, ?, ?)',
        id,
        accounts.owner().id,
        payload,
      );
      return c.json(describe(id), 201);
    });

    app.put('/s/api/:id', limitSize, async (c) => {
      const id = c.req.param('id');
      const payload = JSON.stringify(await readJson(c, sharedChat));
      const changed = db.run(
        'UPDATE shares SET payload = ? WHERE id = ? AND account_id = ?',
        payload,
        id,
        accounts.owner().id,
      );
      if (changed === 0) throw notFound('The shared chat');
      return c.json(describe(id));
    });

    app.delete('/s/api/:id', (c) => {
      const changed = db.run(
        'DELETE FROM shares WHERE id = ? AND account_id = ?',
        c.req.param('id'),
        accounts.owner().id,
      );
      if (changed === 0) throw notFound('The shared chat');
      return c.body(null, 204);
    });
  },
  publicRoutes(app, { db }) {
    app.get('/s/:id', async (c) => {
      const share = db.get<{ payload: string }>('SELECT payload FROM shares WHERE id = ?', c.req.param('id'));
      if (!share) {
        return answerPage(c, {
          title: 'This chat is not shared',
          body: html`<p>Its owner stopped sharing it, or the link is incomplete.</p>`,
          status: 404,
        });
      }
      const chat = sharedChat.parse(JSON.parse(share.payload));
      return answerPage(c, {
        title: chat.name || 'Shared chat',
        body: await renderSharedChat(chat),
        wide: true,
      });
    });
  },
};
