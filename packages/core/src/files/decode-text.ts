const PROBE_BYTES = 8192;

type CodePages = Record<string, string>;

/** In these, programs write that know no Unicode, for users with these languages. For all others it is windows-1252. */
const LATIN: CodePages = {
  'windows-1250': 'bs cs hr hu pl ro sk sl sq',
  'windows-1254': 'az tr',
  'windows-1257': 'et lt lv',
};
const OTHER_SCRIPTS: CodePages = {
  'windows-1251': 'be bg mk ru sr uk',
  'windows-1253': 'el',
  'windows-1255': 'he',
  'windows-1256': 'ar fa ur',
  'windows-874': 'th',
};
/** In these a sign takes two bytes, and most other texts make no sense. */
const TWO_BYTES: CodePages = { shift_jis: 'ja', 'euc-kr': 'ko', gb18030: 'zh-Hans', big5: 'zh-Hant' };

/** A null byte is in no text but UTF-16, where every Latin letter has one in the same half. */
function encodingByNulls(head: Uint8Array): string | undefined {
  const even = head.filter((byte, index) => byte === 0 && index % 2 === 0).length;
  const odd = head.filter((byte, index) => byte === 0 && index % 2 === 1).length;
  if (even + odd === 0) return undefined;
  const mostly = head.length / 4;
  if (even === 0 && odd > mostly) return 'utf-16le';
  return odd === 0 && even > mostly ? 'utf-16be' : 'binary';
}

function encodingOf(bytes: Uint8Array): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  return encodingByNulls(bytes.subarray(0, PROBE_BYTES));
}

/** A letter may be cut through, or a line added in another encoding. Where that is every fourth sign, the text is no Unicode. */
function decodeDamagedUnicode(bytes: Uint8Array): string | undefined {
  const text = new TextDecoder().decode(bytes);
  const signs = text.replace(/[\0-\x7f]+/g, '');
  return signs.replaceAll('\uFFFD', '').length > signs.length * 0.75 ? text : undefined;
}

const DECLARATION = /<(?:\?xml|meta)\b[^>]*?(?:encoding|charset)\s*=\s*["']?\s*([\w:-]+)/i;

/** As a page or an XML file says of itself, which may be wrong: one that is Unicode has been read by now. */
function declaredEncoding(bytes: Uint8Array): string | undefined {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
  try {
    const { encoding } = new TextDecoder(DECLARATION.exec(head)?.[1]);
    return encoding.startsWith('utf-') ? undefined : encoding;
  } catch {
    return undefined;
  }
}

/** Latin letters beyond ASCII stand alone or in pairs; Cyrillic, Greek or Japanese bytes form whole words. */
function isLatin(bytes: Uint8Array): boolean {
  const accented = bytes.filter((byte) => byte >= 0x80).length;
  const inWords = bytes.filter((byte, at) => Math.min(byte, bytes[at - 1] ?? 0, bytes[at - 2] ?? 0) >= 0x80);
  return inWords.length <= accented / 4;
}

/** Undefined for a Latin text that seems to have such a sign here and there, where real ones form words. */
function decodeTwoBytes(bytes: Uint8Array, page: string): string | undefined {
  try {
    const text = new TextDecoder(page, { fatal: true }).decode(bytes);
    const alone = text.match(/(?<![\u0080-\uffff])[\u0080-\uffff](?![\u0080-\uffff])/g) ?? [];
    return alone.length < text.replace(/[^\u0080-\uffff]/g, '').length / 2 ? text : undefined;
  } catch {
    return undefined;
  }
}

/** No Latin word has these capitals within it. Excel on a Mac writes ä, é and ü with the same bytes. */
const MAC_LETTERS = /\p{L}[ŠŽŸ]\p{Ll}/u;

/** With the script, as in "zh-Hant". */
function userLanguage(): string {
  const { language, script } = new Intl.Locale(new Intl.DateTimeFormat().resolvedOptions().locale).maximize();
  return `${language}-${script}`;
}

/**
 * Reads a text in whichever encoding it has, without a byte-order mark. Undefined for bytes that are no text, or in an
 * encoding that cannot be told.
 */
export function decodeText(bytes: Uint8Array, language = userLanguage()): string | undefined {
  const encoding = encodingOf(bytes);
  if (encoding === 'binary') return undefined;
  if (encoding) return new TextDecoder(encoding).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const unicode = decodeDamagedUnicode(bytes);
    if (unicode) return unicode;
    const declared = declaredEncoding(bytes);
    if (declared) return new TextDecoder(declared).decode(bytes);
    // Control characters are what tells a compressed file from a text.
    const head = bytes.subarray(0, PROBE_BYTES);
    const controls = head.filter((byte) => byte < 0x20 && ![0x09, 0x0a, 0x0c, 0x0d, 0x1b].includes(byte));
    if (controls.length > head.length / 100) return undefined;
    const pageIn = (pages: CodePages) =>
      Object.keys(pages).find((page) =>
        pages[page]?.split(' ').some((known) => `${language}-`.startsWith(`${known}-`)),
      );
    const ownPage = pageIn(TWO_BYTES);
    const own = ownPage && decodeTwoBytes(bytes, ownPage);
    if (own) return own;
    const page = isLatin(bytes) ? (pageIn(LATIN) ?? 'windows-1252') : pageIn(OTHER_SCRIPTS);
    const text = page && new TextDecoder(page).decode(bytes);
    const isFromMac = page === 'windows-1252' && text && MAC_LETTERS.test(text);
    return isFromMac ? new TextDecoder('macintosh').decode(bytes) : text;
  }
}

/** For showing a file as text, whatever it is. */
export function textOf(bytes: Uint8Array): string {
  return decodeText(bytes) ?? new TextDecoder().decode(bytes);
}
