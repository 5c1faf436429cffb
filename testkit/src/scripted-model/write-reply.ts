import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { setTimeout as delay } from 'node:timers/promises';
import type { ErrorReply, ReplyBlock } from './reply';

const USAGE = {
  input_tokens: 120,
  output_tokens: 24,
  cache_creation_input_tokens: 0,
  cache_read_input_tokens: 0,
};

const newId = (prefix: string) => `${prefix}_${randomUUID().replaceAll('-', '')}`;

const stopReasonOf = (blocks: ReplyBlock[]) =>
  blocks.some(({ type }) => type === 'tool_use') ? 'tool_use' : 'end_turn';

function newMessage(model: string) {
  return {
    id: newId('msg'),
    type: 'message',
    role: 'assistant',
    model,
    content: [],
    stop_reason: null,
    stop_sequence: null,
    usage: USAGE,
  };
}

async function hold(response: ServerResponse, until?: Promise<unknown>): Promise<void> {
  if (response.destroyed) return;
  const closed = once(response, 'close');
  await (until ? Promise.race([until, closed]) : closed);
}

export function writeJson(response: ServerResponse, body: unknown, status = 200, headers = {}): void {
  response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(body));
}

export function writeError(response: ServerResponse, { status, type, message, headers }: ErrorReply): void {
  // Clients would otherwise retry for minutes. A test that wants retries passes its own header.
  writeJson(response, { type: 'error', error: { type, message } }, status, {
    'x-should-retry': 'false',
    ...headers,
  });
}

export async function writeMessage(
  response: ServerResponse,
  model: string,
  blocks: ReplyBlock[],
): Promise<void> {
  const content: unknown[] = [];
  for (const block of blocks) {
    if (block.type === 'cut') return void response.destroy();
    if (block.type === 'stall') await hold(response, block.until);
    else if (block.type === 'text') content.push({ type: 'text', text: [block.text].flat().join('') });
    else if (block.type === 'thinking') content.push({ ...block, signature: 'scripted' });
    else content.push({ ...block, id: block.id ?? newId('toolu') });
  }
  writeJson(response, { ...newMessage(model), content, stop_reason: stopReasonOf(blocks) });
}

function streamedForm(block: Exclude<ReplyBlock, { type: 'stall' | 'cut' }>): {
  start: object;
  deltas: object[];
} {
  switch (block.type) {
    case 'text':
      return {
        start: { type: 'text', text: '' },
        deltas: [block.text].flat().map((text) => ({ type: 'text_delta', text })),
      };
    case 'thinking':
      return {
        start: { type: 'thinking', thinking: '', signature: '' },
        deltas: [
          { type: 'thinking_delta', thinking: block.thinking },
          { type: 'signature_delta', signature: 'scripted' },
        ],
      };
    case 'tool_use':
      return {
        start: { type: 'tool_use', id: block.id ?? newId('toolu'), name: block.name, input: {} },
        deltas: [{ type: 'input_json_delta', partial_json: JSON.stringify(block.input) }],
      };
  }
}

export async function writeStream(
  response: ServerResponse,
  model: string,
  blocks: ReplyBlock[],
): Promise<void> {
  const send = (type: string, fields: object = {}) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`);
  response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
  send('message_start', { message: newMessage(model) });

  // A block is closed only when the next begins, so a stall leaves the one before it half streamed.
  let index = -1;
  const closeBlock = () => index >= 0 && send('content_block_stop', { index });
  for (const block of blocks) {
    if (block.type === 'cut') return void response.destroy();
    if (block.type === 'stall') {
      await hold(response, block.until);
      continue;
    }
    closeBlock();
    index += 1;
    const { start, deltas } = streamedForm(block);
    send('content_block_start', { index, content_block: start });
    for (const delta of deltas) {
      if (response.destroyed) return;
      send('content_block_delta', { index, delta });
      if (block.type === 'text' && block.delayMs) await delay(block.delayMs);
    }
  }
  closeBlock();
  send('message_delta', { delta: { stop_reason: stopReasonOf(blocks), stop_sequence: null }, usage: USAGE });
  send('message_stop');
  response.end();
}
