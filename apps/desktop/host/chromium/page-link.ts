import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  type BridgeSettings,
  type HostMessage,
  type PageMessage,
  POST_TO_HOST,
  RECEIVE_FROM_HOST,
} from '@ostral/contract/bridge/chromium-link';
import { decodeWire, encodeWire } from '@ostral/contract/bridge/wire-codec';
import type { AppWindow } from './app-window';
import { PAGE_ORIGIN } from './browser';

const WORLD_NAME = 'ostral-bridge';
/** The browser is slow to read a large message and drops the pipe on a huge one, so they go in pieces. */
const PIECE_LENGTH = 250_000;

export interface BridgeScripts {
  isolatedWorld: string;
  pageWorld: string;
}

export function readBridgeScripts(buildDir: string, settings: BridgeSettings): BridgeScripts {
  const read = (name: string) =>
    `((bridgeSettings) => {${readFileSync(join(buildDir, 'bridge', name), 'utf8')}\n})(${JSON.stringify(settings)})`;
  return { isolatedWorld: read('isolated-world.js'), pageWorld: read('page-world.js') };
}

/** A picture comes as an address that holds it. */
function isFile(message: HostMessage): boolean {
  if (message.type !== 'answer' || 'error' in message.answer) return false;
  const { value } = message.answer;
  return value instanceof Uint8Array || (typeof value === 'string' && value.startsWith('data:'));
}

/** `reply` reaches the document that sent the message, and never one that was loaded after it. */
type PageMessageListener = (message: PageMessage, reply: (message: HostMessage) => void) => void;

/**
 * The line to the bridge in a window. It listens to one script context only: the isolated world of the top
 * frame while that shows the application's own origin.
 */
export class PageLink {
  #origin = '';
  #document: { contextId: number } | undefined;
  #sent = 0;

  constructor(
    private readonly window: AppWindow,
    listener: PageMessageListener,
  ) {
    const { session } = window;
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.auxData?.frameId !== window.targetId) return;
      if (context.auxData.isDefault) this.#origin = context.origin;
      else if (context.name === WORLD_NAME) this.#document = { contextId: context.id };
    });
    const forget = () => {
      this.#document = undefined;
    };
    session.on('Runtime.executionContextsCleared', forget);
    window.on('crashed', forget);
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const sender = this.#document;
      if (name !== POST_TO_HOST || !this.isLive() || executionContextId !== sender?.contextId) return;
      listener(decodeWire(payload) as PageMessage, (reply) => {
        if (this.#document === sender) this.send(reply);
      });
    });
  }

  async install(scripts: BridgeScripts): Promise<void> {
    const { session } = this.window;
    await Promise.all([
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: POST_TO_HOST, executionContextName: WORLD_NAME }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: scripts.isolatedWorld,
        worldName: WORLD_NAME,
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.pageWorld }),
    ]);
  }

  isLive(): boolean {
    return this.#document !== undefined && this.#origin === PAGE_ORIGIN;
  }

  send(message: HostMessage): void {
    if (this.#document && this.isLive())
      void this.#sendPieces(this.#document, encodeWire(message), isFile(message));
  }

  /** A file lets everything else pass: a plan of 14 MB takes seconds. */
  async #sendPieces({ contextId }: { contextId: number }, text: string, letsPass: boolean): Promise<void> {
    const id = ++this.#sent;
    for (let start = 0; start < text.length; start += PIECE_LENGTH) {
      const end = start + PIECE_LENGTH;
      const arrival = this.window.session
        .send('Runtime.callFunctionOn', {
          functionDeclaration: `(...piece) => ${RECEIVE_FROM_HOST}(...piece)`,
          executionContextId: contextId,
          arguments: [{ value: id }, { value: text.slice(start, end) }, { value: end >= text.length }],
        })
        // The page has gone.
        .catch(() => {});
      if (letsPass) await arrival;
    }
  }
}
