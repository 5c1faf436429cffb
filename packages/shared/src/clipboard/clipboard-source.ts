/** Runs a clipboard tool and gives its trimmed output, or null when it is missing, fails or takes too long. */
export type ClipboardTool = (command: string, args: string[], encoding?: 'base64') => Promise<string | null>;

/** One platform's way into the system clipboard. */
export interface ClipboardSource {
  readFilePaths(run: ClipboardTool): Promise<string[]>;
  /** The copied picture as PNG. */
  readPicture(run: ClipboardTool): Promise<Buffer | null>;
}

export function toLines(output: string | null): string[] {
  return output ? output.split(/\r?\n/) : [];
}

export function fromBase64(output: string | null): Buffer | null {
  return output ? Buffer.from(output, 'base64') : null;
}
