import WordExtractor from 'word-extractor';
import { drawnData } from './drawn-data';
import { describeLeftOut, TEXT_ONLY_NOTE } from './left-out';
import { isPacked, readParts } from './packed-parts';
import { createWordReader } from './word-text';
import { childElements, parseXml } from './xml-tree';

/** The element that a part is. Word Online gives the files other names. */
const KIND = /^(?:\s|\ufeff|<[?!][^>]*>)*<(?:[^\s:>]+:)?(\w+)/;

export function docxToMarkdown(bytes: Buffer): string {
  const files = readParts(bytes, /^word\/(?:(?:_rels|charts|diagrams)\/)?[^/]+\.(?:xml|rels)$/);
  function partOf(kind: string) {
    const [path = '', xml] = [...files].find(([, text]) => KIND.exec(text)?.[1] === kind) ?? [];
    const links = files.get(`${path.replace('word/', 'word/_rels/')}.rels`);
    const addresses = childElements(links ? parseXml(links) : undefined).map(
      ({ attributes: { Id = '', Target = '' } }) => [Id, Target] as const,
    );
    return { root: xml ? parseXml(xml) : undefined, links: new Map(addresses) };
  }

  function notesOf(title: string, sign = '') {
    const { root, links } = partOf(title.toLowerCase());
    const byId = new Map(childElements(root).map((note) => [note.attributes['w:id'], note]));
    const notes: string[] = [];
    return {
      /** Takes the note in, and gives what stands for it in the text. */
      refer(id: string | undefined): string {
        const note = byId.get(id);
        if (!note) return '';
        const { 'w:initials': initials = '', 'w:author': author = '' } = note.attributes;
        const label = `[${sign}${initials}${notes.length + 1}]`;
        notes.push(`${`${label} ${author}`.trim()}: ${read(note, links)}`);
        return label;
      },
      print: () => (notes.length > 0 ? [`## ${title}`, ...notes] : []),
    };
  }

  const notes: Record<string, ReturnType<typeof notesOf>> = {
    'w:footnoteReference': notesOf('Footnotes', '^'),
    'w:endnoteReference': notesOf('Endnotes', '^e'),
    'w:commentReference': notesOf('Comments'),
  };
  const read = createWordReader(
    partOf('styles').root,
    partOf('numbering').root,
    ({ name, attributes }) => notes[name]?.refer(attributes['w:id']) ?? '',
    (path) => drawnData(`word/${path}`, files.get(`word/${path}`) ?? ''),
  );
  const { root, links } = partOf('document');
  if (!root) throw new Error('The file holds no document');
  const text = [read(root, links), ...Object.values(notes).flatMap((kind) => kind.print())]
    .filter(Boolean)
    .join('\n\n');
  const shown = [...files].flatMap(([path, xml]) => (path.endsWith('.xml') ? xml : []));
  return text && [...describeLeftOut(shown), text].join('\n\n');
}

/** The library writes this for a hyphen that is seen only where a line breaks. */
const HYPHEN = /(?<=\p{L})undefined(?=\p{L})/gu;

export async function docToMarkdown(buffer: Buffer): Promise<string> {
  // Of a newer format, under an old name.
  if (isPacked(buffer)) return docxToMarkdown(buffer);
  const document = await new WordExtractor().extract(buffer);
  const parts = {
    'Text boxes': document.getTextboxes({ includeHeadersAndFooters: false }),
    Footnotes: document.getFootnotes(),
    Endnotes: document.getEndnotes(),
    Comments: document.getAnnotations(),
  };
  const notes = Object.entries(parts).flatMap(([name, text]) =>
    text.trim() ? `## ${name}\n\n${text.trim()}` : [],
  );
  const text = [document.getBody().trim(), ...notes].join('\n\n').trim().replace(HYPHEN, '');
  return text && [TEXT_ONLY_NOTE, text].join('\n\n');
}
