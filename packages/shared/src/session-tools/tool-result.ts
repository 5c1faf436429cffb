import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { jsonForAgent } from '@ostral/core/text/time-for-agent';
import type { ToolResponse } from '@ostral/session-tools-core/tool-response';

/** The answer of a tool handler. An expected failure is an answer too, with `isError` set: handlers do not throw. */
export type ToolResult = {
  content: { type: 'text'; text: string }[];
  isError?: boolean;
};

export function textResult(text: string): ToolResult {
  return { content: [{ type: 'text', text }] };
}

export function jsonResult(value: unknown): ToolResult {
  return textResult(jsonForAgent(value));
}

/** For what others wrote. */
export function quotedJsonResult(value: unknown): ToolResult {
  return textResult(withoutSpecialTags(JSON.stringify(value)));
}

export function errorResult(text: string): ToolResult {
  return { ...textResult(text), isError: true };
}

/** Drops the empty structured part of a response, which the engine would show the model in place of the text. */
export function convertResult({ content, isError }: ToolResponse): ToolResult {
  return { content, ...(isError && { isError }) };
}
