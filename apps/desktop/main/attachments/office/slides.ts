/*
 * Turns the bytes of a .pptx into Markdown, matching its XML with regular expressions instead of
 * building a tree. The presentation part gives the order of the slides, its relationships give the
 * path of each, and the paragraphs and tables found there become blocks under a numbered heading.
 * Entities are decoded only after the tags are stripped, so that an escaped < in the text is not
 * taken for markup.
 */
import { posix } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { markdownTable } from './markdown-table';

/** Far above any real slide; it keeps a crafted archive from filling the memory. */
const MAX_PART_BYTES = 32 * 1024 * 1024;
const NAMED_ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/**
 * The leading 0 serves both notations: x41 becomes 0x41 and 65 becomes 065, and Number reads both
 * as 65, an A.
 */
function decodeEntities(text: string): string {
  return text.replace(/&(?:#(x[\da-f]+|\d+)|(amp|lt|gt|quot|apos));/gi, (entity, code?: string, name = '') =>
    code ? String.fromCodePoint(Number(`0${code}`)) : (NAMED_ENTITIES[name] ?? entity),
  );
}

/** The elements of these names, in order. None of those asked for here nests within itself. */
function elements(xml: string, names: string): string[] {
  return xml.match(new RegExp(`<(${names})(?:\\s[^>]*?)?(?:/>|>.*?</\\1>)`, 'gs')) ?? [];
}

function attribute(element: string, name: string): string {
  return new RegExp(`\\s${name}="([^"]*)"`).exec(element)?.[1] ?? '';
}

function paragraphText(paragraph: string): string {
  const runs = elements(paragraph, 'a:t|a:br').map((run) =>
    run.startsWith('<a:br') ? '\n' : run.replace(/<[^>]*>/g, ''),
  );
  return decodeEntities(runs.join('')).trim();
}

function tableText(table: string): string {
  const cellText = (cell: string) => elements(cell, 'a:p').map(paragraphText).join(' ');
  return markdownTable(elements(table, 'a:tr').map((row) => elements(row, 'a:tc').map(cellText)));
}

function slideText(slide: string): string {
  // A match on a table takes in the paragraphs of its cells, so they do not appear a second time
  // as blocks of their own.
  return elements(slide, 'a:tbl|a:p')
    .flatMap((block) => (block.startsWith('<a:tbl') ? tableText(block) : paragraphText(block)) || [])
    .join('\n\n');
}

/** The text and tables of each slide, in the order of the show. */
export function pptxToMarkdown(bytes: Buffer): string {
  const parts = unzipSync(bytes, {
    filter: ({ name, originalSize }) =>
      /^ppt\/(slides\/[^/]+|(_rels\/)?presentation\.xml(\.rels)?)$/.test(name) &&
      originalSize <= MAX_PART_BYTES,
  });
  const read = (path: string) => strFromU8(parts[path] ?? new Uint8Array());
  const targets = new Map(
    elements(read('ppt/_rels/presentation.xml.rels'), 'Relationship').map((link) => [
      attribute(link, 'Id'),
      attribute(link, 'Target'),
    ]),
  );
  return elements(read('ppt/presentation.xml'), 'p:sldId')
    .flatMap((slideId, index) => {
      // Relative and absolute targets both end as ppt/slides/slide1.xml. An unknown id ends as
      // ppt, which reads as empty, so the slide is left out while the later ones keep their
      // numbers.
      const path = posix.resolve('/ppt', targets.get(attribute(slideId, 'r:id')) ?? '').slice(1);
      const text = slideText(read(path));
      return text ? `## Slide ${index + 1}\n\n${text}` : [];
    })
    .join('\n\n');
}
