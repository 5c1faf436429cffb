import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import MiniSearch from 'minisearch';

const MAX_HITS = 5;

/** What users ask is answered here. The other files say how blocks and configuration files are written. */
const USER_GUIDE = 'using-ostral.md';

/** In so many sections that they tell nothing about what is sought. */
const COMMON_WORDS = new Set(
  `a an and any are as at be by can could do does for from get has have how i if in into is it its me my not of on
  or ostral our please should so that the their them there this to use user users was we what when where which who
  why will with work works would you your`.split(/\s+/),
);

interface DocSection {
  file: string;
  heading: string;
  text: string;
}

function readSections(docsDir: string): DocSection[] {
  const files = readdirSync(docsDir).filter((file) => file.endsWith('.md'));
  return files.flatMap((file) =>
    readFileSync(join(docsDir, file), 'utf8')
      .split(/^(?=## )/m)
      .map((text) => ({ file, heading: /^#+ (.*)/m.exec(text)?.[1] ?? '', text: text.trim() })),
  );
}

function processTerm(term: string): string | null {
  const word = term.toLowerCase();
  return COMMON_WORDS.has(word) ? null : word;
}

/** Indexes the documentation by section, and gives the search over it: best match first, and no weak ones. */
export function indexDocs(docsDir: string): (query: string) => DocSection[] {
  const sections = readSections(docsDir);
  const index = new MiniSearch({ fields: ['file', 'heading', 'text'], processTerm });
  index.addAll(sections.map((section, id) => ({ ...section, id })));
  return (query) => {
    const words = new Set(query.split(/[^\p{L}\p{N}]+/u).flatMap((word) => processTerm(word) || []));
    // "What can Ostral do?" names no subject, and is answered by how the guide begins.
    if (words.size === 0) return sections.filter(({ file }) => file === USER_GUIDE).slice(0, 1);
    const hits = index.search(query, {
      prefix: (term) => term.length > 3,
      // A short word is another one as soon as a letter changes.
      fuzzy: (term) => (term.length > 5 ? 0.2 : false),
      boost: { file: 3, heading: 2 },
      boostDocument: (id) => (sections[id]?.file === USER_GUIDE ? 3 : 1),
    });
    const best = hits[0]?.score ?? 0;
    return hits
      .filter(({ queryTerms, score }) => new Set(queryTerms).size * 2 >= words.size && score > best / 4)
      .slice(0, MAX_HITS)
      .flatMap(({ id }) => sections[id] ?? []);
  };
}
