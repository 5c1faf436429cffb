export type ReplyBlock =
  /** A list streams as one delta per item. */
  | { type: 'text'; text: string | string[]; delayMs?: number }
  | { type: 'thinking'; thinking: string }
  | { type: 'tool_use'; name: string; input: Record<string, unknown>; id?: string }
  /** Holds the stream, until the promise settles or else for good. */
  | { type: 'stall'; until?: Promise<unknown> }
  /** Breaks the connection. */
  | { type: 'cut' };

export interface ErrorReply {
  status: number;
  type: string;
  message: string;
  headers?: Record<string, string>;
}

export type Reply = string | ReplyBlock | ReplyBlock[] | ErrorReply;

export const text = (value: string | string[], delayMs?: number): ReplyBlock => ({
  type: 'text',
  text: value,
  delayMs,
});

export const thinking = (value: string): ReplyBlock => ({ type: 'thinking', thinking: value });

export const toolUse = (name: string, input: Record<string, unknown>, id?: string): ReplyBlock => ({
  type: 'tool_use',
  name,
  input,
  id,
});

export const stall = (until?: Promise<unknown>): ReplyBlock => ({ type: 'stall', until });

export const cut: ReplyBlock = { type: 'cut' };

export const apiError = (
  status: number,
  type: string,
  message: string,
  headers?: Record<string, string>,
): ErrorReply => ({
  status,
  type,
  message,
  headers,
});

export function isErrorReply(reply: Reply): reply is ErrorReply {
  return typeof reply === 'object' && 'status' in reply;
}

export function blocksOf(reply: Exclude<Reply, ErrorReply>): ReplyBlock[] {
  return typeof reply === 'string' ? [text(reply)] : [reply].flat();
}
