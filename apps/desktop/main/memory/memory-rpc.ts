/*
 * Answers the calls with which pages list, read, edit, rename and delete memory files. A call that
 * names a path has its parameters parsed first, then authorize turns the path into a file
 * descriptor or refuses, and only then is the file touched. Failures on the way become a Refusal
 * with a category, which answer hands to the page as an error. Writes and renames also update the
 * index, after the file itself has been saved.
 */
import { existsSync } from 'node:fs';
import { basename, join, normalize, sep } from 'node:path';
import { type IpcErrorCategory, ok } from '@ostral/contract/envelope';
import type { MemoryRpc } from '@ostral/contract/rpc/memory';
import {
  describeMemoryFile,
  MEMORY_INDEX_FILE,
  type MemoryFileDescriptor,
} from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { Handlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { deleteMemoryFile, listMemoryFiles } from './memory-files';
import {
  parseFrontmatter,
  replaceBody,
  stripFrontmatter,
  upsertFrontmatterField,
} from './memory-front-matter';
import { addToIndex, getMemoryIndexPath, renameInIndex } from './memory-index';
import { readMemoryText } from './read-memory-text';

const pathParams = z.object({ path: z.string().min(1) });
/**
 * Without a previous text the write is unconditional. With one, it goes through only if the body
 * is still that text.
 */
const writeParams = pathParams.extend({ content: z.string(), previous: z.string().optional() });
/**
 * A null icon removes the field from the front matter.
 */
const iconParams = pathParams.extend({
  icon: z
    .string()
    .regex(/^[a-z0-9-]+$/)
    .nullable(),
});
/**
 * Trimming comes before the length checks, so a name of nothing but spaces is rejected.
 */
const nameParams = pathParams.extend({ name: z.string().trim().min(1).max(200) });

/**
 * The keys double as the wording of the refusal, as in "does not allow change icon".
 */
const CAPABILITY_BY_ACTION = {
  edit: 'canEdit',
  delete: 'canDelete',
  'change icon': 'canChangeIcon',
  rename: 'canRename',
} as const;

type Action = keyof typeof CAPABILITY_BY_ACTION;

/** The memory file that a page's path names, if the page may do `action` to it. */
function authorize(path: string, action?: Action): MemoryFileDescriptor {
  // Normalizing has to come before the comparison, or "memory/../x.md" would pass as a path inside
  // the directory.
  const normalized = normalize(path);
  // The separator at the end of the prefix keeps out siblings: "/cfg/memory-other/x.md" begins
  // with "/cfg/memory" but not with "/cfg/memory/".
  if (!normalized.startsWith(join(getMemoryDir(), sep)))
    throw new Refusal('permission_denied', 'Path is outside the memory directory');
  const file = describeMemoryFile(basename(normalized), normalized);
  if (!file) throw new Refusal('permission_denied', `Unsupported memory file type: ${path}`);
  // Reading passes no action, so for that a supported file type is enough.
  if (action && !file.capabilities[CAPABILITY_BY_ACTION[action]])
    throw new Refusal('permission_denied', `Memory file does not allow ${action}: ${path}`);
  return file;
}

/** Does the work, and refuses in these words whatever goes wrong. */
function orRefuse<Result>(category: IpcErrorCategory, message: string, work: () => Result): Result {
  try {
    return work();
  } catch {
    // The caught error is replaced whatever it was, so a Refusal thrown inside the work would lose
    // its own category and words. The checks that refuse for a reason of their own therefore stay
    // outside.
    throw new Refusal(category, message);
  }
}

function setField(path: string, action: Action, key: 'icon' | 'name', value: string | null) {
  const message = `Could not update ${key}: ${path}`;
  return answer(message, 'final', () => {
    const file = authorize(path, action);
    // Unlike a write, a change of name or icon does not create a file.
    if (!existsSync(file.path)) throw new Refusal('resource_not_found', `Memory file not found: ${path}`);
    orRefuse('internal', message, () => {
      const text = upsertFrontmatterField(readMemoryText(file.path), key, value);
      // Saving comes before the index, so that a failed save leaves the old label in place there.
      atomicWriteFileSync(file.path, text, { flush: true });
      if (key === 'name' && value) renameInIndex(file.path, value);
    });
    return {};
  });
}

export function createMemoryRpcs(): Handlers<MemoryRpc> {
  return {
    'memory.list': async () =>
      ok({ dirPath: getMemoryDir(), memoryMdPath: getMemoryIndexPath(), files: listMemoryFiles() }),

    'memory.read': async (params) => {
      const { path } = pathParams.parse(params);
      const message = `Could not read file: ${path}`;
      return answer(message, 'final', () => {
        const file = authorize(path);
        const text = orRefuse('resource_not_found', message, () => readMemoryText(file.path));
        // Other formats, such as a .jsonl log, have no front matter to take off and are returned
        // whole.
        return { content: file.format === 'markdown' ? stripFrontmatter(text) : text };
      });
    },

    'memory.write': async (params) => {
      const { path, content, previous } = writeParams.parse(params);
      const message = `Could not write file: ${path}`;
      return answer(message, 'final', () => {
        const file = authorize(path, 'edit');
        // Must be determined before the write, after which the file exists in any case. The index
        // step below still needs the answer.
        const isNew = !existsSync(file.path);
        const current = isNew ? '' : orRefuse('internal', message, () => readMemoryText(file.path));
        // A file that has disappeared is a conflict even when the previous text was empty, because
        // its current text is taken as "" here and would match.
        if (previous !== undefined && (isNew || stripFrontmatter(current) !== previous))
          throw new Refusal('conflict', 'This memory has changed since you opened it.');
        // The page edits the body alone, so the front matter of an existing file is carried over.
        // A new file takes the content as it is, including any front matter in it.
        const text = isNew ? content : replaceBody(current, content);
        orRefuse('internal', message, () => atomicWriteFileSync(file.path, text, { flush: true }));
        // The index does not link to itself. An empty name in the front matter falls back to the
        // default one.
        if (isNew && file.filename !== MEMORY_INDEX_FILE)
          orRefuse('internal', message, () =>
            addToIndex(file.path, parseFrontmatter(text).name || file.defaultName),
          );
        // The body is returned in the form in which the next write compares its previous text.
        return { content: stripFrontmatter(text) };
      });
    },

    'memory.delete': async (params) => {
      const { path } = pathParams.parse(params);
      const message = `Could not delete file: ${path}`;
      return answer(message, 'final', () => {
        const file = authorize(path, 'delete');
        orRefuse('resource_not_found', message, () => deleteMemoryFile(file.path));
        return {};
      });
    },

    'memory.setIcon': async (params) => {
      const { path, icon } = iconParams.parse(params);
      return setField(path, 'change icon', 'icon', icon);
    },

    'memory.setName': async (params) => {
      const { path, name } = nameParams.parse(params);
      // A name has to fit on one line, both in the front matter and in the index. A run of line
      // breaks becomes a single space, so "To:\ndo" is stored as "To: do".
      return setField(path, 'rename', 'name', name.replace(/[\r\n]+/g, ' '));
    },
  };
}
