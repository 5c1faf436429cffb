// Draws resources/tool-icons and resources/integration-logos. Marks come from Simple Icons (CC0); a brand that
// it lacks gets a monogram. Each stands on a tile of its colour, so that it shows in light and dark alike.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as simpleIcons from 'simple-icons';

const resources = join(import.meta.dirname, '..', 'resources');
/**
 * Looks up a mark by its slug. Exports without one are left out.
 */
const marks = new Map(
  Object.values(simpleIcons).flatMap((icon) => ('slug' in icon ? [[icon.slug, icon] as const] : [])),
);

/** A Simple Icons slug, or a monogram with its colour such as "Sl#4A154B". */
type Look = string;

/**
 * The id names the icon file and, when no look is given, is also the slug: 'docker' needs none,
 * while 'pip' has to ask for 'pypi'. Commands are separated by single spaces, because the list is
 * split at each one.
 */
const TOOLS: Array<[id: string, displayName: string, commands: string, look?: Look]> = [
  ['git', 'Git', 'git'],
  ['github', 'GitHub CLI', 'gh'],
  ['gitlab', 'GitLab CLI', 'glab'],
  ['docker', 'Docker', 'docker docker-compose'],
  ['podman', 'Podman', 'podman'],
  ['kubernetes', 'Kubernetes', 'kubectl kustomize'],
  ['helm', 'Helm', 'helm'],
  ['terraform', 'Terraform', 'terraform'],
  ['ansible', 'Ansible', 'ansible ansible-playbook'],
  ['aws', 'AWS CLI', 'aws', 'aws#232F3E'],
  ['google-cloud', 'Google Cloud', 'gcloud gsutil bq', 'googlecloud'],
  ['azure', 'Azure CLI', 'az', 'Az#0078D4'],
  ['vercel', 'Vercel', 'vercel'],
  ['netlify', 'Netlify', 'netlify'],
  ['cloudflare', 'Cloudflare', 'wrangler cloudflared'],
  ['firebase', 'Firebase', 'firebase'],
  ['supabase', 'Supabase', 'supabase'],
  ['stripe', 'Stripe CLI', 'stripe'],
  ['node', 'Node.js', 'node', 'nodedotjs'],
  ['npm', 'npm', 'npm npx'],
  ['pnpm', 'pnpm', 'pnpm'],
  ['yarn', 'Yarn', 'yarn'],
  ['bun', 'Bun', 'bun bunx'],
  ['deno', 'Deno', 'deno'],
  ['typescript', 'TypeScript', 'tsc tsx'],
  ['eslint', 'ESLint', 'eslint'],
  ['prettier', 'Prettier', 'prettier'],
  ['vite', 'Vite', 'vite'],
  ['vitest', 'Vitest', 'vitest'],
  ['jest', 'Jest', 'jest'],
  ['python', 'Python', 'python python3'],
  ['pip', 'pip', 'pip pip3 pipx', 'pypi'],
  ['uv', 'uv', 'uv uvx'],
  ['pytest', 'pytest', 'pytest'],
  ['rust', 'Rust', 'cargo rustc rustup'],
  ['go', 'Go', 'go gofmt'],
  ['ruby', 'Ruby', 'ruby gem bundle'],
  ['php', 'PHP', 'php composer'],
  ['java', 'Java', 'java javac', 'openjdk'],
  ['gradle', 'Gradle', 'gradle gradlew'],
  ['swift', 'Swift', 'swift'],
  ['dotnet', '.NET', 'dotnet'],
  ['make', 'Make', 'make', 'gnu'],
  ['cmake', 'CMake', 'cmake'],
  ['homebrew', 'Homebrew', 'brew'],
  ['curl', 'curl', 'curl'],
  ['postgresql', 'PostgreSQL', 'psql pg_dump pg_restore'],
  ['mysql', 'MySQL', 'mysql mysqldump'],
  ['sqlite', 'SQLite', 'sqlite3'],
  ['redis', 'Redis', 'redis-cli'],
  ['ffmpeg', 'FFmpeg', 'ffmpeg ffprobe'],
  ['pandoc', 'Pandoc', 'pandoc'],
  ['jq', 'jq', 'jq', 'jq#3B4252'],
];

/**
 * The keys become file names. Unlike in `TOOLS`, the look is spelled out even where it equals the
 * key.
 */
const INTEGRATIONS: Record<string, Look> = {
  affinity: 'Af#2A56E8',
  ahrefs: 'ah#054ADA',
  airtable: 'airtable',
  amplemarket: 'Am#1F1F24',
  amplitude: 'A#1E61F0',
  'apple-notes': 'N#F7C843',
  asana: 'asana',
  attio: 'At#1C1D1F',
  box: 'box',
  calendly: 'calendly',
  'chrome-browser': 'googlechrome',
  clickup: 'clickup',
  dropbox: 'dropbox',
  'fellow-ai': 'Fe#1061EC',
  fireflies: 'Ff#7A3FF2',
  'follow-up-boss': 'Fb#E5484D',
  github: 'github',
  gmail: 'gmail',
  'google-analytics': 'googleanalytics',
  'google-bigquery': 'googlebigquery',
  'google-calendar': 'googlecalendar',
  'google-docs': 'googledocs',
  'google-drive': 'googledrive',
  'google-search-console': 'googlesearchconsole',
  'google-sheets': 'googlesheets',
  'google-slides': 'googleslides',
  'google-workspace': 'google',
  gorgias: 'Go#C9513A',
  grain: 'Gr#00875A',
  granola: 'G#5B6F00',
  hubspot: 'hubspot',
  imessage: 'imessage',
  instagram: 'instagram',
  intercom: 'intercom',
  klaviyo: 'K#232426',
  linear: 'linear',
  linkedin: 'Li#0A66C2',
  logfire: 'pydantic',
  mailchimp: 'mailchimp',
  metabase: 'metabase',
  miro: 'miro',
  mixpanel: 'mixpanel',
  monday: 'm#6161FF',
  notion: 'notion',
  omni: 'Om#D6336C',
  'one-drive': 'OD#0364B8',
  otter: 'Ot#126FD6',
  outlook: 'O#0F6CBD',
  pipedrive: 'P#017737',
  posthog: 'posthog',
  quickbooks: 'quickbooks',
  salesforce: 'Sf#0D8FD1',
  semrush: 'semrush',
  sentry: 'sentry',
  shopify: 'shopify',
  slack: 'Sl#4A154B',
  stripe: 'stripe',
  supabase: 'supabase',
  teams: 'T#5B5FC7',
  telegram: 'telegram',
  tldv: 'tl#3B2FE0',
  trello: 'trello',
  twitter: 'x',
  typeform: 'typeform',
  whatsapp: 'whatsapp',
  xero: 'xero',
  youtube: 'youtube',
  zendesk: 'zendesk',
  zoom: 'zoom',
};

/**
 * Chooses dark or white ink by the weighted brightness of the tile, from 0 to 255. "F7C843" comes
 * to about 199 and gets dark ink; "4A154B" comes to about 43 and gets white.
 */
function inkOn(hex: string): string {
  const [red = 0, green = 0, blue = 0] = Buffer.from(hex, 'hex');
  return 0.299 * red + 0.587 * green + 0.114 * blue > 175 ? '#1c1c21' : '#fff';
}

function tile(hex: string, content: string): string {
  // The half-unit inset keeps the border, 1 wide, wholly inside the 32 by 32 view. Its faint grey
  // marks the tile's edge on a background of nearly the same colour.
  const square = `<rect x=".5" y=".5" width="31" height="31" rx="7" fill="#${hex}" stroke="#888" stroke-opacity=".3"/>`;
  // The ink is set on the group, so the text or path inside inherits it and needs no fill of its
  // own.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32">${square}<g fill="${inkOn(hex)}">${content}</g></svg>\n`;
}

function draw(look: Look): string {
  // The "#" decides: "Sl#4A154B" splits into the letters and their colour, while a slug such as
  // "docker" leaves `hex` undefined and goes on to the lookup.
  const [name = '', hex] = look.split('#');
  if (hex) {
    // Longer monograms get smaller type to stay within the tile: 19 for one letter, 16 for two, 13
    // for three. The letters go into the markup unescaped, so they must not include characters
    // such as "&" or "<".
    const font = `font-family="Inter,Helvetica,Arial,sans-serif" font-weight="700" font-size="${22 - 3 * name.length}"`;
    return tile(hex, `<text x="16" y="16" dy=".35em" text-anchor="middle" ${font}>${name}</text>`);
  }
  const mark = marks.get(name);
  // Stops the whole run, for instance when an update of the library drops a brand. Icons written
  // before that point stay on disk.
  if (!mark) throw new Error(`Simple Icons has no "${name}"; give it a monogram`);
  // Simple Icons draws on a 24 by 24 grid. Scaled by .8333 a mark is 20 wide, and the shift of 6
  // centres it, from 6 to 26 of 32.
  return tile(mark.hex, `<path transform="translate(6 6) scale(.8333)" d="${mark.path}"/>`);
}

/**
 * Replaces a file of the same name, but does not remove the icons of entries that have left the
 * lists.
 */
function write(folder: string, name: string, content: string): void {
  mkdirSync(join(resources, folder), { recursive: true });
  writeFileSync(join(resources, folder, name), content);
}

for (const [slug, look] of Object.entries(INTEGRATIONS))
  write('integration-logos', `${slug}.svg`, draw(look));
// The default makes the id stand in for a missing look.
for (const [id, , , look = id] of TOOLS) write('tool-icons', `${id}.svg`, draw(look));

/**
 * The look stays out of the list, as it matters only for drawing. `icon` has to match the file
 * name written just above.
 */
const tools = TOOLS.map(([id, displayName, commands]) => ({
  id,
  displayName,
  icon: `${id}.svg`,
  commands: commands.split(' '),
}));
// Lies in the same folder as the icons, so the bare file names in `icon` are relative to it.
write('tool-icons', 'tool-icons.json', `${JSON.stringify({ version: 1, tools }, null, 2)}\n`);
