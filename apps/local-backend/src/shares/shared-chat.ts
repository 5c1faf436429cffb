import { setImmediate } from 'node:timers/promises';
import { isRecord } from '@ostral/core/json/is-record';
import { asTyped } from '@ostral/core/mentions/mention-tokens';
import { type AskedQuestion, parseAskUserQuestionInput } from '@ostral/core/tools/ask-user-question';
import { parseAskUserQuestionAnswers } from '@ostral/core/tools/ask-user-question-answers';
import { getToolDisplayName, shouldHideTool } from '@ostral/core/tools/tool-display-names';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf, toolResultsOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { isFromUser, isTopLevelMessage } from '@ostral/core/transcript/turns';
import { parseWorkResultToolCall, type WorkResultArtifact } from '@ostral/core/work-results/work-result';
import { recognizeWorkResultLink } from '@ostral/core/work-results/work-result-link';
import { html, raw } from 'hono/html';
import { z } from 'zod';
import type { Markup } from '../http/page';
import { SHARED_CHAT_STYLE } from './shared-chat-style';

/** Everything else in the payload is kept as it came. */
export const sharedChat = z.looseObject({
  id: z.string().min(1),
  name: z.string().optional(),
  entries: z.array(z.custom<SessionEntry>(isRecord)),
});

function renderQuestions(questions: AskedQuestion[], result: string): Markup {
  const answers = parseAskUserQuestionAnswers(result, questions);
  return html`<dl class="questions">${questions.map(
    ({ question }, index) =>
      html`<div><dt>${question}</dt><dd>${answers[index]?.join(', ') || 'No answer'}</dd></div>`,
  )}</dl>`;
}

/** Like the application's: how many there were, and the last one's name. */
function renderTools(names: string[]): Markup {
  return html`<details class="tools">
    <summary><span class="count">${names.length}</span> ${names.at(-1)}</summary>
    <ul>${names.map((name) => html`<li>${name}</li>`)}</ul>
  </details>`;
}

/** What the agent delivered. The file or the address itself is not shared. */
function renderResult(result: WorkResultArtifact): Markup {
  const name =
    result.variant === 'file'
      ? result.filePath.replace(/^.*[\\/]/, '')
      : recognizeWorkResultLink(result.url).serviceLabel;
  return html`<p class="result">${result.title || name}</p>`;
}

function nameOf({ name, toolDisplayMeta }: ToolUseBlock): string {
  return toolDisplayMeta?.displayName || getToolDisplayName(name);
}

/** What the user and the agent said. Tools are only named: their inputs and results may hold secrets. */
export async function renderSharedChat({ entries }: z.output<typeof sharedChat>): Promise<Markup> {
  // Most runs show no shared chat.
  const { markdownToHtml } = await import('./markdown-to-html');
  const results = toolResultsOf(entries);
  const parts: Markup[] = [];
  let tools: string[] = [];
  function add(part: Markup): void {
    if (tools.length > 0) parts.push(renderTools(tools));
    tools = [];
    parts.push(part);
  }

  for (const entry of entries.filter(isTopLevelMessage)) {
    if (entry.type === 'user' && !isFromUser(entry)) continue;
    const files = entry.type === 'user' ? (entry.ostral?.attachments ?? []) : [];
    for (const { name } of files) add(html`<section class="user" aria-label="File">${name}</section>`);
    for (const block of blocksOf(entry)) {
      if (block.type === 'tool_use') {
        const asked = parseAskUserQuestionInput(block.name, block.input);
        const result = parseWorkResultToolCall(block.name, block.input);
        if (asked) add(renderQuestions(asked.questions, toolResultText(results.get(block.id))));
        else if (result) add(renderResult(result));
        else if (!shouldHideTool(block.name)) tools.push(nameOf(block));
      } else if (block.type === 'text' && block.text.trim()) {
        const isUser = entry.type === 'user';
        const words = raw(markdownToHtml(isUser ? asTyped(block.text) : block.text, isUser));
        add(
          html`<section class="${entry.type}" aria-label="${isUser ? 'User' : 'Ostral'}">${words}</section>`,
        );
      }
    }
    // The application runs in this process too.
    await setImmediate();
  }
  if (tools.length > 0) parts.push(renderTools(tools));
  return html`<style>${raw(SHARED_CHAT_STYLE)}</style>
    <p>A read-only copy of a chat in Ostral. This link opens only on this computer.</p>
    ${parts}`;
}
