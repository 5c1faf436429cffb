import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import type { MessageKey, RequestKey, RequestResult } from '@ostral/contract/channel-signatures';

/** The page that sent something. The host establishes it; nothing in a message can change it. */
export interface Sender {
  /** The page id, which is also the id of the window that hosts the page. */
  readonly id: number;
}

/** Arguments come from a page, so each handler parses its own. */
export type RequestHandler<Key extends RequestKey> = (
  sender: Sender,
  ...args: unknown[]
) => RequestResult<Key> | Promise<RequestResult<Key>>;

export type MessageListener = (sender: Sender, ...args: unknown[]) => unknown;

/** The main process's end of the named channels. Events go the other way through `HostWindow.send`. */
export interface ChannelRegistry {
  /** A channel has one handler: a second one throws. What the handler throws fails the page's call. */
  handle<Key extends RequestKey>(key: Key, handler: RequestHandler<Key>): void;
  /** A listener's failure is only logged. */
  on(key: MessageKey, listener: MessageListener): Unsubscribe;
}
