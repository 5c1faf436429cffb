import { randomUUID } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { commandExists } from '../../process/command-exists';

export interface PdfPages {
  count: number;
  /** The pages that were asked for, as a PDF. */
  part?: Uint8Array;
}

export type TakePdfPages = (bytes: Uint8Array, range?: string) => Promise<PdfPages>;

interface PdfPagesContext {
  sdkCwd: string;
  /** For the parts. */
  pagesFolder: string;
  takePdfPages?: TakePdfPages;
}

type ToolInput = Record<string, unknown>;

/** What the provider takes at once. Of a longer PDF the engine would say that it was read, and show nothing. */
const MAX_PAGES = 100;

/** The engine reads a part of a PDF only with poppler, which few users have. Elsewhere it gets that as a PDF of its own. Gives the reason where the call is to be refused. */
export async function choosePdfPages(
  toolName: string,
  input: ToolInput,
  { sdkCwd, pagesFolder, takePdfPages }: PdfPagesContext,
): Promise<ToolInput | string> {
  const { file_path: path, pages, ...others } = input;
  if (!takePdfPages || toolName !== 'Read' || typeof path !== 'string' || !/\.pdf$/i.test(path)) return input;
  if (await commandExists('pdftoppm', process.env.PATH ?? '')) return input;
  try {
    const range = typeof pages === 'string' ? pages : undefined;
    const { count, part } = await takePdfPages(await readFile(resolve(sdkCwd, path)), range);
    if (!part)
      return range || count > MAX_PAGES
        ? `This PDF has ${count} pages. Read some of them, as with pages: "1-20".`
        : input;
    // Two clients' reports can have one name, and be read at once.
    const folder = join(pagesFolder, randomUUID());
    await mkdir(folder, { recursive: true });
    const file = join(folder, `Pages ${range} of ${basename(path)}`);
    await writeFile(file, part);
    return { ...others, file_path: file };
  } catch {
    // The engine or the provider says what is wrong with the file, such as a password.
    return { ...others, file_path: path };
  }
}
