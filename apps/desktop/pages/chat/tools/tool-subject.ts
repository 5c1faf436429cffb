/*
 * Finds the few words that tell one call of a tool from another. A known tool has a rule of its
 * own; others are searched by fields that suit their MCP name, then by generic ones. Whatever is
 * found is put on one line and cut to length, and undefined means that the row shows its name
 * alone.
 */
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { truncate } from '@ostral/core/text/truncate';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { fileNameOf } from '../../rich-content/code/content-language';

const MAX_SUBJECT_LENGTH = 160;

/** The first of the named input fields that holds a text. */
type FieldReader = (...keys: string[]) => string | undefined;
/**
 * A rule reads the input through `field` only, so it gets trimmed text and need not check types.
 */
type SubjectRule = (field: FieldReader) => string | undefined;

const command: SubjectRule = (field) => field('command');
const pattern: SubjectRule = (field) => field('pattern');
const taskId: SubjectRule = (field) => field('agent_id', 'task_id');
/**
 * The order is the preference: a short description comes before the full prompt.
 */
const subAgent: SubjectRule = (field) => field('description', 'task_description', 'subagent_type', 'prompt');
const file: SubjectRule = (field) => fileNameOf(field('file_path', 'notebook_path') ?? '');

const SUBJECT_RULES = new Map<string, SubjectRule>(
  Object.entries({
    Bash: command,
    Shell: command,
    Read: file,
    Edit: file,
    Write: file,
    NotebookEdit: file,
    Grep: pattern,
    Glob: pattern,
    WebFetch: (field) => field('url')?.replace(/^https?:\/\/(www\.)?|\/?([?#].*)?$/g, ''),
    WebSearch: (field) => field('query'),
    // Drops the prefix up to the first colon: `docs:write` becomes `write`.
    Skill: (field) => field('skill')?.replace(/^[^:]+:/, ''),
    KillShell: (field) => field('shell_id'),
    // `select:Read,mcp__files__open` first becomes `Read,open`, then `Read, open`.
    ToolSearch: (field) =>
      field('query', 'keywords')
        ?.replace(/^select:|mcp__.+?__/g, '')
        .replaceAll(',', ', '),
    // Having a rule that finds nothing differs from having no rule: it keeps the generic fields
    // from being tried.
    TodoWrite: () => undefined,
    Task: subAgent,
    Agent: subAgent,
    SendMessage: (field) => field('summary', 'message'),
    TaskCreate: subAgent,
    // Gives `done: a1` with both fields and just the one that is there otherwise, without a stray
    // colon.
    TaskUpdate: (field) => [field('status'), taskId(field)].filter(Boolean).join(': '),
    TaskGet: taskId,
    TaskStop: taskId,
    TaskOutput: taskId,
    TaskList: (field) => field('status', 'filter'),
  } satisfies Record<string, SubjectRule>),
);

/** By the name of an MCP tool; the first rule whose fields are there wins. */
const MCP_SUBJECT_FIELDS: [name: RegExp, fields: string[]][] = [
  [/send_(email|message)$/i, ['to', 'recipient', 'channel']],
  [/(save|create)_issue/i, ['title']],
  [/comment/i, ['body', 'content', 'text']],
  [/send/i, ['to', 'channel', 'recipient', 'chat_id', 'conversation_id']],
];

/**
 * The order is the preference, so a call with both a `title` and a `url` is described by its
 * title.
 */
const GENERIC_SUBJECT_FIELDS = [
  'query',
  'q',
  'title',
  'subject',
  'name',
  'url',
  'path',
  'file_path',
  'description',
  'prompt',
];

/** One line that says what a call is about: its command, its file, its query. */
export function toolCallSubject(toolName = '', input: Record<string, unknown> = {}): string | undefined {
  // Keys are tried in the order given, and the first text that is not blank wins.
  const field: FieldReader = (...keys) => keys.map((key) => trimmedText(input[key])).find(Boolean);
  const mcpTool = parseQualifiedToolName(toolName)?.toolSlug ?? '';
  // The fields of all matching rules are joined in order. `send_message` matches the first and the
  // last, so `to` is tried first, and `chat_id` only after `recipient` and `channel`.
  const mcpFields = MCP_SUBJECT_FIELDS.flatMap(([name, fields]) => (name.test(mcpTool) ? fields : []));
  const rule = SUBJECT_RULES.get(toolName);
  // A tool with its own rule does not fall back to the other fields, even if the rule finds
  // nothing.
  const subject = rule ? rule(field) : field(...mcpFields, ...GENERIC_SUBJECT_FIELDS);
  return subject ? truncate(compactWhitespace(subject), MAX_SUBJECT_LENGTH) : undefined;
}
