import { posix } from 'node:path';
import WordExtractor from 'word-extractor';
import { drawnData } from './drawn-data';
import { describeLeftOut, TEXT_ONLY_NOTE } from './left-out';
import { isPacked, readParts } from './packed-parts';
import { createWordReader } from './word-text';
import { childElements, find, findAll, isOn, parseXml, type XmlElement } from './xml-tree';

/** The element that a part is. Word Online gives the files other names. */
const KIND = /^(?:\s|\ufeff|<[?!][^>]*>)*<(?:[^\s:>]+:)?(\w+)/;

/** So much of the words that a comment is about finds them again. */
const shorten = (words: string) =>
  words.length > 100 ? `${words.slice(0, 60)} … ${words.slice(-30)}` : words;

/** Those that are shown. A file keeps others, such as its template's for a first page of its own. */
function shownEdges(root: XmlElement | undefined, settings: XmlElement | undefined, name: string): string[] {
  return findAll(root, 'w:sectPr').flatMap((section) => {
    const isShown: Record<string, boolean> = {
      first: isOn(find(section, 'w:titlePg')),
      even: isOn(find(settings, 'w:evenAndOddHeaders')),
    };
    return findAll(section, name).flatMap(({ attributes: { 'w:type': type = '', 'r:id': id = '' } }) =>
      (isShown[type] ?? true) ? id : [],
    );
  });
}

export function docxToMarkdown(bytes: Buffer): string {
  const files = readParts(bytes, /^word\/(?:(?:_rels|charts|diagrams)\/)?[^/]+\.(?:xml|rels)$/);
  /** Links may also begin at the top of the archive. */
  const pathOf = (target = '') => posix.resolve('/word', target).slice(1);
  function partAt(path: string) {
    const xml = files.get(path);
    const links = files.get(`${path.replace('word/', 'word/_rels/')}.rels`);
    const addresses = childElements(links ? parseXml(links) : undefined).map(
      ({ attributes: { Id = '', Target = '' } }) => [Id, Target] as const,
    );
    return { root: xml ? parseXml(xml) : undefined, links: new Map(addresses) };
  }
  const partOf = (kind: string) =>
    partAt([...files.keys()].find((path) => KIND.exec(files.get(path) ?? '')?.[1] === kind) ?? '');

  function notesOf(title: string, sign: string) {
    const { root, links } = partOf(title.toLowerCase());
    const byId = new Map(childElements(root).map((note) => [note.attributes['w:id'], note]));
    // Read last, or one would be among the words that another is about.
    const notes: (() => string)[] = [];
    return {
      /** Takes the note in, and gives what stands for it in the text. */
      refer(id: string | undefined, words = ''): string {
        const note = byId.get(id);
        if (!note) return '';
        const { 'w:initials': initials, 'w:author': author = initials } = note.attributes;
        const label = `[${sign}${notes.length + 1}]`;
        const about = words.trim() && `on "${shorten(words.trim())}"`;
        notes.push(() => `${[label, author, about].filter(Boolean).join(' ')}: ${read(note, links)}`);
        return label;
      },
      print: () => (notes.length > 0 ? [`## ${title}`, ...notes.map((print) => print())] : []),
    };
  }

  const notes: Record<string, ReturnType<typeof notesOf>> = {
    'w:footnoteReference': notesOf('Footnotes', '^'),
    'w:endnoteReference': notesOf('Endnotes', '^e'),
    'w:commentReference': notesOf('Comments', 'comment '),
  };
  const read = createWordReader(
    partOf('styles').root,
    partOf('numbering').root,
    ({ name, attributes }, words) => notes[name]?.refer(attributes['w:id'], words) ?? '',
    (target) => drawnData(pathOf(target), files.get(pathOf(target)) ?? ''),
  );
  const { root, links } = partOf('document');
  if (!root) throw new Error('The file holds no document');
  const settings = partOf('settings').root;
  /** The date, the number and the sender of a letter often stand there. */
  function readEdges(title: string, name: string): string[] {
    const texts = shownEdges(root, settings, name).flatMap((id) => {
      const edge = partAt(pathOf(links.get(id)));
      const text = edge.root ? read(edge.root, edge.links) : '';
      // Many have no more than the number of the page.
      return /[\p{L}\d]/u.test(text) ? text : [];
    });
    return texts.length > 0 ? [`## ${title}`, ...new Set(texts)] : [];
  }
  const text = [
    read(root, links),
    ...Object.values(notes).flatMap((kind) => kind.print()),
    ...readEdges('Headers', 'w:headerReference'),
    ...readEdges('Footers', 'w:footerReference'),
  ]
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
    Headers: document.getHeaders({ includeFooters: false }),
    Footers: document.getFooters(),
  };
  const notes = Object.entries(parts).flatMap(([name, text]) =>
    text.trim() ? `## ${name}\n\n${text.trim()}` : [],
  );
  const text = [document.getBody().trim(), ...notes].join('\n\n').trim().replace(HYPHEN, '');
  return text && [TEXT_ONLY_NOTE, text].join('\n\n');
}
