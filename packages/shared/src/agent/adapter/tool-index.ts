export interface ToolEntry {
  name: string;
  input: Record<string, unknown>;
}

export const hasKeys = (input: object) => Object.keys(input).length > 0;

/** The name and input of every tool call, so that a result can be matched to its call across turns. */
export class ToolIndex {
  private readonly entries = new Map<string, ToolEntry>();

  /** The first entry stays, unless it was made while the input was still streaming. */
  register(toolUseId: string, name: string, input: ToolEntry['input']): void {
    const known = this.entries.get(toolUseId);
    if (!known || (!hasKeys(known.input) && hasKeys(input))) this.entries.set(toolUseId, { name, input });
  }

  getEntry(toolUseId: string): ToolEntry | undefined {
    return this.entries.get(toolUseId);
  }

  has(toolUseId: string): boolean {
    return this.entries.has(toolUseId);
  }
}
