import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';

export type Message = Record<string, unknown>;

export const PROTOCOL_VERSION = '2024-11-05';

export const toLine = (message: Message) => JSON.stringify({ jsonrpc: '2.0', ...message });

export const toolCall = (name: string, args: Message) => ({
  method: 'tools/call',
  params: { name, arguments: args },
});

export const recordOf = (value: unknown): Message => (isRecord(value) ? value : {});

export function parseMessage(line: string): Message | undefined {
  const value = tryParseJson(line);
  return isRecord(value) ? value : undefined;
}

export const expectsAnswer = ({ id, method }: Message) =>
  method !== undefined && id !== undefined && id !== null;
