import type { UUID } from 'node:crypto';
import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';

/** The streaming input of one engine process, which is its only reader. */
export interface MessageQueue {
  readonly generator: AsyncGenerator<SDKUserMessage>;
  readonly isClosed: boolean;
  /** Ignored once the queue is closed. */
  push(message: SDKUserMessage): void;
  /** Ends the stream; messages still pending are dropped. */
  close(): void;
}

export function createMessageQueue(): MessageQueue {
  const pending: SDKUserMessage[] = [];
  let wakeReader: (() => void) | undefined;
  let closed = false;

  async function* stream(): AsyncGenerator<SDKUserMessage> {
    while (!closed) {
      const next = pending.shift();
      if (next) yield next;
      else {
        await new Promise<void>((resolve) => {
          wakeReader = resolve;
        });
      }
    }
  }

  return {
    generator: stream(),
    get isClosed() {
      return closed;
    },
    push(message) {
      if (closed) return;
      pending.push(message);
      wakeReader?.();
    },
    close() {
      closed = true;
      wakeReader?.();
    },
  };
}

export function textToSDKMessage(text: string, uuid?: string): SDKUserMessage {
  return {
    type: 'user',
    message: { role: 'user', content: text },
    parent_tool_use_id: null,
    session_id: '',
    ...(uuid && { uuid: uuid as UUID }),
  };
}
