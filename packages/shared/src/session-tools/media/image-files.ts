import { writeFile } from 'node:fs/promises';
import { truncate } from '@ostral/core/text/truncate';
import { createUniqueFile } from '../downloads/file-names';

const IMAGE_DOWNLOAD_TIMEOUT_MS = 120_000;
const MAX_TITLE_LENGTH = 80;

/** Answers the file's path. The URL comes from the backend, not from the agent, so it may well be a local one. */
export async function saveImage(url: string, dir: string, name: string, modelName: string): Promise<string> {
  const response = await fetch(url, { signal: AbortSignal.timeout(IMAGE_DOWNLOAD_TIMEOUT_MS) });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const bytes = await response.bytes();
  const { path, handle } = await createUniqueFile(dir, name);
  await handle.writeFile(bytes).finally(() => handle.close());
  // It only lets a preview name the model.
  await writeFile(`${path}.meta.json`, JSON.stringify({ model: modelName })).catch(() => undefined);
  return path;
}

/** The block that shows the images, with the instruction to copy it into the answer. */
export function describeImagePreview(paths: string[], prompt: string, model: string): string {
  const title = truncate(prompt, MAX_TITLE_LENGTH, '');
  const spec =
    paths.length === 1
      ? { src: paths[0], title, model }
      : { title, model, items: paths.map((src, index) => ({ src, label: `Variation ${index + 1}` })) };
  return `Output this exact image-preview block:\n\n\`\`\`image-preview\n${JSON.stringify(spec)}\n\`\`\``;
}
