/*
 * Routes what a transport receives to the code registered for its channel. A request goes to the
 * channel's single handler and yields a result, while a message goes to its listeners and yields
 * none. Registration takes a key, which `IPC_CHANNELS` turns into the channel's name; the
 * transport passes that name itself.
 */
import type { Answer } from '@ostral/contract/bridge/transport';
import { IPC_CHANNELS } from '@ostral/contract/channels';
import { Emitter } from './emitter';
import type { ChannelRegistry, Sender } from './facets/channels';

/** Holds the handlers of the named channels. A host feeds it what its transport receives. */
export class ChannelHub implements ChannelRegistry {
  readonly #handlers = new Map<string, (sender: Sender, ...args: unknown[]) => unknown>();
  readonly #messages = new Emitter<Record<string, [sender: Sender, args: unknown[]]>>();

  constructor(private readonly reportFailure: (message: string, error: unknown) => void) {}

  readonly handle: ChannelRegistry['handle'] = (key, handler) => {
    const channel = IPC_CHANNELS[key];
    // A second handler is refused, since setting it would silently replace the first.
    if (this.#handlers.has(channel)) throw new Error(`The channel "${channel}" already has a handler`);
    this.#handlers.set(channel, handler);
  };

  readonly on: ChannelRegistry['on'] = (key, listener) =>
    this.#messages.on(IPC_CHANNELS[key], async (sender, args) => {
      try {
        // Awaited so that the rejection of an asynchronous listener is reported too, and not left
        // unhandled.
        await listener(sender, ...args);
      } catch (error) {
        this.reportFailure(`A listener of "${IPC_CHANNELS[key]}" failed:`, error);
      }
    });

  /**
   * Being async, it turns a missing handler or a direct throw into a rejection, which `answer`
   * relies on to catch each failure in its `then`.
   */
  async request(sender: Sender, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for "${channel}"`);
    return handler(sender, ...args);
  }

  /** As `request`, with a failure turned into data that any transport can carry. */
  answer(sender: Sender, channel: string, args: unknown[]): Promise<Answer> {
    return this.request(sender, channel, args).then(
      (value) => ({ value }),
      (error) => ({ error: error instanceof Error ? error.message : String(error) }),
    );
  }

  deliver(sender: Sender, channel: string, args: unknown[]): void {
    this.#messages.emit(channel, sender, args);
  }
}
