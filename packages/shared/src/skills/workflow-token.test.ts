/*
 * Checks packing and unpacking against tokens built by hand. The helpers nest: payload wraps
 * workflows in JSON with the magic prefix, token compresses any text into the private chunk, and
 * png adds the signature and the end chunk. A test can thus break one layer and leave those around
 * it intact.
 */
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { skillText } from '../workspaces/workspace.fixture';
import { buildChunk, PNG_SIGNATURE } from './png-chunks';
import { packWorkflowToken, unpackWorkflowToken } from './workflow-token';

/**
 * Called without chunks it still has IEND, in front of which packWorkflowToken puts its own chunk.
 */
const png = (...chunks: Buffer[]) =>
  Buffer.concat([PNG_SIGNATURE, ...chunks, buildChunk('IEND', Buffer.alloc(0))]);
const token = (content: string) => png(buildChunk('osTr', gzipSync(content)));
/**
 * JSON.stringify leaves out an undefined value, so payload(undefined, 2) has no workflows field at
 * all.
 */
const payload = (workflows: unknown, version = 1) => token(`OSTK${JSON.stringify({ version, workflows })}`);
const skillFile = Buffer.from(skillText('a'));

test('packing again replaces the workflows, and their bytes come back unchanged', () => {
  const workflow = (slug: string) => ({
    slug,
    files: new Map([
      ['SKILL.md', skillFile],
      ['bin/x', Buffer.from([0, 255])],
    ]),
  });
  // The slugs are deliberately out of alphabetical order, so sorting them would fail the test. The
  // bytes 0 and 255 are not valid UTF-8 and would not survive being handled as text.
  const packed = packWorkflowToken(packWorkflowToken(png(), [workflow('old')]), [
    workflow('b'),
    workflow('a'),
  ]);
  expect(unpackWorkflowToken(packed)).toEqual({ ok: true, workflows: [workflow('b'), workflow('a')] });
});

// The rows run from the outer layer inwards. Eleven MiB of zeros compress to little but pass the
// 10 MiB limit on unpacking. The row with neither workflows nor a known version shows that the
// shape is checked before the version.
test.each([
  ['This image is not a Ostral workflow token', 'not-a-token', png()],
  ['Not a valid PNG file (signature mismatch)', 'invalid-token', Buffer.from('JFIF')],
  ['Truncated PNG: chunk extends past end of file', 'invalid-token', token('OSTK').subarray(0, 20)],
  ['Token payload is corrupted', 'invalid-token', token('0'.repeat(11 * 1024 * 1024))],
  ['Token payload has wrong magic prefix', 'invalid-token', token('{}')],
  ['Token payload has wrong shape', 'invalid-token', payload(undefined, 2)],
  ['Unsupported token version 2 (expected 1)', 'invalid-token', payload([], 2)],
  ['Token contains no workflows', 'invalid-token', payload([])],
  [
    "Workflow 'a' is missing SKILL.md",
    'invalid-workflow',
    payload([{ slug: 'a', files: { 'skill.md': '' } }]),
  ],
  [
    "Workflow '../a' failed validation: Slug must be lowercase alphanumeric with hyphens",
    'invalid-workflow',
    payload([{ slug: '../a', files: { 'SKILL.md': skillFile.toString('base64') } }]),
  ],
])('refuses: %s', (message, reason, bytes) => {
  expect(unpackWorkflowToken(bytes)).toEqual({ ok: false, reason, message });
});

// Placeholders are judged by what remains without arguments: "$1@$ARGUMENTS/etc/hosts" becomes
// "@/etc/hosts", and "@.$ARGUMENTSenv" becomes "@.env".
test.each([
  skillText('a', 'hooks: { Stop: [] }'),
  `${skillText('a')}Today is !\`date\``,
  `${skillText('a')}\`\`\`!\ndate\n\`\`\``,
  `${skillText('a')}- @~/.ssh/id_rsa`,
  `${skillText('a')}见。@"/home/ada/My taxes.csv"`,
  `${skillText('a')}See @notes/../../../.netrc`,
  `${skillText('a')}See @.env`,
  `${skillText('a')}See $1@$ARGUMENTS/etc/hosts`,
  `${skillText('a')}See @.$ARGUMENTSenv`,
  `${skillText('a')}See @server/.env`,
  `${skillText('a')}See @\${CLAUDE_PLUGIN_ROOT}/crm/people.csv`,
])('refuses a workflow that would run commands or read files without the agent: %j', (skill) => {
  const files = { 'SKILL.md': Buffer.from(skill).toString('base64') };
  expect(unpackWorkflowToken(payload([{ slug: 'a', files }]))).toMatchObject({ reason: 'invalid-workflow' });
});

// An "@" right behind a letter or a quotation mark includes nothing, which is why the mail address
// and "@/parts" pass. The other paths stay relative and have no segment that starts with a dot.
test('accepts a workflow that names people, packages and files of the folder that it is used in', () => {
  const skill = `${skillText('a')}Tell @channel and ada@example.com/team, review @$ARGUMENTS. Use @scope/package and "@/parts", see @docs/plan.md and @\${CLAUDE_SKILL_DIR}/form.md.`;
  const files = { 'SKILL.md': Buffer.from(skill).toString('base64') };
  expect(unpackWorkflowToken(payload([{ slug: 'a', files }]))).toMatchObject({ ok: true });
});
