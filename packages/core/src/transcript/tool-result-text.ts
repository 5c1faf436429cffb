import type { ToolResultBlock } from './content-block';

export function toolResultText(result: ToolResultBlock | undefined): string {
  const content = result?.content ?? '';
  if (typeof content === 'string') return content;
  return content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n');
}

/** What a failed call said, without the tag that the engine wraps it in for the model. */
export function toolErrorText(result: ToolResultBlock | undefined): string | undefined {
  if (!result?.is_error) return undefined;
  return (
    toolResultText(result)
      .replace(/<\/?tool_use_error>/g, '')
      .trim() || 'The tool call failed.'
  );
}
