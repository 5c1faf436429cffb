import { posix } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { markdownTable } from './markdown-table';
import { attribute, elements } from './xml-elements';

/** Far above any real slide; it keeps a crafted archive from filling the memory. */
const MAX_PART_BYTES = 32 * 1024 * 1024;
const NAMED_ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

function decodeEntities(text: string): string {
  return text.replace(/&(?:#(x[\da-f]+|\d+)|(amp|lt|gt|quot|apos));/gi, (entity, code?: string, name = '') =>
    code ? String.fromCodePoint(Number(`0${code}`)) : (NAMED_ENTITIES[name] ?? entity),
  );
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
  return elements(slide, 'a:tbl|a:p')
    .flatMap((block) => (block.startsWith('<a:tbl') ? tableText(block) : paragraphText(block)) || [])
    .join('\n\n');
}

/** What the presenter wrote below a slide, without the slide number and date that the page repeats. */
function notesText(notesPage: string): string {
  const body = elements(notesPage, 'p:sp').find((shape) => /<p:ph\s[^>]*type="body"/.test(shape)) ?? '';
  const text = slideText(body);
  return text && `### Notes\n\n${text}`;
}

/** Newer versions write them as paragraphs. */
function commentsText(comments: string): string {
  const text = elements(comments, 'p:text|a:p')
    .flatMap((comment) => decodeEntities(comment.replace(/<[^>]*>/g, '')).trim() || [])
    .join('\n\n');
  return text && `### Comments\n\n${text}`;
}

/** The text, tables, notes and comments of each slide, in the order of the show. */
export function pptxToMarkdown(bytes: Buffer): string {
  const parts = unzipSync(bytes, {
    filter: ({ name, originalSize }) =>
      /^ppt\/((slides|notesSlides|comments)\/|(_rels\/)?presentation\.xml(\.rels)?$)/.test(name) &&
      originalSize <= MAX_PART_BYTES,
  });
  const read = (path: string) => strFromU8(parts[path] ?? new Uint8Array());

  function linksOf(path: string): { id: string; path: string }[] {
    const { dir, base } = posix.parse(path);
    return elements(read(`${dir}/_rels/${base}.rels`), 'Relationship').map((link) => ({
      id: attribute(link, 'Id'),
      path: posix.resolve(`/${dir}`, attribute(link, 'Target')).slice(1),
    }));
  }

  const slides = new Map(linksOf('ppt/presentation.xml').map(({ id, path }) => [id, path]));
  return elements(read('ppt/presentation.xml'), 'p:sldId')
    .flatMap((slideId, index) => {
      const path = slides.get(attribute(slideId, 'r:id')) ?? '';
      const linked = (folder: string) =>
        linksOf(path).find((link) => link.path.startsWith(folder))?.path ?? '';
      const text = [
        slideText(read(path)),
        notesText(read(linked('ppt/notesSlides/'))),
        commentsText(read(linked('ppt/comments/'))),
      ].filter(Boolean);
      return text.length > 0 ? [`## Slide ${index + 1}`, ...text].join('\n\n') : [];
    })
    .join('\n\n');
}
