import type { IncomingHttpHeaders } from 'node:http';
import type { MessageCreateParams, MessageParam } from '@anthropic-ai/sdk/resources/messages';
import { type LoopbackServer, readBody, startLoopbackServer } from './loopback-server';
import { apiError, blocksOf, isErrorReply, type Reply } from './scripted-model/reply';
import { writeError, writeJson, writeMessage, writeStream } from './scripted-model/write-reply';

export { apiError, cut, type Reply, stall, text, thinking, toolUse } from './scripted-model/reply';

export const SCRIPTED_API_KEY = 'sk-ant-api03-scripted-model-key';

const MODEL_IDS = ['claude-opus-4-8', 'claude-opus-4-7', 'claude-sonnet-4-6', 'claude-haiku-4-5-20251001'];

export interface RecordedRequest {
  method: string;
  path: string;
  headers: IncomingHttpHeaders;
}

export interface ModelRequest extends RecordedRequest {
  body: MessageCreateParams;
  /** The body as sent, for `toContain`. */
  raw: string;
  /** Settles when the answer has ended or the caller has gone away. */
  closed: Promise<void>;
}

export type Responder = (request: ModelRequest) => Reply | undefined | Promise<Reply | undefined>;

export interface ScriptedModel extends LoopbackServer {
  /** Every request, whatever its path. */
  seen: RecordedRequest[];
  /** Every call of the Messages API. */
  requests: ModelRequest[];
  /** The calls that are steps of an agent's turn, as opposed to titles, summaries and probes. */
  turns: ModelRequest[];
  /** Queues the answers to the next steps of agent turns, one each. */
  script(...replies: Array<Reply | Responder>): void;
  /** Sees every call before the script does, and passes by answering nothing. Returns its removal. */
  intercept(responder: Responder): () => void;
}

/** A path as it stands in a request's `raw`, which doubles each "\". */
export const inRaw = (path: string) => JSON.stringify(path).slice(1, -1);

function isAgentStep({ stream, tools }: MessageCreateParams): boolean {
  return Boolean(stream && tools?.length);
}

function modelInfo(id: string) {
  return {
    type: 'model',
    id,
    display_name: id,
    created_at: '2026-01-01T00:00:00Z',
    max_input_tokens: 200_000,
    max_tokens: 64_000,
  };
}

/**
 * The Messages API on loopback. With nothing scripted, an agent's step is answered "Done." and any other
 * call "Scripted reply". Given an `apiKey`, it refuses every other key.
 */
export async function startScriptedModel({ apiKey }: { apiKey?: string } = {}): Promise<ScriptedModel> {
  const seen: RecordedRequest[] = [];
  const requests: ModelRequest[] = [];
  const turns: ModelRequest[] = [];
  const queue: Array<Reply | Responder> = [];
  const interceptors = new Set<Responder>();

  async function replyTo(request: ModelRequest): Promise<Reply> {
    for (const interceptor of interceptors) {
      const reply = await interceptor(request);
      if (reply !== undefined) return reply;
    }
    if (!isAgentStep(request.body)) return 'Scripted reply';
    const next = queue.shift();
    return (typeof next === 'function' ? await next(request) : next) ?? 'Done.';
  }

  const server = await startLoopbackServer(async (incoming, response) => {
    const { method = 'GET', headers, url = '/' } = incoming;
    const path = url.replace(/\?.*/, '');
    const raw = await readBody(incoming).then(String, () => undefined);
    if (raw === undefined) return;
    seen.push({ method, path, headers });

    if (apiKey && headers['x-api-key'] !== apiKey && headers.authorization !== `Bearer ${apiKey}`) {
      return writeError(response, apiError(401, 'authentication_error', 'invalid x-api-key'));
    }
    if (path.endsWith('/v1/models')) {
      return writeJson(response, {
        data: MODEL_IDS.map(modelInfo),
        has_more: false,
        first_id: MODEL_IDS[0],
        last_id: MODEL_IDS.at(-1),
      });
    }
    if (path.endsWith('/v1/messages/count_tokens'))
      return writeJson(response, { input_tokens: Math.ceil(raw.length / 4) });
    if (!path.endsWith('/v1/messages'))
      return writeError(response, apiError(404, 'not_found_error', 'Not found'));

    const body: MessageCreateParams = JSON.parse(raw);
    const closed = new Promise<void>((resolve) => response.once('close', resolve));
    const request = { method, path, headers, body, raw, closed };
    requests.push(request);
    if (isAgentStep(body)) turns.push(request);

    const reply = await replyTo(request);
    if (isErrorReply(reply)) return writeError(response, reply);
    await (body.stream ? writeStream : writeMessage)(response, body.model, blocksOf(reply));
  });

  return {
    ...server,
    seen,
    requests,
    turns,
    script: (...replies) => void queue.push(...replies),
    intercept(responder) {
      interceptors.add(responder);
      return () => interceptors.delete(responder);
    },
  };
}

function toolResultsOf({ content }: MessageParam): string[] {
  const results: string[] = [];
  for (const block of typeof content === 'string' ? [] : content) {
    if (block.type !== 'tool_result') continue;
    const parts = block.content ?? '';
    results.push(
      typeof parts === 'string'
        ? parts
        : parts.map((part) => (part.type === 'text' ? part.text : '')).join(''),
    );
  }
  return results;
}

/** The text of the newest tool results in a request: what the model was told its calls returned. */
export function lastToolResults({ body }: ModelRequest): string[] {
  return body.messages.map(toolResultsOf).findLast((results) => results.length > 0) ?? [];
}
