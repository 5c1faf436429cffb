export interface StreamBlock {
  isError: boolean;
  frame: unknown;
}

function handleSseBlock(block: string): StreamBlock | null {
  const lines = block.split('\n');
  const valuesOf = (field: string) =>
    lines.filter((line) => line.startsWith(field)).map((line) => line.slice(field.length).trimStart());
  const isError = valuesOf('event:').some((name) => name.trim() === 'error');
  try {
    return { isError, frame: JSON.parse(valuesOf('data:').join('\n')) };
  } catch {
    return null;
  }
}

/** The blocks of an event stream whose data is JSON. Any other block, and an unfinished last one, is dropped. */
export async function* readStreamBlocks(body: AsyncIterable<Uint8Array>): AsyncGenerator<StreamBlock> {
  const decoder = new TextDecoder();
  let unfinished = '';
  for await (const chunk of body) {
    const blocks = (unfinished + decoder.decode(chunk, { stream: true })).split('\n\n');
    unfinished = blocks.pop() ?? '';
    yield* blocks.flatMap((block) => handleSseBlock(block) ?? []);
  }
}
