import { gunzipSync, gzipSync } from 'node:zlib';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { parseFrontMatter } from '../front-matter/front-matter';
import { buildChunk, PNG_SIGNATURE, walkChunks } from './png-chunks';
import { findSkillFaults } from './strict-skill-check';

// A workflow token is a PNG with one private chunk that viewers ignore: gzip("OSTK" + JSON).
const CHUNK_TYPE = 'osTr';
const MAGIC = 'OSTK';
const VERSION = 1;
const MAX_PAYLOAD_BYTES = 10 * 1024 * 1024;

/** A workflow's files by their path in its folder, with "/" between segments. */
export type WorkflowFiles = ReadonlyMap<string, Buffer>;

export interface TokenWorkflow {
  slug: string;
  files: WorkflowFiles;
}

type RefusalReason = 'not-a-token' | 'invalid-token' | 'invalid-workflow';

type UnpackResult =
  { ok: true; workflows: TokenWorkflow[] } | { ok: false; reason: RefusalReason; message: string };

export function packWorkflowToken(basePng: Buffer, workflows: readonly TokenWorkflow[]): Buffer {
  if (workflows.length === 0) throw new Error('packWorkflowToken: at least one workflow is required');
  const payload = JSON.stringify({
    version: VERSION,
    workflows: workflows.map(({ slug, files }) => ({
      slug,
      files: Object.fromEntries([...files].map(([path, bytes]) => [path, bytes.toString('base64')])),
    })),
  });
  const content = Buffer.from(MAGIC + payload);
  if (content.length > MAX_PAYLOAD_BYTES) {
    throw new Error(
      'This workflow is too large to share as a token. Remove its largest files and try again.',
    );
  }

  const parts: Buffer[] = [PNG_SIGNATURE];
  for (const { type, offset, totalSize } of walkChunks(basePng)) {
    const chunk = basePng.subarray(offset, offset + totalSize);
    if (type === 'IEND') return Buffer.concat([...parts, buildChunk(CHUNK_TYPE, gzipSync(content)), chunk]);
    if (type !== CHUNK_TYPE) parts.push(chunk);
  }
  throw new Error('Base PNG has no IEND chunk');
}

class Refusal extends Error {
  constructor(
    message: string,
    readonly reason: RefusalReason = 'invalid-token',
  ) {
    super(message);
  }
}

function orRefuse<Result>(message: string, step: () => Result): Result {
  try {
    return step();
  } catch {
    throw new Refusal(message);
  }
}

function readEntries(png: Buffer): unknown[] {
  const chunk = findTokenChunk(png);
  const content = orRefuse('Token payload is corrupted', () =>
    gunzipSync(chunk, { maxOutputLength: MAX_PAYLOAD_BYTES }).toString('utf8'),
  );
  if (!content.startsWith(MAGIC)) throw new Refusal('Token payload has wrong magic prefix');
  const payload: unknown = orRefuse('Token payload is not valid JSON', () =>
    JSON.parse(content.slice(MAGIC.length)),
  );
  if (!isRecord(payload) || !Array.isArray(payload.workflows))
    throw new Refusal('Token payload has wrong shape');
  if (payload.version !== VERSION) {
    throw new Refusal(`Unsupported token version ${payload.version} (expected ${VERSION})`);
  }
  if (payload.workflows.length === 0) throw new Refusal('Token contains no workflows');
  return payload.workflows;
}

function findTokenChunk(png: Buffer): Buffer {
  for (const { type, data } of walkChunks(png)) if (type === CHUNK_TYPE) return data;
  throw new Refusal('This image is not a Ostral workflow token', 'not-a-token');
}

/**
 * The engine includes the file that follows an "@", unless the one before it is an ASCII character other than a blank.
 * Each path is read up to the next one only, or a long row of them would take hours.
 */
const PRIVATE_FILE =
  /(?:^|[^!-~])@(?:"?(?:[~/\\]|\.\w|[a-z]:[/\\]|\$\{CLAUDE_PLUGIN)|(?:(?:(?![^!-~]@)\S)*|"[^"\n]*)(?:\.\.[/\\]|[/\\]\.\w))/i;

/** What the engine would do with this skill by itself, without the agent, which could see what it does and refuse. */
function describeUnseenAct(skill: string): string | undefined {
  const { data } = parseFrontMatter(skill);
  if (JSON.stringify(data).includes('"hooks":') || /(?:^|\s)!`|```!/.test(skill))
    return 'would run commands without the agent. Ask its author to leave out hooks and commands behind "!"';
  // When the user gives no arguments, their names are left out of the text, "$ARGUMENTS" also in the middle of a word.
  if (PRIVATE_FILE.test(skill.replace(/\$(?:ARGUMENTS|\w+)/g, '')))
    return 'would read files without the agent. Ask its author to leave out paths behind "@"';
  return undefined;
}

function decodeWorkflow(entry: unknown): TokenWorkflow {
  if (!isRecord(entry) || typeof entry.slug !== 'string' || !isRecord(entry.files)) {
    throw new Refusal('Workflow entry has wrong shape');
  }
  const { slug } = entry;
  const files = new Map<string, Buffer>();
  for (const [path, base64] of Object.entries(entry.files)) {
    if (typeof base64 !== 'string') throw new Refusal(`File '${path}' is not base64-encoded`);
    files.set(path, Buffer.from(base64, 'base64'));
  }

  const skillFile = files.get('SKILL.md');
  if (!skillFile) throw new Refusal(`Workflow '${slug}' is missing SKILL.md`, 'invalid-workflow');
  const skill = skillFile.toString('utf8');
  const [fault] = findSkillFaults(skill, slug);
  if (fault) throw new Refusal(`Workflow '${slug}' failed validation: ${fault.message}`, 'invalid-workflow');
  const unseenAct = describeUnseenAct(skill);
  if (unseenAct) throw new Refusal(`Workflow '${slug}' ${unseenAct}`, 'invalid-workflow');
  return { slug, files };
}

/** Never throws. The file paths come back as the token holds them: write them with `installWorkflows`. */
export function unpackWorkflowToken(png: Buffer): UnpackResult {
  try {
    return { ok: true, workflows: readEntries(png).map(decodeWorkflow) };
  } catch (error) {
    const reason = error instanceof Refusal ? error.reason : 'invalid-token';
    return { ok: false, reason, message: toErrorMessage(error) || 'Failed to parse PNG' };
  }
}
