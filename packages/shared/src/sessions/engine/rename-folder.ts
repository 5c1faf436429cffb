const THOUGHT = '"type":"thinking"';

/** Has a JSON text name another folder in place of this one, but not of one whose name only begins like it. */
export function renameFolder(json: string, from: string, to: string): string {
  const [former, current] = [from, to].map((path) => JSON.stringify(path).slice(1, -1)) as [string, string];
  return json.replaceAll(former, (match: string, offset: number) =>
    /[\w-]/.test(json.charAt(offset + match.length)) ? match : current,
  );
}

/** The same for a row of an engine's transcript. What the model thought is signed, and stays as it was. */
export function renameFolderInRow(line: string, from: string, to: string): string {
  return line.includes(THOUGHT) ? line : renameFolder(line, from, to);
}
