import type { FileAttachment } from '@ostral/core/files/file-attachment';

type Named = Pick<FileAttachment, 'name'>;

/** Numbered on from the highest of its kind, such as "pasted-text-4.txt". */
export function nextPastedName(
  kind: 'image' | 'file' | 'text' | 'html',
  extension: string,
  taken: readonly Named[],
): string {
  const pattern = new RegExp(`^pasted-${kind}-(\\d+)\\.`);
  const highest = Math.max(0, ...taken.map(({ name }) => Number(pattern.exec(name)?.[1] ?? 0)));
  return `pasted-${kind}-${highest + 1}.${extension}`;
}

/** The platform calls every copied picture "image". */
export const isUnnamed = ({ name }: Pick<File, 'name'>) => name === '' || /^image\.\w+$/.test(name);

/** A copied file keeps its name. */
export function namePastedFile(file: Pick<File, 'name' | 'type'>, taken: readonly Named[]): string {
  const { name, type } = file;
  if (!isUnnamed(file)) return name;
  const imageFormat = /^image\/(\w+)/.exec(type)?.[1];
  return imageFormat ? nextPastedName('image', imageFormat, taken) : nextPastedName('file', 'bin', taken);
}
