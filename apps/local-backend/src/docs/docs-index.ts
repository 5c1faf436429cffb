import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import MiniSearch from 'minisearch';

const MAX_HITS = 5;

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

/** Indexes the documentation by section, and gives the search over it: best match first. */
export function indexDocs(docsDir: string): (query: string) => DocSection[] {
  const sections = readSections(docsDir);
  const index = new MiniSearch({ fields: ['file', 'heading', 'text'] });
  index.addAll(sections.map((section, id) => ({ ...section, id })));
  return (query) =>
    index
      .search(query, { prefix: true, fuzzy: 0.2, boost: { file: 3, heading: 2 } })
      .slice(0, MAX_HITS)
      .flatMap(({ id }) => sections[id] ?? []);
}
