import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { query, type SDKMessage, type SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import { cleanEnvironment } from '@ostral/testkit/clean-environment';
import { SCRIPTED_API_KEY } from '@ostral/testkit/scripted-model';

function isText(message: SDKMessage): boolean {
  if (message.type !== 'stream_event') return false;
  return message.event.type === 'content_block_delta' && message.event.delta.type === 'text_delta';
}

/** One conversation with nothing around the engine. Answers each turn's time to its first text, the first cold. */
export async function timeBareEngine(home: string, modelUrl: string, turns: number): Promise<number[]> {
  const prompt = new PassThrough({ objectMode: true });
  const times: number[] = [];
  let sentAt: number | undefined;

  function send(): void {
    const message: SDKUserMessage = {
      type: 'user',
      message: { role: 'user', content: 'Hello' },
      parent_tool_use_id: null,
    };
    sentAt = performance.now();
    prompt.write(message);
  }

  send();
  const env = cleanEnvironment(home, {
    ANTHROPIC_BASE_URL: modelUrl,
    ANTHROPIC_API_KEY: SCRIPTED_API_KEY,
    CLAUDE_CONFIG_DIR: join(home, 'bare-engine'),
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  });
  for await (const message of query({ prompt, options: { cwd: home, env, includePartialMessages: true } })) {
    if (sentAt !== undefined && isText(message)) {
      times.push(performance.now() - sentAt);
      sentAt = undefined;
    }
    if (message.type !== 'result') continue;
    if (sentAt !== undefined) throw new Error('The bare engine ended a turn without text');
    if (times.length < turns) send();
    else prompt.end();
  }
  return times;
}
