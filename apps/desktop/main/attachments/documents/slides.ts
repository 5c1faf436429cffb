/*
 * Turns the packed XML of a presentation into markdown. pptxToMarkdown unpacks the parts, follows
 * the relationships from the presentation to its slides and on to their notes, comments and
 * drawings, and joins what the text functions return. Most of these search the XML as a string;
 * comments are parsed into a tree, to tell a comment's own words from its replies. An empty string
 * stands for nothing to say and is filtered out before joining.
 */
import { posix } from 'node:path';
import { formatCount } from '@ostral/core/text/format-count';
import { tickOf, withSigns } from '@ostral/core/text/symbol-fonts';
import { drawnData } from './drawn-data';
import { describeLeftOut } from './left-out';
import { MERGED, markdownTable } from './markdown-table';
import { markText } from './marked-text';
import { readParts } from './packed-parts';
import { attribute, decodeEntities, elements } from './xml-elements';
import { childElements, findAll, parseXml, type XmlElement } from './xml-tree';

/**
 * Tested against a run's properties. A baseline of "30000" is raised and one of "-25000" lowered,
 * while "0" matches neither.
 */
const LOOKS = {
  s: /\sstrike="(?!noStrike)/,
  sup: /\sbaseline="[1-9]/,
  sub: /\sbaseline="-/,
  u: /\su="(?!none)/,
  mark: /<a:highlight\b/,
};

const fontOf = (properties: string, name: string) =>
  attribute(elements(properties, name)[0] ?? '', 'typeface');

function runText(run: string): string {
  if (run.startsWith('<a:br')) return '\n';
  const [properties = ''] = elements(run, 'a:rPr');
  // Tags are removed before entities are decoded, or a typed "&lt;b&gt;" would turn into a tag and
  // be lost. The replacement below takes only a character with a blank or an edge on both sides,
  // so the "ü" in "für" stays.
  const text = withSigns(decodeEntities(run.replace(/<[^>]*>/g, '')), fontOf(properties, 'a:latin'));
  // An arrow is stored as "à", and the words that were typed behind it keep its second font.
  const withArrows = text.replace(/(?<!\S)[\u0080-\u00ff\uf020-\uf0ff](?!\S)/g, (letter) =>
    withSigns(letter, fontOf(properties, 'a:sym')),
  );
  return markText(withArrows, properties, LOOKS);
}

function paragraphText(paragraph: string): string {
  const [bullet = ''] = elements(paragraph, 'a:buChar');
  const tick = tickOf(decodeEntities(attribute(bullet, 'char')), fontOf(paragraph, 'a:buFont'));
  const text = elements(paragraph, 'a:r|a:fld|a:br|a:t').map(runText).join('').trim();
  // Without text, even a paragraph with a tick gives an empty string, so that callers can drop it.
  return text && [tick, text].filter(Boolean).join(' ');
}

function tableText(table: string): string {
  function cellText(cell: string): string {
    const [properties = ''] = /^<[^>]*>/.exec(cell) ?? [];
    // A cell covered by a merge still gives a marker, which keeps the columns of its row in line.
    if (/\shMerge="(?:1|true)"/.test(properties)) return MERGED.across;
    if (/\svMerge="(?:1|true)"/.test(properties)) return MERGED.down;
    return elements(cell, 'a:p').map(paragraphText).filter(Boolean).join('\n');
  }
  return markdownTable(elements(table, 'a:tr').map((row) => elements(row, 'a:tc').map(cellText)));
}

const AUTO_NUMBER = /\stype="(arabic|alpha|roman)(Lc|Uc)?(ParenBoth|ParenR|Period|Plain)"/;
const NUMBER_FORMATS: Record<string, string> = { arabic: '', alpha: 'Letter', roman: 'Roman' };

/** The number of a paragraph with text. `counts` has how far each depth has come in the same box. */
function numberText(paragraph: string, counts: number[]): string {
  const [properties = ''] = elements(paragraph, 'a:pPr');
  const depth = Number(attribute(properties, 'lvl'));
  const [numbering = ''] = elements(properties, 'a:buAutoNum');
  const [, kind = '', letters, sign] = AUTO_NUMBER.exec(numbering) ?? [];
  // Read before the splice, which drops this depth and all deeper ones. Points at depths 0, 1 and
  // 0 that start at 4 leave the counts [4], [4, 4] and [5], so a later point at depth 1 starts
  // anew.
  const last = counts[depth];
  counts.splice(depth);
  if (!kind) return '';
  // A paragraph without a number has returned by now with its count dropped, so the next numbered
  // one at that depth begins at startAt, or at 1.
  const count = last === undefined ? Number(attribute(numbering, 'startAt') || 1) : last + 1;
  counts[depth] = count;
  const number = formatCount(count, `${letters === 'Uc' ? 'upper' : 'lower'}${NUMBER_FORMATS[kind]}`);
  return { ParenBoth: `(${number})`, ParenR: `${number})`, Period: `${number}.` }[sign ?? ''] ?? number;
}

/** Of anything that was drawn, also on a sheet. */
export function slideText(slide: string): string {
  const counts: number[] = [];
  // For a new kind of shape, old programs have a picture, or a text that only says so.
  return elements(slide.replace(/<mc:Fallback\b.*?<\/mc:Fallback>/gs, ''), 'a:bodyPr|a:tbl|a:p')
    .flatMap((block) => {
      if (block.startsWith('<a:tbl')) return tableText(block) || [];
      // Begins the text of each box.
      if (block.startsWith('<a:bodyPr')) counts.length = 0;
      // Only a paragraph with text reaches numberText, so an empty one between two points neither
      // takes a number nor ends the list.
      const text = paragraphText(block);
      return text ? [numberText(block, counts), text].filter(Boolean).join(' ') : [];
    })
    .join('\n\n');
}

/** What the presenter wrote below a slide, without the slide number and date that the page repeats. */
function notesText(notesPage: string): string {
  const body = elements(notesPage, 'p:sp').find((shape) => /<p:ph\s[^>]*type="body"/.test(shape)) ?? '';
  const text = slideText(body);
  return text && `### Notes\n\n${text}`;
}

const wordsOf = (element: XmlElement): string =>
  element.children.map((child) => (typeof child === 'string' ? child : wordsOf(child))).join('');

/** `authors` has their names by their ids. */
function commentsText(xml: string, authors: Map<string, string>): string {
  // Newer versions write paragraphs, and put the replies before the comment's own words.
  const linesOf = (comment: XmlElement): string[] => {
    // Only direct children are taken, which keeps the words of replies out of the comment's own
    // line.
    const words = childElements(comment).filter(({ name }) => /:(?:text|txBody)$/.test(name));
    const text = words.map(wordsOf).join(' ').trim();
    const line = [authors.get(comment.attributes.authorId ?? ''), text].filter(Boolean).join(': ');
    // A comment without words gives no line, but its replies are kept.
    return [...(text ? [line] : []), ...findAll(comment, 'p188:reply').flatMap(linesOf)];
  };
  const lines = xml ? childElements(parseXml(xml)).flatMap(linesOf) : [];
  return lines.length > 0 ? ['### Comments', ...lines].join('\n\n') : '';
}

/** The text, tables, notes and comments of each slide, in the order of the show. */
export function pptxToMarkdown(bytes: Buffer): string {
  const parts = readParts(
    bytes,
    /^ppt\/(?:(?:slides|notesSlides|comments|charts|diagrams)\/|(?:_rels\/)?[^/]+\.(?:xml|rels)$)/,
  );
  const read = (path: string) => parts.get(path) ?? '';

  function linksOf(path: string): { id: string; path: string }[] {
    // A target is relative to the folder of its part: from ppt/slides, "../charts/chart1.xml"
    // becomes "ppt/charts/chart1.xml", the form of the keys in `parts`.
    const { dir, base } = posix.parse(path);
    return elements(read(`${dir}/_rels/${base}.rels`), 'Relationship').map((link) => ({
      id: attribute(link, 'Id'),
      path: posix.resolve(`/${dir}`, attribute(link, 'Target')).slice(1),
    }));
  }

  const authors = new Map(
    ['ppt/commentAuthors.xml', 'ppt/authors.xml']
      .flatMap((path) => elements(read(path), 'p:cmAuthor|p188:author'))
      .map((author) => [attribute(author, 'id'), decodeEntities(attribute(author, 'name'))]),
  );
  const slides = new Map(linksOf('ppt/presentation.xml').map(({ id, path }) => [id, path]));
  // The list in the presentation sets the order, not the file names. The index counts slides
  // without text too: if the second of three is empty, the headings are 1 and 3.
  const texts = elements(read('ppt/presentation.xml'), 'p:sldId').flatMap((slideId, index) => {
    const path = slides.get(attribute(slideId, 'r:id')) ?? '';
    const linked = (folder: string) => linksOf(path).find((link) => link.path.startsWith(folder))?.path ?? '';
    const slide = read(path);
    const text = [
      slideText(slide),
      ...linksOf(path).map((link) => drawnData(link.path, read(link.path))),
      notesText(read(linked('ppt/notesSlides/'))),
      commentsText(read(linked('ppt/comments/')), authors),
    ].filter(Boolean);
    if (text.length === 0) return [];
    const hidden = /<p:sld\s[^>]*\bshow="(?:0|false)"/.test(slide)
      ? ['(hidden slide, left out of the show)']
      : [];
    return [`## Slide ${index + 1}`, ...hidden, ...text].join('\n\n');
  });
  // Checked first, so that what describeLeftOut says never stands without a slide.
  if (texts.length === 0) return '';
  const shown = [...parts].flatMap(([path, xml]) => (/^ppt\/slides\/[^/]+\.xml$/.test(path) ? xml : []));
  return [...describeLeftOut(shown), ...texts].join('\n\n');
}
