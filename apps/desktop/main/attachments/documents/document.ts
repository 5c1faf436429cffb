import { strFromU8, strToU8, type Unzipped, unzipSync, zipSync } from 'fflate';
import mammoth from 'mammoth';
import TurndownService from 'turndown';
import WordExtractor from 'word-extractor';
import { describeLeftOut, TEXT_ONLY_NOTE } from './left-out';
import { markdownTable } from './markdown-table';
import { MARK_NAMES, MARKS } from './marked-text';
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

const readPart = (parts: Unzipped, path: string) => strFromU8(parts[path] ?? new Uint8Array());

/** Fields, changes of direction, Japanese readings and shapes. The reader would leave out the text in them. */
const AROUND_TEXT =
  /(?<=<\/?)(?:w:(?:fldSimple|dir|bdo|ruby|rubyBase|rt)|wp:(?:inline|anchor)|a:graphic(?:Data)?|wp[cg]:(?:wpc|wgp|grpSp)|wps:(?:wsp|txbx)|v:oval)(?=[\s/>])/g;
/** The reading stands first in the file, and above its word on the page. */
const READING = /<w:rt>(.*?)<\/w:rt>(.*?<\/w:rubyBase>)/gs;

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

/** The list of a form's field, whose choice is written nowhere else. */
const FORM_LIST = /<w:ddList>.*?<\/w:ddList>.*?<\/w:fldChar>/gs;

function withChosenEntry(list: string): string {
  const [place = ''] = elements(list, 'w:result|w:default');
  const entry = elements(list, 'w:listEntry')[Number(attribute(place, 'w:val'))] ?? '';
  return `${list}<w:t>${attribute(entry, 'w:val')}</w:t>`;
}

const STRUCK = /<w:d?strike\b(?!\s+w:val="(?:0|false|off)")/;

/** The reader knows a single line on the text itself. Programs that compare two versions put it into a style. */
function withStruckText(xml: string, styles: string): string {
  const struck = new Set(
    elements(styles, 'w:style').flatMap((style) => (STRUCK.test(style) ? attribute(style, 'w:styleId') : [])),
  );
  return xml
    .replace(/<w:dstrike\b/g, '<w:strike')
    .replace(/<w:rStyle\b[^>]*>/g, (style) =>
      struck.has(attribute(style, 'w:val')) ? `${style}<w:strike/>` : style,
    );
}

/** Word does not show it, and the reader knows nothing of it but colours. */
const HIDDEN = /<w:vanish\b(?!\s+w:val="(?:0|false|off)")[^>]*>/g;

function withAllText(xml: string): string {
  const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
  return xml
    .replace(READING, `$2${run('(')}$1${run(')')}`)
    .replace(FORM_LIST, withChosenEntry)
    .replace(HIDDEN, '<w:highlight w:val="hidden"/>')
    .replace(/(?<=<\/?w:)drawing(?=[\s/>])/g, 'pict')
    .replace(AROUND_TEXT, 'w:smartTag');
}

export async function docxToMarkdown(bytes: Buffer): Promise<string> {
  // The rest is pictures and the like, which are left out anyway.
  const parts = unzipSync(bytes, { filter: ({ name }) => /\.(?:xml|rels)$/.test(name) });
  const [document = '', numbering = '', styles = ''] = ['document', 'numbering', 'styles'].map((name) =>
    readPart(parts, `word/${name}.xml`),
  );
  const numbered: Unzipped = {
    ...parts,
    'word/document.xml': strToU8(writeParagraphNumbers(withOneForm(document), numbering, styles)),
  };
  for (const name of ['document', 'footnotes', 'endnotes', 'comments'].map((part) => `word/${part}.xml`))
    if (numbered[name])
      numbered[name] = strToU8(withStruckText(withAllText(readPart(numbered, name)), styles));
  const buffer = Buffer.from(zipSync(numbered, { level: 0 }));
  // As data URLs, pictures would bury the text.
  const convertImage = mammoth.images.imgElement(async () => ({ src: '' }));
  const styleMap = [
    'comment-reference => sup',
    'u => u',
    "highlight[color='hidden'] => small",
    'highlight => mark',
  ];
  const text = turndown.turndown((await mammoth.convertToHtml({ buffer }, { convertImage, styleMap })).value);
  const texts = Object.keys(parts).filter((path) => /^word\/[^/]+\.xml$/.test(path));
  return text && [...describeLeftOut(texts.map((path) => readPart(parts, path))), text].join('\n\n');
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
