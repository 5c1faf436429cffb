import { strToU8, zipSync } from 'fflate';
import mammoth from 'mammoth';
import TurndownService from 'turndown';
import WordExtractor from 'word-extractor';
import { describeLeftOut, TEXT_ONLY_NOTE } from './left-out';
import { markdownTable } from './markdown-table';
import { MARK_NAMES, MARKS } from './marked-text';
import { readParts } from './packed-parts';
import { writeParagraphNumbers } from './paragraph-numbers';
import { attribute, elements } from './xml-elements';

// XML cannot hold these characters, so no document text is mistaken for them.
const CELL_END = '\u001f';
const ROW_END = '\u001e';
/** Once for each further row over which a merged cell extends. */
const ROW_BELOW = '\u001d';

function rowsToTable(content: string): string {
  /** For each column, how many further rows a cell above extends over. */
  const rowsBelow: number[] = [];
  const rows = content.split(ROW_END).slice(0, -1);
  return markdownTable(
    rows.map((row) => {
      const placed: string[] = [];
      const passMergedCells = () => {
        for (let below = rowsBelow[placed.length]; below; below = rowsBelow[placed.length]) {
          rowsBelow[placed.length] = below - 1;
          placed.push('');
        }
      };
      for (const cell of row.split(CELL_END).slice(0, -1)) {
        passMergedCells();
        const parts = cell.split(ROW_BELOW);
        rowsBelow[placed.length] = parts.length - 1;
        placed.push(parts.join('').trim().replace(/\n+/g, ' '));
      }
      passMergedCells();
      return placed;
    }),
  );
}

interface HtmlNode {
  nodeName?: string;
  getAttribute?: (name: string) => string | null;
}

function convertTablePart(content: string, node: HtmlNode): string | undefined {
  const { nodeName } = node;
  if (nodeName === 'TD' || nodeName === 'TH') {
    // A merged cell stands in the first of its places, and the others stay empty, or the next would stand in them.
    const extent = (name: string) => Number(node.getAttribute?.(name)) || 1;
    const end = ROW_BELOW.repeat(extent('rowspan') - 1) + CELL_END;
    return content + end.repeat(extent('colspan'));
  }
  if (nodeName === 'TR') return content + ROW_END;
  return nodeName === 'TABLE' ? `\n\n${rowsToTable(content)}\n\n` : undefined;
}

const showBox = (box: HtmlNode) => (typeof box.getAttribute?.('checked') === 'string' ? '[x]' : '[ ]');

const turndown = new TurndownService({
  headingStyle: 'atx',
  bulletListMarker: '-',
  // An empty cell still holds its column.
  blankReplacement: (content, node) => convertTablePart(content, node) ?? '',
})
  .addRule('tables', {
    filter: ['table', 'tr', 'td', 'th'],
    replacement: (content, node) => convertTablePart(content, node) ?? content,
  })
  .addRule('boxes', { filter: 'input', replacement: (_, node) => showBox(node) })
  .addRule('hidden', { filter: 'small', replacement: (text) => `(hidden: ${text})` });
for (const name of MARK_NAMES) turndown.addRule(name, { filter: name, replacement: MARKS[name] });

// Escaped, "15. Notices" would not be found.
const escapeMarkdown = turndown.escape.bind(turndown);
turndown.escape = (text) => escapeMarkdown(text).replace(/^(\d+)\\\./, '$1.');

/** A shape stands in the file twice, for new and for old programs, and may hold others. This is an innermost one. */
const TWO_FORMS = /<mc:AlternateContent\b(?:(?!<mc:AlternateContent\b).)*?<\/mc:AlternateContent>/gs;

/** The reader takes the form for old programs, which can be a picture of the text. */
function withOneForm(xml: string): string {
  const single = xml.replace(TWO_FORMS, (forms) => {
    const withText = elements(forms, 'mc:Choice').filter((form) => form.includes('<w:txbxContent'));
    const [form = ''] = [...withText, ...elements(forms, 'mc:Fallback')];
    return form.replace(/^<[^>]*>|<[^>]*>$/g, '');
  });
  return single === xml ? xml : withOneForm(single);
}

/** The reading stands first in the file, and above its word on the page. */
const READING = /<w:rt>(.*?)<\/w:rt>(.*?<\/w:rubyBase>)/gs;
const textRun = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;

/** The list of a form's field, whose choice is written nowhere else. */
const FORM_LIST = /<w:ddList>.*?<\/w:ddList>.*?<\/w:fldChar>/gs;

function withChosenEntry(list: string): string {
  const [place = ''] = elements(list, 'w:result|w:default');
  const entry = elements(list, 'w:listEntry')[Number(attribute(place, 'w:val'))] ?? '';
  return `${list}<w:t>${attribute(entry, 'w:val')}</w:t>`;
}

/** Looks that a text has or has not. */
const SWITCH = /<(w:(?:d?strike|vanish))\b([^>]*?)(?:\/>|><\/\1>)/g;
const withoutOffSwitches = (xml: string) =>
  xml.replace(SWITCH, (_, name: string, value: string) =>
    /"(?:0|false|off)"/.test(value) ? '' : `<${name}/>`,
  );

/** The reader passes over what it does not know, with all the text in it. Each of these it knows by another name. */
const KNOWN_AS: Record<string, string> = {
  'w:dstrike': 'w:strike',
  // Word does not show such a text. A colour of this name is given back as what it is.
  'w:vanish': 'w:highlight w:val="hidden"',
  'w:drawing': 'w:pict',
  ...Object.fromEntries(
    [
      ...['w:fldSimple', 'w:dir', 'w:bdo', 'w:ruby', 'w:rubyBase', 'w:rt'],
      ...['wp:inline', 'wp:anchor', 'a:graphic', 'a:graphicData', 'wpc:wpc', 'wpg:wgp', 'wpg:grpSp'],
      ...['wps:wsp', 'wps:txbx', 'v:oval'],
    ].map((name) => [name, 'w:smartTag']),
  ),
};
const UNKNOWN = new RegExp(`(?<=</?)(?:${Object.keys(KNOWN_AS).join('|')})(?=[\\s/>])`, 'g');

/** Programs that compare two versions put the line through a text into a style, where the reader looks for none. */
function readStyleLooks(styles: string): Map<string, string> {
  return new Map(
    elements(withoutOffSwitches(styles), 'w:style').map((style) => [
      attribute(style, 'w:styleId'),
      elements(style, 'w:strike|w:dstrike|w:vanish').join(''),
    ]),
  );
}

/** What a part is. Word Online gives them other names. */
const kindOf = (xml: string) => /<w:(\w+)/.exec(xml)?.[1] ?? '';
const TEXTS = ['document', 'footnotes', 'endnotes', 'comments'];

export async function docxToMarkdown(bytes: Buffer): Promise<string> {
  // The rest is pictures and the like, which are left out anyway.
  const parts = readParts(bytes, /\.(?:xml|rels)$/);
  const shown = [...parts].flatMap(([path, xml]) => (/^word\/[^/]+\.xml$/.test(path) ? xml : []));
  const [numbering = '', styles = ''] = ['numbering', 'styles'].map((kind) =>
    shown.find((xml) => kindOf(xml) === kind),
  );
  const looks = readStyleLooks(styles);
  const toKnown = (xml: string) =>
    withoutOffSwitches(writeParagraphNumbers(withOneForm(xml), numbering, styles))
      .replace(READING, `$2${textRun('(')}$1${textRun(')')}`)
      .replace(FORM_LIST, withChosenEntry)
      .replace(/<w:rStyle\b[^>]*>/g, (style) => style + (looks.get(attribute(style, 'w:val')) ?? ''))
      .replace(UNKNOWN, (name) => KNOWN_AS[name] ?? name);
  const known = [...parts].map(([path, xml]) => [
    path,
    strToU8(TEXTS.includes(kindOf(xml)) ? toKnown(xml) : xml),
  ]);
  const buffer = Buffer.from(zipSync(Object.fromEntries(known), { level: 0 }));
  // As data URLs, pictures would bury the text.
  const convertImage = mammoth.images.imgElement(async () => ({ src: '' }));
  const styleMap = [
    'comment-reference => sup',
    'u => u',
    "highlight[color='hidden'] => small",
    'highlight => mark',
  ];
  const text = turndown.turndown((await mammoth.convertToHtml({ buffer }, { convertImage, styleMap })).value);
  return text && [...describeLeftOut(shown), text].join('\n\n');
}

export async function docToMarkdown(buffer: Buffer): Promise<string> {
  const document = await new WordExtractor().extract(buffer);
  const parts = {
    Footnotes: document.getFootnotes(),
    Endnotes: document.getEndnotes(),
    Comments: document.getAnnotations(),
  };
  const notes = Object.entries(parts).flatMap(([name, text]) =>
    text.trim() ? `## ${name}\n\n${text.trim()}` : [],
  );
  const text = [document.getBody().trim(), ...notes].join('\n\n').trim();
  return text && [TEXT_ONLY_NOTE, text].join('\n\n');
}
