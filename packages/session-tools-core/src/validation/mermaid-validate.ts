import { parseDiagram } from '@ostral/mermaid/parse';
import { type ToolResponse, textResponse } from '../tool-response';

function verdict(fields: { valid: boolean } & Record<string, unknown>): ToolResponse {
  return textResponse(JSON.stringify(fields, null, 2), !fields.valid);
}

/** Uses the parser of the transcript's renderer, so what passes here is what gets drawn. */
export async function handleMermaidValidate(
  { code }: { code: string },
  guidePath: string,
): Promise<ToolResponse> {
  try {
    parseDiagram(code);
    return verdict({ valid: true, message: 'Diagram syntax is valid' });
  } catch (error) {
    return verdict({
      valid: false,
      error: (error instanceof Error && error.message) || 'Unknown parse error',
      suggestion: `Check the syntax against ${guidePath}`,
    });
  }
}
