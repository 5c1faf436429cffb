import { isRecord } from '@ostral/core/json/is-record';
import { optionalString } from '@ostral/core/json/loose-values';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';

export interface PreviewItem {
  /** Empty for an entry that names no file. Such an entry keeps its place and never loads. */
  src: string;
  label?: string;
}

/** The body of an HTML, image or PDF preview block. A lone `src` becomes the only item. */
interface PreviewBlockSpec {
  title?: string;
  items: PreviewItem[];
}

function toPreviewItem(entry: unknown): PreviewItem {
  return isRecord(entry)
    ? { src: optionalString(entry.src) ?? '', label: optionalString(entry.label) }
    : { src: '' };
}

function previewBlockItems({ items, src }: Record<string, unknown>): PreviewItem[] {
  if (Array.isArray(items) && items.length > 0) return items.map(toPreviewItem);
  return typeof src === 'string' && src ? [{ src }] : [];
}

export function parsePreviewBlockSpec(text: string): PreviewBlockSpec | undefined {
  const body = parseJsonObject(text) ?? {};
  const items = previewBlockItems(body);
  return items.length > 0 ? { title: optionalString(body.title), items } : undefined;
}
