/*
 * Builds JSON-RPC lines and tool calls, and narrows unknown values to records so that callers can
 * destructure them unchecked.
 */
import { isRecord } from '@ostral/core/json/is-record';

export type Message = Record<string, unknown>;

export const PROTOCOL_VERSION = '2024-11-05';

export const toLine = (message: Message) => JSON.stringify({ jsonrpc: '2.0', ...message });

export const toolCall = (name: string, args: Message) => ({
  method: 'tools/call',
  params: { name, arguments: args },
});

export const recordOf = (value: unknown): Message => (isRecord(value) ? value : {});

/**
 * A notification has no id, and a null id counts the same.
 */
export const expectsAnswer = ({ id, method }: Message) =>
  method !== undefined && id !== undefined && id !== null;
